// The texts by which the operators of an organisation keep each other's screens in step. Kinds without a row are
// ignored.
#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/files/exchange.h"
#include "gateway/files/turns.h"
#include "gateway/login.h"
#include "gateway/packets.h"
#include "gateway/services.h"
#include "gateway/windows/gateway_windows.h"
#include "integration/plugins/host.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "requests/plugins/vehicle_status.h"
#include "routes/exchange/route_messages.h"
#include "routes/lines/bus_lines.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_check.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/list/list.h"
#include "tracks/locations/locations.h"
#include "tracks/setup/exclusive_tracks.h"
#include "tracks/setup/server_tracks.h"

namespace {

constexpr size_t kLongestText = 1000;
constexpr size_t kLongestName = 40;  // of a driver or a line

// Another operator follows the vehicle exclusively.
void BlockLine(int track, const std::string&) {
    gTrackActivity[track].lineBlocked = true;
    RefreshTrackControlButtons();
}

void TakeDriver(int track, const std::string& text) {
    std::string name;
    if (Scan(text, "%ld,%[^,]", gTrackActivity[track].driverNumber, name) == 0) return;
    gTrackActivity[track].driverName = name.substr(0, kLongestName);
    InvalidateTrackList();
}

void TakeLineName(int track, const std::string& text) {
    gTrackActivity[track].lineName = text.substr(0, kLongestName);
    InvalidateTrackList();
}

void TakeRegionEvent(int track, const std::string& text) {
    AppendLogLine(TrackLogWindow(track), "\r\n" + text);
    SendToPlugins(text);
}

void TakeAssignedRoute(int track, const std::string& text) {
    std::string route;
    uint32_t start = 0;
    if (Scan(text, "%[^,],%lu", route, start) != 2 || route.size() > kLongestName || !PlainFileName(route)) return;
    gTrackActivity[track].routeName = route;
    gTrackActivity[track].routeDepartureTime = start;
    ReadRouteScheduleLine(track, route, start);
}

// The recipient of these is the vehicle that they are about.
struct TrackText {
    uint8_t kind;
    void (*handler)(int track, const std::string& text);
};

constexpr TrackText kTrackTexts[] = {
    {kExclusiveTracksKind, BlockLine},
    {kDriverKind, TakeDriver},
    {kLineNameKind, TakeLineName},
    {kTripStatusKind, TakeTripStatusMessage},
    {kRegionEventKind, TakeRegionEvent},
    {kRouteAlertKind, ShowRouteSchedAlert},
    {kAlertHandledKind, MarkRouteAlertHandled},
    {kAlertFinishedKind, TakeFinishedAlert},
    {kAssignedRouteKind, TakeAssignedRoute},
    {kDepartureAlertKind, ShowDepartureAlert},
};

void TakeCoolingLimits(const std::string& text) {
    CoolingLimits limits;
    if (Scan(text, "%d,%d,%d", limits.minimum, limits.maximum, limits.high) != 3) return;
    gCoolingLimits = limits;
    RedrawLocationsRow(-1);
}

// The text releases the vehicles of every station, so each that still follows some alone says so again.
void ReleaseLines() {
    if (gHasBlockedLines) AnnounceExclusiveTracks();
    for (TrackActivity& activity : gTrackActivity) activity.lineBlocked = false;
    RefreshTrackControlButtons();
}

struct GeneralText {
    uint8_t kind;
    void (*handler)(const std::string& text);
};

constexpr GeneralText kGeneralTexts[] = {
    {kTalkTextKind, ShowTalkLine},
    {kCoolingLimitsKind, TakeCoolingLimits},
    {kRoutesChangedKind, [](const std::string&) { HandleRouteUpdated(); }},
    {kStatusColoursKind, [](const std::string& text) { TakeStatusColours(text); }},
    {kManualStatusKind, [](const std::string& text) { TakeManualStatus(text); }},
    {kFileTurnKind, [](const std::string& text) { RefreshServerFile(TakeFileTurn(text)); }},
};

void DispatchGatewayText(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const std::string recipient = ReadField(body, kNameField);
    const int track = FindServerTrack(recipient);
    const uint8_t kind = body.U8();
    const std::string text = body.CString().substr(0, kLongestText);
    if (kind == kExclusiveTracksKind && recipient == kEveryStation) return ReleaseLines();
    if (const auto* row = std::ranges::find(kGeneralTexts, kind, &GeneralText::kind); row != std::end(kGeneralTexts))
        return row->handler(text);
    if (const auto* row = std::ranges::find(kTrackTexts, kind, &TrackText::kind);
        row != std::end(kTrackTexts) && track >= 0)
        row->handler(track, text);
}

void ShowUserText(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const uint8_t kind = body.Skip(kUserField + kNameField).U8();
    const std::string text = body.CString().substr(0, kLongestText);
    if ((kind == kSuperNotificationKind || kind == kUserNotificationKind) && !text.empty())
        PostMainWindowText(text, MB_ICONINFORMATION);
}

}  // namespace

void RegisterGatewayTexts() {
    SetGatewayPacketHandler(PacketType::TextMessage,
                            [](std::string_view packet) { TakeWhenAnnounced(DispatchGatewayText, packet); });
    SetGatewayPacketHandler(PacketType::UserText, ShowUserText);
}
