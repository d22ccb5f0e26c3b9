#pragma once

#include <QByteArray>
#include <QString>

struct Cid3Tag;

/// What a frame "APIC" of an ID3 tag holds.
struct Id3Picture {
    static constexpr char FrontCover = 3;
    QByteArray type, file; ///< the first is a MIME type
    QString description;
    char kind = FrontCover;

    static Id3Picture of(const Cid3Tag &frame);
    QByteArray data() const;
};
