// The small requests to units that several windows send.
#include "unitcomm/messages/requests.h"

#include "base/scan.h"
#include "integration/clients/fields.h"
#include "integration/clients/reports.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/table.h"

namespace {

constexpr uint32_t kSecondsBetweenPolls = 30;

}  // namespace

void SendToUnit(int track, UnitMessageView message) {
    SendUnitMessage(gTrackActivity[track].sourcePort, track, message);
}

void RequestUnitPosition(int track) {
    SendToUnit(track, BlankUnitMessage(kAskPositionType));
}

void RequestListedPositions() {
    const uint32_t now = CurrentUnixTime();
    for (const int track : ListedTracks()) {
        TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind == kHistoryTrack || !activity.IsOnLine() || !activity.listed) continue;
        if (activity.linkState < kLinkOnLine || now - activity.lastPollRequest < kSecondsBetweenPolls) continue;
        activity.lastPollRequest = now;
        QueueUnitMessage(BlankUnitMessage(kAskPositionType), AckPattern(kPositionType, 32), track);
    }
}

void AskClientsForPositions(int track) {
    BroadcastDbMessage(DbLine("$Remote-Set,%s,30", gTracks[track].unitText));
}

void RequestUnitInputs(int track) {
    QueueUnitMessage(BlankUnitMessage(kInputStatusType), AckPattern(kInputStatusType, 42), track);
}

bool PollUnitByRadioAddress(int track) {
    const int port = gTrackActivity[track].sourcePort;
    if (PortDeviceCode(port) != kDeviceMpt220) return false;
    std::string call = Format("%cA%s%c", '\x02', gTracks[track].address.substr(0, 4), '\x03');
    call.resize(7);
    WritePortString(port, call);
    return true;
}
