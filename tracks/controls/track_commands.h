// What the buttons of the controls panel do: one table from control id to action.
#pragma once

#include <functional>

#include "tracks/controls/command_table.h"

struct TrackCommand {
    enum Needs { Nothing, Track };

    int id = 0;
    Needs needs = Nothing;
    std::function<void(int track)> run;  // gets the selected track; -1 only when it needs none
    std::function<bool()> available{};   // when given and false, the button stays disabled
};

// Adds the row, or replaces the one with the same id.
void RegisterTrackCommand(TrackCommand command);

// Does what pressing the button does, whether or not the layout shows it. An id without a row does nothing.
void RunTrackCommand(int id);

// False when pressing the button could do nothing: it has no row, or its plug-in is missing.
bool IsTrackCommandAvailable(int id);
