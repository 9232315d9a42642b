// For the tests of what the operator puts on the map.
#pragma once

#include "mapobjects/map_places.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"

using Texts = std::vector<std::string>;

// Before the program starts.
inline void InstallSamplePictures() {
    InstallPictureLibraries(SourcePath("samples/symbols"));
}

// Gives the command for a window that stays open.
inline HWND OpenByCommand(int command, const char* templateName) {
    GiveCommand(command);
    return FindDialog(templateName);
}

inline void GiveCommandAt(POINT pixel, int command) {
    Click(gMainWindow, pixel);
    GiveCommand(command);
}

// Answers the next modal list with that row.
inline void PickNextRow(const std::string& templateName, int row) {
    WhenDialogOpens(templateName, [row](HWND dialog) { DoubleClickRow(dialog, 155, row); });
}

inline std::string LastMessageBox() {
    return MessageBoxTexts().empty() ? "" : MessageBoxTexts().back();
}
