// Which port serves which track.
#include "unitcomm/ports/binding.h"

#include "model/language.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"
#include "unitcomm/sub_clients/sub_clients.h"

namespace {

constexpr int8_t kBeingCalled = 0;  // the line state of a track between its poll and its hello
constexpr int kTextNoGpsPort = 547;
constexpr int kTextUnitDisconnected = 1036;

// The lamp, the command buttons and the contact time-out go by the link state. The gateway tells that of its own
// tracks; of the others only we can know it.
void SetOwnLinkState(int track, uint8_t state) {
    if (gTracks[track].kind == kGatewayTrack) return;
    TrackActivity& activity = gTrackActivity[track];
    activity.linkState = state;
    activity.lastHeard = GetTickCount();
    activity.silent = false;
}

}  // namespace

void ServeTrackOnPort(int track, int port) {
    TrackActivity& activity = gTrackActivity[track];
    activity.sourcePort = int8_t(port);
    activity.historyRecording = true;
    if (IsSerialPort(port)) gPortLines[port].boundTrack = track;
}

void BindTrackToPort(int track, int port) {
    if (!IsTrack(track) || !IsSerialPort(port)) return;
    ServeTrackOnPort(track, port);
    gTrackActivity[track].lineState = kBeingCalled;
    SetOwnLinkState(track, kLinkNotActive);
    gTrackListener.linkChanged(track);
    SendUnitPollCommand(port, track);
}

void BindTrackToSmsModemPort(int track) {
    gTrackActivity[track].eventTimeA = 0;
    BindTrackToPort(track, FindSmsModemPort());
}
void BindTrackToMpt1327Port(int track) {
    BindTrackToPort(track, FindMpt1327Port());
}
void BindTrackToTetraPort(int track) {
    BindTrackToPort(track, FindTetraPort());
}
void BindTrackToPacCommPort(int track) {
    BindTrackToPort(track, FindPacCommPort());
}
void BindTrackToKtzModemPort(int track) {
    BindTrackToPort(track, FindKtzModemPort());
}
void AssignUnitToRadioPort(int track) {
    gTrackActivity[track].eventTimeA = 0;
    BindTrackToPort(track, FindMap27Port());
}

void BindGpsTracksToPort(int port) {
    for (int track = 0; track < gTrackCount; ++track)
        if (gTracks[track].kind == kGpsTrack) BindTrackToPort(track, port);
}

bool ConnectGpsTrack(int track) {
    const int port = gTracks[track].port;
    if (!IsGpsDevice(PortDeviceCode(port))) {
        PostIncomingMessage(LoadResString(kTextNoGpsPort), kTransientMessage);
        return false;
    }
    ResetPortTimers(port);
    if (IsWiredUnitDevice(PortDeviceCode(port))) {
        BindTrackToPort(track, port);
    } else {
        BringTrackOnLine(port, track);  // a receiver says no hello
        gPortLines[port].lineState = kPortConnected;
    }
    return true;
}

void BringTrackOnLine(int port, int track) {
    ServeTrackOnPort(track, port);
    if (IsSerialPort(port)) gPortLines[port].lineState = kPortCarriesData;
    if (gTrackActivity[track].IsOnLine()) return;
    gTrackActivity[track].lineState = kOnLine;
    SetOwnLinkState(track, kLinkOnLine);
    gTrackListener.linkChanged(track);
}

int FindTrackServedByPort(int port) {
    const auto found = std::ranges::find(gTrackActivity, port, &TrackActivity::sourcePort);
    return found == gTrackActivity.end() ? -1 : int(found - gTrackActivity.begin());
}

void TakeTrackOffCall(int track) {
    gTrackActivity[track].lineState = kOffLine;
    if (gTracks[track].linkType != kTelephoneLink) gTrackActivity[track].sourcePort = kNoSource;
    gTrackListener.linkChanged(track);
    gTrackListener.stopped(track);
    RedrawMap();
}

void ResetUnitPendingList(int track) {
    TrackActivity& activity = gTrackActivity[track];
    GiveUpAllOrders(track);
    if (!activity.IsActive()) return;

    const int port = activity.sourcePort;
    const bool wasLinked = activity.lineState != kOffLine;
    // A unit on the telephone keeps its port and its place on the map: it calls again.
    if (gTracks[track].linkType != kTelephoneLink) {
        SendUnitMessage(port, track, BlankUnitMessage(kReleaseType));
        activity.sourcePort = kNoSource;
        activity.recentIndex = activity.trailIndex = -1;
    }
    activity.lineState = kOffLine;
    RelayNoPositionToClients(track);
    activity.eventTimeA = 0;
    gHistoryFetchHeld = true;
    gTrackListener.linkChanged(track);
    RedrawMap();

    if (!IsSerialPort(port) || !wasLinked) return;  // another unit may be on the telephone by now
    gPortLines[port].boundTrack = -1;
    if (!IsModemDevice(PortDeviceCode(port))) return;
    PostIncomingMessage(LoadResString(kTextUnitDisconnected), kTransientMessage);
    if (gPortLines[port].subCode == kCallFramed) ResetPortLink(port);
}
