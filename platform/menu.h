// Menus and accelerators. A chosen item posts WM_COMMAND; WM_INITMENUPOPUP is sent before a menu opens.
#pragma once

#include <string>

#include "platform/messages.h"
#include "platform/types.h"

// By command, an item is also looked for in the sub-menus.
constexpr UINT MF_BYCOMMAND = 0, MF_BYPOSITION = 0x400, MF_STRING = 0, MF_ENABLED = 0, MF_UNCHECKED = 0, MF_GRAYED = 1,
               MF_DISABLED = 2, MF_CHECKED = 8, MF_POPUP = 0x10, MF_SEPARATOR = 0x800;

HMENU LoadMenu(TextArg name);
HMENU CreatePopupMenu();
bool DestroyMenu(HMENU menu);  // with its sub-menus; a window destroys its own menu

HMENU GetMenu(HWND window);
bool SetMenu(HWND window, HMENU menu);  // the bar follows every later change by itself

// With MF_POPUP `idOrMenu` is the sub-menu. A tab in the text sets off the name of the accelerator.
bool AppendMenu(HMENU menu, UINT flags, MessageArg idOrMenu = 0, TextArg text = "");
bool InsertMenu(HMENU menu, int before, UINT flags, MessageArg idOrMenu = 0, TextArg text = "");
bool ModifyMenu(HMENU menu, int item, UINT flags, MessageArg idOrMenu, TextArg text);
bool DeleteMenu(HMENU menu, int item, UINT flags = MF_BYCOMMAND);

// These return the earlier state, or -1 when there is no such item.
int CheckMenuItem(HMENU menu, int item, UINT flags);
int EnableMenuItem(HMENU menu, int item, UINT flags);
int GetMenuState(HMENU menu, int item, UINT flags = MF_BYCOMMAND);

int GetMenuItemCount(HMENU menu);
int GetMenuItemID(HMENU menu, int position);  // -1 for a sub-menu, 0 for a separator
HMENU GetSubMenu(HMENU menu, int position);

constexpr UINT TPM_RIGHTBUTTON = 2, TPM_RETURNCMD = 0x100;

// Shows the menu at a point of the screen until it is closed. Returns the chosen command, or 0.
int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, HWND window);

HACCEL LoadAccelerators(TextArg name);
// Sends WM_COMMAND for a key of the table, unless the window is disabled or its menu has that command greyed.
bool TranslateAccelerator(HWND window, HACCEL table, const MSG* message);
