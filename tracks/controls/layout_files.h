// The files that say which buttons the controls panel shows.
//
// A file has twelve 16-bit slots for each row of its table, of which the first twelfth counts. A slot holds the row of
// the button that stands at that place; any other value is empty.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "tracks/controls/command_table.h"

using Layout = std::vector<CommandButton>;
using ButtonTable = std::span<const CommandButton>;

constexpr char kHistoryLayoutFile[] = "history.tlb";

// A layout was saved or deleted, and has not been sent to the server from the editor.
inline bool gLayoutsChanged = false;

// Nothing when the file cannot be read.
std::optional<Layout> ReadLayout(const std::string& file, ButtonTable table);
// Without its file, all replay buttons.
Layout ReadHistoryLayout();

// Both see to it that the log-out offers the change to the server.
bool WriteLayout(const std::string& file, ButtonTable table, const Layout& layout);
bool DeleteLayout(const std::string& file);

// Sends all layouts, and the list of those that are named for users.
void SendLayoutsToServer();

// Between files and the names under which the editor offers them: "lev1.tlb" is "Standard".
std::string LayoutLabel(const std::string& file);
std::string LayoutFile(const std::string& label);
bool IsUserLayout(const std::string& file);
