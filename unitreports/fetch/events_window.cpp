// EVENTLIST: the events that one unit, or several, have stored. Their answers fill the list.
#include "alerts/events/alarm_lists.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapobjects/objects/document_name.h"
#include "model/login_steps.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/table_rows.h"
#include "shell/view/file_choosers.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"
#include "unitreports/fetch/event_log.h"

namespace {

constexpr int kList = 155, kFetchButton = 361, kGroupButton = 403, kStopButton = 287, kMoveButton = 1437,
              kSaveButton = 1020;
constexpr int kAllDays = 1143, kChosenDays = 1679, kDaysCombo = 363, kSystemOnlyBox = 1168;

// They rest while events come in.
void EnableFetching(HWND window, bool enable) {
    for (const int id : {kFetchButton, kGroupButton, kSystemOnlyBox, kAllDays, kChosenDays})
        EnableDlgItem(window, id, enable);
    EnableDlgItem(window, kDaysCombo, enable && IsDlgButtonChecked(window, kChosenDays));
}

void MakeReady(HWND window, int) {
    EnableFetching(window, true);
}

void Open(HWND window, int track) {
    for (const int days : {1, 2, 3, 4, 5, 10, 20, 30})
        AddComboItem(GetDlgItem(window, kDaysCombo), Format(days == 1 ? "%d Day" : "%d Days", days), days);
    SendDlgItemMessage(window, kDaysCombo, CB_SETCURSEL, 0);
    CheckDlgButton(window, kAllDays, true);
    MakeReady(window, track);
}

void Fetch(HWND window, int track) {
    if (!HasServingPort(track) || !ConfirmAirTimeCost(AirTimeWarning::FetchEvents, track)) return;
    EnableFetching(window, false);
    StartEventFetch(track, IsDlgButtonChecked(window, kSystemOnlyBox));
    SetFocus(GetDlgItem(window, kStopButton));
}

void FetchFromGroup(HWND window, int) {
    const bool systemOnly = IsDlgButtonChecked(window, kSystemOnlyBox);
    PickUnits(window, {.name = "BROADCASTFETCHEVENT",
                       .ackType = kEventPageType,
                       .warning = AirTimeWarning::GroupFetchEvents,
                       .send = [systemOnly](int unit) { StartEventFetch(unit, systemOnly); },
                       .otherButton = [](int) { StopEventFetch(); }});
}

void Stop(HWND window, int track) {
    StopEventFetch();
    MakeReady(window, track);
}

// Vehicle, time, event, speed and place. Old units store no speed.
void DrawEvent(const DRAWITEMSTRUCT& item) {
    std::vector<std::string> parts = SplitFields(GetItemText(item.hwndItem, item.itemID), ';');
    if (parts.size() == 4) parts.insert(parts.end() - 1, "");
    std::vector<TableCell> cells;
    for (const std::string& part : parts) cells.push_back({Trimmed(part.starts_with(" -> ") ? part.substr(4) : part)});
    DrawTableRow(item, cells);
}

bool OnMessage(HWND window, int, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithColumns(window, kList, message, lParam);
    if (message == WM_TIMER) NoteMissingEvents(window, int(wParam));
    if (message == WM_DRAWITEM) DrawEvent(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    if (message == WM_COMMAND && wParam == MAKEWPARAM(kList, LBN_DBLCLK)) GoToPlaceOfRow(window, GoTo::InView);
    return message == WM_DRAWITEM;
}

}  // namespace

bool SaveEventListToFile(HWND list) {
    const std::string path = ChooseFileToSave(gMainWindow, kEventFiles, ProposedFromObjectFile());
    if (path.empty()) return false;
    std::string text;
    for (int row = 0; row < SendMessage(list, LB_GETCOUNT); ++row) text += GetItemText(list, row) + "\r\n";
    if (text.empty()) return true;
    File file(path, FileMode::Append);
    const size_t sizeBefore = file.Size();
    return ShowIfWritten(path, file.Write(text), sizeBefore);
}

void RegisterEventListWindow() {
    SetStep(LinkDownStep::StopEventFetch, [] { Stop(FindDialog("EVENTLIST"), -1); });  // its next page would not come
    RegisterUnitDialog(
        {.name = "EVENTLIST",
         .scope = UnitDialogScope::OneUnit,
         .open = Open,
         .buttons = {{kFetchButton, Fetch},
                     {kGroupButton, FetchFromGroup},
                     {kStopButton, Stop},
                     {kAllDays, MakeReady},
                     {kChosenDays, MakeReady},
                     {kMoveButton, [](HWND window, int) { GoToPlaceOfRow(window); }},
                     {kSaveButton, [](HWND window, int) { SaveEventListToFile(GetDlgItem(window, kList)); }}},
         .other = OnMessage,
         .close = [](HWND, int) { StopEventFetch(); },
         .outlastsStop = true,
         .acknowledged = MakeReady});
}
