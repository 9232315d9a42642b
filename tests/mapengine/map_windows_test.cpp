// The reference map and the gateway's overlays, in the running program.
#include <gtest/gtest.h>

#include "app/settings.h"
#include "base/byte_writer.h"
#include "mapengine/draw/colours.h"
#include "mapengine/draw/palette.h"
#include "mapobjects/places/overlay_records.h"
#include "mapobjects/places/overlays.h"
#include "model/options.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/record.h"
#include "shell/ui/factor_field.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/reference_map.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"

namespace {

constexpr COLORREF kRed = RGB(255, 0, 0), kYellow = RGB(255, 255, 0);
constexpr int kFixedWidth = 272, kWidths = 273, kFollows = 1335;

void InSettings(const std::function<void(HWND)>& user) {
    WhenDialogOpens("REFMAPSCALE", user);
    GiveCommand(kCmdReferenceMapScale);
}

TEST(AreaNames, OfOneMapLeaveThoseOfAnotherReadable) {
    constexpr COLORREF kLetters = RGB(51, 65, 85);
    constexpr int32_t kLat = kDefaultCentreLat, kLon = kDefaultCentreLon, kReach = 3000;
    const auto install = [](const char* map, const char* name) {
        const std::vector<GeoPoint> ring = {{kLat - kReach, kLon - kReach},
                                            {kLat - kReach, kLon + kReach},
                                            {kLat + kReach, kLon + kReach},
                                            {kLat + kReach, kLon - kReach}};
        InstallMap({{}, {{AreaKind::Park, name, ring}}}, map);
    };
    install("district", "Northern District");
    RunningProgram program;
    gSitesOn = kOptionOn;
    RedrawBaseMap();
    const std::vector<COLORREF> alone = MapPixels();
    install("park", "Lakeside Park");
    LoadVectorMapList();
    RedrawBaseMap();
    const std::vector<COLORREF> both = MapPixels();
    EXPECT_GT(std::ranges::count(alone, kLetters), 50);
    EXPECT_GT(std::ranges::count(both, kLetters), std::ranges::count(alone, kLetters));
    size_t hidden = 0;
    for (size_t i = 0; i < alone.size(); ++i) hidden += alone[i] == kLetters && both[i] != kLetters;
    EXPECT_EQ(hidden, 0u);
}

TEST(ReferenceMap, FramesTheMainMapAndMovesItWithAClick) {
    InstallSampleTown();
    RunningProgram program;
    gSitesOn = kOptionOn;
    GiveCommand(kCmdReferenceMap);
    ASSERT_TRUE(gReferenceWindow && IsCommandChecked(kCmdReferenceMap));
    Screenshot(gReferenceWindow, "reference_map");
    const int width = gReferenceViewWidth, height = gReferenceViewHeight;
    const auto framedAt = [&](int x) {
        return ShownPixel(gReferenceWindow, x - 1, height / 2) == kRed ||
               ShownPixel(gReferenceWindow, x, height / 2) == kRed;
    };
    EXPECT_TRUE(framedAt(width / 4));

    gRefMapFollows = 1;
    const GeoPoint clicked = ScreenToGeo(gReferenceView, width, height, width / 2 + 40, height / 2);
    Click(gReferenceWindow, {width / 2 + 40, height / 2});
    EXPECT_NEAR(MapPixelOf(clicked.lat, clicked.lon).x, gViewWidth / 2, 1);
    EXPECT_TRUE(framedAt(width / 4 + 40));
    EXPECT_FALSE(framedAt(width / 4));

    const auto isEmpty = [&] { return ShownPixel(gReferenceWindow, width / 2, height / 2) == kMapBackground; };
    EXPECT_FALSE(isEmpty());
    WhenDialogOpens("COMBOMAPBASE", [](HWND dialog) {
        ChooseRow(dialog, 396, 0);
        ClickItem(dialog, 1529);
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdVectorMaps);
    EXPECT_TRUE(gVectorMapList.empty() && isEmpty());

    MoveWindow(gReferenceWindow, 30, 40, 300, 200);
    GiveCommand(kCmdReferenceMap);
    EXPECT_FALSE(gReferenceWindow || IsCommandChecked(kCmdReferenceMap));
    GiveCommand(kCmdReferenceMap);
    EXPECT_EQ(gReferenceViewWidth, 300);
}

TEST(ReferenceMap, ItsWidthIsARatioOrFixed) {
    RunningProgram program;
    GiveCommand(kCmdReferenceMap);
    InSettings([](HWND dialog) {
        std::string shown;
        for (const int button :
             {kFactorDown, kFactorDown, kFactorDown, kFactorDown, kFactorUp, kFactorUp, kFactorUp, kFactorUp}) {
            ClickItem(dialog, button);
            shown += GetDlgItemText(dialog, kFactorField) + " ";
        }
        EXPECT_EQ(shown, "1.00 0.50 0.25 0.25 0.50 1.00 2.00 3.00 ");
        Screenshot(dialog, "reference_settings");
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(gReferenceScale, 3 * gMapScale);

    gRefMapFixedMiles = 12;
    InSettings([](HWND dialog) {
        ClickItem(dialog, kFixedWidth);
        EXPECT_EQ(GetItemText(GetDlgItem(dialog, kWidths), SendDlgItemMessage(dialog, kWidths, CB_GETCURSEL)),
                  "10 Miles");
        ChooseRow(dialog, kWidths, 1);
        ClickItem(dialog, kFollows);
        ClickItem(dialog, IDOK);
    });
    EXPECT_NEAR(PixelsToMetres(gReferenceView, gReferenceViewWidth, gReferenceViewHeight, gReferenceViewWidth), 8000,
                40);
    EXPECT_TRUE(gRefMapSavedRatio == 0 && gRefMapFixedMiles == 5 && gRefMapFollows);
    EXPECT_TRUE(gSettingsChanged) << "or the log-out forgets them";
}

TEST(ReferenceMap, KeepsItsWidthWhileItFollowsATrack) {
    RunningProgram program;
    GiveCommand(kCmdReferenceMap);
    gRefMapFollows = 1;
    const auto width = [] {
        return PixelsToMetres(gReferenceView, gReferenceViewWidth, gReferenceViewHeight, gReferenceViewWidth);
    };
    const int before = width();
    GiveCommand(kCmdZoomIn);
    ASSERT_TRUE(SaveSettings());
    LoadSettings();  // as after a lost link
    RecentreReferenceMap(kDefaultCentreLat, kDefaultCentreLon);
    EXPECT_EQ(width(), before);
    EXPECT_NEAR(gReferenceScale, before, 1) << "it shows the streets for that width";
}

// `head` is what stands between the count and the points, `tail` what follows them.
std::vector<uint8_t> Packet(int type, const ByteWriter& head, const std::vector<POINT>& pixels,
                            const ByteWriter& tail) {
    ByteWriter packet;
    packet.U16(type).U32(8 + head.Size() + 8 * pixels.size() + tail.Size()).U16(pixels.size()).Bytes(head.bytes);
    for (const POINT pixel : pixels) packet.U32(MapPointAt(pixel).lat).U32(MapPointAt(pixel).lon);
    return packet.Bytes(tail.bytes).bytes;
}

std::vector<uint8_t> Area() {
    return Packet(32, ByteWriter().U8(NearestPaletteIndex(RGB(204, 255, 204))).U8(0).U8(0),
                  {{100, 100}, {100, 100}, {500, 100}, {500, 400}, {100, 400}}, ByteWriter().CString("Harbour"));
}

std::vector<uint8_t> Street(int y = 200, int style = 0xC1) {
    const int red = NearestPaletteIndex(kRed), yellow = NearestPaletteIndex(kYellow);
    return Packet(33, ByteWriter().U8(red).U8(yellow).U8(style).U8(0x0F), {{100, y}, {200, y}, {500, y}},
                  ByteWriter().U32(2).U32(20).U32(1).U32(20).CString("Pier 9").CString("Alderford"));
}

std::string NameAt(int x, int y) {
    return GetStreetNameAt(MapPointAt({x, y}).lat, MapPointAt({x, y}).lon).value_or("none");
}

TEST(Overlays, AreDrawnAtOnceOnACloseMapAndNameItsPoints) {
    RunningProgram program;
    ZoomMapTo(1500);
    PumpMessages();
    DrawProjectedPolygon(Area());
    DrawOverlayMarkers(Street());
    for (int y = 420; const int style : {0x00, 0x49, 0x91, 0xF8, 0xF3}) DrawOverlayMarkers(Street(y += 40, style));
    PumpMessages();
    Screenshot(gMainWindow, "overlays");
    EXPECT_EQ(ShownPixel(gMainWindow, 150, 300), RGB(204, 255, 204));
    EXPECT_EQ(ShownPixel(gMainWindow, 150, 200), kYellow);
    EXPECT_EQ(ShownPixel(gMainWindow, 150, 206), kRed);

    EXPECT_EQ(NameAt(302, 190), "Harbour: 12 Pier 9, Alderford");
    EXPECT_EQ(NameAt(302, 210), "Harbour: 11 Pier 9, Alderford");
    EXPECT_EQ(NameAt(300, 330), "none");
    FreeOverlayObjects();
    EXPECT_EQ(NameAt(302, 190), "none");
}

TEST(Overlays, StreetsOfAWideMapComeTogetherAMomentLater) {
    RunningProgram program;
    DrawOverlayMarkers(Street());
    RunTicks(4);
    EXPECT_NE(ShownPixel(gMainWindow, 150, 200), kRed);
    RunTicks(3);
    EXPECT_EQ(ShownPixel(gMainWindow, 150, 200), kRed);
}

TEST(Overlays, AreForgottenWhenTheServerIsAskedForAnotherView) {
    RunningProgram program;
    DrawOverlayMarkers(Street());
    ASSERT_EQ(gOverlayStreets.size(), 1u);
    ZoomMapTo(1500);
    PumpMessages();
    EXPECT_TRUE(gOverlayStreets.empty());
}

TEST(Overlays, APacketThatDoesNotHoldTogetherIsDropped) {
    RunningProgram program;
    ZoomMapTo(1500);
    PumpMessages();
    for (const auto& [packet, draw] : {std::pair{Area(), &DrawProjectedPolygon}, {Street(), &DrawOverlayMarkers}}) {
        for (size_t length = 0; length < packet.size(); ++length) {
            std::vector<uint8_t> cut(packet.begin(), packet.begin() + length);
            if (length > 2) cut[2] = static_cast<uint8_t>(length);
            draw(cut);
        }
        EXPECT_TRUE(gOverlayAreas.empty() && gOverlayStreets.empty());
        for (size_t at = 0; at < packet.size(); ++at) {
            std::vector<uint8_t> changed = packet;
            changed[at] ^= 0x80;
            draw(changed);
            NameAt(302, 190);
            FreeOverlayObjects();
        }
    }
}

}  // namespace
