#pragma once

#include "framework/inputs/QMRecorderSource.h"
#include "tests/support/FakeDevices.h"

#include <gtest/gtest.h>
#include <thread>

/// Pulls the whole sound of a recorder source in the background, as a recorder does.
class Puller {
public:
    /// Starts streaming.
    explicit Puller(const std::shared_ptr<QMRecorderSource> &source) : _source(source) {
        const auto started = source->startStreaming();
        EXPECT_TRUE(started) << started.error().text.toStdString();
        source->start();
        channels.resize(source->format().channels);
        _thread = std::jthread([this] { pull(); });
    }
    ~Puller() { finish(); }

    void finish() {
        _source->stopStreaming();
        waitForEnd();
    }
    /// Waits until the source has ended.
    void waitForEnd() {
        if (_thread.joinable())
            _thread.join();
    }

    int64_t length() const { return _length; }

    /// Lets time pass, but no faster than sound is pulled.
    void run(FakeDevices &devices, double seconds) {
        for (double done = 0; done < seconds; done++) {
            const int64_t before = _length;
            const double length = std::min(1.0, seconds - done);
            devices.run(length);
            while (double(_length - before) < (length - 0.2) * _source->interRate())
                std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
    }

    std::vector<std::vector<float>> channels; ///< the sound received; read it after finish()

private:
    void pull() {
        const platform::AudioBlock block(_source->format(), 4096);
        do {
            int64_t frames = block.frames();
            if (!_source->retrieveData(block.buffers(), frames))
                continue;
            for (size_t i = 0; i < channels.size(); i++) {
                const float *samples = block.buffers().samples<const float>(int(i));
                channels[i].insert(channels[i].end(), samples, samples + frames);
            }
            _length += frames;
        } while (_source->moreToCome());
        _source->stop();
    }

    const std::shared_ptr<QMRecorderSource> _source;
    std::atomic<int64_t> _length = 0;
    std::jthread _thread;
};
