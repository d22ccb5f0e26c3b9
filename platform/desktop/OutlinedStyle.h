#pragma once

#include <QProxyStyle>

namespace platform {

/// Qt's own style, which desktops without one get. It outlines boxes and sliders darker than their window, so
/// that nobody sees them in a dark one: there they are outlined lighter. What has the focus has a clear
/// frame, empty lists and the default button, too. The buttons of dialogs go without its pictures, which look
/// like nothing else in the editor, and what opens the rest of a menu bar is seen in dark windows.
class OutlinedStyle : public QProxyStyle {
public:
    OutlinedStyle() : QProxyStyle("fusion") {}

    /// Where the desktop has no style of its own.
    static void installIfNeeded();

    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                       const QWidget *widget) const override;
    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                     const QWidget *widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter,
                            const QWidget *widget) const override;
    QIcon standardIcon(StandardPixmap icon, const QStyleOption *option, const QWidget *widget) const override;
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *more) const override;
};

} // namespace platform
