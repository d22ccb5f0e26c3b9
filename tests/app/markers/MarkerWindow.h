#pragma once

#include "framework/services/QMUndoManager.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/window/OpenedWindow.h"
#include "tests/support/Playing.h"
#include "tests/support/Samples.h"

void loadMarkers();
void loadWindow();

/// Tests with a document window that has ten seconds of sound and three markers.
struct MarkerWindow : testing::Test {
    static constexpr int64_t length = 441'000;

    MarkerWindow() {
        [[maybe_unused]] static const bool loaded = (loadMarkers(), loadWindow(), true);
        document = QMSoundDocument::documentFromTracks(
            {trackOf(dataOf(std::vector<int16_t>(size_t(length), 8000)))}, "Song.wav", {}, before);
        window = openedWindow(*document);
    }
    ~MarkerWindow() override {
        document->close();
        for (const char *key : {"QMGenerateMarkers-Current", "QMModifyMarkers-Current"})
            platform::UserDefaults::standard().setValue(key, {});
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    const QMMarkerList::Markers &markers() const { return document->markers()->markers(); }
    QString undoName() const { return document->undoManager()->undoName(); }
    void undo() const { document->undoManager()->undo(); }
    void select(int64_t start, int64_t end) const {
        document->currentTrack()->sound()->setSelection({start, end});
    }

    const QMMarkerList::Markers before = {{"Verse", 100'001, 1}, {"Chorus", 200'002, 2}, {"End", 300'003, 3}};
    FakeDevices devices;
    std::shared_ptr<QMSoundDocument> document;
    QMSoundWindowController *window;
};

inline void PrintTo(const QMMarker &marker, std::ostream *out) {
    *out << marker.name.toStdString() << " at " << marker.position << " in " << marker.colorIndex;
}
