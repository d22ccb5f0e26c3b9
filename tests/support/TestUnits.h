#pragma once

#include <QByteArray>

/// The only effect units of a test that includes this are those in tests/support/units.
inline const bool hasTestUnits = qputenv("LV2_PATH", TEST_UNITS);
