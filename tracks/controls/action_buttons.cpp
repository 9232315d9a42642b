// Which buttons of a window with a list of tracks can be used for the selected one.
#include <algorithm>
#include <vector>

#include "base/text.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/list_helpers.h"
#include "shell/view/main_map.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/drawing/fixes.h"
#include "tracks/setup/action_window.h"
#include "tracks/track_windows.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kTrackButtons[] = {kActionReplay,  kActionStart,  kActionStop,      kActionFollow,
                                 kActionLocate,  kActionStatus, kActionControl,   kActionNote,
                                 kActionMessage, kActionQuery,  kActionRadioText, kActionGoTo};
constexpr int kReceiversWithSettings[] = {15, kDeviceTsip, kDeviceRockwell, 28, kDeviceUnitLine, kDeviceInfraRed};

bool FollowedTrackIsOutOfView() {
    if (!IsTrack(gFollowedTrack)) return false;
    const TrackActivity& activity = gTrackActivity[gFollowedTrack];
    return activity.IsActive() && activity.HasFix() &&
           !IsNearRect(MapPixel(activity.CurrentFix()), {0, 0, gViewWidth, gViewHeight}, 0);
}

bool HasFreePort(int device) {
    for (int port = 0; port < kPortCount; ++port) {
        if (PortDeviceCode(port) == device && gPortLines[port].lineState == kPortFree) return true;
    }
    return false;
}

bool HasPortForLink(char link) {
    switch (link) {
        case 'C': return FindPacCommPort(true) >= 0;
        case 'I': return FindKtzModemPort() >= 0;
        case 'P': return FindModemPort() >= 0;
        case 'S': return FindSmsModemPort() >= 0;
        case 'k': return FindMpt1327Port(true) >= 0;
        case 'm': return FindMap27Port() >= 0;
    }
    return true;
}

bool IsReachedOverIp(const TrackRecord& record) {
    return record.kind == kDataLinkTrack && IsOneOf(record.subKind, "BPSgm") && record.remoteLink == kRemoteIp;
}

// Units of these two models share the line of a call that is up to their address.
bool IsCallUpTo(const TrackRecord& record) {
    const uint8_t callKind = record.subKind == 'N' ? 4 : 2;
    return std::ranges::any_of(gPortLines, [&](const PortLineRecord& line) {
        return line.lineState >= 0 && line.subCode == callKind && IsTrack(line.boundTrack) &&
               EqualsNoCase(gTracks[line.boundTrack].address, record.address);
    });
}

bool CanActivate(int track) {
    const TrackRecord& record = gTracks[track];
    if (record.kind == kHistoryTrack) return HistoryFileExists(track);
    if (record.kind != kDataLinkTrack || IsReachedOverIp(record)) return true;
    if (record.subKind == 'C') return HasPortForLink('C');
    if (record.subKind == 'p') return HasFreePort(kDeviceVantrel);
    if (IsOneOf(record.subKind, "Rr")) return HasFreePort(kDeviceRadio);
    if (IsOneOf(record.subKind, "Vs")) return HasPortForLink(record.linkType);
    if (IsOneOf(record.subKind, "NT") && IsCallUpTo(record)) return true;
    return IsOneOf(record.subKind, "NTaBPSgm") && FindModemPort() >= 0;
}

bool UsableWhileInactive(int track, int button) {
    if (button == kActionStart || button == kActionFollow) return CanActivate(track);
    if (button == kActionReplay) return gTracks[track].kind != kHistoryTrack && CanActivate(track);
    return button == kActionQuery && IsReachedOverIp(gTracks[track]);
}

bool UsableWhileActive(int track, int button) {
    const TrackRecord& record = gTracks[track];
    const TrackActivity& activity = gTrackActivity[track];
    const bool dataLink = record.kind == kDataLinkTrack;
    const char model = dataLink && activity.IsOnLine() ? record.subKind : '\0';
    const int device = record.kind == kGpsTrack ? PortDeviceCode(activity.sourcePort) : +kDeviceNeverSet;
    const bool takesCommands = record.kind == kGatewayTrack || model == 's' || IsWiredUnitDevice(device);
    const bool remoteReceiver = model == 'g' && record.remoteLink == kRemoteIp;
    switch (button) {
        case kActionStart: return false;
        case kActionGoTo:
        case kActionLocate: return activity.HasFix();
        case kActionReplay: return activity.HasFix() && record.kind != kHistoryTrack;
        case kActionStatus: return !dataLink || !IsOneOf(record.subKind, "Rmr");
        case kActionMessage: return takesCommands || model == 'B';
        case kActionQuery: return takesCommands || remoteReceiver;
        case kActionRadioText: return model == 's' && record.linkType == 'k';
        case kActionControl:
            return record.kind == kHistoryTrack || takesCommands || remoteReceiver || IsOneOf(model, "PpRrmNOCSxMLV") ||
                   std::ranges::count(kReceiversWithSettings, device) > 0;
        default: return true;
    }
}

bool LeadsSomewhere(int track, int button) {
    return button == kActionReplay ? gReplayHistoryAllowed : button != kActionControl || HasTrackControl(track);
}

}  // namespace

void EnableTrackActionButtons(HWND window, HWND list) {
    if (!window) return;
    EnableDlgItem(window, kActionBackToFollowed, FollowedTrackIsOutOfView());
    if (!list) return;
    const int row = SendMessage(list, LB_GETCURSEL);
    if (row < 0) return ShowListRequiredMessage(window);

    const int track = SendMessage(list, LB_GETITEMDATA, row);
    const bool setUp = IsTrack(track) && gTracks[track].kind != 0 && !gTracks[track].name.empty();
    const auto usable = setUp && gTrackActivity[track].IsActive() ? UsableWhileActive : UsableWhileInactive;
    for (const int button : kTrackButtons)
        EnableDlgItem(window, button, setUp && usable(track, button) && LeadsSomewhere(track, button));
}
