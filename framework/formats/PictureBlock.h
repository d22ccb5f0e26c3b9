#pragma once

#include <QByteArray>
#include <QImage>

/// A picture in the form of a FLAC file's block, which Ogg files store in a comment.
struct PictureBlock {
    static constexpr const char *CommentName = "METADATA_BLOCK_PICTURE=";
    static constexpr quint32 FrontCover = 3;

    quint32 type = FrontCover;
    QByteArray mimeType, description;
    quint32 width = 0, height = 0, depth = 0, colors = 0;
    QByteArray file;

    static PictureBlock fromBytes(const QByteArray &bytes);
    QByteArray bytes() const;

    /// Reduces the picture if it is too large for a block.
    static PictureBlock ofArtwork(const QImage &artwork);
};
