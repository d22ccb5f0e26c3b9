#pragma once

#include "app/shell/FileState.h"
#include "framework/formats/SoundEncoding.h"
#include "platform/base/Result.h"

#include <QVariantMap>
#include <functional>
#include <memory>
#include <vector>

class QMProcessing;
class QMSoundFormat;
class QMTrack;

/// Everything about a sound that files can hold. Writing it needs no document.
struct SoundContents {
    std::vector<std::shared_ptr<QMTrack>> tracks;
    QVariantMap metadata;                        ///< with the markers
    std::shared_ptr<const QMSoundFormat> origin; ///< the format from which the metadata came
    FileState file = {};         ///< the file from which the sound came, if it still has the same content
    SoundEncoding encoding = {}; ///< of that file
    bool isOriginal = false;     ///< the sound hasn't changed since its metadata was read

    /// Returns a copy with copies of the tracks, which later edits don't change. Call it on the main thread.
    SoundContents copy() const;
};

/// The user's choices for a save: the format, and changes of the metadata (see Changes.h). Formats keep their
/// settings there.
struct SaveChoice {
    std::shared_ptr<const QMSoundFormat> format;
    QVariantMap changes = {};
};

/// What becomes of the picture of the film from which a sound comes.
enum class FilmPicture {
    Kept,
    Lost,      ///< so the user is asked
    NotMissed, ///< there is none, or the sound has had a file without it before
};
/// Decides that for a new file. If `isCopied`, that is the old one with other tags.
FilmPicture pictureFor(const SoundContents &contents, const QMSoundFormat &format, bool isCopied);

/// Returns what a file couldn't keep of the tracks and their metadata, as sentences for the user.
QStringList thingsLost(const SoundContents &contents, const SaveChoice &choice);

/// Returns the same, and also what the sound itself would lose in a file at this path. If the file replaces
/// the one from which the sound came, the two are compared.
QStringList lossesOf(const SoundContents &contents, const SaveChoice &choice, const QString &path);

/// Returns whether nothing gets lost if the whole file is written anew, which is necessary if its format
/// can't change the tags alone.
bool canRewriteWithoutLoss(const SoundContents &contents, const SaveChoice &choice);

/// Returns by how many decibels a sound with this peak is cut off in a file whose samples hold at most 1, or
/// 0 if that can't be heard. Sound from a lossy file is a little louder than its original anyway.
double cutOff(float peak, const SoundEncoding &origin);

/// Encodes the sound into a new file, which replaces an old one once it is complete. Call it on a worker. If
/// the sound had to be cut off, `mayCutOff` gets the number of decibels, and returns whether the new file may
/// stay.
using MayCutOff = std::function<bool(double decibels)>;
platform::Result<> writeContents(const SoundContents &contents, const QString &path, const SaveChoice &choice,
                                 QMProcessing &task, const MayCutOff &mayCutOff = {});
