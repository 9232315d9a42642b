// The table of commands, and the state of their items in the main menu.
#include "shell/main_window/commands.h"

#include <map>

#include "platform/menu.h"
#include "platform/window.h"
#include "shell/main_window/command_windows.h"
#include "shell/main_window/main_window.h"

namespace {

constexpr int kBlockSize = 1000;

std::map<int, std::function<void()>> gCommands;
std::map<int, std::function<void(int)>> gBlocks;

int BlockOf(int command) {
    return command - command % kBlockSize;
}

}  // namespace

void SetCommand(int command, std::function<void()> run) {
    gCommands[command] = std::move(run);
}

void SetCommandBlock(int first, std::function<void(int number)> run) {
    gBlocks[first] = std::move(run);
}

bool HasCommand(int command) {
    return gCommands.contains(command) || gBlocks.contains(BlockOf(command)) || HasCommandWindow(command);
}

bool RunCommand(int command) {
    if (const auto row = gCommands.find(command); row != gCommands.end()) {
        row->second();
        return true;
    }
    if (const auto block = gBlocks.find(BlockOf(command)); block != gBlocks.end()) {
        block->second(command - block->first);
        return true;
    }
    return OpenCommandWindow(command);
}

void PostCommand(int command) {
    PostMessage(gMainWindow, WM_COMMAND, command);
}

void EnableCommand(int command, bool enabled) {
    EnableMenuItem(GetMenu(gMainWindow), command, enabled ? MF_ENABLED : MF_GRAYED);
}

void CheckCommand(int command, bool checked) {
    CheckMenuItem(GetMenu(gMainWindow), command, checked ? MF_CHECKED : MF_UNCHECKED);
}

void SetCommandText(int command, const std::string& text) {
    const HMENU menu = GetMenu(gMainWindow);
    const int state = GetMenuState(menu, command);
    if (state >= 0) ModifyMenu(menu, command, state & (MF_GRAYED | MF_CHECKED), command, text);
}

void EnableSubMenuOf(int command, bool enabled) {
    const HMENU menu = GetMenu(gMainWindow);
    const HMENU subMenu = FindMenuItemOwner(menu, command);
    HMENU parent{};
    int position = 0;
    if (!subMenu || !FindSubMenuParent(menu, subMenu, parent, position)) return;
    EnableMenuItem(parent, position, MF_BYPOSITION | (enabled ? MF_ENABLED : MF_GRAYED));
}

HMENU FindMenuItemOwner(HMENU menu, int command) {
    if (command == 0) return nullptr;
    for (int i = 0; i < GetMenuItemCount(menu); ++i) {
        if (const HMENU subMenu = GetSubMenu(menu, i)) {
            if (const HMENU owner = FindMenuItemOwner(subMenu, command)) return owner;
        } else if (GetMenuItemID(menu, i) == command) {
            return menu;
        }
    }
    return nullptr;
}

bool FindSubMenuParent(HMENU menu, HMENU subMenu, HMENU& parent, int& position) {
    for (int i = 0; i < GetMenuItemCount(menu); ++i) {
        const HMENU child = GetSubMenu(menu, i);
        if (!child) continue;
        if (child == subMenu) {
            parent = menu;
            position = i;
            return true;
        }
        if (FindSubMenuParent(child, subMenu, parent, position)) return true;
    }
    return false;
}
