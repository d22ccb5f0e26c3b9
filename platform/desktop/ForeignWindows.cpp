#include "platform/desktop/ForeignWindows.h"

#include <QGuiApplication>
#include <qpa/qplatformnativeinterface.h>
#include <wayland-client-core.h>

// These headers come last, because they define names such as Bool and None.
#include <X11/Xlib.h>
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

void announceFocus(WId window) {
    if (!display())
        return;
    Window focused = 0;
    int revertTo = 0;
    XGetInputFocus(display(), &focused, &revertTo);
    if (focused != window)
        return;
    XEvent event = {};
    event.xfocus.type = FocusIn;
    event.xfocus.window = window;
    event.xfocus.detail = NotifyNonlinear;
    XSendEvent(display(), window, False, NoEventMask, &event);
    XFlush(display());
}

/// Returns what stands for a window on Wayland, or null elsewhere.
static wl_proxy *toplevel(QWindow *window) {
    return static_cast<wl_proxy *>(
        QGuiApplication::platformNativeInterface()->nativeResourceForWindow("xdg_toplevel", window));
}

void floatAbove(QWindow &window, QWindow *owner) {
    constexpr uint32_t SetParent = 1; // a request of the protocol "xdg-shell"
    if (wl_proxy *proxy = toplevel(&window))
        wl_proxy_marshal(proxy, SetParent, owner ? toplevel(owner) : nullptr);
}

void giveFocus(WId window) {
    if (display())
        XSetInputFocus(display(), window, RevertToParent, CurrentTime);
}

} // namespace platform
