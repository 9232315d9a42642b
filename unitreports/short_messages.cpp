// Binary messages go to the dispatcher. Text units send emergencies and locations, with the byte 11 between the fields.
#include "unitreports/short_messages.h"

#include "alerts/events/popups.h"
#include "base/calendar.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/windows/traffic_log.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/sms/pdu.h"
#include "unitcomm/sms/senders.h"

namespace {

constexpr char kEmergencyFormat[] =
    "!EGN\021%*d%%\021%c%d.%d.%d,%d\021%c%d.%d.%d,%d\021%d.%d.%d\021%d:%d:%d\021%*d\021%d\021%d";
constexpr char kLocationFormat[] =
    "!LOC\021 01/01\021norm\021%*d%%\021gps\021 1\021%c%d.%d.%d,%d\021%c%d.%d.%d,%d\021%d.%d.%d\021%d:%d:%d"
    "\021%dkm/h\021%ddeg";
constexpr int kFieldCount = 18;

struct Angle {
    char hemisphere = 0;
    int degrees = 0, minutes = 0, seconds = 0, tenths = 0;

    int32_t Units(char negative) const {
        return TruncateInt((((degrees * 60.0 + minutes) * 60 + seconds) * 10 + tenths) *
                           (hemisphere == negative ? -10 : 10));
    }
};

// False when the text is not of that form.
bool TakeFix(std::string_view text, std::string_view format, int track) {
    Angle north, east;
    int day = 0, month = 0, year = 0, hour = 0, minute = 0, second = 0, speed = 0, heading = 0;
    if (Scan(text, format, north.hemisphere, north.degrees, north.minutes, north.seconds, north.tenths, east.hemisphere,
             east.degrees, east.minutes, east.seconds, east.tenths, day, month, year, hour, minute, second, speed,
             heading) < kFieldCount)
        return false;
    const uint32_t time = UniversalTime(year, month, day, hour, minute, second).value_or(CurrentUnixTime());
    NoteUnitHeard(track);
    UpdateTrackPosition(track, north.Units('S'), WrapLongitude(east.Units('W')), time, speed,
                        heading >= 0 && heading < 360 ? heading / 2 : -1);
    return true;
}

void DispatchSmsText(const std::string& text, int track) {
    if (TakeFix(text, kEmergencyFormat, track)) {
        gTrackActivity[track].emergencyText = true;
        ShowAlertPopup(track);
    } else {
        TakeFix(text, kLocationFormat, track);
    }
}

}  // namespace

void HandleSmsLine(int port, std::string_view line) {
    const auto sms = DecodeSmsLine(line);
    const int track = sms ? FindTrackBySmsSender(sms->sender) : -1;
    if (track < 0) return;
    if (IsLinkedUnit(gTracks[track])) return DispatchUnitMessage(port, sms->data, track);
    const std::string shown = UnitMessageView(sms->text).text(0, sms->text.size());
    AppendLogLine(TrackLogWindow(track), "\r\n" + gTracks[track].name + ": " + shown);
    DispatchSmsText(sms->text, track);
}
