#pragma once

#include <QMargins>
#include <QPoint>
#include <QRect>
#include <QString>
#include <Qt>
#include <functional>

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

/// Restores the frame now, and saves it each time the window closes. A window that opens lies on a screen of
/// today, and doesn't cover another one exactly.
void rememberFrame(QWidget *window, const QString &key);

/// The same for documents that know the frame of their window as programs of the Mac write it: left, bottom,
/// width and height, and then those of the screen.
QString frameText(const QWidget &window);
void placeWindow(QWidget &window, const QString &frame); ///< not where the text makes no sense

/// From now on, a window that isn't told where to appear does so over the one in front. All of it is seen
/// there: it lies on that screen, beside palettes, and doesn't cover another window exactly.
void placeNewWindows();

qint64 commonArea(const QRect &one, const QRect &other);

/// The place in the room that costs least, and the nearest to the wish among these. The title bar of what is
/// larger than the room stays in sight. Frames have their border.
QPoint bestPlace(const QRect &wish, const QRect &room, const std::function<qint64(const QRect &place)> &cost);

/// What the desktop puts around windows.
QMargins windowBorder();

/// Moves a window, with its border, there. Qt would move what is inside as long as the window hasn't been
/// seen.
void moveFrame(QWidget &window, const QPoint &place);

} // namespace platform
