#include "simulator/window/behind.h"

#include <QGuiApplication>
#include <QTimer>
#include <QWidget>

#include <array>
#include <memory>
#include <xcb/xcb.h>

void showBehind(QWidget& window) {
    if (QGuiApplication::platformName() != "xcb") return window.show();
    xcb_connection_t* desktop = qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    const auto id = xcb_window_t(window.winId());
    const auto atom = [desktop](std::string_view name) {
        const auto cookie = xcb_intern_atom(desktop, false, uint16_t(name.size()), name.data());
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&free)> reply(
            xcb_intern_atom_reply(desktop, cookie, nullptr), &free);
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    };
    const auto ask = [=](std::string_view message, std::array<uint32_t, 3> details) {
        xcb_client_message_event_t event{};
        event.response_type = XCB_CLIENT_MESSAGE;
        event.format = 32;
        event.window = id;
        event.type = atom(message);
        std::ranges::copy(details, event.data.data32);
        xcb_send_event(desktop, false, xcb_setup_roots_iterator(xcb_get_setup(desktop)).data->root,
                       XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                       reinterpret_cast<const char*>(&event));
        xcb_flush(desktop);
    };

    // GNOME and KDE announce a new window that lies behind another, but none that is missing from the task bar.
    const xcb_atom_t isHidden = atom("_NET_WM_STATE_SKIP_TASKBAR");
    xcb_change_property(desktop, XCB_PROP_MODE_APPEND, id, atom("_NET_WM_STATE"), XCB_ATOM_ATOM, 32, 1, &isHidden);
    window.show();
    // This is all that Xfce knows, and GNOME refuses it to a program in which nobody works.
    if (window.parentWidget()) window.parentWidget()->lower(); // a window brings the one that it belongs to
    window.lower();
    constexpr uint32_t asTheUser = 2;
    ask("_NET_RESTACK_WINDOW", {asTheUser, XCB_NONE, XCB_STACK_MODE_BELOW});
    QTimer::singleShot(500, &window, [=] {
        constexpr uint32_t remove = 0;
        ask("_NET_WM_STATE", {remove, isHidden, atom("_NET_WM_STATE_DEMANDS_ATTENTION")});
    });
}
