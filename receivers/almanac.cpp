// Copies the almanac of a TSIP receiver into a file and back, with the progress window ALMPROG.
// A record of the file is: 130, data type, satellite, length, the data as received, 131.
#include "receivers/almanac.h"

#include <utility>

#include "base/scan.h"
#include "model/language.h"
#include "model/unit_message.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "receivers/readers.h"
#include "receivers/tsip.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr char kAlmanacFile[] = "TSIPALM.DAT", kUnfinishedFile[] = "TSIPALM.TMP";
constexpr size_t kAlmanacFileSize = 2403;
constexpr uint8_t kRecordStart = 130, kRecordEnd = 131, kSatelliteDataCommand = 0x38;
constexpr int kLastSatellite = 32;
constexpr uint32_t kAllPages = 0xFFFFFFFF;

enum Operation : uint8_t { kLoadRefused, kLoadAccepted, kData, kNoData };

constexpr int kProgressLog = 221, kStopButton = 287;
constexpr int kOwnersReadButton = 361;

constexpr int kTextNoData = 996, kTextUnexpected = 997, kTextCannotOpen = 1002, kTextStoreAnyway = 1003,
              kTextWrongSize = 1004, kTextBadData = 1005, kTextStored = 1006, kTextNotUpdated = 1007,
              kTextLoaded = 1008, kTextValid = 1013, kTextNotValid = 1014;
// The data type is added to these two.
constexpr int kTextReceived = 996, kTextLoadAnswer = 1007;

struct Exchange {
    uint32_t pagesSeen = 0;
    File file;  // open while a read runs
    SatelliteDataType awaitedType = kHealthData;
    int awaitedSatellite = 0;
    HWND window = nullptr;
    HWND owner = nullptr;
};
std::array<Exchange, kPortCount> gExchanges;

// 0 for a type that is no part of an almanac.
size_t DataLength(int type) {
    constexpr size_t kLengths[] = {66, 37, 40, 39};
    return type >= kAlmanacData && type <= kUtcData ? kLengths[type - kAlmanacData] : 0;
}

void Tell(int text) {
    PostIncomingMessage(LoadResString(text), kTransientMessage);
}

void ShowProgress(int port, const std::string& line) {
    AppendLogLine(GetDlgItem(gExchanges[port].window, kProgressLog), line + "\r\n");
}

void CleanUp(int port) {
    Exchange& exchange = gExchanges[port];
    if (exchange.file) DeleteFile(kUnfinishedFile);
    exchange.file.Close();
    EnableDlgItem(std::exchange(exchange.owner, nullptr), kOwnersReadButton, true);
    DestroyWindow(exchange.window);
}

void AbandonRead(int port) {
    if (gExchanges[port].file) Tell(kTextNotUpdated);
    CleanUp(port);
}

void FinishRead(int port) {
    if (gExchanges[port].file.Size() != kAlmanacFileSize || !CopyFile(kUnfinishedFile, kAlmanacFile))
        return AbandonRead(port);
    if (gExchanges[port].window) Tell(kTextStored);
    CleanUp(port);
}

INT_PTR AlmanacProgressDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        SetWindowText(dialog, GetWindowText(dialog) + Format(" Com %d", lParam + 1));
        return TRUE;
    }
    const int port = int(GetWindowLong(dialog, DWL_USER));
    if (message == WM_DESTROY) gExchanges[port].window = nullptr;
    if (message != WM_COMMAND || (LOWORD(wParam) != kStopButton && LOWORD(wParam) != IDCANCEL)) return FALSE;
    AbandonRead(port);
    return TRUE;
}

void OpenProgressWindow(int port) {
    gExchanges[port].window = CreateDialogParam("ALMPROG", gMainWindow, AlmanacProgressDialogProc, port);
}

void Request(int port, SatelliteDataType type, int satellite = 0) {
    gExchanges[port].awaitedType = type;
    gExchanges[port].awaitedSatellite = satellite;
    RequestSatelliteData(port, type, satellite);
}

// The order is: health, the satellites, ionosphere, UTC.
void RequestNext(int port) {
    const Exchange& exchange = gExchanges[port];
    if (exchange.awaitedType == kUtcData) return FinishRead(port);
    if (exchange.awaitedType == kIonosphereData) return Request(port, kUtcData);
    if (exchange.awaitedSatellite == kLastSatellite) return Request(port, kIonosphereData);
    Request(port, kAlmanacData, exchange.awaitedSatellite + 1);
}

void TakeRecord(int port, UnitMessageView report) {
    Exchange& exchange = gExchanges[port];
    const int type = report.u8(1), satellite = report.u8(2);
    if (report.u8(0) == kNoData) {
        ShowProgress(port, Format(LoadResString(kTextNoData), satellite));
        return AbandonRead(port);
    }
    if (report.u8(0) != kData || type != exchange.awaitedType || report.u8(3) != DataLength(type) ||
        (type == kAlmanacData && satellite != exchange.awaitedSatellite)) {
        ShowProgress(port, LoadResString(kTextUnexpected));
        return AbandonRead(port);
    }
    ShowProgress(port, Format(LoadResString(kTextReceived + type), satellite));
    exchange.file.Write(char(kRecordStart) + std::string(report.bytes(1)) + char(kRecordEnd));
    RequestNext(port);
}

// The records without their first and last byte; nothing when one of them is damaged.
std::optional<std::vector<std::string_view>> SplitRecords(UnitMessageView file) {
    std::vector<std::string_view> records;
    for (size_t at = 0; at < file.size(); at += records.back().size() + 2) {
        const size_t length = DataLength(file.u8(at + 1));
        if (file.u8(at) != kRecordStart || length == 0 || file.u8(at + 2) > kLastSatellite ||
            file.u8(at + 3) != length || file.u8(at + 4 + length) != kRecordEnd)
            return {};
        records.push_back(file.bytes(at + 1, 3 + length));
    }
    return records;
}

void Refuse(HWND owner, int text) {
    if (owner) MessageBox(owner, LoadResString(text), "", MB_ICONWARNING);
}

}  // namespace

void RequestSatelliteData(int port, SatelliteDataType type, int satellite) {
    SendTsipPacket(port, kSatelliteDataCommand, std::string{1, char(type), char(satellite)});
}

void ResetAlmanacExchange(int port) {
    CleanUp(port);
    gExchanges[port] = {};
}

bool IsAlmanacWindowOpen(int port) {
    return gExchanges[port].window != nullptr;
}

void NoteAlmanacPage(int port, int satellite) {
    Exchange& exchange = gExchanges[port];
    if (exchange.pagesSeen == kAllPages) return;
    exchange.pagesSeen |= 1u << satellite % 32;
    if (exchange.pagesSeen == kAllPages && !exchange.file && !exchange.window) StartTsipAlmanacRead(nullptr, port);
}

void HandleSatelliteData(int port, std::string_view data) {
    const UnitMessageView report(data);
    const int operation = report.u8(0), type = report.u8(1);
    if (operation == kLoadRefused || operation == kLoadAccepted) {
        const std::string verdict = LoadResString(operation == kLoadAccepted ? kTextValid : kTextNotValid);
        if (DataLength(type)) ShowProgress(port, Format(LoadResString(kTextLoadAnswer + type), verdict, report.u8(2)));
    } else if (gExchanges[port].file && type != kEphemerisData && report.size() == report.u8(3) + 4u) {
        TakeRecord(port, report);
    }
}

void StartTsipAlmanacRead(HWND owner, int port) {
    if (!IsSerialPort(port)) return;
    Exchange& exchange = gExchanges[port];
    if (owner && exchange.pagesSeen != kAllPages &&
        MessageBox(owner, LoadResString(kTextStoreAnyway), "", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    // All ports write the same file.
    for (int other = 0; other < kPortCount; ++other) CleanUp(other);
    exchange.file = File(kUnfinishedFile, FileMode::Create);
    if (!exchange.file) return Refuse(owner, kTextCannotOpen);
    if (owner) {
        exchange.owner = owner;
        EnableDlgItem(owner, kOwnersReadButton, false);
        OpenProgressWindow(port);
    }
    Request(port, kHealthData);
}

void LoadTsipAlmanac(HWND owner, int port) {
    if (!IsSerialPort(port)) return;
    const auto file = ReadWholeFile(kAlmanacFile);
    if (!file) return Refuse(owner, kTextCannotOpen);
    if (file->size() != kAlmanacFileSize) return Refuse(owner, kTextWrongSize);
    const auto records = SplitRecords(*file);
    if (!records) return Tell(kTextBadData);

    AbandonRead(port);
    OpenProgressWindow(port);
    for (const std::string_view record : *records) {
        SendTsipPacket(port, kSatelliteDataCommand, char(kData) + std::string(record));
        ReadTsipPackets(port);
        UpdateWindow(gExchanges[port].window);
    }
    CleanUp(port);
    Tell(kTextLoaded);
}
