// MESSAGELIST: the messages that a unit has kept. ZPUREGIONSTATUS: what it holds of regions and routes.
#include "base/files.h"
#include "base/text.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/field_table.h"
#include "unitcommands/lists/entity_listing.h"
#include "unitcommands/register.h"

namespace {

constexpr int kMessageList = 155, kIgnoreButton = 287, kSaveButton = 1020;
constexpr int kForwardButton = 510, kRouteField = 1213, kBackwardButton = 1215;

constexpr Field kRegionStatus[] = {SignedField(1138, 10, 32), U16Field(1139, 14), U16Field(1140, 16),
                                   U16Field(1141, 18),        U16Field(1212, 20), U8Field(1216, 22),
                                   CheckField(1238, 32, 1),   U8Field(1217, 45),  U16Field(1214, 46)};

void SaveMessages(HWND window, int track) {
    const std::string file = TrackFileName(gTracks[track].name, "m.txt");
    const HWND list = GetDlgItem(window, kMessageList);
    for (int row = 0; row < SendMessage(list, LB_GETCOUNT); ++row)
        if (!AppendTextLine(file, GetItemText(list, row))) return ComplainNotWritten(window, file);
}

void FillRegionStatus(HWND window, const UnitMessageView& report) {
    FillForm(window, kRegionStatus, report);
    SetDlgItemText(window, kRouteField, ConvertToDisplayOrder(report.text(23, 9)));
    CheckDlgButton(window, report.u8(32) & 1 ? kBackwardButton : kForwardButton, true);
}

// The parameter points to the report.
INT_PTR UnitRegionStatusDialogProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) FillRegionStatus(window, *reinterpret_cast<const UnitMessageView*>(lParam));
    if (message == WM_COMMAND && LOWORD(wParam) == IDCANCEL) DestroyWindow(window);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

}  // namespace

void RegisterUnitReportWindows() {
    RegisterUnitDialog(
        {.name = "MESSAGELIST",
         .scope = UnitDialogScope::OneUnit,
         .buttons = {{kIgnoreButton, [](HWND, int) { gIgnoreMessageList = true; }}, {kSaveButton, SaveMessages}},
         .outlastsStop = true});
    RegisterDialog("ZPUREGIONSTATUS", UnitRegionStatusDialogProc);
}
