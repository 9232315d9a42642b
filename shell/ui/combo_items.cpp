// Combo boxes whose items carry a number.
#include "shell/ui/combo_items.h"

#include "platform/controls.h"
#include "platform/window.h"

void AddComboItem(HWND combo, const std::string& text, LPARAM number, int index) {
    SendMessage(combo, CB_SETITEMDATA, SendMessage(combo, CB_INSERTSTRING, index, text), number);
}

int FindComboItem(HWND combo, LPARAM number) {
    int index = SendMessage(combo, CB_GETCOUNT) - 1;
    while (index >= 0 && SendMessage(combo, CB_GETITEMDATA, index) != number) --index;
    return index;
}

bool SelectComboItem(HWND combo, LPARAM number) {
    const int index = FindComboItem(combo, number);
    if (index >= 0) SendMessage(combo, CB_SETCURSEL, index);
    return index >= 0;
}

LPARAM SelectedComboNumber(HWND combo) {
    const int index = IsWindow(combo) ? SendMessage(combo, CB_GETCURSEL) : -1;
    return index < 0 ? -1 : SendMessage(combo, CB_GETITEMDATA, index);
}
