// REGIONMENAGEMENT. A row of its list carries the time at which the unit has stored the entity.
#include "unitcommands/entities/window.h"

#include "alerts/regions/record.h"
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

constexpr int kAllButton = 1143;
constexpr std::pair<uint8_t, int> kKindButtons[] = {{1, 1144}, {2, 1145}, {3, 1146}, {4, 1209}, {6, 1211}};

std::optional<AlertRegion> gOfferedArea;

void Open(HWND window, int) {
    CheckDlgButton(window, kAllButton, true);
    for (const int button : {kChooseRoutesButton, kRouteListButton}) EnableDlgItem(window, button, gUserIsAdmin);
}

void Fetch(HWND window, int track) {
    SendDlgItemMessage(window, kList, LB_RESETCONTENT);
    uint8_t chosen = 0;
    for (const auto& [kind, button] : kKindButtons)
        if (IsDlgButtonChecked(window, button)) chosen = kind;
    StartEntityListing(track, chosen);
}

void AskRegionStatus(HWND, int track) {
    gTrackActivity[track].awaited.regionStatus = SendShortUnitCommand(track, kAskRegionStatusType);
}

void Delete(HWND window, int track) {
    const HWND list = GetDlgItem(window, kList);
    if (SendMessage(list, LB_GETSELCOUNT) == 0) {
        const std::string question = Format("Delete All Entity Names From Unit: %s ???", gTracks[track].name);
        if (MessageBox(window, question, "Confirmation!!!!", MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) == IDYES)
            QueueEntityDeletion(track, 0, "");
        return;
    }
    for (int row = SendMessage(list, LB_GETCOUNT) - 1; row >= 0; --row) {
        if (SendMessage(list, LB_GETSEL, row) <= 0) continue;
        const ListedEntity entity = EntityInRow(GetItemText(list, row));
        if (entity.kind) QueueEntityDeletion(track, entity.kind, entity.name);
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
    if (text.ends_with(" (route)")) text = ConvertToDisplayOrder(EntityInRow(text).name) + " (route)";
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
                                    {kChooseRoutesButton, [](HWND, int track) { gRouteWindows.choose(track); }},
                                    {kRouteListButton, [](HWND, int track) { gRouteWindows.listHeld(track); }}},
                        .other = OnMessage});
    SetStep(PlaceStep::OfferToUnit, [] {
        if (!FindDialog(kEntitiesWindow)) return;
        const NamedArea area = NamedAreaAtMark();
        OfferAreaToUnit(area.points, area.name);
    });
}
