/*
 * Opens a long concert with 400 markers and, on top of it, the dialogs, popover and palette that
 * deal with markers and information. window() builds the document and its window; dialogOf() sends
 * it a command and takes the modal dialog that comes up. editMarker() alone does without that
 * document. Except for the palette, results are looked up as the active modal or popup widget
 * right after the call, so they have to be open by then.
 */
#include "tests/gallery/Markers.h"

#include "app/document/QMSoundDocument.h"
#include "app/markers/QMEditMarkerController.h"
#include "app/markers/QMMarkerController.h"
#include "app/window/QMSoundWindowController.h"
#include "platform/desktop/Refresh.h"
#include "tests/support/Samples.h"

#include <QApplication>
#include <QLinearGradient>
#include <QPainter>

namespace {

QImage cover() {
    QImage cover(600, 600, QImage::Format_RGB32);
    QPainter painter(&cover);
    QLinearGradient sky(0, 0, 0, 600);
    sky.setColorAt(0, "#1d3557");
    sky.setColorAt(1, "#f4a261");
    painter.fillRect(cover.rect(), sky);
    painter.setBrush(QColor("#e9c46a"));
    painter.setPen(Qt::NoPen);
    // A circle 200 wide, with 200 left on either side.
    painter.drawEllipse(200, 250, 200, 200);
    return cover;
}

/// An hour, of which ten minutes are seen.
QMSoundWindowController *window() {
    QMMarkerList::Markers markers;
    const char *const names[] = {"Intro", "Verse 1", "Chorus", "A rather long name of a bridge & more",
                                 "Solo"};
    // Markers are 61 s and 7 frames apart: index 0 at 60 s, index 3 just after 243 s, index 399
    // just after 24399 s, still within the 25200 s of silence. Names repeat after 5 and the last
    // value after 6, so a pair of both comes again only after 30.
    for (int index = 0; index < 400; ++index)
        markers.push_back({names[index % 5], (60 + index * 61LL) * 8000 + index * 7, index % 6});
    const auto track = trackOf(QMSoundData::silence({8000, 2, 1}, 8000 * 3600 * 7));
    const auto document = QMSoundDocument::documentFromTracks({track}, "Concert",
                                                              {{"QMTitle", "Evening on the Lake"},
                                                               {"QMArtist", "Anna Berg"},
                                                               {"QMTrack", "3/12"},
                                                               {"QMGenre", "Jazz"},
                                                               {"QMBeats", 120.5F},
                                                               {"QMCodec", "FLAC"},
                                                               {"QMFilesize", 31'245'678},
                                                               {"QMComment", "Recorded in the town hall."},
                                                               {"QMArtwork", cover()}},
                                                              markers);
    document->setSaved(document->state()); // closing asks nothing
    auto *window = dynamic_cast<QMSoundWindowController *>(document->window());
    window->resize(1000, 560);
    // 600 s at 8000 Hz are 4,800,000 frames. They hold the first nine markers, the ninth at 548 s,
    // while the tenth comes at 609 s.
    window->scrollTo(0, 600 * 8000);
    // Handles the waiting events of the window before a caller opens something on it.
    QCoreApplication::processEvents();
    return window;
}

QWidget *dialogOf(const char *command) {
    window()->perform(command);
    return QApplication::activeModalWidget();
}

} // namespace

QWidget *markerPopover() {
    auto *opened = window();
    // Index 3 is the marker with the long name, at 243 s and so within the ten minutes in view.
    opened->editMarker(opened->soundDocument()->markers()->markers()[3]);
    return QApplication::activePopupWidget();
}

QWidget *markerPalette() {
    // Opened for its markers; the palette gets no document handed over.
    window();
    auto *palette = new QMMarkerController;
    palette->setAttribute(Qt::WA_DeleteOnClose);
    palette->show();
    // Comes after the palette is built, as a signal reaches only what is connected already.
    Q_EMIT platform::Refresh::shared().due();
    return palette;
}

QWidget *editMarker() {
    // The result is thrown away, so the callback takes any arguments.
    QMEditMarkerController::editMarker({"Take 3", 0, 2}, nullptr, [](const auto &...) {});
    return QApplication::activeModalWidget();
}

QWidget *generateMarkers() { return dialogOf("generateMarkers:"); }
QWidget *modifyMarkers() { return dialogOf("modifyMarkers:"); }
QWidget *information() { return dialogOf("getInfos:"); }
