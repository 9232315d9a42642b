// The rows of the server's files, and the readers that belong to the gateway itself.
#include "gateway/files/server_file_table.h"

#include <algorithm>

#include "base/files.h"
#include "base/text.h"
#include "gateway/files/unsent.h"
#include "gateway/files/users.h"
#include "gateway/protocol.h"
#include "model/operator.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/resource.h"

namespace {

constexpr char kAllLayouts[] = "*.tlb";
constexpr char kSpecialLayouts[] = "SpecialTlbs";

void TakeSpecialLayouts() {
    for (const std::string& line : ReadTextLines(kSpecialLayouts).value_or(std::vector<std::string>{}))
        if (HasExtension(line, kLayoutExtension)) RequestServerFile(line);
}

void TakeExclusiveTracks() {
    if (!gUserIsAdmin) ReadExclusiveTracks();
}

constexpr bool kAtLogin = true;
constexpr bool kOnRequest = false;

// Data files stand before the table that opens them.
FileSyncEntry gServerFileTable[] = {
    {"alerts.stp", kOwnFile, kAtLogin},
    {"settings", kOwnFile, kAtLogin},
    {"eventManagement", 0, kAtLogin, ReadEventManagement},  // early, for alarms depend on it
    {"Territor", 0, kAtLogin},
    {"Trucktyp", 0, kAtLogin},
    {kUsersFile, 0, kAtLogin},
    {"track.tlb", 0, kAtLogin},
    {"lev1.tlb", 0, kAtLogin},
    {"lev2.tlb", 0, kAtLogin},
    {"history.tlb", 0, kAtLogin},
    {"switches", 0, kAtLogin, ReadSwitchTexts},
    {"switches1000", 0, kAtLogin, ReadSwitchTexts1000},
    {"messages", 0, kAtLogin},
    {"Validips", kOwnFile, kAtLogin},
    {"alerts.nam", kOwnFile, kAtLogin},
    {"alerts.dat", kOwnFile, kAtLogin},
    {"alerts.crd", kOwnFile, kAtLogin},
    {"alerts.adb", kOwnFile, kAtLogin},
    {"client.idb", kOwnFile, kAtLogin},
    {"client.crd", kOwnFile, kAtLogin},
    {"client.sdb", kOwnFile, kAtLogin},
    {"client.ttx", kOwnFile, kAtLogin},
    {"client.tdb", kOwnFile, kAtLogin},
    {"tracks.info", kOwnFile, kAtLogin, TakeExclusiveTracks},
    {"temperature.text", 0, kAtLogin, ReadTemperatureText},
    {kSpecialLayouts, 0, kOnRequest, TakeSpecialLayouts},
    {"SavedMessages.dat"},
    {"ZPUFavorites.dat"},
    {"ZPUStandarts.dat"},
    {"Areas8", kOwnFile},
    {"Areas16", kOwnFile},
    {"Areas24", kOwnFile},
    {"Areas32", kOwnFile},
    {"stopList.txt"},
    {"orgAlerts.circle"},
    {"buslines.lin"},
    {"busLinesShow.lin"},
};

const FileGroup kGroups[] = {
    {"the settings", {"settings"}},
    {"the map view", {"alerts.stp"}},
    {"the alert regions", {"alerts.crd", "alerts.dat", "alerts.nam", "alerts.adb"}},
    {"the organisation's regions", {"orgAlerts.circle"}},
    {"the icons", {"client.idb"}},
    {"the shapes", {"client.crd", "client.sdb"}},
    {"the text labels", {"client.ttx", "client.tdb"}},
    {"the input texts", {"switches"}},
    {"the input texts of the small units", {"switches1000"}},
    {"the sensor names", {"temperature.text"}},
    {"the message list", {"messages"}},
    {"the event settings", {"eventManagement"}},
    {"the exclusive vehicles", {"tracks.info"}},
    {"the permitted addresses", {"Validips"}},
    {"the list of users", {kUsersFile}},
};

// With every button layout.
constexpr const char* kDeletedAtLogout[] = {
    "client.idb",
    "client.crd",
    "client.sdb",
    "client.ttx",
    "client.tdb",
    "alerts.crd",
    "alerts.dat",
    "alerts.adb",
    "alerts.nam",
    "messages",
    "Validips",
    "switches",
    "alerts.stp",
    "OrganizationAlerts.adb",
    "OrganizationAlerts.crd",
    "OrganizationAlerts.nam",
    "settings",
    "eventManagement",
    "switches1000",
    kUsersFile,
    "user.initlb",
    kSpecialLayouts,
    "SavedMessages.dat",
    "ZPUFavorites.dat",
    "ZPUStandarts.dat",
    "orgAlerts.circle",
    "temperature.text",
    "Territor",
    "Trucktyp",
};

void (*gLayoutReader)(const std::string& name) = nullptr;

FileSyncEntry* FindRow(std::string_view name) {
    for (FileSyncEntry& row : gServerFileTable)
        if (EqualsNoCase(row.name, name)) return &row;
    return nullptr;
}

const FileGroup* FindGroup(const std::string& name) {
    for (const FileGroup& group : kGroups)
        if (std::ranges::any_of(group.names, [&](const std::string& member) { return EqualsNoCase(member, name); }))
            return &group;
    return nullptr;
}

FileGroup LayoutGroup(const std::string& name) {
    FileGroup group{Translate("the button layouts"), FindFiles(kAllLayouts)};
    if (FileExists(kSpecialLayouts)) group.names.push_back(kSpecialLayouts);
    if (!FileExists(name)) group.names.push_back(name);
    return group;
}

}  // namespace

std::span<const FileSyncEntry> ServerFileTable() {
    return gServerFileTable;
}

const FileSyncEntry* FindServerFile(std::string_view name) {
    return FindRow(name);
}

void SetServerFileReader(const std::string& name, ServerFileReader reader) {
    if (FileSyncEntry* row = FindRow(name)) row->reader = reader;
}

void SetLayoutReader(void (*reader)(const std::string& name)) {
    gLayoutReader = reader;
}

void RunServerFileReader(const std::string& name) {
    if (const FileSyncEntry* row = FindRow(name); row && row->reader) row->reader();
    if (gLayoutReader && HasExtension(name, kLayoutExtension)) gLayoutReader(name);
}

FileGroup GroupOfFile(const std::string& name) {
    if (HasExtension(name, kLayoutExtension) || EqualsNoCase(name, kSpecialLayouts)) return LayoutGroup(name);
    const FileGroup* group = FindGroup(name);
    return group ? FileGroup{Translate(group->description), group->names} : FileGroup{name, {name}};
}

std::vector<std::string> FilesThatBelongWith(const std::string& name) {
    const FileGroup* group = FindGroup(name);
    return group ? group->names : std::vector{name};
}

bool IsKeptOnServer(const std::string& name) {
    return FindRow(name) || HasExtension(name, kLayoutExtension);
}

void DeleteServerFiles() {
    std::vector<std::string> names = FindFiles(kAllLayouts);
    names.insert(names.end(), std::begin(kDeletedAtLogout), std::end(kDeletedAtLogout));
    for (const std::string& name : names)
        if (!IsUnsent(name)) DeleteFile(name);
}

int FileIsNotEmpty(const std::string& name) {
    return File(name, FileMode::Read).Size() > 0 ? 0 : -1;
}
