#include "platform/desktop/WindowFrames.h"

#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QEvent>
#include <QScreen>
#include <QStyle>
#include <QWidget>
#include <algorithm>
#include <vector>

namespace platform {

namespace {

/// Saves the frame of its parent.
class FrameKeeper : public QObject {
public:
    FrameKeeper(QWidget *window, const QString &key) : QObject(window), _key(key) {
        window->installEventFilter(this);
    }

    bool eventFilter(QObject *window, QEvent *event) override {
        if (event->type() == QEvent::Hide && !event->spontaneous())
            saveFrame(*static_cast<QWidget *>(window), _key);
        return false;
    }

private:
    const QString _key;
};

std::optional<QRect> storedFrame(const QString &key) {
    const QVariant value = UserDefaults::standard().value(key);
    const QVariantList numbers = value.typeId() == QMetaType::QVariantList ? value.toList() : QVariantList();
    if (numbers.size() != 4)
        return {};
    const QRect frame(numbers[0].toInt(), numbers[1].toInt(), numbers[2].toInt(), numbers[3].toInt());
    return frame.isEmpty() ? std::nullopt : std::optional(frame);
}

/// The same where all of it lies on screens; else inside the one that shows most of it, or inside the first.
QRect inSight(QRect frame) {
    QRegion outside = frame;
    QRect best;
    qint64 mostShown = -1;
    for (const QScreen *screen : QGuiApplication::screens()) {
        const QRect available = screen->availableGeometry();
        const QSize shown = available.intersected(frame).size();
        if (const qint64 area = qint64(shown.width()) * shown.height(); area > mostShown) {
            mostShown = area;
            best = available;
        }
        outside -= available;
    }
    if (outside.isEmpty())
        return frame;

    best.setTop(best.top() + QApplication::style()->pixelMetric(QStyle::PM_TitleBarHeight));
    frame.setSize(frame.size().boundedTo(best.size()));
    frame.moveLeft(qBound(best.left(), frame.left(), best.right() + 1 - frame.width()));
    frame.moveTop(qBound(best.top(), frame.top(), best.bottom() + 1 - frame.height()));
    return frame;
}

} // namespace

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

/// There, heights are measured upwards from the lower edge of the first screen.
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
