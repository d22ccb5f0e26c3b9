#include "app/window/WindowPlace.h"

#include "app/shell/Documents.h"
#include "app/shell/OpenBehind.h"
#include "platform/desktop/Commands.h"
#include "platform/system/UserDefaults.h"

#include <QGuiApplication>
#include <QPointer>
#include <QRegularExpression>
#include <QScreen>
#include <QStyle>
#include <QWidget>
#include <algorithm>

using platform::UserDefaults;

static constexpr auto Key = "QMSoundDocumentFrame"; ///< "{width, height}"
static constexpr auto MaximizedKey = "QMSoundDocumentMaximized";
static constexpr int SmallestWidth = 100;
static constexpr int Cascade = 28; ///< roughly the height of a title bar

void rememberDocumentSize(const QSize &size) {
    UserDefaults::standard().setValue(Key, QString("{%1, %2}").arg(size.width()).arg(size.height()));
}

void rememberDocumentMaximized(bool isMaximized) {
    UserDefaults::standard().setValue(MaximizedKey, isMaximized);
}

static QSize rememberedSize() {
    static const QRegularExpression form(R"(^\{\s*([\d.]+),\s*([\d.]+)\s*\}$)");
    const QRegularExpressionMatch size = form.match(UserDefaults::standard().string(Key));
    return {int(size.captured(1).toDouble()), int(size.captured(2).toDouble())};
}

/// Returns a corner below and to the right of that of the window in front, or the corner of the screen.
static QPoint corner(const QWidget *front, const QRect &room) {
    return front ? front->frameGeometry().topLeft() + QPoint(Cascade, Cascade)
                 : room.topLeft() + QPoint(int(UserDefaults::standard().integer("QMWindowOffset")), 0);
}

void placeDocumentWindow(QWidget &window, int overviewHeight) {
    static QPointer<const QWidget> newest; // when several windows open together, none of them is in front yet
    const QWidget *front = newest && newest->isVisible() ? newest : platform::frontWindow();
    // The first window replaces the start window.
    const bool isFirst = front != newest && !Documents::shared().current();
    newest = &window;
    const QScreen *screen = front ? front->screen() : QGuiApplication::primaryScreen();
    const QRect room = screen->availableGeometry();
    QSize size = rememberedSize();
    if (size.width() <= SmallestWidth)
        size = {room.width() - 80, room.height() * 2 / 3};
    const QSize title(0, window.style()->pixelMetric(QStyle::PM_TitleBarHeight));
    const bool isCascaded = front && !isFirst && !front->isMaximized();
    QRect place(corner(isCascaded ? front : nullptr, room),
                (size + title + QSize(0, overviewHeight)).boundedTo(room.size()));
    // A window that would end below the screen is moved to its top.
    place.moveLeft(std::clamp(place.left(), room.left(), room.right() + 1 - place.width()));
    if (place.bottom() > room.bottom())
        place.moveTop(room.top());
    // A window that grows while it appears would have its title bar above the screen.
    window.resize((place.size() - title).expandedTo(window.minimumSizeHint()));
    window.move(place.topLeft());
    // The state creates the native window, which has to know this from the beginning.
    window.setAttribute(Qt::WA_ShowWithoutActivating, OpenBehind::isWanted());
    if (UserDefaults::standard().boolean(MaximizedKey))
        window.setWindowState(Qt::WindowMaximized);
}
