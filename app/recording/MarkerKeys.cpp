#include "app/recording/MarkerKeys.h"

#include "app/markers/QMEditMarkerController.h"
#include "app/recording/QMSoundRecorder.h"

#include <QShortcut>
#include <QTime>
#include <algorithm>
#include <limits>

static QMMarker markerNow(const QMSoundRecorder &recorder, const KnownMarkers &known) {
    constexpr int64_t Behind = std::numeric_limits<int64_t>::max();
    QMMarker marker = recorder.take()->markers().empty() ? QMMarkerList(known.before).markerAt(Behind)
                                                         : QMMarker::markerAt(Behind);
    while (std::ranges::find(known.all, marker.name, &QMMarker::name) != known.all.end())
        marker = QMMarker::markerAt(Behind);
    marker.position = recorder.currentLength();
    return marker;
}

void addMarkerNow(QMSoundRecorder &recorder, const KnownMarkers &known) {
    recorder.take()->addMarker(markerNow(recorder, known));
}

static void edit(const std::shared_ptr<Take> &take, const QMMarker &marker, QWidget *window) {
    const auto replace = [take](const QMMarker &old, const std::optional<QMMarker> &by) {
        take->replaceMarker(old, by);
        if (by)
            by->save();
    };
    QMEditMarkerController::editMarker(marker, window, replace, true);
}

void addMarkerKeys(QWidget *window, QMSoundRecorder &recorder, const KnownMarkers &known) {
    const struct {
        QKeySequence key;
        bool hasTime, isEdited;
    } keys[] = {{Qt::Key_Tab, false, false},
                {Qt::SHIFT | Qt::Key_M, false, false},
                {Qt::Key_M, false, true},
                {Qt::SHIFT | Qt::Key_T, true, false},
                {Qt::Key_T, true, true}};
    for (const auto &[key, hasTime, isEdited] : keys) {
        auto *shortcut = new QShortcut(key, window);
        const auto set = [=, &recorder, hasTime = hasTime, isEdited = isEdited] {
            QMMarker marker = markerNow(recorder, known);
            if (hasTime)
                marker.name = QTime::currentTime().toString("HH:mm:ss");
            recorder.take()->addMarker(marker);
            if (isEdited)
                edit(recorder.take(), marker, window);
        };
        const auto follow = [=, &recorder] { shortcut->setEnabled(recorder.canMark()); };
        QObject::connect(shortcut, &QShortcut::activated, window, set);
        QObject::connect(&recorder, &QMSoundRecorder::changed, shortcut, follow);
        follow();
    }
}
