#include "plugins/shared/Chapters.h"

#include "framework/formats/OtherTags.h"

#include <QMap>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>

namespace {

const char *const Frame = "FRAME", *const Color = "COLOR", *const Name = "NAME", *const Link = "URL";

QRegularExpressionMatch partsOf(const QString &name) {
    static const QRegularExpression parts("^CHAPTER(\\d+)([A-Z]*)$",
                                          QRegularExpression::CaseInsensitiveOption);
    return parts.match(name);
}

/// Returns seconds, or a negative value if the text isn't a time.
double timeFrom(const QString &text) {
    static const QRegularExpression time("^\\s*(\\d+):(\\d+):(\\d+(?:\\.\\d*)?)\\s*$");
    const QRegularExpressionMatch match = time.match(text);
    if (!match.hasMatch())
        return -1;
    return match.captured(1).toInt() * 3600.0 + match.captured(2).toInt() * 60.0 +
           match.captured(3).toDouble();
}

QString textOf(int64_t milliseconds) {
    const auto digits = [](int64_t number, int count) {
        return QString::number(number).rightJustified(count, '0');
    };
    const int64_t seconds = milliseconds / 1000;
    return digits(seconds / 3600, 2) + ':' + digits(seconds / 60 % 60, 2) + ':' + digits(seconds % 60, 2) +
           '.' + digits(milliseconds % 1000, 3);
}

} // namespace

bool isChapter(const QString &name) { return partsOf(name).hasMatch(); }

QMMarkerList::Markers markersFromChapters(const ChapterComments &comments, double rate) {
    QMap<int, QMap<QString, QString>> chapters;
    for (const auto &[name, value] : comments)
        if (const QRegularExpressionMatch parts = partsOf(name); parts.hasMatch())
            chapters[parts.captured(1).toInt()][parts.captured(2).toUpper()] = value;
    QMMarkerList::Markers markers;
    for (const QMap<QString, QString> &chapter : chapters) {
        const double frame = timeFrom(chapter[""]) * rate;
        if (frame < 0 || frame > 1e15)
            continue;
        int64_t position = std::llround(frame);
        // The exact position is only valid if no other program has moved the chapter.
        if (const int64_t exact = chapter[Frame].toLongLong(); std::abs(double(exact) - frame) * 1000 <= rate)
            position = exact;
        markers.push_back(
            {chapter[Name], position, std::clamp(chapter[Color].toInt(), 0, QMMarker::Colors - 1)});
        if (const QString link = chapter[Link]; !link.isEmpty())
            markers.back().notes[LinkOfChapter] = link;
    }
    std::ranges::stable_sort(markers, {}, &QMMarker::position);
    return markers;
}

ChapterComments chaptersFromMarkers(const QMMarkerList::Markers &markers, double rate) {
    ChapterComments comments;
    int number = 0;
    for (const QMMarker &marker : markers) {
        const QString chapter = "CHAPTER" + QString::number(++number).rightJustified(3, '0');
        comments.emplace_back(chapter, textOf(std::llround(double(marker.position) * 1000 / rate)));
        comments.emplace_back(chapter + Name, marker.name);
        comments.emplace_back(chapter + Frame, QString::number(marker.position));
        if (marker.colorIndex != 0)
            comments.emplace_back(chapter + Color, QString::number(marker.colorIndex));
        if (const QString link = marker.notes[LinkOfChapter].toString(); !link.isEmpty())
            comments.emplace_back(chapter + Link, link);
    }
    return comments;
}
