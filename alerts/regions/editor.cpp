// The region editor: names, shape, look and sound. Its plain settings are in fields.cpp.
#include "alerts/regions/editor.h"

#include <algorithm>
#include <utility>

#include "alerts/regions/fields.h"
#include "alerts/regions/map.h"
#include "alerts/regions/merge.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/draw/symbol_library.h"
#include "mapobjects/objects/shape_drawing.h"
#include "mapobjects/objects/shape_hits.h"
#include "mapobjects/symbols/picker.h"
#include "model/lifetime.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/colours.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "shell/view/file_choosers.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr char kTemplate[] = "EDITALERT";
constexpr int kPageTabs = 100, kNameField = 150, kDisplayNameField = 1411;
constexpr int kDrawButton = 285, kAreaButton = 1167, kRegionAtMarkButton = 278;
constexpr int kPatternList = 140, kSample = 148, kSoundField = 294, kSoundButton = 367, kBeepButton = 368;
constexpr int kRectangleRadio = 514, kPolygonRadio = 517;
constexpr int kFirstOfPage[] = {101, 102, kRegionAtMarkButton};  // and the first control that is on both
constexpr size_t kFirstColour = 4;                               // blue: red is for alarms

struct ShapeTool {
    int radio;
    char shape;
    WNDPROC tool;
    const char* cursor;
    const char* hint;
};
const ShapeTool kShapeTools[] = {
    {515, 'C', CircleToolProc, "CircleCursor", "Press at the centre and drag to draw a circle"},
    {514, 'R', RectangleToolProc, IDC_CROSS, "Press and drag to draw a rectangle"},
    {517, 'P', PolygonToolProc, "PolygonCursor", "Click at each corner, and double-click to finish"},
    {516, 'T', PolygonCursorToolProc, "PolygonCursor", "Click at each bend, and double-click to finish"},
};

std::optional<RegionDraft> gDraft;
AlertRegion gPickedArea;  // of the map, offered by SetCurrentRegionFromPolygon
char gLastShape = 'C';
const BelongsToOperator kOwner{gPickedArea, gLastShape};

const ShapeTool& ChosenTool(HWND dialog) {
    const auto* tool =
        std::ranges::find_if(kShapeTools, [&](const ShapeTool& row) { return IsDlgButtonChecked(dialog, row.radio); });
    return tool != std::end(kShapeTools) ? *tool : kShapeTools[0];
}

int PageOf(HWND dialog, HWND wanted) {
    int page = -1;
    for (const HWND control : ChildWindows(dialog)) {
        if (GetParent(control) == dialog && std::ranges::count(kFirstOfPage, GetDlgCtrlID(control))) ++page;
        if (control == wanted) break;
    }
    return page;
}

void ShowPage(HWND dialog, int shown) {
    SendDlgItemMessage(dialog, kPageTabs, TCM_SETCURSEL, shown);
    for (const HWND control : ChildWindows(dialog)) {
        const int page = GetParent(control) == dialog ? PageOf(dialog, control) : -1;
        if (page == 0 || page == 1) ShowWindow(control, page == shown ? SW_SHOW : SW_HIDE);
    }
}

void ShowLook(HWND dialog) {
    for (const int id : {kPatternList, kSample}) InvalidateRect(GetDlgItem(dialog, id), nullptr, true);
    RedrawMap();
}

void ShowShape(HWND dialog) {
    const auto* tool = std::ranges::find(kShapeTools, gDraft->region.record.shape, &ShapeTool::shape);
    if (tool != std::end(kShapeTools)) CheckRadioButton(dialog, kRectangleRadio, kPolygonRadio, tool->radio);
    ShowLook(dialog);
}

void ShowSound(HWND dialog) {
    const std::string& file = gDraft->region.soundFile;
    SetDlgItemText(dialog, kSoundField, file.empty() ? Translate("Beep") : FileNamePart(file));
    EnableDlgItem(dialog, kBeepButton, !file.empty() && !gUseOrganisationAlerts);
}

// The organisation's file holds the names and the circle of a region, and nothing else.
void EnableWhatTheSetHolds(HWND dialog) {
    const bool all = !gUseOrganisationAlerts;
    for (const int id : {kPatternList, kColourList, kSoundButton}) EnableDlgItem(dialog, id, all);
    ShowSound(dialog);
    EnableRegionFields(dialog, all);
}

void SelectRowWith(HWND list, LPARAM data) {
    SendMessage(list, LB_SETCURSEL, FindRowByData(list, data));
}

void ShowDraft(HWND dialog, RegionDraft draft) {
    gDraft = draft;
    SetDlgItemText(dialog, kNameField, draft.region.Name());
    SetDlgItemText(dialog, kDisplayNameField, draft.region.displayName);
    SelectRowWith(GetDlgItem(dialog, kPatternList), draft.region.Pattern());
    SelectRowWith(GetDlgItem(dialog, kColourList), draft.region.Colour());
    ShowRegionFields(dialog, draft.region.record);
    EnableWhatTheSetHolds(dialog);
    ShowShape(dialog);
    NoteMarkInRegionEditor();
}

void PrepareSwatches(HWND dialog, int list, int columns) {
    RECT client{};
    GetClientRect(GetDlgItem(dialog, list), &client);
    constexpr int kFrame = 4;
    SendDlgItemMessage(dialog, list, LB_SETITEMHEIGHT, 0, (client.bottom - kFrame) / 2);
    SendDlgItemMessage(dialog, list, LB_SETCOLUMNWIDTH, (client.right - kFrame) / columns);
}

void Prepare(HWND dialog) {
    constexpr int kPatternColumns = 6, kColourColumns = 8;
    SendDlgItemMessage(dialog, kPageTabs, TCM_INSERTITEM, 0, Translate("Region"));
    SendDlgItemMessage(dialog, kPageTabs, TCM_INSERTITEM, 1, Translate("In the vehicle's unit"));
    SendDlgItemMessage(dialog, kNameField, EM_LIMITTEXT, kMaxRegionName);
    SendDlgItemMessage(dialog, kDisplayNameField, EM_LIMITTEXT, kMaxRegionDisplayName);
    PrepareSwatches(dialog, kPatternList, kPatternColumns);
    PrepareSwatches(dialog, kColourList, kColourColumns);
    for (int code = 0; code < std::ssize(gPatternCodeMap); ++code)
        if (code == kHollowPatternCode || FindPattern(code))
            AddListRow(dialog, kPatternList, std::to_string(code), code);
    for (const COLORREF colour : gCustomColours) AddListRow(dialog, kColourList, "", colour);
    EnableDlgItem(dialog, kAreaButton, false);
    PrepareRegionFields(dialog);

    RegionDraft fresh;
    fresh.region.record.shape = gLastShape;
    fresh.region.record.colourWord = uint32_t{kHollowPatternCode} << 24 | gCustomColours[kFirstColour];
    ShowDraft(dialog, fresh);
    SetFocus(GetDlgItem(dialog, kNameField));
}

void TakeLook(HWND dialog) {
    AlertRegion& region = gDraft->region;
    const auto pattern = SelectedRow(dialog, kPatternList), colour = SelectedRow(dialog, kColourList);
    region.record.colourWord =
        uint32_t(pattern ? pattern->data : region.Pattern()) << 24 | uint32_t(colour ? colour->data : region.Colour());
    ShowLook(dialog);
}

void TakeNames(HWND dialog, int field) {
    const std::string text = Trimmed(GetDlgItemText(dialog, field));
    if (field == kNameField)
        SetFieldText(gDraft->region.record.name, text);
    else
        gDraft->region.displayName = text;
    RedrawMap();
}

void DrawItem(HWND dialog, const DRAWITEMSTRUCT& item) {
    const AlertRegion& region = gDraft->region;
    const bool isLine = ChosenTool(dialog).shape == 'T';
    if (item.CtlID == kSample) DrawPatternSample(item, region.Colour(), region.Pattern(), isLine);
    if (item.itemID < 0) return;
    if (item.CtlID == kPatternList) DrawPatternSample(item, region.Colour(), int(item.itemData), isLine);
    if (item.CtlID == kColourList) DrawColourListItem(item);
}

void StartDrawing(HWND dialog) {
    const ShapeTool& tool = ChosenTool(dialog);
    const AlertRegion& region = gDraft->region;
    gLastShape = tool.shape;
    if (region.points.empty()) gDraft->region.record.shape = tool.shape;  // also if he gives up now
    ShowWindow(dialog, SW_HIDE);
    BeginMouseTool(tool.tool, dialog, LoadCursor(tool.cursor));
    if (tool.shape == 'P' && region.record.shape == 'P') ResumePolygonAtNearestEdge(region.points);
    if (tool.shape == 'T' && region.record.shape == 'T') PresetToolPoints(region.points);
    ShowStandingNote(Translate(tool.hint));
}

std::vector<GeoPoint> DrawnPoints(char shape, LPARAM result) {
    if (shape == kShapeCircle) {
        const auto* circle = reinterpret_cast<const ToolCircle*>(result);
        return CirclePoints(circle->centre, circle->radius);
    }
    if (shape != kShapeRectangle) return ToolPoints(result);
    const auto* corners = reinterpret_cast<const ToolCorners*>(result);
    return RectanglePoints(corners->from, corners->to);
}

void TakeDrawnShape(HWND dialog, char shape, LPARAM result) {
    if (shape != 0) gDraft->region.SetShape(shape, DrawnPoints(shape, result));
    ShowShape(dialog);
    ShowWindow(dialog, SW_SHOW);
    SetFocus(GetDlgItem(dialog, gDraft->region.Name().empty() ? kNameField : shape != 0 ? IDOK : kDrawButton));
}

void TakePickedArea(HWND dialog) {
    gDraft->region.SetShape('P', gPickedArea.points);
    if (gDraft->region.Name().empty()) SetDlgItemText(dialog, kNameField, gPickedArea.Name());
    if (gDraft->region.displayName.empty()) SetDlgItemText(dialog, kDisplayNameField, gPickedArea.displayName);
    for (const int field : {kNameField, kDisplayNameField}) TakeNames(dialog, field);
    ShowShape(dialog);
}

void ChooseSound(HWND dialog, int button) {
    const std::string file = button == kSoundButton ? ChooseSoundFile(dialog) : "";
    if (!gDraft || (file.empty() && button == kSoundButton)) return;
    gDraft->region.soundFile = file;
    gDraft->region.record.soundPosition = -1;
    ShowSound(dialog);
}

struct Objection {
    int control = 0;
    std::string text;
};

Objection CheckDraft(HWND dialog) {
    AlertRegion& region = gDraft->region;
    const std::string name = region.Name();
    if (name.empty()) return {kNameField, Translate("Give the region a name.")};
    if (name != gDraft->storedName)
        if (const std::string objection = ObjectionToRegionName(name, gDraft->storedName); !objection.empty())
            return {kNameField, objection};
    if (region.points.empty()) return {kDrawButton, Translate("Draw the region first.")};
    if (gUseOrganisationAlerts && region.record.shape != 'C')
        return {kDrawButton, Translate("The organisation's regions can only be circles.")};
    if (const int wrong = ReadRegionFields(dialog, region.record))
        return {wrong, Translate("This value cannot be used.")};
    return {};
}

// Another operator may have given the region a new name. It is still the same place, drawn at the same time.
void FollowNewName() {
    if (!gDraft->storedName || FindAlertRegionByName(*gDraft->storedName)) return;
    const AlertRegion& opened = gDraft->asOpened;
    for (const AlertRegion& region : AlertRegions())
        if (region.record.creationTime == opened.record.creationTime && region.record.shape == opened.record.shape &&
            region.points == opened.points)
            gDraft->storedName = region.Name();
}

// Clients, the mouse and other operators may have changed or deleted the region while it was being edited.
bool TakeUpTheirChanges(HWND dialog) {
    if (!gDraft->storedName || !AreAlertRegionsOpen()) return true;
    const RegionDraft draft = *gDraft;
    const std::string name = *draft.storedName;
    const auto ask = [&](const char* question, const std::string& details) {
        const int answer = MessageBox(dialog, Format(Translate(question), name) + details, GetWindowText(dialog),
                                      MB_YESNO | MB_ICONQUESTION);
        // The editor may have been closed or turned to another region.
        return gDraft && gDraft->storedName == name ? answer : 0;
    };
    const AlertRegion* stored = FindAlertRegionByName(name);
    if (!stored) return ask("%s has been deleted meanwhile. Store it again?", "") == IDYES;

    const AlertRegion theirs = *stored;
    Disputes disputes;
    AlertRegion merged = MergeRegion(draft.asOpened, draft.region, theirs, disputes);
    if (!disputes.AreOpen()) {
        gDraft->region = merged;
        return true;
    }
    const int answer = ask("%s has been changed meanwhile. Replace it by what you see here?", disputes.List());
    if (answer == 0) return false;
    disputes.Settle(answer == IDYES);
    merged = MergeRegion(draft.asOpened, draft.region, theirs, disputes);
    ShowDraft(dialog, {merged, name, theirs});
    return answer == IDYES && TakeUpTheirChanges(dialog);
}

void Save(HWND dialog) {
    FollowNewName();
    if (const Objection objection = CheckDraft(dialog); !objection.text.empty()) {
        const HWND control = GetDlgItem(dialog, objection.control);
        ShowPage(dialog, PageOf(dialog, control));
        SetFocus(control);
        SendMessage(control, EM_SETSEL, 0, -1);
        MessageBox(dialog, objection.text, GetWindowText(dialog), MB_ICONEXCLAMATION);
        return;
    }
    if (!TakeUpTheirChanges(dialog)) return;
    const auto& [region, storedName, asOpened] = *gDraft;
    const bool exists = storedName && FindAlertRegionByName(*storedName);
    if (exists ? ReplaceAlertRegion(*storedName, region) : AddAlertRegion(region)) DestroyWindow(dialog);
}

void OnCommand(HWND dialog, int id, int code) {
    if (id == IDOK) return Save(dialog);
    if (id == IDCANCEL) DestroyWindow(dialog);
    if (id == kDrawButton) StartDrawing(dialog);
    if (id == kAreaButton) TakePickedArea(dialog);
    if (id == kRegionAtMarkButton && AlertRegionAtMark()) EditAlertRegion(*AlertRegionAtMark());
    if (id == kSoundButton || id == kBeepButton) ChooseSound(dialog, id);
    if (id == kAlwaysRadio || id == kByDaysRadio) EnableScheduleFields(dialog);
    if (id >= kRectangleRadio && id <= kPolygonRadio) ShowLook(dialog);
    if ((id == kPatternList || id == kColourList) && code == LBN_SELCHANGE) TakeLook(dialog);
    if ((id == kNameField || id == kDisplayNameField) && code == EN_CHANGE) TakeNames(dialog, id);
}

INT_PTR EditAlertDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) Prepare(dialog);
    if (!gDraft) return FALSE;
    switch (message) {
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_NOTIFY: ShowPage(dialog, int(SendDlgItemMessage(dialog, kPageTabs, TCM_GETCURSEL))); return TRUE;
        case WM_DRAWITEM: DrawItem(dialog, *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case kMsgToolResult: TakeDrawnShape(dialog, char(wParam), lParam); return TRUE;
        case WM_DESTROY:
            EndMouseToolOf(dialog);
            gDraft.reset();
            RedrawMap();
            return TRUE;
        default: return FALSE;
    }
}

}  // namespace

void ShowEditAlertDialog() {
    HWND dialog = FindDialog(kTemplate);
    if (!dialog) {
        dialog = CreateDialogParam(kTemplate, gMainWindow, EditAlertDialogProc);
        PlaceOverMap(dialog, MapPlace::TopRight);
    }
    EndMouseToolOf(dialog);
    ShowWindow(dialog, SW_SHOW);
}

void EditAlertRegion(AlertRegion region) {
    ShowEditAlertDialog();
    ShowDraft(FindDialog(kTemplate), {region, region.Name(), region});
}

const RegionDraft* EditedRegion() {
    return gDraft ? &*gDraft : nullptr;
}

void MakeEditedRegionNew() {
    if (!gDraft) return;
    gDraft->storedName.reset();
    EnableWhatTheSetHolds(FindDialog(kTemplate));
}

void NoteMarkInRegionEditor() {
    if (gDraft) EnableDlgItem(FindDialog(kTemplate), kRegionAtMarkButton, AlertRegionAtMark() != nullptr);
}

void SetCurrentRegionFromPolygon(const std::vector<GeoPoint>& points, const std::string& name) {
    if (!gDraft || points.size() < 3) return;
    gPickedArea = MakeAlertRegion(Trimmed(name), 'P', points);
    gPickedArea.displayName = name;
    EnableDlgItem(FindDialog(kTemplate), kAreaButton, true);
}
