#pragma once

#include <functional>
#include <memory>

class QMSoundDocument;
class QMTrack;
class QWidget;

/// Makes the panel with a track's effects, which sound windows show beside the waveform. A feature sets it
/// when it is loaded; until then there is no panel.
using TrackPanelMaker =
    std::function<QWidget *(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document)>;
inline TrackPanelMaker makeTrackPanel;
