#pragma once

#include <functional>
#include <memory>

class QMSoundDocument;
class QMTrack;
class QWidget;

/// What sound windows show beside the waveform of a track, with its effects. A feature sets it when it is
/// loaded; without one there is none.
using TrackPanelMaker =
    std::function<QWidget *(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document)>;
inline TrackPanelMaker makeTrackPanel;
