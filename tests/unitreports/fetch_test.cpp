// Stored positions, events, entities and messages are fetched from a unit, page by page.
#include "model/formats.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/ports/binding.h"
#include "unitcommands/lists/entity_listing.h"
#include "unitreports/fetch/event_log.h"
#include "unitreports/fetch/history_fetch.h"

namespace {

constexpr uint32_t kStart = 1'600'000'000;

// One fix for each time, all at the same place.
UnitMessage PositionBlock(const std::vector<uint32_t>& times) {
    ByteWriter block = Report(122).U8(times.size()).U8(0);
    for (const uint32_t time : times) block.U32(time).U32(11520000).U32(12600000);
    return Padded(block, 120);
}

struct Fetch : ReportingUnit {
    // The bare template: what its buttons do is tested with the commands.
    HWND Open(const char* name) {
        const HWND window = CreateDialogParam(name, gMainWindow, nullptr);
        RegisterUnitWindow(track, name, window);
        Activity().awaited.questions.set();
        return window;
    }
    std::vector<PositionFix> Fetched() {
        std::vector<PositionFix> fixes = ReadHistory("Car1");
        std::erase_if(fixes, [](const PositionFix& stored) { return stored.time > kStart + 100'000; });
        return fixes;
    }
    UnitMessage EventPage(size_t head, size_t eventSize, size_t count, uint8_t eventClass = 0, uint8_t code = 10) {
        UnitMessage page = Padded(Report(149).U8(count), head);
        for (size_t event = 0; event < count; ++event) {
            ByteWriter bytes;
            bytes.U8(eventClass)
                .U8(code)
                .U32(fix.time - 3600 * ++age - 60)
                .U32(fix.latitude)
                .U32(fix.longitude)
                .Text("Stop 5", 8)
                .U8(7)
                .U8(1);
            std::ranges::copy(Padded(bytes, eventSize), std::back_inserter(page));
        }
        if (eventSize == 14) page.resize(124);
        return page;
    }
    int age = 0;
};

TEST_F(Fetch, PositionsComeBlockByBlockUntilTheEndTime) {
    const HWND window = Open("POSITIONHISTORY");
    Send(Padded(Report(143).U32(0).U32(kStart).U32(kStart + 500).U32(0).U32(40).U32(0), 54));
    EXPECT_EQ(GetDlgItemText(window, 376), "13/09/20 12:26:40 ");
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, 361)) && !IsWindowEnabled(GetDlgItem(window, 1045)));
    Commands(142);

    StartHistoryFetch(track, kStart - 1, kStart + 500);
    for (uint32_t block = 1; block <= 10; ++block) {
        EXPECT_TRUE(Commands(142).empty());
        Send(PositionBlock({kStart + 2 * block, kStart + 2 * block + 1}));
        EXPECT_EQ(Commands(120).back(), Report(120).U32(kStart + 2 * block + 1).bytes);
    }
    EXPECT_EQ(Commands(142).size(), 1u);
    RunFor(4'000, 500);
    Send(PositionBlock({kStart + 20, kStart + 21}));
    EXPECT_TRUE(Commands(120).empty() && Fetched().size() == 20);
    EXPECT_TRUE(HoldInOrder(ClientLines(), {"$PositionLog,Car1,2\n$P,Car1,"}));
    EXPECT_TRUE(HoldInOrder({Log()}, {"->history:13/09/20", "  20 points"}));

    // The status panel shows where the vehicle is, now as before.
    const HWND panel = FindDialog("SENSORSTATUS");
    const std::string place = GetDlgItemText(panel, 220);
    const GeoPoint elsewhere = SampleTown().blocks.back().points.back();
    Send(UnitPositionReport({fix.time, elsewhere.lat, elsewhere.lon}));
    EXPECT_NE(GetDlgItemText(panel, 220), place);
    const PositionFix current = Activity().CurrentFix();

    Send(Padded(
        Report(122).U8(200).U8(1).U32(kStart + 400).U32(1000).U32(2000).U16(100).U16(-10).U16(5).U16(1).U16(0).U16(0),
        120));
    EXPECT_EQ(Fetched().size(), 22u);
    EXPECT_EQ(Fetched().back(), (PositionFix{kStart + 500, 990, 2005}));
    EXPECT_TRUE(FindDialog("FETCHFINISH"));
    EXPECT_TRUE(std::ranges::is_sorted(ReadHistory("Car1"), {}, &PositionFix::time));
    EXPECT_EQ(Activity().CurrentFix(), current);
    EXPECT_EQ(GetDlgItemText(panel, 216), FormatCoordinates(elsewhere.lat, elsewhere.lon));
}

TEST_F(Fetch, AnEmptyBlockEndsAFetchAndAnOlderSpanCanFollow) {
    Open("POSITIONHISTORY");
    for (const uint32_t time : {kStart + 50, kStart}) {
        StartHistoryFetch(track, time - 1, time + 1000);
        Send(PositionBlock({time}));
        Send(PositionBlock({}));
        EXPECT_TRUE(DestroyWindow(FindDialog("FETCHFINISH")));
    }
    EXPECT_EQ(Fetched().size(), 2u);

    StartHistoryFetch(track, 0, kStart + 10);
    const UnitMessage ranges =
        Padded(Report(123).U8(9).U8(0).U32(kStart).U32(5).U32(1).U32(2).U32(kStart + 10).U32(0), 124);
    Send(ranges);
    EXPECT_EQ(ReadWholeFile("Car1.psr").value().size(), 16u);
    EXPECT_TRUE(DestroyWindow(FindDialog("FETCHFINISH")));
    for (const UnitMessage& block : {ranges, PositionBlock({kStart + 60})}) {
        Send(block);
        EXPECT_FALSE(FindDialog("FETCHFINISH")) << "another station goes on";
    }
}

TEST_F(Fetch, AnUnansweredRequestIsRepeatedThroughTheGateway) {
    StartHistoryFetch(track, kStart - 1, kStart + 500);
    RunFor(17'000, 500);
    Settle();
    EXPECT_EQ(Commands(120), std::vector<UnitMessage>(2, Report(120).U32(kStart - 1).bytes));
}

TEST(InfraRedFetch, TakesWhatIsNewWhenAUnitSaysHello) {
    StandInUnit unit(0, kDeviceInfraRed);
    RunningProgram program;
    gInfraRedAutoFetch = true;
    ServeTrackOnPort(AddActiveTrack("Van", kGpsTrack, 0), 0);
    unit.silent = true;
    for (const UnitMessage& message :
         {BlankUnitMessage(100), PositionBlock({kStart + 2, kStart, kStart + 1}), PositionBlock({})}) {
        unit.Send(message);
        unit.Run();
    }
    EXPECT_EQ(unit.Count(120), 2);
    ASSERT_EQ(ReadHistory("Van").size(), 3u);
    EXPECT_EQ(ReadHistory("Van")[0].time, kStart);
    EXPECT_EQ(TakeNote(), "Retrieved history positions into Van.bin!!");
}

// Or its calls would come between the blocks.
TEST(InfraRedFetch, CallsTheNextVehicleWhenThisOneIsDoneOrGone) {
    StandInUnit unit(0, kDeviceInfraRed);
    RunningProgram program;
    gInfraRedAutoFetch = true;
    AddTrack("Van", kGpsTrack, kNoSource);
    unit.silent = true;
    const auto calls = [&](int milliseconds) {
        unit.commands.clear();
        unit.Run(milliseconds);
        return unit.Count(100);
    };
    EXPECT_GT(calls(6000), 0);
    for (const bool drivesOff : {false, true}) {
        unit.Send(BlankUnitMessage(100));
        unit.Run();
        EXPECT_EQ(calls(12'000), 0);
        if (!drivesOff) unit.Send(PositionBlock({}));
        EXPECT_GT(calls(drivesOff ? 30'000 : 12'000), 0);
    }
}

TEST(KenwoodFetch, WaitsForTheCountBeforeItAsksForMore) {
    SerialDevice radio(0, kDeviceMptKenwood);
    RunningProgram program;
    const int track = AddTrack("Van", kDataLinkTrack, 0);
    std::tie(gTracks[track].subKind, gTracks[track].linkType, gTracks[track].unitNumber) = std::tuple('s', 'k', 77);
    gTracks[track].address = "77";
    RegisterUnitWindow(track, "POSITIONHISTORY", CreateDialogParam("POSITIONHISTORY", gMainWindow, nullptr));
    StartHistoryFetch(track, kStart, kStart + 500);
    uint32_t time = kStart;
    for (const char* answer : {"\2B009986\3", ""}) {  // another radio's emergency
        for (int block = 1; block < 10; ++block) DispatchUnitMessage(0, PositionBlock({++time}), track);
        radio.ReadRaw();
        DispatchUnitMessage(0, PositionBlock({++time}), track);
        RunFor(4000);
        EXPECT_EQ(radio.ReadRaw(), "\002C007706\003");
        radio.SendRaw(answer);
        RunFor(*answer ? 100 : 1100);
        EXPECT_TRUE(radio.ReadRaw().starts_with("\002B007778"));
    }
    EXPECT_TRUE(FindDialog("EMERGENCYEVENT"));
}

TEST_F(Fetch, EveryFormOfEventPageAsksForTheNextWhenItIsFull) {
    const HWND window = Open("EVENTLIST");
    const struct {
        size_t head, eventSize, full;
        uint8_t next;
        const char* text;
    } forms[] = {{12, 14, 8, 8, "-> Late Arrival ;"},
                 {12, 28, 17, 17, "-> Late Arrival To (263): Stop 5 ;;"},
                 {14, 28, 17, 1, "-> Late Arrival To (263): Stop 5 ;;"},
                 {14, 36, 17, 1, "-> Late Arrival To (263): Stop 5 ;;"}};
    for (const auto& form : forms) {
        SCOPED_TRACE(form.head * 100 + form.eventSize);
        SendDlgItemMessage(window, 155, LB_RESETCONTENT);
        StartEventFetch(track, false);
        Send(EventPage(form.head, form.eventSize, form.full));
        Send(EventPage(form.head, form.eventSize, 3));
        EXPECT_EQ(Commands(146),
                  (std::vector<UnitMessage>{Report(146).U16(0).bytes, Report(146).U16(form.next).bytes}));
        EXPECT_EQ(ItemTexts(window, 155).size(), form.full + 3);
        EXPECT_TRUE(HoldInOrder(ItemTexts(window, 155), {"Car1;  ", form.text}));
        EXPECT_TRUE(HoldInOrder(ClientLines(), {"$EventLog,Car1,", ",E,", "Late Arrival", "$EventLog,Car1,3"}));
        EXPECT_EQ(TakeNote(), "The events of vehicle Car1 have been fetched");
    }
    EXPECT_GE(ReadHistory("Car1").size(), size_t(age));
    Screenshot(window, "event-list");
}

// So long is also every page of the old form.
TEST_F(Fetch, APageOfFourEventsWithAShortHeadIsKnownWhereverItComes) {
    const HWND window = Open("EVENTLIST");
    for (const size_t before : {0, 17}) {
        SendDlgItemMessage(window, 155, LB_RESETCONTENT);
        StartEventFetch(track, false);
        if (before > 0) Send(EventPage(12, 28, before));
        Send(EventPage(12, 28, 4));
        EXPECT_EQ(ItemTexts(window, 155).size(), before + 4);
        EXPECT_TRUE(HoldInOrder(ItemTexts(window, 155), {"-> Late Arrival To (263): Stop 5 ;;"}));
        EXPECT_EQ(TakeNote(), "The events of vehicle Car1 have been fetched");
    }
    SendDlgItemMessage(window, 155, LB_RESETCONTENT);
    StartEventFetch(track, false);
    for (const size_t count : {8, 4}) Send(EventPage(12, 14, count));
    EXPECT_EQ(ItemTexts(window, 155).size(), 12u);
    EXPECT_TRUE(
        std::ranges::all_of(ReadHistory("Car1"), [](const PositionFix& stored) { return stored.latitude > 0; }));
}

TEST_F(Fetch, APageOfEventsThatComesTwiceIsTakenOnceAndSilenceIsTold) {
    const HWND window = OpenUnitWindow(track, "EVENTLIST");
    WhenDialogOpens("AIRTIME", [](HWND warning) { ClickItem(warning, IDOK); });
    ClickItem(window, 361);
    const UnitMessage first = EventPage(14, 28, 17), second = EventPage(14, 28, 17);
    for (const UnitMessage& page : {first, first, second, first}) Send(page);
    EXPECT_EQ(ItemTexts(window, 155).size(), 34u);
    EXPECT_EQ(Commands(146).size(), 3u);
    TakeNote();

    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, 361)));
    RunFor(51'000, 500);
    EXPECT_EQ(TakeNote(), "Car1 has not sent its events");
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, 361)));
    Send(EventPage(14, 28, 2));
    EXPECT_EQ(ItemTexts(window, 155).size(), 36u) << "but late ones are taken";
    RunFor(51'000, 500);
    EXPECT_NE(TakeNote(), "Car1 has not sent its events");
}

TEST_F(Fetch, EventsEndAtTheChosenDayAtStopAndWhereThePageNumberDoes) {
    const HWND window = Open("EVENTLIST");
    gTimeZoneOffset = -5 * 3600;  // which does not belong into the span
    ClickItem(window, 1679);
    SendDlgItemMessage(window, 363, CB_SETITEMDATA, SendDlgItemMessage(window, 363, CB_ADDSTRING, 0, "1 Day"), 1);
    SendDlgItemMessage(window, 363, CB_SETCURSEL, 0);
    StartEventFetch(track, false);
    for (int page = 0; page < 2; ++page) Send(EventPage(14, 28, 17, 0, 15));
    EXPECT_EQ(ItemTexts(window, 155).size(), 23u);
    EXPECT_TRUE(HoldInOrder(ClientLines(), {"$EventLog,Car1,17", "\xEE\xE4\xE9\xF8\xE5\xFA", "$EventLog,Car1,6"}));
    EXPECT_EQ(ItemTexts(window, 155)[0].find('\xEE'), std::string::npos);
    EXPECT_TRUE(HoldInOrder(ItemTexts(window, 155), {";1 K/H;"}));

    ClickItem(window, 1143);
    StartEventFetch(track, false);
    SendDlgItemMessage(window, 155, LB_RESETCONTENT);
    for (const size_t length : {12, 124, 500}) Send(Padded(Report(149).U8(17), length));
    StopEventFetch();
    StartEventFetch(FindTrackByName("Car2", kGatewayTrack), false);
    Send(EventPage(14, 28, 17));
    EXPECT_EQ(ItemTexts(window, 155), Texts{}) << "Car1's does not go on with that of Car2";

    StartEventFetch(track, false);
    Activity().eventListState = 248;
    Settle();
    Commands(146);
    Send(EventPage(12, 14, 8));
    EXPECT_TRUE(Commands(146).empty() && !Activity().eventListPending);

    CloseUnitWindow(window);
    const HWND again = OpenUnitWindow(track, "EVENTLIST");
    StartEventFetch(track, false);
    CloseUnitWindow(again);
    TakeNote();
    Send(Padded(Report(149).U8(0), 14));
    EXPECT_EQ(TakeNote(), "") << "nobody waits for the end";
}

TEST_F(Fetch, FixedMessagesAreLookedUpByTheirLine) {
    ByteWriter page = Report(151).U8(0).U8(30);
    for (uint16_t entry = 0; entry < 19; ++entry) page.U32(kStart).U16(entry);
    AskMessagePage(track, 0);
    Send(page);
    EXPECT_EQ(TakeNote(), "Missing a Message List File!!!!");
    ReplaceFile("messages", "0,Loaded\r\n1,A text that is much longer than forty characters\n2: Back soon");
    AskMessagePage(track, 0);
    Settle();
    Commands(150);
    Send(page);
    const HWND window = FindDialog("MESSAGELIST");
    EXPECT_EQ(ItemTexts(window, 155).at(2), "13/09/20      12:26:40 ;      Back soon");
    EXPECT_EQ(Commands(150), std::vector<UnitMessage>{Report(150).U16(1).bytes});
    ClickItem(window, 287);
    Send(page);
    EXPECT_TRUE(ItemTexts(window, 155).size() == 19 && Commands(150).empty());

    AskMessagePage(track, 0);
    for (int repeat = 0; repeat < 2; ++repeat) Send(Padded(Report(151).U8(0).U8(1).U32(kStart).U16(0), 126));
    EXPECT_EQ(ItemTexts(window, 155).size(), 20u);
}

TEST_F(Fetch, EntitiesAreListedAndLeaveTheListWhenDeleted) {
    const HWND window = OpenUnitWindow(track, "REGIONMENAGEMENT");
    ClickItem(window, 1142);
    ByteWriter full = Report(136).U16(5000), last = Report(136).U16(3);
    for (char digit = '1'; digit <= '8'; ++digit) full.U8(4).Text(std::string("R") + digit, 9).U32(kStart);
    last.U8(129).Text("Zone(1)", 9).U32(1).U8(5).Text("Odd", 9).U32(1).U8(1).Text("Njpi328", 9).U32(1);
    Send(full);
    Send(Padded(last, 124));
    EXPECT_EQ(Commands(129).back(), Report(129).U16(0).U16(8).bytes);
    EXPECT_TRUE(HoldInOrder(ItemTexts(window, 1134), {"Njpi328 (circle)\nOdd\nR1 (route)", "Zone(1) /(circle)"}));
    EXPECT_TRUE(Activity().regionLock);
    EXPECT_EQ(TakeNote(), "The regions have been fetched from Car1!!");
    Send(full);
    EXPECT_TRUE(Commands(129).empty()) << "another station has begun";

    const ByteWriter end{Padded(last, 124)};
    for (const auto& pages : {std::vector{full, full, end},  // both questions are answered
                              {full, end},                   // one was lost
                              {end, full, end}}) {           // the first is the end of the listing before
        for (int press = 0; press < 2; ++press) ClickItem(window, 1142);
        Commands(129);
        for (const ByteWriter& page : pages) Send(page);
        EXPECT_EQ(ItemTexts(window, 1134).size(), 11u);
        EXPECT_TRUE(std::ranges::count(Commands(129), Report(129).U16(0).U16(8).bytes)) << "the second page";
    }

    for (const char* name : {"Zone(1)", "Odd", "R"}) Send(Report(119).U8(1).Text(name, 9));
    EXPECT_EQ(ItemTexts(window, 1134).size(), 9u);
    Send(BlankUnitMessage(119, 20));
    EXPECT_TRUE(ItemTexts(window, 1134).empty() && !Activity().regionLock);
}

}  // namespace
