// DOWNLOADAPPLICATION: chooses the units that get the application, and shows how far each has come.
#include "base/files.h"
#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/file_choosers.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kTemplate[] = "DOWNLOADAPPLICATION";
constexpr int kFileName = 151, kUnitList = 156, kProgressList = 181;
constexpr int kRowHeight = 26;

void AddRow(HWND list, int track) {
    SendMessage(list, LB_SETITEMDATA, SendMessage(list, LB_ADDSTRING, 0, gTracks[track].name), track);
}

void SelectUnit(HWND window, int track, bool selected) {
    const HWND list = GetDlgItem(window, kUnitList);
    if (const int row = FindRowByData(list, track); row != LB_ERR) SendMessage(list, LB_SETSEL, selected, row);
}

void Fill(HWND window, int) {
    SetDlgItemText(window, kFileName, FileNamePart(gDownload.path));
    SendDlgItemMessage(window, kProgressList, LB_SETITEMHEIGHT, 0, kRowHeight);
    for (int track = 0; track < gTrackCount; ++track)
        if (IsActiveUnit(track)) AddRow(GetDlgItem(window, kUnitList), track);
    for (const auto& [track, unit] : gDownload.units) {
        if (unit.stage != UnitDownload::Done) SelectUnit(window, track, true);
        if (unit.stage != UnitDownload::Offered) AddRow(GetDlgItem(window, kProgressList), track);
    }
}

void Send(HWND window, int) {
    const std::vector<int> tracks = SelectedUnits(window, kUnitList);
    if (tracks.empty()) return ShowListRequiredMessage(window);
    if (!StartDownloads(tracks))
        MessageBox(window, Format(Translate("%s could not be read"), gDownload.path), "", MB_ICONWARNING);
}

void Paint(HDC dc, const RECT& rect, COLORREF colour) {
    const HBRUSH brush = CreateSolidBrush(colour);
    FillRect(dc, &rect, brush);
    DeleteObject(brush);
}

// The name and the count of bytes, over a bar.
void DrawProgress(const DRAWITEMSTRUCT& item) {
    constexpr int kMargin = 4, kBarHeight = 4;
    Paint(item.hDC, item.rcItem, RGB(255, 255, 255));
    const auto found = gDownload.units.find(int(item.itemData));
    if (int(item.itemID) < 0 || found == gDownload.units.end()) return;
    const UnitDownload& unit = found->second;
    RECT text{item.rcItem.left + kMargin, item.rcItem.top + 2, item.rcItem.right - kMargin,
              item.rcItem.bottom - kBarHeight - kMargin};
    RECT bar{text.left, text.bottom + 1, text.right, text.bottom + 1 + kBarHeight};
    Paint(item.hDC, bar, RGB(0xDB, 0xEA, 0xFE));
    const int done = int(int64_t{bar.right - bar.left} * unit.confirmed / gDownload.size);
    if (gHebrew)
        bar.left = bar.right - done;
    else
        bar.right = bar.left + done;
    Paint(item.hDC, bar, unit.stage == UnitDownload::Done ? RGB(0x16, 0xA3, 0x4A) : RGB(0x25, 0x63, 0xEB));
    SetBkMode(item.hDC, TRANSPARENT);
    SetTextColor(item.hDC, RGB(0x1F, 0x29, 0x37));
    DrawText(item.hDC, gTracks[found->first].name, -1, &text,
             DT_SINGLELINE | DT_NOPREFIX | (gHebrew ? DT_RIGHT : DT_LEFT));
    DrawText(item.hDC, Format("%d / %d", unit.confirmed, gDownload.size), -1, &text,
             DT_SINGLELINE | (gHebrew ? DT_LEFT : DT_RIGHT));
}

bool OnOtherMessage(HWND, int, UINT message, WPARAM, LPARAM lParam) {
    if (message == WM_DRAWITEM) DrawProgress(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    return message == WM_DRAWITEM;
}

}  // namespace

void OpenDownloadWindow(int track) {
    SelectUnit(CreateRegisteredDialog(kTemplate, gMainWindow), track, true);
}

void ChooseUnitApplicationFile(int track) {
    const std::string path = ChooseFileToOpen(gMainWindow, kUnitApplicationFiles);
    if (path.empty()) return;
    // One may have been started while the operator was choosing.
    if (!IsDownloadActive()) gDownload = {path, 0, {}};
    OpenDownloadWindow(track);
}

void ShowDownloadProgress(int track) {
    const HWND window = FindDialog(kTemplate), rows = GetDlgItem(window, kProgressList);
    if (!window) return;
    if (!gDownload.units.contains(track)) {
        SendMessage(rows, LB_RESETCONTENT);
        return;
    }
    const UnitDownload& unit = gDownload.units.at(track);
    if (unit.confirmed == 0 && FindRowByData(rows, track) == LB_ERR) AddRow(rows, track);
    InvalidateRect(rows, nullptr, false);
    if (unit.stage != UnitDownload::Done) return;
    SelectUnit(window, track, false);
    if (SendDlgItemMessage(window, kUnitList, LB_GETSELCOUNT) == 0 && !IsDownloadActive()) CloseUnitWindow(window);
}

void RegisterApplicationDownload() {
    RegisterUnitDialog({.name = kTemplate,
                        .scope = UnitDialogScope::Fleet,
                        .open = Fill,
                        .buttons = {{IDOK, Send}},
                        .other = OnOtherMessage});
    SetUnitMessageHandler(kNewApplicationType, 20, HandleNewApplicationAck);
    SetUnitMessageHandler(kApplicationPageType, 20, HandleApplicationPageReply);
}
