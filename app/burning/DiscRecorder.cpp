#include "app/burning/DiscRecorder.h"

#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "platform/system/ChildTool.h"

#include <QRegularExpression>

using platform::ChildTool;
using platform::Result;

static Result<std::unique_ptr<ChildTool>> start(const QStringList &arguments,
                                                const ChildTool::Cancelled &cancelled = {}) {
    const Result<QString> program = ChildTool::find("cdrdao");
    if (!program)
        return program.error();
    return ChildTool::start(*program, arguments, ChildTool::Output::Words, cancelled);
}

/// What it has told. It may say much with a failure, too.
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
        QStringList words = match.captured(2).split(','); // maker, model, version
        for (QString &word : words)
            word = word.simplified();
        recorders.push_back({match.captured(1), words.mid(0, 2).join(' ')});
    }
    return recorders;
}

int64_t DiscRecorder::room() const {
    static const QRegularExpression blocks("Total Capacity[^\\n]*\\((\\d+) blocks");
    return blocks.match(wordsAfter({"disk-info", "--device", device})).captured(1).toLongLong();
}

/// Of what it counts in megabytes.
static double fractionIn(const QString &words) {
    static const QRegularExpression progress("Wrote (\\d+) of (\\d+) MB");
    const qsizetype last = words.lastIndexOf("Wrote ");
    const QRegularExpressionMatch match = progress.match(words, std::max<qsizetype>(last, 0));
    return match.hasMatch() ? match.captured(1).toDouble() / std::max(1.0, match.captured(2).toDouble()) : 0;
}

Result<> DiscRecorder::write(const QString &contents, QMProcessing &task) const {
    std::unique_ptr<ChildTool> writing;
    const auto cancelled = [&] { return task.progressTask(writing ? fractionIn(writing->words()) : 0); };
    auto tool = start({"write", "-n", "--eject", "--device", device, contents}, cancelled);
    if (!tool)
        return tool.error();
    writing = std::move(*tool);
    const Result<> written = writing->finish();
    if (written || written.error().isCancelled())
        return written;
    return platform::errorWithText(tr("The disc could not be written.") + ' ' + written.error().text);
}
