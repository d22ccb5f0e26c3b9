#pragma once

#include <QByteArray>

/// Makes the units in tests/support/units the only effect units of a test that includes this header.
inline const bool hasTestUnits = qputenv("LV2_PATH", TEST_UNITS);
