// The messages that subsystems send the main window. Its procedure stands in app/.
#include "shell/main_window/main_window.h"

#include <map>
#include <utility>

#include "platform/file.h"
#include "platform/window.h"

namespace {

std::map<UINT, std::function<void(WPARAM, LPARAM)>> gMessageHandlers;

}  // namespace

InDataFolder::InDataFolder() : before_(GetCurrentDirectory()) {
    if (before_ != gStartFolder) SetCurrentDirectory(gStartFolder);
}

InDataFolder::~InDataFolder() {
    if (before_ != gStartFolder) SetCurrentDirectory(before_);
}

bool CallMessageHandler(UINT message, WPARAM wParam, LPARAM lParam) {
    const auto row = gMessageHandlers.find(message);
    if (row == gMessageHandlers.end()) return false;
    const InDataFolder folder;
    row->second(wParam, lParam);
    return true;
}

void SetMessageHandler(UINT message, std::function<void(WPARAM, LPARAM)> handler) {
    gMessageHandlers[message] = std::move(handler);
}

void QuitApplication() {
    SendMessage(gMainWindow, kMsgQuit);
}
