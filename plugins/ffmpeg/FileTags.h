#pragma once

#include "plugins/ffmpeg/Media.h"
#include "plugins/ffmpeg/MediaKind.h"

#include <memory>

/// What encoders note beside a sound: which frames of the file belong to it, since they put silence around
/// it, and how they were told to encode it.
struct Extent {
    int64_t first = 0;
    int64_t frames = -1; ///< -1: up to the end
    int64_t least = 0;   ///< what comes out of a whole file is no shorter
    int bitRate = 0;     ///< in bits a second, which the mean needn't reach; 0: not known
};

/// As a tag says it that many programs know ("iTunSMPB").
Extent extentFromGapless(const QString &text);
QString gaplessText(Extent extent);

/// Where a kind of file has titles, covers and the like, and who writes them there. Any thread.
class FileTags {
public:
    /// Null: such files have none.
    static std::unique_ptr<FileTags> of(const MediaKind &kind);
    virtual ~FileTags() = default;

    /// In metadata: what a file says beyond the keys, in its own way. A new file gets that, too.
    static constexpr char Kept[] = "QMKeptTags";

    /// Adds to metadata what the file says, with markers at that rate. Answers what it knows of the extent.
    virtual Extent read(const QString &path, const Media &media, double rate,
                        QVariantMap &metadata) const = 0;

    /// Yes: markers are among the tags. No: they are chapters, which ffmpeg writes with the sound.
    virtual bool holdMarkers() const { return false; }

    /// For a file that ffmpeg has just written. What only held for the sound before is left out.
    virtual platform::Result<> add(const QString &path, const QVariantMap &metadata,
                                   const Extent &extent) const = 0;
    /// Writes a copy of a file that differs in its tags and chapters alone. What metadata has no keys for
    /// stays. Unless markers are among the tags, it needs to know what the file says.
    virtual platform::Result<> copy(const QString &path, const QString &copy, const QVariantMap &metadata,
                                    const QVariantMap &old, QMProcessing &task) const = 0;
};

platform::Error cannotWriteTags(); ///< for the user

/// What ffprobe says, for keys that metadata doesn't have yet.
void addProbedTags(const Media &media, QVariantMap &metadata);

/// Players may expect the cover of a sound to be its picture, too.
std::unique_ptr<FileTags> mp4Tags(bool showCover);
std::unique_ptr<FileTags> asfTags();
std::unique_ptr<FileTags> adtsTags();
std::unique_ptr<FileTags> cafTags();
