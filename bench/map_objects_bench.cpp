// 50,000 icons and 5,000 shapes, of which a thousand are in view.
#include <cmath>
#include <numbers>
#include <random>

#include "base/byte_writer.h"
#include "base/scan.h"
#include "bench/figure.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/tables/icon_sources.h"
#include "mapobjects/tables/shape_sources.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/view/file_choosers.h"
#include "tests/support/map_objects.h"

namespace {

constexpr int kIcons = 50'000, kShapes = 5'000, kInView = 1'000, kCorners = 12;

// Evenly over a field of so many views that the middle one gets its share.
POINT Anywhere(std::mt19937& random) {
    const double views = std::sqrt(double(kIcons + kShapes) / kInView);
    std::uniform_real_distribution<double> place((1 - views) / 2, (1 + views) / 2);
    return {int(place(random) * gViewWidth), int(place(random) * gViewHeight)};
}

void WriteObjects(std::mt19937& random) {
    RecordTable<ClientObjectRecord> icons;
    for (int i = 0; i < kIcons; ++i)
        icons.push_back(MakeClientObject(MapPointAt(Anywhere(random)), random(), i % 9, Format("Customer %d", i)));
    SaveRecordTable(icons, "client.idb");

    RecordTable<ShapeRecord> shapes;
    File points = OpenOrCreateDataFile("client.crd");
    for (int i = 0; i < kShapes; ++i) {
        const POINT middle = Anywhere(random);
        const int radius = 20 + random() % 40;
        ShapeRecord& shape =
            shapes.emplace_back(ShapeRecord{{}, uint32_t(i % 9) << 24 | uint32_t(random() >> 8), "PCRL"[i % 4]});
        std::vector<GeoPoint> ring;
        const int corners = shape.kind == 'P' ? kCorners : 2;
        for (int corner = 0; corner < corners; ++corner) {
            const double angle = std::numbers::pi * (2.0 * corner / corners + 0.25);
            ring.push_back(
                MapPointAt({middle.x + int(radius * std::cos(angle)), middle.y + int(radius * std::sin(angle))}));
        }
        SetFieldText(shape.name, Format("Zone %d", i));
        StoreRecordPoints(points, shape, ring);
    }
    SaveRecordTable(shapes, "client.sdb");
}

void MapObjects(benchmark::State& state) {
    InstallSamplePictures();
    InstallSampleTown();
    RunningProgram program({.realClock = true});
    std::mt19937 random(1);
    WriteObjects(random);
    const Stopwatch opening;
    OpenClientObjectDb();
    OpenSegmentDb();
    ForInterest("50,000 icons and 5,000 shapes opened", opening.Milliseconds(), "ms");
    PumpMessages();

    const double processor = ProcessorSeconds();
    const Stopwatch painting;
    for (auto _ : state) {
        RedrawBaseMap();
        UpdateWindow(gMainWindow);
    }
    AtMost("Map redrawn with 1,000 of them in view", painting.Milliseconds() / state.iterations(), 50, "ms");
    ForInterest("    processor time of that", (ProcessorSeconds() - processor) * 1e3 / state.iterations(), "ms");

    constexpr int kClicks = 1000;
    const Stopwatch clicking;
    for (int i = 0; i < kClicks; ++i) {
        const POINT pixel = Anywhere(random);
        benchmark::DoNotOptimize(LoadIconsInRange(BoxAroundPixel(pixel, 15)));
        benchmark::DoNotOptimize(QueryShapesAt(MapPointAt(pixel)));
    }
    AtMost("A click finds its icon or shape", clicking.Milliseconds() / kClicks, 1, "ms");

    const Stopwatch saving;
    InsertClientObject({gObjectFileName, "One more", 0, 255, MarkedPoint()});
    ForInterest("Icon saved beside 50,000 others", saving.Milliseconds(), "ms");
}
BENCHMARK(MapObjects)->Iterations(20);

// Lines of 8 points in degrees, all over the south.
void WriteShapefile(const std::string& name, int shapes) {
    constexpr int kPoints = 8, kContent = 48 + kPoints * 16;
    const auto big = [](uint32_t value) { return __builtin_bswap32(value); };
    ByteWriter file;
    file.U32(big(9994)).Zeros(20).U32(big((100 + shapes * (8 + kContent)) / 2)).U32(1000).U32(3).Zeros(64);
    for (int shape = 0; shape < shapes; ++shape) {
        file.U32(big(shape + 1)).U32(big(kContent / 2)).U32(3).Zeros(32).U32(1).U32(kPoints).U32(0);
        for (int point = 0; point < kPoints; ++point)
            file.F64(shape % 360 - 180 + 0.1 * point).F64(-80 + shape / 360 * 0.1);
    }
    ReplaceFile(name + ".shp", AsText(file.bytes));
    ReplaceFile(name + ".prj", R"(GEOGCS["WGS",DATUM["D_WGS_1984"],UNIT["Degree",0.0174532925199433]])");
}

void ShapesOutsideTheView(benchmark::State& state) {
    InstallSampleTown();
    RunningProgram program({.realClock = true});
    WriteShapefile("many", 200'000);
    Sleep(50);
    const auto redraw = [](const char* shapefile) {
        gShapefilePath = shapefile;
        double least = HUGE_VAL;
        for (int i = 0; i < 50; ++i) {
            const Stopwatch watch;
            RedrawBaseMap();
            UpdateWindow(gMainWindow);
            least = std::min(least, watch.Milliseconds());
        }
        return least;
    };
    for (auto _ : state) {
        const double without = redraw("");
        AtMost("Map redrawn with 200,000 shapes of a shapefile outside the view", redraw("many.shp") / without, 1.2,
               "x without");
    }
}
BENCHMARK(ShapesOutsideTheView)->Iterations(1);

}  // namespace
