#include "app/effects/QMSoundTouchAction.h"
#include "tests/bench/Bench.h"

void benchPitchAndSpeed() {
    const auto hour = trackOfHour();
    QMSoundTouchAction action;
    for (const int quality : {1, 0}) {
        action.setSettings(QVariantMap{{"speed", 125.0}, {"logspeed", 0.321928}, {"quality", quality}});
        compareEffect(*hour, action, {"tempo", "1.25"});
    }
    action.setSettings(QVariantMap{{"pitch", 3.0}, {"quality", 1}});
    compareEffect(*hour, action, {"pitch", "300"});
}
