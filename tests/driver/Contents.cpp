#include "app/analysis/QMSpectrumController.h"
#include "app/analysis/QMSpectrumView.h"
#include "app/analysis/SpectrumPlot.h"
#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMMixerPlayer.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QEventLoop>
#include <QHash>

static QString chooseTrack(Driver &driver, Words &words) {
    const auto index = size_t(words.number("A number") - 1);
    QMSoundDocument &document = driver.document();
    if (index >= document.tracks().size())
        throw Refusal{"There is no such track"};
    document.setCurrentTrack(document.tracks()[index]);
    return {};
}

static QString setTrack(Driver &driver, Words &words) {
    const QString key = words.next("A key");
    const QVariant value = words.json();
    QMTrack &track = driver.track();
    if (key == "offset")
        track.changeOffset(value.toLongLong());
    else if (key == "name")
        track.setName(value.toString());
    else if (key == "volume" || key == "mute" || key == "type")
        track.metadata()->setValue(key, value);
    else
        throw Refusal{"A track has no " + key};
    return {};
}

static QString select(Driver &driver, Words &words) {
    const qint64 start = words.number("A start");
    QMSoundSelection selection(start, words.number("An end"));
    if (!words.atEnd()) {
        const QString channel = words.next("A channel");
        if (channel != "left" && channel != "right")
            throw Refusal{"A channel is left or right"};
        selection.setMask(channel == "left" ? 1 : 2);
    }
    driver.track().sound()->setSelection(selection);
    return {};
}

static QString addMarker(Driver &driver, Words &words) {
    QMMarker marker;
    marker.position = words.number("A frame");
    marker.name = words.next("A name");
    driver.document().markers()->addMarker(marker);
    return {};
}

static QVariantList markersOf(const QMSoundDocument &document) {
    QVariantList markers;
    for (const QMMarker &marker : document.markers()->markers())
        markers.push_back(QVariantList{qint64(marker.position), marker.name, marker.colorIndex});
    return markers;
}

/// Returns the text that the window of a spectrum shows for a frequency.
static QString peak(const Document &document, double frequency) {
    const auto *window = dynamic_cast<QMSpectrumController *>(document.window());
    if (!window)
        throw Refusal{"The document is no spectrum"};
    return window->plot().view()->readOutAt(frequency);
}

static QString print(Driver &driver, Words &words) {
    const auto document = [&]() -> const QMSoundDocument & { return driver.document(); };
    const auto selection = [&] {
        const QMSoundSelection selected = driver.track().sound()->selection();
        return QVariantList{qint64(selected.start()), qint64(selected.end())};
    };
    const QHash<QString, std::function<QVariant()>> values = {
        {"length", [&] { return qint64(document().length()); }},
        {"rate", [&] { return document().rate(); }},
        {"channels", [&] { return driver.track().sound()->quality().channels(); }},
        {"bits", [&] { return document().bits(); }},
        {"tracks", [&] { return qint64(document().tracks().size()); }},
        {"selection", selection},
        {"position", [&] { return qint64(document().playback().position()); }},
        {"edited", [&] { return document().isEdited(); }},
        {"title", [&] { return driver.anyDocument().displayName(); }},
        {"markers", [&] { return markersOf(document()); }},
        {"undo", [&] { return document().undoManager()->undoName(); }},
        {"redo", [&] { return document().undoManager()->redoName(); }},
        {"alert", [&] { return driver.dialogs().lastAlert(); }},
        {"peak", [&] { return peak(driver.anyDocument(), double(words.number("A frequency"))); }},
        {"metadata", [&] { return document().metadata()[words.next("A key")]; }}};
    const QString what = words.next("What to print");
    if (!values.contains(what))
        throw Refusal{"Nothing is known of " + what};
    return jsonText(values[what]());
}

static QString play(Driver &driver, Words &words) {
    QMDocumentPlayback &playback = driver.document().playback();
    const qint64 frames =
        words.atEnd() ? std::numeric_limits<qint64>::max() : words.number("A number of frames");
    const qint64 start = playback.position();
    QEventLoop playing;
    QObject::connect(&playback.controller(), &QMPlaybackController::playingChanged, &playing, [&] {
        if (!playback.isPlaying())
            playing.quit();
    });
    QObject::connect(&playback.controller(), &QMPlaybackController::playerPosChanged, &playing, [&] {
        if (playback.position() - start >= frames)
            playback.stop();
    });
    playback.play();
    if (!playback.isPlaying())
        throw Refusal{"It could not be played"};
    playing.exec();
    return {};
}

static const Lines lines = {
    {"track NUMBER", "Makes a track the current one. The topmost is 1.", chooseTrack},
    {"track-set KEY VALUE", "Changes the offset, name, volume, mute or type of the track. The value is JSON.",
     setTrack},
    {"select START END [left|right]", "Selects frames of the track.", select},
    {"marker FRAME NAME", "Adds a marker.", addMarker},
    {"print WHAT",
     "Answers as JSON: length, rate, channels, bits, tracks, selection, position, edited, title, markers,\n"
     "undo, redo, metadata KEY, peak HZ of a spectrum, or alert, which is the text of the last one.",
     print},
    {"play [FRAMES]", "Plays, and waits for the end.", play},
};
