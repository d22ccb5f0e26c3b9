#pragma once

/// Makes the editor's features known, then its codec bundles. Deleting a feature's folder and its line in
/// Plugs.cpp leaves an editor without it.
void loadPlugs();
