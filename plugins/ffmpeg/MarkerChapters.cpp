#include "plugins/ffmpeg/MarkerChapters.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <algorithm>
#include <cmath>

using Markers = QMMarkerList::Markers;

/// Players always have a chapter at 0, so one without a name isn't a marker. ffmpeg would join a backslash at
/// the end of a name to the next line.
Markers asChapters(const Markers &markers) {
    Markers chapters = markers;
    std::erase_if(chapters, [](const QMMarker &marker) { return marker.position < 0; });
    std::ranges::stable_sort(chapters, {}, &QMMarker::position);
    for (QMMarker &chapter : chapters) {
        chapter.colorIndex = 0;
        if (chapter.name.endsWith('\\'))
            chapter.name += ' ';
    }
    const auto repeated = std::ranges::unique(chapters, {}, &QMMarker::position);
    chapters.erase(repeated.begin(), repeated.end());
    if (!chapters.empty() && chapters.front().position > 0)
        chapters.insert(chapters.begin(), {{}, 0, 0});
    return chapters;
}

static Markers withoutStart(Markers chapters) {
    if (!chapters.empty() && chapters.front().position == 0 && chapters.front().name.isEmpty())
        chapters.erase(chapters.begin());
    return chapters;
}

QByteArray chapterFile(const Markers &markers, double rate, int64_t frames) {
    const Markers chapters = asChapters(markers);
    QByteArray file;
    for (size_t i = 0; i < chapters.size(); i++) {
        const int64_t start = chapters[i].position;
        const int64_t end = i + 1 < chapters.size() ? chapters[i + 1].position : std::max(frames, start + 1);
        QString name;
        for (const QChar letter : chapters[i].name) {
            if (QStringLiteral("=;#\\\n").contains(letter))
                name += '\\';
            name += letter;
        }
        file += QString("[CHAPTER]\nTIMEBASE=1/%1\nSTART=%2\nEND=%3\ntitle=%4\n")
                    .arg(std::lround(rate))
                    .arg(start)
                    .arg(end)
                    .arg(name)
                    .toUtf8();
    }
    return file.isEmpty() ? file : ";FFMETADATA1\n" + file;
}

QString exactMarkers(const Markers &markers, double rate) {
    if (withoutStart(asChapters(markers)) == markers)
        return {};
    QJsonArray list;
    for (const QMMarker &marker : markers)
        list += QJsonArray{double(marker.position) / rate, marker.colorIndex, marker.name};
    return QJsonDocument(list).toJson(QJsonDocument::Compact);
}

Markers markersFromChapters(const std::vector<Media::Chapter> &chapters, double rate, const QString &exact) {
    Markers markers, told;
    for (const auto &[seconds, name] : chapters)
        markers.push_back({name, std::llround(seconds * rate), 0});
    for (const QJsonValue &value : QJsonDocument::fromJson(exact.toUtf8()).array())
        told.push_back({value[2].toString(), std::llround(value[0].toDouble() * rate),
                        std::clamp(value[1].toInt(), 0, QMMarker::Colors - 1)});
    const auto isSame = [&](const QMMarker &a, const QMMarker &b) {
        constexpr double MostSeconds = 0.002; // because some files store milliseconds
        return a.name == b.name && std::abs(double(a.position - b.position)) <= MostSeconds * rate + 1;
    };
    return std::ranges::equal(asChapters(told), asChapters(markers), isSame) && !told.empty()
               ? told
               : withoutStart(markers);
}
