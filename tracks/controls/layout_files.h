// The files that say which buttons the controls panel shows.
//
// A file has twelve 16-bit slots for each row of its table, of which the first twelfth counts. A slot holds the row of
// the button that stands at that place; any other value is empty.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/types.h"
#include "tracks/controls/command_table.h"

using Layout = std::vector<CommandButton>;
using ButtonTable = std::span<const CommandButton>;

constexpr char kHistoryLayoutFile[] = "history.tlb", kUserLayoutList[] = "SpecialTlbs";

// A layout was saved or deleted, and has not been sent to the server from the editor.
inline bool gLayoutsChanged = false;

// Nothing when the file cannot be read.
std::optional<Layout> ReadLayout(const std::string& file, ButtonTable table);
// Without its file, all replay buttons.
Layout ReadHistoryLayout();

// Not before the server has sent this file and, for a user's layout, the list of these. The operator is told when not.
bool MayChangeLayout(const std::string& file, HWND owner);

// Both see to it that the log-out offers the change to the server.
bool WriteLayout(const std::string& file, ButtonTable table, const Layout& layout);
bool DeleteLayout(const std::string& file);

// Sends all layouts, and the list of those that are named for users.
void SendLayoutsToServer(HWND owner);

// Between files and the names under which the editor offers them: "lev1.tlb" is "Standard".
// Those of the levels and of the replay can be made anew here when the server has none.
std::vector<std::string> LayoutLabels();
std::string LayoutFile(const std::string& label);
bool IsUserLayout(const std::string& file);

// The button layout of a user who has none of his own.
std::string LayoutFileOfLevel();

// Makes gCurrentLayoutFile that of his level, or his own, which the organisation's list of users names.
void ChooseLayoutOfOperator();
