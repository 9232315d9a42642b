// What the menu and the mouse do with icons.
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/editors.h"
#include "mapobjects/objects/name_picker.h"
#include "mapobjects/objects/pickers.h"
#include "mapobjects/register.h"
#include "mapobjects/tables/icon_sources.h"
#include "model/options.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/mouse_tools.h"

namespace {

constexpr int kIconReach = 15;  // pixels
constexpr int kNoIconText = 610, kNoNamesText = 613, kVanishedText = 614;

IconRow gDraggedIcon;

bool IsShown(const IconRow& icon) {
    const ObjectTable* table = IsLocalSource(icon.source) ? nullptr : gIconTables.Find(icon.source);
    return gOverlayLayerOn == kOptionOn && (table ? table->shown : gClientObjectsShown);
}

// For the menu's commands, which say so when there is none.
std::optional<IconRow> FindIconAtMark() {
    const std::vector<IconRow> icons = LoadIconsInRange(BoxAroundPixel(MarkedPixel(), kIconReach));
    if (icons.empty()) TellAboutObjects(kNoIconText);
    return PickIcon(icons);
}

// For the mouse, which takes only what the operator sees.
std::vector<IconRow> ShownIconsAt(POINT pixel) {
    if (gOverlayLayerOn != kOptionOn) return {};
    std::vector<IconRow> icons = LoadIconsInRange(BoxAroundPixel(pixel, kIconReach));
    std::erase_if(icons, [](const IconRow& icon) { return !IsShown(icon); });
    return icons;
}

// False when there is none.
bool WithShownIconAt(POINT pixel, void (*act)(const IconRow&)) {
    const std::vector<IconRow> icons = ShownIconsAt(pixel);
    if (const auto icon = PickIcon(icons)) act(*icon);
    return !icons.empty();
}

void Edit(const IconRow& icon) {
    OpenIconEditor(gMainWindow, icon);
}

void Delete(const IconRow& icon) {
    if (!MayDelete(icon.name)) return;
    if (!DeleteIconInAccess(icon)) TellNotSaved(gMainWindow);
    RedrawMap();
}

void SetCommandAtMark(int command, void (*act)(const IconRow&)) {
    SetCommand(command, [act] {
        if (const auto icon = FindIconAtMark()) act(*icon);
    });
}

void MoveDraggedIcon(int32_t lat, int32_t lon) {
    IconRow moved = gDraggedIcon;
    moved.position = {lat, lon};
    if (UpdateIconInAccess(gDraggedIcon, moved))
        FollowMovedIcon(gDraggedIcon, moved);
    else
        TellNotSaved(gMainWindow);
    RedrawMap();
}

void GoToIconByName(const std::string& source) {
    const std::vector<std::string> names = ListIconNames(source);
    if (names.empty()) return TellAboutObjects(kNoNamesText);
    const auto picked = PickName(gMainWindow, names, "Choose an icon");
    if (!picked) return;
    const std::vector<IconRow> icons = LoadIconsByName(source, names[*picked]);
    if (icons.empty()) return TellAboutObjects(kVanishedText);
    ShowOverlayLayer();
    GoToIcons(icons);
}

void GoToNearestIcon(const std::string& source) {
    const auto point = FindNearestIcon(source);
    if (!point) return;
    ShowOverlayLayer();
    ShowMapPoint(point->lat, point->lon);
}

void ToggleIconSourceShown(const std::string& source) {
    if (IsLocalSource(source)) return ToggleClientObjectsShown();
    if (ObjectTable* table = gIconTables.Find(source)) ToggleTableShown(*table);
}

void ToggleIconSourceNames(const std::string& source) {
    if (IsLocalSource(source)) return ToggleClientObjectNames();
    if (ObjectTable* table = gIconTables.Find(source)) table->namesShown = !table->namesShown;
    RedrawMap();
}

void SetSourceCommand(int command, void (*act)(const std::string& source)) {
    SetCommand(command, [act] {
        if (const auto source = PickIconSource()) act(*source);
    });
}

}  // namespace

void PickIconForDrag(int x, int y) {
    const std::vector<IconRow> icons = ShownIconsAt({x, y});
    const auto icon = PickIcon(icons);
    if (!icon) return;
    gDraggedIcon = *icon;
    BeginDragTool("IconDragger", MoveDraggedIcon, icons.size() == 1);  // a list of several takes the release
}

void RegisterIcons() {
    SetPaintLayer(Layer::Icons, LoadIconsInView);
    SetCommand(kCmdNewIcon, [] { OpenIconEditor(gMainWindow); });
    SetCommand(kCmdPlaceIcons, PlaceNewIconsDialog);
    SetCommandAtMark(kCmdEditIcon, Edit);
    SetCommandAtMark(kCmdIconInfo, LocateIconInAccess);
    SetCommandAtMark(kCmdDeleteIcon, Delete);
    SetSourceCommand(kCmdGoToIcon, GoToIconByName);
    SetSourceCommand(kCmdNearestIcon, GoToNearestIcon);
    SetSourceCommand(kCmdHideIcons, ToggleIconSourceShown);
    SetSourceCommand(kCmdIconNames, ToggleIconSourceNames);
}

bool ShowIconInfoAtMark() {
    return WithShownIconAt(MarkedPixel(), LocateIconInAccess);
}

bool EditIconAtMark() {
    return WithShownIconAt(MarkedPixel(), Edit);
}
