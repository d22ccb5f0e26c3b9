#include "platform/desktop/WindowFrames.h"

#include "platform/desktop/Commands.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QEvent>
#include <QScreen>
#include <QStyle>
#include <QWidget>
#include <QWindow>
#include <algorithm>
#include <vector>

namespace platform {

QMargins windowBorder() {
    for (const QWindow *window : QGuiApplication::topLevelWindows())
        if (window->isVisible() && window->type() == Qt::Window && window->frameMargins().top() > 0)
            return window->frameMargins();
    return {0, QApplication::style()->pixelMetric(QStyle::PM_TitleBarHeight), 0, 0};
}

QSize largestSize(const QWidget &window) {
    return window.screen()->availableGeometry().marginsRemoved(windowBorder()).size();
}

void moveFrame(QWidget &window, const QPoint &place) {
    const QMargins border = windowBorder();
    window.setGeometry({place + QPoint(border.left(), border.top()), window.size()});
}

static qint64 commonArea(const QRect &one, const QRect &other) {
    const QRect common = one.intersected(other);
    return qint64(common.width()) * common.height();
}

/// Returns the nearest position inside the room. If the frame is larger, its title bar stays visible.
static QPoint kept(const QRect &frame, const QRect &room) {
    return {std::max(room.left(), std::min(frame.left(), room.right() + 1 - frame.width())),
            std::max(room.top(), std::min(frame.top(), room.bottom() + 1 - frame.height()))};
}

namespace {

std::optional<QRect> storedFrame(const QString &key) {
    const QVariant value = UserDefaults::standard().value(key);
    const QVariantList numbers = value.typeId() == QMetaType::QVariantList ? value.toList() : QVariantList();
    if (numbers.size() != 4)
        return {};
    const QRect frame(numbers[0].toInt(), numbers[1].toInt(), numbers[2].toInt(), numbers[3].toInt());
    return frame.isEmpty() ? std::nullopt : std::optional(frame);
}

/// Returns the frame unchanged if it lies completely on screens, including its border. Otherwise, moves it
/// into the screen that shows most of it, or the first one.
QRect inSight(const QRect &inside) {
    const QMargins border = windowBorder();
    QRect frame = inside.marginsAdded(border);
    QRegion outside = frame;
    QRect best;
    qint64 mostShown = -1;
    for (const QScreen *screen : QGuiApplication::screens()) {
        const QRect available = screen->availableGeometry();
        if (const qint64 area = commonArea(available, frame); area > mostShown) {
            mostShown = area;
            best = available;
        }
        outside -= available;
    }
    if (outside.isEmpty())
        return inside;

    frame.setSize(frame.size().boundedTo(best.size()));
    frame.moveTopLeft(kept(frame, best));
    return frame.marginsRemoved(border);
}

/// Returns the frame, moved down and to the right until no other window begins at the same place, below which
/// it might disappear.
QRect besideOthers(QRect frame, const QWidget &window) {
    constexpr int Step = 28; // roughly the height of a title bar
    const QWidgetList windows = QApplication::topLevelWidgets();
    while (std::ranges::any_of(windows, [&](const QWidget *other) {
        return other != &window && other->isVisible() && other->geometry().topLeft() == frame.topLeft();
    }))
        frame.translate(Step, Step);
    return frame;
}

/// Places all new windows that have no position yet over the middle of the front one.
class Placer : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *object, QEvent *event) override {
        auto *window = event->type() == QEvent::Show ? qobject_cast<QWidget *>(object) : nullptr;
        if (!window || event->spontaneous() || window->windowType() != Qt::Window ||
            window->testAttribute(Qt::WA_Moved))
            return false;
        const QWidget *front = frontWindow();
        const QRect room = (front ? front : window)->screen()->availableGeometry();
        QRect frame = window->rect().marginsAdded(windowBorder());
        frame.moveCenter(front ? front->frameGeometry().center() : room.center());
        frame.moveTopLeft(kept(frame, room));
        window->setGeometry(besideOthers(frame.marginsRemoved(windowBorder()), *window));
        return false;
    }
};

/// Saves the frame of its parent when it closes.
class FrameKeeper : public QObject {
public:
    FrameKeeper(QWidget *window, const QString &key) : QObject(window), _key(key) {
        window->installEventFilter(this);
    }

    bool eventFilter(QObject *object, QEvent *event) override {
        auto &window = static_cast<QWidget &>(*object);
        if (event->type() == QEvent::Hide && !event->spontaneous())
            saveFrame(window, _key);
        if (event->type() == QEvent::Show && !event->spontaneous() && window.testAttribute(Qt::WA_Moved))
            bringInSight(window);
        return false;
    }

private:
    const QString _key;
};

} // namespace

void bringInSight(QWidget &window) {
    if (!window.isMaximized() && !window.isFullScreen())
        window.setGeometry({inSight(besideOthers(window.geometry(), window)).topLeft(), window.size()});
}

void placeNewWindows() { qApp->installEventFilter(new Placer(qApp)); }

static QRect normalFrame(const QWidget &window) {
    return window.isMaximized() || window.isFullScreen() ? window.normalGeometry() : window.geometry();
}

void saveFrame(const QWidget &window, const QString &key) {
    const QRect frame = normalFrame(window);
    UserDefaults::standard().setValue(key, QVariantList{frame.x(), frame.y(), frame.width(), frame.height()});
}

bool restoreFrame(QWidget &window, const QString &key, Qt::Orientations sizes) {
    std::optional<QRect> frame = storedFrame(key);
    if (!frame)
        return false;
    if (!sizes.testFlag(Qt::Horizontal))
        frame->setWidth(window.width());
    if (!sizes.testFlag(Qt::Vertical))
        frame->setHeight(window.height());
    window.setGeometry(inSight(*frame));
    return true;
}

void rememberFrame(QWidget *window, const QString &key) {
    restoreFrame(*window, key);
    new FrameKeeper(window, key);
}

/// Such programs measure heights upwards from the lower edge of the first screen.
QString frameText(const QWidget &window) {
    const QRect frame = normalFrame(window), screen = QGuiApplication::primaryScreen()->geometry();
    return QString("%1 %2 %3 %4 0 0 %5 %6 ")
        .arg(frame.x())
        .arg(screen.height() - frame.y() - frame.height())
        .arg(frame.width())
        .arg(frame.height())
        .arg(screen.width())
        .arg(screen.height());
}

void placeWindow(QWidget &window, const QString &frame) {
    constexpr int Smallest = 50, Largest = 100000;
    std::vector<int> numbers;
    for (const QString &number : frame.split(' ', Qt::SkipEmptyParts))
        numbers.push_back(std::clamp(number.section('.', 0, 0).toInt(), -Largest, Largest));
    if (numbers.size() < 4 || numbers[2] < Smallest || numbers[3] < Smallest)
        return;
    const int screenHeight = QGuiApplication::primaryScreen()->geometry().height();
    window.setGeometry(inSight({numbers[0], screenHeight - numbers[1] - numbers[3], numbers[2], numbers[3]}));
}

} // namespace platform
