#include "framework/model/LostRecordings.h"

#include "framework/model/RecordedFile.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "platform/system/Trash.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <algorithm>
#include <sys/sendfile.h>
#include <tuple>
#include <unistd.h>

static constexpr int64_t SamplesStart = sizeof(WaveHeader);

namespace {

/// A file with a part of a recording, or all of it.
struct LostFile {
    QString path, recording;
    int64_t start = 0; ///< position in the recording, in bytes of samples
    platform::OpenFile file;
    WaveHeader header = {};
    QString title = {};

    /// Writes the length of the samples, rounded to whole frames, and that of the data behind them.
    void setLength(int64_t bytes, int64_t bytesBehind = 0) {
        header.setLength(bytes / header.frameBytes * header.frameBytes, bytesBehind);
        (void)!pwrite(file, &header, sizeof header, 0);
    }
};

/// A file with the tag of a recording.
struct LostTag {
    QString path, recording;
    platform::OpenFile lock;
    QByteArray chunk;
};

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(LostRecordings)
};

} // namespace

/// Leaves out links, which somebody may have put on a disk: they could lead to any of the user's files.
static QFileInfoList filesNamed(const char *names, const QString &folder) {
    return QDir(folder).entryInfoList({names}, QDir::Files | QDir::NoSymLinks);
}

/// Deletes the files of recordings that the user has saved. The marks that say so are deleted last.
static void removeSaved(const QStringList &folders) {
    const auto recordingOf = [](const QFileInfo &file) { return file.completeBaseName().section('_', 3, 3); };
    const auto remove = [&](const QString &folder, const char *names, const QString &recording) {
        for (const QFileInfo &file : filesNamed(names, folder))
            if (recordingOf(file) == recording)
                if (const auto lock = platform::lockFile(file.filePath(), platform::IfFree); lock >= 0)
                    QFile::remove(file.filePath());
    };
    for (const QString &folder : folders)
        for (const QFileInfo &saved : filesNamed(RecordingFiles::Saved, folder)) {
            for (const QString &other : folders)
                for (const char *names : {RecordedFile::Names, RecordingFiles::Tags})
                    remove(other, names, recordingOf(saved));
            remove(folder, RecordingFiles::Saved, recordingOf(saved));
        }
}

static std::vector<LostFile> filesIn(const QStringList &folders) {
    std::vector<LostFile> files;
    for (const QString &folder : folders) {
        for (const QFileInfo &info : filesNamed(RecordedFile::Names, folder)) {
            const QStringList name = info.completeBaseName().split('_');
            LostFile lost{info.filePath(), name[3], name[4].toLongLong(),
                          platform::lockFile(info.filePath(), platform::IfFree)};
            if (lost.file < 0)
                continue;
            const bool isWave =
                pread(lost.file, &lost.header, sizeof lost.header, 0) == SamplesStart && lost.header.isWave();
            if (!isWave || info.size() <= SamplesStart) {
                QFile::remove(lost.path);
                continue;
            }
            // A file with a tag was complete, but couldn't be moved, or the program was killed before that.
            const bool hasTag = lost.header.bytesBehind() > 0;
            if (lost.header.hasThisLayout()) // files with another layout stay unchanged
                lost.setLength(hasTag ? lost.header.longDataBytes : info.size() - SamplesStart);
            files.push_back(std::move(lost));
        }
    }
    std::ranges::sort(files, {}, [](const LostFile &file) { return std::tie(file.recording, file.start); });
    return files;
}

/// Sorted with the older ones first: a newer tag may be incomplete, and the one before it is then used.
static std::vector<LostTag> tagsIn(const QStringList &folders) {
    std::vector<LostTag> tags;
    for (const QString &folder : folders)
        for (const QFileInfo &info : filesNamed(RecordingFiles::Tags, folder))
            if (auto lock = platform::lockFile(info.filePath(), platform::IfFree); lock >= 0)
                tags.push_back({info.filePath(), info.completeBaseName().section('_', 3), std::move(lock),
                                platform::readFile(info.filePath()).value_or(QByteArray())});
    return tags;
}

/// Copies the samples of a file into another one, beginning at a position in bytes.
static bool copySamples(const LostFile &from, const LostFile &to, int64_t position) {
    off_t done = SamplesStart;
    const off_t end = done + from.header.longDataBytes;
    lseek(to.file, SamplesStart + position, SEEK_SET);
    while (done < end)
        if (sendfile(to.file, from.file, &done, size_t(end - done)) <= 0 && errno != EINTR)
            return false;
    return fsync(to.file) == 0;
}

/// Appends the samples of the next file. Returns false if it doesn't continue this one, or if there is no
/// space.
static bool join(LostFile &file, const LostFile &next) {
    if (file.recording != next.recording || !file.header.hasThisLayout())
        return false;
    const int64_t position = next.start - file.start;
    if (!copySamples(next, file, position)) {
        (void)!ftruncate(file.file, SamplesStart + position);
        return false;
    }
    file.setLength(position + next.header.longDataBytes);
    return QFile::remove(next.path);
}

static void putTag(LostFile &file, const std::vector<LostTag> &tags,
                   const std::function<QString(const QByteArray &tag)> &titleOf) {
    const auto found = std::ranges::find_if(tags.rbegin(), tags.rend(), [&](const LostTag &tag) {
        return tag.recording == file.recording && TagChunk::isWhole(tag.chunk);
    });
    if (found == tags.rend())
        return;
    if (titleOf)
        file.title = titleOf(found->chunk.mid(sizeof(TagChunk)));
    const int64_t samples = file.header.longDataBytes, filler = samples % 2, size = found->chunk.size();
    file.setLength(samples, filler + size); // written first, so that the tag isn't mistaken for samples
    if (pwrite(file.file, found->chunk.constData(), size_t(size), SamplesStart + samples + filler) == size)
        return;
    (void)!ftruncate(file.file, SamplesStart + samples);
    file.setLength(samples);
}

/// Gives the file a meaningful name in the folder for recovered files, and returns its new path.
static QString rename(const LostFile &file) {
    const platform::Result<QString> folder = platform::recoveredFolder(QFileInfo(file.path).path());
    if (!folder)
        return file.path;
    const QDateTime time = QDateTime::fromString(file.recording.section('-', 0, 1), "yyyyMMdd-HHmmss");
    const QString when = time.toString("yyyy-MM-dd HH.mm.ss");
    const QString name =
        file.title.isEmpty()
            ? Texts::tr("Recording %1").arg(when)
            : platform::beginningOfName(platform::fileNameFor(file.title, *folder), 150) + ' ' + when;
    const QString start = *folder + '/' + name;
    QString path = start + ".wav";
    for (int number = 2; QFile::exists(path); number++)
        path = start + '_' + QString::number(number) + ".wav";
    return QFile::rename(file.path, path) ? path : file.path;
}

static QString textOfRecovery(const QStringList &inTrash, const QStringList &elsewhere) {
    QStringList text;
    if (!inTrash.isEmpty())
        text +=
            Texts::tr("Velmora Pro ended while it recorded. What it had recorded lies in your trash bin:") +
            '\n' + inTrash.join('\n');
    if (!elsewhere.isEmpty())
        text += Texts::tr("Velmora Pro ended while it recorded. What it had recorded lies here:") + '\n' +
                elsewhere.join('\n');
    text += Texts::tr("Open what you want to keep, and save it.");
    return text.join("\n\n");
}

void giveBackRecordings(const QStringList &folders, const std::function<void(const QString &path)> &open,
                        const std::function<QString(const QByteArray &tag)> &titleOf) {
    removeSaved(folders);
    std::vector<LostFile> recordings;
    for (LostFile &file : filesIn(folders))
        if (recordings.empty() || !join(recordings.back(), file))
            recordings.push_back(std::move(file));
    const std::vector<LostTag> tags = tagsIn(folders);
    for (LostFile &recording : recordings)
        if (recording.start == 0 && recording.header.hasThisLayout())
            putTag(recording, tags, titleOf);

    QStringList paths, inTrash, elsewhere;
    for (const LostFile &recording : recordings) {
        const QString path = rename(recording);
        const auto trashed = platform::moveToTrash(path);
        paths += trashed.value_or(path);
        if (trashed)
            inTrash += QFileInfo(path).fileName();
        else
            elsewhere += path;
    }
    // The next start tries again to restore files that found no space.
    const auto isNeeded = [&](const LostTag &tag) {
        return std::ranges::any_of(recordings, [&](const LostFile &recording) {
            return recording.recording == tag.recording && paths.contains(recording.path);
        });
    };
    for (const LostTag &tag : tags)
        if (!isNeeded(tag))
            QFile::remove(tag.path);
    if (recordings.empty())
        return;
    const auto answered = [=](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::First)
            std::ranges::for_each(paths, open);
    };
    platform::inMainAfter(1, [=] {
        QMErrorPresenter::showInfo({.message = Texts::tr("Crash recovery"),
                                    .description = textOfRecovery(inTrash, elsewhere),
                                    .buttons = {Texts::tr("Open"), Texts::tr("Not Now")}},
                                   nullptr, answered);
    });
}
