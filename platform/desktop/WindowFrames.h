#pragma once

#include <QString>
#include <Qt>

class QWidget;

/// Windows come back where they were. The user defaults hold, under a key for each, left, top, width and
/// height of what lies inside the window's border, in points of the desktop.
namespace platform {

/// Of a window that fills the screen it is the frame that it goes back to.
void saveFrame(const QWidget &window, const QString &key);

/// Moves the window there, and gives it the old width, the height or both. What would not lie on the screens
/// of today is moved and shrunk until it does. No: nothing is stored.
bool restoreFrame(QWidget &window, const QString &key,
                  Qt::Orientations sizes = Qt::Horizontal | Qt::Vertical);

/// Restores the frame now, and saves it each time the window closes.
void rememberFrame(QWidget *window, const QString &key);

/// The same for documents that know the frame of their window as programs of the Mac write it: left, bottom,
/// width and height, and then those of the screen.
QString frameText(const QWidget &window);
void placeWindow(QWidget &window, const QString &frame); ///< not where the text makes no sense

} // namespace platform
