// Keeps gTrailers as the server says, and lists them in TRAILERINFO: the free ones with the region they stand in, the
// hitched ones with the vehicle that pulls them.
#include "tracks/locations/trailers.h"

#include <cmath>

#include "alerts/regions/regions.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/ui/tool_bar.h"
#include "shell/ui/window_helpers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tracks/list/list.h"
#include "tracks/locations/nearest.h"

namespace {

enum : int { kFreeList = 2204, kHitchedList = 2205 };

constexpr COLORREF kFreeColor = RGB(255, 0, 0), kHitchedColor = RGB(0, 255, 0);
constexpr int kRowHeight = 24;

// Null when the table has shrunk since the list was filled.
const TrailerRecord* TrailerAt(LPARAM index) {
    return index >= 0 && index < std::ssize(gTrailers) ? &gTrailers[index] : nullptr;
}

int PullingTrack(const TrailerRecord& trailer) {
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& unit = gTrackActivity[track];
        if (gTracks[track].kind == kGatewayTrack && (unit.trailer1 == trailer.name || unit.trailer2 == trailer.name))
            return track;
    }
    return -1;
}

std::string TrailerText(const TrailerRecord& trailer) {
    if (trailer.hooked) {
        const int track = PullingTrack(trailer);
        return track < 0 ? trailer.name : trailer.name + " == " + gTracks[track].name;
    }
    const std::string region = AlertRegionNameAt(trailer.latitude, trailer.longitude);
    return region.empty() ? trailer.name : trailer.name + " <== " + region;
}

// The colour of the state is a bar at the start of the row, so that the text stays easy to read.
void DrawTrailer(const DRAWITEMSTRUCT& item) {
    const TrailerRecord* trailer = TrailerAt(item.itemData);
    if (!trailer || item.itemID < 0) return;
    constexpr int kBarWidth = 10, kGap = 6;
    BeginRow(item);
    RECT rect = item.rcItem;
    const int barLeft = gHebrew ? rect.right - kBarWidth : rect.left;
    FillSolidRect(item.hDC, {barLeft, rect.top + 1, barLeft + kBarWidth, rect.bottom - 1},
                  trailer->hooked ? kHitchedColor : kFreeColor);

    ScopedObject font(item.hDC, CreateFont(-13, FW_BOLD));
    InflateRect(&rect, -kBarWidth - kGap, 0);
    DrawText(item.hDC, TrailerText(*trailer), -1, &rect,
             DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | (gHebrew ? DT_RIGHT | DT_RTLREADING : DT_LEFT));
}

void ShowSelectedTrailer(HWND list) {
    const TrailerRecord* trailer = TrailerAt(SelectedListNumber(list));
    if (!trailer) return;
    if (trailer->hooked) return ShowAndPollUnit(PullingTrack(*trailer));
    SetMapCentre(trailer->latitude, trailer->longitude);
    RecentreOnMarkedPoint();
}

void FillTrailerLists() {
    if (!gTrailerInfoWindow) return;
    for (const int id : {kFreeList, kHitchedList}) {
        const HWND list = GetDlgItem(gTrailerInfoWindow, id);
        const LRESULT top = SendMessage(list, LB_GETTOPINDEX);
        SendMessage(list, LB_RESETCONTENT);
        for (size_t i = 0; i < gTrailers.size(); ++i)
            if (gTrailers[i].hooked == (id == kHitchedList)) AddListRow(list, gTrailers[i].name, i);
        SendMessage(list, LB_SETTOPINDEX, top);
    }
}

void TakeSavedPlace(HWND dialog) {
    const RECT saved = gTrailerInfoRect;
    RECT own{};
    GetWindowRect(dialog, &own);
    if (!IsRectEmpty(&saved) && IsRectOnAnyScreen(saved))
        MoveWindow(dialog, saved.left, saved.top, RectWidth(own), RectHeight(saved));
}

INT_PTR TrailerInfoDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            gTrailerInfoWindow = dialog;
            TakeSavedPlace(dialog);
            break;
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = kRowHeight; break;
        case WM_DRAWITEM: DrawTrailer(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); break;
        case WM_GETMINMAXINFO: KeepWidthAndLeastHeight(dialog, *reinterpret_cast<MINMAXINFO*>(lParam)); break;
        case WM_SIZE: StretchListsDownToButton(dialog, {kFreeList, kHitchedList}, IDCANCEL); break;
        case WM_EXITSIZEMOVE: FillTrailerLists(); break;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDCANCEL)
                DestroyWindow(dialog);
            else if (HIWORD(wParam) == LBN_DBLCLK)
                ShowSelectedTrailer(GetDlgItem(dialog, LOWORD(wParam)));
            break;
        case WM_DESTROY:
            GetWindowRect(dialog, &gTrailerInfoRect);
            gTrailerInfoWindow = nullptr;
            break;
        default: return FALSE;
    }
    return TRUE;
}

void OpenTrailerWindow() {
    if (!gTruckTypesLoaded) return;
    if (!gTrailerInfoWindow) CreateDialogParam("TRAILERINFO", gMainWindow, TrailerInfoDialogProc);
    FillTrailerLists();
    ShowWindow(gTrailerInfoWindow, SW_SHOW);
}

}  // namespace

void ShowTrailer() {
    RedrawMap();
    FillTrailerLists();
}

void HandleTrailerNotification(std::string_view fields) {
    constexpr size_t kLongestName = 11, kLongestPlace = 29;
    constexpr double kMostLatitude = 900'000, kMostLongitude = 3'600'000;  // DDMMSS.ss
    TrailerRecord trailer;
    double latitude = 0, longitude = 0;
    int hooked = 0;
    if (Scan(fields, "%ld,%[^,],%lf,%lf,%d,%[^\r\n]", trailer.id, trailer.name, latitude, longitude, hooked,
             trailer.place) < 5)
        return;
    if (std::abs(latitude) > kMostLatitude || std::abs(longitude) > kMostLongitude) return;
    trailer.name = trailer.name.substr(0, kLongestName);
    trailer.place = trailer.place.substr(0, kLongestPlace);
    trailer.latitude = DmsToLatitude(latitude);
    trailer.longitude = DmsToLongitude(longitude);
    trailer.hooked = hooked != 0;

    const auto known = std::ranges::find(gTrailers, trailer.id, &TrailerRecord::id);
    if (known == gTrailers.end()) {
        gTrailers.push_back(trailer);
    } else {
        for (TrackActivity& unit : gTrackActivity)
            for (std::string* hitched : {&unit.trailer1, &unit.trailer2})
                if (*hitched == known->name) *hitched = trailer.name;
        InvalidateTrackList();
        trailer.toldAt = known->toldAt;
        *known = trailer;
    }
    ShowTrailer();
}

void RegisterTrailerWindow() {
    SetToolButton(kToolTrailers, OpenTrailerWindow);
}
