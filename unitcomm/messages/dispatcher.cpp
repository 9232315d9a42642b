// From an arrived message to its track and its handler.
#include "unitcomm/messages/dispatcher.h"

#include <map>

#include "base/scan.h"
#include "integration/plugins/host.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/ui/port_lamps.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/messages/message_table.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr size_t kUnitIdLength = 17;

// The link letter of the units that can be heard on a port; 0 for none.
char LinkHeardOn(int port) {
    if (port >= kPortCount) return kMobitexLink;
    if (IsModemDevice(PortDeviceCode(port))) return kTelephoneLink;
    switch (PortDeviceCode(port)) {
        case kDevicePacComm: return kPacCommLink;
        case kDeviceMobitex: return kMobitexLink;
        case kDeviceTrunkedRadio: return kMpt1327Link;
        case kDeviceMptKenwood:
        case kDeviceMpt220: return kKenwoodLink;
        case kDeviceKtzModem: return kKtzModemLink;
        default: return IsSmsDevice(PortDeviceCode(port)) ? kSmsLink : 0;
    }
}

bool FitsPort(const TrackRecord& record, int port) {
    if (record.kind == kHistoryTrack || (record.kind == kDataLinkTrack && !IsLinkedUnit(record))) return false;
    if (PortDeviceCode(port) == kDeviceUnitLine) return record.kind == kGpsTrack && record.port == port;
    if (PortDeviceCode(port) == kDeviceKtzModem && record.kind != kDataLinkTrack) return false;
    return record.linkType != 0 && record.linkType == LinkHeardOn(port);
}

void BringOnLine(int port, int track, bool poll) {
    const TrackActivity& activity = gTrackActivity[track];
    if (activity.IsOnLine()) return;
    // Line state 0: it has just been polled, and this is its answer.
    if (poll && activity.lineState != 0) SendUnitPollCommand(port, track);
    BringTrackOnLine(port, track);
}

// A late acknowledgement does not bring a released unit back on line. The own vehicle's unit is never released: once
// the operator has stopped it, only its hello does.
bool StaysOffLine(int track, uint8_t messageType) {
    if (gTrackActivity[track].lineState != kOffLine) return false;
    return messageType == kSettingsAckType || (gTracks[track].kind == kGpsTrack && messageType != kHelloType);
}

// Finds the sender by the name in its message and binds it to the port; -1 when the message is to be dropped.
int IdentifyTrack(int port, UnitMessageView message) {
    const std::string unitId = message.text(1, kUnitIdLength);
    int track = 0;
    while (track < gTrackCount && !(FitsPort(gTracks[track], port) && GetUnitCommandPrefix(track) == unitId)) ++track;
    if (track == gTrackCount) {
        const std::string sender = unitId.empty() ? Format("Com%d", port + 1) : unitId;
        gUnitListener.heard(port, message, -1, sender);
        ComplainOfStranger(port, sender);
        return -1;
    }
    gTrackActivity[track].unitMask = gTracks[track].unitKey;
    if (StaysOffLine(track, message.type())) {
        gUnitListener.heard(port, message, track, gTracks[track].name);
        return -1;
    }

    ServeTrackOnPort(track, port);
    const bool onTelephone = IsModemDevice(PortDeviceCode(port));
    if (onTelephone) gPortLines[port].subCode = kCallFramed;
    BringOnLine(port, track, true);
    if (onTelephone) gPortLines[port].boundTrack = -1;  // the next caller may be another unit
    return track;
}

// Some rows take any length, but what lacks even the head is noise on the line and no report.
void CallHandler(const UnitMessageRow& row, int port, const UnitMessageView& message, int track) {
    if (message.size() < kUnitMessageHead) return;
    gUnitListener.heard(port, message, track, gTracks[track].name);
    if (row.notice) PostIncomingMessage(Format(row.notice, gTracks[track].name), kTransientMessage);
    if (row.handler && (!row.onlyOurs || TakeAnswer(track, row.type))) row.handler(port, message, track);
}

void LogAndRoute(int port, const UnitMessageView& message, int track) {
    const HWND log = TrackLogWindow(track);
    std::string line;
    if (log) line = Format("\r\n%u: (%u)%s ", ++gLoggedMessageCount, message.type(), gTracks[track].name);

    const std::string sender = gTracks[track].name;
    const bool taken = OfferUnitMessageToPlugins(track, message.bytes());
    // A plug-in may do anything to the tracks, even log out.
    if (!taken && !IsTrack(track)) gUnitListener.heard(port, message, -1, sender);
    const UnitMessageRow* row = taken || !IsTrack(track) ? nullptr : FindUnitMessageRow(port, message, track);
    if (!row) return AppendLogLine(log, line);

    if (log) line += row->logWord;
    if (row->logLine == LogLine::BeforeHandler) AppendLogLine(log, line);
    CallHandler(*row, port, message, track);
    if (row->logLine == LogLine::AfterHandler) AppendLogLine(log, line);
}

}  // namespace

void ComplainOfStranger(int port, const std::string& sender) {
    constexpr uint32_t kSecondsBetweenComplaints = 30;
    static std::map<int, uint32_t> lastComplaints;
    // Without a log-in nothing is set up, and the complaint would cover the note that tells why.
    if (!gGatewayTracksReady || CurrentUnixTime() - lastComplaints[port] < kSecondsBetweenComplaints) return;
    lastComplaints[port] = CurrentUnixTime();
    PostIncomingMessage(Format("ZPU %s is found, but not set up", sender), kTransientMessage);
}

void DispatchUnitMessage(int port, UnitMessageView message, int track) {
    if (message.empty()) return;
    LightPortLamp(port, kReceiveLamp);
    // One radio modem serves many units, so its binding says nothing about the sender.
    if (IsTrack(track) && PortDeviceCode(port) != kDeviceKtzModem) {
        BringOnLine(port, track, gTracks[track].linkType == kFixedIpLink);
    } else {
        track = IdentifyTrack(port, message);
        if (track < 0) return;
        if (message.type() == kHelloType) {
            if (const UnitMessageRow* row = FindUnitMessageRow(port, message, track))
                CallHandler(*row, port, message, track);
            return;
        }
    }
    LogAndRoute(port, message, track);
}
