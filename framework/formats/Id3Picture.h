#pragma once

#include <QByteArray>
#include <QString>

struct Cid3Tag;

/// The content of a frame "APIC" of an ID3 tag.
struct Id3Picture {
    static constexpr char FrontCover = 3;
    QByteArray type, file; ///< type is a MIME type
    QString description;
    char kind = FrontCover;

    static Id3Picture of(const Cid3Tag &frame);
    QByteArray data() const;
};
