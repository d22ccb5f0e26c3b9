#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <vector>

// What Ogg and FLAC files say about their sound: comments such as "TITLE=Nocturne", in UTF-8.
//
// Those that have no key of their own are kept under "QMVorbisComment-" and their name, so that opening and
// saving a file loses nothing that other programs put there. Several of one name are a list there. Several
// artists and the like are one text under their key, "Anna; Bert", and get comments of their own again.
//
// Comments on one encoding of the sound, such as its loudness, are not among the metadata.
//
// The rate is that of the sound: markers count its frames, and chapters tell the time.

using VorbisComments = std::vector<QByteArray>;

/// Programs that write Opus files have long called the comment "DESCRIPTION".
enum class CommentName { Comment, Description };

void readVorbisComments(const VorbisComments &comments, double rate, QVariantMap &metadata,
                        CommentName name = CommentName::Comment);

/// For a sound that is encoded anew.
VorbisComments vorbisComments(const QVariantMap &metadata, double rate,
                              CommentName name = CommentName::Comment);

/// For a sound that stays as it is. Comments stay, too, unless the metadata says something else.
VorbisComments changedVorbisComments(const VorbisComments &old, QVariantMap metadata, double rate,
                                     CommentName name = CommentName::Comment);

/// What stands behind a beginning such as "ENCODER=", in the first comment that has it. Empty: none has.
QByteArray valueBehind(const QByteArray &beginning, const VorbisComments &comments);

/// The block or packet that holds comments, behind its name.
struct CommentBlock {
    QByteArray encoder;
    VorbisComments comments;

    static CommentBlock fromBytes(const QByteArray &bytes);
    QByteArray bytes() const;
};
