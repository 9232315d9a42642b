// Sockets, their send queue, the network files, and units on IP.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/scan.h"
#include "model/network_config.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "platform/socket_queue.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/gateway.h"
#include "tests/support/unit.h"
#include "tracks/track_windows.h"
#include "unitcomm/network/socket_layer.h"

namespace {

std::string Receive(SOCKET socket) {
    std::string bytes(1 << 16, '\0');
    bytes.resize(std::max(ReceiveFromSocket(socket, bytes.data(), bytes.size()), 0));
    return bytes;
}

std::string Await(SOCKET socket) {
    std::string bytes;
    RunUntil([&] { return !(bytes = Receive(socket)).empty(); });
    return bytes;
}

std::vector<int> gEvents;

struct Sockets : testing::Test {
    Sockets() {
        const WNDCLASS listening{.lpfnWndProc = Record, .lpszClassName = "Listening"};
        RegisterClass(&listening);
        window = CreateWindow("Listening", "", WS_POPUP, 0, 0, 10, 10, nullptr);
        StartConnect(near, LocalSocketAddress(listener));
        RunUntil([&] { return (far = AcceptConnection(listener)) != INVALID_SOCKET; });
    }
    static LRESULT Record(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_USER) gEvents.push_back(WSAGETSELECTEVENT(lParam));
        return DefWindowProc(window, message, wParam, lParam);
    }
    // The events up to this one, and any that follow at once.
    static std::vector<int> EventsUpTo(int event) {
        RunUntil([&] { return std::ranges::count(gEvents, event) > 0; });
        for (int turn = 0; turn < 5; ++turn) PumpMessages();
        return std::exchange(gEvents, {});
    }

    HWND window;
    SOCKET listener = OpenTcpListener({kLoopbackAddress, 0});
    SOCKET near = OpenTcpSocket();
    SOCKET far = INVALID_SOCKET;
};

TEST_F(Sockets, EachEventComesOnceAndTheCloseComesLast) {
    WSAAsyncSelect(near, window, WM_USER, FD_CONNECT | FD_READ | FD_WRITE | FD_CLOSE);
    EXPECT_EQ(EventsUpTo(FD_WRITE), (std::vector{FD_CONNECT, FD_WRITE}));
    SendOnSocket(far, "ab");
    closesocket(far);
    for (char byte, expected = 'a'; expected <= 'b'; ++expected) {
        EXPECT_EQ(EventsUpTo(FD_READ), std::vector{FD_READ});
        ReceiveFromSocket(near, &byte, 1);
        EXPECT_EQ(byte, expected);
    }
    EXPECT_EQ(EventsUpTo(FD_CLOSE), std::vector{FD_CLOSE});
}

TEST_F(Sockets, ClosingDropsWaitingEvents) {
    WSAAsyncSelect(far, window, WM_USER, FD_WRITE);
    MSG message;
    while (!PeekMessage(&message, window, WM_USER, WM_USER, PM_NOREMOVE)) WaitMessage(10);
    closesocket(far);
    PumpMessages();
    EXPECT_TRUE(gEvents.empty());
}

TEST_F(Sockets, ASlowPeerGetsEveryByteInOrder) {
    WSAAsyncSelect(near, window, WM_USER, FD_WRITE);
    EventsUpTo(FD_WRITE);
    std::string sent, got;
    for (int line = 0; !HasQueuedSocketData(near); ++line) {
        const std::string text = std::to_string(line) + std::string(100'000, '.');
        sent += text;
        QueueSocketData(near, text);
        FlushSocketQueue(kAllSockets);
    }
    EXPECT_EQ(gTcpBytesOut + GetSocketPendingBytes(near), sent.size());
    EXPECT_TRUE(RunUntil([&] {
        got += Receive(far);
        if (!std::exchange(gEvents, {}).empty()) FlushSocketQueue(near);
        return got.size() == sent.size();
    }));
    EXPECT_TRUE(got == sent);
}

TEST_F(Sockets, LastWordsArriveAlthoughInputIsUnread) {
    SendOnSocket(far, "never read");
    QueueSocketData(near, "good");
    QueueSocketData(near, "bye");
    const SOCKET number = near;
    EXPECT_EQ(CloseSocketGracefully(near), 0);
    EXPECT_EQ(near, INVALID_SOCKET);
    EXPECT_FALSE(HasQueuedSocketData(number));
    EXPECT_EQ(Await(far), "goodbye");
}

TEST_F(Sockets, ABrokenStreamLosesItsQueue) {
    closesocket(far);
    EXPECT_TRUE(RunUntil([&] {
        const uint32_t before = gTcpBytesOut;
        QueueSocketData(near, "anyone?");
        FlushSocketQueue(kAllSockets);
        return gTcpBytesOut == before;
    }));
    EXPECT_FALSE(HasQueuedSocketData(near));
}

TEST_F(Sockets, DatagramsArePacedAndNotRepeated) {
    StopClock();
    const SOCKET sender = OpenUdpSocket({kLoopbackAddress, 0}), unit = OpenUdpSocket({kLoopbackAddress, 0});
    QueueSocketDatagram(sender, {kLoopbackAddress, 0}, "to no port");
    for (const char fill : {'a', 'a', 'b', 'c'})
        QueueSocketDatagram(sender, LocalSocketAddress(unit), std::string(300, fill));
    QueueSocketData(near, "streams go on");
    for (const int wait : {0, 1000}) {
        AdvanceClock(wait);
        FlushSocketQueue(kAllSockets);
    }
    EXPECT_EQ(Await(far), "streams go on");
    EXPECT_EQ(GetSocketPendingBytes(sender), 300u);
    AdvanceClock(1);
    FlushSocketQueue(sender);
    for (const char fill : {'a', 'b', 'c'}) EXPECT_EQ(Await(unit), std::string(300, fill));
    EXPECT_FALSE(HasQueuedSocketData(sender));
}

TEST(NetworkFiles, KeepTheirLayoutAndTheirSecrets) {
    std::string file(263, '\0');
    file.replace(0, 24, HexBytes("1 2 3 4 5 6 7 8 9 A B C D E F 10  02 00 49 53 0A 00 00 07"));
    file.replace(32, 4, "dana").replace(91, 4, "\x0A\x01\x02\x03").replace(95, 4, "Acme");
    // "secret" under the seed 1, whose sequence begins 41, 18467, 6334, 26500, 19169, 15724.
    file.replace(115, 15, HexBytes("1F 58 82 38 E1 13 BE 18 23 48 29 00 01 00 01"));
    file.replace(231, 4, "host").replace(261, 2, "\x53\x49");
    ReplaceFile("Network.cfg", file);
    LoadNetworkConfig();
    EXPECT_EQ(gNetworkConfig.password, "secret");
    EXPECT_EQ(gNetworkConfig.gatewayAddress, (SocketAddress{0x0A000007, 18771}));
    EXPECT_EQ(gNetworkConfig.unitIpServerAddress, 0x0A010203u);
    EXPECT_EQ(gNetworkConfig.gatewayPort, 18771);

    StopClock();
    AdvanceClock(uint16_t(1 - GetTickCount()));
    SaveNetworkConfig();
    EXPECT_EQ(ReadWholeFile("Network.cfg"), file);
    struct stat status {};
    stat("Network.cfg", &status);
    EXPECT_EQ(status.st_mode & 0077, 0u);
    gNetworkConfig.savePassword = false;
    SaveNetworkConfig();
    EXPECT_EQ(ReadWholeFile("Network.cfg")->substr(115, 15), std::string(15, '\0'));

    ReplaceFile("authoriz", "\x03\x0A\x01\x02\x03half");
    LoadAuthorizedAddresses();
    SaveAuthorizedAddresses();
    EXPECT_EQ(ReadWholeFile("authoriz"), "\x03\x0A\x01\x02\x03");
    gAuthorizedAddresses.clear();
    SaveAuthorizedAddresses();
    EXPECT_FALSE(FileExists("authoriz"));
}

TEST(IpUnits, ATextUnitTellsItsDateBeforeItsFixesCount) {
    LoggedInProgram program;
    const uint32_t unitHost = kLoopbackAddress + 0x10000 + getpid() % 0xFFFF;  // the alarm port is fixed
    const SOCKET unit = OpenUdpSocket({unitHost, 0}), alarm = OpenUdpSocket({unitHost, 21001}),
                 stranger = OpenUdpSocket({kLoopbackAddress, 0});
    const int track = AddTrack("Tracker", kDataLinkTrack, kGatewaySource);
    gTracks[track].subKind = 'g';
    gTracks[track].remoteLink = kRemoteIp;
    gTracks[track].address = Format("%s:%d", FormatIpAddress(unitHost), LocalSocketAddress(unit).port);
    gTrackActivity[track].unitSocket = OpenUdpSocket({kLoopbackAddress, 0});
    const auto say = [&](SOCKET from, const char* text) {
        SendOnSocket(from, text, LocalSocketAddress(gTrackActivity[track].unitSocket));
        RunTicks(2);
    };

    say(unit, ">RLN36000000+320000000-0750000000<");
    EXPECT_EQ(Await(unit), ">QTM<" + std::string(18, ' '));
    say(unit, "xx>RTM10000000002012020<>RPV1<>RLN36005000+32000");
    EXPECT_TRUE(Await(unit).starts_with(">QLN<"));
    EXPECT_TRUE(Await(unit).starts_with(">FPV<"));
    say(stranger, "9999+1<");
    EXPECT_FALSE(gTrackActivity[track].HasFix());
    say(unit, "0000-0750000000<");
    EXPECT_EQ(gTrackActivity[track].CurrentFix(), (PositionFix{1577959205, 32 * 360000, 285 * 360000}));

    WhenDialogOpens("CDPDCTL", [](HWND dialog) {
        EXPECT_EQ(GetDlgItemText(dialog, 150), "Tracker");
        ClickItem(dialog, 1067);
        ClickItem(dialog, IDCANCEL);
    });
    OpenTrackControl(gMainWindow, track);
    EXPECT_EQ(Await(unit), ">QLN<" + std::string(18, ' '));

    say(alarm, ">ALERT");
    EXPECT_TRUE(Await(alarm).starts_with(">ALERT<"));
    EXPECT_EQ(GetDlgItemText(FindDialog("EMERGENCYIN"), 150), "Tracker");
}

TEST(IpUnits, TheSatelliteStationIsCheckedSavedAndConnected) {
    RunningProgram program;
    const SOCKET station = OpenTcpListener({kLoopbackAddress, 0});
    WhenDialogOpens("INMARSAT", [&](HWND dialog) {
        EXPECT_EQ(GetDlgItemText(dialog, 1174), "4433 (Secure)");
        TypeInto(dialog, 1173, "127.0.0.256");
        ClickItem(dialog, IDOK);
        TypeInto(dialog, 1173, "127.0.0.2");
        TypeInto(dialog, 1174, std::to_string(LocalSocketAddress(station).port));
        ClickItem(dialog, 466);
        RunUntil([] { return MessageBoxTexts().size() == 2; });
        TypeInto(dialog, 1173, "127.0.0.1");
        ClickItem(dialog, 466);
    });
    GiveCommand(kCmdInmarsat);
    EXPECT_EQ(MessageBoxTexts(),
              (std::vector<std::string>{"The IPAddress is incorrect", "This InMarSat address is not reachable"}));
    EXPECT_EQ(TakeNote(), "Connected to the InMarSat D+ station");
    LoadNetworkConfig();
    EXPECT_EQ(gNetworkConfig.stationAddress, LocalSocketAddress(station));

    WhenDialogOpens("INMARSAT", [](HWND dialog) {
        ClickItem(dialog, 214);
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdInmarsat);
    EXPECT_EQ(gInMarSatStationSocket, INVALID_SOCKET);
}

}  // namespace
