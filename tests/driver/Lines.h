#pragma once

#include <QMap>
#include <QVariant>
#include <optional>

class Driver;

/// Thrown by a line that can't be carried out. The text becomes its answer.
struct Refusal {
    QString text;
};

/// A line that is being read: words are parted by blanks, or stand in quotation marks. Each call takes what
/// it answers; a word that is missing, named by `what`, refuses the line.
class Words {
public:
    explicit Words(const QString &line) : _rest(line.trimmed()) {}

    bool atEnd() const { return _rest.isEmpty(); }
    bool atJson() const { return _rest.startsWith('{') || _rest.startsWith('['); }

    QString next(const QString &what);
    qint64 number(const QString &what);
    std::optional<int> wholeNumber(); ///< if the next word is one
    QVariant json();                  ///< all the rest

private:
    QString _rest;
};

/// In one line.
QString jsonText(const QVariant &value);

/// Lines that the driver knows. Each feature adds its own, in a file of its own:
///
///     static QString addMarker(Driver &driver, Words &words) { … }
///
///     static const Lines lines = {{"marker FRAME NAME", "Adds a marker.", addMarker}};
class Lines {
public:
    struct Line {
        QString usage; ///< begins with its name
        QString purpose;
        QString (*carryOut)(Driver &driver, Words &words); ///< answers a value, lines of " TEXT", or nothing
    };

    Lines(std::initializer_list<Line> lines);

    static const QMap<QString, Line> &all(); ///< by name
};
