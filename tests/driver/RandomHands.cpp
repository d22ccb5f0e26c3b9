#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "platform/desktop/Commands.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QScreen>
#include <QWidget>
#include <QWindow>
#include <array>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <pthread.h>
#include <random>
#include <thread>

using namespace std::chrono_literals;

/// What opens the windows that are no documents, and some that are.
static constexpr std::array Openers = {
    "oscilloscope:", "realTimeSpectrum:", "multibandRTA:", "showWaterfall:",     "showRTW:",     "sonogram:",
    "scheduler:",    "joinFiles:",        "showWindow:",   "newBatchProcessor:", "showActivity:"};

static constexpr std::array Keys = {
    "space",       "Tab",       "Return",   "Escape", "Delete", "BackSpace", "Left",   "Right",  "Up",
    "Down",        "Home",      "End",      "Prior",  "Next",   "F6",        "F7",     "F8",     "F10",
    "F11",         "plus",      "minus",    "1",      "3",      "b",         "e",      "k",      "n",
    "r",           "t",         "w",        "x",      "ctrl+a", "ctrl+z",    "ctrl+y", "ctrl+x", "ctrl+c",
    "ctrl+v",      "ctrl+m",    "ctrl+n",   "ctrl+w", "ctrl+l", "alt+e",     "alt+c",  "alt+o",  "shift+Left",
    "shift+Right", "shift+Tab", "ctrl+Tab", "alt+Tab"};

static QElapsedTimer started() {
    QElapsedTimer timer;
    timer.start();
    return timer;
}

namespace {

/// Ends the program, with the main thread's calls, when that doesn't come back to its events.
class Watch {
public:
    ~Watch() {
        _isOver = true;
        _thread.join();
    }
    void lookedAfter() { _silence = 0; }

private:
    void watch() {
        for (; !_isOver; std::this_thread::sleep_for(100ms))
            if (++_silence == 300) {
                qWarning("The editor hangs.");
                pthread_kill(_main, SIGABRT);
            }
    }

    const pthread_t _main = pthread_self();
    std::atomic<int> _silence = 0; ///< in tenths of a second
    std::atomic<bool> _isOver = false;
    std::thread _thread{[this] { watch(); }};
};

/// Mouse and keys of the desktop, for somebody who presses whatever comes. Now and then the hands rest: then
/// no window may take the focus.
class RandomHands : public QObject {
public:
    explicit RandomHands(unsigned seed) : _random(seed) {
        _tool.setProcessChannelMode(QProcess::ForwardedChannels);
        _tool.start("xdotool", {"-"});
        connect(qApp, &QGuiApplication::focusWindowChanged, this, [this] { ++_focusChanges; });
    }
    ~RandomHands() override {
        _tool.closeWriteChannel();
        _tool.waitForFinished();
    }

    void work(int milliseconds) {
        for (const QElapsedTimer timer = started(); timer.elapsed() < milliseconds; wait(30))
            act();
        tell("keyup shift keyup ctrl keyup alt mouseup 1 mouseup 3");
    }

    /// Answers how often the focus has moved by itself.
    int rest() {
        wait(1500); // for what the hands have begun
        _focusChanges = 0;
        wait(1000);
        return _focusChanges;
    }

private:
    int upTo(int most) { return int(_random() % unsigned(most + 1)); }
    void tell(const QString &order) { _tool.write(order.toUtf8() + "\n"); }

    void wait(int milliseconds) {
        for (const QElapsedTimer timer = started(); timer.elapsed() < milliseconds; _watch.lookedAfter())
            QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents, 10);
    }

    /// In a window that is seen.
    QPoint place() {
        QWidgetList windows = QApplication::topLevelWidgets();
        windows.removeIf([](const QWidget *window) { return !window->isVisible(); });
        const QRect whole = QGuiApplication::primaryScreen()->geometry();
        const QRect part =
            windows.isEmpty() ? whole : windows[upTo(int(windows.size()) - 1)]->frameGeometry();
        const qreal scale = qApp->devicePixelRatio();
        return (QPointF(part.x() + upTo(part.width()), part.y() + upTo(part.height())) * scale).toPoint();
    }

    void moveTo(const QPoint &place) { tell(QString("mousemove %1 %2").arg(place.x()).arg(place.y())); }

    void act() {
        const int kind = upTo(9);
        if (kind < 4)
            return tell(QString("key ") + Keys[size_t(upTo(int(Keys.size()) - 1))]);
        moveTo(place());
        if (kind < 7)
            return tell("click 1");
        if (kind == 7)
            return tell(QString("click --repeat 2 --delay 20 %1").arg(upTo(4) + 1)); // and the wheel
        if (kind == 8)
            return tell("click 3");
        tell("mousedown 1");
        moveTo(place());
        tell("mouseup 1");
    }

    std::mt19937 _random;
    QProcess _tool;
    Watch _watch;
    int _focusChanges = 0;
};

} // namespace

/// Also those that the hands have closed.
static void openWindows(const QStringList &files) {
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget())
        return;
    if (Documents::shared().all().size() < 3)
        Documents::shared().open(files);
    for (const char *opener : Openers)
        platform::perform({.command = opener});
}

/// It ends the program, since what the hands have begun, such as a recording, may go on for ever.
static QString randomHands(Driver &driver, Words &words) {
    const qint64 seconds = words.number("The seconds"), seed = words.number("The seed");
    QStringList files;
    for (const auto &document : Documents::shared().all())
        files += document->path();
    driver.dialogs().setPaused(true);
    RandomHands hands{unsigned(seed)};
    int moves = 0;
    for (const QElapsedTimer timer = started(); moves <= 2 && timer.elapsed() < seconds * 1000;) {
        openWindows(files);
        hands.work(10'000);
        moves = hands.rest(); // a dialog may still go when its work ends
    }
    if (moves > 2)
        std::printf("error The focus moves by itself, %d times in a second\n", moves);
    else
        std::puts("ok");
    std::fflush(stdout);
    std::_Exit(moves > 2);
}

static const Lines lines = {
    {"hands SECONDS SEED",
     "Opens all windows, moves mouse and keys at random, and ends. Needs a desktop of its own: "
     "see tests/random-hands.",
     randomHands}};
