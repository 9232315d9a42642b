// Every kind of order through everything that can happen to one. In the end the unit is as it was ordered last, or the
// operator was told in time, and by name, that it is not; and nothing reaches the unit after that.
//
// A new kind of order is one row of Orders(), and a new happening one of Happenings(). By hand, two at once:
// KTZ_ORDER_PAIRS=1 build/ktz_tests --gtest_filter='*OrderTable*'
#include <gtest/gtest.h>

#include <climits>
#include <optional>

#include "alerts/regions/record.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "model/login_state.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/exchange/route_load.h"
#include "routes/exchange/route_messages.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "samples/standin/unit_settings.h"
#include "shell/main_window/commands.h"
#include "shell/view/main_map.h"
#include "shell/windows/operator_windows.h"
#include "tests/support/bus_lines.h"
#include "tests/support/keeping_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/controls.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/buttons/unit_commands.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitcommands/entities/entity_commands.h"
#include "unitcommands/texts/message_out.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"

namespace {

using namespace std::string_literals;

using GiveTo = std::function<void(int car)>;

struct Order {
    std::string name;  // as the operator reads it
    GiveTo give;
    std::string outcome;  // what the unit keeps then
};

struct OrderKind {
    std::string about;  // the key in KeepingUnit::keeps
    Order order, opposite;
};

// How they are given.

GiveTo Relay(const char* text) {
    return [=](int car) { QueuePacketRelayText(car, text); };
}

GiveTo Text(const UnitMessage& message) {
    return [=](int car) { QueueTextMessage(car, message); };
}

GiveTo Once(int type, const std::string& words) {
    return [=](int car) { SendNow(car, AssembleMessage(type, words)); };
}

GiveTo Repeated(int type, const std::string& words) {
    return [=](int car) { QueueUnitMessage(AssembleMessage(type, words), AckPattern(type), car); };
}

GiveTo Distress(const char* text) {
    return [=](int car) {
        OpenMessageOutWindow(car);
        TypeInto(gMessageOutWindow, 221, text);
        CheckDlgButton(gMessageOutWindow, 1018, true);
        ClickItem(gMessageOutWindow, 265);
        CloseUnitWindow(gMessageOutWindow);
    };
}

template <bool SendEntry(int, uint8_t, uint8_t, uint8_t, std::string_view)>
GiveTo List(const char* first, const char* second) {
    return [=](int car) {
        uint8_t index = 0;
        for (const char* text : {first, second, ""}) SendEntry(car, index++, 0, 0, text);
    };
}

std::vector<GeoPoint> Coast() {
    std::vector<GeoPoint> coast;
    for (int32_t i = 0; i < 40; ++i) coast.push_back({kDefaultCentreLat + 100 * i, kDefaultCentreLon + i % 2 * 500});
    return coast;
}

GiveTo Region(char shape, const std::string& name = "Yard") {
    return [region = MakeAlertRegion(name, shape, Coast())](int car) { SendRegionsToUnit(car, {region}); };
}

GiveTo Circle(int radius) {
    return [=](int car) {
        BuildUnitConfigCommandBits(gTracks[car].name, {.name = "Yard", .creationTime = 7, .kind = 1, .radius = radius});
    };
}

void ActivateCoast(int car) {
    BuildUnitConfigCommand(gTracks[car].name, "Coast", {.storeEvent = 1}, {});
}

GiveTo Delete(int kind, const std::string& name) {
    const std::string about = Format("%02X '%s @20", kind, name);
    return [=](int car) {
        QueueUnitMessage(AssembleMessage(kDeleteRegionType, about), AssembleMessage(kRegionDeletedType, about), car);
    };
}

GiveTo Garage(bool on) {
    return [=](int car) {
        QueueUnitMessage(EngineOutputCommand(gTrackActivity[car], on, !on), AckPattern(kOutputsType), car);
    };
}

GiveTo Ticket(const std::string& text) {
    return [=](int car) {
        text.empty() ? SendTicketCancelToUnit(gTracks[car].name, 17)
                     : void(SendTicketToUnit(gTracks[car].name, 17, kUsualDisplayBlock, text, ""));
    };
}

GiveTo Select(uint8_t type, uint8_t ackType, const RouteSelection& selection) {
    return [=](int car) {
        SendNow(car, RouteSelectionMessage(type, selection), RouteSelectionMessage(ackType, selection));
    };
}

void LoadApplication(int car) {
    gDownload.path = "new.app";
    StartDownloads({car});
}

OrderKind Setting(const std::string& name, uint8_t type, int length) {
    const auto order = [&](const char* value) {
        return Order{name, Once(type, Format("'%s @%d", value, length)), value};
    };
    return {Format("order %d", type), order("old"), order("new")};
}

// What has no opposite is only done, however often.
OrderKind Action(const std::string& name, uint8_t type, int length) {
    const Order order{name, Once(type, Format("@%d", length)), "done"};
    return {Format("order %d", type), order, order};
}

std::vector<OrderKind> Orders() {
    const std::string terminalText = "the text for the terminal", region = "region Yard";
    const RouteSelection selection{.route = kOutward, .time = 28800};
    return {
        {"engine",
         {"the engine lock", Relay("Lock,240101120000"), "locked"},
         {"the engine release", Relay("Unlock"), "free"}},
        {"entity Njpi328", {"the vehicle lock", LockCar, "200 m"}, {"the vehicle release", UnlockCar, ""}},
        {"outputs",
         {"the outputs", Once(kOutputsType, "02 @12"), "2"},
         {"the outputs", Once(kOutputsType, "04 @12"), "4"}},
        {"outputs", {"the outputs", Garage(true), "1"}, {"the outputs", Garage(false), "0"}},
        {"display",
         {"the text", Text(BuildOneLineMessage("Come back")), "Come back"},
         {"the text", Text(BuildOneLineMessage("Stay there")), "Stay there"}},
        {"display",
         {"the text", Text(BuildLongTextMessage({"Long", "text"})), "Long"},
         {"the text", Text(BuildShortTextMessage({"Short", "text"})), "Short"}},
        {"display", {"the text", Distress("Stop"), "Stop"}, {"the text", Distress("Drive on"), "Drive on"}},
        {"terminal", {terminalText, Relay("Rom+,On"), "Rom+,On"}, {terminalText, Relay("Rom+,Off"), "Rom+,Off"}},
        {"terminal",
         {terminalText, [](int car) { QueuePacketRelayMessage(car, kRunIdText, "Begin", false); }, "Begin"},
         {terminalText, [](int car) { QueuePacketRelayMessage(car, kAssignmentText, "End", true); }, "End"}},
        {"ticket", {"ticket 17", Ticket("Deliver"), "Deliver"}, {"ticket 17", Ticket(""), ""}},
        {"messages",
         {"the list", List<SendDbListEntryToUnit>("Here", "Late"), "Here;Late;"},
         {"the list", List<SendDbListEntryToUnit>("Full", "Empty"), "Full;Empty;"}},
        {"answers",
         {"the list", List<SendTicketListCommand>("Yes", "No"), "Yes;No;"},
         {"the list", List<SendTicketListCommand>("Now", "Later"), "Now;Later;"}},
        {"entity Yard", {region, Region('C'), "605 m"}, {"the deletion of Yard", Delete(1, "Yard"), ""}},
        {"entity Yard", {region, Region('R'), "rectangle"}, {"the deletion of all", Delete(0, ""), ""}},
        {"entity Yard", {region, Region('P'), "polygon"}, {"the deletion of Yard", Delete(3, "Yard"), ""}},
        {"entity Yard", {region, Region('T'), "line"}, {"the deletion of Yard", Delete(6, "Yard"), ""}},
        {"entity Yard", {region, Circle(100), "100 m"}, {region, Circle(300), "300 m"}},
        {"entity Coast", {"region Coast", ActivateCoast, "actions 1"}, {"region Coast", ActivateCoast, "actions 1"}},
        {"entity 01201000",
         {"route 01201000", [](int car) { SendRoutesToUnit(car, {kOutward}); }, "route"},
         {"the deletion of 01201000", Delete(4, kOutward), ""}},
        {"selection 01201000",
         {"the selection of route 01201000", [=](int car) { QueueRouteSelection(car, selection); }, "selected"},
         {"the deletion of the selection of route 01201000", [=](int car) { QueueSelectionDelete(car, selection); },
          ""}},
        {"selection 01201000",
         {"the selection of route 01201000", Select(kSelectRouteType, kRouteSelectedType, selection), "selected"},
         {"the deletion of the selection of route 01201000",
          Select(kDeleteSelectionType, kSelectionDeletedType, selection), ""}},
        {"application",
         {"the application", LoadApplication, "program"},
         {"the application", LoadApplication, "program"}},
        {"order 103",
         {"the capture", Repeated(kCaptureType, ""), "done"},
         {"the capture", Repeated(kCaptureType, ""), "done"}},
        {"order 141",
         {"the mobile network settings", Repeated(kSmsGprsSetupType, "'old @42"), "old"},
         {"the mobile network settings", Repeated(kSmsGprsSetupType, "'new @42"), "new"}},
        Setting("the settings", kCaptureType, 32),
        Setting("the phone numbers", kPhoneNumbersType, 126),
        Setting("the mobile network settings", kSmsGprsSetupType, 130),
        Setting("the dialling settings", kDiallingType, 14),
        Setting("the addresses of the centre", kCentreAddressesType, 26),
        Setting("the air time settings", kAirTimeUsageType, 28),
        Setting("the input settings", kInputSettingsType, 18),
        Setting("the satellite settings", kSatelliteSettingsType, 14),
        Setting("the limits for the driver", kDriverControlType, 38),
        Setting("the modem delays", kModemDelaysType, 14),
        Setting("the temperature settings", kTemperatureSettingsType, 32),
        Setting("the engine settings", kEngineType, 54),
        Setting("the external devices", kExternalDevicesType, 14),
        Setting("the micro-burst settings", kMicroBurstType, 22),
        Action("the sound", kPlaySoundType, 20),
        Action("the restart of the GPS receiver", kResetGpsType, 10),
        Action("the deletion of the stop list", kStopListType, 14),
    };
}

const bool kInPairs = std::getenv("KTZ_ORDER_PAIRS");

// With some seconds for the last answer. Two happenings may take the time of both.
const int kMinute = kInPairs ? 150 : 75, kQuarter = 16 * 60, kAtOnce = kInPairs ? 150 : 15;

int gSecond = 0;  // of the happening; the orders are given at 0

// One order, and what becomes of it.
class Trial {
public:
    Trial(ProgramWithServer& program, const std::string& vehicle, const OrderKind& kind)
        : program(program), kind(kind), car(Live(vehicle.c_str())), unit(program.server, vehicle), vehicle_(vehicle) {}

    void Give(const Order& order) {
        if (!IsTrack(car)) return;  // nobody is logged in
        last_ = &order;
        givenAt_ = gSecond;
        toldAt_ = {};
        ++orders_;
        order.give(car);
    }

    // Sees what has happened since the clock stood there, and what the operator could read.
    void Look(uint32_t before, const std::string& lines) {
        const KeepingUnit::Kept& kept = unit.keeps[kind.about];
        if (kept.orderedAt > before) reachedAt_ = gSecond;
        for (const std::string& end : {vehicle_ + " has not acknowledged " + last_->name + '\n',
                                       vehicle_ + " has refused " + last_->name + '\n', "The vehicle is not active"s})
            if (lines.find('\n' + end) != lines.npos) {
                toldAt_ = gSecond;
                // One that was given before may be repeated as late as this.
                const bool hasArrived = reachedAt_ >= givenAt_ + (orders_ > 1 ? 6 : 0);
                wasDone_ = hasArrived && !kept.state.empty() && kept.state == last_->outcome &&
                           kept.answeredAt >= kept.orderedAt && kept.answeredAt < before;
            }
    }

    // What was wrong; empty when nothing was.
    std::string Verdict(int longest) {
        const std::string state = unit.keeps[kind.about].state;
        const bool isObeyed = state == last_->outcome;
        const int reached = reachedAt_ - givenAt_;
        if (!toldAt_ && !isObeyed) return Format("the unit has \"%s\", and nobody was told", state);
        if (!toldAt_) return reached > longest ? Format("sent after %d s without a word", reached) : "";
        const int told = *toldAt_ - givenAt_;
        if (reached > told) return Format("told to have failed after %d s, and sent after %d s", told, reached);
        if (wasDone_) return Format("told to have failed after %d s, though the unit had answered", told);
        return !isObeyed && told > longest ? Format("told only after %d s", told) : "";
    }

    ProgramWithServer& program;
    const OrderKind& kind;
    const int car;
    KeepingUnit unit;

private:
    const std::string vehicle_;
    const Order* last_ = &kind.order;
    int orders_ = 0, givenAt_ = 0, reachedAt_ = INT_MIN / 2;
    std::optional<int> toldAt_;  // that it has failed
    bool wasDone_ = false;       // and answered by then
};

using Step = void (*)(Trial&);
using Steps = std::vector<std::pair<int, Step>>;  // by the second

struct Happening {
    std::string name;
    Steps steps;
    int longest = kMinute;          // until the order has reached the unit, or the operator is told
    int longestOfEngine = longest;  // also of the outputs, which keep it from starting

    int LongestFor(const OrderKind& kind) const {
        return kind.about == "engine" || kind.about == "outputs" ? longestOfEngine : longest;
    }
};
void PrintTo(const Happening& happening, std::ostream* out) {
    *out << happening.name;
}

Steps EachMinute(int minutes, Step step, Steps others) {
    for (int minute = 0; minute < minutes; ++minute) others.emplace_back(60 * minute, step);
    return others;
}

std::vector<Happening> Happenings() {
    const Step order = [](Trial& trial) { trial.Give(trial.kind.order); };
    const Step opposite = [](Trial& trial) { trial.Give(trial.kind.opposite); };
    const Step texts = [](Trial& trial) {
        // Of all texts for the terminal the operator reads the same.
        if (trial.unit.isUnread && trial.kind.about == "terminal") return;
        for (int i = 0; i < 3; ++i) QueuePacketRelayText(trial.car, Format("Note,%d", i));
    };
    const Step text = [](Trial& trial) { QueuePacketRelayText(trial.car, "Note"); };
    const Step unread = [](Trial& trial) {
        trial.unit.isUnread = true;
        SendTicketToUnit(gTracks[trial.car].name, 18, kUsualDisplayBlock, "Note,", "");
    };
    const Step region = [](Trial& trial) { Region('P', "Other")(trial.car); };

    const Step away = [](Trial& trial) { trial.unit.isAway = true; };
    const Step back = [](Trial& trial) { trial.unit.isAway = false; };
    const Step full = [](Trial& trial) { trial.unit.isFull = true; };
    const Step slow = [](Trial& trial) { trial.unit.secondsToAnswer = 8; };
    const Step mute = [](Trial& trial) { trial.unit.answers = 0; };
    const Step heard = [](Trial& trial) { trial.unit.answers = 1; };
    const Step doubled = [](Trial& trial) { trial.unit.answers = 2; };

    const Step cut = [](Trial& trial) { trial.program.server.DropClients(); };
    const Step deactivated = [](Trial& trial) { DeactivateTrack(trial.car); };
    const Step endOfRun = [](Trial& trial) {
        gTrackActivity[trial.car].routeName = kHomeward;
        ResetTrackRouteState(trial.car);
    };
    const Step newRoute = [](Trial& trial) { StartSendNewRoute(trial.car, kHomeward); };
    const Step logOut = [](Trial&) { GiveCommand(kCmdDisconnect); };
    const Step logIn = [](Trial& trial) { EXPECT_TRUE(gGatewayLoggedIn || trial.program.LogIn()); };

    return {
        {"Nothing", {}},
        {"LateAnswers", {{-1, slow}}},
        {"LostAnswers", {{-1, mute}, {12, heard}}},
        {"NoAnswers", {{-1, mute}}},
        {"DoubledAnswers", {{-1, doubled}}},
        {"Refusal", {{-1, full}}},
        {"TheOpposite", {{2, opposite}}},
        {"ThereAndBack", {{2, opposite}, {4, order}}},
        {"TheSameTwice", {{2, order}}},
        {"LateAnswersToTheOpposite", {{-1, slow}, {2, opposite}}},
        {"LateAnswersThereAndBack", {{-1, slow}, {2, opposite}, {4, order}}},
        {"TheOppositeIsLostBetweenLateAnswers", {{-1, slow}, {10, opposite}, {10, away}, {12, back}}},
        {"TheOppositeIsLostBeforeALateAnswer", {{-1, slow}, {2, away}, {2, opposite}, {4, back}}},
        {"AwayForAWhile", {{-1, away}, {30, back}}},
        {"AwayForMinutes", {{-1, away}, {180, back}}},
        {"AwayThereAndBack", {{-1, away}, {2, opposite}, {4, order}, {13, back}}},
        {"Gone", {{-1, away}}},
        {"GoneHalfway", {{-1, slow}, {10, away}}, kQuarter},  // what has been begun has more tries
        {"BehindTexts", {{-1, texts}}},
        {"BehindTextsAndAway", {{-1, away}, {-1, texts}, {180, back}}},
        {"BehindTextsAndGone", {{-1, away}, {-1, texts}}},
        {"BehindTextsThatNobodyReads", {{-2, unread}, {-1, texts}}, 3 * kMinute, kAtOnce},
        {"LostBetweenLateAnswersToAText", {{-6, slow}, {-6, text}, {0, away}, {8, back}}},
        {"BehindARefusedRegion", {{-1, full}, {-1, region}}},
        {"LinkLost", {{0, cut}}, 2 * kMinute},
        {"LinkLostThereAndBack", {{0, cut}, {2, opposite}, {4, order}}, 2 * kMinute},
        {"LinkLostAgainAndAgain", EachMinute(17, cut, {{-1, away}, {17 * 60, back}}), kQuarter},
        {"Deactivated", {{-1, away}, {2, deactivated}, {10, back}}},
        {"EndOfTheRun", {{-1, away}, {2, endOfRun}, {10, back}}},
        {"NewRouteForTheDriver", {{-1, away}, {2, newRoute}, {10, back}}},
        {"LogOut", {{-1, away}, {2, logOut}, {10, back}, {60, logIn}}},
    };
}

// Of an order that is sent only once, another answer may be on its way, and pass as that to the next, which is lost.
const std::vector<std::string> kManyAnswers = {"DoubledAnswers", "ThereAndBack", "LateAnswersThereAndBack"};

std::vector<Happening> InPairs(const std::vector<Happening>& all) {
    std::vector<Happening> pairs;
    for (auto one = all.begin(); one != all.end(); ++one)
        for (auto other = one + 1; other != all.end(); ++other) {
            if (other->name.starts_with("TheOppositeIsLost") && std::ranges::count(kManyAnswers, one->name)) continue;
            pairs.push_back({one->name + "And" + other->name, one->steps, std::max(one->longest, other->longest)});
            std::ranges::copy(other->steps, std::back_inserter(pairs.back().steps));
        }
    return pairs;
}

class OrderTable : public testing::TestWithParam<Happening> {
protected:
    OrderTable() : orders(Orders()), program(Fleet(orders.size())) {
        ShowWindow(gTrackListWindow, SW_HIDE);  // drawing it would take most of the time
        for (const std::string route : {kOutward, kHomeward}) WriteRouteFile(route + ".rte", StraightRoute(route));
        ReplaceFile("new.app", "program");
        AddAlertRegion(MakeAlertRegion("Coast", 'P', Coast()));
        for (const StandInTrack& car : program.server.Organisation().tracks)
            program.server.SendUnitMessage(car, AssembleMessage(kOutputsType, "@12"));
        RunTicks(2);
    }

    static std::string NameOf(size_t order) { return Format("Car%d", order + 1); }

    static StandInOrganisation Fleet(size_t count) {
        StandInOrganisation organisation = SmallOrganisation();
        organisation.tracks.assign(count, StandInTrack(organisation.tracks[0]));
        for (size_t i = 0; i < count; ++i) organisation.tracks[i].name = NameOf(i);
        return organisation;
    }

    void Pass(std::vector<Trial>& trials, int seconds) {
        const uint32_t before = GetTickCount();
        for (Trial& trial : trials) trial.unit.Serve();
        RunFor(1000 * seconds, 1000 * seconds);
        std::string lines = '\n' + TakeNote() + '\n';
        for (const std::string& box : std::exchange(MessageBoxTexts(), {})) lines += box + '\n';
        for (Trial& trial : trials) trial.Look(before, lines);
        gSecond += seconds;
    }

    void Run(std::vector<Trial>& trials, Steps steps) {
        program.server.intercept = [&](std::string_view packet) {
            return std::ranges::any_of(trials, [&](Trial& trial) { return trial.unit.Takes(packet); });
        };
        steps.emplace_back(0, [](Trial& trial) { trial.Give(trial.kind.order); });
        std::ranges::stable_sort(steps, {}, &Steps::value_type::first);
        gSecond = steps.front().first;
        for (const auto& [second, step] : steps) {
            while (gSecond < second) Pass(trials, 1);
            std::ranges::for_each(trials, step);
        }
        for (int i = 0; i < kMinute; ++i) Pass(trials, 1);
        for (int i = 0; i < kQuarter; i += 5) Pass(trials, 5);
        program.server.intercept = nullptr;
    }

    const std::vector<OrderKind> orders;
    LoggedInProgram program;
};

TEST_P(OrderTable, EndsAsOrderedOrIsTold) {
    constexpr size_t kTogether = 4;  // a note has room for a dozen lines
    std::string faults;
    for (size_t first = 0; first < orders.size(); first += kTogether) {
        std::vector<Trial> trials;
        for (size_t i = first; i < std::min(first + kTogether, orders.size()); ++i)
            trials.emplace_back(program, NameOf(i), orders[i]);
        Run(trials, GetParam().steps);
        for (Trial& trial : trials)
            if (const std::string fault = trial.Verdict(GetParam().LongestFor(trial.kind)); !fault.empty())
                faults += Format("%s, %s (%s): %s\n", GetParam().name, trial.kind.order.name, trial.kind.order.outcome,
                                 fault);
        CloseWindowsOfOperator();
    }
    if (!faults.empty()) FAIL() << faults;
}

INSTANTIATE_TEST_SUITE_P(All, OrderTable, testing::ValuesIn(kInPairs ? InPairs(Happenings()) : Happenings()),
                         [](const auto& happening) { return happening.param.name; });

}  // namespace
