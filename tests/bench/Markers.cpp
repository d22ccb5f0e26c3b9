/*
 * Measures how long single editing commands take in a document with an hour of sound and 2000
 * markers, drawing included. Each command runs 40 times at places spread over the hour, and the
 * median and the slowest time are printed.
 */
#include "app/document/QMSoundDocument.h"
#include "app/shell/Plugs.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "tests/bench/Bench.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QWidget>
#include <algorithm>
#include <cstdio>

/// Returns how long a command takes until all of its changes have been drawn.
static double millisecondsOf(QMSoundDocument &document, const char *command) {
    QElapsedTimer timer;
    timer.start();
    platform::perform({.command = command}, &document);
    for (int pass = 0; pass < 4; pass++) // changes are announced first and drawn later
        QCoreApplication::processEvents();
    return double(timer.nsecsElapsed()) * 1e-6;
}

void benchMarkers() {
    constexpr int Markers = 2000, Rounds = 40;
    loadPlugs();
    const auto track = trackOfHour();
    const int64_t length = track->sound()->length();
    QMMarkerList::Markers markers;
    for (int i = 0; i < Markers; i++)
        markers.push_back({QString("Chapter %1").arg(i), length / Markers * i});
    const auto document = QMSoundDocument::documentFromTracks({track}, {}, {}, markers);
    document->window()->resize(1600, 900);
    // Handles the events of the resize now, so they don't count towards the first command.
    QCoreApplication::processEvents();
    std::printf("A step in an hour with %d markers\n", Markers);
    // The order matters: the undo steps follow as many inserted gaps and have those to take back.
    for (const char *command : {"insertGap:", "undo:", "addMarker:"}) {
        std::vector<double> times;
        for (int i = 0; i < Rounds; i++) {
            // Rounds are 3'969'000 frames apart, or 50 markers. Adding 39'690, half the distance
            // between markers, keeps the place clear of existing ones.
            const int64_t place = length / Rounds * i + length / Markers / 2;
            track->sound()->setSelection({place, place});
            times.push_back(millisecondsOf(*document, command));
        }
        std::sort(times.begin(), times.end());
        std::printf("  %s %.1f ms, slowest %.1f ms\n", command, times[Rounds / 2], times.back());
    }
    document->close();
}
