#pragma once

#include <QIcon>
#include <QObject>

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
    explicit Appearance(QObject *application);
    static bool completePalette();
    bool eventFilter(QObject *object, QEvent *event) override;
};

/// An icon of our own, from an SVG file. What it draws in "currentColor" takes the palette's text colour at
/// the moment, greyed and highlighted as text is; other colours stay. Sharp at any size.
QIcon tintedIcon(const QString &file);

} // namespace platform
