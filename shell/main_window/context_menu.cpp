// Builds and shows the pop-up menus of the map.
#include "shell/main_window/context_menu.h"

#include "model/language.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"

void AddItem(HMENU menu, int command, const std::string& text) {
    if (GetMenuItemCount(menu) > 0) AppendMenu(menu, MF_SEPARATOR);
    AppendMenu(menu, MF_ENABLED, command, text);
}

void AddItem(HMENU menu, int command, int text) {
    AddItem(menu, command, LoadResString(text));
}

bool ShowMenu(HMENU menu, POINT at) {
    const bool filled = GetMenuItemCount(menu) > 0;
    ClientToScreen(gMainWindow, &at);
    if (filled) TrackPopupMenu(menu, TPM_RIGHTBUTTON, at.x, at.y, gMainWindow);
    DestroyMenu(menu);
    return filled;
}
