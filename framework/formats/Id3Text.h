#pragma once

#include "framework/formats/Cid3Header.h"

#include <QStringList>

/// The content of a text frame of an ID3 tag. Comments, lyrics and the user's own entries have a description
/// before the text, and the first two also a language.
struct Id3Text {
    QByteArray language = "eng";
    QString description = {};
    QStringList texts; ///< only version 2.4 can store several; other versions join them with separators

    static bool isIn(const Cid3Tag &frame);
    explicit Id3Text(const QStringList &several) : texts(several) {}
    explicit Id3Text(const Cid3Tag &frame);
    QByteArray dataFor(quint32 id, int version) const;
};

/// The encoding of the texts in a frame, which the frame's first byte names.
class Id3Coding {
public:
    explicit Id3Coding(const QByteArray &data) : _number(data.isEmpty() ? char(Latin1) : data[0]) {}
    /// Returns Latin-1, which every program can read, if it has all characters of the text, or else a Unicode
    /// encoding.
    static Id3Coding of(const QString &text);

    char number() const { return _number; }
    QByteArray encode(const QString &text) const;
    QByteArray end() const { return QByteArray(isWide() ? 2 : 1, '\0'); }
    /// Removes a text and the zero behind it from the front of the data, and returns the text.
    QString takeFrom(QByteArray &data) const;

private:
    enum Number : char { Latin1, Utf16, Utf16BigEndian, Utf8 };
    explicit Id3Coding(Number number) : _number(number) {}
    bool isWide() const { return _number == Utf16 || _number == Utf16BigEndian; }
    qsizetype lengthOfText(const QByteArray &data) const;
    QString wideText(const QByteArray &text) const;

    char _number;
};
