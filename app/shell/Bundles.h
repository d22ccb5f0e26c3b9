#pragma once

#include <QString>

/// Returns the folder of the editor's own codec bundles, which is beside the program's folder.
QString builtInBundles();

/// Loads the codec bundles of a folder, in the order of their names. NAME.bundle is a folder with the library
/// NAME.so, which defines loadPlug (framework/formats/CodecBundle.h). Bundles that can't be loaded are
/// skipped.
void loadBundles(const QString &folder);
