#pragma once

#include "platform/events/Threads.h"

class QMTrack;

/// Runs an edit that chooses by itself what it works on, as one undo step, which leads back to what the user
/// had selected. On the main thread; others wait for it.
void editAsOneStep(const QMTrack &track, const QString &undoName, const platform::Job &edit);
