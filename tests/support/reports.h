// A vehicle that reports to a logged-in operator with an open log and to a client, on a line or through the gateway.
#pragma once

#include <gtest/gtest.h>

#include <numeric>

#include "alerts/regions/regions.h"
#include "integration/plugins/host.h"
#include "model/bus_lines.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "platform/sound.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/windows/traffic_log.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/unit.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitreports/events/event_codes.h"

using Texts = std::vector<std::string>;

inline constexpr int kList = 155;

// On Main St, whatever the house number.
inline GeoPoint OnMainStreet() {
    for (const TownBlock& block : SampleTown().blocks)
        if (block.name == "Main St" && block.houses[0].first != 0)
            return {std::midpoint(block.points[0].lat, block.points[1].lat),
                    std::midpoint(block.points[0].lon, block.points[1].lon)};
    return {};
}

inline testing::AssertionResult Holds(const std::string& text, const Texts& parts) {
    for (const std::string& part : parts)
        if (text.find(part) == text.npos)
            return testing::AssertionFailure() << '"' << part << "\" is not in \"" << text << '"';
    return testing::AssertionSuccess();
}

inline std::string Joined(const Texts& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + '\n';
    return text;
}

inline std::string FilesLike(const std::string& pattern) {
    std::string text;
    for (const std::string& name : FindFiles(pattern)) text += ReadWholeFile(name).value();
    return text;
}

inline std::string RowsOf(const char* dialog) {
    return FindDialog(dialog) ? Joined(ItemTexts(FindDialog(dialog), kList)) : "";
}

inline std::string gPluginLines;
inline void AddPlugin(const std::string& name) {
    PluginRecord plugin;
    plugin.name = name;
    plugin.deliverMessage = [](const char* text) { gPluginLines += text + std::string("|"); };
    gPluginTable.push_back(plugin);
}

enum class Road { Line, Gateway };

// The operator is logged in and has the vehicle's log open; a client listens. The vehicle reports by either road.
class Reports : public testing::TestWithParam<Road> {
protected:
    Reports() {
        InstallSampleTown();
        program.emplace();
        track = OnLine() ? StartOwnVehicle(unit) : FindTrackByName("Car1", kGatewayTrack);
        name = gTracks[track].name;
        ShowTrackStatusPanel(track);
        client.emplace().LogIn();
        gEventManagement[0] = gEventManagement[1] = 0x55;  // everything is recorded
        gEmergencyOptions = kEventRecorded | kEventAlerts;
        AdvanceClock(1000);
        fix = {CurrentUnixTime(), OnMainStreet().lat, OnMainStreet().lon, 80};
    }

    static bool OnLine() { return GetParam() == Road::Line; }
    TrackActivity& Activity() { return gTrackActivity[track]; }
    std::string Log() { return GetWindowText(TrackLogWindow(track)); }
    std::string Lines() { return Joined(client->TakeLines()); }

    void Transmit(UnitMessageView report) {
        if (OnLine())
            unit.Send(report);
        else if (report.type() == kUnitEventType && report.size() == 50)
            program->server.SendEvent(program->Vehicle(name), report.bytes());
        else
            program->server.SendUnitMessage(program->Vehicle(name), report.bytes());
    }

    // Returns once the program has handled the report: a marked message behind it has come out in the log.
    void Send(UnitMessageView report) {
        Transmit(report);
        Transmit(BlankUnitMessage(210, 12));
        SetWindowText(TrackLogWindow(track), "");
        ASSERT_TRUE(TickUntil([&] { return Holds(Log(), {"Switch mode query"}); }));
    }

    UnitMessage Event(uint8_t eventClass, uint8_t code, std::string_view data = {}) {
        return UnitMessageView(UnitEventReport(eventClass, code, data, fix)).copy();
    }

    UnitMessage Inputs(uint32_t changed, uint32_t active, bool of24) {
        UnitMessage report = Event(kInputsClass, 0);
        PutField<uint32_t>(report, 13, changed);
        PutField<uint32_t>(report, 16, active | of24 << 24);
        return report;
    }

    UnitMessage Emergency(size_t length = 32) {
        UnitMessage report = BlankUnitMessage(134, length);
        PutField<uint32_t>(report, 10, fix.time);
        PutField<int32_t>(report, 18, fix.latitude);
        PutField<int32_t>(report, 22, fix.longitude);
        PutField<uint8_t>(report, 27, 45);
        PutField<uint32_t>(report, 28, 777);
        return report;
    }

    StandInUnit unit;
    std::optional<LoggedInProgram> program;
    std::optional<DbClient> client;
    int track = -1;
    std::string name;
    UnitFix fix;
};
