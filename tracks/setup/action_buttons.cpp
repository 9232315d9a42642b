// Which buttons of a window with a list of tracks can be used for the selected one.
#include <algorithm>
#include <vector>

#include "base/text.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/list_helpers.h"
#include "shell/view/main_map.h"
#include "tracks/drawing/fixes.h"
#include "tracks/list/panel.h"
#include "tracks/setup/action_window.h"
#include "tracks/track_windows.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kTrackButtons[] = {kActionReplay,  kActionStart, kActionStop,    kActionFollow, kActionStatus,
                                 kActionControl, kActionNote,  kActionMessage, kActionGoTo};

constexpr char kModelsOnModemOrIp[] = "BPSgm", kModelsOnModem[] = "NTaBPSgm", kModelsWithoutStatus[] = "Rmr";
// These two share the line of a call that is up to their address, each in its own kind of call.
constexpr std::pair<char, uint8_t> kSharedCalls[] = {{'N', 4}, {'T', 2}};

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
        case kPacCommLink: return FindPacCommPort(true) >= 0;
        case kKtzModemLink: return FindKtzModemPort() >= 0;
        case kTelephoneLink: return FindModemPort() >= 0;
        case kSmsLink: return FindSmsModemPort() >= 0;
        case kMpt1327Link: return FindMpt1327Port(true) >= 0;
        case kMap27Link: return FindMap27Port() >= 0;
    }
    return true;
}

bool IsReachedOverIp(const TrackRecord& record) {
    return record.kind == kDataLinkTrack && IsOneOf(record.subKind, kModelsOnModemOrIp) &&
           record.remoteLink == kRemoteIp;
}

bool IsCallUpTo(const TrackRecord& record) {
    return std::ranges::any_of(gPortLines, [&](const PortLineRecord& line) {
        return line.lineState >= 0 && std::ranges::count(kSharedCalls, std::pair(record.subKind, line.subCode)) > 0 &&
               IsTrack(line.boundTrack) && EqualsNoCase(gTracks[line.boundTrack].address, record.address);
    });
}

bool CanActivate(int track) {
    const TrackRecord& record = gTracks[track];
    if (record.kind == kHistoryTrack) return HistoryFileExists(track);
    if (record.kind != kDataLinkTrack || IsReachedOverIp(record)) return true;
    if (record.subKind == kPacCommUnit) return HasPortForLink(kPacCommLink);
    if (record.subKind == kVantrelUnit) return HasFreePort(kDeviceVantrel);
    if (record.subKind == kRadioUnit || record.subKind == kSecondRadioUnit) return HasFreePort(kDeviceRadio);
    if (record.subKind == kZpuUnit || record.subKind == kSecondZpuUnit) return HasPortForLink(record.linkType);
    return IsCallUpTo(record) || (IsOneOf(record.subKind, kModelsOnModem) && FindModemPort() >= 0);
}

bool UsableWhileInactive(int track, int button) {
    if (button == kActionStart || button == kActionFollow) return CanActivate(track);
    return button == kActionReplay && gTracks[track].kind != kHistoryTrack && CanActivate(track);
}

bool UsableWhileActive(int track, int button) {
    const TrackRecord& record = gTracks[track];
    const TrackActivity& activity = gTrackActivity[track];
    const bool dataLink = record.kind == kDataLinkTrack;
    const char model = dataLink && activity.IsOnLine() ? record.subKind : '\0';
    const int device = record.kind == kGpsTrack ? PortDeviceCode(activity.sourcePort) : +kDeviceNeverSet;
    const bool takesCommands = record.kind == kGatewayTrack || model == kZpuUnit || IsWiredUnitDevice(device);
    switch (button) {
        case kActionStart: return false;
        case kActionGoTo: return activity.HasFix();
        case kActionReplay: return activity.HasFix() && record.kind != kHistoryTrack;
        case kActionStatus: return !dataLink || !IsOneOf(record.subKind, kModelsWithoutStatus);
        case kActionMessage: return takesCommands || model == kInmarsatUnit;
        case kActionControl:
            return !dataLink || (activity.IsOnLine() && (model != kRemoteGpsUnit || record.remoteLink == kRemoteIp));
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
