// SELECTMAP, which goes to a city or a whole map, and GETTOLNDMRK, which goes to a named area.
#include <set>
#include <utility>

#include "base/files.h"
#include "base/text.h"
#include "mapengine/draw/polygon_layer.h"
#include "mapengine/version2/map_files2.h"
#include "mapengine/version3/map_files3.h"
#include "mapobjects/map_places.h"
#include "mapobjects/places/tags.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "search/map_combo.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/long_work.h"
#include "shell/view/map_view.h"

namespace {

constexpr int kGroupCombo = 207, kMapCombo = 172, kPlaceCombo = 156, kSiteCombo = 150;
constexpr int kNoMapText = 572, kNoSiteText = 576, kNoMapsText = 800;
constexpr char kAllGroups[] = " ALL";
constexpr double kPlaceScale = 8045;
constexpr LPARAM kWholeMap = -1;

std::string gLastGroup, gLastMap;
const BelongsToOperator kOwner{gLastGroup, gLastMap};
std::string gTypedName;  // without what was added to it

std::string GroupOf(const MapListEntry& map) {
    const std::string folder = FolderPart(map.path);
    return folder.empty() ? "" : FileNamePart(folder.substr(0, folder.size() - 1));
}

// Several layers of one region count as one map.
bool IsFirstOfItsBox(const MapListEntry& map) {
    return &*std::ranges::find(gVectorMapList, map.box, &MapListEntry::box) == &map;
}

bool IsOffered(const MapListEntry& map) {
    return IsRegional(map) && IsFirstOfItsBox(map);
}

void SelectOrFirst(HWND combo, const std::string& text) {
    SendMessage(combo, CB_SETCURSEL, std::max<LRESULT>(SendMessage(combo, CB_FINDSTRINGEXACT, -1, text), 0));
}

void AddSorted(HWND combo, const std::string& text, LPARAM number) {
    SendMessage(combo, CB_SETITEMDATA, SendMessage(combo, CB_ADDSTRING, 0, text), number);
}

void ListPlaces(HWND combo, const MapListEntry& map) {
    const auto grid = map.version3 ? ReadMapIndexHeader(map.path) : ReadMapIdxHeader(map.path);
    const auto isInMap = map.version3 ? PointInMapIndex : PointInMapIdx;
    ForEachRecordIn(gPlaceTags, map.box, [&](const PlaceTagRecord& tag, int index) {
        if (grid ? grid->Contains(tag.latitude, tag.longitude) : isInMap(map.path, tag.latitude, tag.longitude))
            AddSorted(combo, PlaceTagName(tag), index);
    });
    AddComboItem(combo, "Entire State", kWholeMap, 0);
}

void ListSites(HWND combo, const MapListEntry& map) {
    std::set<std::string> listed{""};
    const auto add = [&](uint32_t offset, const std::string& name) {
        if (listed.insert(name).second) AddSorted(combo, name, offset);
        return false;
    };
    ForEachPolygonNameInBox(map.path, map.box.south, map.box.west, map.box.north, map.box.east, add);
}

// A combo box with the names on the chosen map, which are listed when they are first needed.
struct NameCombo {
    int id;
    void (*list)(HWND combo, const MapListEntry& map);

    void Reset(HWND dialog) const {
        SendDlgItemMessage(dialog, id, CB_RESETCONTENT);
        EnableDlgItem(dialog, id, ChosenMap(GetDlgItem(dialog, kMapCombo)).has_value());
        gTypedName.clear();
    }

    HWND Filled(HWND dialog) const {
        const HWND combo = GetDlgItem(dialog, id);
        const auto map = ChosenMap(GetDlgItem(dialog, kMapCombo));
        if (!map || SendMessage(combo, CB_GETCOUNT) > 0 || !IsDriveReady(map->path)) return combo;
        ShowWaitCursor();
        list(combo, *map);
        HideWaitCursor();
        return combo;
    }

    // A deletion is not completed again.
    void Complete(HWND dialog) const {
        const HWND combo = Filled(dialog);
        const std::string before = std::exchange(gTypedName, GetWindowText(combo));
        if (StartsWithNoCase(before, gTypedName) || SendMessage(combo, CB_SELECTSTRING, -1, gTypedName) < 0) return;
        SendMessage(combo, CB_SETEDITSEL, 0, MAKELPARAM(gTypedName.size(), -1));
    }

    void Handle(HWND dialog, WPARAM command) const {
        if (command == MAKEWPARAM(kMapCombo, CBN_SELCHANGE)) Reset(dialog);
        if (command == MAKEWPARAM(id, CBN_DROPDOWN)) Filled(dialog);
        if (command == MAKEWPARAM(id, CBN_EDITCHANGE)) Complete(dialog);
    }

    // The number of the item that is selected or typed; -1 for none.
    LPARAM Chosen(HWND dialog) const {
        const HWND combo = Filled(dialog);
        if (SendMessage(combo, CB_GETCURSEL) >= 0) return SelectedComboNumber(combo);
        return SendMessage(combo, CB_GETITEMDATA,
                           SendMessage(combo, CB_FINDSTRINGEXACT, -1, Trimmed(GetWindowText(combo))));
    }
};

constexpr NameCombo kPlaces{kPlaceCombo, ListPlaces}, kSites{kSiteCombo, ListSites};

void ShowGroup(HWND dialog) {
    const std::string group = GetDlgItemText(dialog, kGroupCombo);
    const HWND maps = GetDlgItem(dialog, kMapCombo);
    FillMapCombo(maps, [&](const MapListEntry& map) {
        return IsOffered(map) && (group == kAllGroups || GroupOf(map) == group);
    });
    SelectOrFirst(maps, gLastMap);
    kPlaces.Reset(dialog);
}

bool FillGroups(HWND dialog) {
    std::set<std::string> groups;
    FillMapCombo(GetDlgItem(dialog, kMapCombo), [&](const MapListEntry& map) {
        if (IsOffered(map)) groups.insert(GroupOf(map));
        return false;
    });
    if (groups.empty()) return false;
    groups.erase("");
    const HWND combo = GetDlgItem(dialog, kGroupCombo);
    AddComboItem(combo, kAllGroups, 0);
    for (const std::string& group : groups) AddComboItem(combo, group, 0);
    SelectOrFirst(combo, gLastGroup);
    ShowGroup(dialog);
    return true;
}

void GoToPlace(HWND dialog) {
    gLastGroup = GetDlgItemText(dialog, kGroupCombo);
    gLastMap = GetDlgItemText(dialog, kMapCombo);
    if (const LPARAM tag = kPlaces.Chosen(dialog); tag >= 0 && tag < std::ssize(gPlaceTags)) {
        ZoomMapOn({gPlaceTags[tag].latitude, gPlaceTags[tag].longitude}, kPlaceScale);
    } else if (const auto map = ChosenMap(GetDlgItem(dialog, kMapCombo))) {
        ShowBoxOnMap(map->box);
    }
}

INT_PTR SelectMapDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG && !FillGroups(dialog)) {
        MessageBox(gMainWindow, LoadResString(kNoMapsText), GetWindowText(dialog), MB_ICONINFORMATION);
        EndDialog(dialog, IDCANCEL);
    }
    if (message == WM_INITDIALOG) SetFocus(GetDlgItem(dialog, kPlaceCombo));
    if (message != WM_COMMAND) return FALSE;
    kPlaces.Handle(dialog, wParam);
    if (wParam == MAKEWPARAM(kGroupCombo, CBN_SELCHANGE)) ShowGroup(dialog);
    if (LOWORD(wParam) == IDOK) GoToPlace(dialog);
    if (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL) EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

bool GoToSite(HWND dialog) {
    const auto map = ChosenMap(GetDlgItem(dialog, kMapCombo));
    const LPARAM offset = kSites.Chosen(dialog);
    const auto site = map && offset >= 0 ? ReadPolygonRecord(map->path, uint32_t(offset)) : std::nullopt;
    if (site)
        ShowMapPoint(MiddleOfBox(site->box).lat, MiddleOfBox(site->box).lon);
    else
        ComplainAboutField(dialog, map ? kSiteCombo : kMapCombo, LoadResString(map ? kNoSiteText : kNoMapText));
    return site.has_value();
}

INT_PTR LandmarkDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        const HWND maps = GetDlgItem(dialog, kMapCombo);
        FillMapCombo(maps, IsFirstOfItsBox);
        if (SendMessage(maps, CB_GETCOUNT) == 1) SendMessage(maps, CB_SETCURSEL, 0);
        kSites.Reset(dialog);
        SetFocus(ChosenMap(maps) ? GetDlgItem(dialog, kSiteCombo) : maps);
    }
    if (message != WM_COMMAND) return FALSE;
    kSites.Handle(dialog, wParam);
    if (LOWORD(wParam) == IDCANCEL || (LOWORD(wParam) == IDOK && GoToSite(dialog))) EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

}  // namespace

void RegisterPlaceDialogs() {
    RegisterDialog("SELECTMAP", SelectMapDialogProc);
    RegisterDialog("GETTOLNDMRK", LandmarkDialogProc);
}
