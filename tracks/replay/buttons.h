// The buttons that steer a replay. They have the same ids in every window that carries them.
#pragma once

#include <string_view>

// A button of the controls panel.
struct CommandButton {
    std::string_view caption;
    const char* picture;
    int id;        // of its control on the panel
    int help = 0;  // the string that explains it

    constexpr operator int() const { return id; }
};

constexpr CommandButton kRewindButton{"Rewind", "RewBmp", 274, 1097};
constexpr CommandButton kReverseButton{"Reverse", "RevBmp", 302, 1098};
constexpr CommandButton kStopButton{"Stop", "StopBmp", 303, 1099};
constexpr CommandButton kPlayButton{"Play", "PlayBmp", 304, 1100};
constexpr CommandButton kForwardButton{"Forward", "FwdBmp", 510, 1101};
constexpr CommandButton kFastForwardButton{"Fast Forward", "FFwdBmp", 511, 1102};
