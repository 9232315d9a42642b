// The requests that ask a vehicle's unit something or set it up. What they send leaves at once and is not repeated.
#include "unitcommands/dispatch/unit_commands.h"

#include "base/byte_writer.h"
#include "integration/clients/server.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "requests/clients/handlers.h"
#include "tracks/controls/controls.h"
#include "tracks/link.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/satellite/station.h"

namespace {

ByteWriter Command(uint8_t type) {
    return {BlankUnitMessage(type)};
}

// Only a unit with a link of its own can have a satellite terminal.
int FindSatelliteUnit(const std::string& name) {
    const int linked = FindTrackByName(name, kDataLinkTrack);
    return linked >= 0 ? linked : FindTrackByName(name, kGatewayTrack);
}

// For the requests that hold nothing but the name of a track of any kind.
template <class Send>
std::string AskUnit(const DbRequest& request, const std::string& word, Send send) {
    std::string name;
    if (Scan(request.line, "$" + word + ",%17[^,]", name) < 1) return DbAnswer(word, "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer(word, code);
    send(track);
    return DbAnswer(word);
}

// The server passes nothing on to a vehicle that it has not heard.
bool IsWithinReach(int track) {
    return gTrackActivity[track].IsActive() && gTrackActivity[track].linkState >= kLinkOnLine;
}

void SetOutputs(int track, int bits) {
    SendToUnit(track, Command(kOutputsType).U8(bits).U8(0).bytes);
}

void HangUp(int track, int) {
    if (!gTrackActivity[track].IsActive()) return;
    StopTrack(track);
    gTrackActivity[track].lineState = kHungUp;
}

enum Family { kSatelliteUnits = 1, kOtherUnits = 2 };
constexpr int kCall = 8, kHangUp = 9;  // also for a vehicle that is not served

struct UnitAction {
    Family family;
    int action;
    void (*run)(int track, int outputs);
};

constexpr UnitAction kUnitActions[] = {
    {kSatelliteUnits, 2, [](int track, int) { SendInMarSatCommand(track, kSatelliteInputs); }},
    {kSatelliteUnits, 3, [](int track, int outputs) { BuildInMarSatFrame(track, InMarSatOutputs(outputs)); }},
    {kSatelliteUnits, 4, [](int track, int) { SendInMarSatCommand(track, kSatellitePosition); }},
    {kSatelliteUnits, 5, [](int track, int) { SendInMarSatCommand(track, kSatelliteResetGps); }},
    {kSatelliteUnits, 8, [](int track, int) { SendInMarSatCommand(track, kSatelliteActivate); }},
    {kSatelliteUnits, 9, [](int track, int) { SendInMarSatCommand(track, kSatelliteDeactivate); }},
    {kOtherUnits, 2, [](int track, int) { SendToUnit(track, BlankUnitMessage(kInputStatusType)); }},
    {kOtherUnits, 3, SetOutputs},
    {kOtherUnits, 4, [](int track, int) { RequestUnitPosition(track); }},
    {kOtherUnits, 5, [](int track, int) { SendToUnit(track, BlankUnitMessage(kCycleGpsType)); }},
    {kOtherUnits, kCall, [](int track, int) { gTrackActivity[track].IsOnLine() ? void() : PollTrackByMedium(track); }},
    {kOtherUnits, kHangUp, HangUp},
};

}  // namespace

std::string HandleDbUnitQuery(const DbRequest& request) {
    return AskUnit(request, "N1", [](int track) { SendToUnit(track, BlankUnitMessage(kInputStatusType)); });
}

std::string HandleDbAnalogRequest(const DbRequest& request) {
    return AskUnit(request, "Analog", RequestUnitAnalogs);
}

std::string HandleGetAirTime(const DbRequest& request) {
    std::string name;
    if (Scan(request.line, "$Get-AirTime,%17[^,]", name) < 1) return DbAnswer("Get-AirTime", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("Get-AirTime", track < 0 ? code : name + ",A");
    SendToUnit(track, BlankUnitMessage(kAirTimeUsageType));
    return DbAnswer("Get-AirTime");
}

// The fields are known by their places in the request, where the name is the first.
std::string HandleDbUnitSettings(const DbRequest& request) {
    std::string name;
    int n[23] = {};
    if (Scan(request.line, "$K,%16[^,],0,%2d%2d%2d,%d,%c,%c,%c,%2d%2d%2d,%d,%c,%c,%c,%c,%d,%d,%d,%d,%d,%d", name, n[2],
             n[3], n[4], n[5], n[6], n[7], n[8], n[9], n[10], n[11], n[12], n[13], n[14], n[15], n[16], n[17], n[18],
             n[19], n[20], n[21], n[22]) < 22)
        return DbAnswer("K", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("K", code);

    int flags = 0;
    for (const int field : {16, 7, 6, 8, 14, 13, 15}) flags = flags << 1 | (n[field] == 'Y');
    const auto secondsAt = [&](int field) { return n[field] * kSecondsPerHour + n[field + 1] * 60 + n[field + 2]; };
    ByteWriter record;
    record.U8(flags).U8(n[22]).U16(secondsAt(9)).U16(n[12]).U16(secondsAt(2)).U16(n[5]).U16(n[20]).U16(n[21]);
    SendUnitConfigCommand(track, UnitMessageView(record.U8(n[17]).U8(n[18]).U8(n[19]).bytes).bytes());
    return DbAnswer("K");
}

std::string HandleDbUnitAction(const DbRequest& request) {
    std::string name, outputs, unused;
    int family = 0, subCode = 0, action = 0;
    if (Scan(request.line, "$W,%[^,],%d,%d,%d,%[^,],%[^,],%s", name, family, subCode, action, outputs, unused, unused) <
        7)
        return DbAnswer("W", "S");
    for (const UnitAction& row : kUnitActions) {
        if (row.family != family || subCode != 1 || row.action != action) continue;
        const int track = family == kSatelliteUnits ? FindSatelliteUnit(name) : FindTrackByName(name, kGatewayTrack);
        if (track < 0) return DbAnswer("W", "T");
        if (family == kSatelliteUnits && !InMarSatStationConnected()) return {};
        if (family == kOtherUnits && action < kCall && !IsWithinReach(track)) return DbAnswer("W", "A");
        row.run(track, BitsOfDigits(outputs.substr(0, 3)));
    }
    return DbAnswer("W");
}

std::string HandleDbSetOutputs(const DbRequest& request) {
    std::string name;
    int unused = 0, first = 0, second = 0, third = 0;
    if (Scan(request.line, "$A,%17[^,],%d,%d,%d,%d", name, unused, first, second, third) < 5) return DbAnswer("A", "S");
    const int track = FindTrackByName(name, kGatewayTrack);
    if (track < 0) return DbAnswer("A", "T");
    if (!gTrackActivity[track].IsOnLine() || !IsWithinReach(track)) return {};
    SetOutputs(track, (first & 1) | (second & 1) << 1 | (third & 1) << 2);
    return DbAnswer("A");
}

std::string HandleDbUnitSound(const DbRequest& request) {
    std::string name;
    int n[6] = {};
    if (Scan(request.line, "$Sound,%16[^,],%hd,%hd,%hd,%hd,%d,%d", name, n[0], n[1], n[2], n[3], n[4], n[5]) < 7)
        return DbAnswer("Sound", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("Sound", code);
    SendToUnit(track, Command(kPlaySoundType).U8(n[4]).U8(n[5]).U16(n[0]).U16(n[1]).U16(n[2]).U16(n[3]).bytes);
    return DbAnswer("Sound");
}

std::string HandleUnitLogRequest(const DbRequest& request) {
    constexpr int kLogOut = 2;
    std::string name;
    int what = 0;
    if (Scan(request.line, "$ZPU-LOG,%[^,],%d", name, what) < 2) return DbAnswer("ZPU-LOG", "S");
    const int track = FindTrackByName(name, kGatewayTrack);
    const std::string word = "ZPU-LOG," + name;
    if (const char* code = WhyNotServed(track)) return DbAnswer(word, code);
    if (what != kLogOut) return DbAnswer(word, "A");
    SendToUnit(track, BlankUnitMessage(kPinRelayType));
    return DbAnswer(word);
}

std::string HandleTestPosition(const DbRequest& request) {
    std::string name;
    double latitude = 0, longitude = 0;
    if (Scan(request.line, "$TestPos,%[^,],%lf,%lf", name, latitude, longitude) < 3) return DbAnswer("TestPos", "S");
    const int track = FindTrackByName(name, kGatewayTrack);
    if (const char* code = WhyNotServed(track)) return DbAnswer("TestPos," + name, code);
    if (gTrackActivity[track].linkState < kLinkOnLine) return DbAnswer("TestPos," + name, "A");
    const GeoPoint point = PointOfDms(latitude, longitude);
    SendToUnit(track, Command(kDemoPositionType).U32(point.lat).U32(point.lon).bytes);
    return {};
}

std::string HandleChannelListMessage(const DbRequest& request) {
    constexpr int kLastChannel = 6;
    const std::string word = "ZPU-CHLIST-MSG";
    std::string name;
    int channel = 0, value = 0;
    if (Scan(request.line, "$ZPU-CHLIST-MSG,%[^,],%d,%d", name, channel, value) < 3) return DbAnswer(word, "S");
    const int track = FindTrackByName(name, kGatewayTrack);
    if (track < 0) return DbAnswer(word, name + ",S");
    if (WhyNotServed(track) || channel < 0 || channel > kLastChannel) return DbAnswer(word, name + ",A");
    SendToUnit(track, Command(kUnitListMessageType).U8(channel).U8(value).bytes);
    return DbAnswer(word);
}

std::string HandleFuelTaxRequest(const DbRequest& request) {
    std::string name;
    int flag = 0;
    CalendarTime date;
    const int count =
        Scan(request.line, "$Fuel-Tax-Request,%[^,],%d,%02d%02d%02d", name, flag, date.year, date.month, date.day);
    if (count < 2) return DbAnswer("Fuel-Tax-Request", "S");
    const int track = FindTrackByName(name, kGatewayTrack);
    if (const char* code = WhyNotServed(track)) return DbAnswer("Fuel-Tax-Request", code);
    ByteWriter command = Command(kMileageType).U8(flag & 1).U8(0);
    if (count == 5 && date.year > 0) command.U16(date.Seconds() / kSecondsPerDay);
    SendToUnit(track, command.bytes);
    return "$A,Fuel-Tax-Request\r\n";
}

std::string HandleTemperatureLogRequest(const DbRequest& request) {
    std::string name;
    int number = 0;
    if (Scan(request.line, "$TemperatureLog,%[^,],%d", name, number) < 2) return DbAnswer("TemperatureLog", "S");
    const int track = FindTrackByExactName(name, TrackKinds::All);
    if (const char* code = WhyNotServed(track)) return DbAnswer("TemperatureLog", track < 0 ? code : name + ",A");
    RequestTemperatureLog(track, number);
    return DbAnswer("TemperatureLog");
}
