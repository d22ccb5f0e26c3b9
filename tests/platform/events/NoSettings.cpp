#include "tests/support/Application.h"

/// Does nothing, since these tests are built without settings.
void forgetSettings() {}
