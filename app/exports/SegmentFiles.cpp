#include "app/exports/SegmentFiles.h"

#include "app/document/TrackEdits.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskMultiSplitter.h"
#include "framework/services/QMTaskSplitter.h"
#include "platform/base/Errors.h"
#include "platform/events/OneOfMany.h"
#include "platform/system/Files.h"
#include "platform/system/Trash.h"

#include <QCoreApplication>
#include <QDir>
#include <atomic>

using platform::Error;
using platform::Result;

namespace {

class Writing {
    Q_DECLARE_TR_FUNCTIONS(SegmentFiles)
public:
    Writing(const SoundContents &document, const std::vector<Segment> &segments, const QDir &folder,
            const SaveChoice &choice, bool numbered, QMProcessing &task) :
        _document(document),
        _segments(segments),
        _folder(folder),
        _choice(choice),
        _numbered(numbered && segments.size() > 1),
        _task(task),
        _names(fileNames(segments, choice.format->defaultExtension(), folder.path())) {}

    Result<> run() {
        QMTaskMultiSplitter tasks(_task, int(_segments.size()));
        platform::parallel(int(_segments.size()), [&](int index) {
            const platform::OneOfMany here;
            if (_hasFailed || _task.cancelled())
                return;
            const Result<> written = write(size_t(index), *tasks.retrieveNextSlave());
            if (!written && !_hasFailed.exchange(true))
                _failure = written;
        });
        return _task.cancelled() ? Result<>(Error::cancelled()) : _failure;
    }

    double cutOff() const { return _cutOff; } ///< in decibels, for the loudest file

private:
    void noteCutOff(double decibels) {
        for (double most = _cutOff; decibels > most && !_cutOff.compare_exchange_weak(most, decibels);) {}
    }

    Result<> write(size_t index, QMProcessing &task) {
        const QString name = _names[qsizetype(index)];
        SoundContents contents = contentsOf(_segments[index], _document);
        if (_numbered) {
            contents.metadata[key::Track] = QString("%1/%2").arg(index + 1).arg(_segments.size());
            removeOwnTexts(contents.metadata, {"TRACKTOTAL", "TOTALTRACKS"});
            // The title can have letters that file names can't.
            const QString title = _segments[index].name.trimmed();
            contents.metadata[key::Title] = title.isEmpty() ? QFileInfo(name).completeBaseName() : title;
        }
        const Result<> written =
            writeContents(contents, _folder.filePath(name), _choice, task, [&](double decibels) {
                noteCutOff(decibels);
                return true;
            });
        if (written || written.error().isCancelled())
            return written;
        return platform::errorWithText(tr("'%1' could not be written.").arg(name) + ' ' +
                                       written.error().text);
    }

    const SoundContents &_document;
    const std::vector<Segment> &_segments;
    const QDir _folder;
    const SaveChoice &_choice;
    const bool _numbered;
    QMProcessing &_task;
    const QStringList _names;
    std::atomic<double> _cutOff = 0;
    std::atomic<bool> _hasFailed = false; ///< prevents that further files begin
    Result<> _failure;                    ///< the first error
};

} // namespace

/// Applies the effects of the tracks, unless the format stores effects. Some, such as echoes, depend on
/// earlier sound, so the whole sound has to be processed before it is split.
static Result<SoundContents> withEffectsInSound(SoundContents document, const QMSoundFormat &format,
                                                QMProcessing &task) {
    QMTaskSplitter steps(task, int(document.tracks.size()));
    for (auto &track : document.tracks) {
        if (!track->effects().empty() && !format.unfaithfulReasons({track}, {}).isEmpty()) {
            const auto whole = bounced(track, steps);
            if (!whole)
                return whole.error();
            track = *whole;
        }
        steps.startNextTask();
    }
    return document;
}

Result<> writeSegments(const SoundContents &document, const std::vector<Segment> &segments,
                       const QString &path, const SaveChoice &choice, bool numbered, QMProcessing &task,
                       const MayCutOff &mayCutOff) {
    const Result<QString> followed = platform::followedPath(path);
    if (!followed)
        return followed.error();
    const QFileInfo place(*followed);
    const auto beside = platform::FileReplacement::beginIn(place.path(), place.fileName());
    const QDir files(beside ? beside->folder() : QString());
    if (!beside || !QDir().mkdir(files.path()))
        return platform::errorWithText(
            QCoreApplication::translate("SegmentFiles", "The folder %1 could not be created.").arg(path) +
            ' ' + QCoreApplication::translate("SegmentFiles", "Choose a folder in which you may write."));
    const bool hasEffects =
        std::ranges::any_of(document.tracks, [](const auto &track) { return !track->effects().empty(); });
    QMTaskSplitter steps(task, {hasEffects ? 1.0 : 0.0, 1.0});
    const Result<SoundContents> sound = withEffectsInSound(document, *choice.format, steps);
    if (!sound)
        return sound.error();
    steps.startNextTask();
    Writing writing(*sound, segments, files, choice, numbered, steps);
    if (Result<> written = writing.run(); !written)
        return written;
    if (writing.cutOff() > 0 && mayCutOff && !mayCutOff(writing.cutOff()))
        return Error::cancelled();
    if (place.exists())
        return platform::replaceAndTrash(files.path(), *followed);
    if (!QDir().rename(files.path(), *followed))
        return platform::lastSystemError();
    return {};
}
