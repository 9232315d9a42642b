// Logging in and out, and a link that is slow, breaks, falls silent or talks nonsense.
#include <gtest/gtest.h>

#include <random>

#include "gateway/link.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "model/network_config.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/gateway.h"
#include "tracks/list/panel.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kOrganisation = 150, kUser = 1411, kPassword = 192, kSavePassword = 1168, kAddress = 1173, kPort = 1174;

void FillIn(HWND dialog, uint16_t port, const std::string& password) {
    TypeInto(dialog, kOrganisation, "Acme");
    TypeInto(dialog, kUser, "dana");
    TypeInto(dialog, kPassword, password);
    TypeInto(dialog, kAddress, "127.0.0.1");
    TypeInto(dialog, kPort, std::to_string(port));
}

std::string ComplaintAfterConnect(HWND dialog) {
    MessageBoxTexts().clear();
    ClickItem(dialog, IDOK);
    TickUntil([] { return !MessageBoxTexts().empty(); });
    return MessageBoxTexts().empty() ? "" : MessageBoxTexts().back();
}

void ExpectLoggedOut() {
    EXPECT_FALSE(gGatewayLoggedIn || gGatewayTracksReady);
    EXPECT_EQ(gGatewaySocket, INVALID_SOCKET);
    EXPECT_EQ(GetWindowText(gMainWindow).find("==>"), std::string::npos);
}

// A lost link leaves the vehicles and the server's files, a log-out does not.
void ExpectNoVehicles() {
    EXPECT_FALSE(FileExists("Trucktyp") || FileExists("settings"));
    EXPECT_FALSE(IsCommandEnabled(kCmdDisconnect) || gTruckTypesLoaded);
    EXPECT_EQ(gTrackCount, 0);
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), Texts{});
}

void ExpectLoggedIn() {
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), (Texts{"Car1", "Car2", "Truck1"}));
    EXPECT_EQ(gTruckTypes.size(), 2u);
    EXPECT_TRUE(IsCommandEnabled(kCmdDisconnect));
    EXPECT_TRUE(GetWindowText(gMainWindow).ends_with(" ==> Acme, dana"));
}

bool IsLinkDown() {
    return gGatewaySocket == INVALID_SOCKET;
}

TEST(GatewayLogin, TheDialogStaysUntilTheServerAccepts) {
    ProgramWithServer program;
    program.server.Organisation().switches = 1 << 4 | 1 << 10;
    WhenDialogOpens("LOGINCLIENT", [&](HWND dialog) {
        Screenshot(dialog, "login");
        const SOCKET deaf = OpenTcpSocket();
        BindSocket(deaf, {kLoopbackAddress, 0});
        FillIn(dialog, LocalSocketAddress(deaf).port, "secret");
        EXPECT_TRUE(ComplaintAfterConnect(dialog).starts_with("The server cannot be reached"));
        closesocket(deaf);

        FillIn(dialog, program.server.Port(), "wrong");
        EXPECT_EQ(ComplaintAfterConnect(dialog), "Wrong organisation, user name or password");
        EXPECT_TRUE(IsLinkDown());
        EXPECT_EQ(GetFocus(), GetDlgItem(dialog, kPassword));

        FillIn(dialog, program.server.Port(), "secret");
        ClickItem(dialog, IDOK);
        EXPECT_TRUE(TickUntil(IsLoginComplete));
    });
    GiveCommand(kCmdConnect);
    RunTicks();
    ExpectLoggedIn();
    EXPECT_EQ(FindDialog("LOGINCLIENT"), nullptr);
    EXPECT_TRUE(gUserIsAdmin && gUserLevel == 3 && gAfcMode && gStateColouringOff && !gLineDiagramOption);

    GiveCommand(kCmdDisconnect);
    ExpectLoggedOut();
    ExpectNoVehicles();
    EXPECT_FALSE(gUserIsAdmin || gAfcMode);
    EXPECT_EQ(program.Received(PacketType::Logout).size(), 1u);
    const std::string log = ReadWholeFile("LogInInfo.txt").value();
    EXPECT_TRUE(log.starts_with("Client,LogInInfo,  ==> Acme, dana, "));
    EXPECT_NE(log.find("\r\nClient,LogOutInfo,  ==> Acme, dana, "), std::string::npos);
    EXPECT_EQ(log.find("secret"), std::string::npos);

    RunFor(120000, 1000);
    EXPECT_FALSE(gGatewayLoggedIn) << "a log-out is not undone";
}

TEST(GatewayLogin, ThePasswordIsKeptOnlyOnRequest) {
    ProgramWithServer program;
    for (const bool save : {false, true}) {
        WhenDialogOpens("LOGINCLIENT", [&](HWND dialog) {
            EXPECT_EQ(GetDlgItemText(dialog, kPassword), "");
            FillIn(dialog, program.server.Port(), "secret");
            if (save) ClickItem(dialog, kSavePassword);
            ClickItem(dialog, IDOK);
            TickUntil(IsLoginComplete);
        });
        GiveCommand(kCmdConnect);
        GiveCommand(kCmdDisconnect);
        LoadNetworkConfig();
        EXPECT_EQ(gNetworkConfig.password, save ? "secret" : "");
    }
    WhenDialogOpens("LOGINCLIENT", [](HWND) {
        PressKey(VK_RETURN);
        TickUntil(IsLoginComplete);
    });
    GiveCommand(kCmdConnect);
    EXPECT_TRUE(gGatewayLoggedIn);
}

TEST(GatewayLogin, TheOperatorIsToldWhenNoAlarmCanSound) {
    PlaySoundsWith("/bin/false");
    ProgramWithServer program;
    ASSERT_TRUE(program.LogIn());
    EXPECT_TRUE(TickUntil([] { return !MessageBoxTexts().empty(); }));
    EXPECT_EQ(MessageBoxTexts(), Texts{"This computer can play no sounds. Alarms will be silent."});
}

TEST(GatewayLogin, AServerThatNeverAnswersIsGivenUp) {
    RunningProgram program;
    const SOCKET mute = OpenTcpListener({kLoopbackAddress, 0});
    WhenDialogOpens("LOGINCLIENT", [&](HWND dialog) {
        FillIn(dialog, LocalSocketAddress(mute).port, "secret");
        EXPECT_EQ(ComplaintAfterConnect(dialog), "The server does not answer.");
        ClickItem(dialog, IDOK);
        PressKey(VK_RETURN);
        EXPECT_TRUE(IsWindowVisible(dialog)) << "who presses Enter twice means it once";
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdConnect);
    EXPECT_TRUE(IsLinkDown());
    closesocket(mute);
}

TEST(GatewayLogin, EveryByteMayArriveAlone) {
    ProgramWithServer program;
    program.server.bytesPerServe = 1;
    program.BeginLogIn();
    ASSERT_TRUE(TickUntil([] { return gGatewayLoggedIn; }));
    for (int i = 0; i < 100000 && !IsLoginComplete(); ++i) {
        program.server.Serve(GetTickCount());
        HandleGatewayEvent(FD_READ);
    }
    RunTicks();
    ExpectLoggedIn();
    EXPECT_EQ(ReadWholeFile("settings"), ReadWholeFile(program.ServerFile("settings")));
}

TEST(GatewayLogin, TheServerMayDieAtAnyStep) {
    LoggedInProgram program;
    const uint32_t wholeLogin = gTcpBytesIn;
    GiveCommand(kCmdDisconnect);
    for (size_t cut = 1; cut < wholeLogin; cut += 7 + cut / 8) {
        SCOPED_TRACE(cut);
        program.server.bytesUntilCut = cut;
        program.BeginLogIn();
        ASSERT_TRUE(TickUntil([&] { return program.server.bytesUntilCut == SIZE_MAX && IsLinkDown(); }));
        ExpectLoggedOut();
        EXPECT_FALSE(FileExists("unsent.txt"));
    }
    ASSERT_TRUE(program.LogIn());
    ExpectLoggedIn();
}

TEST(GatewayLogin, WhatCannotBeFramedEndsTheLinkBehindWhatCameBefore) {
    using namespace std::string_literals;
    const std::string endings[] = {
        Packet(PacketType::Logout),
        "\x07\0"s,                                          // no such type
        Packet(PacketType::PositionRequest),                // not the server's to send
        "\x2A\0\x05\0\0\0"s,                                // shorter than its header
        "\x2A\0\x01\0\x10\0"s,                              // above a megabyte
        Packet(PacketType::UnitEvent, ByteWriter().U8(1)),  // shorter than its fixed part
    };
    ProgramWithServer program;
    UnitFix fix = program.Vehicle("Car1").unit.fix;
    for (const std::string& ending : endings) {
        ASSERT_TRUE(program.LogIn());
        const i64 recorded = GetFileInfo("Car1.bin").value().size;
        fix.time += 1;
        program.server.Broadcast(PositionPacket("Car1", fix) + ending + PositionPacket("Late", fix));
        ASSERT_TRUE(TickUntil(IsLinkDown));
        ExpectLoggedOut();
        EXPECT_EQ(GetFileInfo("Car1.bin").value().size, recorded + 12);
        EXPECT_FALSE(FileExists("Late.bin"));
    }
}

TEST(GatewayLogin, WellFramedRubbishDoesNoHarm) {
    using enum PacketType;
    const std::pair<PacketType, size_t> bodies[] = {
        {LoginAnswer, 11},  {TrackSetup, 32},     {Position, 35},      {TrackInfo, 66},
        {SetupComplete, 0}, {OverlayPolygon, 40}, {UnitMessage, 17},   {UnitMessage, 41},
        {UnitMessage, 67},  {UnitEvent, 67},      {OverlayMarkers, 0}, {TextCommand, 9},
        {FileData, 60},     {FileStored, 42},     {TrackGroup, 25},    {Rename, 34},
    };
    LoggedInProgram program;
    std::minstd_rand random;
    for (int round = 0; round < 40; ++round) {
        for (const auto& [type, size] : bodies) {
            ByteWriter body;
            if (size >= kNameField && round % 4 != 0) body.Text(round % 2 ? "Car1" : "../Car1", kNameField);
            while (body.Size() < size) body.U8(random() >> 8);
            program.server.Broadcast(Packet(type, body));
        }
        RunTicks(2);
    }
    EXPECT_TRUE(gGatewayLoggedIn);
    EXPECT_EQ(gUserLevel, 3);
    EXPECT_FALSE(FileExists("../Car1.bin"));
    GiveCommand(kCmdDisconnect);
    ExpectLoggedOut();
    ExpectNoVehicles();
}

TEST(GatewayLogin, AnIdleLinkIsKeptAliveAndASilentOneIsNot) {
    LoggedInProgram program;
    RunFor(200000, 1000);
    EXPECT_TRUE(gGatewayLoggedIn);
    EXPECT_EQ(program.Received(PacketType::KeepAlive).size(), 6u);

    program.server.Broadcast(Packet(PacketType::KeepAlive));
    RunTicks();
    program.server.bytesPerServe = 0;
    RunFor(88000, 1000);
    EXPECT_TRUE(gGatewayLoggedIn);
    RunFor(3000, 1000);
    ExpectLoggedOut();
}

TEST(GatewayLogin, ALostLinkComesBackByItselfUntilItIsRefused) {
    LoggedInProgram program;
    const auto loseLink = [&] {
        program.server.DropClients();
        ASSERT_TRUE(TickUntil(IsLinkDown));
    };
    loseLink();
    RunFor(29000, 500);
    EXPECT_FALSE(gGatewayLoggedIn);
    program.server.bytesUntilCut = 1;  // the first try fails too
    RunFor(10000, 500);
    EXPECT_FALSE(gGatewayLoggedIn);
    RunFor(25000, 500);
    ExpectLoggedIn();

    loseLink();
    gManualConnection = kOptionOn;
    RunFor(70000, 500);
    EXPECT_FALSE(gGatewayLoggedIn);

    gManualConnection = kOptionOff;
    RunFor(35000, 500);

    // A server that has not noticed the loss refuses whom it holds for logged in. Later a refusal stands.
    for (const auto& [refusedFor, comesBack] : {std::pair(60'000, true), {240'000, false}}) {
        loseLink();
        program.server.Organisation().users[0].password = "changed";
        RunFor(refusedFor, 500);
        program.server.Organisation().users[0].password = "secret";
        RunFor(35000, 500);
        EXPECT_EQ(gGatewayLoggedIn, comesBack);
    }
}

}  // namespace
