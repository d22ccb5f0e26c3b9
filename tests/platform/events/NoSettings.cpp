#include "tests/support/Application.h"

/// These tests are built without what has settings.
void forgetSettings() {}
