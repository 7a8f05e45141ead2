#include "vexa/shell/bars/lock_keys.h"

#include <QGuiApplication>

#include <X11/XKBlib.h> // last: its macros take names that Qt uses

namespace vexa {

LockKeys lockKeys() {
    if (QGuiApplication::platformName() != "xcb") return {};
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    XkbStateRec state;
    if (!x11 || XkbGetState(x11->display(), XkbUseCoreKbd, &state) != Success) return {};
    return {bool(state.locked_mods & LockMask), bool(state.locked_mods & Mod2Mask)};
}

}
