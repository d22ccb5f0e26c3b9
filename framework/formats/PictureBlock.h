#pragma once

#include <QByteArray>
#include <QImage>

/// A picture as FLAC files hold it in a block, and Ogg files in a comment.
struct PictureBlock {
    static constexpr const char *CommentName = "METADATA_BLOCK_PICTURE=";
    static constexpr quint32 FrontCover = 3;

    quint32 type = FrontCover;
    QByteArray mimeType, description;
    quint32 width = 0, height = 0, depth = 0, colors = 0;
    QByteArray file;

    static PictureBlock fromBytes(const QByteArray &bytes);
    QByteArray bytes() const;

    /// Made smaller where no block has room for it.
    static PictureBlock ofArtwork(const QImage &artwork);
};
