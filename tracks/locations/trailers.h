// The organisation's trailers, as the server announces them, and the window that lists them, free and hitched.
#pragma once

#include <string_view>

#include "platform/types.h"

inline HWND gTrailerInfoWindow{};

// After a change of a trailer: a free one stands on the map, a hooked one does not, and the trailer window follows.
void ShowTrailer();

// "id,name,latitude,longitude,hooked,place": adds the trailer, or replaces the one with that id.
void HandleTrailerNotification(std::string_view fields);

void RegisterTrailerWindow();
