// What the toolkit cannot ask of an X11 window manager.
#include <array>
#include <cstring>

#include "platform/internal/x_server.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

std::vector<u32> Read(xcb_window_t window, std::string_view property) {
    constexpr u32 kMost = 4096;
    const auto question = xcb_get_property(XServer(), false, window, Atom(property), XCB_ATOM_ANY, 0, kMost);
    const auto reply = Owned(xcb_get_property_reply(XServer(), question, nullptr));
    if (!reply || reply->format != 32) return {};
    const auto* values = static_cast<const u32*>(xcb_get_property_value(reply.get()));
    return {values, values + reply->value_len};
}

template <class T>
void Ask(const T& event) {
    constexpr u32 kWindowManager = XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    std::array<char, 32> packet{};  // as long as every event is on its way
    std::memcpy(packet.data(), &event, sizeof event);
    xcb_send_event(XServer(), false, RootWindow(), kWindowManager, packet.data());
    xcb_flush(XServer());
}

}  // namespace

// A bare wish to be on top is taken for one to have the keyboard, too. That to be above a certain window is not.
void platform::Raise(QWidget& widget) {
    const auto window = static_cast<xcb_window_t>(widget.internalWinId());
    const bool isManaged = XServer() && window && widget.isWindow() && widget.windowType() != Qt::ToolTip;
    std::vector<u32> others = isManaged ? Read(RootWindow(), "_NET_CLIENT_LIST_STACKING") : std::vector<u32>();
    std::erase(others, window);
    if (others.empty()) return widget.raise();
    Ask(xcb_configure_request_event_t{.response_type = XCB_CONFIGURE_REQUEST,
                                      .stack_mode = XCB_STACK_MODE_ABOVE,
                                      .parent = RootWindow(),
                                      .window = window,
                                      .sibling = others.back(),
                                      .value_mask = XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE});
}

void platform::MoveToCurrentWorkspace(const QWidget& widget) {
    const auto window = static_cast<xcb_window_t>(widget.internalWinId());
    if (!XServer() || !window) return;
    const std::vector<u32> current = Read(RootWindow(), "_NET_CURRENT_DESKTOP");
    const std::vector<u32> own = Read(window, "_NET_WM_DESKTOP"), all{0xFFFFFFFF};
    if (current.empty() || own == current || own == all) return;
    constexpr u32 kFromProgram = 1;
    Ask(xcb_client_message_event_t{.response_type = XCB_CLIENT_MESSAGE,
                                   .format = 32,
                                   .window = window,
                                   .type = Atom("_NET_WM_DESKTOP"),
                                   .data = {.data32 = {current[0], kFromProgram}}});
}

void platform::KeepOutOfTaskbar(const QWidget& widget) {
    const auto window = static_cast<xcb_window_t>(widget.internalWinId());
    if (!XServer() || !window) return;
    constexpr u32 kAdd = 1, kFromProgram = 1;
    Ask(xcb_client_message_event_t{.response_type = XCB_CLIENT_MESSAGE,
                                   .format = 32,
                                   .window = window,
                                   .type = Atom("_NET_WM_STATE"),
                                   .data = {.data32 = {kAdd, Atom("_NET_WM_STATE_SKIP_TASKBAR"), 0, kFromProgram}}});
}
