#include "simulator/window/behind.h"

#include <QGuiApplication>
#include <QTimer>
#include <QWidget>

#include <array>
#include <cstring>
#include <memory>
#include <xcb/xcb.h>

namespace {

xcb_connection_t* desktop() { return qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection(); }
xcb_window_t root() { return xcb_setup_roots_iterator(xcb_get_setup(desktop())).data->root; }

xcb_atom_t atom(std::string_view name) {
    const auto cookie = xcb_intern_atom(desktop(), false, uint16_t(name.size()), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&free)> reply(
        xcb_intern_atom_reply(desktop(), cookie, nullptr), &free);
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

std::string read(std::string_view property, xcb_window_t owner) {
    const auto cookie = xcb_get_property(desktop(), false, owner, atom(property), XCB_ATOM_ANY, 0, 4096);
    const std::unique_ptr<xcb_get_property_reply_t, decltype(&free)> reply(
        xcb_get_property_reply(desktop(), cookie, nullptr), &free);
    if (!reply) return {};
    return {static_cast<const char*>(xcb_get_property_value(reply.get())),
            size_t(xcb_get_property_value_length(reply.get()))};
}

template <class Event> void send(const Event& event) {
    std::array<char, 32> bytes{}; // of every event, however short
    std::memcpy(bytes.data(), &event, sizeof event);
    xcb_send_event(desktop(), false, root(), XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   bytes.data());
    xcb_flush(desktop());
}

void ask(xcb_window_t window, std::string_view message, std::array<uint32_t, 3> details) {
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = atom(message);
    std::ranges::copy(details, event.data.data32);
    send(event);
}

void putBehind(xcb_window_t other, QWidget& own) {
    // Without a window manager nobody else does it. With one the two have frames, and this fails.
    const std::array<uint32_t, 2> place{other, XCB_STACK_MODE_BELOW};
    const auto cookie = xcb_configure_window_checked(
        desktop(), xcb_window_t(own.winId()), XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE, place.data());
    xcb_discard_reply(desktop(), cookie.sequence);
    xcb_configure_request_event_t event{};
    event.response_type = XCB_CONFIGURE_REQUEST;
    event.value_mask = XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE;
    event.window = xcb_window_t(own.winId());
    event.sibling = other;
    event.stack_mode = XCB_STACK_MODE_BELOW;
    // This is all that Xfce knows, and GNOME refuses it to a program in which nobody works.
    send(event);
    constexpr uint32_t asTheUser = 2;
    ask(event.window, "_NET_RESTACK_WINDOW", {asTheUser, other, XCB_STACK_MODE_BELOW});
}

}

int desktopConnection() { return QGuiApplication::platformName() == "xcb" ? xcb_get_file_descriptor(desktop()) : -1; }

void showBehind(uint32_t old, QWidget& window) {
    if (QGuiApplication::platformName() != "xcb") return window.show();
    // GNOME and KDE announce a new window that lies behind another, but none that is missing from the task bar.
    const auto id = xcb_window_t(window.winId());
    const xcb_atom_t isHidden = atom("_NET_WM_STATE_SKIP_TASKBAR");
    xcb_change_property(desktop(), XCB_PROP_MODE_APPEND, id, atom("_NET_WM_STATE"), XCB_ATOM_ATOM, 32, 1, &isHidden);
    // It stays on its workspace. Those on a second screen GNOME has on all, where the user hasn't put them.
    const std::string workspace = read("_NET_WM_DESKTOP", old), all = "\xFF\xFF\xFF\xFF";
    if (workspace.size() == all.size() && workspace != all)
        xcb_change_property(desktop(), XCB_PROP_MODE_REPLACE, id, atom("_NET_WM_DESKTOP"), XCB_ATOM_CARDINAL, 32, 1,
                            workspace.data());
    window.show();
    if (window.parentWidget()) putBehind(old, *window.parentWidget()); // a window brings the one that it belongs to
    putBehind(old, window);
    QTimer::singleShot(500, &window, [=] {
        constexpr uint32_t remove = 0;
        ask(id, "_NET_WM_STATE", {remove, isHidden, atom("_NET_WM_STATE_DEMANDS_ATTENTION")});
    });
    if (window.parentWidget()) return;
    QTimer::singleShot(100, &window, [=] { // this one has its picture by now
        xcb_kill_client(desktop(), old);
        xcb_flush(desktop());
    });
}
