/*
 * Runs the edits that convert, split, mix and merge whole tracks on a plain thread, without a
 * document. Two silent tracks go through each edit, and every resulting track adds one line of
 * text with its format, length, offset and type. A single comparison at the end checks all these
 * lines, so their order has to follow the order of the calls.
 */
#include "app/document/TrackEdits.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMUndoableMutableDictionary.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

std::shared_ptr<QMTrack> trackWith(const QMSoundQuality &quality, int type, int64_t offset) {
    const auto track = QMTrack::trackForSound(QMSound::soundWithSilenceOfQuality(quality, 4800));
    track->metadata()->setValue("type", type);
    track->setOffset(offset);
    return track;
}

/// Edits a file as a batch does. That needs nothing of the main thread, which is busy here.
TEST(TrackEdits, ServeFilesThatNobodySees) {
    QStringList all;
    const auto describe = [&](const QMTracks &tracks) {
        for (const auto &track : tracks) {
            const QMSoundQuality quality = track->sound()->quality();
            all += QString("%1 Hz, %2x%3 bytes: %4 frames at %5, heard at %6")
                       .arg(quality.rate())
                       .arg(quality.channels())
                       .arg(quality.bytes())
                       .arg(track->sound()->length())
                       .arg(track->offset())
                       .arg(track->type());
        }
    };
    // The main thread sits in join meanwhile, so an edit that waited for it would hang the test.
    // The join also makes it safe to read the collected lines afterwards.
    std::thread([&] {
        const auto task = std::make_shared<QMTaskController>();
        // The quality lists the rate, then the bytes of a sample, then the channels, so {48000, 2,
        // 1} is mono with 2 bytes.
        const auto stereo = trackWith({48000, 2, 2}, 1, 480), mono = trackWith({48000, 2, 1}, 2, 0);
        const QualityChange change({{"rate", 24000}, {"depth", 24}});
        describe(withQuality({stereo, mono}, change, *task).value());
        describe({withChannels(stereo, 1, *task).value(), withChannels(mono, 2, *task).value()});
        describe(splitChannels(stereo, *task).value());
        describe({mixOfAll({stereo, mono}, *task).value(), mixOfAll({mono, mono}, *task).value()});
        describe({merged({stereo, mono}, stereo, *task).value(), bounced(stereo, *task).value()});
    }).join();
    // Halving the rate halves lengths and offsets alike: 4800 frames at 480 become 2400 at 240. A
    // mix begins with its earliest track and ends with its latest, so frames 0 to 4800 and 480 to
    // 5280 give 5280 frames at 0.
    EXPECT_EQ(all.join('\n').toStdString(), R"(24000 Hz, 2x4 bytes: 2400 frames at 240, heard at 1
24000 Hz, 1x4 bytes: 2400 frames at 0, heard at 2
48000 Hz, 1x2 bytes: 4800 frames at 480, heard at 5
48000 Hz, 2x2 bytes: 4800 frames at 0, heard at 0
48000 Hz, 1x2 bytes: 4800 frames at 480, heard at 3
48000 Hz, 1x2 bytes: 4800 frames at 480, heard at 4
48000 Hz, 2x2 bytes: 5280 frames at 0, heard at 0
48000 Hz, 1x2 bytes: 4800 frames at 0, heard at 2
48000 Hz, 2x2 bytes: 5280 frames at 0, heard at 1
48000 Hz, 2x2 bytes: 4800 frames at 480, heard at 1)");
}

} // namespace
