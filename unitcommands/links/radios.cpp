// The pages for a unit's trunked radio (MAP27, Tetra, MPT 1327) and for its radio modem.
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr char kMap27Window[] = "MAP27SETTINGS", kTetraWindow[] = "TETRASETTINGS", kMptWindow[] = "MPTCTL",
               kModemWindow[] = "ZPUKTZMODEMSET";
constexpr size_t kAddressesLength = 26, kTrackingLength = 14, kMptLength = 18, kDelaysLength = 14, kOldDelayLength = 12;
constexpr int kSendMptButton = 226, kTransmitDelay = 1206;

constexpr Field kAddresses[] = {U32Field(1259, 10), U32Field(1260, 14), U32Field(1261, 18), U32Field(160, 22)};

constexpr Field kDuration = U8Field(1080, 11);
constexpr Field kTracking[] = {U8Field(1094, 10), kDuration, CheckField(1191, 12, 0)};

constexpr Field kMptAddress[] = {U32Field(1049, 10).ShownAs("%04d")};

constexpr Field kDelays[] = {U16Field(kTransmitDelay, 10).WhenEmpty(15), U16Field(1207, 12)};
constexpr Field kOldDelay[] = {U8Field(kTransmitDelay, 10)};

// A MAP27 address is written "prefix;ident".
constexpr int kPrefixShift = 16, kMostPrefix = 127, kMostIdent = 8191;

uint32_t ParseMap27Address(const std::string& text) {
    double prefix = 0, ident = 0;
    if (Scan(text, "%lf;%lf", prefix, ident) < 2) return 0;
    return int(std::clamp<double>(prefix, 0, kMostPrefix)) << kPrefixShift |
           int(std::clamp<double>(ident, 0, kMostIdent));
}

// What the operator has typed before the answer stays.
void FillMap27(HWND window, const UnitMessageView& report) {
    for (const Field& field : kAddresses) {
        const uint32_t address = report.u32(field.offset);
        if (ParseMap27Address(GetDlgItemText(window, field.control))) continue;
        SetDlgItemText(window, field.control,
                       address ? Format("%d;%d", address >> kPrefixShift & kMostPrefix, address & kMostIdent) : ";");
    }
}

void OpenMap27(HWND window, int track) {
    FillMap27(window, {});
    SendShortUnitCommand(track, kAskRadioAddressesType);
}

void OpenTetra(HWND window, int track) {
    for (const Field& field : kAddresses) SendDlgItemMessage(window, field.control, EM_LIMITTEXT, 8);
    SendShortUnitCommand(track, kAskRadioAddressesType);
}

void SendAddresses(HWND window, int track, const UnitMessage& command) {
    if (SendNow(track, command)) PostIncomingMessage("The new addresses were sent to the ZPU", kTransientMessage);
    CloseUnitWindow(window);
}

void SendMap27(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kRadioAddressesType, kAddressesLength);
    for (const Field& field : kAddresses)
        StoreValue(field, command, ParseMap27Address(GetDlgItemText(window, field.control)));
    SendAddresses(window, track, command);
}

void SendTetra(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kRadioAddressesType, kAddressesLength);
    if (ReadForm(window, kAddresses, command)) SendAddresses(window, track, command);
}

void ShowRadioAddresses(int, const UnitMessageView& report, int track) {
    FillMap27(FindUnitWindow(track, kMap27Window), report);
    FillRest(FindUnitWindow(track, kTetraWindow), kAddresses, report);
}

bool SendTimedTracking(int track, const UnitMessage& command) {
    return StoredValue(kDuration, command) > 1 && SendNow(track, command);
}

void StartTracking(HWND window, int track) {
    UnitMessage tracking = BlankUnitMessage(kTimedTrackingType, kTrackingLength);
    if (!ReadForm(window, kTracking, tracking)) return;
    SendTimedTracking(track, tracking);
    CloseUnitWindow(window);
}

void OpenMpt(HWND window, int track) {
    constexpr int kAskAddressStatus = 12, kAddressDigits = 4;
    SendDlgItemMessage(window, kMptAddress[0].control, EM_LIMITTEXT, kAddressDigits);
    if (!SendKenwoodStatusCall(track, kAskAddressStatus, kMptAddressType))
        SendShortUnitCommand(track, kAskMptAddressType);
}

// A radio on a serial port needs a rest between two calls.
void SendMpt(HWND window, int track) {
    constexpr int kRestMilliseconds = 3000;
    const int port = gTrackActivity[track].sourcePort;
    UnitMessage command = BlankUnitMessage(kMptAddressType, kMptLength);
    UnitMessage tracking = BlankUnitMessage(kTimedTrackingType, kTrackingLength);
    if (!ReadForm(window, kMptAddress, command) || !ReadForm(window, kTracking, tracking)) return;
    if (SendTimedTracking(track, tracking) && IsSerialPort(port))
        AskPort(port, {"", "", kRestMilliseconds, [=](const std::string&) { SendNow(track, command); }});
    else
        SendNow(track, command);
    CloseUnitWindow(window);
}

void ShowXmitMptReport(int, const UnitMessageView& report, int track) {
    FillRest(FindUnitWindow(track, kMptWindow), kMptAddress, report.bytes(0, kUnitMessageHead + 2));
}

void SendDelays(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kModemDelaysType, kDelaysLength);
    if (!ReadForm(window, kDelays, command)) return;
    SendNow(track, command);
    CloseUnitWindow(window);
}

void ShowModemValues(int, const UnitMessageView& report, int track) {
    const HWND window = FindUnitWindow(track, kModemWindow);
    const bool isTyped = !GetDlgItemText(window, kTransmitDelay).empty();
    FillRest(window, report.size() == kOldDelayLength ? FieldTable(kOldDelay) : kDelays, report);
    if (!isTyped) SendDlgItemMessage(window, kTransmitDelay, EM_SETSEL, 0, -1);
}

}  // namespace

void RegisterRadioWindows() {
    RegisterUnitDialog({.name = kMap27Window, .open = OpenMap27, .buttons = {{IDOK, SendMap27}}});
    RegisterUnitDialog({.name = kTetraWindow, .open = OpenTetra, .buttons = {{IDOK, SendTetra}}});
    RegisterUnitDialog({.name = "MAP27CTL", .buttons = {{IDOK, StartTracking}}});
    RegisterUnitDialog({.name = kMptWindow, .open = OpenMpt, .buttons = {{kSendMptButton, SendMpt}}});
    RegisterUnitDialog({.name = kModemWindow, .open = Asking(kAskModemDelaysType), .buttons = {{IDOK, SendDelays}}});

    SetAnswerHandler(kRadioAddressesType, kAddressesLength, ShowRadioAddresses);
    SetAnswerHandler(kMptAddressType, kMptLength, ShowXmitMptReport);
    for (const size_t length : {kOldDelayLength, kDelaysLength})
        SetAnswerHandler(kModemDelaysType, length, ShowModemValues);
}
