#include "app/document/EffectCommand.h"

#include "app/shell/MainMenu.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/controls/Converters.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMActionController.h"
#include "framework/effects/QMAmplifyEffect.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMTaskController.h"
#include "platform/base/Errors.h"
#include "tests/app/document/Editing.h"
#include "tests/support/Hands.h"

#include <gmock/gmock.h>

using platform::Result;
using testing::ElementsAre;

namespace {

/// An effect with the dialog of another command, whose field takes any number.
class Amplify : public QMStandardBatchAction {
public:
    Amplify() : QMStandardBatchAction("TestAmplifyAction", "Test Volume", QVariantMap{{"level", 0.5}}) {}
    QString nameWithSettings(const QVariant &settings) const override {
        return QString("Amplify by %1").arg(settings.toMap()["level"].toDouble());
    }
    QMSettingsDialog *makeController() const override {
        return new QMSettingsDialog("ShiftTrack", "TestAmplify", {{"level", 0.5}});
    }

protected:
    Result<> apply(QMTrack &track, const QMSoundSelection &range, QMProcessing &task) const override {
        return applyToTrack(*std::make_shared<QMAmplifyEffect>(settings().toMap()), track, range, task);
    }
};

/// An action without a dialog that applies the transformer F.
template <class F> class Action : public QMStandardBatchAction {
public:
    Action() : QMStandardBatchAction("Test", F::name, {}) {}
    bool hasSettings() const override { return false; }

protected:
    Result<> apply(QMTrack &track, const QMSoundSelection &range, QMProcessing &task) const override {
        return applyToTrack(*std::make_shared<F>(), track, range, task);
    }
};

struct Louder : QMFloatTransformer {
    static constexpr const char *name = "Louder";
    Louder() { setEffectName(name); }
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        for (int channel = 0; channel < buffers.count(); channel++)
            for (int64_t i = 0; i < frames; i++)
                buffers.samples<float>(channel)[i] *= 2;
    }
};

struct Raise : QMFloatTransformer {
    static constexpr const char *name = "Raise";
    Raise() { setEffectName(name); }
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        for (int channel = 0; channel < buffers.count(); channel++)
            for (int64_t i = 0; i < frames; i++)
                buffers.samples<float>(channel)[i] += 100.0F / 32768;
    }
};

struct Neutral : QMFloatTransformer {
    static constexpr const char *name = "Neutral";
    void transformData(const platform::AudioBuffers &, int64_t &) override {}
};

struct Failing : Neutral {
    static constexpr const char *name = "Failing";
    std::optional<platform::Error> error() const override { return platform::errorWithText("It broke."); }
};

/// Repeats each frame once.
struct Slower : Neutral {
    static constexpr const char *name = "Slower";
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        int64_t half = frames / 2;
        Neutral::retrieveData(buffers, half);
        for (int channel = 0; channel < buffers.count(); channel++)
            for (int64_t i = 2 * half - 1; i >= 0; i--)
                buffers.samples<float>(channel)[i] = buffers.samples<float>(channel)[i / 2];
        frames = 2 * half;
        return frames > 0;
    }
};

/// An empty window that passes commands on to a document.
class Window : public QWidget, public platform::CommandTarget {
public:
    explicit Window(const std::shared_ptr<QMSoundDocument> &document) : _document(document) {
        resize(600, 400);
    }
    const platform::CommandTable &commands() const override {
        static const platform::CommandTable none;
        return none;
    }
    platform::CommandTarget *nextTarget() const override { return _document.lock().get(); }

private:
    const std::weak_ptr<QMSoundDocument> _document;
};

class EffectCommandTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        EffectCommand::add<Amplify>({"testAmplify:", "class:TestAmplify", "amplifyWithSettings:"});
        EffectCommand::add<Action<Louder>>({"testLouder:", "class:Louder", "louder"});
        EffectCommand::add<Action<Raise>>({"testRaise:", "class:Raise", "raise"});
        EffectCommand::add<Action<Neutral>>({"testNeutral:", "class:Neutral", "neutral"});
        EffectCommand::add<Action<Failing>>({"testFailing:", "class:Failing", "failing"});
        EffectCommand::add<Action<Slower>>({"testSlower:", "class:Slower", "slower"});
        addConverters([] { return QMTimeBase(); });
        QMSoundDocument::setWindowMaker([](const auto &document) { return new Window(document); });
    }
    static void TearDownTestSuite() {
        QMSoundDocument::setWindowMaker([](const auto &) -> QWidget * { return nullptr; });
    }
    void SetUp() override {
        setSmartEdits(0);
        QMActionController::sharedInstance().clear();
    }
    void TearDown() override { closeAll(); }

    static void chooseEffect(const QString &title) {
        const QMenu *menu = QMVelmoraApplication::sharedInstance().mainMenu().menuForTag(MainMenu::Effects);
        for (QAction *entry : menu->actions())
            if (entry->text() == title)
                return entry->trigger();
        ADD_FAILURE() << "There is no effect " << title.toStdString();
    }
    static QStringList recorded() {
        QStringList names;
        for (const QMRecordedAction &action : QMActionController::sharedInstance().actions())
            names << action.name;
        return names;
    }
    static QStringList undoNames(QMSoundDocument &document) {
        QStringList names;
        for (; document.undoManager()->canUndo(); document.undoManager()->undo())
            names << document.undoManager()->undoName();
        return names;
    }
};

} // namespace

TEST_F(EffectCommandTest, GoesFromTheMenuToAnUndoStepAndAgain) {
    const auto track = trackOf(steady(8000, 1000));
    const auto document = QMSoundDocument::documentFromTracks({track});
    for (const bool agrees : {false, true}) {
        activate(*document->window());
        track->sound()->setSelection({100, 200});
        chooseEffect("Test Volume...");
        auto *dialog = dynamic_cast<QMSettingsDialog *>(dialogInFront());
        ASSERT_TRUE(dialog);
        dialog->doSetSettings({{"level", 0.25}});
        agrees ? dialog->ok() : dialog->cancel();
        perform(*document, {});
        EXPECT_EQ(document->undoManager()->canUndo(), agrees);
        EXPECT_EQ(recorded(), agrees ? QStringList("Amplify by 0.25") : QStringList());
    }
    std::vector<int16_t> expected(1000, 8000);
    std::fill_n(expected.begin() + 100, 100, 2000);
    EXPECT_EQ(samplesOf(*track), expected);

    activate(*document->window());
    auto &actions = QMActionController::sharedInstance();
    track->sound()->setSelection({150, 300});
    actions.perform(actions.actions().last());
    perform(*document, {});
    std::fill_n(expected.begin() + 150, 50, 500);
    std::fill_n(expected.begin() + 200, 100, 2000);
    EXPECT_EQ(samplesOf(*track), expected);
    QMRecordedAction bare = actions.actions().last();
    // Actions that were stored by earlier editions may have no level.
    bare.arguments = {QVariantMap()};
    track->sound()->setSelection({900, 901});
    actions.perform(bare);
    perform(*document, {});
    expected[900] = 4000;
    EXPECT_EQ(samplesOf(*track), expected);
    EXPECT_EQ(undoNames(*document), QStringList({"Amplify", "Amplify", "Amplify"}));
    EXPECT_EQ(samplesOf(*track), std::vector<int16_t>(1000, 8000));
    closeAll();
    EXPECT_FALSE(actions.canPerform(actions.actions().last())) << "there is no track in front";
}

TEST_F(EffectCommandTest, KeepsTheOrderInWhichEffectsWereAskedFor) {
    const auto track = trackOf(steady(1000, 1'000'000));
    const auto document = QMSoundDocument::documentFromTracks({track});
    track->sound()->setSelection({0, 900'000});
    for (const char *command : {"testRaise:", "testLouder:"})
        platform::perform({.command = command}, document.get());
    track->sound()->setSelection({950'000, 960'000});
    perform(*document, {});
    std::vector<int16_t> expected(1'000'000, 1000);
    std::fill_n(expected.begin(), 900'000, 2200);
    EXPECT_EQ(samplesOf(*track), expected);
    EXPECT_EQ(recorded(), QStringList({"Raise", "Louder"}));
    EXPECT_EQ(undoNames(*document), QStringList({"Louder", "Raise"}));
}

TEST_F(EffectCommandTest, WorksWhereTheSelectionWasHoweverManyWait) {
    const QMSoundData data = noise(50'000, 1, 8);
    const auto track = trackOf(data);
    const auto document = QMSoundDocument::documentFromTracks({track});
    std::vector<QMSoundData> pieces;
    for (int64_t i = 0; i < 50; i++)
        pieces.push_back(data.part(i * 1000, i * 1000 + 1000));
    {
        const OtherWork work(document);
        std::mt19937 random(9);
        for (const int64_t i : [&] {
                 std::vector<int64_t> order(50);
                 std::iota(order.begin(), order.end(), 0);
                 std::shuffle(order.begin(), order.end(), random);
                 return order;
             }()) {
            track->sound()->setSelection({i * 1000 + 200, i * 1000 + 700});
            const int kind = int(random() % 3);
            const char *commands[] = {"clear:", "testRaise:", "testSlower:"};
            platform::perform({.command = commands[kind]}, document.get());
            std::vector<int16_t> middle;
            for (const int16_t sample : samplesOf(data.part(i * 1000 + 200, i * 1000 + 700)))
                middle.insert(middle.end(), size_t(kind), int16_t(sample + (kind == 1 ? 100 : 0)));
            pieces[size_t(i)] = pieces[size_t(i)].replaced(200, 700, dataOf(middle));
        }
        track->sound()->setSelection({10, 20});
    }
    perform(*document, {});
    QMSoundData expected = pieces.front();
    for (size_t i = 1; i < pieces.size(); i++)
        expected = expected.joined(pieces[i]);
    EXPECT_EQ(samplesOf(*track), samplesOf(expected));
}

/// Returns a document with three clips, in which each sample has its own number.
static std::shared_ptr<QMSoundDocument> threeClips() {
    std::vector<int16_t> samples(30'000);
    std::iota(samples.begin(), samples.end(), int16_t(1));
    const auto track = trackOf(dataOf(samples));
    for (const int64_t place : {20'000, 10'000}) {
        track->splitClip({place, place});
        track->resizeGap(track->gaps().front(), place == 10'000 ? 0 : 500);
    }
    track->volumes()->addVolume({5'000, 0.5F});
    track->volumes()->addVolume({15'000, 0.25F});
    track->volumes()->addVolume({16'000, 0.25F});
    QMMarkerList::Markers markers;
    for (const int64_t place : {100, 5'000, 12'345, 15'000, 25'000, 30'400})
        markers.push_back({QString::number(place), place});
    return QMSoundDocument::documentFromTracks({track}, {}, {}, markers);
}

TEST_F(EffectCommandTest, LeavesAllAsItIsWhereAnEffectDoes) {
    const auto document = threeClips();
    const auto track = document->currentTrack();
    const QMTrackContent before = track->content();
    const auto markers = document->markers()->markers();
    for (const double smart : {0.0, 20.0}) {
        setSmartEdits(smart);
        for (const QMSoundSelection &range : {QMSoundSelection(5'000, 25'000),
                                              QMSoundSelection(9'990, 20'510), QMSoundSelection(0, 30'500)}) {
            track->sound()->setSelection(range);
            ASSERT_TRUE(perform(*document, "testNeutral:"));
            EXPECT_EQ(samplesOf(*track), samplesOf(before.data)) << range.start() << " with " << smart;
            EXPECT_EQ(track->gaps(), before.gaps);
            EXPECT_EQ(track->content().envelopes, before.envelopes);
            EXPECT_EQ(document->markers()->markers(), markers);
        }
    }
}

TEST_F(EffectCommandTest, KeepsMarkersAtTheirSoundWhenItGetsSlower) {
    const auto document = threeClips();
    const auto track = document->currentTrack();
    const QMTrackContent before = track->content();
    track->sound()->setSelection({5'000, 25'000});
    ASSERT_TRUE(perform(*document, "testSlower:"));
    EXPECT_EQ(track->sound()->length(), 50'500);
    EXPECT_THAT(track->gaps(), ElementsAre(QMGap{15'000, 0}, QMGap{35'000, 1000}));
    const auto sampleAt = [](const QMSoundData &data, int64_t place) {
        return samplesOf(data.part(place, place + 1)).front();
    };
    ASSERT_EQ(document->markers()->markers().size(), 6U);
    for (const QMMarker &marker : document->markers()->markers())
        EXPECT_EQ(sampleAt(track->sound()->data(), marker.position),
                  sampleAt(before.data, marker.name.toLongLong()));
    EXPECT_FLOAT_EQ(track->volumes()->volumeAt(25'000), 0.25F);
    EXPECT_FLOAT_EQ(track->volumes()->volumeAt(27'000), 0.25F);
}

TEST_F(EffectCommandTest, TellsOnTheDocumentsWindowWhatFailed) {
    const auto track = trackOf(steady(1000, 1000));
    const auto document = QMSoundDocument::documentFromTracks({track});
    activate(*document->window());
    ASSERT_TRUE(perform(*document, "testFailing:"));
    ASSERT_TRUE(dialogInFront());
    EXPECT_EQ(dialogInFront()->parentWidget(), document->window());
    dialogInFront()->close();
    EXPECT_EQ(samplesOf(*track), std::vector<int16_t>(1000, 1000));
    EXPECT_FALSE(document->undoManager()->canUndo());
    EXPECT_EQ(recorded(), QStringList());

    document->addTrack(trackOf(steady(0, 0)));
    EXPECT_FALSE(perform(*document, "testNeutral:")) << "there is nothing to change";
}

TEST_F(EffectCommandTest, DoesTheSameInABatch) {
    const QMBatchSound sound{{trackOf(steady(1000, 100)), trackOf(steady(2000, 100, 2))}, {{"title", "A"}}};
    const auto done = Amplify().perform(sound, *QMTaskController::taskWithName(""));
    ASSERT_TRUE(done);
    EXPECT_EQ(done->metadata, sound.metadata);
    EXPECT_THAT(samplesOf(*done->tracks[0]), testing::Each(500));
    EXPECT_THAT(samplesOf(*done->tracks[1]), testing::Each(1000));
    const auto failed = Action<Failing>().perform(sound, *QMTaskController::taskWithName(""));
    ASSERT_FALSE(failed);
    EXPECT_EQ(failed.error().text, "It broke.");
}
