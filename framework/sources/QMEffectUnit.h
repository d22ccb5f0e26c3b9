#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/base/KeyedArchive.h"

#include <memory>

/// An effect that a track is heard through. Its settings are kept with the document.
class QMEffectUnit : public platform::Archivable {
public:
    /// One like this for another use of the track, with the same settings.
    virtual std::shared_ptr<QMEffectUnit> copy() const = 0;

    /// Before the first frame, and whenever the format changes: floats, with a buffer for each of one or two
    /// channels. No: it can't work on that, and is left out.
    virtual bool initialiseWithFormat(const platform::StreamDescription &format) = 0;
    /// Changes frames where they lie, in all buffers of the format, and as many as the caller likes. One
    /// thread calls at a time. While a track plays it is the device's: this neither waits nor allocates.
    virtual void process(const platform::AudioBuffers &buffers, int64_t frames) = 0;
    /// Forgets what it has heard. Not while it processes.
    virtual void reset() = 0;
};
