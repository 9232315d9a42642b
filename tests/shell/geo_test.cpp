// The projection, distances, datums and grids, and positions and times as text.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "base/geo/angles.h"
#include "base/geo/datum.h"
#include "base/geo/projection.h"
#include "model/formats.h"
#include "model/options.h"

namespace {

constexpr int32_t Degrees(double degrees) {
    return static_cast<int32_t>(degrees * kUnitsPerDegree);
}

TEST(Projection, PixelsComeBackAlsoAcrossGreenwich) {
    for (const int32_t lon : {Degrees(35), 0, kFullTurn - 10, kHalfTurn}) {
        MapView view;
        SetViewScale(view, 800, 600, 4000, Degrees(51), lon);
        EXPECT_GE(view.westLon, 0);
        EXPECT_EQ(MetresToPixels(view, 800, 600, 4000), 800);
        EXPECT_EQ(PixelsToMetres(view, 800, 600, 100), 500);
        for (const int x : {-500, 0, 399, 401, 1300}) {
            const GeoPoint place = ScreenToGeo(view, 800, 600, x, 17);
            EXPECT_TRUE(place.lon >= 0 && place.lon < kFullTurn);
            const POINT pixel = GeoToScreen(view, 800, 600, place.lat, place.lon);
            EXPECT_EQ(pixel.x, x);
            EXPECT_EQ(pixel.y, 17);
        }
    }
}

TEST(Projection, TheSeamLiesOppositeTheMiddleAndThePolesStayOutside) {
    MapView view{0, 0, 1000, 1000};
    EXPECT_GT(GeoToScreen(view, 800, 600, 0, 400'000 + kHalfTurn - 1).x, 800);
    EXPECT_LT(GeoToScreen(view, 800, 600, 0, 400'000 + kHalfTurn + 1).x, 0);
    SetViewScale(view, 800, 600, 50'000, Degrees(89.5), 0);
    EXPECT_NEAR(ScreenToGeo(view, 800, 600, 0, 0).lat, kViewLatitudeLimit, 1);
    SetViewScale(view, 800, 600, 50'000, Degrees(-89.5), 0);
    EXPECT_EQ(view.southLat, -kViewLatitudeLimit);
}

TEST(Projection, DistancesAndBearings) {
    EXPECT_EQ(GeoDistance(5, 7, 5, 7), 0);
    EXPECT_NEAR(GeoDistance(0, 0, 0, kHalfTurn), std::numbers::pi * 6'400'000, 0.5);
    EXPECT_NEAR(GeoDistance(0, kFullTurn - 1000, 0, 1000), 620.6, 0.1);
    EXPECT_EQ(int(FlatDistance(0, kFullTurn - 1000, 0, 1000, 1)), 615);
    for (int32_t lat = 0; lat < Degrees(89); lat += 99'991) {
        EXPECT_FALSE(std::isnan(GeoDistance(lat, 0, -lat, kHalfTurn) + GeoDistance(lat, 0, lat, 1))) << lat;
    }
    EXPECT_EQ(BearingBetween(0, 0, 1000, 0), 0);
    EXPECT_EQ(BearingBetween(0, kFullTurn - 5, 0, 5), 90);
    EXPECT_EQ(BearingBetween(0, 1000, 0, 0), 271);
    EXPECT_EQ(NearestInt(-0.5), 0);
    EXPECT_EQ(NearestInt(-0.6), -1);
}

TEST(Projection, SegmentsAreClippedToTheRectangle) {
    const auto clip = [](int32_t x1, int32_t y1, int32_t x2, int32_t y2) {
        return ClipSegment(x1, y1, x2, y2, 0, 0, 100, 100) ? std::vector{x1, y1, x2, y2} : std::vector<int32_t>{};
    };
    EXPECT_EQ(clip(-50, 0, 150, 100), (std::vector{0, 25, 100, 75}));
    EXPECT_EQ(clip(7, 500, 7, -500), (std::vector{7, 100, 7, 0}));
    EXPECT_EQ(clip(INT32_MIN, 5, INT32_MAX, 5), (std::vector{0, 5, 100, 5}));
    EXPECT_TRUE(clip(-5, 0, -1, 100).empty());
    EXPECT_TRUE(clip(-50, 10, 10, -50).empty());
}

TEST(Datum, ShiftsThereAndBack) {
    constexpr int kOsgb36 = 25;
    // The Greenwich meridian of OSGB36 lies about 5.8 seconds west of that of WGS-84.
    const GeoPoint wgs = ApplyDatumShift(Degrees(51.4773), 0, FindDatumShift(kOsgb36));
    EXPECT_NEAR(wgs.lon, kFullTurn - 575, 10);
    EXPECT_NEAR(wgs.lat - Degrees(51.4773), 170, 25);
    const GeoPoint back = ShiftToDatumByCode(wgs.lat, wgs.lon, kOsgb36);
    EXPECT_NEAR(back.lat, Degrees(51.4773), 2);
    EXPECT_NEAR(LongitudeDifference(0, back.lon), 0, 2);
    for (int index = 0; index < kDatumCount; ++index) {
        const GeoPoint local = ShiftToDatumByIndex(wgs.lat, wgs.lon, index);
        const GeoPoint again = ApplyDatumShiftByIndex(local.lat, local.lon, index);
        EXPECT_LT(GeoDistance(again.lat, again.lon, wgs.lat, wgs.lon), 1) << index;
    }

    const GeoPoint place{Degrees(32), Degrees(35)};
    EXPECT_EQ(ApplyDatumShift(place.lat, place.lon, FindDatumShift(40)), place);
    EXPECT_EQ(ShiftToDatumByCode(place.lat, place.lon, -1), place);
    EXPECT_EQ(ApplyDatumShiftByIndex(place.lat, place.lon, 40), place);
    EXPECT_EQ(ApplyDatumShiftByIndex(Degrees(90), 1234, 3).lon, 1234);
}

TEST(Grids, KnownPointsAndTheWayBack) {
    const GridPoint origin = GeoToCassiniGrid(11'424'275, 12'676'349);
    EXPECT_EQ(std::pair(origin.easting, origin.northing), std::pair(170'252, 1'126'868));
    // The CN Tower in Toronto.
    const UtmPoint tower = GeoToUtm(DmsToLatitude(433833.24), DmsToLongitude(-792313.7));
    EXPECT_EQ(std::pair(tower.zone, tower.band), std::pair(17, 'T'));
    EXPECT_NEAR(tower.easting, 630'084, 1);
    EXPECT_NEAR(tower.northing, 4'833'438, 1);

    const auto expectNear = [](GeoPoint got, GeoPoint want) {
        EXPECT_LT(GeoDistance(got.lat, got.lon, want.lat, want.lon), 1.0);
    };
    for (const GeoPoint place : {GeoPoint{Degrees(29.5), Degrees(34.2)}, GeoPoint{Degrees(33.3), Degrees(35.9)}}) {
        const GridPoint cassini = GeoToCassiniGrid(place.lat, place.lon), mercator = GeoToTmGrid(place.lat, place.lon);
        expectNear(CassiniGridToGeo(cassini.easting, cassini.northing), place);
        expectNear(CassiniGridToGeo(cassini.easting, cassini.northing - 1'000'000), place);
        expectNear(TmGridToGeo(mercator.easting, mercator.northing), place);
        expectNear(UtmInDatumToGeo(GeoToUtmInDatum(-place.lat, place.lon, 7), 7), {-place.lat, place.lon});
    }
}

TEST(CoordinateText, EveryStyle) {
    const char* const texts[] = {
        "32\xB0"
        "04'15\"S 0\xB0"
        "30'00\"W",
        "32\xB0"
        "04'15.00\"S 0\xB0"
        "30'00.00\"W",
        "32\xB0"
        "04.250'S 0\xB0"
        "30.000'W",
        "32.07083\xB0S 0.50000\xB0W"};
    for (uint8_t style = 0; style < 4; ++style) {
        gCoordinateFormat.style = style;
        EXPECT_EQ(FormatCoordinates(-11'545'500, kFullTurn - Degrees(0.5)), texts[style]);
    }
    gCoordinateFormat.style = kGridMetres;
    EXPECT_EQ(FormatCoordinates(11'424'275, 12'676'349), "170252 1126868");
    EXPECT_EQ(FormatAngle(359'999, kDecimalMinutes),
              "0\xB0"
              "60.000'");
    EXPECT_EQ(FormatNmeaStatusPosition(DmsToLatitude(320959.98), DmsToLongitude(-50430)), "A,3210.000,N,00504.500,W");
}

TEST(CoordinateText, Parsing) {
    const struct {
        int32_t (*parse)(std::string_view);
        const char* text;
        int32_t units;
    } cases[] = {
        {ParseLatitudeText, " 3230.5", 11'703'000},
        {ParseLatitudeText, "323015.29", 11'701'529},
        {ParseLatitudeText, "-32.5", -11'700'000},
        {ParseLatitudeText, "-0.5", -180'000},
        {ParseLatitudeText, "-3230.5", -11'703'000},
        {ParseLatitudeText, "12345678", -1},
        {ParseLatitudeText, "north", -1},
        {ParseLongitudeText, "-100.5", kFullTurn - Degrees(100.5)},
        {ParseLongitudeText, "-0", 0},
        {ParseCoordinateWithHemisphere, "3230.5w", kFullTurn - 11'703'000},
        {ParseCoordinateWithHemisphere, "32.5E", 11'700'000},
        {ParseCoordinateWithHemisphere, "32S", -11'520'000},
        {ParseCoordinateWithHemisphere, "-32N", -1},
        {ParseCoordinateWithHemisphere, "32.5", -1},
        {ParseCoordinateWithHemisphere, "", -1},
        {ParseNmeaCoordinate, "03446.5000,E,1", 12'519'000},
        {ParseNmeaCoordinate, "3204.25,S", -11'545'500},
        {ParseNmeaCoordinate, "3204,N", -1},
        {ParseNmeaCoordinate, "999999999.5,N", -1},
    };
    for (const auto& c : cases) EXPECT_EQ(c.parse(c.text), c.units) << c.text;
}

TEST(CoordinateText, PackedAnglesComeBack) {
    for (int32_t lon = 0; lon < kFullTurn; lon += 59'999) ASSERT_EQ(DmsToLongitude(LongitudeToDms(lon)), lon);
    for (int32_t lat = -Degrees(90); lat <= Degrees(90); lat += 6000) ASSERT_EQ(DmsToLatitude(LatitudeToDms(lat)), lat);
    EXPECT_DOUBLE_EQ(LatitudeToDms(-11'545'525), -320415.25);
    EXPECT_EQ(AngleUnitsToDmsInt(359'950), 10000);
}

TEST(TimeText, FollowsTheOperatorsChoices) {
    constexpr uint32_t kNoon = 1'735'646'400;  // 31 December 2024
    gTimeZoneOffset = 0;
    gDateOrderAmerican = 0;
    EXPECT_EQ(FormatDate(0), "01/01/00");
    EXPECT_EQ(FormatDate(kNoon), "31/12/24");
    EXPECT_EQ(FormatTimeOfDay(kNoon + 3605, true), "13:00:05 ;GMT");
    gDateOrderAmerican = 1;
    gTimeDisplayFlags = kTwelveHourClock;
    EXPECT_EQ(FormatDate(kNoon), "12/31/24");
    EXPECT_EQ(FormatTimeOfDay(kNoon), "12:00:00 pm ");
    gTimeZoneOffset = 45'000;
    EXPECT_EQ(FormatDate(kNoon) + FormatTimeOfDay(kNoon, true), "01/01/250:30:00 am ");
    gTimeZoneOffset = -3600;
    EXPECT_EQ(FormatDate(10), "01/01/00");
    EXPECT_EQ(StripTimeColons(ReformatTimeDigits(PackTimeDigits("9.30.07"))), "093007");
}

}  // namespace
