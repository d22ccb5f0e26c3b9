#pragma once

#include <QIcon>
#include <QObject>
#include <QPalette>

namespace platform {

/// Knows whether the desktop's windows are dark, and adds the colours that a desktop's palette lacks. Main
/// thread only.
class Appearance : public QObject {
    Q_OBJECT
public:
    static Appearance &shared();

    bool isDark() const;

Q_SIGNALS:
    /// Emitted when the palette has changed: widgets that draw in colours of their own have to redraw.
    void changed();

private:
    friend class OnPaper;
    explicit Appearance(QObject *application);
    static bool completePalette();
    bool eventFilter(QObject *object, QEvent *event) override;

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

/// Returns an icon from an SVG file of our own. Parts drawn in "currentColor" get the palette's current text
/// colour, greyed and highlighted like text; other colours stay. The icon is sharp at any size.
QIcon tintedIcon(const QString &file);

} // namespace platform
