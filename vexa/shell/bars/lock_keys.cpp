#include "vexa/shell/bars/lock_keys.h"

#include <QGuiApplication>
#include <QWidget>

#include <X11/XKBlib.h> // last: its macros take names that Qt uses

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

bool hasKeysHere() {
    Window focus = None;
    int unused;
    if (display()) XGetInputFocus(display(), &focus, &unused);
    return focus == None || focus == PointerRoot || QWidget::find(focus);
}

}
