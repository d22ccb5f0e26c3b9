#pragma once

#include <QString>

/// Where the editor's own codec bundles lie: beside the folder of the program.
QString builtInBundles();

/// Loads the codec bundles of a folder, in the order of their names: NAME.bundle is a folder with the library
/// NAME.so, which defines loadPlug (framework/formats/CodecBundle.h). What can't be loaded is skipped.
void loadBundles(const QString &folder);
