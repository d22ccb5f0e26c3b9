/*
 * Pulls a source block by block until it delivers nothing more, converts each block to interleaved
 * floats and collects them.
 */
#pragma once

#include "framework/sources/QMAudioSource.h"
#include "platform/audio/SampleConversion.h"

#include <vector>

/// Returns the remaining frames of a source as interleaved floats, pulled in blocks of the given length.
inline std::vector<float> pullSamples(QMAudioSource &source, int64_t atOnce = 1000) {
    const platform::StreamDescription format = source.format();
    const platform::StreamDescription wanted =
        platform::StreamDescription::interleaved(format.rate, int(format.channels), 32);
    const platform::AudioBlock pulled(format, atOnce), samples(wanted, atOnce);
    std::vector<float> all;
    for (;;) {
        // Set anew for each pull, because the source overwrites it with the number of frames
        // delivered.
        int64_t frames = atOnce;
        if (!source.retrieveData(pulled.buffers(), frames))
            return all;
        convertSamples(format, pulled.buffers(), wanted, samples.buffers(), frames);
        const auto *first = samples.buffers().samples<const float>(0);
        // Counts samples, not frames: 1000 frames of two channels add 2000 floats.
        all.insert(all.end(), first, first + frames * format.channels);
    }
}
