#pragma once

#include <QStringList>

class QMenu;

namespace platform {

/// The titles of a menu, or of the buttons of a dialog, each with a letter that chooses it by key: one that a
/// word begins with, if it can be. Those that have one keep it. Where the letters don't suffice, some titles
/// stay as they are.
QStringList withMnemonics(const QStringList &titles);

/// The same for what a menu shows at the moment.
void addMnemonics(const QMenu &menu);

} // namespace platform
