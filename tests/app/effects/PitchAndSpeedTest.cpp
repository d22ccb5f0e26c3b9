/*
 * The tests change the pitch and speed of sine tones and check the length, the frequency and the
 * position of markers. The action takes the pitch in semitones and the speed as a power of two,
 * while the effect beneath it takes plain factors, and recorded actions carry those factors. The
 * later tests drive the effect directly, as a preview does, and then the settings and the dialog,
 * in which a change of one value carries over to the others.
 */
#include "app/effects/QMSoundTouchAction.h"
#include "app/effects/QMSoundTouchController.h"
#include "app/effects/QMSoundTouchSettings.h"
#include "app/effects/QMTimePitchEffect.h"
#include "tests/app/document/Editing.h"
#include "tests/app/effects/Applying.h"
#include "tests/framework/sources/ListSource.h"

#include <QLineEdit>
#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

static std::vector<float> tone(size_t frames, double frequency = 440) {
    std::vector<float> samples(frames);
    for (size_t i = 0; i < frames; i++)
        samples[i] = 0.5F * float(std::sin(2 * std::numbers::pi * frequency / 44100 * double(i)));
    return samples;
}

// Takes the speed as a factor and passes on its logarithm, as the action expects. The odd default
// length makes most results need rounding.
static std::vector<float> changedTone(double semitones, double speed, int quality = 1,
                                      size_t frames = 100'001) {
    return changed(QMSoundTouchAction(),
                   {{"pitch", semitones}, {"logspeed", std::log2(speed)}, {"quality", quality}},
                   tone(frames));
}

/// Returns the frequency of a tone that is close to the expected one, by the change of its phase in the
/// middle of the sound.
static double frequencyNear(double expected, const std::vector<float> &samples) {
    // Measures one frequency in one block of the sound. The phase counts from the start of the
    // whole sound, not of the block, so a tone of exactly the expected frequency gives the same
    // angle at both places. The window falls to zero at its ends, which keeps the rest of the
    // spectrum out of the sum.
    const auto at = [&](size_t start) {
        constexpr size_t Block = 8192;
        std::complex<double> sum;
        for (size_t i = 0; i < Block; i++)
            sum += double(samples[start + i]) * std::pow(std::sin(std::numbers::pi * double(i) / Block), 4) *
                   std::polar(1.0, -2 * std::numbers::pi * expected / 44100 * double(start + i));
        return sum;
    };
    constexpr size_t Apart = 4000;
    const size_t start = samples.size() / 4;
    // A tone that is off by 0.1 Hz turns by about 0.057 radians over 4000 frames, and this is
    // turned back into Hz. The angle is unique only within half a turn, so the tone has to be
    // within about 5.5 Hz of the expected one. The sound needs at least some 16300 frames for both
    // blocks to fit.
    return expected + std::arg(at(start + Apart) / at(start)) / (2 * std::numbers::pi * Apart) * 44100;
}

TEST(QMSoundTouchAction, GivesTheSamplesBackWhereNothingChanges) {
    // Equal to the last bit, not merely close: the sound must not pass through any processing that
    // rounds.
    EXPECT_TRUE(changedTone(0, 1) == tone(100'001));
}

TEST(QMSoundTouchAction, ChangesPitchAndSpeedApartAndTogether) {
    for (const int quality : {0, 1})
        for (const auto &[semitones, speed] : {std::pair(3.0, 1.0),
                                               {-12.0, 1.0},
                                               {0.0, 1.5},
                                               {0.0, 0.77},
                                               {7.0, 0.5},
                                               {12.0, 2.0},
                                               {-5.1955, 0.740741}}) {
            SCOPED_TRACE(testing::Message() << semitones << " semitones, speed " << speed);
            const std::vector<float> result = changedTone(semitones, speed, quality);
            // For the speed 1.5 this is 100001 / 1.5, rounded to 66667 frames. The pitch has no
            // influence on the length.
            EXPECT_EQ(int64_t(result.size()), std::llround(100'001 / speed));
            const double expected = 440 * std::exp2(semitones / 12);
            // A cent is a hundredth of a semitone, which is about a quarter of a hertz at 440 Hz.
            EXPECT_LT(std::abs(1200 * std::log2(frequencyNear(expected, result) / expected)), 1) << "cents";
        }
}

/// The length is that of the selection alone, without the frames around it that smart edits fade over.
TEST(QMSoundTouchAction, MovesWhatFollowsAndKeepsMarkersWithTheirSound) {
    for (const double smart : {0.0, 20.0})
        for (const double speed : {0.61, 0.8, 1.37, 2.0}) {
            setSmartEdits(smart);
            const auto document = QMSoundDocument::documentFromTracks(
                {trackOf(dataOf(tone(90'000)))}, {}, {}, {{"within", 40'000, 0}, {"behind", 80'000, 0}});
            const auto track = document->currentTrack();
            QMSoundTouchAction action;
            ASSERT_TRUE(apply(action, *track, {30'001, 60'002}, {{"logspeed", std::log2(speed)}}));
            // The selection has 30001 frames. At twice the speed that makes 15000.5, which llround
            // rounds up to 15001.
            const int64_t length = std::llround(30'001 / speed);
            EXPECT_EQ(track->sound()->length(), 59'999 + length);
            const auto &markers = document->markers()->markers();
            ASSERT_EQ(markers.size(), 2);
            // The marker lies 9999 frames into the selection, and this distance shrinks or grows
            // with the speed. At speed 2 it belongs at 35000.5, hence the tolerance of one frame.
            EXPECT_NEAR(double(markers[0].position), 30'001 + 9999 / speed, 1);
            // Behind the selection only the change in length counts, so this position is exact:
            // 65000 at speed 2.
            EXPECT_EQ(markers[1].position, 80'000 - 30'001 + length);
            closeAll();
        }
    setSmartEdits(0);
}

TEST(QMSoundTouchAction, KeepsMarkersWithTheirSoundInABatch) {
    setSmartEdits(0);
    const auto markers =
        std::make_shared<QMMarkerList>(QMMarkerList::Markers{{"within", 40'000, 0}, {"behind", 80'000, 0}});
    QMSoundTouchAction action;
    // A logarithm of 1 means twice the speed.
    action.setSettings(QVariantMap{{"logspeed", 1.0}});
    const auto empty = trackOf(dataOf<float>({}));
    // In the second round the track stands between two without sound and starts 1000 frames later,
    // so the action has to find the track that the markers belong to and reckon with its offset.
    for (const bool isAlone : {true, false}) {
        const auto track = trackOf(dataOf(tone(90'000)));
        track->sound()->setSelection({30'000, 60'000});
        track->setOffset(isAlone ? 0 : 1000);
        // A batch has no open document, so the markers travel as an archived list in the metadata
        // and are read back from the result.
        const auto done = action.perform({isAlone ? QMTracks{track} : QMTracks{empty, track, empty},
                                          {{"QMMarkerList", platform::archivedValue(markers)}}},
                                         *QMTaskController::taskWithName(""));
        ASSERT_TRUE(done) << "between tracks without sound: " << !isAlone;
        const auto moved = platform::archivedObject<QMMarkerList>(done->metadata["QMMarkerList"])->markers();
        // With the offset the changed range starts at 31000. The marker at 40000 is 9000 frames
        // into it and goes to 31000 + 4500 = 35500, which is 35000 plus half the offset.
        EXPECT_EQ(moved[0].position, 35'000 + track->offset() / 2);
        EXPECT_EQ(moved[1].position, 65'000);
    }
}

TEST(QMSoundTouchAction, RefusesWhatNoDialogOffers) {
    // Three octaves are a factor of 8 or 1 / 8, and minus infinity would be a speed of 0. NaN
    // fails every comparison with a limit, so a range check catches it only if it asks whether the
    // value is inside.
    for (const double octaves : {-3.0, 3.0, -HUGE_VAL, std::nan("")}) {
        const auto track = trackOf(dataOf(tone(1000)));
        QMSoundTouchAction action;
        EXPECT_FALSE(apply(action, *track, {0, 1000}, {{"logspeed", octaves}}));
        EXPECT_EQ(track->sound()->length(), 1000);
    }
}

TEST(QMSoundTouchAction, IsRepeatedWithTheParametersOfTheEffect) {
    QMSoundTouchAction action, again;
    action.setSettings(QVariantMap{{"pitch", 12.0}, {"logspeed", -1.0}, {"quality", 0}});
    // Twelve semitones become the factor 2 and the logarithm -1 the factor 0.5, while the quality
    // is counted from 1 here and from 0 in the settings.
    EXPECT_EQ(action.recorded(), QVariant(QVariantMap{{"pitch", 2.0}, {"speed", 0.5}, {"quality", 1}}));
    again.setRecorded(action.recorded().toMap());
    EXPECT_EQ(again.recorded(), action.recorded());

    // These are the outermost factors that still have to work, given as floats, which are not
    // exactly 0.2 when widened to double. A speed of 5 leaves 2000 of the 10000 frames.
    again.setRecorded({{"pitch", 0.2F}, {"speed", 5.0F}, {"quality", 2}});
    const auto track = trackOf(dataOf(tone(10'000)));
    ASSERT_TRUE(apply(again, *track, {0, 10'000})) << "just possible";
    EXPECT_EQ(track->sound()->length(), 2000);
}

/// A preview passes on the settings while the user changes all of them.
TEST(QMTimePitchEffect, NeverClicksWhenItsSettingsChange) {
    const auto at = [](double pitch, double speed, int quality) {
        return QMTimePitch({{"pitch", pitch}, {"speed", speed}, {"quality", quality}});
    };
    const auto effect = std::make_shared<QMTimePitchEffect>(at(1, 1, 2));
    effect->setRealTime(true);
    // The source has to outlast the test: 300000 frames at the highest speed of 1.5 use up about
    // 450000.
    effect->readFrom(std::make_shared<ListSource>(tone(600'000, 100)));
    effect->start();
    std::vector<float> heard(300'000);
    for (int64_t done = 0, frames = 2000; done < int64_t(heard.size()); done += frames) {
        const platform::AudioBuffers buffers(heard.data() + done, frames * int64_t(sizeof(float)), 1);
        ASSERT_TRUE(effect->retrieveData(buffers, frames));
        // The settings change every 10000 frames, or five blocks. Pitch, speed, quality and bypass
        // turn over with different periods, so they change in many combinations. Turn 4, for
        // example, has pitch 1.2, speed 1.5, quality 1 and the bypass on.
        const int64_t turn = done / 10'000;
        effect->setSettings(at(turn % 3 ? 1.2 : 0.9, turn % 2 ? 0.7 : 1.5, turn % 8 < 4 ? 2 : 1));
        effect->setBypass(turn % 5 == 4);
    }
    effect->stop();
    // The second difference of a 100 Hz tone with this amplitude stays near 0.0001, so a sudden
    // step stands out far above it. The first 5000 frames, in which the sound sets in, are left
    // out.
    for (size_t i = 5000; i + 1 < heard.size(); i++)
        ASSERT_LT(std::abs(heard[i + 1] - 2 * heard[i] + heard[i - 1]), 0.002) << i;
}

TEST(QMSoundTouchSettings, FollowEachOther) {
    // The values are entered in order, and then all of them are compared. The display accepts a
    // percent sign or a decimal comma, limits what is out of range to an octave, and keeps the
    // last value when the text is no number. Locking after a pitch of 12 semitones shares the
    // octave between both: 6 semitones and 141.42 percent.
    const struct {
        std::vector<std::pair<QString, QVariant>> entered;
        double pitch, speed;
        QString display;
    } cases[] = {
        {{{"pitch", 12.0}}, 12, 100, "12.000"},
        {{{"pitch", 12.0}, {"semitones", false}}, 12, 100, "200.000%"},
        {{{"semitones", false}, {"pitchDisplay", "200"}}, 12, 100, "200.000%"},
        {{{"semitones", false}, {"pitchDisplay", "400%"}}, 12, 100, "200.000%"},
        {{{"semitones", false}, {"pitchDisplay", "0"}}, -12, 100, "50.000%"},
        {{{"pitchDisplay", "1,5"}}, 1.5, 100, "1.500"},
        {{{"pitch", 2.0}, {"pitchDisplay", "high"}}, 2, 100, "2.000"},
        {{{"lock", true}, {"pitch", 12.0}}, 12, 200, "12.000"},
        {{{"lock", true}, {"speed", 50.0}}, -12, 50, "-12.000"},
        {{{"lock", true}, {"logspeed", 1.0}}, 12, 200, "12.000"},
        {{{"pitch", 12.0}, {"lock", true}}, 6, 141.421356, "6.000"},
        {{{"speed", 0.0}}, 0, 100, "0"},
    };
    for (const auto &[entered, pitch, speed, display] : cases) {
        QMSoundTouchSettings settings;
        settings.setValues(QMSoundTouchSettings::defaults);
        for (const auto &[key, value] : entered)
            settings.setValue(key, value);
        SCOPED_TRACE(entered.back().first.toStdString() + " " + display.toStdString());
        EXPECT_NEAR(settings.value("pitch").toDouble(), pitch, 1e-5);
        EXPECT_NEAR(settings.value("speed").toDouble(), speed, 1e-5);
        // The speed is in percent, so 200 belongs to a logarithm of 1 and 100 to 0.
        EXPECT_NEAR(settings.value("logspeed").toDouble(), std::log2(speed / 100), 1e-5);
        // Only the case with a speed of 0 is left out here, in which the pitch is never touched.
        if (entered.back().first != "speed" || speed != 100)
            EXPECT_EQ(settings.value("pitchDisplay").toString(), display);
    }
}

TEST(QMSoundTouchController, TakesANewLengthBetweenHalfAndTwiceTheOldOne) {
    const auto track = trackOf(dataOf(tone(88'200)));
    track->sound()->selectAll();
    // The track lasts two seconds, so 3 s means 66.67 percent and 1 s means 200. Six seconds would
    // need a third of the speed and are refused like text without a length, and the speed stays at
    // 100.
    const struct {
        QString typed;
        double speed;
        bool isPossible;
    } cases[] = {{"3 s", 66.6667, true},
                 {"1 s", 200, true},
                 {"6 s", 100, false},
                 {"0", 100, false},
                 {"x", 100, false}};
    for (const auto &[typed, speed, isPossible] : cases) {
        QMSoundTouchController dialog;
        dialog.setTrack(track);
        dialog.doSetSettings({});
        auto *field = dialog.findChild<QLineEdit *>("resLength");
        field->setText(typed);
        // QLineEdit clears this flag in setText, so it has to be set afterwards to make the text
        // count as typed by the user.
        field->setModified(true);
        EXPECT_EQ(dialog.commitEditing(), isPossible) << typed.toStdString();
        EXPECT_NEAR(dialog.settings()["speed"].toDouble(), speed, 0.01) << typed.toStdString();
    }
}
