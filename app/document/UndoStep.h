#pragma once

#include "platform/events/Threads.h"

class QMTrack;

/// Runs an edit that makes its own selections as one undo step. Undoing it restores the user's selection. The
/// edit runs on the main thread; other threads wait for it.
void editAsOneStep(const QMTrack &track, const QString &undoName, const platform::Job &edit);
