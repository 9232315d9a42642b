// ROUTELINES. An operator chooses his lines from a cluster; those who watch all lines have them loaded anew.
#include <set>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "model/language.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/diagram.h"
#include "routes/lines/diagram_dialogs.h"
#include "routes/list_rows.h"
#include "routes/route_tools.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/list_window.h"
#include "shell/ui/table_rows.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kCluster = 1329, kClusterLabel = 2363, kLineList = 155, kShownLines = 2345, kShowInDiagram = 208,
              kRestamp = 1595, kReload = 210;
constexpr int kQuestionCaption = 1407;
constexpr char kOutOfService[] = "\xEC\xE0 \xE1\xF9\xF8\xE5\xFA";

std::string NameOfLine(const std::string& line) {
    return line.substr(0, line.find(','));
}

// The operator's file holds the names in display order; this also turns them back.
std::string WithNameTurned(const std::string& line) {
    return ConvertToDisplayOrder(NameOfLine(line)) + line.substr(line.find(','));
}

bool IsInCluster(const std::string& line, LPARAM cluster) {
    return cluster == 0 || LineNumberOf(line) == cluster;
}

int StoredCluster() {
    int cluster = 0;
    const std::vector<std::string> lines = LinesOf(kShownLinesFile);
    if (!lines.empty() && lines[0].find(',') == std::string::npos) Scan(lines[0], "%d", cluster);
    return cluster;
}

void ListCluster(HWND dialog, LPARAM cluster) {
    const HWND list = GetDlgItem(dialog, kLineList), shown = GetDlgItem(dialog, kShownLines);
    SendMessage(list, LB_RESETCONTENT);
    SendMessage(shown, CB_RESETCONTENT);
    std::set<std::string> shownNames;
    for (const std::string& line :
         ReadLineFile(FileIsNotEmpty(kShownLinesFile) == 0 ? kShownLinesFile : kAllLinesFile)) {
        const std::string name = NameOfLine(WithNameTurned(line));
        if (IsInCluster(name, cluster) && shownNames.insert(name).second) AddComboItem(shown, name, 0);
    }
    SendMessage(shown, CB_SETCURSEL, 0);
    for (const std::string& line : ReadLineFile(kAllLinesFile))
        if (IsInCluster(line, cluster))
            SendMessage(list, LB_SETSEL, shownNames.contains(NameOfLine(line)), AddListRow(list, line, 0));
    SendMessage(list, LB_SETTOPINDEX, 0);
}

void FillDialog(HWND dialog, LPARAM) {
    for (const int id : {kRestamp, kReload}) ShowDlgItem(dialog, id, IsRouteOperator());
    for (const int id : {kCluster, kClusterLabel}) ShowDlgItem(dialog, id, !IsRouteOperator());
    FillClusterCombo(GetDlgItem(dialog, kCluster), StoredCluster());
    ListCluster(dialog, IsRouteOperator() ? 0 : SelectedComboNumber(GetDlgItem(dialog, kCluster)));
}

// False when that failed. Without a line chosen, the choice before stays.
bool StoreChoice(HWND dialog) {
    std::vector<std::string> lines = {std::to_string(SelectedComboNumber(GetDlgItem(dialog, kCluster)))};
    for (const std::string& line : SelectedTexts(GetDlgItem(dialog, kLineList))) lines.push_back(WithNameTurned(line));
    if (lines.size() == 1 || WriteTextLines(kShownLinesFile, lines)) return true;
    ComplainNotWritten(dialog, kShownLinesFile);
    return false;
}

void HandleCommand(HWND dialog, int id, int code) {
    if (id == kCluster && code == CBN_SELCHANGE) ListCluster(dialog, SelectedComboNumber(GetDlgItem(dialog, kCluster)));
    if (id == kLineList && code == LBN_DBLCLK && IsRouteOperator())
        SendDlgItemMessage(dialog, kLineList, LB_SETSEL, true, -1);
    if (id == kShowInDiagram)
        SelectDiagramLine(
            GetItemText(GetDlgItem(dialog, kShownLines), int(SendDlgItemMessage(dialog, kShownLines, CB_GETCURSEL))));
    if (id == kRestamp && MessageBox(dialog, "Update RTE Files Are You Sure ???", LoadResString(kQuestionCaption),
                                     MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES)
        WriteAllStopNames();
    if (id == IDCANCEL || id == kReload || (id == IDOK && (IsRouteOperator() || StoreChoice(dialog))))
        EndDialog(dialog, id);
}

// The line's name, its cluster and what passengers call it; the other fields of the file are for other programs.
void DrawLine(const DRAWITEMSTRUCT& item) {
    const std::vector<std::string> fields = SplitFields(GetItemText(item.hwndItem, item.itemID));
    constexpr size_t kClusterName = 1, kTitle = 3;
    const auto field = [&](size_t index) { return TableCell{index < fields.size() ? fields[index] : ""}; };
    DrawTableRow(item, {field(0), field(kClusterName), field(kTitle)});
}

void DrawRow(const DRAWITEMSTRUCT& item) {
    item.CtlID == kLineList ? DrawLine(item) : DrawBoldRow(item);
}

constexpr DLGPROC RouteLinesDlgProc = RowsDialogProc<FillDialog, HandleCommand, 0, DrawRow>;

}  // namespace

void FillClusterCombo(HWND combo, int cluster) {
    AddComboItem(combo, Translate("00-All"), 0);
    std::set<std::string> listed;
    for (const std::string& line : ReadLineFile(kAllLinesFile)) {
        const std::vector<std::string> fields = SplitFields(line);
        const std::string text = Format("%.3s-%s", fields[0], fields[1]);
        if (fields[1] != kOutOfService && listed.insert(text).second) AddComboItem(combo, text, LineNumberOf(line));
    }
    if (!SelectComboItem(combo, cluster)) SelectComboItem(combo, 0);
}

void ShowRouteLinesDialog(HWND diagram) {
    const INT_PTR button = DialogBoxParam("ROUTELINES", diagram, RouteLinesDlgProc);
    if (button != IDOK && button != kReload) return;
    if (button == kReload) CloseLineDiagram();
    if (IsRouteOperator()) HandleRouteUpdated();
    if (button == kReload) return;
    ReopenLineDiagram();
    if (gUserIsAdmin) SendGatewayTextMessage(kEveryStation, kRoutesChangedKind, "RouteUpdated");
}
