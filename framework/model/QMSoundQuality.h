#pragma once

#include "platform/audio/StreamDescription.h"

#include <QVariantMap>
#include <span>
#include <vector>

class QMSoundSelection;

/// What a frame of a sound looks like: 1 to 3 bytes a sample are signed integers, 4 are floats.
class QMSoundQuality {
public:
    QMSoundQuality() : QMSoundQuality(44100, 2, 2) {}
    QMSoundQuality(double rate, int bytes, int channels) : _rate(rate), _bytes(bytes), _channels(channels) {}
    explicit QMSoundQuality(const platform::StreamDescription &format);
    /// From settings: "rate", "bits" and "channels", held to what a document can have.
    explicit QMSoundQuality(const QVariantMap &dictionary);
    QVariantMap dictionary() const;

    /// That of new documents, which the user chooses.
    static QMSoundQuality defaultQuality();

    /// Whether a sound can have it: some instruments take a hundred samples a second, others millions.
    static bool isRate(double rate) { return rate >= 1 && rate < 1e9; }

    /// Rates are equal when nobody could hear the difference: within a thousandth of a hertz.
    bool operator==(const QMSoundQuality &other) const;

    double rate() const { return _rate; }
    int bytes() const { return _bytes; }
    int channels() const { return _channels; }
    int sample() const { return _bytes * _channels; } ///< bytes of a frame
    void setRate(double rate) { _rate = rate; }
    void setBytes(int bytes) { _bytes = bytes; }
    void setChannels(int channels) { _channels = channels; }

    /// With only the selected channels.
    QMSoundQuality qualityForSelection(const QMSoundSelection &selection) const;

    /// How the samples are stored: interleaved.
    platform::StreamDescription format() const;
    /// How they are worked on: floats, a buffer a channel.
    platform::StreamDescription nativeFormat() const;

private:
    double _rate;
    int _bytes;
    int _channels;
};

/// Takes the samples of these channels out of interleaved frames.
void pickChannels(std::span<const std::byte> frames, const QMSoundQuality &quality,
                  const std::vector<int> &channels, std::vector<std::byte> &picked);
