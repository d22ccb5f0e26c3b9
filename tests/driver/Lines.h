#pragma once

#include <QMap>
#include <QVariant>
#include <optional>

class Driver;

/// Thrown by a line that can't be carried out. The text is the answer.
struct Refusal {
    QString text;
};

/// Reads the words of a line, which are separated by blanks, or enclosed in quotation marks. Each call
/// removes the word that it returns. If a word is missing, the line is refused with the name in `what`.
class Words {
public:
    explicit Words(const QString &line) : _rest(line.trimmed()) {}

    bool atEnd() const { return _rest.isEmpty(); }
    bool atJson() const { return _rest.startsWith('{') || _rest.startsWith('['); }

    QString next(const QString &what);
    qint64 number(const QString &what);
    std::optional<int> wholeNumber(); ///< returns no value if the next word isn't a number
    QVariant json();                  ///< reads the rest of the line

private:
    QString _rest;
};

/// Returns a value as JSON in one line.
QString jsonText(const QVariant &value);

/// The lines that the driver supports. Each feature adds its own, in a separate file:
///
///     static QString addMarker(Driver &driver, Words &words) { … }
///
///     static const Lines lines = {{"marker FRAME NAME", "Adds a marker.", addMarker}};
class Lines {
public:
    struct Line {
        QString usage; ///< begins with its name
        QString purpose;
        /// Returns a value, lines of " TEXT", or nothing.
        QString (*carryOut)(Driver &driver, Words &words);
    };

    Lines(std::initializer_list<Line> lines);

    static const QMap<QString, Line> &all(); ///< by name
};
