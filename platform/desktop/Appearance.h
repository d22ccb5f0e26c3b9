#pragma once

#include <QIcon>
#include <QObject>
#include <QPalette>

class QDBusVariant;

namespace platform {

/// Knows whether the desktop's windows are dark, and adds the colours that a desktop's palette lacks. Main
/// thread only.
class Appearance : public QObject {
    Q_OBJECT
public:
    static Appearance &shared();

    bool isDark() const;

    /// Asks the desktop whether it prefers dark windows, now and after each change. Doesn't wait for answers.
    Q_SLOT void followDesktop();
    /// Replaces a light palette if the desktop prefers dark windows, and the other way round.
    static void fitToDesktop(QPalette &palette);

Q_SIGNALS:
    /// Emitted when the palette has changed: widgets that draw in colours of their own have to redraw.
    void changed();

private:
    friend class OnPaper;
    explicit Appearance(QObject *application);
    static bool completePalette();
    bool eventFilter(QObject *object, QEvent *event) override;
    Q_SLOT void adoptScheme(const QDBusVariant &answer);

    int _papers = 0;
};

/// Makes the appearance a light one while this object exists, whatever the desktop looks like: for views that
/// are printed or saved as pictures.
class OnPaper {
public:
    OnPaper() { ++Appearance::shared()._papers; }
    ~OnPaper() { --Appearance::shared()._papers; }
    OnPaper(const OnPaper &) = delete;
    OnPaper &operator=(const OnPaper &) = delete;

    static bool isActive() { return Appearance::shared()._papers > 0; }
    /// Returns a palette of black on white.
    static QPalette palette();
};

/// Returns the palette that Qt's own style has on desktops that Qt knows to be dark.
QPalette darkPalette();

/// Returns an icon from an SVG file of our own. Parts drawn in "currentColor" get the palette's current text
/// colour, greyed and highlighted like text; other colours stay. The icon is sharp at any size.
QIcon tintedIcon(const QString &file);

} // namespace platform
