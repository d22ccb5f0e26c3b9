#pragma once

#include <QString>

/// Where the user wants temporary files: a path on that volume. Empty when no volume will do. Any thread.
QString tempFilesVolume();
