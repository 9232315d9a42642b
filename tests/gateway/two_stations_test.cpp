// Two dispatchers with the same account at one server, each a program of its own: whatever they do at the same time,
// and wherever the link drops, in the end both and the server have the same, with all that anybody has added.
// By hand: KTZ_STATIONS_SEED=7 KTZ_STATIONS_ROUNDS=1000 build/ktz_tests --gtest_filter='TwoStations.*'
#include <gtest/gtest.h>
#include <poll.h>
#include <unistd.h>

#include <random>
#include <set>

#include "alerts/regions/region_files.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/exchange.h"
#include "gateway/files/transfers.h"
#include "gateway/files/users.h"
#include "gateway/server_files.h"
#include "gateway/session.h"
#include "mapobjects/objects/client_objects.h"
#include "model/login_state.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "tests/support/gateway.h"
#include "tests/support/other_station.h"
#include "tracks/controls/layout_files.h"
#include "unitcommands/dispatch/message_list.h"

namespace {

using Texts = std::vector<std::string>;

constexpr const char* kOwnFiles[] = {"alerts.adb", "alerts.crd", "alerts.nam", "client.idb"};
constexpr const char* kFilesOfAll[] = {kEventManagementFile, kUsersFile, kMessageListFile, kUserLayoutList};

int Setting(const char* name, int usual) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : usual;
}

AlertRegion Circle(const std::string& name, int north) {
    AlertRegion region =
        MakeAlertRegion(name, 'C', CirclePoints({kDefaultCentreLat + north * 100, kDefaultCentreLon}, 100));
    region.displayName = "At " + name;
    return region;
}

IconRow Icon(const std::string& name, int north) {
    return {"client", name, 1, 255, {kDefaultCentreLat + north * 100, kDefaultCentreLon}};
}

Texts NamesOf(const std::string& kind) {
    Texts names;
    if (kind == "region") return BuildSortedAlertNameList();
    if (kind == "icon") return ListClientObjectNames();
    if (kind == "message") return ReadMessageList();
    if (kind == "user")
        for (const OrganisationUser& user : ReadOrganisationUsers()) names.push_back(user.name);
    if (kind == "layout")
        for (const std::string& file : FindFiles("*.tlb"))
            if (IsUserLayout(file)) names.push_back(WithoutExtension(file));
    return names;
}

void ChangeRegion(const std::string& name, int value) {
    if (value < 0)
        DeleteAlertRegion(name);
    else if (FindAlertRegionByName(name))
        UpdateAlertRegionByName(Circle(name, value));
    else
        AddAlertRegion(Circle(name, value));
}

void ChangeIcon(const std::string& name, int value) {
    const std::vector<IconRow> old = FindClientObjectsByName(name);
    if (value < 0)
        DeleteClientObject(old.at(0));
    else if (old.empty())
        InsertClientObject(Icon(name, value));
    else
        UpdateClientObject(old[0], Icon(name, value));
}

void ChangeMessage(const std::string& name, int value) {
    const Texts shown = ReadMessageList();
    Texts texts = shown;
    std::erase(texts, name);
    if (value >= 0) texts.insert(texts.begin() + value % (texts.size() + 1), name);
    WriteMessageList(texts, shown);
}

void ChangeUser(const std::string& name, int value) {
    if (!FetchAnew(kUsersFile)) return;
    std::vector<OrganisationUser> users = ReadOrganisationUsers();
    std::erase_if(users, [&](const OrganisationUser& user) { return user.name == name; });
    if (value >= 0) users.push_back({name, std::to_string(value)});
    SaveOrganisationUsers(users);
}

void ChangeLayout(const std::string& name, int value) {
    const std::string file = LayoutFile(name);
    WaitFor([] { return !AreFetchesWaiting(); });  // the operator is told to
    if (!MayChangeLayout(file, gMainWindow)) return;
    value < 0 ? DeleteLayout(file) : WriteLayout(file, TrackCommandTable, {TrackCommandTable[value % 20]});
    SendLayoutsToServer(gMainWindow);
}

void SwitchEvent(int row) {
    WhenDialogOpens("EVENTMANAGEMENT", [&](HWND dialog) {
        ClickItem(dialog, 1168 + row % 9);
        ClickItem(dialog, IDOK);
    });
    RegisteredDialogBox("EVENTMANAGEMENT", gMainWindow);
}

bool IsQuiet() {
    return IsLoginComplete() && !AreUploadsWaiting();
}

// A step is "what number name"; below 0 the number deletes. The answer names what has been deleted.
std::string Perform(const std::string& step) {
    std::string what, name;
    int value = 0;
    Scan(step, "%s %d %[^\n]", what, value, name);
    if (what == "return") {
        WaitFor([] { return !gGatewayLoggedIn; });
        AdvanceClock(31000);
        return WaitFor(IsQuiet) ? "" : "the link has not come back";
    }
    if (what == "log-out") {
        GiveCommand(kCmdDisconnect);
        return "";
    }
    if (what == "clock") {
        const int32_t behind = value - int32_t(CurrentUnixTime());
        if (behind > 0 && behind < 60) AdvanceClock(behind * 1000);
        SetUnixTime(value);
        PumpMessages();
        return "";
    }
    if (!gGatewayLoggedIn) return "";
    if (what == "vehicles") return KnownVehicles();
    if (what == "alarm") return FateOfAlarm(name, value);
    if (what == "settle") WaitFor(IsQuiet);
    if (what == "save") GiveCommand(kCmdSaveOnServer);
    if (what == "fetch") RequestServerFile(kUserLayoutList);
    if (what == "event") SwitchEvent(value);
    if (what == "rename") RenameVehicle(value, name);
    if (what == "order") OrderVehicle(value, std::stoi(name));
    if (name.empty()) {
        if (const Texts names = NamesOf(what); !names.empty()) name = names[std::abs(value) % names.size()];
        if (name.empty()) return "";
    }
    if (what == "region") ChangeRegion(name, value);
    if (what == "icon") ChangeIcon(name, value);
    if (what == "message") ChangeMessage(name, value);
    if (what == "user") ChangeUser(name, value);
    if (what == "layout") ChangeLayout(name, value);
    return value < 0 ? name : "";
}

// The program of an OtherStation.
TEST(SecondStation, DoesWhatItIsTold) {
    const auto login = LoginOfThisStation();
    if (!login) GTEST_SKIP() << "started by OtherStation";
    RunningProgram program({.realClock = true});
    const auto logIn = [&] {
        BeginLogin(*login, [](LoginOutcome, const std::string&) {});
        return WaitFor(IsQuiet);
    };
    ASSERT_TRUE(logIn());
    std::string line;
    for (;;) {
        pollfd input{STDIN_FILENO, POLLIN, 0};
        while (!WaitFor([&] { return poll(&input, 1, 0) > 0; })) {
        }
        char letter = 0;
        if (read(STDIN_FILENO, &letter, 1) != 1) return;
        if (letter != '\n') {
            line += letter;
            continue;
        }
        const std::string answer = (line == "log-in" ? logIn(), ""
                                : line == "folder"   ? GetCurrentDirectory()
                                                     : Perform(line)) +
                                   "\n";
        ASSERT_EQ(write(STDERR_FILENO, answer.data(), answer.size()), ssize_t(answer.size()));
        line.clear();
    }
}

class TwoStations : public testing::Test {
protected:
    TwoStations() {
        program.server.intercept = [this](std::string_view packet) {
            if (TypeOfPacket(packet) == PacketType::FileData && blocksUntilCut > 0) --blocksUntilCut;
            return blocksUntilCut == 0;
        };
    }

    std::string AtEither(const std::string& step) { return random() % 2 ? other.Ask(step) : Perform(step); }

    void Change() {
        const char* const kinds[] = {"region", "icon", "message", "user", "layout"};
        const std::string kind = kinds[random() % std::size(kinds)];
        const int value = int(random() % 500);
        if (const auto action = random() % 4; action == 0) {
            gone.insert(kind + AtEither(Format("%s %d", kind, -1 - value)));
        } else if (action == 1) {
            AtEither(Format("%s %d", kind, value));
        } else {
            const std::string name = Format("%c%d", kind[0], ++count);
            AtEither(Format("%s %d %s", kind, value, name));
            added.emplace_back(kind, name);
        }
    }

    // A station that is logged out knows none.
    std::string WrongNames() {
        std::string wrong;
        for (const std::string& known : {KnownVehicles(), other.Ask("vehicles")})
            if (!known.empty()) wrong += WrongVehicles(known, program.server);
        std::set<std::string> histories;  // names that differ only in their letter case would share one
        for (const StandInTrack& track : program.server.Organisation().tracks)
            if (!histories.insert(ToLowerCase(track.name)).second) wrong += track.name + " has another's history";
        return wrong;
    }

    // At the same moment.
    void RenameVehicles() {
        const auto step = [this] {
            const char* const names[] = {"Van1", "van1", "VAN1", "Van2", "Taxi", "taxi"};
            return Format("rename %d %s", int(random() % 4), names[random() % std::size(names)]);
        };
        other.Tell(step());
        Perform(step());
        other.Answer();
        EXPECT_TRUE(WaitFor([this] { return WrongNames().empty(); })) << WrongNames();
    }

    void CutLink() {
        blocksUntilCut = 1 + int(random() % 4);
        other.Tell("save");
        Perform("save");
        other.Answer();
        WaitFor([this, end = GetTickCount() + 2000] { return blocksUntilCut == 0 || int(end - GetTickCount()) < 0; });
        blocksUntilCut = -1;
        program.server.DropClients();
        const std::optional<RegionSet> regions = ReadRegionSet(program.ServerFile("alerts", "dana"));
        ASSERT_TRUE(regions);
        for (const AlertRegion& region : regions->regions)
            EXPECT_TRUE(!region.points.empty() && region.displayName == "At " + region.Name()) << region.Name();
        other.Tell("return");
        EXPECT_EQ(Perform("return"), "");
        EXPECT_EQ(other.Answer(), "");
    }

    // The files that differ.
    Texts Differences() {
        Texts names;
        const auto compare = [&](const std::string& name, const std::string& onServer) {
            const std::string content = ReadWholeFile(onServer).value_or("");
            if (ReadWholeFile(name).value_or("") != content) names.push_back(name + " here");
            if (ReadWholeFile(otherFolder + "/" + name).value_or("") != content) names.push_back(name + " there");
        };
        for (const char* name : kOwnFiles) compare(name, program.ServerFile(name, "dana"));
        for (const char* name : kFilesOfAll) compare(name, program.ServerFile(name));
        for (const std::string& name : NamesOf("layout")) compare(name + ".tlb", program.ServerFile(name + ".tlb"));
        if (const std::string wrong = WrongNames(); !wrong.empty()) names.push_back(wrong);
        return names;
    }

    ProgramWithServer program{SmallOrganisation(), {.realClock = true}};
    int blocksUntilCut = -1;
    OtherStation other{{"127.0.0.1", program.server.Port(), "Acme", "dana", "secret"}};
    std::string otherFolder;
    std::mt19937 random{unsigned(Setting("KTZ_STATIONS_SEED", 1))};
    std::vector<std::pair<std::string, std::string>> added;  // kind and name
    std::set<std::string> gone;
    int count = 0;
};

TEST_F(TwoStations, NeverUndoEachOthersWork) {
    program.BeginLogIn();
    ASSERT_TRUE(WaitFor(IsQuiet));
    otherFolder = other.Ask("folder");
    for (int round = 0; round < Setting("KTZ_STATIONS_ROUNDS", 5); ++round) {
        SCOPED_TRACE(round);
        for (int step = 0; step < 8; ++step) {
            if (const auto choice = random() % 10; choice == 0)
                CutLink();
            else if (choice == 1)
                AtEither("save");
            else if (choice == 2)
                AtEither(Format("event %d", int(random() % 9)));
            else if (choice == 3)
                RenameVehicles();
            else
                Change();
        }
        other.Tell("save");  // at the same moment
        Perform("save");
        other.Answer();
        for (const char* step : {"settle", "settle", "fetch"}) {
            Perform(step);
            other.Ask(step);
        }
        ASSERT_TRUE(WaitFor([&] { return IsQuiet() && Differences().empty(); }))
            << testing::PrintToString(Differences());
        for (const auto& [kind, name] : added)
            if (!gone.contains(kind + name)) {
                const Texts names = NamesOf(kind);
                ASSERT_EQ(std::ranges::count(names, name), 1) << kind << " " << name;
            }
    }
}

}  // namespace
