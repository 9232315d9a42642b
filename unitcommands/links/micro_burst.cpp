// MICROBURSTCONFIG: the identity of a unit's micro-burst radio, of which only the MIN can be changed.
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr char kWindow[] = "MICROBURSTCONFIG";
constexpr int kSendButton = 226, kEsn = 2091, kMin = 2079;

// 10 u32 ESN; 14 SID; 16 MIN; 21 system.
constexpr size_t kLength = 22, kMinOffset = 16, kMinBytes = 5, kNameRoom = 9;
constexpr Field kFields[] = {SignedField(2092, 14, 16), U8Field(1168, 21)};

void Send(HWND window, int track) {
    const std::string digits = GetDlgItemText(window, kMin);
    if (digits.size() != 2 * kMinBytes || digits.find_first_not_of("0123456789abcdefABCDEF") != digits.npos) return;
    UnitMessage command = BlankUnitMessage(kMicroBurstType, kLength);
    PutText(command, 1, gTracks[track].name, kNameRoom);
    PutBytes(command, kUnitMessageHead, ReportInUnitWindow(window));
    for (size_t i = 0; i < kMinBytes; ++i) Scan(digits.substr(2 * i), "%2x", command[kMinOffset + i]);
    SendNow(track, command);
}

void ShowMicroBurstConfig(const UnitMessageView& report, int track) {
    const std::string unitId = report.text(1, kNameRoom);
    const int named = unitId.empty() ? -1 : FindGatewayTrackByUnitId(unitId);
    const HWND window = OpenInPlaceOf({kWindow}, named < 0 ? track : named, kWindow);
    if (!window) return;
    ReportInUnitWindow(window) = report.bytes(kUnitMessageHead);

    std::string digits;
    for (const uint8_t byte : report.bytes(kMinOffset, kMinBytes)) digits += Format("%02x", byte);
    SetDlgItemText(window, kMin, digits);
    SendDlgItemMessage(window, kMin, EM_LIMITTEXT, digits.size());
    SetDlgItemText(window, kEsn, Format("%ld-%08ld", report.u8(13), report.u32(10) & 0xFFFFFF));
    FillForm(window, kFields, report);
}

// The unit acknowledges a new identity by reporting it.
void HandleMicroBurstReport(int, const UnitMessageView& report, int track) {
    if (DequeueAckedUnitMessage(AckPattern(kMicroBurstType), track)) {
        CloseUnitWindow(FindUnitWindow(track, kWindow));
        PostIncomingMessage(Format("The new Micro Burst configuration has been sent to %s", gTracks[track].name),
                            kTransientMessage);
    } else if (TakeAnswer(track, kMicroBurstType)) {
        ShowMicroBurstConfig(report, track);
    }
}

}  // namespace

void RegisterMicroBurstWindow() {
    RegisterUnitDialog({.name = kWindow, .scope = UnitDialogScope::OneUnit, .buttons = {{kSendButton, Send}}});
    for (const RowCondition condition : {RowCondition::Always, RowCondition::MicroBurstWindowOpen})
        SetUnitMessageHandler(kMicroBurstType, kLength, HandleMicroBurstReport, condition);
}
