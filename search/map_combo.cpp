// The items of such a combo box carry the map's place in the list.
#include "search/map_combo.h"

#include "base/files.h"
#include "platform/controls.h"
#include "platform/window.h"
#include "shell/ui/combo_items.h"

bool IsRegional(const MapListEntry& map) {
    return map.box.south != -kPoleLatitude;
}

void FillMapCombo(HWND combo, const std::function<bool(const MapListEntry&)>& wanted) {
    SendMessage(combo, CB_RESETCONTENT);
    for (size_t index = 0; index < gVectorMapList.size(); ++index) {
        MapListEntry& map = gVectorMapList[index];
        map.driveReady = IsDriveReady(map.path);
        if (map.driveReady && map.box.north != kNoMapBox && wanted(map))
            AddComboItem(combo, FileNamePart(map.path), LPARAM(index));
    }
}

std::optional<MapListEntry> ChosenMap(HWND combo) {
    const size_t index = SelectedComboNumber(combo);
    return index < gVectorMapList.size() ? std::optional(gVectorMapList[index]) : std::nullopt;
}
