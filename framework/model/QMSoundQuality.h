#pragma once

#include "platform/audio/StreamDescription.h"

#include <QVariantMap>
#include <span>
#include <vector>

class QMSoundSelection;

/// The format of a sound's frames. Samples of 1 to 3 bytes are signed integers, those of 4 bytes are floats.
class QMSoundQuality {
public:
    QMSoundQuality() : QMSoundQuality(44100, 2, 2) {}
    QMSoundQuality(double rate, int bytes, int channels) : _rate(rate), _bytes(bytes), _channels(channels) {}
    explicit QMSoundQuality(const platform::StreamDescription &format);
    /// Reads settings: "rate", "bits" and "channels", limited to values that documents support.
    explicit QMSoundQuality(const QVariantMap &dictionary);
    QVariantMap dictionary() const;

    /// Returns the quality of new documents, which the user chooses.
    static QMSoundQuality defaultQuality();

    /// Returns whether a sound can have that rate. Some instruments record a hundred samples a second, others
    /// millions.
    static bool isRate(double rate) { return rate >= 1 && rate < 1e9; }

    /// Rates are equal if they differ by less than a thousandth of a hertz.
    bool operator==(const QMSoundQuality &other) const;

    double rate() const { return _rate; }
    int bytes() const { return _bytes; }
    int channels() const { return _channels; }
    int sample() const { return _bytes * _channels; } ///< returns the size of a frame in bytes
    void setRate(double rate) { _rate = rate; }
    void setBytes(int bytes) { _bytes = bytes; }
    void setChannels(int channels) { _channels = channels; }

    /// Returns the quality with only the selected channels.
    QMSoundQuality qualityForSelection(const QMSoundSelection &selection) const;

    /// Returns the format in which samples are stored: interleaved.
    platform::StreamDescription format() const;
    /// Returns the format for processing: floats, with a buffer for each channel.
    platform::StreamDescription nativeFormat() const;

private:
    double _rate;
    int _bytes;
    int _channels;
};

/// Copies the samples of some channels from interleaved frames to a list.
void pickChannels(std::span<const std::byte> frames, const QMSoundQuality &quality,
                  const std::vector<int> &channels, std::vector<std::byte> &picked);
