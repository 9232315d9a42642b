// The commands of the main window that open the companion application's forms and reports.
#include "requests/dde/companion_commands.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/scan.h"
#include "integration/companion.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tracks/controls/controls.h"
#include "tracks/link.h"

namespace {

constexpr char kWindowTitle[] = "Kelvo - Microsoft Visual FoxPro";
constexpr int kActivateAllButton = 1063;

bool SendCompanionLogin() {
    return DdeExecute(ConnectCompanionDb(true), Format("PASSWORD %s, %s, %d", gUserName, gUserPassword, gUserLevel));
}

enum : int {
    kVehicleDriver = 110,
    kVehicleAtMark = 115,
    kActiveTracks = 128,
    kSetupTracks = 129,
    kVehicleDriverAgain = 141,
    kMessageReports = 188,
    kLogReport = 190,
    kDriverStatusV = 203,
    kStopReport = 225,
    kDriverStatusC = 226,
    kDriverStatusG = 232,
    kOwnForm = 247,
    kForms = 254,
    kFormReports = 255,
    kUsageReports = 260,
    kStopParkReport = 268,
    kChooseDatabase = 275,
    kEfReports = 600,
    kCombineReports = 666,
    kFivePositions = 1299,
    kMessages = 1304,
    kRegionStatus = 2260,
};

using Commands = std::vector<int>;

struct Form {
    int command;
    const char* word;
    Commands greys, enables = {};
};

const Form kVehicleForm = {kVehicleDriver, "SETVEHDRV", {kVehicleDriver, kVehicleAtMark}};

// The status forms share one window there, so each gives the others back.
const Form kFormTable[] = {
    kVehicleForm,
    {kVehicleDriverAgain, kVehicleForm.word, kVehicleForm.greys},
    {kMessages, "SHOWMESSAGES", {kMessages}},
    {kForms, "SHOWFORMS", {kForms}},
    {kFormReports, "FORMREPORTS", {kFormReports}},
    {kDriverStatusC, "DRVSTATC", {kRegionStatus}, {kDriverStatusV, kDriverStatusG, kFivePositions}},
    {kRegionStatus, "RGNSTAT", {kRegionStatus}, {kDriverStatusV, kDriverStatusG, kFivePositions}},
    {kDriverStatusV, "DRVSTATV", {kDriverStatusV}, {kRegionStatus, kDriverStatusG, kFivePositions}},
    {kDriverStatusG, "DRVSTATG", {kDriverStatusG}, {kRegionStatus, kDriverStatusV, kFivePositions}},
    {kMessageReports, "MSGREPORTS", {kMessageReports}},
    {kEfReports, "EFREPORTS", {kEfReports}},
    {kLogReport, "REQRPTLOG", {kLogReport}},
    {kStopReport, "REQRPTSTOP", {kStopReport}},
    {kStopParkReport, "REQRPTSTPARCV", {kStopParkReport}},
    {kCombineReports, "COMBINEREPORTS", {kCombineReports}},
    {kUsageReports, "USAGEREPORTS", {kUsageReports}},
};

constexpr std::pair<char, int> kReturnLetters[] = {
    {'0', kOwnForm},        {'1', kForms},          {'2', kFormReports},   {'5', kFivePositions},
    {'A', kStopParkReport}, {'B', kCombineReports}, {'C', kDriverStatusC}, {'F', kEfReports},
    {'G', kDriverStatusG},  {'I', kVehicleDriver},  {'I', kVehicleAtMark}, {'S', kVehicleDriver},
    {'S', kVehicleAtMark},  {'L', kLogReport},      {'M', kMessages},      {'N', kRegionStatus},
    {'R', kMessageReports}, {'T', kStopReport},     {'U', kUsageReports},  {'V', kDriverStatusV},
};

// The menu has no items for these commands, so their state is kept here.
std::set<int> gGrey;
bool gAllGrey = false;

void ChangeGrey(const Commands& greys, const Commands& enables) {
    gGrey.insert(greys.begin(), greys.end());
    for (const int command : enables) gGrey.erase(command);
}

// Grey first: the application may give the command back before it acknowledges.
void OpenForm(const Form& form, const std::string& text) {
    const std::set<int> before = gGrey;
    ChangeGrey(form.greys, form.enables);
    if (!DdeExecute(ConnectCompanionDb(true), text)) gGrey = before;
}

void ChooseDatabase() {
    gAllGrey = true;
    DdeExecute(ConnectCompanionDb(true), "CHOOSEDATABASE");
}

bool VehicleExists(const std::string& name) {
    int exists = 0;
    Scan(DdeRequest(ConnectCompanionDb(true), "EXISTVEHICLE " + name).value_or(""), "%d", exists);
    return exists != 0;
}

void ShowVehicleInfoAtCursor() {
    constexpr int kReachPixels = 7;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        const PositionFix fix = activity.CurrentFix();
        if (activity.IsActive() && activity.HasFix() &&
            IsDrawnNear(fix.latitude, fix.longitude, {gMarkedPointX, gMarkedPointY}, kReachPixels))
            return void(GetVehicleInfo(std::string(gTracks[track].name), nullptr));
    }
}

// The name with the fix before the last five, then those five with their places; zeros where there is no fix.
std::string FivePositionsOf(int track) {
    constexpr int kFixes = 5;
    const TrackActivity& activity = gTrackActivity[track];
    const int first = std::max(activity.recentIndex + 1 - kFixes, 0);
    const auto numbers = [&](int index) {
        if (index < 0 || index > activity.recentIndex) return std::string(";0;0;0");
        const PositionFix& fix = activity.recentFixes[index];
        return Format(";%ld;%ld;%ld", fix.latitude, fix.longitude, fix.time + gTimeZoneOffset);
    };
    std::string text = gTracks[track].name + numbers(first - 1);
    for (int index = first; index < first + kFixes; ++index) {
        const PositionFix& fix = activity.recentFixes[index];
        const std::string place = index > activity.recentIndex
                                      ? ""
                                      : DescribeLocationShort(fix.latitude, fix.longitude, LocationForm::PassedOn);
        text += Format(";%.150s%s", place, numbers(index));
    }
    return text;
}

// DBACTIVETRACKS and DBSETUPTRACKS: the active vehicles, or all, with their drivers as the companion knows them.
enum : int { kNameList = 1064, kDriverList, kPlaceList, kTimeList, kSourceList, kStateList };

std::string TimeOf(const PositionFix& fix) {
    const std::tm at = ShownTime(fix.time);
    const int month = at.tm_mon + 1;
    return Format("%d:%02d:%02d, %d/%d/%02d:", at.tm_hour, at.tm_min, at.tm_sec,
                  gDateOrderAmerican ? month : at.tm_mday, gDateOrderAmerican ? at.tm_mday : month, at.tm_year % 100);
}

void AddRow(HWND dialog, int track) {
    const std::string driver =
        DdeRequest(ConnectCompanionDb(false), "DRIVER " + gTracks[track].name + "; ").value_or("");
    const TrackActivity& activity = gTrackActivity[track];
    const PositionFix fix = activity.CurrentFix();
    AddListRow(dialog, kNameList, gTracks[track].name, track);
    AddListRow(dialog, kDriverList, driver, track);
    AddListRow(dialog, kPlaceList, activity.HasFix() ? DescribeLocationShort(fix.latitude, fix.longitude) : "", track);
    AddListRow(dialog, kTimeList, activity.HasFix() ? TimeOf(fix) : "", track);
    AddListRow(dialog, kSourceList, DescribeTrackSource(gTracks[track]), track);
    AddListRow(dialog, kStateList, Translate(activity.IsActive() ? "Active" : "Not active"), track);
}

// By the name in the row: the track numbers may have ended with the log-in meanwhile.
void OpenChosenVehicle(HWND dialog) {
    if (const auto row = RequiredRow(dialog, kNameList))
        GetVehicleInfo(GetItemText(GetDlgItem(dialog, kNameList), row->index), dialog);
}

INT_PTR TracksDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        const bool all = GetDlgItem(dialog, kStateList) != nullptr;
        for (int track = 0; track < gTrackCount; ++track)
            if (all || gTrackActivity[track].IsActive()) AddRow(dialog, track);
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    const bool inList = id >= kNameList && id <= kStateList;
    if (inList && HIWORD(wParam) == LBN_SELCHANGE) SyncGroupListSelection(dialog, GetDlgItem(dialog, id));
    if (id == IDOK || (inList && HIWORD(wParam) == LBN_DBLCLK)) OpenChosenVehicle(dialog);
    if (id == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}

void SetCompanionCommand(int command, std::function<void()> run) {
    SetCommand(command, [=] {
        if (!IsCompanionCommandGrey(command) && ConnectCompanionDb(true)) run();
    });
}

}  // namespace

bool GetVehicleInfo(const std::string& trackName, HWND dialog) {
    if (!ConnectCompanionDb(true)) return false;
    if (!VehicleExists(trackName)) {
        MessageBox(dialog ? dialog : gMainWindow, Format("This vehicle *%s* does not exist in the database", trackName),
                   "", MB_ICONINFORMATION);
        return false;
    }
    EndDialog(dialog, IDOK);
    OpenForm(kVehicleForm, "VEHINFO " + trackName);
    return true;
}

void SendFivePositions() {
    const HCONV companion = ConnectCompanionDb(true);
    if (!companion) return;
    bool any = false;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind != kDataLinkTrack || !activity.IsActive() || !activity.HasFix()) continue;
        DdePoke(companion, "FIVEPOS", FivePositionsOf(track));
        any = true;
    }
    if (!any) return PostIncomingMessage("No vehicles are active", kTransientMessage);
    ChangeGrey({kFivePositions}, {kRegionStatus, kDriverStatusV, kDriverStatusG});
}

void ReturnCompanionCommand(char letter) {
    for (const auto& [given, command] : kReturnLetters)
        if (given == letter) gGrey.erase(command);
}

void ReturnAllCompanionCommands() {
    gGrey.clear();
    gAllGrey = false;
}

bool IsCompanionCommandGrey(int command) {
    return gAllGrey || gGrey.contains(command);
}

void RegisterCompanionCommands() {
    RegisterDialog("DBACTIVETRACKS", TracksDialogProc);
    RegisterDialog("DBSETUPTRACKS", TracksDialogProc);
    for (const Form& form : kFormTable) SetCompanionCommand(form.command, [&form] { OpenForm(form, form.word); });
    SetCompanionCommand(kChooseDatabase, ChooseDatabase);
    SetCompanionCommand(kVehicleAtMark, ShowVehicleInfoAtCursor);
    SetCompanionCommand(kFivePositions, SendFivePositions);
    SetCompanionCommand(kActiveTracks, [] { RegisteredDialogBox("DBACTIVETRACKS", gMainWindow); });
    SetCompanionCommand(kSetupTracks, [] { RegisteredDialogBox("DBSETUPTRACKS", gMainWindow); });
}

void CompanionDbConnected() {
    const std::vector<HWND> windows = TopLevelWindows();
    const auto found = std::ranges::find(windows, kWindowTitle, GetWindowText);
    if (found == windows.end()) return PostIncomingMessage("Kelvo registered, but he's not there", kTransientMessage);
    gCompanionWindow = *found;
    PostIncomingMessage("Kelvo Database is running!!!!", kTransientMessage);
    ShowWindow(gMainWindow, SW_SHOW);
    RedrawMap();
    SetActiveWindow(gMainWindow);

    SendCompanionLogin();
    SendDateFormatToCompanionDb(gDateLetter);
    SendSwitchText();
    if (gAutoActivateUnits == kOptionOn) {
        CheckCommand(kCmdAutoActivate, true);
        PostMessage(gTrackControlsWindow, WM_COMMAND, kActivateAllButton);
    }
    ReturnAllCompanionCommands();
}
