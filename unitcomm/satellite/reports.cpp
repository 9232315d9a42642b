// A satellite report has ten bytes at most. Byte 0 tells the kind in its low half; word A is bytes 2 to 5, word B the
// rest. A position takes the low 26 bits of A and the low 27 bits of B; what lies above them depends on the kind.
#include "unitcomm/satellite/reports.h"

#include "base/calendar.h"
#include "base/files.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/hex_digits.h"

namespace {

constexpr size_t kReportSize = 10, kLongestIdentifier = 10;
constexpr size_t kWordA = 2, kWordB = 6;

uint32_t TopOfA(UnitMessageView report) {
    return report.u32(kWordA) >> 26;
}

uint32_t TopOfB(UnitMessageView report) {
    return report.u32(kWordB) >> 27;
}

void PutPosition(UnitMessage& message, size_t offset, UnitMessageView report) {
    PutField<int32_t>(message, offset, int32_t(report.u32(kWordA) << 6) >> 6);
    PutField<uint32_t>(message, offset + 4, report.u32(kWordB) & 0x7FFFFFF);
}

// 2 number of the text; 3 number of the message; 4 a number that the driver has added.
UnitMessage StoredMessage(UnitMessageView report) {
    constexpr size_t kLongestText = 47;
    const auto texts = ReadStoredMessages();
    if (!texts.contains(report.u8(2))) return {};
    const int32_t number = report.i32(4);
    UnitMessage message = BlankUnitMessage(kFreeTextType, 86);
    message[11] = report.u8(3);
    PutBytes(message, 12, (texts.at(report.u8(2)) + (number ? std::to_string(number) : "")).substr(0, kLongestText));
    PutField<int32_t>(message, 60, -1);
    PutField<int32_t>(message, 64, number);
    return message;
}

// The fix carries the low 15 bits of its time; the others are those of the station's time, give or take a turn.
UnitMessage Position(uint8_t type, UnitMessageView report, uint32_t stationTime) {
    constexpr int32_t kTurn = 1 << 15, kTolerance = 8192;
    const int32_t ahead =
        int32_t(report.u8(0) >> 4 | TopOfA(report) << 4 | TopOfB(report) << 10) - int32_t(stationTime % kTurn);
    UnitMessage message = BlankUnitMessage(type, 28);
    PutField<uint32_t>(message, 10,
                       stationTime + ahead +
                           (ahead < -kTolerance  ? kTurn
                            : ahead > kTolerance ? -kTurn
                                                 : 0));
    PutPosition(message, 18, report);
    return message;
}

UnitMessage Event(UnitMessageView report, uint32_t stationTime) {
    UnitMessage message = BlankUnitMessage(report.u8(0) & 0x10 ? kWarningEventType : kUnitEventType, 50);
    message[10] = uint8_t(TopOfB(report));
    message[11] = uint8_t(TopOfA(report));
    PutField<uint32_t>(message, 22, stationTime);
    PutPosition(message, 26, report);
    return message;
}

UnitMessage Inputs(UnitMessageView report) {
    UnitMessage message = BlankUnitMessage(kInputStatusType, 42);
    message[10] = report.u8(2);
    message[11] = report.u8(3) & 7;
    return message;
}

UnitMessage Acknowledgement(UnitMessageView report) {
    constexpr struct {
        uint8_t of, type, length;
    } kAnswers[] = {{0, kFreeTextAckType, 12},        {2, kDisplayTextAckType, 12}, {3, kOutputsType, 10},
                    {4, kDriverControlAckType, 10},   {32, kHelloType, 10},         {34, kResetGpsType, 10},
                    {192, kSatelliteSettingsType, 10}};
    for (const auto& [of, type, length] : kAnswers)
        if (of == report.u8(2)) return BlankUnitMessage(type, length);
    return {};
}

UnitMessage MessageOf(UnitMessageView report, uint32_t stationTime) {
    switch (report.u8(0) & 15) {
        case 0: return StoredMessage(report);
        case 1: return Position(kEmergencyType, report, stationTime);
        case 2: return Position(kPositionType, report, stationTime);
        case 3: return Event(report, stationTime);
        case 4: return Inputs(report);
        case 5: return Acknowledgement(report);
        default: return {};
    }
}

// Three numbers of the station's, byte 0 as a number, then bytes 2 to 9 in hexadecimal digits.
std::optional<UnitMessage> ReadReport(const std::string& field) {
    uint8_t first = 0;
    std::string digits;
    if (Scan(field, "%*d,%*d,%*d,%d,%16[0-9a-fA-F]", first, digits) < 1) return {};
    UnitMessage report = BlankUnitMessage(first, kReportSize);
    PutBytes(report, kWordA, UnitMessageView(*FromHexDigits(digits)).bytes());
    return report;
}

uint32_t ReadTime(const std::string& field) {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    Scan(field, "%4d%2d%2d%2d%2d%2d", year, month, day, hour, minute, second);
    return UniversalTime(year, month, day, hour, minute, second).value_or(CurrentUnixTime());
}

}  // namespace

// 1 terminal identifier; 3 report; 5 time.
void HandleInMarSatReport(const std::string& text) {
    std::vector<std::string> fields = SplitFields(text, '/', 6);
    fields.resize(6);
    const std::string terminal = UnitMessageView(fields[1]).text(0, kLongestIdentifier);
    const auto record = std::ranges::find_if(gTracks, [&](const TrackRecord& candidate) {
        return IsLinkedUnit(candidate) && !terminal.empty() && candidate.satelliteId == terminal;
    });
    if (record == gTracks.end()) {
        PostIncomingMessage(Format("InMarSat message from #%s, but it's not set up", terminal), kTransientMessage);
    } else if (const auto report = ReadReport(fields[3])) {
        DispatchUnitMessage(kGatewaySource, MessageOf(*report, ReadTime(fields[5])), int(record - gTracks.begin()));
    }
}

std::map<int, std::string> ReadStoredMessages() {
    std::map<int, std::string> texts;
    for (const std::string& line : LinesOf("messages")) {
        int number = 0;
        size_t textAt = 0;
        Scan(line, "%d,%n", number, textAt);
        if (textAt == 0) Scan(line, "%d: %n", number, textAt);  // the form of older lists
        if (textAt != 0) texts.emplace(number, line.substr(textAt));
    }
    return texts;
}
