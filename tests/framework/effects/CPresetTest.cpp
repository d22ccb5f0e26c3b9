#include "framework/effects/CPreset.h"

#include <gtest/gtest.h>

using platform::fourChars;

TEST(CPreset, TellsItsNewNameToItsOwnListenersOnly) {
    struct Listener : CObject {
        void *ProcessMessage(quint32 message, CObject *sender, void *) override {
            if (message == fourChars("chnm"))
                heard = dynamic_cast<CPreset *>(sender)->GetName();
            return nullptr;
        }
        CString heard;
    } listener;
    CPreset preset;
    preset.InstallListener(&listener);
    preset.SetName("Voice");
    EXPECT_EQ(listener.heard, "Voice");

    CPreset copy(preset);
    EXPECT_EQ(copy.GetName(), "Voice");
    copy.SetName("Music");
    EXPECT_EQ(listener.heard, "Voice");
}
