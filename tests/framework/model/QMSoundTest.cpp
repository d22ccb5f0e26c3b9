#include "framework/model/QMSound.h"

#include "framework/model/QMSoundReader.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/sources/QMAudioSource.h"
#include "tests/support/Samples.h"

#include <gtest/gtest.h>
#include <numeric>
#include <random>

static const QMSoundQuality Mono16(44100, 2, 1);

static std::shared_ptr<QMSound> soundOf(const std::vector<int16_t> &samples) {
    return QMSound::soundWithData(dataOf(samples));
}

TEST(QMSound, GivesBackEveryStateByUndo) {
    std::mt19937 random(3);
    const auto undo = std::make_shared<QMUndoManager>(std::make_shared<QMAccessController>());
    std::vector<int16_t> start(20'000);
    std::iota(start.begin(), start.end(), int16_t(0));
    const auto sound = soundOf(start);
    sound->setUndoManager(undo);

    struct State {
        std::vector<int16_t> samples;
        QMSoundSelection selection;
        bool operator==(const State &) const = default;
    };
    std::vector<State> states;
    const auto state = [&] { return State{samplesOf(sound->data()), sound->selection()}; };
    for (int i = 0; i < 60; i++) {
        states.push_back(state());
        sound->startUndoSequence();
        const int64_t from = int64_t(random() % size_t(sound->length() + 1));
        if (random() % 5 == 0) {
            sound->setLength(from);
        } else {
            sound->setSelection({from, std::min(from + int64_t(random() % 500), sound->length())});
            const auto other = soundOf(std::vector<int16_t>(random() % 900, int16_t(-i)));
            other->selectAll();
            EXPECT_TRUE(sound->swapWith(*other));
            sound->setSelection({from, from});
        }
        sound->stopUndoSequence("Edit");
    }
    states.push_back(state());
    for (int pass = 0; pass < 2; pass++) {
        for (size_t i = states.size() - 1; i-- > 0;) {
            ASSERT_TRUE(undo->undo());
            ASSERT_EQ(state(), states[i]) << i;
        }
        for (size_t i = 1; i < states.size(); i++) {
            ASSERT_TRUE(undo->redo());
            ASSERT_EQ(state(), states[i]) << i;
        }
    }
}

TEST(QMSound, MovesSavedSelectionsWithWhatIsEdited) {
    const auto sound = soundOf(std::vector<int16_t>(1000));
    sound->setSelection({500, 600});
    const auto saved = sound->saveSelection();
    sound->replace({0, 100}, QMSoundData(Mono16));
    sound->restoreSelection(saved);
    EXPECT_EQ(sound->selection(), QMSoundSelection(400, 500));
}

namespace {

/// Delivers samples that count up, and fails at the given position.
class Counter : public QMAudioSource {
public:
    Counter(int64_t length, int64_t failsAt) : _length(length), _failsAt(failsAt) {}
    bool starts = true;
    bool isRunning() const override { return starts; }
    int64_t currentPos() const override { return _position; }
    platform::StreamDescription format() const override { return Mono16.format(); }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        frames = std::min({frames, _length - _position, int64_t(1000)});
        if (_position + frames > _failsAt)
            return false;
        for (int64_t i = 0; i < frames; i++)
            buffers.samples<int16_t>(0)[i] = int16_t(_position + i);
        _position += frames;
        return true;
    }
    std::optional<platform::Error> error() const override {
        if (_position == _length)
            return {};
        return platform::Error{"test", 1, "The line went dead."};
    }

private:
    const int64_t _length, _failsAt;
    int64_t _position = 0;
};

} // namespace

TEST(QMSound, TakesAllThatASourceDelivers) {
    const int64_t length = 5'000'001; // several blocks and a part of one
    const auto sound = soundOf({7});
    ASSERT_TRUE(sound->appendSource(std::make_shared<Counter>(length, length)));
    const std::vector<int16_t> samples = samplesOf(sound->data());
    ASSERT_EQ(int64_t(samples.size()), length + 1);
    for (int64_t i = 0; i < length; i++)
        ASSERT_EQ(samples[size_t(i + 1)], int16_t(i));
}

TEST(QMSound, StaysAsItWasWhenASourceFails) {
    const auto sound = soundOf({1, 2, 3});
    const platform::Result<> result = sound->appendSource(std::make_shared<Counter>(9'000'000, 7'000'000));
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().text, "The line went dead.");
    const auto still = std::make_shared<Counter>(0, 0);
    still->starts = false;
    EXPECT_FALSE(sound->appendSource(still));
    EXPECT_EQ(samplesOf(sound->data()), (std::vector<int16_t>{1, 2, 3}));
}

TEST(QMSound, StopsSoonWhenTheUserCancels) {
    const auto task = QMTaskController::taskWithName("Effect");
    task->cancel();
    const auto sound = soundOf({1, 2, 3});
    const auto source = std::make_shared<Counter>(1'000'000, 1'000'000);
    EXPECT_TRUE(sound->appendSource(source, task.get()).error().isCancelled());
    EXPECT_LT(source->currentPos(), 100'000);
    EXPECT_EQ(sound->length(), 3);
}

TEST(QMSoundReader, DeliversSilenceAroundTheSoundAndOnlyTheSelectedChannels) {
    const auto sound = QMSound::soundWithData(dataOf<int16_t>({1, -1, 2, -2, 3, -3}, 2));
    const auto reader = QMSoundReader::readSound(sound, {-2, 4, 0b10});
    EXPECT_EQ(reader->format(), Mono16.format());
    reader->start();
    std::vector<int16_t> read(10, 77);
    int64_t count = 10;
    EXPECT_TRUE(reader->retrieveData({read.data(), 20, 1}, count));
    EXPECT_EQ(count, 6);
    EXPECT_EQ(read, (std::vector<int16_t>{0, 0, -1, -2, -3, 0, 77, 77, 77, 77}));
    EXPECT_FALSE(reader->retrieveData({read.data(), 20, 1}, count));
}
