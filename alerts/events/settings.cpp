// EVENTMANAGEMENT: which events the organisation records, and which of those alert the operator.
#include "alerts/register.h"
#include "base/byte_reader.h"
#include "gateway/server_files.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "shell/settings/option_dialog.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kFirstRecordBox = 1168, kFirstAlertBox = 1184;

// Where a family of events has its kEventRecorded and kEventAlerts, in the order of the dialog's rows.
struct Family {
    size_t byte;
    int shift;
};
constexpr size_t kEmergencyByte = 2 + 21;
constexpr Family kFamilies[] = {
    {0, 0},               // speeding
    {0, 2},               // regions
    {1, 0},               // antenna
    {1, 2},               // idling
    {1, 4},               // engine
    {1, 6},               // inputs
    {2 + 13, 0},          // unauthorised ignition
    {kEmergencyByte, 0},  // emergencies
    {2 + 23, 0},          // tyre pressure
};

void Fill(HWND dialog) {
    if (!MayChangeServerFile(kEventManagementFile, GetParent(dialog))) EndDialog(dialog, IDCANCEL);
    auto settings = gEventManagement;
    settings[kEmergencyByte] = EmergencyOptions();
    for (int row = 0; row < std::ssize(kFamilies); ++row) {
        const int flags = settings[kFamilies[row].byte] >> kFamilies[row].shift;
        CheckDlgButton(dialog, kFirstRecordBox + row, flags & kEventRecorded);
        CheckDlgButton(dialog, kFirstAlertBox + row, flags & kEventAlerts);
    }
}

bool Store(HWND dialog) {
    if (!MayChangeServerFile(kEventManagementFile, dialog)) return false;
    auto settings = gEventManagement;
    for (int row = 0; row < std::ssize(kFamilies); ++row) {
        const auto [byte, shift] = kFamilies[row];
        // Only what is recorded can alert.
        const int flags = IsDlgButtonChecked(dialog, kFirstAlertBox + row)    ? kEventRecorded | kEventAlerts
                          : IsDlgButtonChecked(dialog, kFirstRecordBox + row) ? kEventRecorded
                                                                              : 0;
        settings[byte] = uint8_t((settings[byte] & ~((kEventRecorded | kEventAlerts) << shift)) | flags << shift);
    }
    MarkServerFileChanged(kEventManagementFile);
    if (!ReplaceFile(kEventManagementFile, AsText(settings))) {
        ComplainNotWritten(dialog, kEventManagementFile);
        return false;
    }
    gEventManagement = settings;
    QueueFileUploadAs(kEventManagementFile, "");
    return true;
}

}  // namespace

void RegisterEventSettings() {
    RegisterDialog("EVENTMANAGEMENT", OptionDialogProc<Fill, Store, Fields::Text>);
}
