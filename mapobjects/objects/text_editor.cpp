// NEWTEXT and MODIFYTEXT, and the other commands for text labels.
#include <cmath>
#include <utility>

#include "base/text.h"
#include "mapengine/draw/primitives.h"
#include "mapobjects/objects/editors.h"
#include "mapobjects/objects/pickers.h"
#include "mapobjects/objects/text_labels.h"
#include "mapobjects/register.h"
#include "mapobjects/symbols/picker.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr EditorKind kEditor{"NEWTEXT", "MODIFYTEXT", kCmdNewText, kCmdEditText};
constexpr int kTextField = 294, kFontButton = 292, kPlaceButton = 293;
constexpr int kNotPlacedText = 586, kNoLineText = 587, kNoLabelText = 588, kPlacingHint = 695;
constexpr int kShowText = 721, kHideText = 722;

TextLabel gDraft;  // its font and colour stay for the next
bool gPlaced = false;
std::optional<TextLabel> gOriginal;  // none for a new label
bool gHintShown = false;
const BelongsToOperator kOwner{gDraft, gHintShown};

void ShowColour(HWND dialog) {
    SetControlColors(GetDlgItem(dialog, kTextField), gDraft.colour, CLR_DEFAULT);
}

void Fill(HWND dialog) {
    kEditor.Begin(dialog);
    if (!gDraft.font.lfFaceName[0]) gDraft.font = {.lfHeight = 12, .lfWidth = 8, .lfCharSet = gMapCharSet};
    gPlaced = gOriginal.has_value();
    if (gOriginal) gDraft = *gOriginal;
    SendDlgItemMessage(dialog, kTextField, EM_LIMITTEXT, kMaxLabelText);
    SetDlgItemText(dialog, kTextField, gOriginal ? gDraft.text : "");
    FillColourList(dialog, kColourList, gDraft.colour);
    ShowColour(dialog);
}

void StartPlacing(HWND dialog) {
    gPlaced = false;
    ShowWindow(dialog, SW_HIDE);
    BeginMouseTool(LineToolProc, dialog, LoadCursor(IDC_CROSS));
    if (!std::exchange(gHintShown, true)) PostIncomingMessage(LoadResString(kPlacingHint), kTransientMessage);
}

void TakeLine(HWND dialog, const ToolCorners* line) {
    ClearToolResultWindow(dialog);
    ShowWindow(dialog, SW_SHOW);
    if (!line || line->from == line->to) return TellAboutObjects(kNoLineText, dialog);
    const POINT from = MapPixelOf(line->from.lat, line->from.lon), to = MapPixelOf(line->to.lat, line->to.lon);
    gDraft.anchor = line->from;
    gDraft.angle = std::atan2(to.y - from.y, to.x - from.x);
    gPlaced = true;
    EnableDlgItem(dialog, IDOK, true);
    SetFocus(GetDlgItem(dialog, GetDlgItemText(dialog, kTextField).empty() ? kTextField : IDOK));
}

void ToggleRegionNameDisplay() {
    gTextLabelsShown = !gTextLabelsShown;
    SetCommandText(kCmdHideTexts, LoadResString(gTextLabelsShown ? kHideText : kShowText));
    RedrawMap();
}

void Save(HWND dialog, int button) {
    if (!gPlaced) {
        MessageBox(dialog, LoadResString(kNotPlacedText), Translate("Place the text first"), MB_ICONEXCLAMATION);
        SetFocus(GetDlgItem(dialog, kPlaceButton));
        return;
    }
    gDraft.text = GetDlgItemText(dialog, kTextField);
    if (Trimmed(gDraft.text).empty()) return ComplainAboutField(dialog, kTextField, Translate("Write a text first."));
    if (!StoreTextLabel(gDraft, gOriginal)) return TellNotSaved(dialog);
    FinishSaving(dialog, button);
}

void OnCommand(HWND dialog, int id, int code) {
    if (const auto row = id == kColourList && code == LBN_SELCHANGE ? SelectedRow(dialog, id) : std::nullopt) {
        gDraft.colour = COLORREF(row->data);
        ShowColour(dialog);
    }
    if (id == kFontButton) ChooseFont(dialog, &gDraft.font);
    if (code == EN_CHANGE || code == LBN_SELCHANGE) EnableDlgItem(dialog, IDOK, true);
    if (id == kPlaceButton) StartPlacing(dialog);
    if (id == IDOK || id == kSaveButton) Save(dialog, id);
    if (id == IDCANCEL) DestroyWindow(dialog);
}

INT_PTR TextLabelDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Fill(dialog); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: DrawColourListItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case kMsgToolResult: TakeLine(dialog, reinterpret_cast<const ToolCorners*>(lParam)); return TRUE;
        case WM_DESTROY: kEditor.End(dialog); return TRUE;
    }
    return FALSE;
}

void OpenEditor(const std::optional<TextLabel>& label) {
    if (kEditor.Raise()) return;
    gOriginal = label;
    ShowWindow(
        CreateDialogParam(label ? kEditor.modifyTemplate : kEditor.newTemplate, gMainWindow, TextLabelDialogProc),
        SW_SHOW);
}

bool ShowModifyTextDialog(bool showMessage) {
    const std::vector<int> found = TextLabelsInBox(TextBoxAtMark());
    if (!found.empty())
        OpenEditor(ReadTextLabel(gTextLabels.Records()[found.back()]));
    else if (showMessage)
        TellAboutObjects(kNoLabelText);
    return !found.empty();
}

void DeleteTextLabelAt() {
    const MapBounds box = TextBoxAtMark();
    std::vector<int> found = TextLabelsInBox(box);
    std::string texts;
    for (const int label : found) texts += ReadTextLabel(gTextLabels.Records()[label]).text + ' ';
    if (texts.empty()) return TellAboutObjects(kNoLabelText);
    if (!MayDelete(Trimmed(texts), found.size())) return;
    found = TextLabelsInBox(box);
    while (!found.empty() && gTextLabels.Delete(found.back())) found.pop_back();
    RedrawMap();
}

}  // namespace

void RegisterTextLabels() {
    SetPaintLayer(Layer::TextLabels, DrawTextLabels);
    SetCommand(kCmdNewText, [] { OpenEditor(std::nullopt); });
    SetCommand(kCmdEditText, [] { ShowModifyTextDialog(true); });
    SetCommand(kCmdDeleteText, DeleteTextLabelAt);
    SetCommand(kCmdHideTexts, ToggleRegionNameDisplay);
    WhenOperatorChanges(ShowTextLabels);
}

bool EditTextAtMark() {
    return gTextLabelsShown && ShowModifyTextDialog(false);
}

void ShowTextLabels() {
    gTextLabelsShown = false;
    ToggleRegionNameDisplay();
}
