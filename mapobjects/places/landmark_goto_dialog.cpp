// GOTOPOINTLANDMARK: the operator picks a landmark by map and type, and the main map goes there.
#include "base/files.h"
#include "base/text.h"
#include "mapobjects/places/landmarks.h"
#include "platform/controls.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/list_window.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"

namespace {

constexpr int kLandmarkList = 155, kMapCombo = 172, kTypeCombo = 1409;
constexpr int kDataFolder = -1;  // in place of a map's index

RecordTable<LandmarkRecord> gOffered;

void ListLandmarks(HWND dialog) {
    const size_t map = SelectedComboNumber(GetDlgItem(dialog, kMapCombo));
    gOffered = map < gVectorMapList.size() ? LoadMapLandmarks(gVectorMapList[map].path) : gLandmarks;
    const LPARAM type = SelectedComboNumber(GetDlgItem(dialog, kTypeCombo));
    const HWND list = GetDlgItem(dialog, kLandmarkList);
    SendMessage(list, LB_RESETCONTENT);
    for (size_t index = 0; index < gOffered.size(); ++index) {
        const std::string name = FieldText(gOffered[index].name);
        if (gOffered[index].type != type || name.empty()) continue;
        AddListRow(list, name, index);
    }
    SendMessage(list, LB_SETCURSEL, 0);
    EnableDlgItem(dialog, IDOK, SendMessage(list, LB_GETCOUNT) > 0);
}

void Fill(HWND dialog) {
    const HWND maps = GetDlgItem(dialog, kMapCombo), types = GetDlgItem(dialog, kTypeCombo);
    for (size_t index = 0; index < gVectorMapList.size(); ++index) {
        const std::string& path = gVectorMapList[index].path;
        if (FileExists(LandmarkFileOfMap(path))) AddComboItem(maps, FileNamePart(path), index);
    }
    if (!gLandmarks.empty()) AddComboItem(maps, Translate("Data folder"), kDataFolder);
    for (const LandmarkTypeEntry& entry : gLandmarkTypes) AddComboItem(types, entry.description, entry.type);
    for (int combo : {kMapCombo, kTypeCombo}) SendDlgItemMessage(dialog, combo, CB_SETCURSEL, 0);
    ListLandmarks(dialog);
}

void GoToSelected(HWND dialog) {
    const LRESULT row = SendDlgItemMessage(dialog, kLandmarkList, LB_GETCURSEL);
    if (row < 0) return;
    const LandmarkRecord landmark = gOffered[SendDlgItemMessage(dialog, kLandmarkList, LB_GETITEMDATA, row)];
    ShowMapPoint(landmark.latitude, landmark.longitude);
    EndDialog(dialog, IDOK);
}

}  // namespace

INT_PTR GoToPointLandmarkDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG && gLandmarkTypes.empty()) EndDialog(dialog, IDCANCEL);
    if (message == WM_INITDIALOG) Fill(dialog);
    if (message == WM_DESTROY) gOffered.clear();
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam), notification = HIWORD(wParam);
    if ((id == kMapCombo || id == kTypeCombo) && notification == CBN_SELCHANGE) ListLandmarks(dialog);
    if (id == IDOK || (id == kLandmarkList && notification == LBN_DBLCLK)) GoToSelected(dialog);
    if (id == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}
