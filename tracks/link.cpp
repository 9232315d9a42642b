// Names and stops the sources of tracks, by kind and by unit model, and watches whether units are heard.
#include "tracks/link.h"

#include <algorithm>

#include "base/scan.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/history_files.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/network/ip_units.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"

namespace {

constexpr int kTextGatewayTrackFailed = 734, kTextUnitTrackFailed = 735, kTextHistoryTrackFailed = 736;

std::string DescribeGatewayUnit(const TrackRecord& record) {
    const int track = FindTrackByName(record.name, kGatewayTrack);
    if (track < 0) return {};
    switch (gTracks[track].linkType) {
        case 0: return "Automatic";
        case kFixedIpLink: return record.unitId + "-" + record.address;
        case kVariableIpLink: return Format("%s-VarIP %lu", gTracks[track].unitId, record.unitNumber);
        default: return {};
    }
}

std::string DescribeZpu(const TrackRecord& record) {
    const std::string& id = record.unitId;
    switch (record.linkType) {
        case kMobitexLink: return Format("%s-MOB  %ld", id, record.unitNumber);
        case kTetraLink: return Format("%s-TetraNokia  %ld", id, record.unitNumber);
        case kMpt1327Link: return Format("%s-MPT1327  %ld", id, record.unitNumber);
        case kTelephoneLink: return id + "-GSM " + record.address;
        case kSmsLink: return id + "-SMS " + record.address;
        case kMap27Link: return id + "-MAP27 " + record.address;
        case kPacCommLink: return id + "-Paccomm ";
        case kKtzModemLink: return id + "-KTZ Modem";
        case kFixedIpLink: return id + "-" + record.address;
        case kVariableIpLink: return Format("ZPU-VarIP %lu", record.unitNumber);
        default: return "ZPU";
    }
}

std::string DescribeUnit(const TrackRecord& record) {
    const std::string& text = record.unitText;
    switch (record.subKind) {
        case kPacCommUnit: return "PacComm";
        case kPcsRamUnit: return Format("PCS-RAM %ld", record.unitNumber);
        case kInmarsatUnit: return "BT-Inmarsat " + text;
        case kRemoteGpsUnit:
            if (record.remoteLink == kRemoteDialUp) return "Remote GPS (PSTN)";
            return record.remoteLink == kRemoteIp ? "Remote GPS (IP)" : "Remote GPS";
        case kZpuUnit: return DescribeZpu(record);
        case kTorviUnit: return "Torvi " + text.substr(std::min<size_t>(2, text.size()));
        case kBenefonUnit: return "Benefon -SMS " + text;
        case kTcpIpUnit: return "TCP/IP - " + text;
        default: return "Remote";
    }
}

void TakeOffLine(TrackActivity& activity) {
    activity.sourcePort = kNoSource;
    activity.lineState = kOffLine;
}

void ReleaseTorvi(int track) {
    const int port = gTrackActivity[track].sourcePort;
    const bool onModemCall = IsSerialPort(port) && gPortLines[port].subCode == kCallKeptAlive;
    FreePortLine(port);
    TakeOffLine(gTrackActivity[track]);
    gTrackListener.changed(track);
    gTrackListener.stopped(track);
    RedrawMap();
    if (PortDeviceCode(port) == kDeviceModem)
        PostIncomingMessage("Disconnected from the ALCATEL unit !!!", kTransientMessage);
    if (!onModemCall) return;
    ResetPortLink(port);
    HangUpModem(port);
}

void TakeOffMap(int track) {
    TrackActivity& activity = gTrackActivity[track];
    TakeOffLine(activity);
    activity.recentIndex = activity.trailIndex = -1;
    RedrawMap();
    InvalidateTrackList();
}

void ReleaseRemoteGps(int track) {
    if (gTracks[track].remoteLink == kRemoteIp) CloseUnitSocket(track);
    if (!gTrackActivity[track].IsActive()) return;
    ResetPortLink(gTrackActivity[track].sourcePort);
    TakeOffMap(track);
    gTrackActivity[track].window = nullptr;
    gTrackListener.linkChanged(track);
}

constexpr uint32_t kBlinkMilliseconds = 350;
constexpr int kTextRepeatingHistoryRequest = 1032, kTextRepeatingMessage = 1042;

uint32_t RepeatSecondsOf(int track) {
    const char link = gTracks[track].linkType;
    return link == kKtzModemLink ? 5 : link == kMobitexLink || link == kSmsLink ? 25 : 15;
}

void RepeatHistoryRequest(int track, uint32_t now) {
    const TrackActivity& activity = gTrackActivity[track];
    if (gHistoryFetchHeld || activity.eventTimeA == 0) return;
    // A unit that is also asked for its summary gets some seconds more: the time may lie ahead.
    const int64_t waited = int64_t{now} - activity.eventTimeA;
    if (waited > -60 && waited < RepeatSecondsOf(track)) return;
    SendHistoryRequest(track, activity.eventTimeB);
    PostIncomingMessage(LoadResString(kTextRepeatingHistoryRequest), kTransientMessage);
}

void RepeatMessage(int track, uint32_t now) {
    TrackActivity& activity = gTrackActivity[track];
    if (activity.resendMessage.empty() || activity.resendsLeft <= 0) return;
    if (now - activity.resendTime < (gTracks[track].linkType == kKtzModemLink ? 2 : RepeatSecondsOf(track))) return;
    SendToUnit(track, activity.resendMessage);
    activity.resendTime = now;
    --activity.resendsLeft;
    PostIncomingMessage(LoadResString(kTextRepeatingMessage), kTransientMessage);
}

void CheckContactTimeout(int track) {
    TrackActivity& activity = gTrackActivity[track];
    if (activity.silent && !activity.reporting) return;
    if (activity.lastHeard != 0 && GetTickCount() - activity.lastHeard <= gNoContactMinutes * 60'000u) return;
    if (activity.linkState == kLinkOnLine) activity.linkState = kLinkLost;
    activity.reporting = false;
    activity.silent = true;
    NoteLinkStateChange();
}

void BlinkTick() {
    static uint32_t lastToggle = 0;
    if (GetTickCount() - lastToggle < kBlinkMilliseconds) return;
    lastToggle = GetTickCount();
    gListBlinkPhase = !gListBlinkPhase;
    if (gListBlinkEnabled) InvalidateTrackList();
}

}  // namespace

std::string DescribeTrackSource(const TrackRecord& record) {
    switch (record.kind) {
        case kHistoryTrack: return "History";
        case kGpsTrack: return Format("Com%d-%s", record.port + 1, PortDeviceName(record.port));
        case kGatewayTrack: return DescribeGatewayUnit(record);
        case kDataLinkTrack: return DescribeUnit(record);
        default: return {};
    }
}

void ReleaseTrackLink(int track) {
    gTrackListStale = true;  // a local track is listed only while it is active
    switch (gTracks[track].subKind) {
        case kRadioUnit:
        case kSecondRadioUnit:
            FreePortLine(gTrackActivity[track].sourcePort);
            return TakeOffLine(gTrackActivity[track]);
        case kTorviUnit: return ReleaseTorvi(track);
        case kBenefonUnit:
        case kTcpIpUnit: return TakeOffMap(track);
        case kRemoteGpsUnit: return ReleaseRemoteGps(track);
        case kZpuUnit: return ResetUnitPendingList(track);
    }
}

void StopTrack(int track) {
    TrackActivity& activity = gTrackActivity[track];
    switch (gTracks[track].kind) {
        case kDataLinkTrack: ReleaseTrackLink(track); break;
        case kGatewayTrack: TakeOffLine(activity); break;
        case kHistoryTrack:
            KillTimer(gMainWindow, track);
            TakeOffLine(activity);
            activity.recentIndex = -1;
            break;
        case kGpsTrack:
            FreePortLine(activity.sourcePort);
            TakeOffLine(activity);
            activity.recentIndex = -1;
            break;
    }
    gTrackListStale = true;
    gTrackListener.changed(track);
    if (!gTrackActivity[track].HasFix()) gTrackActivity[track].regionCheckedFix = {};  // it starts anew
    if (gTrackActivity[track].IsActive()) return;
    gTrackActivity[track].inputsKnown = false;  // from now on their changes are not heard
    gTrackListener.stopped(track);
    RedrawMap();
    gTrackActivity[track].historyRecording = true;  // so that the file is sorted in any case
    CloseTrackHistory(track);
}

void CloseAllTracks() {
    for (int track = 0; track < gTrackCount; ++track) {
        if (!gTrackActivity[track].IsActive()) continue;
        CloseTrackHistory(track);
        if (gTracks[track].kind == kDataLinkTrack) ReleaseTrackLink(track);
    }
    ReleaseHistoryFiles();
}

void ShowActivationFailure(int track) {
    const auto show = [](int text) { MessageBox(gMainWindow, LoadResString(text), "", MB_ICONWARNING); };
    switch (gTracks[track].kind) {
        case kGatewayTrack: return show(kTextGatewayTrackFailed);
        case kDataLinkTrack: return show(kTextUnitTrackFailed);
        case kHistoryTrack: return show(kTextHistoryTrackFailed);
    }
}

void RunPeriodicUnitChecks() {
    if (gNoContactMinutes > 0) BlinkTick();

    // All the rest counts whole seconds, so one walk over the tracks in each is enough.
    static uint32_t lastWalk = 0;
    const uint32_t now = CurrentUnixTime();
    if (now == lastWalk) return;
    lastWalk = now;
    for (int track = 0; track < gTrackCount; ++track) {
        if (!gTrackActivity[track].IsActive() || gTracks[track].kind == kHistoryTrack || IsLinkDown(track)) continue;
        RepeatHistoryRequest(track, now);
        if (IsLinkedUnit(gTracks[track])) RepeatMessage(track, now);
        if (gNoContactMinutes > 0) CheckContactTimeout(track);
    }
}
