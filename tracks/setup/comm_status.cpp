// Two lists side by side: the icons, and two lines of text for each track.
#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/table_rows.h"
#include "shell/ui/window_helpers.h"
#include "tracks/register.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/track_combo.h"
#include "tracks/track_messages.h"

namespace {

constexpr int kIconList = 140, kTextList = 147;
constexpr int kRowHeight = 33, kHeightWithoutRows = 63, kTextFirstReceiverState = 805;

std::vector<int> gRowTracks;

std::string AdvanceCommStatusIcon(uint8_t state, const std::string& icon) {
    int step = -1;
    if (state == kReceiverSilent) return "DeadMan";
    if (state != kReceiverNoFix && state != kReceiverTracking) return icon;
    const char* format = state == kReceiverNoFix ? "LookMan%d" : "Man%d";
    Scan(icon, format, step);
    return Format(format, (step + 1) % (state == kReceiverNoFix ? 2 : 3));
}

bool BelongsInList(int track) {
    return IsTrack(track) && gTracks[track].kind != kHistoryTrack && gTrackActivity[track].IsActive();
}

// -1 for a track without one.
int RowOf(int track) {
    const auto found = std::ranges::find(gRowTracks, track);
    return found == gRowTracks.end() ? -1 : int(found - gRowTracks.begin());
}

void RewriteRow(HWND dialog, int row) {
    const uint8_t state = gTrackActivity[gRowTracks[row]].fixSource;
    const HWND icons = GetDlgItem(dialog, kIconList);
    ReplaceListItemText(icons, row, AdvanceCommStatusIcon(state, GetItemText(icons, row)));
    ReplaceListItemText(GetDlgItem(dialog, kTextList), row,
                        NameAndSource(gRowTracks[row]) + '\n' + LoadResString(kTextFirstReceiverState + state));
}

void AppendRow(HWND dialog, int track) {
    for (const int list : {kIconList, kTextList}) AddListRow(dialog, list, "", track);
    gRowTracks.push_back(track);
    RewriteRow(dialog, int(gRowTracks.size()) - 1);
}

// As high as its rows, as far as the screen allows.
void FitWindow(HWND dialog) {
    const RECT screen = GetWorkArea();
    const int rows = std::min(int(gRowTracks.size()), RectHeight(screen) * 3 / 4 / kRowHeight);
    const int height = kRowHeight * rows + kHeightWithoutRows;
    RECT frame{};
    GetWindowRect(dialog, &frame);
    if (RectHeight(frame) == height) return;
    MoveWindow(dialog, frame.left, std::min<int>(frame.top, screen.bottom - height), RectWidth(frame), height);
    for (const int id : {kIconList, kTextList, IDCANCEL}) {
        RECT place = PlaceInParent(GetDlgItem(dialog, id));
        place.bottom += height - RectHeight(frame);
        if (id == IDCANCEL) place.top += height - RectHeight(frame);
        MoveWindow(GetDlgItem(dialog, id), place.left, place.top, RectWidth(place), RectHeight(place));
    }
}

void Fill(HWND dialog) {
    gRowTracks.clear();
    for (const int list : {kIconList, kTextList}) SendDlgItemMessage(dialog, list, LB_RESETCONTENT);
    for (int track = 0; track < gTrackCount; ++track)
        if (BelongsInList(track)) AppendRow(dialog, track);
    FitWindow(dialog);
}

void Remove(HWND dialog, int track) {
    const int row = RowOf(track);
    if (row < 0) return;
    gRowTracks.erase(gRowTracks.begin() + row);
    for (const int list : {kIconList, kTextList}) SendDlgItemMessage(dialog, list, LB_DELETESTRING, row);
    FitWindow(dialog);
}

void Refresh(HWND dialog, int track) {
    if (track >= 0) {
        if (!BelongsInList(track)) return Remove(dialog, track);
        if (const int row = RowOf(track); row >= 0) return RewriteRow(dialog, row);
        AppendRow(dialog, track);
        return FitWindow(dialog);
    }
    size_t active = 0;
    for (int other = 0; other < gTrackCount; ++other) active += BelongsInList(other);
    if (active != gRowTracks.size() || !std::ranges::all_of(gRowTracks, BelongsInList)) return Fill(dialog);
    for (int row = 0; row < std::ssize(gRowTracks); ++row) RewriteRow(dialog, row);
}

void DrawCell(const DRAWITEMSTRUCT& item) {
    const std::string text = GetItemText(item.hwndItem, item.itemID);
    RECT cell = item.rcItem;
    if (item.CtlID == kIconList) {
        const HBITMAP icon = LoadBitmap(text);
        const SIZE size = GetBitmapSize(icon);
        DrawBitmap(item.hDC, (cell.left + cell.right - size.cx) / 2, (cell.top + cell.bottom - size.cy) / 2, icon);
        DeleteObject(icon);
        return;
    }
    InflateRect(&cell, -4, -1);
    cell.bottom = (cell.top + cell.bottom) / 2 + 1;
    for (const std::string& line : SplitFields(text, '\n')) {
        const ScopedObject font(item.hDC, CreateFont(-12, cell.top < item.rcItem.top + 2 ? FW_BOLD : FW_NORMAL));
        DrawCellText(item.hDC, cell, line, GetSysColor(COLOR_WINDOWTEXT));
        OffsetRect(&cell, 0, RectHeight(cell) - 2);
    }
}

INT_PTR TrackCommStatusDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            gTrackCommStatusWindow = dialog;
            for (const int list : {kIconList, kTextList}) PrepareTrackColumn(GetDlgItem(dialog, list), kRowHeight);
            Fill(dialog);
            return TRUE;
        case kTrackChangedMessage: Refresh(dialog, int(wParam)); return TRUE;
        case WM_DRAWITEM: DrawCell(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND: return LOWORD(wParam) == IDCANCEL && DestroyWindow(dialog);
        case WM_DESTROY: gTrackCommStatusWindow = nullptr; return FALSE;
        default: return FALSE;
    }
}

}  // namespace

void RegisterCommStatus() {
    RegisterDialog("TRACKQSTAT", TrackCommStatusDialogProc);
}
