#include "app/window/WindowPlace.h"

#include "app/shell/Documents.h"
#include "app/shell/QMPaletteDelegate.h"
#include "platform/desktop/Commands.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QPointer>
#include <QRegularExpression>
#include <QScreen>
#include <QStyle>
#include <QWidget>
#include <algorithm>

using platform::UserDefaults;

static constexpr auto Key = "QMSoundDocumentFrame"; ///< "{width, height}"
static constexpr int SmallestWidth = 100;
static constexpr int Cascade = 28; ///< about the height of a title bar

void rememberDocumentSize(const QSize &size) {
    UserDefaults::standard().setValue(Key, QString("{%1, %2}").arg(size.width()).arg(size.height()));
}

static QSize rememberedSize() {
    static const QRegularExpression form(R"(^\{\s*([\d.]+),\s*([\d.]+)\s*\}$)");
    const QRegularExpressionMatch size = form.match(UserDefaults::standard().string(Key));
    return {int(size.captured(1).toDouble()), int(size.captured(2).toDouble())};
}

/// Palettes stay above documents, and hide the buttons of their title bars.
static bool isUnderPalette(const QRect &place) {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [&place](const QWidget *other) {
        return dynamic_cast<const QMPaletteDelegate *>(other) && other->isVisible() &&
               other->frameGeometry().intersects(place);
    });
}

void placeDocumentWindow(QWidget &window, int overviewHeight) {
    static QPointer<const QWidget> newest; // of several that open together none is in front yet
    const QWidget *front = newest && newest->isVisible() ? newest : platform::frontWindow();
    const bool isFirst = front != newest && !Documents::shared().current(); // after the window to begin with
    newest = &window;
    const QScreen *screen = front ? front->screen() : QGuiApplication::primaryScreen();
    const QRect room = screen->availableGeometry();
    QSize size = rememberedSize();
    if (size.width() <= SmallestWidth)
        size = {room.width() - 80, room.height() * 2 / 3};
    const int title = window.style()->pixelMetric(QStyle::PM_TitleBarHeight);
    size = QSize(size.width(), size.height() + overviewHeight).boundedTo(room.size() - QSize(0, title));

    QPoint place = room.topLeft() + QPoint(int(UserDefaults::standard().integer("QMWindowOffset")), 0);
    if (front && !isFirst) {
        place = front->frameGeometry().topLeft() + QPoint(Cascade, Cascade);
        if (isUnderPalette({place, size}))
            place.rx() -= Cascade;
    }
    window.resize(size);
    // One that would end below the screen begins at the top again.
    window.move(std::clamp(place.x(), room.left(), std::max(room.left(), room.right() + 1 - size.width())),
                place.y() + title + size.height() > room.bottom() + 1 ? room.top() : place.y());
}
