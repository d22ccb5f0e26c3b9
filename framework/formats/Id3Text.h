#pragma once

#include "framework/formats/Cid3Header.h"

#include <QStringList>

/// What is written in a text frame of an ID3 tag. Comments, lyrics and a user's own entries have a
/// description before the text, the first two also a language.
struct Id3Text {
    QByteArray language = "eng";
    QString description = {};
    QStringList texts; ///< several in version 2.4 only; others have signs between them

    static bool isIn(const Cid3Tag &frame);
    explicit Id3Text(const QStringList &several) : texts(several) {}
    explicit Id3Text(const Cid3Tag &frame);
    QByteArray dataFor(quint32 id, int version) const;
};

/// How the texts of a frame are encoded: its first byte says so.
class Id3Coding {
public:
    explicit Id3Coding(const QByteArray &data) : _number(data.isEmpty() ? char(Latin1) : data[0]) {}
    /// The one that any program reads, if it has all characters.
    static Id3Coding of(const QString &text);

    char number() const { return _number; }
    QByteArray encode(const QString &text) const;
    QByteArray end() const { return QByteArray(isWide() ? 2 : 1, '\0'); }
    /// Takes a text from the front of the data, and the zero behind it.
    QString takeFrom(QByteArray &data) const;

private:
    enum Number : char { Latin1, Utf16, Utf16BigEndian, Utf8 };
    explicit Id3Coding(Number number) : _number(number) {}
    bool isWide() const { return _number == Utf16 || _number == Utf16BigEndian; }
    qsizetype lengthOfText(const QByteArray &data) const;
    QString wideText(const QByteArray &text) const;

    char _number;
};
