/*
 * Holds all effects to common rules: how they are recorded and stored, that a batch does the same
 * as the command, when they leave an undo step, and that their dialogs have complete presets. The
 * effects are loaded once for all tests, and all() then collects them from the shared batch
 * manager, so a newly registered effect is tested without further code. Most checks compare
 * samples before and after an effect, each time on a fresh track, because effects change the track
 * they are given.
 */
#include "app/document/EffectCommand.h"
#include "app/effects/QMNormalizeAction.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/effects/QMActionController.h"
#include "framework/services/QMUndoManager.h"
#include "platform/base/KeyedArchive.h"
#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/document/Editing.h"
#include "tests/app/effects/Applying.h"

void loadEffects();
void loadStereoEffects();
void loadEqualizers();
void loadDenoising();

// Without a valid value the key is left out altogether, so "null" is stored as a type alone.
static QVariantMap argument(const QString &type, const QVariant &value = {}) {
    return value.isValid() ? QVariantMap{{"type", type}, {"value", value}} : QVariantMap{{"type", type}};
}

// Stores the bytes of the number as they lie in memory. The type of the number decides how many
// there are, which is why callers write int32_t or 0.2F: a double would give eight bytes instead
// of four.
template <class Number> static QVariantMap memoryOf(Number number) {
    return argument("data", QByteArray(reinterpret_cast<const char *>(&number), sizeof number));
}

namespace {

class EffectActionsTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        loadEffects();
        loadStereoEffects();
        loadEqualizers();
        loadDenoising();
    }
    void SetUp() override { setSmartEdits(0); }
    void TearDown() override { closeAll(); }

    /// Returns all effects, with those in groups.
    static std::vector<std::shared_ptr<QMStandardBatchAction>> all() {
        std::vector<std::shared_ptr<QMStandardBatchAction>> all;
        // A lambda can't name itself, so it receives itself as its first parameter to descend into
        // groups. An entry without make adds no effect of its own, but its subactions are still
        // visited.
        const auto add = [&](const auto &self,
                             const std::vector<QMBatchActionManager::Action> &actions) -> void {
            for (const auto &action : actions) {
                if (action.make)
                    all.push_back(std::dynamic_pointer_cast<QMStandardBatchAction>(action.make({})));
                self(self, action.subActions);
            }
        };
        add(add, QMBatchActionManager::sharedInstance().actions());
        // Guards the loops over this list, which would pass without testing anything if no effects
        // were loaded.
        EXPECT_GE(all.size(), 12U);
        return all;
    }
};

/// Returns settings that differ from the given ones, with the same types.
QVariant otherSettings(const QVariant &settings) {
    // Switches are flipped, and numbers are halved with 0.01 added, so that 0 becomes 0.01 and 1
    // becomes 0.51. Values of other types stay, as does anything that isn't a map with entries.
    QVariantMap map = settings.toMap();
    for (QVariant &value : map)
        value = value.typeId() == QMetaType::Bool     ? QVariant(!value.toBool())
                : value.typeId() == QMetaType::Double ? QVariant(value.toDouble() / 2 + 0.01)
                                                      : value;
    return map.isEmpty() ? settings : map;
}

} // namespace

/// Users keep favourites for years, so the way in which they are stored must not change.
TEST_F(EffectActionsTest, AreRecordedAsEarlierEditionsDidIt) {
    const QVariantMap settings = argument("object", QVariantMap{{"level", 0.5F}});
    const struct {
        QString target, selector;
        QVariantMap argument;
        QString command; ///< the menu's command that records the same, if it needs no dialog
    } kinds[] = {
        {"class:QMAmplifyAction", "amplifyWithSettings:", settings, {}},
        {"class:QMEchoAction", "echoWithSettings:", settings, {}},
        {"object:QMNormalizePlug", "normalizeFrontWithSettings:", settings, {}},
        {"object:QMFadingsPlug", "fadeIn:", argument("null"), "fadeIn:"},
        {"object:QMFadingsPlug", "fadeOut:", argument("null"), "fadeOut:"},
        {"object:QMFadingsPlug", "symmetricFadeForSettings:", settings, {}},
        {"object:QMFadingsPlug", "applyFadingForSettings:", settings, {}},
        {"object:QMFadingsPlug", "transition:", memoryOf<int32_t>(1), "leftTransition:"},
        {"object:QMFadingsPlug", "transition:", memoryOf<int32_t>(0), "rightTransition:"},
        {"object:QMFadingsPlug", "crossfadeWithDuration:", memoryOf(0.2F), {}},
        {"object:QMFadingsPlug", "applyCrossfadeToFront:", memoryOf(0.2F), {}},
        {"object:QMStereoPlug", "channelSwap:", argument("null"), "channelSwap:"},
        {"object:QMStereoPlug", "phase:", argument("null"), "phase:"},
        {"object:QMStereoPlug", "applyBalance:", argument("object", 0.5F), {}},
        {"object:QMReverseEffect", "reverseFront", {}, "reverse:"},
        {"object:QMSoundTouchPlug", "applySoundTouch:", settings, {}},
    };
    auto &actions = QMActionController::sharedInstance();
    const auto document = QMSoundDocument::documentFromTracks({trackOf(noise(10'000, 2, 1))});
    for (const auto &[target, selector, argument, command] : kinds) {
        SCOPED_TRACE(selector.toStdString());
        // A selector without a parameter, such as "reverseFront", is stored with an empty list and
        // not with a "null" argument.
        const QVariantList arguments = argument.isEmpty() ? QVariantList() : QVariantList{argument};
        const auto stored = QMRecordedAction::fromStored(
            QVariantMap{{"name", "A"},
                        {"invocation",
                         QVariantMap{{"target", target}, {"selector", selector}, {"arguments", arguments}}}});
        EXPECT_TRUE(actions.isKnown(stored));
        if (command.isEmpty())
            continue;
        // Selected anew for each command, since the one before may have left another selection.
        document->currentTrack()->sound()->setSelection({3000, 4000});
        ASSERT_TRUE(perform(*document, command));
        // The last action in the controller's list is the one that the command has just recorded.
        EXPECT_EQ(actions.actions().last().target, target);
        EXPECT_EQ(actions.actions().last().selector, selector);
        EXPECT_TRUE(actions.isKnown(actions.actions().last()));
    }
}

TEST_F(EffectActionsTest, DoTheSameWhenTheyComeFromABatchDocument) {
    const QMSoundData sound = noise(60'000, 2, 3);
    // Starts from a new copy of the sound, so that runs can be compared. A failed action returns
    // no samples, which the comparison with the directly applied effect then reports.
    const auto samplesAfter = [&](const QMBatchAction &action) {
        const auto track = trackOf(sound);
        track->sound()->selectAll();
        const auto done = action.perform({{track}}, *QMTaskController::taskWithName(""));
        return done ? samplesOf(*done->tracks.front()) : std::vector<int16_t>();
    };
    for (const auto &action : all()) {
        SCOPED_TRACE(action->title().toStdString());
        // With the defaults, an effect that lost its settings in the archive would go unnoticed,
        // as it would come back with the same ones.
        action->setSettings(otherSettings(action->settings()));
        const auto bytes = platform::writeArchive(platform::archivedValue(action));
        ASSERT_TRUE(bytes);
        const auto read = platform::readArchive(*bytes, QMBatchActionManager::sharedInstance().decoders());
        ASSERT_TRUE(read);
        const auto again = platform::archivedObject<QMBatchAction>(*read);
        EXPECT_EQ(again->name(), action->name());
        const std::vector<int16_t> samples = samplesAfter(*action);
        // Makes sure that the effect does something here. Otherwise the equal results below would
        // prove nothing.
        EXPECT_NE(samples, samplesOf(sound));
        EXPECT_EQ(samplesAfter(*again), samples);

        const auto selected = trackOf(sound);
        ASSERT_TRUE(action->applyTo(*selected, {0, 60'000}, *QMTaskController::taskWithName("")));
        EXPECT_EQ(samplesOf(*selected), samples) << "as the command does it";
    }
}

/// Many effects change nothing until the user chooses a setting.
TEST_F(EffectActionsTest, LeaveAStepOnlyWhereTheyChangeSomething) {
    // Normalizes the sound beforehand, so that the normalizing effect in the list meets a sound
    // that already has its level.
    QMNormalizeAction normalize;
    const auto loud = trackOf(noise(60'000, 2, 3));
    ASSERT_TRUE(apply(normalize, *loud, {0, 60'000}));
    int neutral = 0;
    for (const auto &action : all()) {
        const auto track = loud->duplicateTrack();
        // Each copy gets its own undo manager, and only after it was duplicated, so that canUndo()
        // tells of this one effect.
        const auto undo = std::make_shared<QMUndoManager>(track->accessController());
        track->setUndoManager(undo);
        // An effect that fails with its defaults is passed over, since there is no result to
        // judge.
        if (!apply(*action, *track, {0, 60'000}))
            continue;
        const bool isSame = samplesOf(*track) == samplesOf(*loud);
        EXPECT_EQ(undo->canUndo(), !isSame) << action->name().toStdString();
        neutral += isSame;
    }
    // Without enough effects that change nothing, the loop would hardly test that those leave no
    // step.
    EXPECT_GE(neutral, 6);
}

TEST_F(EffectActionsTest, HavePresetsWithAllTheirSettings) {
    for (const auto &action : all()) {
        // The test owns the dialog. Effects without settings return none, which has to agree with
        // hasSettings().
        const std::unique_ptr<QMSettingsDialog> dialog(action->makeController());
        EXPECT_EQ(dialog != nullptr, action->hasSettings());
        if (!dialog)
            continue;
        SCOPED_TRACE(dialog->settingsName().toStdString());
        EXPECT_EQ(dialog->defaultSettings(), action->settings());
        const QVariantList presets =
            platform::UserDefaults::standard().defaultValue(dialog->settingsName()).toList();
        EXPECT_GT(presets.size(), 3) << "add them to resources/LocalizedUserDefaults.plist";
        // Keys of a map are sorted, so their order in a preset doesn't matter, but a missing or
        // surplus one fails. A new setting therefore has to be added to every preset of its
        // effect.
        for (const QVariant &preset : presets)
            EXPECT_EQ(preset.toMap()["value"].toMap().keys(), action->settings().toMap().keys());
    }
}
