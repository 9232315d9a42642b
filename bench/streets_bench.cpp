// Drawing and searching a town of 11,000 blocks: the street list that KTZ_BENCH_TOWN names (its path without
// ".streets"), else a generated grid.
#include <QImage>
#include <QPainter>
#include <cstdlib>
#include <fstream>
#include <random>

#include "base/byte_writer.h"
#include "bench/figure.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/version2/lookup.h"
#include "mapengine/version3/lookup.h"
#include "mapengine/version3/reverse_lookup.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "samples/mapwriter/map_style.h"
#include "samples/mapwriter/map_writer.h"
#include "tests/support/map_canvas.h"

namespace {

constexpr int kWidth = 1280;
constexpr int kHeight = 900;

Town GridTown(int streets = 75) {
    const auto crossing = [](int row, int column) {
        return GeoPoint{14'110'000 + row * 260 + column * 9, 102'010'000 + column * 470 - row * 11};
    };
    Town town;
    for (bool avenue : {false, true}) {
        for (int street = 0; street < streets; ++street) {
            for (uint32_t at = 0; int(at) + 1 < streets; ++at) {
                town.blocks.push_back({.roadClass = RoadClass(street % 4 == 0 ? 2 + street % 3 : 5),
                                       .name = "Number " + std::to_string(street) + (avenue ? " Ave" : " St"),
                                       .houses = {{{100 * at + 1, 100 * at + 39}, {100 * at + 2, 100 * at + 40}}},
                                       .cities = {"Town " + std::to_string(at / 20), ""},
                                       .points = {avenue ? crossing(at, street) : crossing(street, at),
                                                  avenue ? crossing(at + 1, street) : crossing(street, at + 1)}});
            }
        }
    }
    return town;
}

// Installed with a legend that shows every street and its name at every scale.
struct BigTown {
    BigTown() {
        const char* named = std::getenv("KTZ_BENCH_TOWN");
        town = named ? ReadTown(named) : GridTown();
        path = InstallMap(town, "big");
        LegendEntries legend = StandardLegend();
        for (auto& [index, entry] : legend) entry.style.visibility = kAlwaysVisible;
        WriteLegend(kInstalledLegend, legend);
        box = *MapBoundsFromBnd(path);
        Sleep(50);  // files that have just been written are read again at every use
    }

    GeoPoint Centre() const { return {(box.north + box.south) / 2, (box.east + box.west) / 2}; }

    // The width of the view around the centre that shows so many blocks.
    double MetresFor(size_t blocks) const {
        for (double metres = 500;; metres += 100) {
            MapView view;
            SetViewScale(view, kWidth, kHeight, metres, Centre().lat, Centre().lon);
            const MapBounds shown = BoxOfPixels(view, kWidth, kHeight, {0, 0, kWidth, kHeight});
            const auto inside = [&](const TownBlock& block) {
                return shown.Contains(block.points[0].lat, block.points[0].lon);
            };
            if (size_t(std::ranges::count_if(town.blocks, inside)) >= std::min(blocks, town.blocks.size()))
                return metres;
        }
    }

    Town town;
    std::string path;
    MapBounds box;
};

struct ToolkitLine {
    QPolygon points;
    StreetStyleRecord style;
};

std::vector<ToolkitLine> LinesInView(const BigTown& map, const MapCanvas& canvas) {
    std::vector<ToolkitLine> lines;
    const MapBounds view = BoxOfPixels(canvas.drawing.view, kWidth, kHeight, canvas.drawing.update);
    EnumerateMapStreets(map.path, kInstalledLegend, view, 0,
                        [&](auto, auto&, const StreetPart& part, const StreetStyleRecord& style) {
                            lines.push_back({{}, style});
                            for (GeoPoint point : part.Points())
                                lines.back().points << QPoint(canvas.PixelOf(point).x, canvas.PixelOf(point).y);
                            return false;
                        });
    return lines;
}

void DrawWithToolkit(QImage& image, const std::vector<ToolkitLine>& lines) {
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    for (bool casing : {true, false}) {
        for (const auto& [points, style] : lines) {
            const bool railway = style.streetClass == kRailwayClass;
            if (railway && !casing) continue;
            const int width = railway ? 1 : style.widthCode == 0 ? (casing ? 12 : 10) : (casing ? 14 : 8);
            const QPen pen(QColor(casing ? style.lineColour : style.centreColour), width, Qt::SolidLine, Qt::RoundCap,
                           Qt::RoundJoin);
            if (painter.pen() != pen) painter.setPen(pen);
            painter.drawPolyline(points);
        }
    }
}

void DrawStreets(benchmark::State& state, const std::string& what, size_t blocks) {
    const BigTown map;
    MapCanvas canvas(kWidth, kHeight, map.Centre(), map.MetresFor(blocks));
    const std::vector<ToolkitLine> lines = LinesInView(map, canvas);
    QImage image(kWidth, kHeight, QImage::Format_RGB32);
    double ours = 1e9, toolkit = 1e9;
    for (auto _ : state) {
        const Stopwatch first;
        canvas.Draw(map.path, kInstalledLegend);
        ours = std::min(ours, first.Milliseconds());
        const Stopwatch second;
        DrawWithToolkit(image, lines);
        toolkit = std::min(toolkit, second.Milliseconds());
    }
    AtMost("Streets with names against the bare lines, " + what, ours / toolkit, 1.5, "x QPainter");
    ForInterest("    the time of that drawing", ours, "ms");
}
BENCHMARK_CAPTURE(DrawStreets, town, "whole town", SIZE_MAX)->Iterations(5);
BENCHMARK_CAPTURE(DrawStreets, district, "2,500 blocks", 2500)->Iterations(10);

void AddressAtPoint(benchmark::State& state) {
    const BigTown map;
    std::mt19937 random(1);
    std::vector<double> times;
    for (auto _ : state) {
        const GeoPoint near = map.town.blocks[random() % map.town.blocks.size()].points[0];
        const int32_t lat = near.lat + random() % 200 - 100, lon = near.lon + random() % 200 - 100;
        const Stopwatch watch;
        const bool found = FindAddressAtPoint(map.path, lat, lon, 60, kInstalledLegend, false).has_value();
        times.push_back(watch.Microseconds());
        if (!found) return state.SkipWithError("no street near a street");
    }
    std::ranges::sort(times);
    AtMost("Address at a point, median", times[times.size() / 2], 50, "us");
}
BENCHMARK(AddressAtPoint)->Iterations(20'000);

// The mean time, as the grid over a cell is built at its first use.
double MicrosecondsOfVersion2(int streets) {
    const Town town = GridTown(streets);
    const std::string map = InstallMap(town, "grid" + std::to_string(streets), 2);
    Sleep(50);
    std::mt19937 random(1);
    const auto lookUp = [&](int count) {
        const Stopwatch watch;
        for (int i = 0; i < count; ++i) {
            const GeoPoint near = town.blocks[random() % town.blocks.size()].points[0];
            benchmark::DoNotOptimize(FindAddressAtPointV2(map, near.lat + 30, near.lon + 30, 60));
        }
        return watch.Microseconds() / count;
    };
    lookUp(1000);
    return lookUp(20'000);
}

void Version2AddressAtPoint(benchmark::State& state) {
    for (auto _ : state) {
        const double town = MicrosecondsOfVersion2(75), country = MicrosecondsOfVersion2(350);
        AtMost("Address on a version-2 map of 245,000 blocks", country / town, 3, "x one of 11,000");
        ForInterest("    its time", country, "us");
    }
}
BENCHMARK(Version2AddressAtPoint)->Iterations(1);

void StreetList(benchmark::State& state) {
    const BigTown map;
    const Stopwatch watch;
    for (auto _ : state) {
        const uint32_t city[] = {1};
        StreetNameWalk walk(map.path, "");
        while (const auto name = walk.Next()) StreetInCities(map.path, *name, city, 0);
    }
    AtMost("Street list of the whole town, sorted into one city and the rest", watch.Milliseconds(), 100, "ms");
}
BENCHMARK(StreetList)->Iterations(1);

// The town over and over, on a square of cells with the town itself in the middle: the points of a chunk count from the
// corner of its cell.
std::string WriteCountry(const std::string& town, const std::string& name) {
    constexpr size_t kBytes = 300 << 20;
    const MapIndex index(OpenMapFile(town + ".index"));
    const MapFile streets = OpenMapFile(town + ".streets");
    const MapBounds box = index.Box();
    const int rows = MapCellOf(box.north) - MapCellOf(box.south) + 1,
              columns = MapCellOf(box.east) - MapCellOf(box.west) + 1;
    const int across = int(std::sqrt(kBytes / streets.Bytes().size())) + 1, first = -across / 2,
              last = first + across - 1;

    const std::string path = "maps/" + name;
    File lines(path + ".streets", FileMode::Create);
    ByteWriter records;
    records.CString(kMap3Magic)
        .U32(box.north + last * rows * kMapCellSize)
        .U32(box.south + first * rows * kMapCellSize);
    records.U32(box.east + last * columns * kMapCellSize).U32(box.west + first * columns * kMapCellSize);
    for (int row = first * rows; row < (last + 1) * rows; ++row) {
        for (int east = first; east <= last; ++east) {
            const int inTown = (row - first * rows) % rows;
            for (size_t number = 0; number < index.ChunkCount(); ++number) {
                const MapIndexRecord chunk = index.Record(number);
                if (chunk.latCell != MapCellOf(box.south) + inTown) continue;
                records.U16(chunk.latCell - inTown + row).U16(chunk.lonCell + east * columns).U8(chunk.style);
                records.U32(lines.Position() | chunk.style >> 8 << 29)
                    .U32(chunk.cities[0])
                    .U32(chunk.cities[1])
                    .U32(0)
                    .U32(0);
                lines.Write(AsText(streets.Bytes().subspan(chunk.offset, chunk.end - chunk.offset)));
            }
        }
    }
    records.U16(INT16_MAX).U16(0).U8(0).U32(lines.Position()).U32(0).U32(0).U32(0).U32(0);
    ReplaceFile(path + ".index", AsText(records.bytes));
    CopyFile(town + ".names", path + ".names");
    return path;
}

double OwnMegabytes() {
    double size = 0, resident = 0, shared = 0;
    std::ifstream("/proc/self/statm") >> size >> resident >> shared;
    return ResidentMegabytes() * (resident - shared) / resident;
}

void WholeCountry(benchmark::State& state) {
    const BigTown map;
    const std::vector countries{WriteCountry(map.path, "north"), WriteCountry(map.path, "south")};
    const std::vector towns{map.path, map.path};
    Sleep(50);
    MapCanvas canvas(kWidth, kHeight, map.Centre(), 1600);
    const auto describe = [&](const std::vector<std::string>& maps, GeoPoint point) {
        for (const std::string& path : maps)
            FindAddressAtPoint(path, point.lat, point.lon, 60, kInstalledLegend, false);
    };
    const auto redraw = [&](const std::vector<std::string>& maps) {
        for (const std::string& path : maps) canvas.Draw(path, kInstalledLegend);
    };
    const auto best = [](const auto& work) {
        double least = 1e9;
        for (int i = 0; i < 20; ++i) {
            const Stopwatch watch;
            work();
            least = std::min(least, watch.Milliseconds());
        }
        return least;
    };
    for (auto _ : state) {
        const double describing = best([&] { describe(towns, map.Centre()); }), drawing = best([&] { redraw(towns); });
        const double memory = OwnMegabytes();
        const Stopwatch first;
        describe(countries, map.Centre());
        redraw(countries);
        AtMost("Two maps of 300 MB: first look", first.Milliseconds(), 300, "ms");
        AtMost("    address at a point", best([&] { describe(countries, map.Centre()); }) / describing, 3,
               "x the town");
        AtMost("    redraw", best([&] { redraw(countries); }) / drawing, 3, "x the town");
        const MapBounds all = *MapBoundsFromBnd(countries[0]);
        for (int32_t lat = all.south; lat < all.north; lat += 3 * kMapCellSize)
            for (int32_t lon = all.west; lon < all.east; lon += 3 * kMapCellSize) describe(countries, {lat, lon});
        AtMost("    own memory after addresses all over them", OwnMegabytes() - memory, 100, "MB");
    }
}
BENCHMARK(WholeCountry)->Iterations(1);

}  // namespace
