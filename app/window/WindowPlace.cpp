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

static int areaOf(const QRect &place) { return place.isValid() ? place.width() * place.height() : 0; }

/// Returns the part of a place that no palette covers, because palettes stay above documents. If too little
/// is left, the palettes may cover the window.
static QRect besidePalettes(const QRect &whole, const QSize &smallest) {
    QRect place = whole;
    for (const QWidget *other : QApplication::topLevelWidgets()) {
        const QRect palette = other->frameGeometry();
        if (!other->isVisible() || !palette.intersects(place) ||
            !dynamic_cast<const QMPaletteDelegate *>(other))
            continue;
        QRect left = place, right = place, above = place;
        left.setRight(palette.left() - 1);
        right.setLeft(palette.right() + 1);
        above.setBottom(palette.top() - 1);
        const QRect free = std::ranges::max({left, right, above}, {}, areaOf);
        const QSize needed = smallest.expandedTo(whole.size() * 0.6);
        if (free.width() >= needed.width() && free.height() >= needed.height())
            place = free;
    }
    return place;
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
    place = besidePalettes(place, window.minimumSizeHint());
    // A window that grows while it appears would have its title bar above the screen.
    window.resize((place.size() - title).expandedTo(window.minimumSizeHint()));
    window.move(place.topLeft());
    if (UserDefaults::standard().boolean(MaximizedKey))
        window.setWindowState(Qt::WindowMaximized);
}
