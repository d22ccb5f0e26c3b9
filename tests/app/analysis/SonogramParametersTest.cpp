/*
 * Checks that the number of octaves stays the same when the image height changes, and that new
 * parameters take it over from the defaults, even under another prefix. The keys are reset at the
 * end because defaults outlast the object.
 */
#include "app/analysis/SonogramParameters.h"

#include "platform/system/UserDefaults.h"

#include <gtest/gtest.h>

using platform::UserDefaults;

TEST(SonogramParameters, BeginWithTheOctavesThatWereSeenLastWhateverTheHeight) {
    SonogramParameters sonogram("QMSono");
    sonogram.setValue("octaves", 8);
    for (const int height : {8, 10, 11}) {
        sonogram.setValue("logImageSize", height);
        EXPECT_NEAR(sonogram.value("octaves").toDouble(), 8, 0.01);
        EXPECT_NEAR(SonogramParameters("QMWaterfall").value("octaves").toDouble(), 8, 0.01);
        EXPECT_NEAR(SonogramParameters("QMSono").value("octaves").toDouble(), 8, 0.01);
    }
    for (const char *key : {"QMPixelsPerTone", "QMSonoImageSize"})
        UserDefaults::standard().setValue(key, {});
}
