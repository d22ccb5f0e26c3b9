#pragma once

#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/system/Files.h"
#include "tests/support/Judge.h"
#include "tests/support/Samples.h"

#include <QTemporaryDir>
#include <random>

/// Noise on three tracks with different offsets and volumes, and the mix that sox makes of the same.
struct JudgedMix {
    std::vector<std::shared_ptr<QMTrack>> tracks;
    QByteArray mixed;

    JudgedMix() {
        const QTemporaryDir folder;
        std::mt19937 random(4);
        const struct {
            const char *name;
            int64_t frames, offset;
            double volume;
            float panning;
            bool mute;
        } parts[] = {{"/first", 50'000, 0, 0.5, 0, false},
                     {"/second", 30'000, 24'000, 0.25, -0.5F, false},
                     {"/muted", 40'000, 0, 1, 0, true}};
        for (const auto &[name, frames, offset, volume, panning, mute] : parts) {
            std::vector<float> samples(size_t(frames * 2));
            for (float &sample : samples)
                sample = std::uniform_real_distribution<float>(-0.7F, 0.7F)(random);
            const QByteArrayView bytes(reinterpret_cast<const char *>(samples.data()),
                                       qsizetype(samples.size() * 4));
            EXPECT_TRUE(platform::writeFile(folder.path() + name, bytes));
            const auto track = trackOf(dataOf(samples, 2, 48000));
            track->setOffset(offset);
            track->metadata()->setValue("volume", volume);
            track->metadata()->setValue("mute", mute);
            track->pannings()->replaceVolumesWith({{0, panning}});
            tracks.push_back(track);
        }
        const QString sox = "cd " + folder.path() + " && raw='-t raw -r 48000 -e float -b 32 -c 2' && " +
                            "sox -m -v 0.5 $raw first " +
                            "-v 0.25 \"|sox $raw second -p pad 24000s remix 0 2v1.4142136\" $raw -";
        mixed = outputOf("sh", {"-c", sox});
    }

    int64_t length() const { return mixed.size() / 8; }
    float sample(int channel, int64_t frame) const {
        return reinterpret_cast<const float *>(mixed.constData())[2 * frame + channel];
    }
};
