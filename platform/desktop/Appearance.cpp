#include "platform/desktop/Appearance.h"

#include "platform/base/Log.h"
#include "platform/desktop/Contrast.h"

#include <QApplication>
#include <QEvent>
#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPointer>
#include <QSvgRenderer>

namespace platform {

namespace {

/// Renders the icon again each time, so that it follows the palette.
class TintedIcon : public QIconEngine {
public:
    explicit TintedIcon(const QByteArray &svg) : _svg(svg) {}

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State) override {
        const QPalette palette = QApplication::palette();
        const QColor colour =
            palette.color(mode == QIcon::Selected ? QPalette::HighlightedText : QPalette::ButtonText);
        QPixmap pixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        QSvgRenderer(QByteArray(_svg).replace("currentColor", colour.name().toLatin1())).render(&painter);
        if (mode == QIcon::Disabled) {
            painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
            painter.fillRect(pixmap.rect(), palette.color(QPalette::Disabled, QPalette::ButtonText));
        }
        return pixmap;
    }

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override {
        const qreal scale = painter->device()->devicePixelRatioF();
        painter->drawPixmap(rect, pixmap((QSizeF(rect.size()) * scale).toSize(), mode, state));
    }

    QIconEngine *clone() const override { return new TintedIcon(_svg); }

private:
    const QByteArray _svg;
};

} // namespace

Appearance &Appearance::shared() {
    static QPointer<Appearance> appearance;
    if (!appearance)
        appearance = new Appearance(qApp);
    return *appearance;
}

Appearance::Appearance(QObject *application) : QObject(application) {
    application->installEventFilter(this);
    completePalette();
}

/// Returns the colour for hints: the text colour, as faint as it can be while it is legible in windows and
/// fields.
static QColor hintColour(const QPalette &palette) {
    constexpr double Legible = 4.5;
    constexpr int Faintest = 128, Full = 255, Step = 8;
    QColor faint = palette.color(QPalette::Active, QPalette::Text);
    const auto isLegible = [&](QPalette::ColorRole role) {
        const QRgb ground = palette.color(QPalette::Active, role).rgb();
        return contrast(over(ground, faint), ground) >= Legible;
    };
    for (int alpha = Faintest; alpha < Full; alpha += Step) {
        faint.setAlpha(alpha);
        if (isLegible(QPalette::Window) && isLegible(QPalette::Base))
            break;
    }
    return faint;
}

/// KDE's palette has no colour for the hints in empty fields, which stay black on dark. Adds it, and returns
/// whether the palette has changed.
bool Appearance::completePalette() {
    const QColor faint = hintColour(QApplication::palette());
    if (QApplication::palette().color(QPalette::Active, QPalette::PlaceholderText) == faint)
        return false;
    // A copy, in which the desktop can still change the other colours.
    QPalette palette = QApplication::palette();
    palette.setColor(QPalette::PlaceholderText, faint);
    QApplication::setPalette(palette);
    return true;
}

bool Appearance::isDark() const {
    if (_papers > 0)
        return false;
    const QPalette palette = QApplication::palette();
    return palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness();
}

bool Appearance::eventFilter(QObject *object, QEvent *event) {
    if (event->type() == QEvent::ApplicationPaletteChange && object == parent() && !completePalette())
        Q_EMIT changed();
    return false;
}

QPalette OnPaper::palette() {
    return {Qt::black, Qt::white, Qt::white, Qt::gray, Qt::lightGray,
            Qt::black, Qt::white, Qt::white, Qt::white};
}

QIcon tintedIcon(const QString &file) {
    QFile svg(file);
    if (svg.open(QIODevice::ReadOnly))
        return QIcon(new TintedIcon(svg.readAll()));
    qCCritical(logger) << "There is no icon" << file;
    return {};
}

} // namespace platform

#include "moc_Appearance.cpp"
