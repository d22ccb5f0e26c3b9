#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <vector>

// The tags of Ogg and FLAC files: comments such as "TITLE=Nocturne", in UTF-8.
//
// Comments without a metadata key are stored under "QMVorbisComment-" and their name, so that no data of
// other programs is lost when a file is opened and saved. Several comments of one name are a list there.
// Several artists, for example, are one text under their key, "Anna; Bert", and become separate comments
// again.
//
// Comments about one encoding of the sound, such as its loudness, aren't added to the metadata.
//
// The rate is that of the sound: markers are in frames, and chapters in seconds.

using VorbisComments = std::vector<QByteArray>;

/// Programs that write Opus files traditionally use "DESCRIPTION" for the comment.
enum class CommentName { Comment, Description };

void readVorbisComments(const VorbisComments &comments, double rate, QVariantMap &metadata,
                        CommentName name = CommentName::Comment);

/// Returns the comments for a sound that is encoded again.
VorbisComments vorbisComments(const QVariantMap &metadata, double rate,
                              CommentName name = CommentName::Comment);

/// Returns the comments for a sound that stays unchanged. Old comments are kept, unless the metadata has
/// changed.
VorbisComments changedVorbisComments(const VorbisComments &old, QVariantMap metadata, double rate,
                                     CommentName name = CommentName::Comment);

/// Returns the text behind a beginning such as "ENCODER=", in the first comment with this beginning, or an
/// empty array if there is none.
QByteArray valueBehind(const QByteArray &beginning, const VorbisComments &comments);

/// The block or packet that contains the comments, without its name at the beginning.
struct CommentBlock {
    QByteArray encoder;
    VorbisComments comments;

    static CommentBlock fromBytes(const QByteArray &bytes);
    QByteArray bytes() const;
};
