#pragma once

#include "app/recording/QMSoundRecorder.h"
#include "tests/framework/inputs/Noise.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/FakeDevices.h"

#include <gtest/gtest.h>
#include <thread>

/// Tests with a recorder that hears noise from a fake microphone.
class Recorder : public testing::Test {
protected:
    Recorder() {
        devices.setSound("microphone", noise);
        recorder.setQuality({48000, 2, 2});
        recorder.setInputDevice(QMDeviceDescription::systemDefault(QMChannelMap::Input));
        QObject::connect(&recorder, &QMSoundRecorder::ended,
                         [this](const auto &, const auto &failure) { error = failure; });
    }

    /// Lets time pass, but not faster than the recorder can store the sound.
    void run(double seconds) {
        for (double done = 0; done < seconds; done++) {
            devices.run(std::min(1.0, seconds - done));
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }
    std::shared_ptr<Take> stop() {
        recorder.stopRecording();
        run(0.1); // the last frames arrive
        EXPECT_TRUE(comesTrue([&] { return !recorder.isRecording(); }));
        EXPECT_TRUE(recorder.take()->isFinished());
        return recorder.take();
    }
    std::shared_ptr<Take> record(double seconds) {
        recorder.startRecording();
        run(seconds);
        return stop();
    }

    FakeDevices devices;
    QMSoundRecorder recorder;
    std::optional<platform::Error> error;
};

/// Returns the left channel of a take of 16 bits.
inline std::vector<float> samplesOf(const Take &take) {
    const QMSoundData data = take.data();
    const auto channels = size_t(data.quality().channels());
    std::vector<int16_t> frames(size_t(data.length()) * channels);
    data.read(frames.data(), 0, data.length());
    std::vector<float> samples;
    for (size_t i = 0; i < frames.size(); i += channels)
        samples.push_back(float(frames[i]) / 32768);
    return samples;
}

/// Returns which frame of the noise is the first of a take. Fails if the frames after it don't follow one
/// another.
inline int64_t beginOf(const Take &take) { return beginOfNoise(samplesOf(take), 0); }
