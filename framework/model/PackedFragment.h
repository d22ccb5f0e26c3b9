#pragma once

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundData.h"

/// Floats that were converted from integers of 8 to 24 bits, and are stored as these. This takes half the
/// space and half the time, without any loss.
class PackedFragment : public QMDataFragment {
public:
    /// Stores interleaved frames of integers, as QMDataFragment::store does. Floats are stored as floats.
    static std::shared_ptr<const QMDataFragment> store(const QMSoundQuality &quality, int64_t frames,
                                                       const Fill &fill);
    explicit PackedFragment(const std::shared_ptr<const QMDataFragment> &integers, int bytes);
    /// Returns the floats of a sound that has just been stored as integers.
    static QMSoundData floatsOf(const QMSoundData &integers);

    const QMSummary &summary() const override { return _integers->summary(); }
    void readData(void *to, int64_t offset, int64_t bytes) const override;
    bool readIntegers(void *to, int64_t first, int64_t count, int bytes) const override;

private:
    const std::shared_ptr<const QMDataFragment> _integers;
    const int _bytes; ///< of each sample
};
