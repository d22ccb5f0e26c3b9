#include "platform/system/UserDefaults.h"
#include "tests/support/Application.h"

#include <gtest/gtest.h>

void forgetSettings() { EXPECT_TRUE(platform::UserDefaults::standard().clear()); }
