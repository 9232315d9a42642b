// The menu's commands that find, edit, delete and announce regions.
#include "alerts/regions/region_commands.h"

#include <algorithm>

#include "alerts/regions/editor.h"
#include "alerts/regions/map.h"
#include "alerts/regions/regions.h"
#include "alerts/register.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "mapobjects/objects/name_picker.h"
#include "model/operator.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kRegionList = 155, kDeleteButton = 144;

bool Ask(HWND owner, const char* question, const AlertRegion& region, UINT style = 0) {
    return MessageBox(owner, Format(Translate(question), RegionLabel(region)), Translate("Alert Region"),
                      MB_YESNO | MB_ICONQUESTION | style) == IDYES;
}

bool AnyRegion() {
    if (AlertRegions().empty()) PostMainWindowText(Translate("There are no alert regions"), kTransientMessage);
    return !AlertRegions().empty();
}

// The regions may change while a window is open, so what is picked is found again by its name.
const AlertRegion* PickRegionByName() {
    if (!AnyRegion()) return nullptr;
    std::vector<std::string> names, labels;
    for (const AlertRegion& region : AlertRegions()) {
        names.push_back(region.Name());
        labels.push_back(RegionLabel(region));
    }
    const std::optional<size_t> picked = PickName(gMainWindow, labels, "Choose a region");
    return picked ? FindAlertRegionByName(names[*picked]) : nullptr;
}

// The middle of a line's box need not lie anywhere near the line.
GeoPoint PlaceOf(const AlertRegion& region) {
    return region.record.shape == 'T' && !region.points.empty() ? region.points[0] : region.Centre();
}

void ShowRegion(const AlertRegion& region) {
    const GeoPoint place = PlaceOf(region);
    const std::string name = region.Name();
    ShowMapPoint(place.lat, place.lon);
    gCurrentAlertRegion = name;
}

void SelectAlertRegionFromList() {
    if (const AlertRegion* region = PickRegionByName()) ShowRegion(*region);
}

void SelectAlertRegionsByName() {
    const AlertRegion* region = PickRegionByName();
    if (!region) return;
    const AlertRegion picked = *region;
    ShowRegion(picked);
    EditAlertRegion(picked);
}

// Without a current region it is the one nearest to the mark.
void CentreMapOnCurrentAlertRegion() {
    if (!AnyRegion()) return;
    const AlertRegion* region = FindAlertRegionByName(gCurrentAlertRegion);
    const auto distance = [](const AlertRegion& other) {
        return GeoDistance(gMapCentreLat, gMapCentreLon, PlaceOf(other).lat, PlaceOf(other).lon);
    };
    const GeoPoint place = PlaceOf(region ? *region : *std::ranges::min_element(AlertRegions(), {}, distance));
    SetMapCentre(place.lat, place.lon);
    RecentreMap(place.lat, place.lon);
}

std::string Notice(const char* what, const AlertRegion& region) {
    return Format("AlertRegionUpdate,%s,%s,%s,%d,%s", what, region.Name(), region.ShownName(),
                  uint32_t{region.record.creationTime}, gUserName);
}

bool AskAndDelete(HWND owner, AlertRegion region) {
    if (!Ask(owner, "Delete the region \"%s\"?", region, MB_DEFBUTTON2) || !DeleteAlertRegion(region.Name()))
        return false;
    SendGatewayCommand(Notice("Delete", region));
    return true;
}

void DeleteAlertRegionAtMark() {
    if (const AlertRegion* region = AlertRegionAtMark())
        AskAndDelete(gMainWindow, *region);
    else
        PostMainWindowText(Translate("There is no alert region at the mark"), kTransientMessage);
}

INT_PTR DeleteAlertByNameDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    static std::vector<std::string> names;  // the data of a row counts in it
    StretchWithList(dialog, kRegionList, message, lParam);
    if (message == WM_INITDIALOG) {
        names = BuildSortedAlertNameList();
        for (size_t i = 0; i < names.size(); ++i)
            AddListRow(dialog, kRegionList, RegionLabel(*FindAlertRegionByName(names[i])), LPARAM(i));
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    if (const auto row = LOWORD(wParam) == kDeleteButton ? RequiredRow(dialog, kRegionList) : std::nullopt) {
        const AlertRegion* region = FindAlertRegionByName(names[row->data]);
        if (!region || AskAndDelete(dialog, *region)) DeleteListRow(dialog, kRegionList, row->index);
    }
    return TRUE;
}

void AnnounceAllAlertRegions() {
    std::string skipped;
    for (const AlertRegion& region : AlertRegions()) {
        std::string notice = Notice("Info", region) + Format(",%c,%d,", region.record.shape, region.points.size());
        for (const GeoPoint point : region.points)
            notice += Format("%.2lf,%.2lf,", LatitudeToDms(point.lat), LongitudeToDms(point.lon));
        if (notice.size() <= kLongestGatewayCommand)
            SendGatewayCommand(notice);
        else
            skipped += "\n" + region.ShownName();
    }
    if (!skipped.empty())
        PostMainWindowText(Translate("These regions have too many points to be announced:") + "\n" + skipped,
                           MB_ICONEXCLAMATION);
}

}  // namespace

bool EditCurrentRegion() {
    const AlertRegion* region = FindAlertRegionByName(gCurrentAlertRegion);
    if (region) EditAlertRegion(*region);
    return region != nullptr;
}

bool ConfirmAlertRegionAction() {
    const AlertRegion* region = gAlertRegionsShown && !EditedRegion() ? AlertRegionAtMark() : nullptr;
    if (!region) return false;
    const AlertRegion clicked = *region;
    if (Ask(gMainWindow, "Edit the region \"%s\"?", clicked)) EditAlertRegion(clicked);
    return true;
}

void RegisterRegionCommands() {
    SetCommand(kCmdNewAlertRegion, ShowEditAlertDialog);
    SetCommand(kCmdEditAlertRegion, SelectAlertRegionsByName);
    SetCommand(kCmdDeleteAlertAtMark, DeleteAlertRegionAtMark);
    SetCommand(kCmdGoToAlertRegion, SelectAlertRegionFromList);
    SetCommand(kCmdNearestAlertRegion, CentreMapOnCurrentAlertRegion);
    SetCommand(kCmdAnnounceAlertRegions, AnnounceAllAlertRegions);
    RegisterDialog("DELETEALERTBYNAME", DeleteAlertByNameDialogProc);
}
