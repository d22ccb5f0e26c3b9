#pragma once

#include "platform/events/Notifications.h"

#include <QWidget>

class QDoubleSpinBox;
class QMDisplaySlider;
class QMSoundDocument;

/// The lower edge of a sound window: the selection, the sound's properties, and the controls for playback.
class ReadOuts : public QWidget {
    Q_OBJECT
public:
    explicit ReadOuts(QMSoundDocument &document);

private:
    class Summary;
    struct Range;

    void addTempo();
    void addSpeed();
    void addVolume();
    QMDisplaySlider *addSlider(const Range &range);
    void showDocument();
    void unitChanged(const platform::Notice &) { showDocument(); }
    void showPlayback();

    QMSoundDocument &_document;
    Summary *const _summary;
    QDoubleSpinBox *const _beats;
    QMDisplaySlider *_speed;
    QMDisplaySlider *_volume;
};
