// TRACKSETUP and TRACKSYMBOL. Tracks are neither added nor removed here.
#include "tracks/setup/track_setup.h"

#include "gateway/kept_work.h"
#include "gateway/services.h"
#include "mapobjects/symbols/picker.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/subclass.h"
#include "shell/view/file_choosers.h"
#include "tracks/list/list.h"
#include "tracks/register.h"
#include "tracks/setup/action_window.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kNameList = 147, kSourceList = 139;  // beside kSymbolList
constexpr std::array kColumns = {kSymbolList, kNameList, kSourceList};
constexpr int kEditButton = 419, kExportButton = 1556;
constexpr int kSymbolCommand = 146, kUnitSourceCommand = 270, kGpsPortCommand = 276;
constexpr int kTextTrackIsActive = 540, kTextReplace = 541, kTextNoTrack = 543, kTextSourceCaption = 645;

constexpr std::pair<char, const char*> kPageOfLink[] = {
    {0, "ZPUDEVICESET"},         {kPacCommLink, "ZPUDEVICESET"},   {kKenwoodLink, "ZPUKWMSET"},
    {kMobitexLink, "ZPUMOBSET"}, {kTelephoneLink, "ZPUGSMSET"},    {kSmsLink, "ZPUSMSSET"},
    {kTetraLink, "TETRANOKIA"},  {kVariableIpLink, "ZPUVARIPSET"}, {kFixedIpLink, "ZPUCDPDSET"},
    {kMpt1327Link, "MPT1327"},   {kMap27Link, "ZPUMPT1343SET"}};

std::vector<TrackRecord> gAsOpened;  // a row's index is the number of its track
int gSetupSelfTrack = -1;

void ShowRow(int row) {
    const auto texts = TrackCellTexts(gSetupTracks[row], row == gSetupSelfTrack);
    for (size_t column = 0; column < kColumns.size(); ++column)
        SetItemText(GetDlgItem(gTrackSetupDialog, kColumns[column]), row, texts[column]);
}

INT_PTR TrackSymbolDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(dialog, DWL_USER, lParam);
    auto* choice = reinterpret_cast<SymbolChoice*>(GetWindowLong(dialog, DWL_USER));
    switch (message) {
        case WM_INITDIALOG: FillSymbolPicker(dialog, *choice); return TRUE;
        case WM_DRAWITEM:
            DrawSymbolPickerItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), choice->colour);
            return TRUE;
        case WM_COMMAND:
            TakeSymbolChoice(dialog, wParam, *choice);
            if (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL) EndDialog(dialog, LOWORD(wParam));
            return TRUE;
        default: return FALSE;
    }
}

void EditSymbol(HWND dialog, TrackRecord& record) {
    SymbolChoice choice{record.symbol, record.color};
    if (DialogBoxParam("TRACKSYMBOL", dialog, TrackSymbolDialogProc, &choice) != IDOK) return;
    record.symbol = uint8_t(choice.symbol);
    record.color = choice.colour;
}

bool AskToReplace(HWND dialog) {
    return MessageBox(dialog, LoadResString(kTextReplace), LoadResString(kTextSourceCaption),
                      MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES;
}

bool ConfirmSourceChange(HWND dialog, int row, char kind) {
    if (IsTrack(row) && gTrackActivity[row].IsActive() && gTrackActivity[row].IsOnLine()) {
        MessageBox(dialog, LoadResString(kTextTrackIsActive), "", MB_ICONEXCLAMATION);
        return false;
    }
    return gSetupTracks[row].kind == 0 || gSetupTracks[row].kind == kind || AskToReplace(dialog);
}

void SetupUnitByType(HWND dialog, TrackRecord& record) {
    record.kind = kDataLinkTrack;
    for (const auto& [link, page] : kPageOfLink) {
        if (link != record.linkType) continue;
        RegisteredDialogBox(page, dialog, gSetupTracks.size());
        return;
    }
}

void EditUnitSource(HWND dialog, int row) {
    TrackRecord& record = gSetupTracks[row];
    if (record.subKind == kBenefonUnit || record.subKind == kTcpIpUnit) {
        RegisteredDialogBox(record.subKind == kBenefonUnit ? "BENEFONSET" : "TCIPSET", dialog);
    } else if (!ConfirmSourceChange(dialog, row, kDataLinkTrack)) {
        return;
    } else if (record.subKind == kRemoteGpsUnit) {
        DialogBoxParam("RGPSSETUP", dialog, RemoteGpsSetupDlgProc);
    } else if (record.kind != kDataLinkTrack || record.subKind == kZpuUnit || AskToReplace(dialog)) {
        SetupUnitByType(dialog, record);
        if (row == gSetupSelfTrack) gSetupSelfTrack = -1;
    }
}

void EditGpsPort(HWND dialog, int row) {
    if (!ConfirmSourceChange(dialog, row, kGpsTrack)) return;
    TrackRecord& record = gSetupTracks[row];
    const bool hadPort = record.kind == kGpsTrack;
    const int port = ChooseGpsPort(dialog, hadPort ? record.port : -1);
    if (port < 0 || (hadPort && record.port != port && !AskToReplace(dialog))) return;
    record.kind = kGpsTrack;
    record.port = uint8_t(port);
    if (PortDeviceCode(port) == kDeviceUnitLine) record.subKind = kZpuUnit;
}

void Edit(HWND dialog, int command) {
    const int row = SetupTrackRow();
    if (row < 0) {
        MessageBox(dialog, LoadResString(kTextNoTrack), "");
        return;
    }
    if (command == kUnitSourceCommand) EditUnitSource(dialog, row);
    if (command == kGpsPortCommand) EditGpsPort(dialog, row);
    if (command == kSymbolCommand) EditSymbol(dialog, gSetupTracks[row]);
    RefreshSetupTrackRow();
}

// The server keeps the symbol and the colour of its own tracks.
void SendLook(int track, uint8_t symbol, COLORREF colour) {
    gTracks[track].symbol = symbol;
    gTracks[track].color = colour;
    SendTrackSetup(track);
    KeepUntilProven({.repeat = [=] { SendLook(track, symbol, colour); }});
}

// Only the rows that were edited. All but the look of its own vehicles is the server's, and may have changed meanwhile.
void Apply() {
    gTrackSetupChanged = true;
    for (int track = 0; track < std::min(int(gSetupTracks.size()), gTrackCount); ++track) {
        TrackRecord& edited = gSetupTracks[track];
        if (edited == gAsOpened[track]) continue;
        if (edited.kind == kGatewayTrack) {
            SendLook(track, edited.symbol, edited.color);
            continue;
        }
        if (track == gSelfTrack && track != gSetupSelfTrack) gSelfTrack = -1;
        edited.name = gTracks[track].name;
        edited.territoryId = gTracks[track].territoryId;
        edited.truckTypeId = gTracks[track].truckTypeId;
        gTracks[track] = edited;
        std::swap(edited, gAsOpened[track]);
    }
    NotifyTrackActionWindow(-1);
    RefillTrackList();
}

// Only the list that has the focus shows the chosen row; the others take it over when it loses that.
LRESULT SelectInStep(HWND list, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_SETFOCUS) ClearGroupListSelection(gTrackSetupDialog, list);
    if (message == WM_KILLFOCUS) SyncGroupListSelection(gTrackSetupDialog, list);
    return CallSavedWindowProc(list, SelectInStep, message, wParam, lParam);
}

void OnListCommand(HWND dialog, int list, int notification) {
    if (notification == LBN_SELCHANGE) SyncGroupListTop(GetDlgItem(dialog, list));
    if (notification != LBN_DBLCLK || SetupTrackRow() < 0) return;
    const char kind = gSetupTracks[SetupTrackRow()].kind;
    if (list == kSymbolList) PostMessage(dialog, WM_COMMAND, kSymbolCommand);
    if (list == kSourceList && kind == kDataLinkTrack) PostMessage(dialog, WM_COMMAND, kUnitSourceCommand);
    if (list == kSourceList && kind == kGpsTrack) PostMessage(dialog, WM_COMMAND, kGpsPortCommand);
}

void OnCommand(HWND dialog, int id, int notification) {
    switch (id) {
        case kSymbolList:
        case kNameList:
        case kSourceList: return OnListCommand(dialog, id, notification);
        case kEditButton: return Edit(dialog, kSymbolCommand);
        case kSymbolCommand:
        case kUnitSourceCommand:
        case kGpsPortCommand: return Edit(dialog, id);
        case kExportButton: ExportRemoteTracks(); return;
        case IDOK: Apply(); [[fallthrough]];
        case IDCANCEL: EndDialog(dialog, id);
    }
}

void Open(HWND dialog) {
    gTrackSetupDialog = dialog;
    gSetupTracks = gAsOpened = gTracks;
    gSetupSelfTrack = gSelfTrack;
    for (int row = 0; row < gTrackCount; ++row) {
        const auto texts = TrackCellTexts(gSetupTracks[row], row == gSetupSelfTrack);
        for (size_t column = 0; column < kColumns.size(); ++column)
            SendDlgItemMessage(dialog, kColumns[column], LB_ADDSTRING, 0, texts[column]);
    }
    for (const int list : kColumns) {
        PrepareTrackColumn(GetDlgItem(dialog, list));
        SubclassWindow(GetDlgItem(dialog, list), SelectInStep);
        SendDlgItemMessage(dialog, list, LB_SETCURSEL, 0);
    }
    EnableDlgItem(dialog, kEditButton, gTrackCount > 0);
}

void ShowNewNameInSetup(int track, const std::string&) {
    if (!gTrackSetupDialog || track >= std::ssize(gSetupTracks)) return;
    gSetupTracks[track].name = gAsOpened[track].name = gTracks[track].name;
    ShowRow(track);
}

// Of each row's two records, the copy is now the one that the track does not have.
void Close() {
    for (int row = 0; row < std::ssize(gSetupTracks); ++row)
        if (!IsModemStringInUse(row)) FreeModemString(gSetupTracks[row].modemStringOffset);
    gTrackSetupDialog = nullptr;
    gSetupTracks = gAsOpened = {};
}

INT_PTR TrackSetupDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: {
            const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
            if (size_t(item.itemID) < gSetupTracks.size()) DrawOwnerListItem(item, gSetupTracks[item.itemID].color);
            return TRUE;
        }
        default: return FALSE;
    }
}

}  // namespace

int SetupTrackRow() {
    int row = -1;
    for (const int list : kColumns)
        if (gTrackSetupDialog) row = std::max(row, int(SendDlgItemMessage(gTrackSetupDialog, list, LB_GETCURSEL)));
    return row;
}

void RefreshSetupTrackRow() {
    if (SetupTrackRow() >= 0) ShowRow(SetupTrackRow());
}

bool IsModemStringInUse(int row) {
    return gSetupTracks[row].modemStringOffset == gAsOpened[row].modemStringOffset;
}

void RegisterTrackSetup() {
    WhenTrackRenamed(ShowNewNameInSetup);
    SetCommand(kCmdTrackSetup, [] {
        if (gTrackSetupDialog) return;
        DialogBoxParam("TRACKSETUP", gMainWindow, TrackSetupDialogProc);
        Close();  // not before its pages, which hold on to their rows, have returned
    });
}
