#pragma once

#include <QProxyStyle>

namespace platform {

/// Qt's own style, for desktops that have none, with a few changes. Qt outlines boxes and sliders darker than
/// their window, which makes them invisible in a dark one: here they get lighter outlines there. The widget
/// with the focus has a clear frame, also if it is an empty list or the default button. Buttons of dialogs
/// have no icons, which would look like nothing else in the editor, and the button that opens the rest of a
/// menu bar is visible in dark windows.
class OutlinedStyle : public QProxyStyle {
public:
    OutlinedStyle() : QProxyStyle("fusion") {}

    /// Installs this style if the desktop has none of its own.
    static void installIfNeeded();

    using QProxyStyle::polish;
    void polish(QPalette &palette) override;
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
