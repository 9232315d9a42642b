// GPSHELTH.
#include "unitcommands/status/gps_health.h"

#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr char kWindow[] = "GPSHELTH";
constexpr int kSatelliteList = 155, kInView = 1103, kSignal = 1411, kReceiver = 462, kLamp = 2020, kAgainButton = 1187;

// 10 i32 status; 14 mask of the satellites in view; 18 an f32 for each. The long form adds the last two.
constexpr size_t kFirstValue = 18, kSignalOffset = 82, kReceiverOffset = 83, kLongLength = 84;

constexpr const char* kFaults[] = {"Check antenna!!!!", "Cycling GPS!!!!", "GPS Off!!!!", "No GPS!!!!"};  // -1 on
constexpr const char* kReceivers[] = {"TSIP", "SiRF", "Zodiac", "SiRF192", "TSIP8N1"};

// Each with the dBm from which it is lit.
constexpr std::pair<int, int> kBars[] = {{2015, -54}, {2016, -64}, {2017, -69}, {2018, -74},
                                         {2019, -79}, {2021, -84}, {2022, -89}, {2023, -99}};
constexpr COLORREF kLit = RGB(0, 255, 0), kFault = RGB(255, 0, 0), kDark = RGB(200, 200, 200);

void Draw(HWND window, int track, const DRAWITEMSTRUCT& item) {
    static const HFONT bold = CreateFont(16, FW_BOLD);
    const auto* bar = std::ranges::find(kBars, item.CtlID, &std::pair<int, int>::first);
    COLORREF colour = GetDlgItemInt(window, kInView) == 0 ? kFault : kDark;
    // A signal of 0 was never reported.
    if (bar != std::end(kBars))
        colour = gTrackActivity[track].rssi && gTrackActivity[track].rssi >= bar->second ? kLit : kDark;

    const ScopedDCState state(item.hDC);
    const HBRUSH brush = CreateSolidBrush(colour);
    RECT place = item.rcItem;
    FillRect(item.hDC, &place, brush);
    DeleteObject(brush);
    if (bar != std::end(kBars)) FrameRect(item.hDC, &place, GetSysColorBrush(COLOR_WINDOWTEXT));
    SelectObject(item.hDC, bold);
    SetBkMode(item.hDC, TRANSPARENT);
    SetTextColor(item.hDC, RGB(0, 0, 0));
    DrawText(item.hDC, GetWindowText(item.hwndItem), -1, &place, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
}

bool OnMessage(HWND window, int track, UINT message, WPARAM, LPARAM lParam) {
    if (message == WM_DRAWITEM) Draw(window, track, *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    return message == WM_DRAWITEM;
}

void ListSatellites(HWND window, const UnitMessageView& report) {
    const int32_t status = report.i32(10);
    const uint32_t mask = report.u32(14);
    SendDlgItemMessage(window, kSatelliteList, LB_RESETCONTENT);
    size_t at = kFirstValue;
    for (int satellite = 1; status >= 0 && satellite <= 32 && at < kSignalOffset; ++satellite) {
        if (!(mask >> (satellite - 1) & 1)) continue;
        AddListRow(window, kSatelliteList, Format("sat  %d: %.1f", satellite, report.f32(at)), satellite);
        at += sizeof(float);
    }
    SetDlgItemInt(window, kInView, SendDlgItemMessage(window, kSatelliteList, LB_GETCOUNT));
    const bool isFault = status < 0 && status >= -std::ssize(kFaults) && mask == 0;
    SetDlgItemText(window, kLamp, isFault ? kFaults[-status - 1] : "");
}

// The open window follows the track list.
void ShowGpsHealth(int, const UnitMessageView& report, int track) {
    if (report.size() == kLongLength) gTrackActivity[track].rssi = report.i8(kSignalOffset);
    if (!TakeAnswer(track, kGpsHealthType)) return;
    HWND window = FindDialog(kWindow);
    if (track != gGpsHealthTrack && !(window && MayShowUnit(window, track))) return;
    if (track == gGpsHealthTrack) gGpsHealthTrack = -1;
    if (!window) window = OpenUnitWindow(track, kWindow);
    if (TrackOfUnitWindow(window) != track)
        for (const int stale : {kSignal, kReceiver}) SetDlgItemText(window, stale, "");
    RegisterUnitWindow(track, kWindow, window);

    if (report.size() == kLongLength) {
        SetDlgItemInt(window, kSignal, gTrackActivity[track].rssi);
        if (const size_t kind = report.u8(kReceiverOffset); kind < std::size(kReceivers))
            SetDlgItemText(window, kReceiver, kReceivers[kind]);
    }
    ListSatellites(window, report);
    RedrawDlgItem(window, kLamp);
    for (const auto& [bar, from] : kBars) RedrawDlgItem(window, bar);
}

}  // namespace

void RequestGpsHealth(int track) {
    if (SendShortUnitCommand(track, kAskGpsHealthType)) gGpsHealthTrack = track;
}

void RegisterGpsHealthWindow() {
    RegisterUnitDialog({.name = kWindow,
                        .scope = UnitDialogScope::OneUnit,
                        .buttons = {{kAgainButton, Asking(kAskGpsHealthType)}},
                        .other = OnMessage});
    SetUnitMessageHandler(kGpsHealthType, kLongLength, ShowGpsHealth);
}
