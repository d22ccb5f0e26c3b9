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

/// What a batch does while the user works: nothing of it needs the main thread, which is busy here.
TEST(TrackEdits, ServeFilesThatNobodySees) {
    QString all;
    const auto describe = [&](const QMTracks &tracks) {
        for (const auto &track : tracks) {
            const QMSoundQuality quality = track->sound()->quality();
            all += QString("%1 Hz %2x%3 at %4 heard %5 for %6; ")
                       .arg(quality.rate())
                       .arg(quality.channels())
                       .arg(quality.bytes())
                       .arg(track->offset())
                       .arg(track->type())
                       .arg(track->sound()->length());
        }
        all += "\n";
    };
    std::thread([&] {
        const auto task = std::make_shared<QMTaskController>();
        const auto stereo = trackWith({48000, 2, 2}, 1, 480), mono = trackWith({48000, 2, 1}, 2, 0);
        const QualityChange change({{"rate", 24000}, {"depth", 24}});
        describe(withQuality({stereo, mono}, change, *task).value());
        describe({withChannels(stereo, 1, *task).value(), withChannels(mono, 2, *task).value()});
        describe(splitChannels(stereo, *task).value());
        describe({mixOfAll({stereo, mono}, *task).value(), mixOfAll({mono, mono}, *task).value()});
        describe({merged({stereo, mono}, stereo, *task).value(), bounced(stereo, *task).value()});
    }).join();
    EXPECT_EQ(all.toStdString(), "");
}

} // namespace
