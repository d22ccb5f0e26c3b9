/*
 * Changes the entries of a dictionary and checks both the undo manager and the notices that a
 * listener hears. The dictionary starts with a volume, which is watched, and knows nothing of a
 * name, which is not. Both keys are announced when they change, but only the watched one can be
 * undone.
 */
#include "framework/services/QMUndoableMutableDictionary.h"

#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "platform/events/Notifications.h"

#include <gmock/gmock.h>

using platform::Notifications;
using testing::ElementsAre;

namespace {

class QMUndoableMutableDictionaryTest : public testing::Test {
protected:
    struct Listener {
        void hear(const platform::Notice &notice) { heard.push_back(notice.name); }
        std::vector<QString> heard;
    };

    QMUndoableMutableDictionaryTest() {
        track->setManager(undo);
        for (const char *name : {"change volume", "remove volume", "change name", "remove name"})
            Notifications::observe(listener, name, track, &Listener::hear);
    }

    const std::shared_ptr<QMUndoManager> undo =
        std::make_shared<QMUndoManager>(std::make_shared<QMAccessController>());
    // The second map lists the watched keys, each with the name that its undo action gets.
    const std::shared_ptr<QMUndoableMutableDictionary> track = std::make_shared<QMUndoableMutableDictionary>(
        QVariantMap{{"volume", 1.0}}, QMap<QString, QString>{{"volume", "Track Volume"}});
    const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
};

} // namespace

TEST_F(QMUndoableMutableDictionaryTest, ChangesOfWatchedKeysAreUndoneAndAnnounced) {
    // Setting an equal value counts as no change: it leaves neither an undo action nor a notice.
    track->setValue("volume", 1.0);
    track->setValue("name", "Guitar");
    EXPECT_FALSE(undo->canUndo());
    track->setValue("volume", 0.5);
    EXPECT_EQ(undo->undoName(), "Track Volume");
    undo->undo();
    EXPECT_EQ(track->value("volume"), 1.0);
    undo->redo();
    EXPECT_EQ(track->value("volume"), 0.5);
    // The volume is announced three times: for the change, its undo and its redo.
    EXPECT_THAT(listener->heard,
                ElementsAre("change name", "change volume", "change volume", "change volume"));
}

TEST_F(QMUndoableMutableDictionaryTest, ReplacingRemovesWhatTheNewEntriesLack) {
    track->replaceEntriesFromDictionary({{"name", "Guitar"}});
    EXPECT_EQ(track->objects(), QVariantMap({{"name", "Guitar"}}));
    // Brings back the volume only. The name stays, as its key is not watched.
    undo->undo();
    EXPECT_EQ(track->objects(), QVariantMap({{"name", "Guitar"}, {"volume", 1.0}}));
    track->replaceEntriesFromDictionary({});
    EXPECT_THAT(listener->heard,
                ElementsAre("remove volume", "change name", "change volume", "remove name", "remove volume"));
}
