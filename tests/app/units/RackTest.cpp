#include "app/document/QMSoundDocument.h"
#include "app/units/QMAUController.h"
#include "app/units/QMAURackAction.h"
#include "app/units/QMAUWrapper.h"
#include "app/units/QMEffectsArrayController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/sources/QMEffectUnitManager.h"
#include "platform/desktop/Settings.h"
#include "tests/app/effects/Applying.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Gain.h"
#include "tests/support/TestUnits.h"

#include <QMimeData>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct RackTest : testing::Test {
    RackTest() {
        [[maybe_unused]] static const bool added = [] {
            QMEffectUnitManager::sharedInstance().addMaker(
                [](const QString &name, const QString &, const QVariantMap &) {
                    return name == "Gain" ? std::make_shared<Gain>(1) : nullptr;
                });
            return true;
        }();
    }
    ~RackTest() override { document->close(); }

    /// Returns the factors of a track's gains, in their order. Those of bypassed units are negative.
    std::vector<double> factors(size_t track = 0) const {
        std::vector<double> factors;
        for (const auto &effect : document->tracks()[track]->effects())
            factors.push_back(effect->settings()["factor"].toDouble() * (effect->bypass() ? -1 : 1));
        return factors;
    }
    void undo() const {
        document->undoManager()->breakGroup();
        EXPECT_TRUE(document->undoManager()->undo());
    }

    const std::shared_ptr<QMSoundDocument> document = QMSoundDocument::documentFromTracks(
        {trackOf(dataOf(std::vector{0.5F})), trackOf(dataOf(std::vector{0.5F}))});
    QMEffectsArrayController rack{document->tracks()[0], *document, nullptr};
    QMEffectsArrayController other{document->tracks()[1], *document, nullptr};
};

Effects gains(const std::vector<float> &factors) {
    Effects effects;
    for (const float factor : factors)
        effects.push_back(std::make_shared<Gain>(factor));
    return effects;
}

} // namespace

/// Undo restores the rack as it was before each step.
TEST_F(RackTest, TakesBackEachStepByItself) {
    const auto step = [&](const auto &change) {
        document->undoManager()->breakGroup();
        change();
        return factors();
    };
    EXPECT_THAT(step([&] { rack.insert(0, gains({1, 2, 3, 4, 5})); }), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_THAT(step([&] { rack.move({0, 2}, 4); }), ElementsAre(2, 4, 1, 3, 5));
    EXPECT_THAT(step([&] { rack.setData(rack.index(1, 0), Qt::Unchecked, Qt::CheckStateRole); }),
                ElementsAre(2, -4, 1, 3, 5));
    EXPECT_THAT(step([&] { rack.remove({0, 3}); }), ElementsAre(-4, 1, 5));
    undo();
    EXPECT_THAT(factors(), ElementsAre(2, -4, 1, 3, 5));
    undo();
    EXPECT_THAT(factors(), ElementsAre(2, 4, 1, 3, 5));
    undo();
    EXPECT_THAT(factors(), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_TRUE(document->undoManager()->redo());
    EXPECT_THAT(factors(), ElementsAre(2, 4, 1, 3, 5));
    EXPECT_EQ(rack.effects(), document->tracks()[0]->effects());
}

/// Undo also takes back changes in the window of a unit, and the window shows it.
TEST_F(RackTest, TakesBackTheSettingsOfAUnit) {
    const auto unit = std::make_shared<QMAUWrapper>(*QMAudioUnitsHolder::holderForUri("urn:test:level"));
    const auto level = [&] {
        return unit->settings()["params"].toMap()["values"].toMap()["level"].toDouble();
    };
    rack.insert(0, {unit});
    QWidget beside;
    rack.editEffects({0}, &beside);
    const auto *window = beside.findChild<QMAUController *>();
    ASSERT_TRUE(window && comesTrue([&] { return window->isVisible(); }));
    document->undoManager()->breakGroup();
    const auto before = document->state();
    window->shownSettings()->setValue("level", 2.0);
    // A unit's own view sends several messages during one change.
    document->undoManager()->breakGroup();
    window->shownSettings()->setValue("level", 3.0);
    undo();
    EXPECT_EQ(document->state(), before);
    EXPECT_EQ(level(), 0.5);
    EXPECT_TRUE(comesTrue([&] { return window->shownSettings()->value("level") == 0.5; }));
    EXPECT_TRUE(document->undoManager()->redo());
    EXPECT_TRUE(comesTrue([&] { return window->shownSettings()->value("level") == 3.0; }));
    EXPECT_EQ(level(), 3);
}

/// Effects that aren't installed also keep their maker, settings and bypass.
TEST_F(RackTest, DraggedToAnotherTrackEffectsKeepAllThatIsKnownOfThem) {
    const QVariantMap settings = {{"params", QVariantMap{{"data", QByteArray("\0state", 6)}}}};
    const auto missing = QMEffectUnitManager::sharedInstance().unit("Old Reverb", "Maker", settings);
    missing->setBypass(true);
    rack.insert(0, {std::make_shared<Gain>(3), missing});
    other.insert(0, gains({7}));

    const std::unique_ptr<QMimeData> dragged(rack.mimeData({rack.index(1, 0), rack.index(0, 0)}));
    EXPECT_TRUE(other.dropMimeData(dragged.get(), Qt::CopyAction, 0, 0, {}));
    const Effects arrived = document->tracks()[1]->effects();
    ASSERT_EQ(arrived.size(), 3U);
    EXPECT_EQ(arrived[0]->settings()["factor"], 3);
    EXPECT_NE(arrived[0], rack.effects()[0]);
    EXPECT_EQ(arrived[1]->name(), "Old Reverb");
    EXPECT_EQ(arrived[1]->manufacturer(), "Maker");
    EXPECT_EQ(arrived[1]->settings(), settings);
    EXPECT_TRUE(arrived[1]->bypass());
    EXPECT_EQ(rack.rowCount(), 2);

    QMimeData damaged;
    damaged.setData("com.quillmarsh.velmora.effects",
                    *platform::writeArchive(QVariantList{QVariantMap{{"name", "Gain"}, {"manufacturer", ""}},
                                                         QVariantMap{{"name", 3}}}));
    EXPECT_FALSE(other.dropMimeData(&damaged, Qt::CopyAction, 0, 0, {}));
    EXPECT_EQ(other.rowCount(), 3);
}

TEST_F(RackTest, AppliedToASelectionAllAreHeardOrNone) {
    const QVariantMap twice = {{"identifier", "Gain-QM-"}, {"settings", QVariantMap{{"factor", 2.0}}}};
    const QVariantMap unknown = {{"identifier", "Old Reverb-QM-Maker"}};
    setSmartEdits(0);
    QMAURackAction action;
    const auto track = trackOf(dataOf(std::vector{0.1F, 0.1F, 0.1F}));
    EXPECT_TRUE(apply(action, *track, {1, 2}, {{"effects", QVariantList{twice, twice}}}));
    EXPECT_THAT(floatsOf(*track), ElementsAre(0.1F, 0.4F, 0.1F));

    const auto refused = apply(action, *track, {1, 2}, {{"effects", QVariantList{twice, unknown}}});
    ASSERT_FALSE(refused);
    EXPECT_TRUE(refused.error().text.contains("Old Reverb"));
    EXPECT_THAT(floatsOf(*track), ElementsAre(0.1F, 0.4F, 0.1F));
}
