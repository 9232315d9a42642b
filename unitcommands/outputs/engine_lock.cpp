// ENGINELOCK for the fleet, ENGINERELEASE for one vehicle.
#include "unitcommands/outputs/engine_lock.h"

#include <set>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/login_steps.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/list_window.h"
#include "shell/windows/time_picker.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kLockWindow[] = "ENGINELOCK";
constexpr int kReleasedList = 2167, kLockedList = 2168, kDatePicker = 1524, kTimePicker = 1525, kCode = 1460;
constexpr int kLockButton = 1137, kReleaseButton = 2159;

// The vehicles that have not acknowledged an order yet. They acknowledge every other text for their terminals too.
std::set<int> gOrdered;

// The code that the operator reads to a driver must be the one the unit expects, and only its maker knows the rule.
// So the codes come from a file with lines "YYMMDD,unit number,code"; unit 0 stands for the whole fleet.
std::string EngineReleaseCode(uint32_t day, uint32_t unitNumber) {
    const std::tm date = ShownTime(day);
    const std::string key = Format("%02d%02d%02d,%lu,", date.tm_year % 100, date.tm_mon + 1, date.tm_mday, unitNumber);
    for (const std::string& line : LinesOf("releasecodes"))
        if (line.starts_with(key)) return line.substr(key.size());
    return {};
}

void AskEngineLocks() {
    for (int track = 0; track < gTrackCount; ++track)
        if (IsActiveUnit(track)) RequestUnitInputs(track);
}

void OpenLock(HWND window, int) {
    gOrdered.clear();
    SendDlgItemMessage(window, kDatePicker, DTM_SETFORMAT, 0, gDateOrderAmerican ? "MM/dd/yyyy" : "dd/MM/yyyy");
    for (const int picker : {kDatePicker, kTimePicker}) SetPickerTime(window, picker, CurrentUnixTime());
    SetDlgItemText(window, kCode, EngineReleaseCode(CurrentUnixTime(), 0));
    AskEngineLocks();
}

// An answer that nobody waits for any more would open a window of its own.
void WithdrawRequests(HWND, int) {
    for (int track = 0; track < gTrackCount; ++track) WithdrawInputsRequest(track);
}

void Give(HWND window, int list, const std::string& order) {
    for (const int track : SelectedUnits(window, list)) {
        if (!CanQueueFor(track)) continue;
        QueuePacketRelayText(track, order);
        gOrdered.insert(track);
    }
}

void Lock(HWND window, int) {
    const std::tm time = PickedClock(window, kDatePicker, kTimePicker);
    const std::string order = Format("Lock,%02d%02d%02d%02d%02d%02d", time.tm_year % 100, time.tm_mon + 1, time.tm_mday,
                                     time.tm_hour, time.tm_min, time.tm_sec);
    Give(window, kReleasedList, order);
}

// The lists are sorted by name, and thousands of units may answer at once.
int RowOf(HWND list, int track) {
    const std::string& name = gTracks[track].name;
    const int count = SendMessage(list, LB_GETCOUNT);
    int row = 0;
    for (int end = count; row < end;) {
        const int middle = (row + end) / 2;
        CompareNoCase(GetItemText(list, middle), name) < 0 ? row = middle + 1 : end = middle;
    }
    for (; row < count && EqualsNoCase(GetItemText(list, row), name); ++row)
        if (SendMessage(list, LB_GETITEMDATA, row) == track) return row;
    return LB_ERR;
}

void DeselectUnitInLockLists(HWND window, int track) {
    for (const HWND list : {GetDlgItem(window, kLockedList), GetDlgItem(window, kReleasedList)})
        if (const int row = RowOf(list, track); row != LB_ERR) SendMessage(list, LB_SETSEL, FALSE, row);
}

// The lists follow what the unit says of its engine.
void TakeAcknowledgement(HWND window, int track) {
    if (gOrdered.erase(track)) DeselectUnitInLockLists(window, track);
    RequestUnitInputs(track);
}

void OpenRelease(HWND window, int track) {
    if (gUserIsAdmin) SetDlgItemText(window, kCode, EngineReleaseCode(CurrentUnixTime(), gTracks[track].unitNumber));
}

}  // namespace

bool ShowUnitInEngineLockLists(int track) {
    const HWND window = FindDialog(kLockWindow);
    if (!window) return false;
    const bool locked = gTrackActivity[track].engineLocked;
    const HWND list = GetDlgItem(window, locked ? kLockedList : kReleasedList);
    const HWND other = GetDlgItem(window, locked ? kReleasedList : kLockedList);
    SendMessage(other, LB_DELETESTRING, RowOf(other, track));
    if (RowOf(list, track) == LB_ERR) AddListRow(list, gTracks[track].name, track);
    return true;
}

void RegisterEngineLockWindows() {
    // While the link is lost a colleague may lock or release them. They are listed again as they answer.
    SetStep(LinkDownStep::EmptyEngineLists, [] {
        for (const int list : {kReleasedList, kLockedList})
            SendDlgItemMessage(FindDialog(kLockWindow), list, LB_RESETCONTENT);
    });
    SetStep(LoginStep::AskEngineLocks, [] {
        if (FindDialog(kLockWindow)) AskEngineLocks();
    });
    RegisterUnitDialog({.name = kLockWindow,
                        .scope = UnitDialogScope::Fleet,
                        .open = OpenLock,
                        .buttons = {{kLockButton, Lock},
                                    {kReleaseButton, [](HWND window, int) { Give(window, kLockedList, "Unlock"); }}},
                        .close = WithdrawRequests,
                        .ackType = kPacketRelayType,
                        .acknowledged = TakeAcknowledgement});
    RegisterUnitDialog(
        {.name = "ENGINERELEASE",
         .open = OpenRelease,
         .buttons = {{kReleaseButton, [](HWND, int track) { QueuePacketRelayText(track, "Dremo,Emergency,Clear"); }}}});
}
