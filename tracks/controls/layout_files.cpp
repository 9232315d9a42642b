// Reads, writes and sends the button layouts.
#include "tracks/controls/layout_files.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "base/files.h"
#include "base/text.h"
#include "gateway/files/unsent.h"
#include "gateway/files/users.h"
#include "gateway/protocol.h"
#include "gateway/server_files.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/register.h"

namespace {

void TakeLayout(const std::string& name) {
    if (EqualsNoCase(name, gCurrentLayoutFile) && !gHistoryMode) LayoutTrackControlButtons();
}

constexpr size_t kFileBytesPerRow = 24;
constexpr char kAllLayouts[] = "*.tlb";

constexpr std::pair<const char*, const char*> kLevelLayouts[] = {{"track.tlb", "Administrator"},
                                                                 {"lev1.tlb", "Standard"},
                                                                 {"lev2.tlb", "Advanced"},
                                                                 {kHistoryLayoutFile, "History"}};

std::set<std::string> gDeleted;

void RequestUserLayouts() {
    for (const std::string& file : LinesOf(kUserLayoutList))
        if (HasExtension(file, kLayoutExtension)) RequestServerFile(file);
}

// A layout that is listed need not be here yet. One that is here, but was not changed here, may have been deleted by a
// colleague.
bool WriteUserLayoutList(const std::string& deleted = "") {
    std::vector<std::string> files = LinesOf(kUserLayoutList);
    const auto isListed = [&](const std::string& file) {
        return std::ranges::any_of(files, [&](const std::string& other) { return EqualsNoCase(file, other); });
    };
    for (const std::string& file : FindFiles(kAllLayouts))
        if (IsUserLayout(file) && IsUnsent(file) && !isListed(file)) files.push_back(file);
    std::erase_if(files, [&](const std::string& file) { return EqualsNoCase(file, deleted); });
    MarkServerFileChanged(kUserLayoutList);
    return WriteTextLines(kUserLayoutList, files);
}

}  // namespace

void ChooseLayoutOfOperator() {
    gCurrentLayoutFile = LayoutFileOfLevel();
    for (const OrganisationUser& user : ReadOrganisationUsers()) {
        if (user.name != gUserName) continue;
        const std::string layout = user.layout + kLayoutExtension;
        if (!IsExchangeableFile(layout)) continue;
        gCurrentLayoutFile = layout;
        RequestServerFile(layout);
    }
}

std::optional<Layout> ReadLayout(const std::string& file, ButtonTable table) {
    const std::optional<std::string> bytes = PlainFileName(file) ? ReadWholeFile(file) : std::nullopt;
    if (!bytes) return std::nullopt;
    Layout layout;
    ByteReader slots(*bytes);
    for (size_t slot = 0; slot < table.size(); ++slot) {
        const size_t row = slots.U16();
        if (slots.Ok() && row < table.size()) layout.push_back(table[row]);
    }
    return layout;
}

Layout ReadHistoryLayout() {
    return ReadLayout(kHistoryLayoutFile, ReplayCommandTable)
        .value_or(Layout(ReplayCommandTable.begin(), ReplayCommandTable.end()));
}

bool MayChangeLayout(const std::string& file, HWND owner) {
    return MayChangeServerFile(file, owner) && (!IsUserLayout(file) || MayChangeServerFile(kUserLayoutList, owner));
}

bool WriteLayout(const std::string& file, ButtonTable table, const Layout& layout) {
    if (!HasServerFileArrived(file)) return false;
    ByteWriter slots;
    for (const CommandButton& button : layout)
        slots.U16(std::ranges::find(table, button.caption, &CommandButton::caption) - table.begin());
    slots.bytes.resize(kFileBytesPerRow * table.size(), 0xFF);
    const bool isNew = !FileExists(file);
    gLayoutsChanged = true;
    MarkServerFileChanged(file);
    return ReplaceFile(file, AsText(slots.bytes)) && (!isNew || !IsUserLayout(file) || WriteUserLayoutList());
}

bool DeleteLayout(const std::string& file) {
    gLayoutsChanged = true;
    MarkServerFileChanged(file);
    gDeleted.insert(file);
    return DeleteFile(file) && WriteUserLayoutList(file);
}

void SendLayoutsToServer(HWND owner) {
    if (!gLayoutsChanged || !MayChangeLayout(kUserLayoutList, owner)) return;
    gLayoutsChanged = false;
    for (const std::string& file : FindFiles(kAllLayouts))
        if (FileIsNotEmpty(file) == 0 && IsUnsent(file)) QueueFileUploadAs(file, "");
    for (const std::string& file : std::exchange(gDeleted, {})) QueueFileUploadAs(file, "");  // arrives empty
    if (WriteUserLayoutList()) QueueFileUploadAs(kUserLayoutList, "");
}

std::vector<std::string> LayoutLabels() {
    std::vector<std::string> labels;
    for (const auto& [file, label] : kLevelLayouts) labels.push_back(label);
    for (const std::string& file : FindFiles(kAllLayouts))
        if (IsUserLayout(file)) labels.push_back(WithoutExtension(file));
    return labels;
}

std::string LayoutFile(const std::string& label) {
    for (const auto& [file, levelLabel] : kLevelLayouts)
        if (EqualsNoCase(label, levelLabel)) return file;
    return label + ".tlb";
}

bool IsUserLayout(const std::string& file) {
    return std::ranges::none_of(kLevelLayouts, [&](const auto& level) { return EqualsNoCase(file, level.first); });
}

std::string LayoutFileOfLevel() {
    return gUserLevel == 1 ? "lev1.tlb" : gUserLevel == 2 ? "lev2.tlb" : "track.tlb";
}

void RegisterLayoutFiles() {
    SetServerFileReader(kUsersFile, ChooseLayoutOfOperator);
    SetServerFileReader(kUserLayoutList, RequestUserLayouts);
    SetLayoutReader(TakeLayout);
}
