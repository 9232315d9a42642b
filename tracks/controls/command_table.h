// Every button that a layout can hold. The layout files store row numbers, so rows are never moved or removed.
#pragma once

#include <array>
#include <string_view>

struct CommandButton {
    std::string_view caption;
    const char* picture;
    int id;  // of its control on the panel
};

// Not a button: a gap in the row.
constexpr int kSpaceButton = 1138;

extern const std::array<CommandButton, 137> TrackCommandTable;
extern const std::array<CommandButton, 28> ReplayCommandTable;
