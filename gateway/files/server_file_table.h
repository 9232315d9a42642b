// The table of the files that the server keeps: whose they are, who reads them, and which are fetched at log-in.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "gateway/files/merge.h"
#include "gateway/server_files.h"

struct FileSyncEntry {
    std::string_view name;  // as the file is spelled in the data folder
    uint8_t flags = 0;      // kOwnFile, or 0 for the organisation's
    bool atLogin = false;
    bool deletedAtLogout = false;
    std::string_view group{};  // its name for the operator, shared by the files that only make sense together
    ServerFileReader reader = nullptr;
    FileMerger merge = nullptr;  // null: what comes last replaces the file; of a group one file has it
};

// In the order of fetching.
std::span<const FileSyncEntry> ServerFileTable();
// Null for a file without a row.
const FileSyncEntry* FindServerFile(std::string_view name);
void RunServerFileReader(const std::string& name);

// The file's name for the operator, in the language of the interface.
std::string FileTitle(const std::string& name);

// The files without which this one is of no use, and itself; heap files before their table.
std::vector<std::string> FilesThatBelongWith(const std::string& name);

// A file with a row, or a button layout.
bool IsKeptOnServer(const std::string& name);

// Null when the server keeps what comes last.
FileMerger MergerOf(const std::string& name);
// Whether stations change this file, or one that belongs with it, part by part.
bool IsSharedFile(const std::string& name);

// Some lists, and the routes. They may have been changed by hand, or by another program, since the server's copy was
// last seen.
bool StaysBetweenLogins(const std::string& name);
