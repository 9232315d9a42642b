// The icon tables and shape tables that other programs have announced over DDE: tables of MS Access, and servers.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/dde.h"
#include "platform/messages.h"

// To the windows that list sources; lParam: the name as a std::string.
inline constexpr UINT kMsgAddSource = WM_USER + 110, kMsgRemoveSource = WM_USER + 111;

struct ObjectTable {
    std::string server;  // the DDE service of a server, or the database
    std::string table;   // empty for a server
    HCONV conversation{};
    HWND window{};  // was active at the announcement
    bool maximised = false;
    int command = 0;  // of its menu item
    bool shown = true;
    bool namesShown = true;
    std::optional<std::string> viewAnswer{};  // of a shape table, until the view changes

    bool IsAccess() const { return !table.empty(); }
    std::string Name() const { return IsAccess() ? server + '.' + table : server; }
};

struct ObjectTableList {
    const char* topic;
    const char* defaultTable;
    int firstCommand;  // of the tables' menu items
    int placeCommand;  // which puts their new objects on the map
    std::vector<ObjectTable> tables{};
    std::vector<HWND> sourceWindows{};

    // Null when there is none. A partner may change the list during any transaction: keep a copy across one.
    ObjectTable* Find(const std::string& name);
    std::optional<ObjectTable> CopyOf(const std::string& name);

    // The window is told the document's title and the tables' names, now and at every change until it is destroyed.
    void AddSourceWindow(HWND window);
};

extern ObjectTableList gIconTables, gShapeTables;

// The name is "MSAccess;database.table" or the service of a server; the operation '+' or '-'.
void AddOrRemoveIconTable(const std::string& announcement, char operation);
void AddOrRemoveShapeTable(const std::string& announcement, char operation);

void RemoveObjectTables();

void MinimizeIconTableWindows();
void MinimizeShapeTableWindows();

void ToggleTableShown(ObjectTable& table);
