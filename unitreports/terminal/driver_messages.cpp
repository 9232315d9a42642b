// The texts that drivers send from their terminals: for the operator to read, or of a kind that asks for more.
#include "alerts/events/popups.h"
#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/sound.h"
#include "shell/windows/traffic_log.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitcommands/texts/text_lists.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/register.h"
#include "unitreports/terminal/driver_requests.h"

namespace {

constexpr size_t kFreeTextLength = 84;
constexpr size_t kNumber = 64;  // of the vehicle, customer or terminal that the text names
constexpr char kWithoutHeading = 'M';
constexpr char kLeftToRightMark[] = "\xFD";
constexpr char kInputNotice[] = "6 Input events";  // no driver types this: some units send it by themselves

// 11 kind; 12 text[40]; 52 time, 0 without a position; 56 latitude; 60 longitude; 68 f64 value; 76 f64 speed.
DriverMessage DecodeDriverMessage(const UnitMessageView& report, int track) {
    return {.track = track,
            .code = report.u8(11),
            .text = report.text(12, 40),
            .time = report.u32(52),
            .latitude = report.i32(56),
            .longitude = report.i32(60),
            .value = ReportedReal(report, 68),
            .speed = ReportedReal(report, 76)};
}

// It must not silence an alarm.
void SoundMessage(int beeps) {
    if (!gSoundOn) return;
    sndPlaySound("message.wav", SND_ASYNC | SND_NOSTOP);
    while (beeps-- > 0) MessageBeep();
}

bool GiveToMessagesPlugin(const DriverMessage& message) {
    const PluginRecord* plugin = FindPlugin("MessagesDll");
    if (!plugin || !plugin->deliverMessage) return false;
    TrackActivity& activity = gTrackActivity[message.track];
    ++activity.driverMessageCount;
    plugin->deliverMessage(Format("DriverMessages,%s,%ld,%ld,%ld,%ld,%s,%ld,%s,%d,%s", gTracks[message.track].name,
                                  message.time, message.latitude, message.longitude, activity.driverNumber,
                                  activity.driverName, activity.driverMessageCount, ConvertToDisplayOrder(message.text),
                                  message.code, activity.routeName)
                               .c_str());
    SoundMessage(0);
    return true;
}

void ShowAndKeep(const DriverMessage& message) {
    const std::string name = gTracks[message.track].name,
                      text = Format("->%s  %s", EventTimeText(TimeOrNow(message.time)),
                                    ConvertToDisplayOrder(message.text));
    // In a line that runs from the left, the date would else be drawn as a part of a Hebrew name.
    const char* mark = !gHebrew && HasHebrewLetter(name) ? kLeftToRightMark : "";
    if (gShowIncomingMessages && !gHidePopups) ShowUnitMessagePopup(message.track, name + mark + text);
    AppendTextLine(TodaysMessagesFile(), name + text);
}

void HandleFreeTextMessage(int port, const UnitMessageView& report, int track) {
    if (IsFromOtherUnit(port, report, track)) return;
    const DriverMessage message = DecodeDriverMessage(report, track);
    if (FindTextNoCase(message.text, kInputNotice) != std::string::npos)
        return AppendLogLine(TrackLogWindow(track), Format("\r\n%u: (%u) %s %s", ++gLoggedMessageCount, kFreeTextType,
                                                           gTracks[track].name, message.text));
    const int32_t number = report.i32(kNumber);
    if (message.code == kTextForVehicle) return RelayToVehicle(message, number);
    if (GiveToMessagesPlugin(message)) return;
    // A station that nobody sits at leaves the messages to the others.
    if (!gOrgMessagingMode && gUserLevel == kServerLevel && gUserIsAdmin) return;

    // An organisation with a message service of its own knows no further kinds.
    const uint8_t kind = gOrgMessagingMode ? 0 : message.code;
    if (kind == kAirTimeNotice) return NoteAirTime(message);
    SoundMessage(2);
    if (kind == kCustomerCheck || kind == kTerminalCheck) CheckDriversPlace(message, number);
    ShowAndKeep(message);
    if (!gOrgMessagingMode) RelayFreeTextToClients(report, track);
    if (message.time != 0) {
        NoteUnitHeard(track);
        UpdateTrackPosition(track, message.latitude, message.longitude, message.time,
                            message.speed * kKmhPerMetrePerSecond);
    }
    if (IsTrack(track)) ReportStatusBMToDb(message, kWithoutHeading);
    if (kind == kRegionRequest) AddRequestedRegion(message);
    if (kind == kPointRequest) AddRequestedPoint(message);
}

}  // namespace

void RegisterDriverMessages() {
    SetUnitMessageHandler(kFreeTextType, kFreeTextLength, HandleFreeTextMessage);
}
