// The tool bar: its buttons, what they do, and their places in one row below the scale bar.
#include "shell/ui/tool_bar.h"

#include <algorithm>
#include <map>
#include <vector>

#include "model/language.h"
#include "model/login_state.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/button_drawing.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/notes.h"
#include "shell/ui/port_lamps.h"
#include "shell/ui/scale.h"
#include "shell/ui/subclass.h"

namespace {

constexpr int kMargin = 4, kGroupGap = 10, kScaleBarHeight = 22, kButtonSize = 32, kSmallestButton = 20;
constexpr int kListWidth = 128, kListHeight = 24, kDroppedListHeight = 260, kAcrossWidth = 62, kUnitWidth = 90;
constexpr int kTextHeight = 16, kPortListWidth = 84, kLampWidth = 16;
constexpr int kScaleListHelp = 986;

struct Button {
    int id;
    int help;         // of the string table; 0: see kOtherHelp
    int command = 0;  // of the main window; without one the button's work comes from SetToolButton
};

// The row, group by group, after the scale list and its readout.
const std::vector<std::vector<Button>> kGroups = {
    {{kToolZoomIn, 958},
     {kToolZoomOut, 959},
     {kToolZoomArea, 960},
     {kToolZoomToSigns, 961, kCmdZoomToSigns},
     {kToolCentreMap, 962, kCmdCentreMap},
     {kToolPinFollow, 1178},
     {kToolMeasure, 0, kCmdPathDistance}},
    {{kToolStreetNames, 963, kCmdStreetNames},
     {kToolStreetSigns, 964, kCmdStreetSigns},
     {kToolPlaceTags, 965, kCmdPlaceTags},
     {kToolOverlays, 966, kCmdOverlayLayer},
     {kToolRaster, 976, kCmdRasterLayer},
     {kToolReferenceMap, 975, kCmdReferenceMap}},
    {{kToolAddSign, 967, kCmdAddStreetSign},
     {kToolRemoveSign, 968, kCmdDeleteStreetSigns},
     {kToolAddIcon, 969, kCmdNewIcon},
     {kToolRemoveIcon, 970, kCmdDeleteIcon},
     {kToolAddShape, 971, kCmdNewShape},
     {kToolRemoveShape, 972, kCmdDeleteShape},
     {kToolAddText, 973, kCmdNewText},
     {kToolRemoveText, 974, kCmdDeleteText}},
    {{kToolFindTrack, 1303, kCmdFindTrackOrDriver},
     {kToolLocations, 1169},
     {kToolAreas, 1170},
     {kToolTrailers, 1302},
     {kToolReports, 1191}},
    {{kToolTrackInfo, 1261}, {kToolStretchList, 0}, {kToolListScrollBar, 0}},
    {{kToolClientTree, 0},
     {kToolZpuConfig, 1316},
     {kToolPirandel, 1318},
     {kToolFileToServer, 1320},
     {kToolVimbrel, 1321},
     {kToolVimbrel2, 0},
     {kToolUkor, 1323},
     {kToolFetchHistory, 1325},
     {kToolWiFiConfig, 1324},
     {kToolFileDownload, 1326}},
};

constexpr std::pair<int, const char*> kOtherHelp[] = {
    {kToolMeasure, "Measure a distance..."},
    {kTransmitLamp, "Sending on this port"},
    {kReceiveLamp, "Receiving on this port"},
    {kScaleBar, "Drag to change the scale"},
    {kToolStretchList, "Vehicle list without its filters"},
    {kToolListScrollBar, "Scroll bar of the vehicle list"},
    {kToolClientTree, "Send the vehicles to the plug-ins"},
};

std::map<int, std::function<void()>> gButtonWork;
HWND gFocusBeforeList{};

// Null for the other controls.
const Button* FindButton(int id) {
    for (const auto& group : kGroups)
        if (const auto button = std::ranges::find(group, id, &Button::id); button != group.end()) return &*button;
    return nullptr;
}

// The buttons of plug-ins have none until their plug-in is loaded.
bool HasWork(const Button& button) {
    return button.command != 0 || gButtonWork.contains(button.id);
}

void RunButton(const Button& button) {
    if (button.id == kToolFindTrack && !gTruckTypesLoaded) return;
    button.command != 0 ? void(RunCommand(button.command)) : gButtonWork.at(button.id)();
}

// In a narrow window the buttons move closer together.
int ButtonWidth(int room, int rows) {
    int columns = 0;
    for (const auto& group : kGroups) {
        const int offered = static_cast<int>(std::ranges::count_if(group, HasWork));
        columns += (offered + rows - 1) / rows;
        if (offered > 0) room -= kGroupGap;
    }
    return std::min(room / std::max(columns, 1), kButtonSize);
}

// A list needs the keyboard while it is open. It goes back to the window that had it, where the operator may be
// writing; the buttons never take it.
LRESULT ListProc(HWND list, UINT message, WPARAM wParam, LPARAM lParam) {
    const LRESULT result = CallSavedWindowProc(list, ListProc, message, wParam, lParam);
    if (message == WM_SETFOCUS) gFocusBeforeList = HandleFrom<HWND>(wParam);
    if (message == WM_LBUTTONDOWN && GetFocusBeforeClick() != list) gFocusBeforeList = GetFocusBeforeClick();
    return result;
}

void OnListClosed(HWND list) {
    if (GetFocus() == list) SetFocus(IsWindowVisible(gFocusBeforeList) ? gFocusBeforeList : gMainWindow);
}

void OnCommand(int id, int notification) {
    if (id == IDOK) {
        SendDlgItemMessage(gToolBarWindow, kScaleList, CB_SHOWDROPDOWN, FALSE);
    } else if (id == kScaleList && notification == CBN_DROPDOWN) {
        DestroyPostIt();
    } else if (id == kScaleList && notification == CBN_SELENDOK) {
        ApplyChosenScale();
    } else if ((id == kScaleList || id == kPortSelector) && notification == CBN_CLOSEUP) {
        OnListClosed(GetDlgItem(gToolBarWindow, id));
    } else if (id == kPortSelector || id == kTransmitLamp || id == kReceiveLamp) {
        OnPortLampCommand(id, notification);
    } else if (notification == BN_CLICKED || notification == BN_DOUBLECLICKED) {
        if (const Button* button = FindButton(id); button && HasWork(*button)) RunButton(*button);
    }
}

void OnDrawItem(DRAWITEMSTRUCT item) {
    item.itemState &= ~ODS_FOCUS;
    if (item.CtlID == kScaleBar) {
        DrawScaleBar(item);
    } else if (item.CtlID == kTransmitLamp || item.CtlID == kReceiveLamp) {
        DrawPortLamp(item);
    } else {
        DrawShadedButton(item);
    }
}

INT_PTR ToolBarDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            gToolBarWindow = dialog;
            SubclassWindow(GetDlgItem(dialog, kScaleBar), ScaleBarProc);
            for (const int list : {+kScaleList, +kPortSelector}) SubclassWindow(GetDlgItem(dialog, list), ListProc);
            FillScaleList();
            ArrangeToolBar();
            return FALSE;
        case WM_SIZE: ArrangeToolBar(); return TRUE;
        case WM_COMMAND: OnCommand(LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: OnDrawItem(*reinterpret_cast<DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_DESTROY:
            RemoveAllSubclasses(GetDlgItem(dialog, kScaleBar));
            gToolBarWindow = nullptr;
            return FALSE;
    }
    return FALSE;
}

}  // namespace

void CreateToolBar() {
    CreateDialogParam("TOOLBAR", gMainWindow, ToolBarDialogProc);
}

void ArrangeToolBar() {
    RECT client{};
    if (!GetClientRect(gToolBarWindow, &client)) return;
    MoveWindow(GetDlgItem(gToolBarWindow, kScaleBar), 0, 0, client.right, kScaleBarHeight);

    int next = kMargin;
    const int middle = (kScaleBarHeight + client.bottom) / 2;
    const auto place = [&](int id, int width, int height, int fullHeight = 0) {
        const int x = gHebrew ? client.right - next - width : next;
        MoveWindow(GetDlgItem(gToolBarWindow, id), x, middle - height / 2, width, std::max(height, fullHeight));
        next += width;
    };

    place(kScaleList, kListWidth, kListHeight, kDroppedListHeight);
    std::pair<int, int> readout[] = {{kWidthAcross, kAcrossWidth}, {kUnitAcross, kUnitWidth}};
    if (gHebrew) std::ranges::reverse(readout);  // it reads from the left in both languages
    for (const auto& [id, width] : readout) {
        next += kMargin;
        place(id, width, kTextHeight);
    }

    const bool lamps = ArePortLampsShown();
    for (const int id : {kPortSelector, +kTransmitLamp, +kReceiveLamp}) {
        ShowDlgItem(gToolBarWindow, id, lamps);
        if (lamps && id == kPortSelector) place(id, kPortListWidth, kListHeight, kDroppedListHeight);
        if (lamps && id != kPortSelector) place(id, kLampWidth, kListHeight);
    }

    // Where they would become too narrow they stand in two low rows.
    const int room = client.right - next - kMargin, rows = ButtonWidth(room, 1) < kSmallestButton ? 2 : 1;
    const int width = ButtonWidth(room, rows);
    const int height = std::min((client.bottom - kScaleBarHeight) / rows, kButtonSize);
    for (const auto& group : kGroups) {
        if (std::ranges::any_of(group, HasWork)) next += kGroupGap;
        int row = 0;
        for (const Button& button : group) {
            ShowDlgItem(gToolBarWindow, button.id, HasWork(button));
            if (!HasWork(button)) continue;
            MoveWindow(GetDlgItem(gToolBarWindow, button.id), gHebrew ? client.right - next - width : next,
                       middle - height * rows / 2 + row * height, width, height);
            row = (row + 1) % rows;
            if (row == 0) next += width;
        }
        if (row != 0) next += width;
    }
}

void SetToolButton(int button, std::function<void()> run) {
    gButtonWork[button] = std::move(run);
    if (gToolBarWindow) ArrangeToolBar();
}

void PressToolButton(int button, bool pressed) {
    (pressed ? MarkFieldModified : ClearFieldMark)(gToolBarWindow, button);
}

void EnableToolButton(int button, bool enabled) {
    EnableDlgItem(gToolBarWindow, button, enabled);
}

std::string ToolButtonHelp(int id) {
    if (id == kScaleList) return LoadResString(kScaleListHelp);
    if (const Button* button = FindButton(id); button && button->help != 0) return LoadResString(button->help);
    const auto row = std::ranges::find(kOtherHelp, id, &std::pair<int, const char*>::first);
    return row == std::end(kOtherHelp) ? "" : Translate(row->second);
}

void ShowControlHelp(HWND control) {
    ShowHelpFor(control, ToolButtonHelp(GetDlgCtrlID(control)));
}
