#include "vexa/shell/bars/lock_keys.h"

#include <QApplication>
#include <QWidget>

#include <X11/XKBlib.h> // last: its macros take names that Qt uses
#include <X11/Xutil.h>

namespace vexa {

static Display* display() {
    if (QGuiApplication::platformName() != "xcb") return nullptr;
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->display() : nullptr;
}

LockKeys lockKeys() {
    XkbStateRec state;
    if (!display() || XkbGetState(display(), XkbUseCoreKbd, &state) != Success) return {};
    return {bool(state.locked_mods & LockMask), bool(state.locked_mods & Mod2Mask)};
}

static Window focusOfAll() {
    Window focus = None;
    int unused;
    if (display()) XGetInputFocus(display(), &focus, &unused);
    return focus;
}

bool hasKeysHere() {
    const Window focus = focusOfAll();
    return focus == None || focus == PointerRoot || QWidget::find(focus);
}

bool hasDeviceKeys() {
    XClassHint owner;
    if (hasKeysHere() || !XGetClassHint(display(), focusOfAll(), &owner)) return false;
    const bool isDevice = owner.res_name == std::string_view("simulator");
    XFree(owner.res_name);
    XFree(owner.res_class);
    return isDevice;
}

void findKeys() {
    const Window focus = focusOfAll();
    const QWidget* holder = QWidget::find(focus);
    if (!holder || holder == QApplication::activeWindow() || QApplication::activePopupWidget()) return;
    // As if they came now: activateWindow() does nothing while Qt takes a closed menu for the active window.
    XEvent event{.xfocus = {FocusIn, 0, False, display(), focus, NotifyNormal, NotifyNonlinear}};
    XSendEvent(display(), focus, False, NoEventMask, &event);
    XFlush(display());
}

}
