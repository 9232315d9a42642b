// What a plug-in gets from the slots of the host, and the bytes that it makes the program send.
#include <gtest/gtest.h>

#include "alerts/regions/regions.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "requests/plugins/buttons.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "tests/support/gateway.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"
#include "tracks/list/list.h"

namespace {

using namespace std::string_literals;

std::string Padded(std::string text, size_t width) {
    text.resize(width);
    return text;
}

std::string Head(int type) {
    return Padded({char(type)}, 10);
}

std::string OneLine(int type, char number, const std::string& text) {
    return Head(type) + number + Padded(text, 31) + "\x14\0\xA0\x0F\x32\0\xE8\x03\x32\0"s;
}

std::string List(char number, const std::vector<std::string>& lines) {
    const int count = lines.size();
    std::string bytes = Head(132) + number + char(10 | (count & 7) << 5) + '\x90' + char(1 | (count >> 3) << 6);
    bytes += "\x32\0\xE8\x03\x32\0"s;
    for (const std::string& line : lines) bytes += Padded(line, 38);
    return bytes;
}

class PluginSlots : public testing::Test {
protected:
    PluginSlots() {
        program.server.onUnitMessage = [this](StandInTrack&, std::string_view message) { sent.emplace_back(message); };
    }

    // The next message that reaches a unit without having been queued.
    std::string TakeSent() {
        if (!TickUntil([this] { return !sent.empty(); })) return {};
        return std::exchange(sent, {}).back();
    }

    const bool installed = (InstallPlugin("P"), true);
    std::vector<std::string> sent;
    LoggedInProgram program;
    const PluginHost& host = HostOf("P");
    const int car = FindTrackByName("Car1", kGatewayTrack);
};

TEST_F(PluginSlots, QueueTextsAndListEntriesWithTheAnswerTheyWaitFor) {
    const std::string thirty(30, 'x'), relay(1400, 'r');
    const char tick = GetTickCount();
    const struct {
        std::function<void()> call;
        std::string message, answer;
        bool sticky = false;
    } cases[] = {
        {[&] { host.SendFreeMessage("Car1", 7, thirty.c_str()); }, OneLine(132, 7, thirty), Head(133) + "\7\0"s},
        {[&] { host.SendFreeMessage("Car1", 7, "a MessageResponse->\xE0\xE1"); }, OneLine(132, 7, "\xE1\xE0"),
         Head(133) + "\7\0"s},
        {[&] { host.SendEmergencyMessage("Car1", 6, "Help"); }, OneLine(134, 6, "Help"), Head(135) + "\6\0"s},
        {[&] { EXPECT_EQ(host.SendListEntry("Car1", 5, 2, thirty.c_str()), 1); }, Head(130) + "\2" + thirty + "\0\5\0"s,
         Head(131) + "\2\0"s},
        {[&] { host.SendListEntry("Car1", 0, 3, ""); }, Padded(Head(130) + "\3", 44), Head(131) + "\3\0"s, true},
        {[&] { host.SendResponseListEntry("Car1", 1, 4, 5, "Yes"); }, Head(212) + Padded("\1Yes", 32) + "\4\5",
         Head(212) + "\1\0"s},
        {[&] { host.SendRelayText("Car1", &relay[1400 - 255]); }, Head(166) + "\xFF" + relay.substr(0, 255), Head(166)},
        {[&] { host.SendRelayText("Car1", &relay[1400 - 256]); },
         Head(166) + '\0' + tick + "\0\1"s + relay.substr(0, 256), Head(166) + tick + '\0'},
        {[&] { host.SendRelayText("Car1", relay.c_str()); }, Head(166) + '\0' + tick + "\x78\5" + relay,
         Head(166) + tick + '\0'},
    };
    auto& queue = gTrackActivity[car].messageQueue;
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        queue.clear();
        each.call();
        ASSERT_EQ(queue.size(), 1u);
        EXPECT_EQ(UnitMessageView(queue[0].message).bytes(), each.message);
        EXPECT_EQ(UnitMessageView(queue[0].ackPattern).bytes(), each.answer);
        EXPECT_EQ(queue[0].sticky, each.sticky);
    }
    EXPECT_EQ(gTrackActivity[car].listEntryIndex, 3);

    queue.clear();
    host.SendRelayText("Car1", (relay + "r").c_str());
    EXPECT_EQ(host.SendListEntry("Car1", 0, 0, (thirty + "x").c_str()), 0);
    EXPECT_EQ(host.SendResponseListEntry("car1", 0, 0, 0, "Yes"), -1);
    EXPECT_TRUE(queue.empty());
}

TEST_F(PluginSlots, SendLongTextsAsListsWithoutLosingALetter) {
    host.SendFreeMessage("Car1", 9, "one\rtwo\nc \nd5\n\\\nr\nn\rfour");
    EXPECT_EQ(TakeSent(), List(9, {"one", "two, $5\\", "", "four"}));
    host.SendFreeMessage("Car1", 9, "Thirty-one characters, no fewer");
    EXPECT_EQ(TakeSent(), List(9, {"Thirty-one characters, no fewer"}));
    host.SendEmergencyMessage("Car1", 8, "Leave the vehicle at once and walk to the north");
    EXPECT_EQ(TakeSent(), List(8, {"Leave the vehicle at once and walk to", "the north"}));

    std::string many;
    for (int line = 0; line < 40; ++line) many += "x\nn";
    host.SendFreeMessage("Car1", 1, many.c_str());
    EXPECT_EQ(TakeSent(), List(1, std::vector<std::string>(31, "x")));
    host.SendEmergencyMessage("Car1", 1, many.c_str());
    EXPECT_EQ(TakeSent(), List(1, std::vector<std::string>(29, "x")));
}

TEST_F(PluginSlots, ReachTheGateway) {
    EXPECT_EQ(host.SendGatewayBlock("Nobody", "\xF0z", 2), -1);
    EXPECT_EQ(host.SendGatewayBlock("Car1", "\xF0z", 2), 1);
    EXPECT_EQ(TakeSent(), "\xF0z");

    host.SendFreeMessage("Car1", 12, "ResponseMessage->On my way");
    EXPECT_EQ(TakeSent(), OneLine(132, 12, "On my way"));
    const auto told = program.Received(PacketType::TextMessage);
    ASSERT_EQ(told.size(), 1u);
    EXPECT_NE(told[0].find("12,On my way^"), std::string::npos);
}

TEST_F(PluginSlots, NameAndLocateTracks) {
    EXPECT_EQ(host.GetTrackCount(), 3);
    EXPECT_STREQ(host.GetTrackName(car), "Car1");
    EXPECT_EQ(host.GetTrackName(3), nullptr);

    const PositionFix fix = MoveTrackTo(car, 100, 100, CurrentUnixTime() + 10);
    host.LocateTrack("Car1");
    EXPECT_EQ(SelectedTrack(), -1);  // that is the operator's choice
    EXPECT_EQ(gMapCentreLat, fix.latitude);
    EXPECT_NEAR(MapPixelOf(fix.latitude, fix.longitude).x, gViewWidth / 2, 1);
    EXPECT_EQ(TakeSent(), Head('p'));
}

TEST_F(PluginSlots, ShowAlertRegionsAndSayWhoIsInThem) {
    const PositionFix fix = MoveTrackTo(car, 100, 100, CurrentUnixTime() + 10);
    const GeoPoint depot{fix.latitude, fix.longitude}, start = MapPointAt({-900, 100});
    AlertRegion circle = MakeAlertRegion("Yard", 'C', CirclePoints(depot, 100));
    circle.displayName = "North yard";
    ASSERT_TRUE(AddAlertRegion(circle) &&
                AddAlertRegion(MakeAlertRegion("Road", 'T', {start, MapPointAt({-100, 900})})));

    TakePluginCalls();
    SendAlertStateToPlugins();
    EXPECT_EQ(TakePluginCalls(),
              (std::vector{"P Message Alert Names:Road;Yard;"s, "P Message Still In:North yard,Car1"s}));
    EXPECT_EQ(host.ShowAlertRegion("Nowhere"), -1);
    EXPECT_EQ(host.ShowAlertRegion("Yard"), 0);
    EXPECT_NEAR(gMapCentreLat, depot.lat, 1);
    EXPECT_EQ(host.ShowAlertRegion("Road"), 1);
    EXPECT_EQ(MarkedPoint(), start);
}

TEST_F(PluginSlots, MeasureTheMapAndMoveItOnlyForAPointOutside) {
    int32_t lat = 0, lon = 0, x = 0, y = 0, metres = 0;
    for (const int pixel : {100, -500}) {
        host.ScreenToGeo(pixel, 200, &lat, &lon);
        host.ShowPoint(lat, lon);
        host.GetMarkedPoint(&x, &y);
        EXPECT_EQ(std::pair(x, y), std::pair(lat, lon));
        host.GeoToScreen(lat, lon, &x, &y);
        EXPECT_NEAR(x, pixel > 0 ? pixel : gViewWidth / 2, 1);
        EXPECT_NEAR(y, pixel > 0 ? 200 : gViewHeight / 2, 1);
    }
    EXPECT_NEAR(host.PixelsToMetres(gViewWidth, &metres), gMapScale, gMapScale / 100);
    EXPECT_NEAR(host.MetresToPixels(metres, nullptr), gViewWidth, 1);
    EXPECT_STREQ(host.DescribeLocation(lat, lon), "Unknown Address");
}

}  // namespace
