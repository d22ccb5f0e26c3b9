#include "app/burning/DiscRecorder.h"

#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "platform/system/ChildTool.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>
#include <fcntl.h>
#include <linux/cdrom.h>
#include <sys/ioctl.h>

using platform::ChildTool;
using platform::Result;

static Result<std::unique_ptr<ChildTool>> start(const QStringList &arguments,
                                                const ChildTool::Cancelled &cancelled = {}) {
    const Result<QString> program = ChildTool::find("cdrdao", {}, "cdrdao");
    if (!program)
        return program.error();
    return ChildTool::start(*program, arguments, ChildTool::Output::Words, cancelled);
}

/// Returns the program's output. It may be useful even if the program has failed.
static QString wordsAfter(const QStringList &arguments) {
    const auto tool = start(arguments);
    if (!tool)
        return {};
    [[maybe_unused]] const Result<> done = (*tool)->finish();
    return (*tool)->words();
}

std::vector<DiscRecorder> DiscRecorder::all() {
    static const QRegularExpression line("^(/dev/\\S+) *: *(.+)$", QRegularExpression::MultilineOption);
    std::vector<DiscRecorder> recorders;
    for (const QRegularExpressionMatch &match : line.globalMatch(wordsAfter({"scanbus"}))) {
        QStringList words = match.captured(2).split(','); // manufacturer, model and version
        for (QString &word : words)
            word = word.simplified();
        recorders.push_back({match.captured(1), words.mid(0, 2).join(' ')});
    }
    return recorders;
}

DiscRecorder::Disc DiscRecorder::disc() const {
    static const QRegularExpression blocks("Total Capacity[^\\n]*\\((\\d+) blocks"),
        isUsed("CD-R empty *: no"), canBeErased("CD-RW *: yes");
    const QString words = wordsAfter({"disk-info", "--device", device});
    return {blocks.match(words).captured(1).toLongLong(), isUsed.match(words).hasMatch(),
            canBeErased.match(words).hasMatch()};
}

/// Runs the program. Regularly calls `cancelled` with the program's output, which returns whether the user
/// has cancelled.
static Result<> run(const QStringList &arguments, const QString &failure,
                    const std::function<bool(const QString &words)> &cancelled) {
    std::unique_ptr<ChildTool> running;
    auto tool = start(arguments, [&] { return cancelled(running ? running->words() : QString()); });
    if (!tool)
        return tool.error();
    running = std::move(*tool);
    const Result<> done = running->finish();
    if (done || done.error().isCancelled())
        return done;
    return platform::errorWithText(failure + ' ' + done.error().text);
}

Result<> DiscRecorder::erase(QMProcessing &task) const {
    task.setCanCancel(false);
    task.startIndeterminate();
    const Result<> erased = run({"blank", "--blank-mode", "minimal", "--device", device},
                                tr("The disc could not be erased."), [](const QString &) { return false; });
    task.stopIndeterminate();
    task.setCanCancel(true);
    return erased;
}

/// Returns the progress, which the program counts in megabytes.
static double fractionIn(const QString &words) {
    static const QRegularExpression progress("Wrote (\\d+) of (\\d+) MB");
    const qsizetype last = words.lastIndexOf("Wrote ");
    const QRegularExpressionMatch match = progress.match(words, std::max<qsizetype>(last, 0));
    return match.hasMatch() ? match.captured(1).toDouble() / std::max(1.0, match.captured(2).toDouble()) : 0;
}

Result<> DiscRecorder::write(const QString &contents, QMProcessing &task) const {
    return run({"write", "-n", "--device", device, contents}, tr("The disc could not be written."),
               [&](const QString &words) { return task.progressTask(fractionIn(words)); });
}

Result<> DiscRecorder::read(const QString &path, int64_t bytes, QMProcessing &task) const {
    // Errors of the disc should be found and not corrected.
    return run({"read-cd", "--device", device, "--paranoia-mode", "1", "--datafile", path, path + ".toc"},
               tr("The disc was written, but can't be read."), [&](const QString &) {
                   return task.progressTask(std::min(1.0, double(QFileInfo(path).size()) / double(bytes)));
               });
}

void DiscRecorder::eject() const {
    const platform::OpenFile drive(open(QFile::encodeName(device), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    ioctl(drive, CDROM_LOCKDOOR, 0);
    ioctl(drive, CDROMEJECT);
}
