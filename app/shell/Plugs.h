#pragma once

/// Loads the editor's features, and then its codec bundles. To build an editor without a feature, delete its
/// folder and its line in Plugs.cpp.
void loadPlugs();
