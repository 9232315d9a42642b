// The layers beside the streets: areas, scanned maps, shapefiles and symbols, sound and damaged.
#include <gtest/gtest.h>

#include <numbers>

#include "base/byte_writer.h"
#include "mapengine/draw/palette.h"
#include "mapengine/draw/polygon_geometry.h"
#include "mapengine/draw/polygon_layer.h"
#include "mapengine/draw/polygons.h"
#include "mapengine/draw/primitives.h"
#include "mapengine/draw/raster_map.h"
#include "mapengine/draw/shape_projection.h"
#include "mapengine/draw/symbol_library.h"
#include "mapengine/legend.h"
#include "mapobjects/base_map/shapefile.h"
#include "model/options.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "samples/symbols/symbol_writer.h"
#include "tests/support/canvas.h"
#include "tests/support/folders.h"
#include "tests/support/tracks.h"

namespace {

constexpr COLORREF kRed = RGB(255, 0, 0);

void Write(const std::string& path, const ByteWriter& writer) {
    ASSERT_TRUE(ReplaceFile(path, AsText(writer.bytes)));
}

// Runs `use` with each byte of the file changed and with the file cut at each length.
void WithEveryDamage(const std::string& path, const std::function<void()>& use) {
    const std::string sound = *ReadWholeFile(path);
    const auto replace = [&](const std::string& bytes) {
        File("damaged", FileMode::Create).Write(bytes);
        MoveFile("damaged", path);
    };
    for (size_t at = 0; at < sound.size(); ++at) {
        for (const std::string& bytes : {sound.substr(0, at), std::string(sound).replace(at, 1, "\xFF"),
                                         std::string(sound).replace(at, 1, "\x7F")}) {
            replace(bytes);
            use();
        }
    }
    replace(sound);
}

TEST(Palette, HasItsGroupsAndTheirComplements) {
    const std::tuple<int, COLORREF, COLORREF> entries[] = {{4, RGB(200, 0, 0), RGB(0, 200, 200)},
                                                           {9, RGB(127, 127, 255), RGB(255, 255, 127)},
                                                           {214, RGB(255, 153, 0), RGB(0, 102, 255)},
                                                           {233, RGB(11, 11, 11), RGB(231, 231, 231)},
                                                           {255, 0, 0}};
    for (const auto& [index, normal, inverted] : entries) {
        InvertPalette();
        EXPECT_EQ(PaletteColor(index), inverted);
        ResetPalette();
        EXPECT_EQ(PaletteColor(index), normal);
    }
    EXPECT_EQ(NearestPaletteIndex(RGB(255, 128, 0)), 214);
}

TEST(Primitives, TurnedTextLiesOnItsLineAndSlidesIntoTheWindow) {
    Canvas canvas(200, 200);
    SetBkColor(canvas.dc, kRed);
    const auto drawnAt = [&](int x, int y, double angle) {
        canvas.Clear();
        DrawRotatedText(canvas.dc, "Church Street", x, y, angle, 200, true);
        return canvas.Inked();
    };
    for (const double angle : {0.0, 0.6, -1.2, std::numbers::pi / 2}) {
        const RECT box = drawnAt(100, 100, angle);
        EXPECT_NEAR(box.left + box.right, 200, 5);
        EXPECT_NEAR(box.top + box.bottom, 200, 5);
    }
    EXPECT_EQ(RectWidth(drawnAt(3, 100, 0)), RectWidth(drawnAt(100, 100, 0)));
    EXPECT_EQ(drawnAt(100, -30, 0), RECT{});
}

TEST(Primitives, DiscsAndArrowheads) {
    Canvas canvas(800, 40);
    FillCircleClipped(canvas.dc, 10, 700, 5);
    EXPECT_EQ(canvas.Inked(), (RECT{690, 0, 711, 16}));
    canvas.Clear();
    DrawArrowHead(canvas.dc, 20, 20, 0, 10);
    EXPECT_EQ(canvas.Inked(), (RECT{12, 16, 31, 25}));
}

TEST(Polygons, KnowWhatLiesInside) {
    const GeoPoint square[] = {{0, 129'000'000}, {0, 500'000}, {1000, 500'000}, {1000, 129'000'000}};
    const std::tuple<int32_t, int32_t, bool> places[] = {
        {500, 129'500'000, true}, {500, 100'000, true}, {500, 1'000'000, false},
        {1000, 7, true},          {0, 500'000, true},   {300, 500'000, true},
        {1001, 7, false},         {-1, 7, false},       {-1, 500'000, false}};
    for (const auto& [lat, lon, inside] : places)
        EXPECT_EQ(PointInPolygon(lat, lon, square), inside) << lat << " " << lon;
    EXPECT_NEAR(PolygonArea(square), 1000 * 1'100'000.0 * kMetresPerUnit * kMetresPerUnit, 1);
    EXPECT_FALSE(PointInPolygon(0, 0, {}));

    const POINT notched[] = {{0, 0}, {10, 0}, {10, 10}, {5, 4}, {0, 10}};
    EXPECT_TRUE(PointInPixelPolygon(2, 4, notched) && PointInPixelPolygon(5, 0, notched));
    EXPECT_FALSE(PointInPixelPolygon(5, 8, notched) || PointInPixelPolygon(-1, 4, notched));
}

TEST(Polygons, OneOfMillionsOfPixelsIsFilledUpToItsEdge) {
    Canvas canvas(4000, 20);
    const ScopedObject brush(canvas.dc, CreateSolidBrush(kRed));
    const POINT triangle[] = {{3500 - 9'000'000, -9'000'000}, {3500 + 9'000'000, 9'000'000}, {-9'000'000, 9'000'000}};
    DrawPixelPolygon(canvas.dc, triangle);
    EXPECT_EQ(canvas.At(3507, 10), kRed);
    EXPECT_EQ(canvas.At(3510, 10), 0u);
    EXPECT_EQ(canvas.At(3513, 10), Canvas::kWhite);
}

class AreaLayer : public testing::Test {
protected:
    AreaLayer() {
        const auto square = [](int from, int to) {
            return std::vector<GeoPoint>{{from, from}, {from, to}, {to, to}, {to, from}};
        };
        TownBlock street{.points = {{1000, 1000}, {1000, 2000}}};
        map = InstallMap(
            {{street}, {{AreaKind::Park, "Green", square(1000, 2000)}, {AreaKind::Water, "Pond", square(1400, 1600)}}},
            "areas");
    }
    int Draw(const std::string& legend, int flags = kDrawAreas, std::vector<RECT>* taken = nullptr) {
        canvas.Clear();
        return DrawPolygonLayers(map, canvas.dc, nullptr, {900, 900, 20, 20}, 60, 60, {0, 0, 60, 60}, legend, flags,
                                 nullptr, taken);
    }

    std::string map;
    Canvas canvas{60, 60};
};

TEST_F(AreaLayer, IsDrawnInTheColoursOfTheLegendAndCanBeBrokenOff) {
    const AreaPolygon pond = *FindAreaPolygonAtPoint(map, 1500, 1500, kInstalledLegend);
    EXPECT_EQ(Draw(kInstalledLegend), 0);
    EXPECT_EQ(canvas.At(30, 30), Legend(kInstalledLegend).Style(StyleIndex(pond.type, pond.subtype)).lineColour);
    EXPECT_EQ(canvas.Inked(), (RECT{5, 5, 56, 56}));
    CreateMapPens();
    Draw("no legend");
    EXPECT_EQ(canvas.At(30, 30), RGB(204, 153, 51));
    std::vector<RECT> taken;  // by the names of the maps drawn so far
    Draw(kInstalledLegend, kDrawAreaNames, &taken);
    EXPECT_FALSE(canvas.IsBlank());
    taken = {{0, 0, 60, 60}};
    Draw(kInstalledLegend, kDrawAreaNames, &taken);
    EXPECT_TRUE(canvas.IsBlank());

    Write("hidden", ByteWriter().Zeros(13 * kLegendRecordCount));
    Draw("hidden");
    EXPECT_TRUE(canvas.IsBlank());
    EXPECT_FALSE(FindAreaPolygonAtPoint(map, 1500, 1500, "hidden"));

    SetMapYieldHook([] { return 2; });
    EXPECT_EQ(Draw(kInstalledLegend), 2);
    EXPECT_TRUE(canvas.IsBlank());
}

TEST_F(AreaLayer, AnswersWhatLiesWhere) {
    EXPECT_EQ(FindAreaPolygonAtPoint(map, 1500, 1500)->name, "Pond");
    EXPECT_FALSE(FindAreaPolygonAtPoint(map, 999, 1500));
    const AreaPolygon park = *FindAreaPolygonAtPoint(map, 1100, 1500);
    EXPECT_EQ(ReadPolygonPoints(map, park.recordNumber).at(2), (GeoPoint{2000, 2000}));
    EXPECT_TRUE(ReadPolygonPoints(map, 2).empty());

    std::string names;
    const auto list = [&](uint32_t offset, const std::string& name) {
        names += name + ReadPolygonRecord(map, offset)->name;
        return false;
    };
    EXPECT_EQ(ForEachPolygonNameInBox(map, 0, 0, 1450, 1450, list), 1);
    EXPECT_EQ(names, "GreenGreenPondPond");
    EXPECT_EQ(ForEachPolygonNameInBox(map, 0, 0, 10, 10, list), 0);
    EXPECT_EQ(ForEachPolygonNameInBox(map, 0, 0, 1450, 1450, [](uint32_t, const std::string&) { return true; }), -1);
}

TEST_F(AreaLayer, AnAreaAcrossLongitude0IsFoundBetweenItsEdges) {
    const int32_t west = kFullTurn - 1000, east = 1000;
    TownBlock street{.points = {{1000, 1000}, {1000, 2000}}};
    map = InstallMap({{street}, {{AreaKind::Park, "Meridian", {{0, west}, {0, east}, {3000, east}, {3000, west}}}}},
                     "meridian");
    for (const int32_t lon : {kFullTurn - 500, 0, 500}) {
        ASSERT_TRUE(FindAreaPolygonAtPoint(map, 1500, lon)) << lon;
        canvas.Clear();
        DrawPolygonLayers(map, canvas.dc, nullptr, {1000, lon, 5, 5}, 60, 60, {0, 0, 60, 60}, kInstalledLegend,
                          kDrawAreas);
        EXPECT_FALSE(canvas.IsBlank()) << lon;
    }
    EXPECT_FALSE(FindAreaPolygonAtPoint(map, 1500, 60'000'000));
}

TEST_F(AreaLayer, SurvivesAnyDamage) {
    for (const char* extension : {".bnd", ".ply", ".pnm"}) {
        WithEveryDamage(map + extension, [&] {
            Draw(kInstalledLegend, kDrawAreas | kDrawAreaNames);
            FindAreaPolygonAtPoint(map, 1500, 1500);
        });
    }
}

// Of 100 units a pixel, from latitude 200 down and from 200 units west of longitude 0.
ByteWriter Definition(int width, int height) {
    return ByteWriter().F64(100).F64(100).U32(200).U32(kFullTurn - 200).U32(0).U16(width).U16(height);
}

std::string RasterSketch(const std::string& path, const MapView& view, int width, int height) {
    Canvas canvas(width, height), second(width, height);
    DrawRasterMap(path, view, width, height, canvas.dc, {0, 0, width, height}, second.dc);
    EXPECT_EQ(second.Sketch(), canvas.Sketch());
    return canvas.Sketch();
}

TEST(RasterMap, EveryKindOfPictureLiesInItsPlace) {
    Write("scan.def", Definition(4, 2));
    EXPECT_EQ(RasterMapBounds("elsewhere\\scan.map"), (MapBounds{200, 0, 200, kFullTurn - 200}));
    const auto bmp = [](int bits, int colours) {
        return ByteWriter().Bytes("BM").Zeros(12).U32(40).U32(4).U32(2).U16(1).U16(bits).Zeros(16).U32(colours).U32(0);
    };
    const std::pair<const char*, ByteWriter> pictures[] = {
        {"scan.map", ByteWriter().U16(4).U16(2).U16(2).Bytes("\x10\xE7\xE7\xE7\xE7\xE7\x10\x10")},
        {"scan.map", ByteWriter().U16(4).U16(2).U16(3).Bytes("\x70\xC0")},
        {"scan.BMP", bmp(4, 2).U32(0).U32(0xFFFFFF).U32(0x0011).U32(0x1101)},
        {"scan.BMP", bmp(24, 0).U24(-1).U24(-1).Zeros(9).U24(-1).U24(-1).U24(-1)}};
    for (const auto& [path, picture] : pictures) {
        Write(path, picture);
        EXPECT_TRUE(CanDrawRasterMap(path));
        EXPECT_EQ(RasterSketch(path, {-100, kFullTurn - 300, 100, 100}, 6, 4), "....../.#..../...##./......");
        EXPECT_EQ(RasterSketch(path, {50, kFullTurn - 150, 50, 50}, 5, 3), "#..../#..../...##");
        EXPECT_EQ(RasterSketch(path, {0, 5000, 100, 100}, 2, 1), "..");
        EXPECT_EQ(RasterSketch(path, {110, kFullTurn - 190, 20, 20}, 2, 2), "##/##") << "inside one row";
        for (const char* damaged : {path, "scan.def"})
            WithEveryDamage(damaged, [&, path = path] { RasterSketch(path, {0, 0, 100, 100}, 2, 2); });
    }
    File("scan.map", FileMode::Append).Write("x");
    EXPECT_FALSE(CanDrawRasterMap("scan.map") || CanDrawRasterMap("nowhere.bmp"));
    EXPECT_EQ(RasterSketch("scan.map", {0, 0, 100, 100}, 2, 2), "../..");
}

TEST(RasterMap, APictureOfTheWholeEarthIsInEveryView) {
    Write("world.def",
          ByteWriter().F64(360'000).F64(360'000).U32(kPoleLatitude).U32(kHalfTurn).U32(0).U16(360).U16(180));
    EXPECT_EQ(RasterMapBounds("world.bmp"), (MapBounds{kPoleLatitude, -kPoleLatitude, kFullTurn, 0}));
}

TEST(RasterMap, ShrinkingTakesTheMean) {
    Write("scan.def", Definition(2, 1));
    Write("scan.map", ByteWriter().U16(2).U16(1).U16(4).U8(kPaletteGreyStart + 2).U8(kPaletteGreyStart + 7));
    Canvas canvas(1, 1);
    DrawRasterMap("scan.map", {100, kFullTurn - 200, 100, 200}, 1, 1, canvas.dc, {0, 0, 1, 1});
    EXPECT_EQ(canvas.At(0, 0), RGB(55, 55, 55));
}

const std::string kDegrees = R"(GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984"],UNIT["Degree",0.0174532925199433]])";

TEST(Shapefile, GridsAndDegreesBecomePositions) {
    ReplaceFile("degrees.prj", kDegrees);
    EXPECT_EQ(ProjectToGeo(*ReadPrjFile("degrees.prj"), -77.5, 38.25), (GeoPoint{13'770'000, 101'700'000}));

    std::string grid =
        R"(PROJCS["Maryland",GEOGCS["NAD83",DATUM["D_North_American_1983"],UNIT["Degree",0.01745]],)"
        R"(PROJECTION["Lambert_Conformal_Conic"],PARAMETER["False_Easting",1312335.958],PARAMETER["False_Northing",0.0],)"
        R"(PARAMETER["Central_Meridian",-77.0],PARAMETER["Standard_Parallel_1",38.3],PARAMETER["Standard_Parallel_2",39.45],)"
        R"(PARAMETER["Latitude_Of_Origin",37.66666666666666],UNIT["Foot",0.3048]])";
    ReplaceFile("grid.prj", grid);
    const ShapeProjection maryland = *ReadPrjFile("grid.prj");
    const GeoPoint place = *ProjectToGeo(maryland, 433'645 / 0.3048, 180'270 / 0.3048);
    EXPECT_NEAR(place.lat, 39.29 * kUnitsPerDegree, 60);
    EXPECT_NEAR(place.lon, (360 - 76.61) * kUnitsPerDegree, 60);
    EXPECT_FALSE(ProjectToGeo(maryland, NAN, 0));

    ReplaceFile("other.prj", grid.replace(grid.find("Lambert"), 23, "Transverse_Mercator"));
    EXPECT_FALSE(ReadPrjFile("other.prj"));
}

void WriteShapefile(uint32_t type, const std::vector<double>& coordinates) {
    ByteWriter shape;
    shape.U32(type);
    if (type != 1) shape.Zeros(32).U32(1).U32(coordinates.size() / 2).U32(0);
    for (const double value : coordinates) shape.F64(value);
    const auto big = [](size_t value) { return __builtin_bswap32(static_cast<uint32_t>(value)); };
    Write("layer.shp", ByteWriter()
                           .U32(big(9994))
                           .Zeros(20)
                           .U32(big((108 + shape.Size()) / 2))
                           .U32(1000)
                           .U32(type)
                           .Zeros(64)
                           .U32(big(1))
                           .U32(big(shape.Size() / 2))
                           .Bytes(shape.bytes));
}

TEST(Shapefile, EachKindIsDrawnInItsPassAndSurvivesDamage) {
    Canvas canvas(100, 100);
    const MapView view{0, 0, 3600, 3600};
    const auto drawn = [&](bool polygonPass) {
        PatBlt(canvas.dc, 0, 0, 100, 100, WHITENESS);
        OpenShapefileWithProjection("layer.shp", canvas.dc, view, 100, 100, {0, 0, 100, 100}, polygonPass);
    };
    LoadPictureLibraries();
    ReplaceFile("default.prj", kDegrees);
    Write("layer.dbf",
          ByteWriter().Zeros(8).U16(65).U16(13).Zeros(20).Text("NAME", 16).U8(12).Zeros(15).Bytes("\r North Depot "));
    WriteShapefile(1, {0.5, 0.5});
    drawn(false);
    EXPECT_TRUE(canvas.IsBlank());
    gProjectionFile = "default.prj";
    drawn(false);
    EXPECT_GT(RectWidth(canvas.Inked()), 50);
    const RECT plain = canvas.Inked();
    gTrackLabelItems[0] = 2;
    AddActiveTrack("North Depot");
    drawn(false);
    EXPECT_EQ(canvas.Inked(), plain) << "a place is no vehicle of the same name";
    WithEveryDamage("layer.dbf", [&] { drawn(false); });

    for (const uint32_t type : {3, 5}) {
        WriteShapefile(type, {0.1, 0.1, 0.9, 0.1, 0.5, 0.9, 0.1, 0.1});
        drawn(type != 5);
        EXPECT_TRUE(canvas.IsBlank());
        drawn(type == 5);
        EXPECT_GT(canvas.Count(type == 5 ? RGB(255, 200, 150) : RGB(0, 0, 255)), 100);
        SetMapYieldHook([] { return 2; });
        drawn(type == 5);
        EXPECT_TRUE(canvas.IsBlank());
        SetMapYieldHook(nullptr);
    }
    WithEveryDamage("layer.shp", [&] { drawn(true); });

    ReplaceFile("layers.lst", "layer,Nowhere,feet\r\n\"layer\",\"Lat/Lon WGS84\",meters\r\n");
    LoadShapefileLayerList("layers.lst");
    canvas.Clear();
    DrawShapefileLayer(canvas.dc, view, 100, 100, {0, 0, 100, 100}, true);
    EXPECT_FALSE(canvas.IsBlank());
}

TEST(SymbolLibrary, GivesPicturesWithTheirRimsByCode) {
    WritePictureLibrary("7\n#\n9\n7\n#.......#\n", "symbols");
    WritePictureLibrary("1\n####\n....\n####\n....\n2\n######\n", "patterns");
    LoadPictureLibraries();
    Canvas canvas(11, 3);
    DrawMask(canvas.dc, 0, 0, FindSymbol(7)->mask, 0);
    DrawMask(canvas.dc, 1, 1, FindSymbol(7)->image, kRed);
    EXPECT_EQ(canvas.Sketch(), "###.....###/#o#.....#o#/###.....###");
    EXPECT_FALSE(FindSymbol(9) || FindSymbol(-1) || FindSymbol(256));
    EXPECT_TRUE(FindPattern(1));
    EXPECT_FALSE(FindPattern(2) || FindPattern(kHollowPatternCode));
    WithEveryDamage("symbols", LoadPictureLibraries);

    std::string many;
    for (int code = 0; code < 256; ++code) many += std::to_string(code) + "\n#\n";
    WritePictureLibrary(many, "symbols");
    LoadPictureLibraries();
    EXPECT_TRUE(FindSymbol(254));
    EXPECT_FALSE(FindSymbol(255));
}

TEST(SymbolLibrary, TheSamplesLoad) {
    InstallPictureLibraries(SourcePath("samples/symbols"));
    LoadPictureLibraries();
    ASSERT_TRUE(FindSymbol(21) && FindPattern(0));
    Canvas canvas(600, 90);
    SetSmoothing(canvas.dc, true);
    gSymbolBitmaps.push_back(gDefaultSymbol);
    for (int x = 5; const SymbolBitmapPair& symbol : gSymbolBitmaps) {
        for (const auto& [y, colour] : {std::pair{5, RGB(0, 200, 80)}, {35, Canvas::kWhite}, {65, RGB(60, 120, 255)}}) {
            EXPECT_TRUE(DrawMask(canvas.dc, x, y, symbol.mask, 0) &&
                        DrawMask(canvas.dc, x + 1, y + 1, symbol.image, colour));
        }
        x += 42;
    }
    canvas.Screenshot("symbols");
}

}  // namespace
