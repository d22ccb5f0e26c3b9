#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"

#include <optional>

class QMProcessing;

// What "Find Maximum" looks for. Both look at summaries first, and read only samples that can be it. None:
// there is none, or the task was cancelled.

/// The frame with the largest magnitude in what is selected; the first one of equals.
std::optional<int64_t> findMaximum(const QMSoundData &data, const QMSoundSelection &selection,
                                   QMProcessing &task);

/// The next frame at full scale behind a place. Those that are joined to the place don't count.
std::optional<int64_t> findClipped(const QMSoundData &data, int64_t place, QMProcessing &task);
