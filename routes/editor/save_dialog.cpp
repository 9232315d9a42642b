// ROUTECONTROL: what a unit does when it leaves the route and when it returns. Its Save writes the route's file.
#include "base/files.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "routes/editor/editor.h"
#include "routes/route_tools.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"

namespace {

enum : int { kNameText = 150, kDistanceField = 1057, kStopCountText = 1207, kPointCountText = 1208 };

struct AlertBox {
    int id;
    RouteAlertFlag flag;
    int excludes = 0;
};
constexpr AlertBox kBoxes[] = {
    {1093, kDeviationEvent},           {1095, kDeviationHistory}, {1098, kDeviationPosition, 1099},
    {1099, kDeviationEmergency, 1098}, {2000, kReturnEvent},      {2001, kReturnPosition, 2002},
    {2002, kReturnEmergency, 2001},
};

struct Saving {
    std::string path;
    Route route;
};

void Fill(HWND dialog, Saving& saving) {
    if (const std::optional<Route> old = ReadRouteFile(saving.path)) saving.route.header = old->header;
    const RouteFileHeader& header = saving.route.header;
    SetDlgItemText(dialog, kNameText, FileNamePart(saving.path));
    SetDlgItemInt(dialog, kPointCountText, saving.route.points.size());
    SetDlgItemInt(dialog, kStopCountText, saving.route.stops.size());
    if (header.alertDistance != 0) SetDlgItemInt(dialog, kDistanceField, header.alertDistance);
    for (const AlertBox& box : kBoxes) CheckDlgButton(dialog, box.id, header.alertFlags & box.flag);
}

bool Write(HWND dialog, Saving& saving) {
    WriteWaitingRoutes(true);
    RouteFileHeader& header = saving.route.header;
    header.name = WithoutExtension(FileNamePart(saving.path)).substr(0, kMaxRouteName);
    header.serial = NextRouteSerial(header.serial);
    if (!GetDlgItemText(dialog, kDistanceField).empty())
        header.alertDistance = uint16_t(std::clamp<int32_t>(GetDlgItemInt(dialog, kDistanceField), 0, UINT16_MAX));
    for (const AlertBox& box : kBoxes)
        header.alertFlags = (header.alertFlags & ~box.flag) | (IsDlgButtonChecked(dialog, box.id) ? box.flag : 0);
    const bool written = WriteRouteFile(saving.path, saving.route);
    if (!written) ComplainNotWritten(dialog, saving.path);
    return written;
}

INT_PTR RouteControlDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        SendDlgItemMessage(dialog, kDistanceField, EM_LIMITTEXT, 5);
        Fill(dialog, *reinterpret_cast<Saving*>(lParam));
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    for (const AlertBox& box : kBoxes)
        if (box.id == id && box.excludes && IsDlgButtonChecked(dialog, id)) CheckDlgButton(dialog, box.excludes, false);
    if (id == IDCANCEL || (id == IDOK && Write(dialog, *reinterpret_cast<Saving*>(GetWindowLong(dialog, DWL_USER)))))
        EndDialog(dialog, id);
    return TRUE;
}

}  // namespace

void RunRouteControlDialog(const std::string& path) {
    const RouteHeld held;
    Saving saving{path, {gRouteHeader, gRoutePoints, ArrangedStops(gCheckPoints)}};
    if (DialogBoxParam("ROUTECONTROL", gMainWindow, RouteControlDlgProc, &saving) != IDOK) return;
    gRouteHeader = saving.route.header;
    gCurrentRouteFile = path;
    gRouteEdit = {.loaded = true};
    ShowInTitle("Current Route:  " + FileNamePart(path));
    CloseRouteEditor();
}
