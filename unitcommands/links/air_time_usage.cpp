// AIRTIMEUSAGE gives a group of units their monthly allowance of data; AIRTIMEUSAGEREAD shows what one has used.
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/ui/field_helpers.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr size_t kLength = 22;
constexpr int kGroupButton = 403, kAllowed = 1411, kRealert = 1412, kFirstAddress = 1699, kSecondAddress = 1700;

constexpr Field kFields[] = {U16Field(kAllowed, 10), U16Field(kRealert, 12), AddressField(kFirstAddress, 14).Optional(),
                             AddressField(kSecondAddress, 18).Optional()};

// What was sent last.
constexpr char kFile[] = "AirTime.ini";
constexpr size_t kFileLength = 29;
constexpr Field kFileFields[] = {U16Field(kAllowed, 0).Optional(), U16Field(kRealert, 2).Optional(),
                                 TextField(kFirstAddress, 4, 25)};

void Open(HWND window, int) {
    FillForm(window, kFileFields, ReadWholeFile(kFile).value_or(""));
}

void SendToGroup(HWND window, int) {
    if (GetDlgItemText(window, kAllowed).empty()) return RefuseField(window, kAllowed, "Allowed KB is missing!!");
    UnitMessage command = BlankUnitMessage(kAirTimeUsageType, kLength), record(kFileLength);
    if (!ReadForm(window, kFields, command)) return;
    ReadForm(window, kFileFields, record);
    PickUnits(window, {.name = "BROADCASTAIRTIMEUSAGE",
                       .ackType = kAirTimeUsageType,
                       .send = SendingNow(command),
                       .sent = [record] { ReplaceFile(kFile, UnitMessageView(record).bytes()); }});
}

}  // namespace

void RegisterAirTimeUsageWindows() {
    RegisterUnitDialog({.name = "AIRTIMEUSAGE",
                        .scope = UnitDialogScope::Fleet,
                        .open = Open,
                        .buttons = {{kGroupButton, SendToGroup}}});
    RegisterUnitDialog({.name = "AIRTIMEUSAGEREAD"});
}
