// EVENTMANAGEMENT: which events the organisation records, and which of those alert the operator.
#include "alerts/events/unit_events.h"
#include "alerts/register.h"
#include "base/byte_reader.h"
#include "gateway/server_files.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/settings/option_dialog.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kFirstRecordBox = 1168, kFirstAlertBox = 1184;

// Where a family of events has its kEventRecorded and kEventAlerts, in the order of the dialog's rows.
struct Family {
    size_t byte;
    int shift;
    const char* name;
    EventKind kinds[3];
};
constexpr Family kFamilies[] = {
    {0, 0, "Speeding", {EventKind::Speeding, EventKind::SpeedingEnd}},
    {0, 2, "Entering and leaving regions", {EventKind::Entry, EventKind::Exit}},
    {1, 0, "Antenna", {EventKind::LostAntenna, EventKind::HaveAntenna}},
    {1, 2, "Idling", {EventKind::Idle, EventKind::IdleEnd, EventKind::IdleGoesOn}},
    {1, 4, "Engine", {EventKind::Engine}},
    {1, 6, "Inputs and ignition", {EventKind::IgnitionOn, EventKind::IgnitionOff, EventKind::Input}},
    {2 + 13, 0, "Unauthorised ignition", {EventKind::UnauthorisedIgnition}},
    {2 + 21, 0, "Emergencies", {EventKind::Emergency}},
    {2 + 23, 0, "Tyre pressure", {EventKind::Tyre}},
};

std::string gShown;  // the file as the dialog has it

// Each family is a part, and so is each byte without the bits of the families.
std::vector<FilePart> CutSettings(std::string bytes) {
    bytes.resize(gEventManagement.size());
    std::vector<FilePart> parts;
    for (const auto& [byte, shift, name, kinds] : kFamilies) {
        const int mask = (kEventRecorded | kEventAlerts) << shift;
        parts.push_back({Translate(name), std::string(1, char(bytes[byte] & mask))});
        bytes[byte] = char(bytes[byte] & ~mask);
    }
    for (size_t byte = 0; byte < bytes.size(); ++byte)
        parts.push_back({std::to_string(byte), std::string(1, bytes[byte])});
    return parts;
}

bool MergeSettingsOfEvents(const std::string& file, const FileVersions& versions, Disputes& disputes) {
    const auto read = [&](const std::string& folder) { return CutSettings(ReadWholeFile(folder + file).value_or("")); };
    const std::vector<FilePart> ours = read(versions.ours), theirs = read(versions.theirs);
    auto settings = decltype(gEventManagement){};
    for (const auto [isOurs, i] : MergeParts(read(versions.before), ours, theirs, Namesakes::Forbidden, disputes)) {
        const size_t byte = i < std::size(kFamilies) ? kFamilies[i].byte : i - std::size(kFamilies);
        settings[byte] |= uint8_t((isOurs ? ours : theirs)[i].content[0]);
    }
    return ReplaceFile(versions.theirs + file, AsText(settings));
}

void Fill(HWND dialog) {
    if (!MayChangeServerFile(kEventManagementFile, GetParent(dialog))) EndDialog(dialog, IDCANCEL);
    gShown = ReadWholeFile(kEventManagementFile).value_or("");
    for (int row = 0; row < std::ssize(kFamilies); ++row) {
        const int flags = EventOptions(kFamilies[row].kinds[0]);
        CheckDlgButton(dialog, kFirstRecordBox + row, flags & kEventRecorded);
        CheckDlgButton(dialog, kFirstAlertBox + row, flags & kEventAlerts);
    }
}

bool Store(HWND dialog) {
    if (!MayChangeServerFile(kEventManagementFile, dialog)) return false;
    auto settings = gEventManagement;
    for (int row = 0; row < std::ssize(kFamilies); ++row) {
        const auto& [byte, shift, name, kinds] = kFamilies[row];
        // Only what is recorded can alert.
        const int flags = IsDlgButtonChecked(dialog, kFirstAlertBox + row)    ? kEventRecorded | kEventAlerts
                          : IsDlgButtonChecked(dialog, kFirstRecordBox + row) ? kEventRecorded
                                                                              : 0;
        settings[byte] = uint8_t((settings[byte] & ~((kEventRecorded | kEventAlerts) << shift)) | flags << shift);
    }
    MarkServerFileEdited(kEventManagementFile, gShown);
    if (!ReplaceFile(kEventManagementFile, AsText(settings))) {
        ComplainNotWritten(dialog, kEventManagementFile);
        return false;
    }
    gEventManagement = settings;
    QueueFileUploadAs(kEventManagementFile, "");
    return true;
}

}  // namespace

int EventOptions(EventKind kind) {
    const Family& family =
        *std::ranges::find_if(kFamilies, [=](const Family& row) { return std::ranges::count(row.kinds, kind) > 0; });
    return gEventManagement[family.byte] >> family.shift;
}

void RegisterEventSettings() {
    SetServerFileMerger(kEventManagementFile, MergeSettingsOfEvents);
    RegisterDialog("EVENTMANAGEMENT", OptionDialogProc<Fill, Store, Fields::Text>);
}
