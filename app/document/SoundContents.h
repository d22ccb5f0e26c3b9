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

/// What files can hold of a sound. A document isn't needed to write it.
struct SoundContents {
    std::vector<std::shared_ptr<QMTrack>> tracks;
    QVariantMap metadata;                        ///< with the markers
    std::shared_ptr<const QMSoundFormat> origin; ///< the format that the metadata came with
    FileState file = {};                         ///< that it came with, if it still belongs to the sound
    SoundEncoding encoding = {};                 ///< of that file
    bool isOriginal = false;                     ///< the sound is still the one that the metadata came with

    /// Returns the same with copies of the tracks, which later edits don't change. For the main thread.
    SoundContents copy() const;
};

/// What the user chose for a save: the format, and changes of the metadata (Changes.h), in which formats keep
/// how they write.
struct SaveChoice {
    std::shared_ptr<const QMSoundFormat> format;
    QVariantMap changes = {};
};

/// Returns what a file would lack of the tracks, and of what came with them, as sentences for the user.
QStringList thingsLost(const SoundContents &contents, const SaveChoice &choice);

/// The same with what the sound itself loses in a file at that path. Where it takes the place of the file
/// that the sound came with, both are compared.
QStringList lossesOf(const SoundContents &contents, const SaveChoice &choice, const QString &path);

/// Returns whether a file has all that it had, when its tags couldn't be changed by themselves and all of it
/// is written anew.
bool staysWholeWrittenAnew(const SoundContents &contents, const SaveChoice &choice);

/// Returns by how many decibels a sound with that peak is cut off in a file that holds no more than 1, where
/// that can be heard. What comes from a lossy file is a little louder than its original by itself.
double cutOff(float peak, const SoundEncoding &origin);

/// Encodes the sound into a new file, which takes the place of an old one once it is complete. A worker's.
/// The function hears by how many decibels the sound had to be cut off, and answers whether the new file may
/// stay.
using MayCutOff = std::function<bool(double decibels)>;
platform::Result<> writeContents(const SoundContents &contents, const QString &path, const SaveChoice &choice,
                                 QMProcessing &task, const MayCutOff &mayCutOff = {});
