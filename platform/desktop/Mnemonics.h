#pragma once

#include <QStringList>

class QMenu;

namespace platform {

/// Adds to each title of a menu, or of the buttons of a dialog, a mnemonic: if possible a letter that begins
/// a word. Titles that have one keep it. If there aren't enough letters, some titles stay without.
QStringList withMnemonics(QStringList titles);

/// Adds mnemonics to the visible entries of a menu.
void addMnemonics(const QMenu &menu);

} // namespace platform
