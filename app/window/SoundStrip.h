#pragma once

class QMScrubberController;
class QMSoundWindowController;

/// Gives a sound window its strip of large buttons, with a scrubber, which the user arranges for all of them.
void addSoundStrip(QMSoundWindowController &window, QMScrubberController &scrubber);
