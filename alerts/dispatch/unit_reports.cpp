// Stop lists, analogue readings and the distances by state; and commands that were never acknowledged.
#include "alerts/dispatch/unit_reports.h"

#include "alerts/dispatch/message_list.h"
#include "alerts/dispatch/tickets.h"
#include "alerts/register.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/view/messages.h"
#include "tracks/position.h"
#include "tracks/unit_requests.h"
#include "unitcomm/messages/dispatcher.h"

namespace {

constexpr uint8_t kStopListType = 169;

// 10 u32 ticket.
void HandleStopListAckReport(int, const UnitMessageView& report, int track) {
    PostIncomingMessage(Format(Translate("%s has acknowledged stop list %lu"), gTracks[track].name, report.u32(10)),
                        kTransientMessage);
}

// 10 u32 ticket; 14 stop; 15 event; 16 time; 20 latitude; 24 longitude; 28 label[8].
void HandleStopListEventReport(int, const UnitMessageView& report, int track) {
    constexpr size_t kEchoed = 24;
    SendToUnit(track, report.bytes(0, kEchoed));
    PostIncomingMessage(Format(Translate("%s, stop list %lu: event %d at stop %d %s"), gTracks[track].name,
                               report.u32(10), report.u8(15), report.u8(14), report.text(28, 8)),
                        kTransientMessage);
    TakeReportedFix(track, report, 16);
}

}  // namespace

void TakeReportedFix(int track, const UnitMessageView& report, size_t offset) {
    if (const int32_t time = report.i32(offset); time != 0)
        UpdateTrackPosition(track, report.i32(offset + 4), report.i32(offset + 8), time);
}

void ReportUnacknowledgedCommand(int track, UnitMessageView command) {
    const char* note = nullptr;
    switch (command.type()) {
        case kFreeTextType:
        case kDisplayTextType:
        case kEmergencyType: note = "%s has not acknowledged the text"; break;
        case kListEntryType:
        case kResponseEntryType:
            note = "%s has not acknowledged the list";
            ShowMessageListStatus(command.type(), Format(Translate(note), gTracks[track].name));
            break;
        case kTicketType:
            note = "%s has not acknowledged the ticket";
            NoteTicketGivenUp(track, command);
            break;
        default: return;
    }
    PostMainWindowText(Format(Translate(note), gTracks[track].name), kTransientMessage);
}

void RegisterDispatchReports() {
    SetUnitMessageHandler(kStopListType, 16, HandleStopListAckReport);
    SetUnitMessageHandler(kStopListType, 42, HandleStopListEventReport);
}
