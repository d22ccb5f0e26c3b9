#pragma once

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundData.h"

/// Floats that came from integers of 8 to 24 bits, and are kept as these: that takes half the room and half
/// the time, and loses nothing.
class PackedFragment : public QMDataFragment {
public:
    /// Takes interleaved frames of integers, as QMDataFragment::store does. Floats stay what they are.
    static std::shared_ptr<const QMDataFragment> store(const QMSoundQuality &quality, int64_t frames,
                                                       const Fill &fill);
    explicit PackedFragment(const std::shared_ptr<const QMDataFragment> &integers, int bytes);
    /// Makes floats of a sound that has just been stored as integers.
    static QMSoundData floatsOf(const QMSoundData &integers);

    void readData(void *to, int64_t offset, int64_t bytes) const override;
    bool readIntegers(void *to, int64_t first, int64_t count, int bytes) const override;

private:
    const std::shared_ptr<const QMDataFragment> _integers;
    const int _bytes; ///< of each
};
