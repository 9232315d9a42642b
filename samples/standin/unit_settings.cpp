// The table of a unit's settings, with the values it leaves the factory with.
#include "samples/standin/unit_settings.h"

#include <algorithm>
#include <array>
#include <sstream>

#include "model/unit_message_types.h"

namespace {

constexpr size_t kBody = 10;
constexpr int kNone = 0;

struct Topic {
    int question;
    int type;  // of the report and, unless said otherwise, of the command and the acknowledgement
    // The body for each model; one that is missing is as the first.
    std::array<const char*, 3> factory;
    int acknowledgement = type;
};

constexpr char kEngine[] = "0A 05 03 03 20 03 F4 01 0A 02 02 64 05 03 78 00 05 0C 98 08 05";

const Topic kTopics[] = {
    {kAskConfigurationType,
     kCaptureType,
     {"C9 00 9A 01 1B 1E 3C 00 E8 03 1E 00 C8 00 0A 00 0A 00 00 18 FB 7F 'Fleet @41 02 39 30 01 00",
      "65 00 36 01 52 1E 78 00 D0 07 3C 00 F4 01 05 00 1E 00 06 12 FB 3E 'Cargo @42",
      "64 00 78 00 'Trailer @23 7E 58 02 12 06 01 04 01 2B E8 03 64 00 03 00 1E 00 FB 80 1E 73"},
     kSettingsAckType},
    {kAskGpsHealthType,
     kGpsHealthType,
     {"@14 25 09 12 00 00 00 30 42 00 00 1C 42 00 00 3C 42 00 00 0C 42 00 00 28 42 00 00 F8 41 00 00 34 42 @82 BA 01"}},
    {kAskPhoneNumbersType, kPhoneNumbersType, {"'5550100 @39 '5550101 @126"}},
    {kAskSmsGprsSetupType,
     kSmsGprsSetupType,
     {"D2 04 '+15550199 @42 'internet @72 'fleet @112 'sample @130 C0 00 02 0A",
      "D2 04 '+15550199 @42 'internet @72 'fleet @90 'sample @108 C0 00 02 0A"}},
    {kAskMptAddressType, kMptAddressType, {"B1 04 @18"}, kNone},
    {kDiallingType, kDiallingType, {"58 02 1E 00"}},
    {kCentreAddressesType, kCentreAddressesType, {"C0 00 02 0A C0 00 02 0B @26"}},
    {kAirTimeUsageType, kAirTimeUsageType, {"88 13 F4 01 D2 04 C0 00 02 0A @24"}},
    {kAskRadioAddressesType, kRadioAddressesType, {"D2 04 05 00 @26"}, kNone},
    {kInputSettingsType, kInputSettingsType, {"07 C0 05 00", "07 00 00 00 17 00", "07 00 00 00 00 C0 05 00"}},
    {kSatelliteSettingsType, kSatelliteSettingsType, {"07 01 3C 00"}},
    {kDriverControlType,
     kDriverControlType,
     {"19 15 05 00 84 03 00 00 32 00 1E 00 51 08 C8 00 B4 00 0A 0F 01 @38"},
     kDriverControlAckType},
    {kAskModemDelaysType, kModemDelaysType, {"0F 00 2C 01"}},
    {kTemperatureSettingsType,
     kTemperatureSettingsType,
     {"25 00 5B 00 50 00 14 00 05 05 0F 0F 9B 00 6A FF 06 FF 0A 0A 1E 1E",
      "15 00 5B 6C 50 00 14 00 05 05 0F 0F 5A 28 0A 0A 1E 1E"}},
    {kEngineType,
     kEngineType,
     {"@31 02 8A 14 3C 00 19 96 6E 00 14 3C 32 42 0F 3C 0A @54", "@31 02 8A 14 3C 00 64 FA 6E 00 14 3C 32 42",
      "@31 01 02 0A 3C 00 0F @40"}},
    {kExternalDevicesType, kExternalDevicesType, {"01 00", "01 02 00 00"}},
    {kProbesType, kProbesType, {"E8 03", "E8 03 2C 01"}},
    {kMicroBurstType, kMicroBurstType, {"87 D6 12 82 16 00 21 25 55 01 00 01"}, kNone},
};

std::string Head(int type) {
    return char(type) + std::string(kBody - 1, '\0');
}

// As much as fits.
void Copy(std::string& report, size_t at, std::string_view bytes) {
    bytes.copy(report.data() + at, report.size() - at);
}

// Most commands have the layout of the report.
void Keep(std::string& report, std::string_view command) {
    const std::string_view body = command.substr(kBody);
    switch (uint8_t(command[0])) {
        case kCaptureType:
            if (command.size() == 30) return Copy(report, 24, body);
            return Copy(report, 14, command.size() == 28 ? body : command.substr(14, 18));
        case kAirTimeUsageType: Copy(report, kBody, body.substr(0, 4)); return Copy(report, 16, body.substr(4));
        case kSatelliteSettingsType:
            return command[11] & 4 ? Copy(report, 11, body.substr(1)) : Copy(report, kBody, body.substr(0, 1));
        case kTemperatureSettingsType: report = command; return;
        default: return Copy(report, kBody, body);
    }
}

bool IsQuestion(const Topic& topic, std::string_view command) {
    if (uint8_t(command[0]) != topic.question) return false;
    return topic.type == kEngineType ? command.size() == 12 && command[kBody] == 0 : command.size() == kBody;
}

// Shorter ones of these types are other commands.
bool IsSetting(const Topic& topic, std::string_view command) {
    const bool isLong = topic.type == kCaptureType || topic.type == kEngineType;
    const size_t least = isLong ? 28 : topic.type == kAirTimeUsageType ? 22 : 12;
    return uint8_t(command[0]) == topic.type && command.size() >= least;
}

}  // namespace

std::string AssembleMessage(int type, const std::string& words) {
    std::string message = Head(type);
    std::istringstream in(words);
    for (std::string word; in >> word;) {
        if (word[0] == '@')
            message.resize(std::stoi(word.substr(1)));
        else
            message += word[0] == '\'' ? word.substr(1) : std::string(1, char(std::stoi(word, nullptr, 16)));
    }
    return message;
}

std::string& UnitSettings::Report(int type) {
    std::string& report = reports_[type];
    const auto& factory = std::ranges::find(kTopics, type, &Topic::type)->factory;
    const std::string common = type == kEngineType ? kEngine : "";
    if (report.empty()) report = AssembleMessage(type, common + " " + (factory[model] ? factory[model] : factory[0]));
    return report;
}

// The memory is empty; behind it comes the older part of the driver control.
std::string UnitSettings::RegionStatus() {
    const std::string& movement = Report(kDriverControlType);
    std::string status = AssembleMessage(kRegionStatusType, "00 80 @32");
    status += char((movement[22] & 0x0F) << 2 | (movement[30] & 4) << 5);
    status += movement[10] + movement.substr(12, 10) + movement[11];
    status.resize(48);
    return status;
}

std::optional<std::string> UnitSettings::Answer(std::string_view command) {
    if (command.size() < kBody) return {};
    if (command == Head(kAskRegionStatusType)) return RegionStatus();
    for (const Topic& topic : kTopics) {
        if (IsQuestion(topic, command)) return Report(topic.type);
        if (!IsSetting(topic, command)) continue;
        Keep(Report(topic.type), command);
        if (topic.type == kMicroBurstType) return Report(topic.type);
        return topic.acknowledgement == kNone ? "" : Head(topic.acknowledgement);
    }
    return {};
}
