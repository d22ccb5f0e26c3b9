#include "app/batch/BatchWork.h"

#include "app/document/Changes.h"
#include "app/document/SoundContents.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/SamplerLoops.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/base/Errors.h"
#include "platform/base/Numbers.h"
#include "platform/system/Files.h"
#include "platform/system/Trash.h"
#include "platform/system/UserDefaults.h"

#include <QDir>
#include <QFileInfo>

using platform::Error;
using platform::Result;
using platform::UserDefaults;

struct BatchWork::Job {
    const BatchFile &file;
    Format format = {}; ///< of the result
    NameSource names = {};
    QString name = {};                   ///< of the result
    QStringList losses = {};             ///< what the result lacks, so that the original has to stay
    QStringList changes = {};            ///< the losses, and how its sound differs from the original
    std::optional<Error> notCopied = {}; ///< why the file can't be copied with new tags
    bool keepsSource = false;
};

bool BatchWork::process(const BatchFile &file, QMProcessing &task) {
    const QString name = QFileInfo(file.path).fileName();
    task.setTaskName(tr("Process file '%1'").arg(name));
    Job job = {.file = file,
               .names = {.baseName = QFileInfo(name).completeBaseName(),
                         .extension = QFileInfo(name).suffix(),
                         .groups = file.groups}};
    Result<> made;
    try {
        made = make(job, task);
    } catch (const std::exception &exception) {
        made = platform::errorWithText(exception.what());
    }
    if (made && !job.keepsSource && (_processor.deleteOriginal || isInPlace(job)))
        removeSource(file);
    if (!made && !made.error().isCancelled())
        _report.failOf(file.prefix + (job.name.isEmpty() ? name : job.name), made.error().text);
    task.progressTask(1);
    return bool(made);
}

/// Keeps loops only if the length is unchanged. Otherwise, the actions have moved the sound within them in an
/// unknown way.
static void keepLoops(QMBatchSound &sound, int64_t oldLength, double oldRate) {
    const QMSound &now = *sound.tracks.front()->sound();
    const double rate = now.quality().rate();
    const int64_t expected = scaledPosition(oldLength, rate / oldRate);
    if (std::abs(now.length() - expected) > 1)
        moveLoops(sound.metadata, {0, expected}, now.length(), rate);
}

static QMTracks copiesOf(const QMTracks &tracks) {
    QMTracks copies;
    for (const auto &track : tracks)
        copies.push_back(track->duplicateTrack());
    return copies;
}

static bool haveSameSamples(const QMSoundData &a, const QMSoundData &b) {
    if (!(a.quality() == b.quality()) || a.length() != b.length())
        return false;
    constexpr int64_t Frames = 1 << 16;
    const int64_t frameBytes = a.quality().sample();
    QByteArray one(Frames * frameBytes, '\0'), other = one;
    for (int64_t position = 0; position < a.length(); position += Frames) {
        a.read(one.data(), position, Frames);
        b.read(other.data(), position, Frames);
        if (one != other)
            return false;
    }
    return true;
}

/// Returns whether tracks sound the same as before the actions, which may only have selected something. Reads
/// the samples only if there were actions, since that takes as long as reading both sounds.
static bool areSame(const QMTracks &before, const QMTracks &now, bool hadActions) {
    return std::ranges::equal(before, now, [hadActions](const auto &a, const auto &b) {
        const QMTrackContent one = a->content(), other = b->content();
        return one.offset == other.offset && one.gaps == other.gaps && one.envelopes == other.envelopes &&
               a->effects().empty() && b->effects().empty() &&
               a->metadata()->objects() == b->metadata()->objects() &&
               (!hadActions || haveSameSamples(one.data, other.data));
    });
}

/// Returns whether the user has chosen how the sound is encoded.
static bool hasChosenEncoding(const QMBatchProcessor &processor) {
    const auto isChosen = [&](const QString &key) { return processor.metadata.contains(key); };
    return processor.format &&
           (isChosen(key::BitDepth) || std::ranges::any_of(processor.format->encodingKeys(), isChosen));
}

/// Returns whether a file with this metadata is encoded as the user has chosen, as far as the file tells.
static bool isEncodedAsChosen(const QMBatchProcessor &processor, const QVariantMap &metadata,
                              const SoundEncoding &encoding) {
    if (!processor.format)
        return true;
    QStringList keys = processor.format->encodingKeys();
    if (encoding.isLossless)
        keys += key::BitDepth;
    return std::ranges::all_of(keys, [&](const QString &key) {
        return !metadata.contains(key) || processor.metadata.value(key, metadata[key]) == metadata[key];
    });
}

/// Returns whether the batch leaves the kind of the file as it is. A format can have several kinds, such as
/// MP2 and MP3, which the extension tells.
static bool keepsKind(const QMBatchProcessor &processor, const BatchFile &file) {
    return !processor.format ||
           (processor.format == file.format &&
            QFileInfo(file.path).suffix().contains(file.format->defaultExtension(), Qt::CaseInsensitive));
}

Result<> BatchWork::make(Job &job, QMProcessing &task) {
    const BatchFile &file = job.file;
    bool canCopy = keepsKind(_processor, file) && file.format->properties().canEditMetadata;
    if (canCopy && _processor.actions.empty() && !hasChosenEncoding(_processor)) {
        Result<> copied = copyWithNewTags(job, task);
        if (copied || copied.error().isCancelled())
            return copied;
        job.notCopied = copied.error();
        canCopy = false;
    }
    std::vector<double> proportions = {1};
    for (const auto &action : _processor.actions)
        proportions.push_back(action->approximateDuration());
    proportions.push_back(1);
    QMTaskSplitter steps(task, proportions);

    Result<QMBatchSound> sound = read(job, steps);
    if (!sound)
        return sound.error();
    const QMSoundQuality quality = sound->tracks.back()->sound()->quality();
    const SoundEncoding encoding = file.format->encodingFor(sound->metadata, quality);
    job.names.metadata = sound->metadata;
    job.format = formatFor(file);
    job.name = outputName(_processor, job.names, *job.format);
    const QMTracks original = copiesOf(sound->tracks);
    canCopy = canCopy && !job.keepsSource; // a damaged file would stay damaged
    act(job, *sound, steps);
    keepLoops(*sound, original.front()->sound()->length(), quality.rate());
    steps.startNextTask();
    if (task.cancelled())
        return Error::cancelled();
    const bool isOriginal = areSame(original, sound->tracks, !_processor.actions.empty());
    if (canCopy && isOriginal && isEncodedAsChosen(_processor, sound->metadata, encoding) &&
        file.format->encodingFor(sound->metadata, quality) == encoding) {
        sound->metadata[key::MarkerRate] = quality.rate(); // by which markers are counted
        Result<> copied = copyWithTags(job, sound->metadata, steps);
        if (copied || copied.error().isCancelled())
            return copied;
        job.notCopied = copied.error();
    }
    if (!isOriginal) // then rounding the samples once more is inaudible
        forgetPart(sound->metadata, FilePart::FineSamples);
    return encode(job, {sound->tracks, sound->metadata, file.format, file.state, encoding, isOriginal},
                  steps);
}

/// Writes the sound into a new file, unless that would lose something which a copy of the old one should
/// keep.
Result<> BatchWork::encode(Job &job, const SoundContents &contents, QMProcessing &task) {
    const QVariantMap before = job.format->metadataFrom(contents.origin, contents.metadata);
    const SaveChoice choice = {job.format,
                               changesBetween(before, outputMetadata(_processor, job.names, before))};
    if (job.notCopied && !_processor.format && !canRewriteWithoutLoss(contents, choice))
        return *job.notCopied;
    // A user who has chosen a format knows how it sounds, but may not know its limits.
    job.changes = lossesOf(contents, choice, _processor.format ? QString() : job.file.path);
    job.losses = _processor.format ? thingsLost(contents, choice) : job.changes;
    return write(job, [&](const QString &path) {
        return writeContents(contents, path, choice, task, [&](double decibels) {
            const QString text = tr("It was too loud, and is cut off by %1 dB now. The original stays.");
            _report.warnOf(job.file.name(), text.arg(platform::shownNumber(decibels, 1)));
            job.keepsSource = true;
            return true;
        });
    });
}

/// Reports what the new file lacks, and keeps the original if it would be removed otherwise.
void BatchWork::reportLosses(Job &job, const QString &result) {
    const bool wouldGo = _processor.deleteOriginal || FileState::of(result).isSameFile(job.file.state);
    if (wouldGo && !job.losses.isEmpty()) {
        _report.warnOf(job.file.name(), tr("The original stays, since the new file lacks something.") + ' ' +
                                            job.changes.join(' '));
        job.keepsSource = true;
    } else if (!job.changes.isEmpty() && UserDefaults::standard().boolean("QMCheckFaithfulness")) {
        _report.noteLosses(job.file.name(), job.changes);
    }
}

/// Copies the file with new tags, without encoding its sound again.
Result<> BatchWork::copyWithNewTags(Job &job, QMProcessing &task) {
    const auto metadata = job.file.format->metadataForFile(job.file.path);
    if (!metadata)
        return platform::errorWithText(tr("Its tags can't be changed without encoding the sound again."));
    job.names.metadata = *metadata;
    job.name = outputName(_processor, job.names, *job.file.format);
    return copyWithTags(job, *metadata, task);
}

Result<> BatchWork::copyWithTags(Job &job, const QVariantMap &metadata, QMProcessing &task) {
    return write(job, [&](const QString &path) {
        return job.file.format->setMetadata(outputMetadata(_processor, job.names, metadata), job.file.path,
                                            path, task);
    });
}

Result<QMBatchSound> BatchWork::read(Job &job, QMProcessing &task) {
    const auto reader = job.file.format->reader();
    QMBatchSound sound;
    auto tracks = reader->readSoundFromFile(job.file.path, sound.metadata, task);
    if (!tracks)
        return tracks.error();
    if (tracks->empty())
        return platform::errorWithText(tr("There is no sound in it."));
    if (reader->missesParts()) {
        job.keepsSource = true;
        _report.warnOf(job.file.name(),
                       tr("The file is damaged. What is missing is silent, and the original stays."));
    }
    sound.tracks = std::move(*tracks);
    for (const auto &track : sound.tracks)
        track->sound()->selectAll();
    return sound;
}

/// Applies the actions. After an action with a warning or an error, the remaining ones are skipped. An action
/// that fails changes nothing.
void BatchWork::act(Job &job, QMBatchSound &sound, QMProcessing &steps) {
    for (const auto &action : _processor.actions) {
        steps.startNextTask();
        const QMBatchSound before = {copiesOf(sound.tracks), sound.metadata};
        Result<QMBatchSound> done = action->perform(std::move(sound), steps);
        sound = done ? std::move(*done) : before;
        if (steps.cancelled())
            return;
        if (!done) {
            job.keepsSource = true;
            return _report.failOf(job.file.prefix + job.name, done.error().text);
        }
        if (!sound.warning.isEmpty())
            return _report.warnOf(job.file.prefix + job.name, sound.warning);
    }
}

Result<> BatchWork::write(Job &job, const Writing &writing) {
    Result<QString> folder = folderFor(job.file);
    if (!folder)
        return folder.error();
    job.name = platform::fileNameFor(job.name, *folder); // memory cards don't allow some of the letters
    const QFileInfo wanted(QDir(*folder).filePath(job.name));
    if (wanted.isSymLink() && wanted.filePath() == job.file.path) {
        // As in a save, the link stays, and the file to which it leads is replaced.
        const Result<QString> followed = platform::followedPath(job.file.path);
        if (!followed)
            return followed.error();
        folder = QFileInfo(*followed).canonicalPath();
        job.name = QFileInfo(*followed).fileName();
    }
    const auto unfinished = platform::FileReplacement::beginIn(*folder, job.name);
    if (!unfinished)
        return unfinished.error();
    const QString &path = unfinished->path();
    if (Result<> written = writing(path); !written)
        return written;
    reportLosses(job, QDir(*folder).filePath(job.name));
    // Locks the file again, because the writer has replaced it.
    const auto lock = platform::lockFile(path, platform::IfFree);
    const auto placed = _places.place(path, job.name, job.file, job.keepsSource);
    if (!placed)
        return placed.error();

    const QString place = QFileInfo(*folder).fileName();
    if (placed->old == OutputPlaces::StaysHere) {
        job.keepsSource = true;
        _report.fail(tr("'%1' is already in '%2' and cannot be moved to the trash. The new file has another "
                        "name.")
                         .arg(job.name, place));
    } else if (placed->old == OutputPlaces::InTrash ||
               (placed->old == OutputPlaces::SourceInTrash && !isAnnounced())) {
        _report.noteReplaced(job.name, place);
    } else if (placed->name != job.name) {
        _report.warnOf(
            job.file.name(),
            tr("The new file is called '%1', since there is another '%2'.").arg(placed->name, job.name));
    }
    return {};
}

/// Returns whether the result replaces the original, as the window announces. If the extension didn't match
/// the format, the result has another name.
bool BatchWork::isInPlace(const Job &job) const {
    return _processor.location.isEmpty() && !_processor.doChangeName && !_processor.format &&
           job.format == job.file.format;
}

/// Returns whether the window has announced that originals are replaced.
bool BatchWork::isAnnounced() const { return _processor.deleteOriginal || _processor.location.isEmpty(); }

BatchWork::Format BatchWork::formatFor(const BatchFile &file) {
    const Format wanted = _processor.format ? _processor.format : file.format;
    if (wanted->properties().canWrite)
        return wanted;
    _report.note(tr("Files like '%1' cannot be written. Another format was used.")
                     .arg(QFileInfo(file.path).completeBaseName()));
    return QMSoundFormatManager::sharedInstance().allWritableFormats().front();
}

/// Returns the folder for the result: the batch's folder, or else that of the original.
Result<QString> BatchWork::folderFor(const BatchFile &file) const {
    const QString location = _processor.location;
    if (location.isEmpty())
        return QFileInfo(file.path).path();
    if (!_processor.hierarchy || file.prefix.isEmpty())
        return location;
    const QDir folder(location); // isn't created, because it may be on a disk that is missing
    if (!folder.exists() || !folder.mkpath(file.prefix))
        return platform::errorWithText(tr("The folder %1 could not be created.").arg(file.prefix));
    return QDir::cleanPath(folder.filePath(file.prefix));
}

/// Moves the original to the Trash, unless it has already been replaced by its result, or changed by another
/// program.
void BatchWork::removeSource(const BatchFile &file) {
    if (FileState::of(file.path) != file.state)
        return;
    if (const auto removed = platform::moveToTrash(file.path); !removed)
        _report.warnOf(file.name(), tr("The original stays where it is, since the trash can't take it: %1")
                                        .arg(removed.error().text));
}
