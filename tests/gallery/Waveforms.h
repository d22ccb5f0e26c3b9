#pragma once

class QWidget;

/// Speech, music and silence, from all of it down to single samples.
QWidget *waveforms();
/// The tracks of a document: clips, gaps, an envelope, markers and the play head.
QWidget *tracks();
