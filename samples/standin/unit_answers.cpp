// The table of commands that a unit answers, and the reports it sends by itself.
#include "samples/standin/unit_answers.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "model/unit_message_types.h"
#include "samples/standin/lorry.h"

namespace {

constexpr size_t kBody = 10;  // behind the type and the nine bytes of the empty prefix

std::string Message(uint8_t type, size_t length) {
    std::string message(length, '\0');
    message[0] = static_cast<char>(type);
    return message;
}

template <typename T>
void Put(std::string& message, size_t offset, T value) {
    std::memcpy(&message[offset], &value, sizeof value);
}

// Bytes of the command that come back in the answer.
struct Echo {
    size_t from, to, count;
};

struct Constant {
    size_t offset;
    uint8_t value;
};

struct Row {
    uint8_t type;
    std::vector<size_t> lengths;
    uint8_t answerType;
    size_t answerLength;
    std::vector<Echo> echoes = {};
    std::vector<Constant> constants = {};
};

const Echo kNumber = {10, 10, 1};
const std::vector<Echo> kNameAndTime = {{10, 11, 8}, {20, 20, 4}};
const std::vector<Echo> kTimeAndFirstPoint = {{12, 10, 4}, {16, 14, 2}};

const Row kRows[] = {
    {kHelloType, {2}, kHelloType, 10},  // the poll
    {kCaptureType, {10}, kCaptureType, 10},
    {kDeleteRegionType, {20}, kRegionDeletedType, 20, {{10, 10, 10}}},
    {kDefineCircleType, {46}, kRegionDefinedType, 24, kNameAndTime, {{10, 1}}},
    {kDefineRectangleType, {50}, kRegionDefinedType, 24, kNameAndTime, {{10, 2}}},
    {kDefinePolygonType, {36}, kRegionDefinedType, 24, kNameAndTime, {{10, 3}}},
    {kDefineLineType, {34}, kRegionDefinedType, 24, kNameAndTime, {{10, 6}}},
    {kDefinePolygonType, {20}, kRegionDefinedType, 24, {{10, 11, 3}, {14, 20, 4}}, {{10, 8}}},
    {kActivatePolygonType, {34}, kRegionEditedType, 24, kNameAndTime, {{10, 3}}},
    {kPolygonPointsType, {122, 126}, kPolygonPointsAckType, 16, kTimeAndFirstPoint},
    {kDefineLineType, {122, 126}, kDefineLineType, 18, kTimeAndFirstPoint, {{16, 1}}},
    {kRouteHeaderType, {30}, kRegionDefinedType, 24, kNameAndTime, {{10, 11}}},
    {kRouteCoordinatesType, {122, 126}, kRouteCoordinatesAckType, 16, kTimeAndFirstPoint},
    {kCheckPointsType, {114}, kCheckPointsAckType, 16, kTimeAndFirstPoint},
    {kBusStopsType, {278}, kBusStopsType, 18, kTimeAndFirstPoint, {{16, 1}}},
    {kRouteClosingType, {24}, kRegionEditedType, 24, kNameAndTime, {{10, 4}}},
    {kSelectRouteType, {32}, kRouteSelectedType, 32, {{10, 10, 22}}},  // it keeps none
    {kDeleteSelectionType, {32}, kSelectionDeletedType, 32, {{10, 10, 22}}},
    {kAskSelectionListType, {12}, kSelectionListType, 122, {kNumber}},
    {kListEntryType, {44}, kListEntryAckType, 12, {kNumber}},
    {kResponseEntryType, {44}, kResponseEntryType, 12, {kNumber}},
    {kTicketType, {14}, kTicketType, 14, {{10, 10, 4}}},
    {kStopListType, {14}, kStopListType, 16, {{10, 10, 4}}},
    {kPlaySoundType, {20}, kPlaySoundType, 10},
    {kFreeTextType, {52}, kFreeTextAckType, 12, {kNumber}},
    {kDisplayTextType, {134}, kDisplayTextAckType, 12, {kNumber}},
    {kEmergencyType, {52}, kEmergencyAckType, 12, {kNumber}},
    {kCycleGpsType, {10}, kCycleGpsType, 10},  // restart the receiver, in two ways
    {kResetGpsType, {10}, kResetGpsType, 10},
    {kOutputsType, {12, 14, 16}, kOutputsType, 10},
};

std::string AnswerByRow(const Row& row, std::string_view command) {
    std::string answer = Message(row.answerType, row.answerLength);
    for (const Echo& echo : row.echoes) answer.replace(echo.to, echo.count, command.substr(echo.from, echo.count));
    for (const Constant& constant : row.constants) Put(answer, constant.offset, constant.value);
    return answer;
}

// A text for the vehicle's terminal: the long form has a zero where the short one has its length.
std::string AnswerRelayText(std::string_view command) {
    if (command.size() == kBody + 1 + uint8_t(command[kBody])) return Message(kPacketRelayType, 10);
    if (command.size() < 14) return {};  // the echo of an answer
    std::string answer = Message(kPacketRelayType, 12);
    answer[10] = command[11];
    answer[11] = static_cast<char>(command[13] >> 1 & 1);
    return answer;
}

// No input is on. The larger models have two more bytes of inputs.
std::string InputStatusReport(const UnitState& unit) {
    std::string report = Message(kInputStatusType, 42 + 2 * unit.settings.model);
    const size_t tail = report.size() - 28;
    report[unit.settings.model == 0 ? 11 : 13] = unit.engineLocked ? 4 : 0;
    Put(report, tail, unit.fix.time);
    Put(report, tail + 4, unit.fix.latitude);
    Put(report, tail + 8, unit.fix.longitude);
    Put(report, tail + 20, unit.fix.speed / 3.6);
    return report;
}

std::string OutputsReport(const UnitState& unit) {
    std::string report = Message(kOutputsType, 12 + 2 * unit.settings.model);
    Put(report, kBody, unit.outputs);
    return report;
}

// A command of the smaller models leaves the outputs alone that these do not have, and one of the larger models cannot
// switch more than there are.
void SwitchOutputs(std::string_view command, UnitState& unit) {
    constexpr uint16_t kOutputs[] = {0x007, 0x00F, 0x1FF};
    const uint16_t switched =
        kOutputs[std::clamp<size_t>(command.size(), 12, 16) / 2 - 6] & kOutputs[unit.settings.model];
    const uint16_t ordered = uint8_t(command[kBody]) | uint8_t(command[kBody + 1]) << 8;
    unit.outputs = (unit.outputs & ~switched) | (ordered & switched);
}

}  // namespace

UnitFix FixAtDegrees(uint32_t time, double latitude, double longitude, double speed, double heading) {
    const auto units = [](double degrees) { return static_cast<int32_t>(std::lround(degrees * 360000)); };
    return {time, units(latitude), units(longitude < 0 ? longitude + 360 : longitude),
            static_cast<uint8_t>(std::clamp(speed, 0.0, 255.0)),
            static_cast<uint8_t>(std::fmod(heading + 360, 360) / 2)};
}

std::string UnitAnswer(std::string_view command, const UnitState& unit) {
    if (command.empty()) return {};
    const uint8_t type = command[0];
    const size_t length = command.size();
    if (const std::string answer = unit.isLorry ? LorryAnswer(command, unit.fix) : ""; !answer.empty()) return answer;
    for (const Row& row : kRows)
        for (size_t rowLength : row.lengths)
            if (row.type == type && rowLength == length) return AnswerByRow(row, command);

    if (type == kAskPositionType && length == kBody) return UnitPositionReport(unit.fix);
    if (type == kInputStatusType && length == kBody) return InputStatusReport(unit);
    if (type == kFreeTextType && length > 20 && (length - 20) % 38 == 0)  // a text of several lines
        return AnswerByRow({type, {}, kFreeTextAckType, 12, {kNumber}}, command);
    if (type == kTicketType && length >= 28 && (length - 28) % 38 == 0)
        return AnswerByRow({type, {}, kTicketType, 16, {{10, 10, 4}}}, command);
    if (type == kRouteTimesType && length >= 16)
        return AnswerByRow({type, {}, kRouteTimesAckType, 16, {{10, 10, 4}}}, command);
    const bool isEcho = length == 12 && command[kBody] != 1;  // of its own answer to a long text
    if (type == kPacketRelayType && length > kBody && !isEcho) return AnswerRelayText(command);
    if (type == kOutputsType && length == kBody) return OutputsReport(unit);
    return {};
}

std::string ObeyCommand(std::string_view command, UnitState& unit) {
    if (std::string answer = AnswerDownloadCommand(command, unit.application); !answer.empty()) return answer;
    if (const std::optional<std::string> answer = unit.settings.Answer(command)) return *answer;
    if (const std::optional<std::string> answer = unit.memory.Answer(command)) return *answer;
    const uint8_t type = command.size() > kBody ? command[0] : 0;
    if (type == kOutputsType && command.size() >= 12) SwitchOutputs(command, unit);
    if (type == kPacketRelayType && command.substr(kBody + 1).starts_with("Lock,")) unit.engineLocked = true;
    if (type == kPacketRelayType && command.substr(kBody + 1) == "Unlock") unit.engineLocked = false;
    const std::string answer = UnitAnswer(command, unit);
    unit.memory.FollowEntities(answer);
    return answer;
}

std::string UnitPositionReport(const UnitFix& fix) {
    std::string report = Message(kPositionType, 24);
    Put(report, 10, fix.time);
    Put(report, 14, fix.latitude);
    Put(report, 18, fix.longitude);
    Put(report, 22, fix.speed);
    Put(report, 23, fix.heading);
    return report;
}

std::string UnitLatenessReport(const UnitFix& fix, int secondsLate) {
    std::string report = Message(kLoadedPositionType, 36);
    Put(report, 10, fix.time);
    Put(report, 18, fix.latitude);
    Put(report, 22, fix.longitude);
    Put(report, 26, fix.speed);
    Put(report, 27, fix.heading);
    Put(report, 32, uint8_t{3});
    Put(report, 34, static_cast<int16_t>(secondsLate));
    return report;
}

std::string UnitEventReport(uint8_t eventClass, uint8_t code, std::string_view data, const UnitFix& fix) {
    std::string report = Message(kUnitEventType, 50);
    Put(report, 10, eventClass);
    Put(report, 11, code);
    data.copy(&report[12], 8);
    Put(report, 22, fix.time);
    Put(report, 26, fix.latitude);
    Put(report, 30, fix.longitude);
    Put(report, 42, fix.speed / 3.6);
    return report;
}
