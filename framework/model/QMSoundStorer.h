#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/events/Threads.h"

#include <exception>

/// Makes a sound's data of frames that come in their order: while a block is filled, those before it are put
/// into storage on other cores.
class QMSoundStorer {
public:
    explicit QMSoundStorer(const QMSoundQuality &quality);
    ~QMSoundStorer();

    /// Room for the next frames, interleaved.
    const platform::AudioBuffers &buffers();
    int64_t capacity() const; ///< of the buffers, in frames
    /// Stores that many frames from the buffers' beginning.
    void add(int64_t frames);

    /// All that was added. Throws a QMStorageError when something could not be stored.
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
