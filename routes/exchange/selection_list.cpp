// ROUTESELECTIONLIST: reads a unit's selections page by page, and deletes them.
#include <algorithm>
#include <optional>
#include <utility>

#include "base/geo/projection.h"
#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "routes/editor/route_editor.h"
#include "routes/exchange/route_dialogs.h"
#include "routes/exchange/route_messages.h"
#include "routes/list_rows.h"
#include "routes/local_clock.h"
#include "routes/register.h"
#include "routes/route_file.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr char kTemplate[] = "ROUTESELECTIONLIST";
constexpr int kList = 155, kShow = 269, kMore = 1161, kDelete = 1925, kDeleteAll = 1926;

// A page is: 10 the index of its first entry, 11 their number, 12 the entries.
constexpr size_t kPageEntries = 5, kEntryBytes = 22, kPageBytes = 122;

struct Listing {
    int track = -1;
    uint8_t askedIndex = 0;
    bool awaited = false;
    std::vector<RouteSelection> entries = {};  // one for each row
};
Listing gListing;

void AskForPage(uint8_t index) {
    gListing.askedIndex = index;
    gListing.awaited = true;
    UnitMessage request = BlankUnitMessage(kAskSelectionListType, 12);
    request[kUnitMessageHead] = index;
    SendForOperator(gListing.track, request);
}

std::string RowText(int track, const RouteSelection& entry) {
    return Format("%s-->%s %s %s %s %s", gTracks[track].name, entry.route,
                  entry.time <= kSecondsPerDay ? TimeOfDayText(entry.time) + " Daily " : DateAndTimeText(entry.time),
                  entry.flags & kBackwardSelection ? "      backwars" : "         forward",
                  entry.flags & kArrivalSelection ? "       arrival" : "           departure",
                  entry.longitude < 0 ? ""
                                      : DescribeLocationShort(std::clamp(entry.latitude, -kPoleLatitude, kPoleLatitude),
                                                              WrapLongitude(entry.longitude)));
}

void ShowDailyRouteTimes(int, const UnitMessageView& page, int track) {
    const HWND dialog = FindDialog(kTemplate);
    if (!dialog || track != gListing.track || page.u8(10) != gListing.askedIndex ||
        !std::exchange(gListing.awaited, false))
        return;
    const size_t count = std::min<size_t>(page.u8(11), kPageEntries);
    for (size_t i = 0; i < count; ++i) {
        gListing.entries.push_back(ReadRouteSelection(page, 12 + i * kEntryBytes));
        AddListRow(dialog, kList, RowText(track, gListing.entries.back()), 0);
    }
    EnableDlgItem(dialog, kMore, count == kPageEntries);
}

void HandleCommand(HWND dialog, int id, int) {
    if (id == IDCANCEL || !IsTrack(gListing.track)) return void(EndDialog(dialog, 0));
    const std::optional<ListRow> row = id == kDelete ? RequiredRow(dialog, kList) : SelectedRow(dialog, kList);
    if (id == kList) EnableDlgItem(dialog, kShow, row.has_value());
    if (id == kShow && row) ShowCurrentRoute(RouteFileName(gListing.entries[row->index].route));
    if (id == kDelete && row) QueueSelectionDelete(gListing.track, gListing.entries[row->index]);
    // A page that has not come is asked for again.
    if (id == kMore) AskForPage(gListing.askedIndex + (gListing.awaited ? 0 : kPageEntries));
    if (id != kDeleteAll) return;
    QueueSelectionDelete(gListing.track, {.longitude = 0});
    if (gRouteTimesInUse) gTrackActivity[gListing.track].stopTimes.clear();
}

void Open(HWND dialog, LPARAM track) {
    gListing = {int(track)};
    SetWindowText(dialog, GetWindowText(dialog) + ": " + gTracks[track].name);
    AskForPage(0);
    EnableDlgItem(dialog, kShow, false);
}

constexpr DLGPROC RouteSelectionListDlgProc = RowsDialogProc<Open, HandleCommand, kList>;

}  // namespace

void ShowRouteSelectionList(int track) {
    if (IsTrack(track) && !FindDialog(kTemplate)) RegisteredDialogBox(kTemplate, gMainWindow, track);
}

void RemoveListedSelection(int track, const RouteSelection& deleted) {
    const HWND list = GetDlgItem(FindDialog(kTemplate), kList);
    if (!list || track != gListing.track) return;
    for (int row = int(gListing.entries.size()) - 1; row >= 0; --row) {
        const RouteSelection& entry = gListing.entries[row];
        if (!deleted.route.empty() && (entry.route != deleted.route || entry.time != deleted.time)) continue;
        gListing.entries.erase(gListing.entries.begin() + row);
        SendMessage(list, LB_DELETESTRING, row);
    }
}

void RegisterSelectionList() {
    RegisterDialog(kTemplate, RouteSelectionListDlgProc);
    SetUnitMessageHandler(kSelectionListType, kPageBytes, ShowDailyRouteTimes);
}
