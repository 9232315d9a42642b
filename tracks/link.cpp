// Names and stops the sources of tracks, by kind and by unit model.
#include "tracks/link.h"

#include <algorithm>

#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/history/history_files.h"
#include "tracks/list/list.h"
#include "tracks/replay/replay.h"
#include "tracks/setup/action_window.h"
#include "tracks/track_messages.h"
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
    NotifyTrackActionWindow(track);
    TellWindowsTrackStopped(track);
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
    RefreshTrackControlButtons();
    NotifyTrackActionWindow(track);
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

void TellWindowsTrackStopped(int track) {
    for (const HWND window : {gSensorStatusPanel, gReplayStatusPanel, gTrackReplayDialog})
        if (window && window != gTrackActivity[track].window) SendMessage(window, kTrackStoppedMessage, track);
    if (const HWND own = gTrackActivity[track].window) SendMessage(own, kTrackStoppedMessage, track);
    CloseUnitWindows(track);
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
        case kGatewayTrack: activity.sourcePort = kNoSource; break;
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
    NotifyTrackActionWindow(track);
    if (!gTrackActivity[track].HasFix()) gTrackActivity[track].regionCheckedFix = {};  // it starts anew
    if (gTrackActivity[track].IsActive()) return;
    TellWindowsTrackStopped(track);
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
