#include "platform/desktop/Appearance.h"

#include "platform/base/Log.h"
#include "platform/desktop/Contrast.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QEvent>
#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPointer>
#include <QStyle>
#include <QSvgRenderer>
#include <dlfcn.h>
#include <optional>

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

std::optional<bool> prefersDark; ///< has no value until the desktop has a preference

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

static bool isDarkPalette(const QPalette &palette) {
    return palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness();
}

bool Appearance::isDark() const { return _papers == 0 && isDarkPalette(QApplication::palette()); }

void Appearance::followDesktop() {
    const QStringList setting = {"org.freedesktop.appearance", "color-scheme"};
    const QString path = "/org/freedesktop/portal/desktop", interface = "org.freedesktop.portal.Settings";
    QDBusConnection bus = QDBusConnection::sessionBus();
    // Qt connects the slot once, however often this is called.
    bus.connect({}, path, interface, "SettingChanged", setting, "ssv", this, SLOT(followDesktop()));
    QDBusMessage question =
        QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop", path, interface, "Read");
    question.setArguments({setting[0], setting[1]});
    qRegisterMetaType<QDBusVariant>(); // the answer finds its slot by the type's name
    bus.callWithCallback(question, this, SLOT(adoptScheme(QDBusVariant)));
}

/// Returns null where Qt doesn't use GTK.
static void *loadedGtk() { return dlopen("libgtk-3.so.0", RTLD_LAZY | RTLD_NOLOAD); }

/// Passes the preference on to GTK, which shows file dialogs in GNOME and doesn't ask for it.
static void adoptInGtk() {
    void *gtk = loadedGtk();
    if (!gtk)
        return;
    const auto settings = reinterpret_cast<void *(*)()>(dlsym(gtk, "gtk_settings_get_default"));
    const auto set = reinterpret_cast<void (*)(void *, const char *, ...)>(dlsym(gtk, "g_object_set"));
    if (void *shared = settings())
        set(shared, "gtk-application-prefer-dark-theme", int(*prefersDark), nullptr);
}

void Appearance::adoptScheme(const QDBusVariant &answer) {
    enum { None, Dark, Light };
    const uint scheme = answer.variant().value<QDBusVariant>().variant().toUInt();
    // GNOME has no preference while it is light. That ends a dark time, but doesn't replace a dark palette
    // that was chosen for Qt alone.
    if (scheme == None && !prefersDark)
        return;
    prefersDark = scheme == Dark;
    adoptInGtk();
    QApplication::setPalette(QApplication::palette()); // has the style call fitToDesktop
}

void Appearance::fitToDesktop(QPalette &palette) {
    const QPalette standard = QApplication::style()->standardPalette();
    // Desktops such as Xfce have a dark theme instead of a preference. Qt 6.4 keeps the palette that GTK's
    // theme had at the start, but its style knows the present one.
    const bool isDark = prefersDark ? *prefersDark : isDarkPalette(loadedGtk() ? standard : palette);
    if (isDark != isDarkPalette(palette))
        palette = isDark ? darkPalette() : standard;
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

QPalette darkPalette() {
    const QColor text(240, 240, 240), window(50, 50, 50), blue(48, 140, 198);
    QPalette palette(text, window, window.lighter(150), window.darker(150), window.darker(130), text,
                     window.darker(140));
    palette.setColor(QPalette::Highlight, blue);
    palette.setColor(QPalette::HighlightedText, text);
    palette.setColor(QPalette::Link, blue);
    palette.setColor(QPalette::Disabled, QPalette::Highlight, QColor(145, 145, 145));
    palette.setColor(QPalette::Disabled, QPalette::Base, window);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, QColor(130, 130, 130));
    return palette;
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
