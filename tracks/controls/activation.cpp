// Puts tracks on line and takes them off, each in the way of its kind and its link.
#include "gateway/services.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/drawing/fixes.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/replay/replay.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/network/ip_units.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"

namespace {

constexpr size_t kActivateUnitLength = 28;
constexpr int8_t kAnnounced = 2;  // line state of a unit that a database client is to reach

void ForgetFixes(TrackActivity& activity) {
    activity.recentIndex = activity.trailIndex = -1;
    activity.regionCheckedFix = {};  // it has not been seen crossing a border since
}

void OfferToCaptureAll(int track) {
    if (gCaptureAllVehicles && !gCaptureAllConfirmed) RegisteredDialogBox("CAPTUREALLWINDOW", gMainWindow, track);
}

void TellUnitItsName(int track) {
    const std::string& route = gTrackActivity[track].routeName;
    UnitMessage message = BlankUnitMessage(kActivateType, kActivateUnitLength);
    PutBytes(message, kUnitMessageHead, gTracks[track].name + (route.empty() ? "" : "-" + route));
    SendToUnit(track, message);
}

void ServeByGateway(TrackActivity& activity) {
    activity.sourcePort = kGatewaySource;
    activity.lineState = kOnLine;
}

void ConnectDataLink(int track) {
    TrackActivity& activity = gTrackActivity[track];
    switch (gTracks[track].subKind) {
        case kBenefonUnit:
            activity.sourcePort = FindSmsModemPort();
            if (activity.IsActive()) activity.lineState = kOnLine;
            break;
        case kRemoteGpsUnit: DialTrack(track); break;
        case kZpuUnit: ConnectUnit(track, true); break;
        case kTcpIpUnit:
            activity.sourcePort = kGatewaySource;
            activity.lineState = kAnnounced;
            SendRemoteSetLine(track);
            break;
    }
}

// Every live track has a history track of the same name, which waits off line.
void AddHistoryCompanion(int track) {
    const int history = AddTrack(gTracks[track].name, kHistoryTrack, kNoSource);
    if (history < 0) return;
    gTrackActivity[history].sourcePort = kNoSource;
    gTrackActivity[history].lineState = kOffLine;
    ForgetFixes(gTrackActivity[history]);
}

void StartLiveTrack(int track) {
    gTrackActivity[track].ipPollTick = 0;
    if (!gTrackActivity[track].IsOnLine()) {  // else what is under way goes on
        gTrackActivity[track].eventTimeA = gTrackActivity[track].eventTimeB = 0;
        GiveUpAllOrders(track);
        ForgetFixes(gTrackActivity[track]);
    }
    TellUnitItsName(track);
    OfferToCaptureAll(track);
    if (!IsTrack(track)) return;

    TrackActivity& activity = gTrackActivity[track];
    activity.historyRecording = true;
    if (gTracks[track].kind == kGatewayTrack && !activity.lineBlocked) ServeByGateway(activity);
    if (gTracks[track].kind == kDataLinkTrack) ConnectDataLink(track);
    if (gTracks[track].kind == kGpsTrack) ConnectGpsTrack(track);
    AddHistoryCompanion(track);
}

void StopReplay(int track) {
    KillTimer(gMainWindow, track);
    TrackActivity& activity = gTrackActivity[track];
    activity.recentIndex = -1;
    activity.lineState = kOffLine;
    activity.historyMaxLat = activity.historyMinLat = activity.historyMaxLon = activity.historyMinLon = -1;
    activity.historyCursor = activity.historyStart = activity.historyEnd = -1;
    activity.fixSource = kSpanLastDay;
    DestroyWindow(gReplayWindow);
}

}  // namespace

void ConnectUnit(int track, bool withTetra) {
    switch (gTracks[track].linkType) {
        case kPacCommLink: BindTrackToPacCommPort(track); break;
        case kKtzModemLink: BindTrackToKtzModemPort(track); break;
        case kTelephoneLink: DialUnitModem(track); break;
        case kSmsLink: BindTrackToSmsModemPort(track); break;
        case kVariableIpLink: SendZpuCdpdPoll(track); break;
        case kFixedIpLink: SendZpuIpPoll(track); break;
        case kMpt1327Link: BindTrackToMpt1327Port(track); break;
        case kMap27Link: AssignUnitToRadioPort(track); break;
        case kTetraLink:
            if (withTetra) BindTrackToTetraPort(track);
            break;
    }
}

void StartReplay(int track) {
    if (RegisteredDialogBox("HISTORYCLIENTFOUND", gMainWindow, track) != 0 || !IsTrack(track)) return;
    if (const int history = FindTrackByName(gTracks[track].name, kHistoryTrack); history >= 0) BeginReplay(history);
}

void BeginReplay(int track) {
    KillTimer(gMainWindow, track);
    TrackActivity& activity = gTrackActivity[track];
    ServeByGateway(activity);
    activity.speed = 1;
    activity.recentIndex = 0;
    activity.replayMethod = 0;
    gFollowedTrack = track;
    RefreshTrackControlButtons();
    ShowReplayRecord(track);
    if (!IsTrack(track)) return;  // a plug-in has heard of the record
    if (const PositionFix fix = gTrackActivity[track].CurrentFix(); gFollowsInMiddle && !fix.IsNull())
        GoAlongTo({fix.latitude, fix.longitude});
    InvalidateTrackList();
    RedrawMap();
}

void ActivateTrack(int track) {
    if (!gTruckTypesLoaded) return;
    gTrackSetupChanged = true;
    if (gTracks[track].kind == kHistoryTrack) return StartReplay(track);
    StartLiveTrack(track);
    gTrackListener.changed(track);
    RefillTrackList();
}

void DeactivateTrack(int track) {
    gTrackSetupChanged = true;
    if (gTracks[track].kind == kGatewayTrack) ForgetFixes(gTrackActivity[track]);
    gTracks[track].kind == kHistoryTrack ? StopReplay(track) : StopTrack(track);
    RefillTrackList();
}

void ActivateListedTracks() {
    if (!gTruckTypesLoaded) return;
    OfferToCaptureAll(0);
    for (const int track : ListedTracks()) {
        const TrackRecord& record = gTracks[track];
        TrackActivity& activity = gTrackActivity[track];
        activity.ipPollTick = 0;
        if (activity.IsOnLine() || record.kind == kHistoryTrack) continue;
        activity.eventTimeA = activity.eventTimeB = 0;
        activity.historyRecording = true;
        if (record.kind == kGatewayTrack) ServeByGateway(activity);
        if (record.kind == kDataLinkTrack && record.subKind == kRemoteGpsUnit) DialTrack(track);
        if (IsLinkedUnit(record)) ConnectUnit(track, false);
    }
    gTrackListener.changed(-1);
    RefillTrackList();
}

void DeactivateListedTracks() {
    for (const int track : ListedTracks()) {
        if (gTrackActivity[track].lineState != kOffLine && gTracks[track].kind != kHistoryTrack) StopTrack(track);
    }
    RefillTrackList();
}

void PollTrackByMedium(int track) {
    if (!IsTrack(track)) return;
    TrackActivity& activity = gTrackActivity[track];
    activity.ipPollTick = activity.lastPollRequest = 0;
    const TrackRecord& record = gTracks[track];
    if (record.kind == kGatewayTrack) {
        if (activity.lineState == kHungUp) {
            activity.eventTimeA = activity.eventTimeB = 0;
            GiveUpAllOrders(track);
            ForgetFixes(activity);
            BringTrackOnLine(kGatewaySource, track);
        }
        SendGatewayPacket19(track);
    } else if (record.kind == kGpsTrack) {
        ConnectGpsTrack(track);
    } else if (IsLinkedUnit(record) || (record.kind == kDataLinkTrack && record.subKind == kRemoteGpsUnit)) {
        ConnectUnit(track, false);
    }
}
