/*
 * Default answers about formats for sources that can't change theirs, and two loops around
 * retrieveData(): one fills a buffer, the other runs a source to its end.
 */
#include "framework/sources/QMAudioSource.h"

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::Error;
using platform::Result;
using platform::StreamDescription;

bool QMAudioSource::handlesFormat(const StreamDescription &) const { return false; }

bool QMAudioSource::setFormat(const StreamDescription &format) { return handlesFormat(format); }

StreamDescription QMAudioSource::closestFormatTo(const StreamDescription &format) const { return format; }

int64_t QMAudioSource::retrieveAll(const AudioBuffers &buffers, int64_t frames) {
    const int64_t frameBytes = format().bytesPerFrame;
    int64_t done = 0;
    while (done < frames) {
        int64_t count = frames - done;
        // Each pull may deliver less than was asked and writes the real number to count, so only a
        // pull without frames ends the loop.
        if (!retrieveData(buffers.after(done * frameBytes), count) || count == 0)
            break;
        done += count;
    }
    return done;
}

Result<> QMAudioSource::pullToExhaustion(QMProcessing &task) {
    const AudioBlock block(format(), 50000);
    bool cancelled = false;
    int64_t frames = 0;
    task.startIndeterminate();
    start();
    do {
        frames = block.frames();
        if (!retrieveData(block.buffers(), frames))
            frames = 0;
        cancelled = task.progressTask(approximatePos());
    } while (frames > 0 && !cancelled);
    // This is read before stop(), since a stopped source may no longer know its error, as with
    // QMConcatenateSources.
    const std::optional<Error> failure = cancelled ? Error::cancelled() : error();
    stop();
    task.stopIndeterminate();
    if (failure)
        return *failure;
    return {};
}
