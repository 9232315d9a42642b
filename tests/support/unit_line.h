// A unit on a wire, with the program that serves it.
#pragma once

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/file.h"
#include "platform/sound.h"
#include "shell/ui/tool_bar.h"
#include "shell/windows/traffic_log.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"

using Texts = std::vector<std::string>;

inline std::string Bytes(uint8_t type, size_t length = 10) {
    return char(type) + std::string(length - 1, '\0');
}

inline UnitFix FixAt(int x, int y, int secondsAgo = 0) {
    const PositionFix fix = FixAtPixel(x, y, CurrentUnixTime() - secondsAgo);
    return {fix.time, fix.latitude, fix.longitude, 50, 45};
}

inline UnitMessage SingleFixMessage(uint8_t type, size_t length, const UnitFix& fix) {
    UnitMessage message = BlankUnitMessage(type, length);
    PutField<uint32_t>(message, 10, fix.time);
    PutField<int32_t>(message, 18, fix.latitude);
    PutField<int32_t>(message, 22, fix.longitude);
    return message;
}

struct UnitLine : testing::Test {
    TrackActivity& Activity() { return gTrackActivity[track]; }
    bool IsAt(const UnitFix& fix) {
        return Activity().CurrentFix() == PositionFix{fix.time, fix.latitude, fix.longitude};
    }
    void Deliver(UnitMessageView message) {
        unit.Send(message);
        unit.Run(50);
    }
    // The types of the commands that arrive in the next five seconds.
    std::string NextRound() {
        unit.commands.clear();
        unit.Run(5000);
        std::string types;
        for (const std::string& command : unit.commands) types += command[0];
        return types;
    }
    void Queue(const std::string& text, bool sticky = false) { QueueUnitMessage(text, text, track, sticky); }
    void Press(int button) {
        SelectTrackInList(track);
        RunTrackCommand(button);
    }
    std::string Log() { return GetWindowText(TrackLogWindow(track)); }

    StandInUnit unit;
    RunningProgram program;
    const int track = StartOwnVehicle(unit);
};
