#pragma once

#include <QMargins>
#include <QPoint>
#include <QRect>
#include <QSize>
#include <QString>
#include <Qt>

class QWidget;

/// Windows open where they were closed. The user defaults store under a key for each window the left, top,
/// width and height of its content, without the border, in points of the desktop.
namespace platform {

/// Saves the frame of a window. For a full-screen window, this is the frame to which it will return.
void saveFrame(const QWidget &window, const QString &key);

/// Moves the window to its stored place, and restores its width, its height or both. A frame that lies off
/// the current screens is moved and shrunk until it fits. Returns false if nothing is stored.
bool restoreFrame(QWidget &window, const QString &key,
                  Qt::Orientations sizes = Qt::Horizontal | Qt::Vertical);

/// Restores the frame now, and saves it each time the window closes.
void rememberFrame(QWidget *window, const QString &key);

/// Moves a window that is about to open, if its place has gone with a screen, or if it would cover another
/// window exactly.
void bringInSight(QWidget &window);

/// Returns the frame of a window in the form in which documents store it, as programs of the Mac write it:
/// left, bottom, width and height of the window, and then those of the screen.
QString frameText(const QWidget &window);
void placeWindow(QWidget &window, const QString &frame); ///< does nothing if the text isn't valid

/// Makes new windows without a place of their own open over the middle of the front one.
void placeNewWindows();

/// Returns the size of the border that the desktop adds to windows.
QMargins windowBorder();

/// Returns the size of a window that fills its screen with its border.
QSize largestSize(const QWidget &window);

/// Moves a window so that its border begins at a place. Until a window has been shown, Qt's own function
/// would place its content there.
void moveFrame(QWidget &window, const QPoint &place);

} // namespace platform
