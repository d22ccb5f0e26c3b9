#pragma once

class QMScrubberController;
class QMSoundWindowController;

/// Adds the strip of large buttons with a scrubber to a sound window. The user arranges the strip for all
/// windows together.
void addSoundStrip(QMSoundWindowController &window, QMScrubberController &scrubber);
