#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/events/Threads.h"

#include <exception>

/// Creates sound data from frames that arrive in their order. While one block is being filled, earlier ones
/// are stored on other cores.
class QMSoundStorer {
public:
    explicit QMSoundStorer(const QMSoundQuality &quality);
    ~QMSoundStorer();

    /// Returns buffers for the next interleaved frames.
    const platform::AudioBuffers &buffers();
    int64_t capacity() const; ///< returns the size of the buffers in frames
    /// Stores that many frames from the beginning of the buffers.
    void add(int64_t frames);

    /// Returns all frames that were added. Throws a QMStorageError if some couldn't be stored.
    QMSoundData finish();

private:
    struct Block {
        platform::AudioBlock samples;
        int64_t frames = 0;
        std::shared_ptr<const QMDataFragment> stored;
        std::exception_ptr failure;
        platform::Completion done;
    };
    void collect(Block &block);

    const QMSoundQuality _quality;
    std::vector<std::unique_ptr<Block>> _blocks; // used in turn
    size_t _next = 0;
    std::vector<std::shared_ptr<const QMDataFragment>> _fragments;
};
