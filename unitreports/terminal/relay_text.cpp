// From the message that carries a terminal's text to the track, the clients, the chain of keywords and the plug-ins.
#include "unitreports/terminal/relay_text.h"

#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/fields.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/track_tables.h"
#include "tracks/locations/locations.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcommands/unit_picker.h"
#include "unitreports/register.h"
#include "unitreports/terminal/handlers.h"

namespace {

// 10 time; 14 latitude; 18 longitude; 22 f64 value; 30 f64 speed; 38 descriptor; 40 auxiliary value; 41 the text.
constexpr size_t kValue = 22, kSpeed = 30, kDescriptor = 38, kAuxiliary = 40, kText = 41;
constexpr uint16_t kLengthBits = 0x7FF, kApplicationResponse = 0x4000, kRawBytes = 0x8000;

constexpr char kResponsesFile[] = "appResponse.txt";

enum LetterCase { kExact, kAnyCase };

struct Keyword {
    std::string_view word;  // anywhere in the text; the empty one is in every text
    LetterCase letterCase;
    KeywordHandler* handler;
    std::string_view unless = {};  // the row is passed over when the text holds this too
};

void RedrawLocation(const RelayText& relay, std::string_view) {
    RedrawLocationsRow(relay.track);
}

// Every row that matches is run.
constexpr Keyword kChain[] = {
    {",01,", kExact, LogInByCode},
    {",02,", kExact, LogOutByCode},
    {"Mendor,Segment,Accepted", kAnyCase, AcceptSegment},
    {"Mendor,Trip,", kAnyCase, ResetTrip},
    {"Orvel,", kAnyCase, RequestGatewayPosition},
    {"Orvel,LogIn,", kAnyCase, RequestDriverLogIn},
    {"RN,StTemp,", kAnyCase, StartCoolingAlarm},
    {"RN,EnTemp,", kAnyCase, EndCoolingAlarm},
    {"THStatus,", kAnyCase, TakeCargoState},
    {",LogIn,", kExact, LogInDriver},
    {",LogOut,", kExact, LogOutDriver},
    {"", kExact, RedrawLocation},
    {"Brenvok,Distribution,", kExact, TakeDistribution},
    {"RQD,Hooked,", kExact, HookTrailer},
    {"Hooked,", kExact, HookTrailer, "RQD,Hooked,"},
    {"TowIDS,", kAnyCase, TakeTowState},
    {"RQD,Unhooked,", kExact, UnhookTrailer},
    {"Unhooked,", kExact, UnhookTrailer, "RQD,Unhooked,"},
    {"OVK,Route,Terminal3", kAnyCase, StartAtTerminal3},
    {"OVK,Terminal1", kAnyCase, StartAtTerminal1, "OVK,Terminal1,Pickup"},
    {"FSACK,", kAnyCase, LogText},
    {"AFCT,Dulcamar,1,5", kAnyCase, SendEmptyRoute},
    {"Pollo,LogOut,", kAnyCase, EndRouteAtLogOut},
    {"AFCT,RouteSelectAlertAck,", kAnyCase, AcceptRouteAlert},
    {"LineText:", kAnyCase, LogTextHereOnly},
    {"LineNumber:", kAnyCase, LogText},
    {"AddRouteSelect", kAnyCase, LogText},
    {"RouteEnded,TripType", kAnyCase, LogText},
    {"TripType,", kAnyCase, TakeTripType, "RouteEnded,TripType"},
    {"AFCT,NewNickName,", kAnyCase, SelectRouteByNickname},
    {"VehicleName,", kExact, RenameVehicle},
    {"CoolStatus,", kExact, TakeCoolingStatus},
    {"", kExact, LogInTerminalWindow},
    {"", kExact, TakeAdherenceReport},
    {"OpenDoors,", kAnyCase, PassStopAtOpenDoors},
    {"RouteEnded,", kAnyCase, LogRouteEnded},
    {"StRt,", kAnyCase, StartTerminalRoute},
    {"EnRt,", kAnyCase, EndTerminalRoute},
    {"StDp,", kAnyCase, CheckDeparture},
    {"StAr,", kAnyCase, TakeStopProgress},
    {"StDp,", kAnyCase, TakeStopProgress, "StAr,"},
    {"JZR,", kExact, TakeJzrText},
    {"WMB,", kExact, TakeWmbText},
};

// These are heard from every vehicle, whoever follows it.
constexpr Keyword kAlarms[] = {
    {"UnauthorizedIgnition", kAnyCase, RaiseUnauthorisedIgnition},
    {"PressurePro,", kAnyCase, RaiseTyreMonitorAlarms},
    {",TPMS,", kAnyCase, RaiseTyreSensorAlarm},
    {"AFCT,Emergency,", kAnyCase, RaiseTerminalEmergency},
};

size_t Find(std::string_view text, std::string_view word, LetterCase letterCase) {
    return letterCase == kExact ? text.find(word) : FindTextNoCase(text, word);
}

// False when the track has gone. An alarm may come without one.
bool Run(std::span<const Keyword> rows, const RelayText& relay) {
    const std::string_view text = relay.text;
    for (const Keyword& row : rows) {
        const size_t at = Find(text, row.word, row.letterCase);
        if (at == text.npos || (!row.unless.empty() && Find(text, row.unless, row.letterCase) != text.npos)) continue;
        if (relay.track >= 0 && !IsTrack(relay.track)) return false;
        row.handler(relay, text.substr(at + row.word.size()));
    }
    return true;
}

// The first answer to a request that went to many units begins the file anew.
void KeepApplicationResponse(const RelayText& relay) {
    const std::string line = Format("%s ==> %s", relay.vehicle, relay.text);
    if (std::exchange(gAppBroadcastFlag, false))
        WriteTextLines(kResponsesFile, {line});
    else
        AppendTextLine(kResponsesFile, line);
}

void TellPlugins(const RelayText& relay, const UnitMessageView& message) {
    if (gPluginTable.empty() || !IsTrack(relay.track)) return;
    const TrackActivity& activity = gTrackActivity[relay.track];
    SendToPlugins(Format("$Z,%s,%s,%s,%ld,%d,%d,%s,%ld,%s", relay.vehicle, DbPosition(relay.latitude, relay.longitude),
                         DbTime(relay.time), int32_t(ReportedReal(message, kValue)),
                         int32_t(ReportedReal(message, kSpeed)), message.u8(kAuxiliary), relay.text,
                         activity.driverNumber, activity.driverName));
}

void HandlePinVariableRelayMsg(int, const UnitMessageView& message, int track) {
    std::optional<RelayText> text = ReadRelayText(message, track);
    if (!text) return;
    text->inOrder = text->time == 0 || IsFixInOrder(track, text->time);
    const RelayText& relay = *text;
    const double speed = ReportedReal(message, kSpeed);
    UpdateTrackPosition(track, relay.latitude, relay.longitude, relay.time, speed * kKmhPerMetrePerSecond);

    ReportZRecordToDb(track, relay.raw ? HexDigits(message.bytes(kText)) : message.bytes(kText), relay.time,
                      relay.latitude, relay.longitude, speed, ReportedReal(message, kValue));
    if (relay.raw) return;
    if (message.u16(kDescriptor) & kApplicationResponse) KeepApplicationResponse(relay);
    if (RunKeywordChain(relay)) TellPlugins(relay, message);
}

}  // namespace

std::optional<RelayText> ReadRelayText(const UnitMessageView& message, int track) {
    if (message.size() != kText + (message.u16(kDescriptor) & kLengthBits)) return {};
    const GeoPoint place = UnmaskedPosition(message, 14, -1);
    return RelayText{.track = track,
                     .vehicle = IsTrack(track) ? gTracks[track].name : "",
                     .text = message.text(kText, message.size()),
                     .raw = (message.u16(kDescriptor) & kRawBytes) != 0,
                     .time = message.u32(10),
                     .latitude = place.lat,
                     .longitude = place.lon};
}

std::string_view SecondField(std::string_view text) {
    const size_t comma = text.find(',');
    if (comma == 0 || comma == text.npos) return {};
    text.remove_prefix(comma + 1);
    return text.substr(0, text.find(','));
}

bool RunKeywordChain(const RelayText& relay) {
    return Run(kChain, relay) && ShowTransitData(relay);
}

void RaiseTerminalAlarms(bool, const UnitMessageView& message, int track, const std::string& sender) {
    std::optional<RelayText> relay = ReadRelayText(message, track);
    if (!relay || relay->raw) return;
    relay->vehicle = sender;
    Run(kAlarms, *relay);
}

std::vector<std::string_view> RelayKeywords() {
    std::vector<std::string_view> words;
    for (const Keyword& row : kChain)
        if (!row.word.empty()) words.push_back(row.word);
    for (const Keyword& row : kAlarms) words.push_back(row.word);
    words.push_back(kTransitDataKeyword);
    return words;
}

void RegisterRelayTexts() {
    SetUnitMessageHandler(kLongPinRelayType, kText, HandlePinVariableRelayMsg);
}
