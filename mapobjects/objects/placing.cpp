// MAPNEWICONS and MAPNEWSHAPES: the operator puts the new objects of other programs on the map, one after the other.
#include "mapobjects/objects/editors.h"
#include "mapobjects/objects/pickers.h"
#include "mapobjects/tables/icon_sources.h"
#include "mapobjects/tables/shape_sources.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"

namespace {

constexpr int kList = 155, kMapButton = 149;
constexpr int kIconVanishedText = 614, kShapeVanishedText = 658, kEditorOpenText = 659;

struct Placing {
    const char* templateName;
    ObjectTableList& tables;
    std::vector<std::string> (*names)(const std::string& source);
    void (*edit)(HWND dialog, const std::string& source, const std::string& name);
    int noTableText, nothingText, doneText;
    const char* doneCaption;
};

void EditIcon(HWND dialog, const std::string& source, const std::string& name) {
    const auto row = FindIconsWithoutPosition(source, name);
    row ? OpenIconEditor(dialog, row) : TellAboutObjects(kIconVanishedText, dialog);
}

void EditShape(HWND dialog, const std::string& source, const std::string& name) {
    if (EditedShape()) return TellAboutObjects(kEditorOpenText, dialog);
    const auto row = FindShapesWithoutPosition(source, name);
    row ? OpenShapeEditor(dialog, row) : TellAboutObjects(kShapeVanishedText, dialog);
}

const Placing kIcons{"MAPNEWICONS", gIconTables, ListIconsWithoutPosition, EditIcon, 590, 591, 615, "Map New Icons"};
const Placing kShapes{"MAPNEWSHAPES", gShapeTables, ListShapesWithoutPosition, EditShape, 651, 652, 660, " "};

// A line is the source, a tab and the name.
template <const Placing& kind>
INT_PTR PlacingDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    const bool maps = id == kMapButton || (id == kList && HIWORD(wParam) == LBN_DBLCLK);
    const auto row = maps || message == kMsgObjectSaved ? SelectedRow(dialog, kList) : std::nullopt;
    if (row && maps) {
        const std::string line = GetItemText(GetDlgItem(dialog, kList), row->index);
        kind.edit(dialog, line.substr(0, line.find('\t')), line.substr(line.find('\t') + 1));
    } else if (row && !DeleteListRow(dialog, kList, row->index)) {
        EnableDlgItem(dialog, kMapButton, false);
        MessageBox(dialog, LoadResString(kind.doneText), kind.doneCaption, MB_ICONINFORMATION);
        DestroyWindow(dialog);
    }
    if (id == IDOK || id == IDCANCEL) DestroyWindow(dialog);
    if (message == WM_DESTROY) EnableCommand(kind.tables.placeCommand, !kind.tables.tables.empty());
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

template <const Placing& kind>
void OpenPlacing() {
    constexpr int kTabStop = 68;
    if (FindDialog(kind.templateName)) return;
    if (kind.tables.tables.empty()) return TellAboutObjects(kind.noTableText);
    std::vector<std::string> lines;
    for (const ObjectTable& table : std::vector(kind.tables.tables))
        for (const std::string& name : kind.names(table.Name())) lines.push_back(table.Name() + '\t' + name);
    if (lines.empty()) return TellAboutObjects(kind.nothingText);

    const HWND dialog = CreateDialogParam(kind.templateName, gMainWindow, PlacingDialogProc<kind>);
    SendDlgItemMessage(dialog, kList, LB_SETTABSTOPS, 1, &kTabStop);
    for (const std::string& line : lines) AddListRow(dialog, kList, line, 0);
    SendDlgItemMessage(dialog, kList, LB_SETCURSEL, 0);
    EnableCommand(kind.tables.placeCommand, false);
    ShowWindow(dialog, SW_SHOW);
}

}  // namespace

void PlaceNewIconsDialog() {
    OpenPlacing<kIcons>();
}

void PlaceNewShapesDialog() {
    OpenPlacing<kShapes>();
}
