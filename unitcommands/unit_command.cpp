// The fields that commands have in common, and the test of the port.
#include "unitcommands/unit_command.h"

#include "base/scan.h"
#include "base/text.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/window.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/command_table.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/port_table.h"

void PutText(UnitMessage& command, size_t offset, std::string_view text, size_t width) {
    PutBytes(command, offset, text.substr(0, width));
}

void PutDisplayText(UnitMessage& command, size_t offset, std::string_view text, size_t width) {
    PutBytes(command, offset, ConvertToDisplayOrder(text.substr(0, width)));
}

std::string IpAddressText(UnitMessageView message, size_t offset) {
    return Format("%d.%d.%d.%d", message.u8(offset), message.u8(offset + 1), message.u8(offset + 2),
                  message.u8(offset + 3));
}

bool HasServingPort(int track) {
    return IsTrack(track) && gTrackActivity[track].IsActive();
}

bool CanQueueFor(int track) {
    if (!HasServingPort(track)) PostMainWindowText(Translate("The vehicle is not active."), kFailureMessage);
    return HasServingPort(track);
}

bool SendNow(int track, UnitMessageView command, UnitMessage answer) {
    const CommandRow row = FindCommandRow(command);
    if (row.name && row.ackType) answer = AckPattern(row.ackType, row.ackLength);
    const bool isServed = HasServingPort(track);
    if (isServed && (answer.empty() ? SendForOperator(track, command) : SendOrderOnce(command, answer, track)))
        return true;
    PostMainWindowText(
        Translate(isServed && IsLinkDown(track) ? "You are not logged in." : "The vehicle is not active."),
        kFailureMessage);
    return false;
}

bool SendShortUnitCommand(int track, uint8_t type) {
    return SendNow(track, BlankUnitMessage(type));
}

bool SendKenwoodStatusCall(int track, int status, uint8_t answerType) {
    if (!HasServingPort(track) || PortDeviceCode(gTrackActivity[track].sourcePort) != kDeviceMptKenwood) return false;
    SendMptStatus(gTrackActivity[track].sourcePort, track, MptStatus(status));
    AwaitedAnswers& awaited = AwaitedFrom(track);
    awaited.askedAt = GetTickCount();
    awaited.questions.set(answerType);
    return true;
}

UnitAction Asking(uint8_t type) {
    return [type](HWND, int track) { SendShortUnitCommand(track, type); };
}

UnitAction OpeningPage(const char* name) {
    return [name](HWND, int track) { SetActiveWindow(OpenUnitWindow(track, name)); };
}

UnitAction OpeningDialog(const char* name) {
    return [name](HWND window, int track) { RegisteredDialogBox(name, window, track); };
}
