// FETCHRTE and SENDRTE: route files from the server, and to it.
#include <algorithm>
#include <functional>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/files/unsent.h"
#include "gateway/server_files.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "routes/lines/bus_lines.h"
#include "routes/list_rows.h"
#include "routes/register.h"
#include "routes/route_file.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"

namespace {

constexpr int kRouteList = 155;
constexpr int kSendLines = 2, kCloseSending = 3;

// The names of the organisation's line file; that of the operator holds only some of them.
void ListRoutesOfLines() {
    const HWND list = GetDlgItem(FindDialog("FETCHRTE"), kRouteList);
    if (!list) return;
    for (const char* path : {kAllLinesFile, kShownLinesFile}) {
        for (const std::string& line : ReadLineFile(path)) {
            const std::string name = line.substr(0, line.find(','));
            for (const int direction : DirectionsOf(name)) {
                const std::string route = direction == kReturn ? ReturnLineName(name) : name;
                if (PlainFileName(route) && SendMessage(list, LB_FINDSTRINGEXACT, -1, route) == LB_ERR)
                    SendMessage(list, LB_ADDSTRING, 0, route);
            }
        }
    }
}

// While the link is down the choice stays for later.
bool IsServerThere(HWND dialog) {
    if (!gGatewayLoggedIn) RefuseField(dialog, kRouteList, Translate("You are not logged in."));
    return gGatewayLoggedIn;
}

// False when the operator has yet to choose.
bool ForEachChosenFile(HWND dialog, void (*act)(const std::string& file)) {
    if (!IsServerThere(dialog)) return false;
    const std::vector<std::string> routes = SelectedTexts(GetDlgItem(dialog, kRouteList));
    if (routes.empty()) ShowListRequiredMessage(dialog);
    for (const std::string& route : routes) act(RouteFileName(route));
    return !routes.empty();
}

// Since the server's copy was last seen. A new serial, under which units get the same route again, is no change.
bool IsChangedHere(const std::string& route) {
    const std::string file = RouteFileName(route);
    const std::optional<Route> here = ReadRouteFile(file), before = ReadRouteFile(kBeforeFolder + file);
    return here && before && (here->points != before->points || here->stops != before->stops);
}

// With "No" the rest stays chosen.
bool MayReplaceChosenRoutes(HWND dialog) {
    const HWND list = GetDlgItem(dialog, kRouteList);
    std::vector<std::string> changed = SelectedTexts(list);
    std::erase_if(changed, std::not_fn(IsChangedHere));
    const std::string question = Translate("Routes that were changed here and not sent: %d. Replace them?");
    if (changed.empty() ||
        MessageBox(dialog, Format(question, changed.size()), "", MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES)
        return true;
    for (const std::string& route : changed)
        SendMessage(list, LB_SETSEL, false, SendMessage(list, LB_FINDSTRINGEXACT, -1, route));
    return false;
}

void OpenFetching(HWND, LPARAM) {
    ListRoutesOfLines();
    if (!IsRouteOperator()) RequestBusLineFiles();
}

void HandleFetching(HWND dialog, int id, int) {
    if (id == IDCANCEL ||
        (id == IDOK && MayReplaceChosenRoutes(dialog) && ForEachChosenFile(dialog, RequestServerFile)))
        EndDialog(dialog, 0);
}

constexpr DLGPROC ListRouteFilesProc = RowsDialogProc<OpenFetching, HandleFetching>;

void Upload(const std::string& file) {
    QueueFileUploadAs(file, "");
}

// The button that sends the line file has the id that Esc and the close box send too.
INT_PTR ListBusLinesProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const bool maySend = gUserLevel == kServerLevel;
    if (message == WM_INITDIALOG) {
        ListRouteFiles(GetDlgItem(dialog, kRouteList), LB_ADDSTRING);
        EnableDlgItem(dialog, IDOK, maySend);
        ShowDlgItem(dialog, kSendLines, maySend);
        return TRUE;
    }
    if (message != WM_COMMAND && message != WM_CLOSE) return FALSE;
    const int id = message == WM_CLOSE ? kCloseSending : LOWORD(wParam);
    if (id == kSendLines && maySend && GetKeyState(VK_ESCAPE) >= 0) {
        if (IsServerThere(dialog)) Upload(kAllLinesFile);
    } else if (id == IDCANCEL || id == kCloseSending || (id == IDOK && maySend && ForEachChosenFile(dialog, Upload))) {
        EndDialog(dialog, 0);
    }
    return TRUE;
}

}  // namespace

void RegisterServerDialogs() {
    RegisterDialog("FETCHRTE", ListRouteFilesProc);
    RegisterDialog("SENDRTE", ListBusLinesProc);
    for (const char* file : {kAllLinesFile, kShownLinesFile}) SetServerFileReader(file, ListRoutesOfLines);
}
