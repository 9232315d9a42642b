// The conversation with units that speak texts over UDP, from asking the date to their alarm.
#include "unitreports/ip_texts.h"

#include <chrono>

#include "alerts/events/popups.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/socket.h"
#include "platform/sound.h"
#include "shell/windows/traffic_log.h"
#include "tracks/position.h"
#include "unitcomm/network/ip_units.h"

namespace {

constexpr uint16_t kAlarmSourcePort = 21001;
constexpr size_t kLongestUnfinishedText = 200;
constexpr size_t kTextLength = 23;          // what we send is filled up with blanks
constexpr uint32_t kOldestFixSeconds = 12;  // a fix may be this much older than the time that the unit has just told

void SendPadded(int track, std::string text, uint16_t port = 0) {
    text.resize(kTextLength, ' ');
    SendTextToUnitIp(track, port, text);
}

void Log(int track, std::string_view text) {
    if (!text.empty()) AppendLogLine(TrackLogWindow(track), std::string(text) + "\r\n");
}

// ">RTMhhmmssfffddmmyyyy", universal time.
void TakeDate(int track, std::string_view text) {
    using namespace std::chrono;
    unsigned h = 0, m = 0, s = 0, d = 0, mo = 0;
    int y = 0;
    if (Scan(text, ">RTM%2d%2d%2d%*3d%2d%2d%4d", h, m, s, d, mo, y) != 6) return;
    const year_month_day date{year(y), month(mo), day(d)};
    if (!date.ok()) return;
    const auto earliest =
        uint32_t(seconds(sys_days(date).time_since_epoch()).count() + h * 3600 + m * 60 + s) - kOldestFixSeconds;
    TrackActivity& activity = gTrackActivity[track];
    activity.unitEarliestSecond = earliest % kSecondsPerDay;
    activity.unitDayStart = earliest - activity.unitEarliestSecond;
    activity.unitDateAskedAt = CurrentUnixTime();
    SendPadded(track, ">QLN<");
}

// ">RLNsssssfff", then latitude and longitude with their signs, in ten-millionths of a degree.
void TakeFix(int track, std::string_view text) {
    uint32_t second = 0;
    double latitude = 0, longitude = 0;
    if (Scan(text, ">RLN%5ld%*3d%lf%lf", second, latitude, longitude) != 3) return;
    TrackActivity& activity = gTrackActivity[track];
    if (CurrentUnixTime() - activity.unitDateAskedAt >= kSecondsPerDay || second < activity.unitEarliestSecond)
        activity.unitDayStart = 0;
    if (activity.unitDayStart == 0) return SendPadded(track, ">QTM<");
    const auto units = [](double angle) { return TruncateInt(angle * 36 / 1000); };
    UpdateTrackPosition(track, units(latitude), WrapLongitude(units(longitude)), activity.unitDayStart + second);
}

void HandleUnitIpText(int track, std::string_view text) {
    if (!text.starts_with(">R")) return;
    if (text.starts_with(">RTM") && gTrackActivity[track].unitDayStart == 0)
        TakeDate(track, text);
    else if (text.starts_with(">RLN"))
        TakeFix(track, text);
    else
        SendPadded(track, Format(">F%s<", text.substr(2, 2)));
}

void RaiseAlarm(int track) {
    SendPadded(track, ">ALERT<", kAlarmSourcePort);
    if (gSoundOn) MessageBeep();
    ShowAlertPopup(track);
}

void TakeTexts(int track, std::string_view datagram) {
    const std::string bytes = gTrackActivity[track].unitTextRest + std::string(datagram);
    std::string_view rest = bytes;
    for (size_t end; (end = rest.find('<')) != rest.npos && IsTrack(track); rest.remove_prefix(end + 1))
        if (const size_t start = rest.rfind('>', end); start != rest.npos)
            HandleUnitIpText(track, rest.substr(start, end - start));
    rest.remove_prefix(std::min(rest.rfind('>'), rest.size()));
    if (IsTrack(track)) gTrackActivity[track].unitTextRest = rest.size() <= kLongestUnfinishedText ? rest : "";
}

// Reads one datagram from the track's own socket.
void ReceiveUnitIpData(int track) {
    char buffer[2048];
    SocketAddress sender;
    const int count = ReceiveFromSocket(gTrackActivity[track].unitSocket, buffer, sizeof buffer, &sender);
    if (count <= 0 || sender.address != UnitAddress(track).value_or(SocketAddress{}).address) return;
    const std::string_view datagram(buffer, size_t(count));
    Log(track, datagram);
    if (sender.port != kAlarmSourcePort)
        TakeTexts(track, datagram);
    else if (datagram.find(">ALERT") != datagram.npos)
        RaiseAlarm(track);
}

}  // namespace

void PollIpTextUnits() {
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackRecord& record = gTracks[track];
        if (record.kind == kDataLinkTrack && record.subKind == kRemoteGpsUnit && record.remoteLink == kRemoteIp &&
            gTrackActivity[track].lineState != kOffLine)
            ReceiveUnitIpData(track);
    }
}
