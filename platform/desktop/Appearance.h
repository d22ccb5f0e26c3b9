#pragma once

#include <QIcon>
#include <QObject>
#include <QPalette>

namespace platform {

/// Whether the desktop's windows are dark, and what a desktop's palette leaves out. The main thread's.
class Appearance : public QObject {
    Q_OBJECT
public:
    static Appearance &shared();

    bool isDark() const;

Q_SIGNALS:
    /// The palette is another one: what is drawn in colours of one's own has to be drawn anew.
    void changed();

private:
    friend class OnPaper;
    explicit Appearance(QObject *application);
    static bool completePalette();
    bool eventFilter(QObject *object, QEvent *event) override;

    int _papers = 0;
};

/// For as long as it lives, the appearance is a light one, whatever the desktop looks like: for views that
/// are made to be printed or saved as pictures.
class OnPaper {
public:
    OnPaper() { ++Appearance::shared()._papers; }
    ~OnPaper() { --Appearance::shared()._papers; }
    OnPaper(const OnPaper &) = delete;
    OnPaper &operator=(const OnPaper &) = delete;

    static bool isMeant() { return Appearance::shared()._papers > 0; }
    /// Black on white.
    static QPalette palette();
};

/// An icon of our own, from an SVG file. What it draws in "currentColor" takes the palette's text colour at
/// the moment, greyed and highlighted as text is; other colours stay. Sharp at any size.
QIcon tintedIcon(const QString &file);

} // namespace platform
