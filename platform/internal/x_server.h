// The X server, where the toolkit's own way of asking it would stand still or says less than a window manager needs.
#pragma once

#include <xcb/xcb.h>

#include <QGuiApplication>
#include <cstdlib>
#include <memory>
#include <string_view>

namespace platform {

// Null under other window systems.
inline xcb_connection_t* XServer() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

inline xcb_window_t RootWindow() {
    return xcb_setup_roots_iterator(xcb_get_setup(XServer())).data->root;
}

template <class T>
auto Owned(T* reply) {
    return std::unique_ptr<T, decltype(&std::free)>(reply, std::free);
}

inline xcb_atom_t Atom(std::string_view name) {
    const auto question = xcb_intern_atom(XServer(), false, static_cast<uint16_t>(name.size()), name.data());
    const auto reply = Owned(xcb_intern_atom_reply(XServer(), question, nullptr));
    return reply ? reply->atom : 0;
}

}  // namespace platform
