// The two lists of tables, their menu items and their windows.
#include "mapobjects/tables/object_tables.h"

#include <algorithm>
#include <cctype>

#include "base/text.h"
#include "mapobjects/objects/document_name.h"
#include "platform/menu.h"
#include "platform/window.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"

ObjectTableList gIconTables{"Icons", "Icons", kCmdIconBlock, kCmdPlaceIcons};
ObjectTableList gShapeTables{"Shapes", "shapes", kCmdShapeBlock, kCmdPlaceShapes};

namespace {

constexpr std::string_view kAccessMark = "MSAccess;";
constexpr size_t kMostTables = 1000;  // a block of commands
constexpr UINT kStayPut = SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE;

// Both names go into SQL texts as they are.
std::optional<ObjectTable> AnnouncedTable(const ObjectTableList& list, std::string name) {
    if (name.empty()) return std::nullopt;
    if (!name.starts_with(kAccessMark)) return ObjectTable{name, ""};
    name.erase(0, kAccessMark.size());
    const size_t dot = name.rfind('.');
    const ObjectTable table{name.substr(0, dot), dot == name.npos ? list.defaultTable : name.substr(dot + 1)};
    const auto fitsTable = [](char c) { return std::isalnum(uint8_t(c)) || IsHebrewLetter(c) || c == ' ' || c == '_'; };
    const auto fitsDatabase = [](char c) { return uint8_t(c) >= ' ' && c != ';'; };
    const bool plain = std::ranges::all_of(table.table, fitsTable) && std::ranges::all_of(table.server, fitsDatabase);
    return plain && table.IsAccess() && !table.server.empty() ? std::optional(table) : std::nullopt;
}

void TellSourceWindows(ObjectTableList& list, UINT message, const std::string& name) {
    std::erase_if(list.sourceWindows, [](HWND window) { return !IsWindow(window); });
    for (const HWND window : std::vector(list.sourceWindows)) SendMessage(window, message, 0, &name);
}

// They stand at the end of their menu, behind a separator.
void RemoveMenuItems(const ObjectTableList& list) {
    const HMENU menu = FindMenuItemOwner(GetMenu(gMainWindow), list.placeCommand);
    for (const ObjectTable& table : list.tables) DeleteMenu(menu, table.command);
    if (!list.tables.empty()) DeleteMenu(menu, GetMenuItemCount(menu) - 1, MF_BYPOSITION);
}

void AddMenuItems(const ObjectTableList& list) {
    const HMENU menu = FindMenuItemOwner(GetMenu(gMainWindow), list.placeCommand);
    std::vector<ObjectTable> sorted = list.tables;
    std::ranges::sort(sorted, {}, [](const ObjectTable& table) { return ToUpperCase(table.Name()); });
    if (!sorted.empty()) AppendMenu(menu, MF_SEPARATOR);
    for (const ObjectTable& table : sorted)
        AppendMenu(menu, table.shown ? MF_CHECKED : MF_UNCHECKED, table.command, table.Name());
    EnableCommand(list.placeCommand, !sorted.empty());
}

void Add(ObjectTableList& list, ObjectTable table) {
    table.window = GetActiveWindow();
    table.maximised = IsZoomed(table.window);
    table.command = list.firstCommand;
    while (std::ranges::count(list.tables, table.command, &ObjectTable::command)) ++table.command;
    RemoveMenuItems(list);
    list.tables.push_back(table);
    AddMenuItems(list);
    TellSourceWindows(list, kMsgAddSource, table.Name());

    ShowWindow(gMainWindow, SW_SHOWNA);
    BringWindowToTop(gMainWindow);
    if (table.window == gMainWindow) return;
    SetWindowPos(table.window, HWND_TOPMOST, 0, 0, 0, 0, kStayPut);
    if (table.maximised) ShowWindow(table.window, SW_MAXIMIZE);
}

void Remove(ObjectTableList& list, const ObjectTable table) {
    TellSourceWindows(list, kMsgRemoveSource, table.Name());
    DdeDisconnect(table.conversation);
    RemoveMenuItems(list);
    std::erase_if(list.tables, [&](const ObjectTable& other) { return other.command == table.command; });
    AddMenuItems(list);
    const bool stillUsed = std::ranges::count(gIconTables.tables, table.window, &ObjectTable::window) ||
                           std::ranges::count(gShapeTables.tables, table.window, &ObjectTable::window);
    if (!stillUsed && table.window != gMainWindow) SetWindowPos(table.window, HWND_NOTOPMOST, 0, 0, 0, 0, kStayPut);
}

void AddOrRemove(ObjectTableList& list, const std::string& announcement, char operation) {
    const auto table = AnnouncedTable(list, announcement);
    if (!table) return;
    const ObjectTable* known = list.Find(table->Name());
    if (operation == '+' && !known && list.tables.size() < kMostTables) Add(list, *table);
    if (operation == '-' && known) Remove(list, *known);
    RedrawMap();
}

void MinimizeWindows(const ObjectTableList& list) {
    for (const ObjectTable& table : list.tables)
        if (table.window != gMainWindow) ShowWindow(table.window, SW_MINIMIZE);
}

}  // namespace

ObjectTable* ObjectTableList::Find(const std::string& name) {
    const auto table = std::ranges::find(tables, name, &ObjectTable::Name);
    return table == tables.end() ? nullptr : &*table;
}

std::optional<ObjectTable> ObjectTableList::CopyOf(const std::string& name) {
    const ObjectTable* table = Find(name);
    return table ? std::optional(*table) : std::nullopt;
}

void ObjectTableList::AddSourceWindow(HWND window) {
    std::erase_if(sourceWindows, [](HWND other) { return !IsWindow(other); });
    sourceWindows.push_back(window);
    SendMessage(window, kMsgAddSource, 0, &gObjectFileName);
    for (const ObjectTable& table : tables) {
        const std::string name = table.Name();
        SendMessage(window, kMsgAddSource, 0, &name);
    }
}

void AddOrRemoveIconTable(const std::string& announcement, char operation) {
    AddOrRemove(gIconTables, announcement, operation);
}

void AddOrRemoveShapeTable(const std::string& announcement, char operation) {
    AddOrRemove(gShapeTables, announcement, operation);
}

void MinimizeIconTableWindows() {
    MinimizeWindows(gIconTables);
}

void MinimizeShapeTableWindows() {
    MinimizeWindows(gShapeTables);
}

void ToggleTableShown(ObjectTable& table) {
    table.shown = !table.shown;
    CheckCommand(table.command, table.shown);
    RedrawMap();
}

void RemoveObjectTables() {
    for (ObjectTableList* list : {&gIconTables, &gShapeTables})
        while (!list->tables.empty()) Remove(*list, list->tables.back());
}
