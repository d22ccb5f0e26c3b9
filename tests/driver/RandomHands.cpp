#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "app/shell/QMPaletteDelegate.h"
#include "platform/desktop/Commands.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <algorithm>
#include <array>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <pthread.h>
#include <random>
#include <thread>

using namespace std::chrono_literals;

/// Commands that open windows which aren't documents, and some that are.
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

namespace {

/// Ends the program, and shows the calls of the main thread, if that thread stops handling events.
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

/// Operates mouse and keyboard of the desktop at random. Now and then it pauses: then no window may take the
/// focus. It is driven by a timer, so that it also reaches menus for which the editor waits.
class RandomHands : public QObject {
public:
    RandomHands(qint64 seconds, unsigned seed) : _seconds(seconds), _random(seed) {
        for (const auto &document : Documents::shared().all())
            _files += document->path();
        _tool.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        _tool.start("xdotool", {"-"});
        connect(qApp, &QGuiApplication::focusWindowChanged, this, [this](const QWindow *window) {
            _focused += window ? window->title() + ' ' + window->metaObject()->className() : "nothing";
        });
        connect(&_tool, &QProcess::readyReadStandardOutput, this, [this] {
            _tool.readAllStandardOutput();
            _phase = Resting;
            _clock.start();
        });
        connect(&_turns, &QTimer::timeout, this, &RandomHands::takeTurn);
        _turns.start(30ms);
        _clock.start();
        _whole.start();
    }

private:
    static constexpr qint64 Work = 10'000, Settle = 3'000, Rest = 4'000; ///< in milliseconds

    void takeTurn() {
        _watch.lookedAfter();
        if (_phase == Working && _clock.elapsed() < Work)
            return act();
        if (_phase == Working) {
            _phase = Finishing;
            tell("keyup shift keyup ctrl keyup alt mouseup 1 mouseup 3");
            tell("getdisplaygeometry"); // answered after all earlier commands are done
        }
        if (_phase == Finishing || _clock.elapsed() < Settle) // earlier actions may still open windows
            return _focused.clear();
        if (_clock.elapsed() > Rest)
            endRound();
    }

    void endRound() {
        if (_focused.size() > 2)
            end("error The focus moves by itself: " + _focused.join(", "));
        if (_whole.elapsed() > _seconds * 1000)
            end("ok");
        _phase = Working;
        _clock.start();
        QMetaObject::invokeMethod(this, &RandomHands::openWindows, Qt::QueuedConnection);
    }

    /// Ends the whole program, because actions such as a recording might continue for ever.
    [[noreturn]] static void end(const QString &answer) {
        std::puts(qPrintable(answer));
        std::fflush(stdout);
        std::_Exit(answer != "ok");
    }

    /// Opens windows that have been closed.
    void openWindows() {
        if (QApplication::activeModalWidget() || QApplication::activePopupWidget())
            return;
        if (Documents::shared().all().size() < 3)
            Documents::shared().open(_files);
        for (const char *opener : Openers) {
            platform::perform({.command = opener});
            _watch.lookedAfter(); // opening all of them takes long on a busy machine
        }
        for (QWidget *window : QApplication::topLevelWidgets())
            if (auto *palette = dynamic_cast<QMPaletteDelegate *>(window); palette && !palette->isVisible())
                platform::perform({.command = "togglePalette:", .target = palette});
    }

    int upTo(int most) { return int(_random() % unsigned(most + 1)); }
    void tell(const QString &order) { _tool.write(order.toUtf8() + "\n"); }
    void moveTo(const QPoint &place) { tell(QString("mousemove %1 %2").arg(place.x()).arg(place.y())); }

    /// Returns a random window, or null if none is visible.
    QWidget *anyWindow() {
        QWidgetList windows = QApplication::topLevelWidgets();
        windows.removeIf([](const QWidget *window) { return !window->isVisible(); });
        return windows.isEmpty() ? nullptr : windows[upTo(int(windows.size()) - 1)];
    }

    /// Returns a random place in a visible window.
    QPoint place() {
        const QWidget *window = anyWindow();
        const QRect part = window ? window->frameGeometry() : QGuiApplication::primaryScreen()->geometry();
        const int x = std::max(0, part.x() + upTo(part.width())),
                  y = std::max(0, part.y() + upTo(part.height()));
        return (QPointF(x, y) * qApp->devicePixelRatio()).toPoint();
    }

    void act() {
        const int kind = upTo(10);
        if (kind < 4)
            return tell(QString("key ") + Keys[size_t(upTo(int(Keys.size()) - 1))]);
        if (QWidget *window = kind == 10 ? anyWindow() : nullptr)
            return window->activateWindow(); // as a task bar does, which also reaches hidden windows
        moveTo(place());
        if (kind < 7)
            return tell("click 1");
        if (kind == 7)
            return tell(QString("click --repeat 2 --delay 20 %1").arg(upTo(4) + 1)); // includes the wheel
        if (kind == 8)
            return tell("click 3");
        tell("mousedown 1");
        moveTo(place());
        tell("mouseup 1");
    }

    const qint64 _seconds;
    std::mt19937 _random;
    QStringList _files;
    QProcess _tool;
    Watch _watch;
    QTimer _turns;
    QElapsedTimer _whole, _clock; ///< _clock measures the phase
    enum { Working, Finishing, Resting } _phase = Resting;
    QStringList _focused; ///< the windows that had the focus, in their order
};

} // namespace

static QString randomHands(Driver &driver, Words &words) {
    const qint64 seconds = words.number("The seconds"), seed = words.number("The seed");
    driver.dialogs().setPaused(true);
    const RandomHands hands(seconds, unsigned(seed));
    QEventLoop().exec();
    return {};
}

static const Lines lines = {
    {"hands SECONDS SEED",
     "Opens all windows, moves the mouse and presses keys at random, and ends. It needs a desktop of its\n"
     "own: see tests/random-hands.",
     randomHands}};
