// The round trip that tells when a report has had its effect.
#include "tests/support/reporting_unit.h"

#include <utility>

#include "integration/plugins/host.h"
#include "model/options.h"
#include "platform/clock.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/windows/traffic_log.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr uint8_t kEchoType = 147;  // a type that the program only logs

Texts gPluginLines;

}  // namespace

ByteWriter Report(uint8_t type) {
    return {BlankUnitMessage(type)};
}

UnitMessage Padded(const ByteWriter& report, size_t length) {
    UnitMessage message = report.bytes;
    message.resize(length);
    return message;
}

testing::AssertionResult HoldInOrder(const Texts& texts, const Texts& parts) {
    std::string all;
    for (const std::string& text : texts) all += text + '\n';
    size_t at = 0;
    for (const std::string& part : parts) {
        at = all.find(part, at);
        if (at == all.npos) return testing::AssertionFailure() << '"' << part << "\" is not in its place in\n" << all;
        at += part.size();
    }
    return testing::AssertionSuccess();
}

ReportingUnit::ReportingUnit() {
    InstallSampleTown();
    program.emplace();
    gDistanceUnit = 'K';
    gDateOrderAmerican = gTimeZoneOffset = 0;
    track = FindTrackByName("Car1", kGatewayTrack);
    ShowTrackStatusPanel(track);
    client.emplace().LogInAndFollow("Car1");
    gPluginTable.emplace_back().deliverMessage = [](const char* line) { gPluginLines.push_back(line); };

    program->Vehicle("Car1").silent = true;
    program->server.onUnitMessage = [this](StandInTrack&, std::string_view command) {
        commands_.push_back(UnitMessageView(command).copy());
    };
    program->server.intercept = [this](std::string_view packet) {
        packets_.emplace_back(packet);
        return false;
    };
    SetUnitMessageHandler(kEchoType, kUnitMessageHead,
                          [](int, const UnitMessageView& echo, int sender) { SendToUnit(sender, echo); });
    AdvanceClock(2000);
    const GeoPoint corner = SampleTown().blocks.front().points.front();
    fix = {CurrentUnixTime(), corner.lat, corner.lon, 80, 45};
}

void ReportingUnit::Send(UnitMessageView report) {
    program->server.SendUnitMessage(program->Vehicle("Car1"), report.bytes());
    Settle();
}

void ReportingUnit::SendText(std::string_view text, uint16_t flags) {
    Send(Report(216)
             .U32(fix.time)
             .U32(fix.latitude)
             .U32(fix.longitude)
             .F64(7)
             .F64(12)
             .U16(text.size() | flags)
             .U8(3)
             .Bytes(text));
}

void ReportingUnit::Settle() {
    program->server.SendUnitMessage(program->Vehicle("Car1"), UnitMessageView(BlankUnitMessage(kEchoType)).bytes());
    ASSERT_TRUE(TickUntil([this] { return !Commands(kEchoType).empty(); }));
}

std::string ReportingUnit::Log() {
    return GetWindowText(TrackLogWindow(track));
}

Texts ReportingUnit::PluginLines() {
    return std::exchange(gPluginLines, {});
}

std::vector<UnitMessage> ReportingUnit::Commands(uint8_t type) {
    const auto wanted =
        std::ranges::stable_partition(commands_, [type](const UnitMessage& command) { return command[0] != type; });
    std::vector<UnitMessage> taken(wanted.begin(), wanted.end());
    commands_.erase(wanted.begin(), wanted.end());
    return taken;
}

Texts ReportingUnit::GatewayTexts() {
    return std::exchange(packets_, {});
}
