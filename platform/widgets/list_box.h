// The state of a list box, shared by its two files and the combo box.
#pragma once

#include <QScrollBar>
#include <optional>
#include <utility>

#include "platform/windowing/core.h"

namespace platform {

struct ListItem {
    std::string text;
    LPARAM data = 0;
    bool selected = false;  // in a list that allows several
};

// The row painted last at one place, and when it took the place of another; 0: it has not.
struct ShownRow {
    ListItem item;
    DWORD since = 0;
};

struct ListBox {
    std::vector<ListItem> items;
    int current = -1;  // the selection of a list that allows one
    int caret = 0, anchor = 0, top = 0;
    int pointed = -1;             // the row under the pointer while a button is held
    std::vector<ShownRow> shown;  // from the top row on
    int itemHeight = 18, columnWidth = 120, wheelRest = 0;
    std::vector<int> tabStops;  // pixels
    QPointer<QScrollBar> rowBar;
    HWND combo = nullptr;  // when it is the list of a combo box
    std::string typed;     // of the name that the user is typing
    DWORD typedAt = 0;
    // The rows, and their data, that were selected before the typed letters have selected another.
    std::optional<std::vector<std::pair<int, LPARAM>>> before;

    int Count() const { return static_cast<int>(items.size()); }
    bool Holds(int index) const { return index >= 0 && index < Count(); }
};

inline bool AllowsSeveral(const Window& list) {
    return list.style & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL);
}

// list_box.cpp. Whether a blank belongs to what is being typed; else it is a key of its own.
bool IsBlankOfName(Window& list);

// list_view.cpp
bool IsSelected(Window& list, int index);
int RowsPerPage(Window& list);
QRect ItemRect(Window& list, int index);
int ItemAt(Window& list, QPoint point);  // may lie beyond the items
void ScrollTo(Window& list, int top);
void ScrollIntoView(Window& list, int index);
void UpdateBars(Window& list);
void PaintList(Window& list);

}  // namespace platform
