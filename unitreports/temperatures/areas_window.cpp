// REFHEBAREA: temperature and humidity in each area of the selected refrigerated vehicle.
#include "base/scan.h"
#include "model/language.h"
#include "model/readings.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/windows/unit_windows.h"
#include "unitreports/register.h"
#include "unitreports/temperatures/readings.h"

namespace {

constexpr char kWindow[] = "REFHEBAREA";
constexpr int kAreaList = 155;
constexpr int kRowHeight = 20;
constexpr int kColumnEdges[] = {2, 84, 142, 184};  // in dialog units, as the heads have them

// It comes with the choice of a vehicle, and leaves the keyboard to the vehicle list.
void Open(HWND window, int) {
    SendDlgItemMessage(window, kAreaList, LB_SETITEMHEIGHT, 0, kRowHeight);
    for (int sensor = 0; sensor < kTemperatureSensors; ++sensor)
        SendDlgItemMessage(window, kAreaList, LB_ADDSTRING, 0, LPARAM{sensor});
    ShowWindow(window, SW_SHOWNA);
}

void DrawArea(HWND window, int track, const DRAWITEMSTRUCT& item) {
    const int sensor = int(item.itemData);
    const TemperatureReading& reading = gTrackActivity[track].temperatures[sensor];
    const std::string& name = SensorName(track, sensor);
    const std::string cells[] = {name.empty() ? Format("Temp%d", sensor + 1) : name,
                                 reading.value == kNoTemperature ? "" : Format("%.1lf%s", reading.value, kCelsius),
                                 reading.aux1 >= 1 && reading.aux1 <= 126 ? Format("%d%%", reading.aux1) : ""};
    SetBkMode(item.hDC, TRANSPARENT);
    SetTextColor(item.hDC, GetSysColor(cells[1].empty() ? COLOR_GRAYTEXT : COLOR_WINDOWTEXT));
    for (size_t column = 0; column < std::size(cells); ++column) {
        RECT edges{kColumnEdges[column], 0, kColumnEdges[column + 1], 0};
        MapDialogRect(window, &edges);
        RECT cell{gHebrew ? item.rcItem.right - edges.right : edges.left, item.rcItem.top,
                  gHebrew ? item.rcItem.right - edges.left : edges.right, item.rcItem.bottom};
        DrawText(item.hDC, cells[column], -1, &cell,
                 DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | (gHebrew ? DT_RIGHT : DT_LEFT));
    }
}

bool RefAreaDialogProc(HWND window, int track, UINT message, WPARAM, LPARAM lParam) {
    if (message != WM_DRAWITEM || !IsTrack(track)) return false;
    DrawArea(window, track, *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    return true;
}

}  // namespace

void RefreshRefrigeratedAreas() {
    if (const HWND window = FindDialog(kWindow)) InvalidateRect(GetDlgItem(window, kAreaList), nullptr, true);
}

void RegisterRefrigeratedAreas() {
    RegisterUnitDialog({.name = kWindow, .scope = UnitDialogScope::OneUnit, .open = Open, .other = RefAreaDialogProc});
}
