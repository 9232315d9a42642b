// MESSAGELIST: the messages that a unit has kept. ZPUREGIONSTATUS: what it holds of regions and routes.
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/table_rows.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/field_table.h"
#include "unitcommands/lists/entity_listing.h"
#include "unitcommands/register.h"

namespace {

constexpr char kRegionStatusWindow[] = "ZPUREGIONSTATUS";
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

// "<date>  <time> ;  <text>"
bool DrawMessage(HWND, int, UINT message, WPARAM, LPARAM lParam) {
    if (message != WM_DRAWITEM) return false;
    const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
    const std::string text = GetItemText(item.hwndItem, item.itemID);
    const size_t end = std::min(text.find(';'), text.size());
    DrawTableRow(item, {{Trimmed(text.substr(0, end))}, {Trimmed(text.substr(std::min(end + 1, text.size())))}});
    return true;
}

}  // namespace

void ShowRegionStatus(int track, const UnitMessageView& report) {
    const HWND window = OpenInPlaceOf({kRegionStatusWindow}, track, kRegionStatusWindow);
    if (!window) return;
    SetWindowText(window, Format("%s: %s", Translate("ZPU Alerts/Routes status"), gTracks[track].name));
    FillForm(window, kRegionStatus, report);
    SetDlgItemText(window, kRouteField, ConvertToDisplayOrder(report.text(23, 9)));
    for (const int button : {kForwardButton, kBackwardButton})
        CheckDlgButton(window, button, (button == kBackwardButton) == (report.u8(32) & 1));
}

void RegisterUnitReportWindows() {
    RegisterUnitDialog(
        {.name = "MESSAGELIST",
         .scope = UnitDialogScope::OneUnit,
         .buttons = {{kIgnoreButton, [](HWND, int track) { gTrackActivity[track].awaited.messagePage = -1; }},
                     {kSaveButton, SaveMessages}},
         .other = DrawMessage,
         .outlastsStop = true});
    RegisterUnitDialog({.name = kRegionStatusWindow, .scope = UnitDialogScope::OneUnit});
}
