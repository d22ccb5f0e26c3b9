#include "platform/desktop/ForeignWindows.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <algorithm>

// These headers come last, because they define names such as Bool and None.
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>

namespace platform {

static Display *display() {
    const auto *x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->display() : nullptr;
}

bool canHoldForeignWindows() { return display() != nullptr; }

void keepKeys(WId window) {
    if (!display())
        return;
    for (const KeySym key : {XK_space, XK_Escape})
        // In all states of Caps Lock and Num Lock.
        for (const unsigned locks : {0, LockMask, Mod2Mask, LockMask | Mod2Mask})
            XGrabKey(display(), XKeysymToKeycode(display(), key), locks, window, True, GrabModeAsync,
                     GrabModeAsync);
}

int latinKey(const QKeyEvent &event) {
    if (event.key() <= 0xFF || !event.nativeScanCode() || !display())
        return event.key();
    int count = 0;
    KeySym *symbols = XGetKeyboardMapping(display(), KeyCode(event.nativeScanCode()), 1, &count);
    KeySym *end = symbols + count;
    const KeySym *letter = std::find_if(symbols, end, [](KeySym key) { return key >= XK_a && key <= XK_z; });
    const int key = letter == end ? event.key() : int(Qt::Key_A + (*letter - XK_a));
    XFree(symbols);
    return key;
}

void giveFocus(WId window) {
    if (display())
        XSetInputFocus(display(), window, RevertToParent, CurrentTime);
}

void keepAbove(WId palette, WId window) {
    if (!display())
        return;
    XSetTransientForHint(display(), palette, window);
    XWindowChanges place = {};
    place.sibling = window;
    place.stack_mode = Above;
    XReconfigureWMWindow(display(), palette, DefaultScreen(display()), CWSibling | CWStackMode, &place);
}

void leaveOutOfTaskbar(WId window) {
    if (!display())
        return;
    const Atom state = XInternAtom(display(), "_NET_WM_STATE_SKIP_TASKBAR", False);
    XChangeProperty(display(), window, XInternAtom(display(), "_NET_WM_STATE", False), XA_ATOM, 32,
                    PropModeAppend, reinterpret_cast<const unsigned char *>(&state), 1);
}

void bringToFront(QWidget &window) {
    if (display()) {
        constexpr long ByUser = 2;
        XEvent event = {};
        event.xclient.type = ClientMessage;
        event.xclient.window = window.winId();
        event.xclient.message_type = XInternAtom(display(), "_NET_ACTIVE_WINDOW", False);
        event.xclient.format = 32;
        event.xclient.data.l[0] = ByUser;
        XSendEvent(display(), DefaultRootWindow(display()), False,
                   SubstructureNotifyMask | SubstructureRedirectMask, &event);
    }
    window.activateWindow();
}

} // namespace platform
