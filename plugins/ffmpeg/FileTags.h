#pragma once

#include "plugins/ffmpeg/Media.h"
#include "plugins/ffmpeg/MediaKind.h"

#include <memory>

/// Notes of an encoder about a sound: which frames of the file belong to it, because encoders add silence
/// around it, and the bit rate that was asked for.
struct Extent {
    int64_t first = 0;
    int64_t frames = -1; ///< -1 for all frames up to the end
    int64_t least = 0;   ///< the least length of the sound if the file is complete
    int bitRate = 0;     ///< in bits a second; the mean may be lower; 0 if unknown
};

/// Convert the extent from and to the text of a tag that many programs support ("iTunSMPB").
Extent extentFromGapless(const QString &text);
QString gaplessText(Extent extent);

/// Reads and writes titles, covers and other tags of a kind of file. Thread-safe.
class FileTags {
public:
    /// Returns null if such files have no tags.
    static std::unique_ptr<FileTags> of(const MediaKind &kind);
    virtual ~FileTags() = default;

    /// A key of the metadata: the tags of a file for which there are no keys, in the file's own form. They
    /// are also written into new files.
    static constexpr char Kept[] = "QMKeptTags";

    /// Adds the tags of a file to the metadata, with the positions of markers at that rate. Returns what is
    /// known about the extent.
    virtual Extent read(const QString &path, const Media &media, double rate,
                        QVariantMap &metadata) const = 0;

    /// Returns true if markers are stored in the tags, and false if they are chapters, which ffmpeg writes
    /// with the sound.
    virtual bool holdMarkers() const { return false; }

    /// Adds tags to a file that ffmpeg has just written, without those that only applied to the previous
    /// encoding.
    virtual platform::Result<> add(const QString &path, const QVariantMap &metadata,
                                   const Extent &extent) const = 0;
    /// Writes a copy of a file with other tags and chapters. Tags for which the metadata has no keys stay
    /// unchanged. Old is the present metadata of the file, which is needed unless holdMarkers() is true.
    virtual platform::Result<> copy(const QString &path, const QString &copy, const QVariantMap &metadata,
                                    const QVariantMap &old, QMProcessing &task) const = 0;
};

platform::Error cannotWriteTags(); ///< returns an error for the user

/// Adds the tags that ffprobe has found, unless the metadata already has their keys.
void addProbedTags(const Media &media, QVariantMap &metadata);
/// Returns whether that function reads tags of this name, which then aren't texts of another program.
bool isProbedTag(const QString &name);

/// If showCover is true, the cover is also written as a picture track, which some players expect.
std::unique_ptr<FileTags> mp4Tags(bool showCover);
std::unique_ptr<FileTags> asfTags();
std::unique_ptr<FileTags> adtsTags();
std::unique_ptr<FileTags> cafTags();
