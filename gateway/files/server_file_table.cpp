// The rows of the server's files, and what can be asked of them.
#include "gateway/files/server_file_table.h"

#include <algorithm>
#include <cassert>

#include "base/files.h"
#include "base/text.h"
#include "gateway/files/users.h"
#include "gateway/protocol.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/resource.h"

namespace {

constexpr char kSpecialLayouts[] = "SpecialTlbs";

constexpr bool kAtLogin = true;
constexpr bool kOnRequest = false;
constexpr bool kDeleted = true;
constexpr bool kKept = false;

// Data files stand before the table that opens them.
FileSyncEntry gServerFileTable[] = {
    {"alerts.stp", kOwnFile, kAtLogin, kDeleted, "the map view"},
    {"settings", kOwnFile, kAtLogin, kDeleted, "the settings"},
    // Early, for alarms depend on it.
    {"eventManagement", 0, kAtLogin, kDeleted, "the event settings", ReadEventManagement},
    {"Territor", 0, kAtLogin, kDeleted},
    {"Trucktyp", 0, kAtLogin, kDeleted},
    {kUsersFile, 0, kAtLogin, kDeleted, "the list of users", nullptr, MergeNamedLines},
    {"track.tlb", 0, kAtLogin, kDeleted},
    {"lev1.tlb", 0, kAtLogin, kDeleted},
    {"lev2.tlb", 0, kAtLogin, kDeleted},
    {"history.tlb", 0, kAtLogin, kDeleted},
    {"switches", 0, kAtLogin, kDeleted, "the input texts", ReadSwitchTexts, MergeNumberedLines},
    {"switches1000", 0, kAtLogin, kDeleted, "the input texts of the small units", ReadSwitchTexts1000,
     MergeNumberedLines},
    {"messages", 0, kAtLogin, kDeleted, "the message list"},
    {"Validips", kOwnFile, kAtLogin, kDeleted, "the permitted addresses", nullptr, MergeAddressLines},
    {"alerts.nam", kOwnFile, kAtLogin, kDeleted, "the alert regions"},
    {"alerts.dat", kOwnFile, kAtLogin, kDeleted, "the alert regions"},
    {"alerts.crd", kOwnFile, kAtLogin, kDeleted, "the alert regions"},
    {"alerts.adb", kOwnFile, kAtLogin, kDeleted, "the alert regions"},
    {"client.idb", kOwnFile, kAtLogin, kDeleted, "the icons"},
    {"client.crd", kOwnFile, kAtLogin, kDeleted, "the shapes"},
    {"client.sdb", kOwnFile, kAtLogin, kDeleted, "the shapes"},
    {"client.ttx", kOwnFile, kAtLogin, kDeleted, "the text labels"},
    {"client.tdb", kOwnFile, kAtLogin, kDeleted, "the text labels"},
    {"tracks.info", kOwnFile, kAtLogin, kKept, "the exclusive vehicles", nullptr, MergeWholeFile},
    {"temperature.text", 0, kAtLogin, kDeleted, "the sensor names", ReadTemperatureText},
    {kSpecialLayouts, 0, kOnRequest, kDeleted, "", nullptr, MergeNamedLines},
    {"SavedMessages.dat", 0, kOnRequest, kDeleted},
    {"ZPUFavorites.dat", 0, kOnRequest, kDeleted},
    {"ZPUStandarts.dat", 0, kOnRequest, kDeleted},
    {"Areas8", kOwnFile, kOnRequest, kKept, "", nullptr, MergeNumberedLines},
    {"Areas16", kOwnFile, kOnRequest, kKept, "", nullptr, MergeNumberedLines},
    {"Areas24", kOwnFile, kOnRequest, kKept, "", nullptr, MergeNumberedLines},
    {"Areas32", kOwnFile, kOnRequest, kKept, "", nullptr, MergeNumberedLines},
    {"stopList.txt", 0, kOnRequest, kKept, "", nullptr, MergeKeptLines},
    {"orgAlerts.circle", 0, kOnRequest, kDeleted, "the organisation's regions", nullptr, MergeNamedLines},
    {"buslines.lin", 0, kOnRequest, kKept, "", nullptr, MergeKeptLines},
    {"busLinesShow.lin", 0, kOnRequest, kKept, "", nullptr, MergeKeptLines},
};

void (*gLayoutReader)(const std::string& name) = nullptr;

FileSyncEntry* FindRow(std::string_view name) {
    for (FileSyncEntry& row : gServerFileTable)
        if (EqualsNoCase(row.name, name)) return &row;
    return nullptr;
}

FileSyncEntry& RowOf(std::string_view name) {
    FileSyncEntry* row = FindRow(name);
    assert(row && "a server file needs a row in gServerFileTable");
    return *row;
}

}  // namespace

std::span<const FileSyncEntry> ServerFileTable() {
    return gServerFileTable;
}

const FileSyncEntry* FindServerFile(std::string_view name) {
    return FindRow(name);
}

void SetServerFileReader(const std::string& name, ServerFileReader reader) {
    RowOf(name).reader = reader;
}

void SetServerFileMerger(const std::string& name, FileMerger merge) {
    RowOf(name).merge = merge;
}

void SetLayoutReader(void (*reader)(const std::string& name)) {
    gLayoutReader = reader;
}

void RunServerFileReader(const std::string& name) {
    if (const FileSyncEntry* row = FindRow(name); row && row->reader) row->reader();
    if (gLayoutReader && HasExtension(name, kLayoutExtension)) gLayoutReader(name);
}

std::string FileTitle(const std::string& name) {
    if (HasExtension(name, kLayoutExtension) || EqualsNoCase(name, kSpecialLayouts))
        return Translate("the button layouts");
    const FileSyncEntry* row = FindRow(name);
    return row && !row->group.empty() ? Translate(std::string(row->group)) : name;
}

std::vector<std::string> FilesThatBelongWith(const std::string& name) {
    const FileSyncEntry* own = FindRow(name);
    if (!own || own->group.empty()) return {name};
    std::vector<std::string> names;
    for (const FileSyncEntry& row : gServerFileTable)
        if (row.group == own->group) names.emplace_back(row.name);
    return names;
}

bool IsKeptOnServer(const std::string& name) {
    return FindRow(name) || HasExtension(name, kLayoutExtension);
}

FileMerger MergerOf(const std::string& name) {
    if (HasExtension(name, kLayoutExtension)) return MergeWholeFile;
    const FileSyncEntry* row = FindRow(name);
    return row ? row->merge : nullptr;
}

bool IsSharedFile(const std::string& name) {
    return std::ranges::any_of(FilesThatBelongWith(name), MergerOf);
}

bool StaysBetweenLogins(const std::string& name) {
    const FileSyncEntry* row = FindRow(name);
    return row ? !row->deletedAtLogout : HasExtension(name, ".rte");
}

int FileIsNotEmpty(const std::string& name) {
    return File(name, FileMode::Read).Size() > 0 ? 0 : -1;
}
