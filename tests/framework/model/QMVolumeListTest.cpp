#include "framework/model/QMVolumeList.h"
#include "framework/model/QMSoundSelection.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"

#include <gtest/gtest.h>

TEST(QMVolumeList, DrawsStraightLinesBetweenItsPoints) {
    const QMVolumeList envelope({}, {{100, 1}, {0, 0}, {200, 0.2F}, {200, 0.6F}});
    const struct {
        int64_t frame;
        float volume;
    } cases[] = {{-5, 0}, {0, 0}, {25, 0.25F}, {100, 1}, {150, 0.7F}, {200, 0.4F}, {900, 0.4F}};
    for (const auto &[frame, volume] : cases)
        EXPECT_FLOAT_EQ(envelope.volumeAt(frame), volume) << frame;
    EXPECT_EQ(QMVolumeList(QMEnvelopeKind::panning()).volumeAt(7), 0);
}

TEST(QMVolumeList, GivesARangeThatDrawsTheSameCurveByItself) {
    const QMVolumeList envelope({}, {{0, 0}, {100, 1}});
    EXPECT_EQ(envelope.volumesWithEnds({25, 51}), (QMVolumeList::Points{{25, 0.25F}, {50, 0.5F}}));
    EXPECT_EQ(envelope.volumesWithEnds({0, 101}), envelope.volumes());
    EXPECT_EQ(envelope.volumesWithEnds({50, 50}), (QMVolumeList::Points{{50, 0.5F}}));
}

TEST(QMVolumeList, TakesBackItsEdits) {
    const auto undo = std::make_shared<QMUndoManager>(std::make_shared<QMAccessController>());
    const auto envelope = QMVolumeList::flat({}, 1000);
    envelope->setUndoManager(undo);

    envelope->addVolume({999, 0.1F}); // there is a point already
    EXPECT_FALSE(undo->canUndo());

    envelope->addVolume({500, 0.5F});
    undo->breakGroup();
    envelope->replaceVolume({500, 0.5F}, {600, 0.25F});
    undo->breakGroup();
    EXPECT_EQ(undo->undoName(), "Modify Volume");
    undo->undo();
    EXPECT_FLOAT_EQ(envelope->volumeAt(500), 0.5F);
    undo->undo();
    EXPECT_TRUE(envelope->listIsTrivial());
    undo->redo();
    undo->redo();
    EXPECT_FLOAT_EQ(envelope->volumeAt(600), 0.25F);
}

TEST(QMVolumeList, IsTheSameFromItsArchive) {
    const auto envelope =
        std::make_shared<QMVolumeList>(QMEnvelopeKind::panning(), QMVolumeList::Points{{10, 0.25F}});
    const auto archive = platform::writeArchive(platform::archivedValue(envelope));
    ASSERT_TRUE(archive);
    const auto read = platform::readArchive(*archive, QMVolumeList::decoders());
    ASSERT_TRUE(read);
    const auto same = platform::archivedObject<QMVolumeList>(*read);
    ASSERT_TRUE(same);
    EXPECT_EQ(same->kind(), envelope->kind());
    EXPECT_EQ(same->volumes(), envelope->volumes());
}
