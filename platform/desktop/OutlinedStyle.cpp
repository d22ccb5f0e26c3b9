#include "platform/desktop/OutlinedStyle.h"

#include "platform/desktop/Appearance.h"
#include "platform/desktop/Contrast.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QPainter>
#include <QStyleOption>

namespace platform {

void OutlinedStyle::installIfNeeded() {
    if (QApplication::style()->name() == "fusion")
        QApplication::setStyle(new OutlinedStyle);
}

void OutlinedStyle::polish(QPalette &palette) { Appearance::fitToDesktop(palette); }

/// Returns a palette for outlines, which the style draws a little darker than the window's colour.
static QPalette outlined(QPalette palette) {
    const QColor window = palette.color(QPalette::Window);
    if (window.lightness() < 128)
        palette.setColor(QPalette::Window, window.lighter(350));
    return palette;
}

/// Returns the palette's highlight colour, changed if it is hard to see on buttons.
static QColor focusColour(const QPalette &palette) {
    const QColor ground = palette.color(QPalette::Button);
    QColor colour = palette.color(QPalette::Highlight);
    for (int step = 0; step < 10 && contrast(colour.rgb(), ground.rgb()) < 3; step++)
        colour = ground.lightness() < 128 ? colour.lighter(115) : colour.darker(115);
    return colour;
}

static void drawFrame(QPainter *painter, const QRectF &place, const QColor &colour) {
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(colour, 2));
    painter->setBrush(Qt::NoBrush);
    painter->drawRoundedRect(place.marginsRemoved({1, 1, 1, 1}), 3, 3);
    painter->restore();
}

static void drawFocus(QPainter *painter, const QStyleOption &option, int inset = 0) {
    drawFrame(painter, option.rect.marginsRemoved(QMargins() + inset), focusColour(option.palette));
}

static bool isFocused(const QStyleOption &option) {
    constexpr QStyle::State ByKeyboard = QStyle::State_HasFocus | QStyle::State_KeyboardFocusChange;
    return (option.state & ByKeyboard) == ByKeyboard;
}

void OutlinedStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                                  const QWidget *widget) const {
    const auto *list = qobject_cast<const QAbstractItemView *>(widget);
    if (element == PE_FrameFocusRect && list && option->state & State_Selected) {
        // The row has the colour of the focus already, and rows count as reached by keys at any time.
        if (list->window()->testAttribute(Qt::WA_KeyboardFocusChange))
            drawFrame(painter, option->rect, option->palette.color(QPalette::HighlightedText));
        return;
    }
    if (element == PE_FrameFocusRect) {
        if (option->state & State_KeyboardFocusChange)
            drawFocus(painter, *option);
        return;
    }
    if ((element == PE_PanelButtonCommand || (element == PE_Frame && list)) && isFocused(*option)) {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        return drawFocus(painter, *option);
    }
    const auto *original = qstyleoption_cast<const QStyleOptionButton *>(option);
    if (!original || (element != PE_IndicatorCheckBox && element != PE_IndicatorRadioButton))
        return QProxyStyle::drawPrimitive(element, option, painter, widget);
    QStyleOptionButton box(*original);
    box.palette = outlined(option->palette);
    QProxyStyle::drawPrimitive(element, &box, painter, widget);
}

void OutlinedStyle::drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                                const QWidget *widget) const {
    QProxyStyle::drawControl(element, option, painter, widget);
    if (element == CE_TabBarTabLabel && isFocused(*option))
        drawFocus(painter, *option, 3);
}

void OutlinedStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex *option,
                                       QPainter *painter, const QWidget *widget) const {
    const auto *original = qstyleoption_cast<const QStyleOptionSlider *>(option);
    if (!original || control != CC_Slider)
        return QProxyStyle::drawComplexControl(control, option, painter, widget);
    QStyleOptionSlider slider(*original);
    slider.palette = outlined(option->palette);
    QProxyStyle::drawComplexControl(control, &slider, painter, widget);
    if (isFocused(*option)) {
        slider.palette = option->palette;
        slider.rect = subControlRect(control, option, SC_SliderHandle, widget);
        drawFocus(painter, slider);
    }
}

QIcon OutlinedStyle::standardIcon(StandardPixmap icon, const QStyleOption *option,
                                  const QWidget *widget) const {
    return icon == SP_ToolBarHorizontalExtensionButton ? tintedIcon(":/icons/more.svg")
                                                       : QProxyStyle::standardIcon(icon, option, widget);
}

int OutlinedStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                             QStyleHintReturn *more) const {
    return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0
                                                       : QProxyStyle::styleHint(hint, option, widget, more);
}

} // namespace platform
