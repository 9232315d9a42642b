// REGIONMENAGEMENT. A row is the entity's name with its kind in brackets, and carries the time it was stored.
#include "unitcommands/entities/window.h"

#include "alerts/regions/record.h"
#include "base/byte_writer.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/entities/entity_commands.h"
#include "unitcommands/lists/entity_listing.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr int kList = 1134, kStoredAt = 218;
constexpr int kFetchButton = 1142, kDeleteButton = 65535, kMemoryButton = 181, kAddButton = 278;
constexpr int kRegionsButton = 1179, kChooseRoutesButton = 1210, kRouteListButton = 1234;

struct EntityKind {
    uint8_t code;
    int filterButton;
    std::string_view suffix;
};
constexpr int kAllButton = 1143;
constexpr EntityKind kRoute{4, 1209, "(route)"};
constexpr EntityKind kKinds[] = {{1, 1144, "(circle)"}, {2, 1145, "(rectangle)"}, {3, 1146, "(polygon)"}, kRoute,
                                 {6, 1211, "(line)"},   {8, 0, "(state)"}};

std::optional<AlertRegion> gOfferedArea;

// Before the bracket stands a blank, or a blank and a slash.
std::string NameIn(const std::string& row, const EntityKind& kind) {
    const std::string before = row.substr(0, row.size() - kind.suffix.size());
    return before.substr(0, before.rfind(' '));
}

void Open(HWND window, int) {
    CheckDlgButton(window, kAllButton, true);
    for (const int button : {kChooseRoutesButton, kRouteListButton}) EnableDlgItem(window, button, gUserIsAdmin);
}

void Fetch(HWND window, int track) {
    SendDlgItemMessage(window, kList, LB_RESETCONTENT);
    uint8_t code = 0;
    for (const EntityKind& kind : kKinds)
        if (IsDlgButtonChecked(window, kind.filterButton)) code = kind.code;
    StartEntityListing(track, code);
}

void AskRegionStatus(HWND, int track) {
    gTrackActivity[track].awaited.regionStatus = SendShortUnitCommand(track, kAskRegionStatusType);
}

// Kind 0 without a name stands for all.
void QueueDeletion(int track, uint8_t kind, const std::string& name) {
    const auto about = [&](uint8_t type) { return ByteWriter{BlankUnitMessage(type)}.U8(kind).Text(name, 9).bytes; };
    QueueUnitMessage(about(kDeleteRegionType), about(kRegionDeletedType), track);
}

void Delete(HWND window, int track) {
    const HWND list = GetDlgItem(window, kList);
    if (SendMessage(list, LB_GETSELCOUNT) == 0) {
        const std::string question = Format("Delete All Entity Names From Unit: %s ???", gTracks[track].name);
        if (MessageBox(window, question, "Confirmation!!!!", MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) == IDYES)
            QueueDeletion(track, 0, "");
        return;
    }
    for (int row = SendMessage(list, LB_GETCOUNT) - 1; row >= 0; --row) {
        if (SendMessage(list, LB_GETSEL, row) <= 0) continue;
        const std::string text = GetItemText(list, row);
        for (const EntityKind& kind : kKinds)
            if (text.ends_with(kind.suffix)) QueueDeletion(track, kind.code, NameIn(text, kind));
    }
}

void AddOfferedArea(HWND, int track) {
    if (!gOfferedArea) return;
    DropParts(gOfferedArea->record.creationTime, gOfferedArea->Name(), track);
    BuildUnitAlertConfigCommand(track, *gOfferedArea);
}

void ShowTimeOfCaretRow(HWND window) {
    const HWND list = GetDlgItem(window, kList);
    const LPARAM stored = SendMessage(list, LB_GETITEMDATA, SendMessage(list, LB_GETCARETINDEX));
    if (stored <= 0) return;
    const std::tm time = ShownTime(stored);
    SetDlgItemText(window, kStoredAt,
                   Format("%02d:%02d:%02d %02d/%02d/%02d", time.tm_hour, time.tm_min, time.tm_sec, time.tm_mday,
                          time.tm_mon + 1, time.tm_year % 100));
}

// A unit keeps the names of routes in the order of its display.
void DrawRow(const DRAWITEMSTRUCT& item) {
    static const HFONT bold = CreateFont(17, FW_BOLD);
    std::string text = GetItemText(item.hwndItem, item.itemID);
    if (text.ends_with(" (route)")) text = ConvertToDisplayOrder(NameIn(text, kRoute)) + " (route)";
    const ScopedDCState state(item.hDC);
    BeginRow(item);
    RECT place = item.rcItem;
    InflateRect(&place, -2, 0);
    SelectObject(item.hDC, bold);
    DrawText(item.hDC, text, -1, &place, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | (gHebrew ? DT_RIGHT : DT_LEFT));
}

bool OnMessage(HWND window, int, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND && wParam == MAKEWPARAM(kList, LBN_SELCHANGE)) ShowTimeOfCaretRow(window);
    if (message == WM_DRAWITEM) DrawRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    return message == WM_DRAWITEM;
}

// The windows of routes stand in a folder above. While one is open it stays with its vehicle.
UnitAction Opening(const char* dialog) {
    return [dialog](HWND, int track) {
        if (!FindDialog(dialog)) RegisteredDialogBox(dialog, gMainWindow, track);
    };
}

}  // namespace

void OfferAreaToUnit(const std::vector<GeoPoint>& points, const std::string& name) {
    gOfferedArea = points.empty() ? std::nullopt : std::optional(MakeAlertRegion(name, 'P', points));
    EnableDlgItem(FindDialog(kEntitiesWindow), kAddButton, gOfferedArea.has_value());
}

void RegisterEntitiesWindow() {
    RegisterUnitDialog({.name = kEntitiesWindow,
                        .scope = UnitDialogScope::OneUnit,
                        .open = Open,
                        .buttons = {{kFetchButton, Fetch},
                                    {kDeleteButton, Delete},
                                    {kMemoryButton, AskRegionStatus},
                                    {kAddButton, AddOfferedArea},
                                    {kRegionsButton, [](HWND, int track) { ShowSendAlertListDialog(track); }},
                                    {kChooseRoutesButton, Opening("SELECTROUTE")},
                                    {kRouteListButton, Opening("ROUTESELECTIONLIST")}},
                        .other = OnMessage});
    SetStep(PlaceStep::OfferToUnit, [] {
        if (!FindDialog(kEntitiesWindow)) return;
        const NamedArea area = NamedAreaAtMark();
        OfferAreaToUnit(area.points, area.name);
    });
}
