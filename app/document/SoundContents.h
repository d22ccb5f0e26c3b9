#pragma once

#include "app/shell/FileState.h"
#include "framework/formats/SoundEncoding.h"
#include "platform/base/Result.h"

#include <QVariantMap>
#include <memory>
#include <vector>

class QMProcessing;
class QMSoundFormat;
class QMTrack;

/// What files can hold of a sound. A document isn't needed to write it.
struct SoundContents {
    std::vector<std::shared_ptr<QMTrack>> tracks;
    QVariantMap metadata;                        ///< with the markers
    std::shared_ptr<const QMSoundFormat> origin; ///< the format that the metadata came with
    FileState file = {};                         ///< that it came with, if it still belongs to the sound
    SoundEncoding encoding = {};                 ///< of that file

    /// Returns the same with copies of the tracks, which later edits don't change. For the main thread.
    SoundContents copy() const;
};

/// What the user chose for a save: the format, and changes of the metadata (Changes.h), in which formats keep
/// how they write.
struct SaveChoice {
    std::shared_ptr<const QMSoundFormat> format;
    QVariantMap changes = {};
};

/// Returns what a file at that path would lack of the sound, as sentences for the user. Where it takes the
/// place of the file that the sound came with, this includes what only that one has.
QStringList lossesOf(const SoundContents &contents, const SaveChoice &choice, const QString &path);

/// Returns whether a file has all that it had, when its tags couldn't be changed by themselves and all of it
/// is written anew.
bool staysWholeWrittenAnew(const SoundContents &contents, const SaveChoice &choice);

/// Encodes the sound into a new file, which takes the place of an old one once it is complete. The peak
/// becomes the highest level of what was written; above 1 it had to be cut off.
platform::Result<> writeContents(const SoundContents &contents, const QString &path, const SaveChoice &choice,
                                 QMProcessing &task, float *peak = nullptr);
