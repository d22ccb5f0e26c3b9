#include "app/markers/CueSheet.h"

#include <QRegularExpression>
#include <QStringDecoder>
#include <algorithm>
#include <cmath>
#include <cstdlib>

static const QStringList &colors() {
    static const QStringList colors = {"black", "red", "green", "blue", "cyan", "magenta"};
    return colors;
}

static const QRegularExpression &lineEnd() {
    static const QRegularExpression lineEnd("\\R");
    return lineEnd;
}

QString CueSheet::typeOfExtension(const QString &extension) {
    if (extension == "mp3")
        return "MP3";
    return extension == "wav" ? "WAVE" : "AIFF";
}

/// Returns the number of frames that a reader computes for `count` units of a sheet.
static double read(double unit, double count) { return std::trunc(unit * count + 0.5); }

namespace {

/// A position in the units of a sheet. Each unit is as large as possible without the reader's rounding
/// exceeding the position.
class Time {
public:
    Time(int64_t position, double rate) : _rest(position) {
        for (const auto &[unit, most] : {std::pair(60 * rate, 1e12), {rate, 59}, {rate / 75, 74}})
            take(unit, most);
    }
    QString text() const { return _fields.join(':'); }
    int64_t rest() const { return _rest; } ///< the remaining frames

private:
    void take(double unit, double most) {
        double count = std::clamp(std::trunc((double(_rest) + 0.5) / unit), 0.0, most);
        if (count > 0 && read(unit, count) > double(_rest))
            count--;
        _rest -= int64_t(read(unit, count));
        _fields += QString::number(qint64(count)).rightJustified(2, '0');
    }

    int64_t _rest;
    QStringList _fields;
};

} // namespace

QByteArray CueSheet::text(const QMMarkerList::Markers &markers, double rate) const {
    QString text;
    const auto add = [&text](const QString &indent, const QString &line) { text += indent + line + '\n'; };
    const auto quoted = [](QString name) { return '"' + name.replace(lineEnd(), " ") + '"'; };
    add("", "TITLE " + quoted(title));
    add("", "FILE " + quoted(file) + ' ' + fileType);
    if (!performer.isEmpty())
        add("", "PERFORMER " + quoted(performer));
    int number = 0;
    for (const QMMarker &marker : markers) {
        const Time time(marker.position, rate);
        add("  ", "TRACK " + QString::number(++number).rightJustified(2, '0') + " AUDIO");
        add("    ", "TITLE " + quoted(marker.name));
        add("    ", "INDEX 01 " + time.text());
        if (time.rest() != 0)
            add("    ", "REM OFFSET " + QString::number(float(double(time.rest()) * 1000 / rate), 'f', 6));
        add("    ", "REM COLOR " + colors().value(marker.colorIndex, colors().first()));
    }
    return text.toUtf8();
}

/// Converts a number of frames to a position. Sheets may contain any number, so it is limited to those that
/// doubles can represent exactly.
static int64_t position(double frames) { return frames > 0 ? int64_t(std::min(frames, 0x1p53)) : 0; }

/// Reads a line below "TRACK" into the marker.
static void readLine(const QString &line, const QStringList &words, double rate, QMMarker &marker) {
    const QString command = words[0].toUpper();
    const QString what = words.value(1), value = words.value(2);
    if (command == "TITLE" && words.size() > 1) {
        static const QRegularExpression quotes("^\"+|\"+$");
        marker.name = line.mid(command.size() + 1).remove(quotes);
    } else if (command == "INDEX" && what == "01") {
        const QStringList fields = value.split(':');
        const auto count = [&](int field) {
            return double(std::strtoll(fields[field].toLatin1().constData(), nullptr, 10));
        };
        if (fields.size() == 3)
            marker.position =
                position(read(60 * rate, count(0)) + read(rate, count(1)) + read(rate / 75, count(2)));
    } else if (command == "REM" && what.toUpper() == "OFFSET") {
        marker.position = position(double(marker.position) + read(rate * 0.001, value.toFloat()));
    } else if (command == "REM" && what.toUpper() == "COLOR" && colors().contains(value)) {
        marker.colorIndex = int(colors().indexOf(value));
    }
}

QMMarkerList::Markers CueSheet::markersIn(const QByteArray &text, double rate) {
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString decoded = decoder(text);
    QMMarkerList::Markers markers;
    if (decoder.hasError())
        return markers;
    for (const QString &each : decoded.split(lineEnd())) {
        const QString line = each.trimmed();
        const QStringList words = line.split(' ');
        if (words[0].toUpper() == "TRACK")
            markers.push_back({});
        else if (!markers.empty())
            readLine(line, words, rate, markers.back());
    }
    return markers;
}
