// Draws a row of the diagram, and finds what is drawn at a point of it.
#include "routes/lines/diagram_row.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <ranges>

#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/draw/palette.h"
#include "model/language.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "platform/window.h"
#include "routes/list_rows.h"
#include "routes/local_clock.h"
#include "routes/route_progress.h"

namespace {

constexpr COLORREF kFrame = RGB(255, 128, 0), kBlack = RGB(0, 0, 0), kWhite = RGB(255, 255, 255),
                   kText = RGB(0x1F, 0x29, 0x37);
constexpr COLORREF kGreen = RGB(0, 128, 0), kBlue = RGB(0, 0, 220), kRed = RGB(220, 0, 0), kStopGreen = RGB(0, 176, 0);
constexpr COLORREF kSoonBox = RGB(134, 239, 172), kNoBusBox = RGB(252, 165, 165), kFollowingBox = RGB(102, 173, 253),
                   kSelected = RGB(0xDB, 0xEA, 0xFE);
constexpr int kRailInset = 50, kBusLead = 5, kTextInset = 10;
constexpr int kBoardFont = 20, kNameFont = 14, kSmallFont = 12;
constexpr int kSoonMinutes = 3;
constexpr SIZE kBusSize = {32, 16}, kArrowSize = {16, 16};

// Where the parts of a direction lie, in pixels below the top of the row.
struct RailLayout {
    int rail, stop, arrival, bus, board;
    int names[2];  // in turns
    COLORREF boardColour;
    const char *arrowPicture, *busPicture;
};
constexpr RailLayout kForwardLayout{62, 57, 45, 45, 2, {29, 18}, kGreen, "LEFTBMP", "LEFTBUSBMP"};
constexpr RailLayout kReturnLayout{67, 66, 74, 70, 109, {88, 99}, kBlue, "RIGHTBMP", "RIGHTBUSBMP"};
constexpr int kStopWidth = 7, kStopHeight = 8;

// One direction in one row.
struct Rail {
    const LineDirection& way;
    int direction;
    const RECT& row;
    const RailLayout& layout;

    int Y(int below) const { return row.top + below; }
    int X(double percent, int lead = 0) const {
        const int along = NearestInt((RectWidth(row) - 2 * kRailInset) * percent / 100) + kRailInset + lead;
        return direction == kForward ? row.right - along : row.left + along;
    }
    RECT StopRect(const LineStopRecord& stop) const {
        const int left = X(stop.share) - kStopWidth / 2;
        return {left, Y(layout.stop), left + kStopWidth, Y(layout.stop) + kStopHeight};
    }
    RECT BusRect(int track) const {
        const int left = X(gTrackActivity[track].routeProgress, kBusLead) - kBusSize.cx / 2;
        return {left, Y(layout.bus), left + kBusSize.cx, Y(layout.bus) + kBusSize.cy};
    }
};

std::vector<Rail> ShownRails(const BusLineRecord& line, const DiagramView& view, const RECT& row) {
    std::vector<Rail> rails;
    for (const int direction : {kForward, kReturn})
        if (!line.Direction(direction).stops.empty() && (view.onlyDirection == 0 || view.onlyDirection == direction))
            rails.push_back(
                {line.Direction(direction), direction, row, direction == kForward ? kForwardLayout : kReturnLayout});
    return rails;
}

// The hindmost first.
std::vector<int> BusesOn(const BusLineRecord& line, int direction) {
    std::vector<int> buses;
    const std::string back = line.NameOf(kReturn);
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& bus = gTrackActivity[track];
        if (!bus.lineAssigned || (bus.routeName != line.name && bus.routeName != back)) continue;
        const bool announced = bus.routeDirection == kDepartureAnnounced;
        const int heading = announced                 ? bus.keptDirection
                            : bus.routeDirection != 0 ? bus.routeDirection
                                                      : DirectionOfLine(bus.routeName);
        if (heading == direction && (bus.routeActive > 0 || announced) && bus.routeProgress >= 0 &&
            bus.routeProgress <= 100 && !HasLongLeftRoute(bus) && gTracks[track].kind != kHistoryTrack)
            buses.push_back(track);
    }
    std::ranges::stable_sort(buses, {}, [](int track) { return gTrackActivity[track].routeProgress; });
    return buses;
}

void DrawPicture(HDC dc, const char* name, int left, int top, SIZE size) {
    static std::map<const char*, HBITMAP> pictures;
    HBITMAP& picture = pictures[name];
    if (!picture) picture = LoadBitmap(name, size.cx, size.cy);
    DrawBitmap(dc, left, top, picture);
}

void DrawBoard(HDC dc, const Rail& rail) {
    std::string text = !gDepartureBoardTitle.empty()
                           ? gDepartureBoardTitle
                           : Translate(gHebrew && gAfcMode ? "Next minibus:" : "Next Departure:");
    if (rail.way.nextDeparture > 0)
        text += Format(" %s    -%s-", HourAndMinute(ToLocalClock(rail.way.nextDeparture)), rail.way.nextVehicle);
    RECT room{rail.row.left + kTextInset, rail.Y(rail.layout.board), rail.row.right - kTextInset,
              rail.Y(rail.layout.board) + kBoardFont};
    SetTextColor(dc, rail.layout.boardColour);
    DrawText(dc, text, -1, &room,
             DT_SINGLELINE | (rail.direction == kForward ? DT_RIGHT : DT_LEFT) | (gHebrew ? DT_RTLREADING : DT_LEFT));
}

void DrawTitle(HDC dc, const RECT& row, const BusLineRecord& line) {
    RECT room{row.left + kTextInset, row.top + kForwardLayout.board, (row.left + row.right) / 2,
              row.top + kForwardLayout.board + kBoardFont};
    SetTextColor(dc, kText);
    DrawText(dc, line.title.empty() ? line.name : line.title, -1, &room,
             DT_SINGLELINE | DT_END_ELLIPSIS | (HasHebrewLetter(line.title) ? DT_RTLREADING : DT_LEFT));
}

std::string StopLabel(const LineStopRecord& stop, const DiagramView& view) {
    const std::string name = view.names || (stop.flags & kNamedInDiagram) ? stop.name : "";
    if (!view.numbers || stop.number.empty()) return name;
    return name.empty() ? stop.number : stop.number + ' ' + name;
}

// Where they crowd, in two lines by turns, each name as wide as its neighbours in that line leave room for.
void DrawStopNames(HDC dc, const Rail& rail, const DiagramView& view) {
    std::vector<std::pair<int, std::string>> labels;
    for (const LineStopRecord& stop : rail.way.stops)
        if (std::string label = StopLabel(stop, view);
            !label.empty() && (stop.diagramStop || (stop.flags & kNamedInDiagram)))
            labels.emplace_back(rail.X(stop.share), std::move(label));
    std::vector<int> widths;
    size_t lines = 1;
    for (size_t i = 0; i < labels.size(); ++i) {
        widths.push_back(GetTextExtent(dc, labels[i].second).cx + 2);
        if (i > 0 && std::abs(labels[i].first - labels[i - 1].first) < std::max(widths[i], widths[i - 1]) + 4)
            lines = 2;
    }
    SetTextColor(dc, kText);
    for (size_t i = 0; i < labels.size(); ++i) {
        const auto& [x, label] = labels[i];
        int width = widths[i];
        for (const size_t other : {i - 2, i + 2})
            if (other < labels.size()) width = std::min(width, std::abs(labels[other].first - x) - 4);
        const int left =
            std::max(std::min(x - width / 2, rail.row.right - kTextInset - width), rail.row.left + kTextInset);
        RECT room{left, rail.Y(rail.layout.names[i % lines]), left + width,
                  rail.Y(rail.layout.names[i % lines]) + kNameFont};
        if (width > kNameFont)
            DrawText(dc, label, -1, &room,
                     DT_SINGLELINE | DT_END_ELLIPSIS | (HasHebrewLetter(label) ? DT_RTLREADING : DT_LEFT));
    }
}

// Returns its right edge.
int DrawBox(HDC dc, int left, int top, int height, const std::string& text, COLORREF ground) {
    RECT box{left, top, left + GetTextExtent(dc, text).cx + 6, top + height};
    const ScopedObject brush(dc, CreateSolidBrush(ground));
    Rectangle(dc, box.left, box.top, box.right, box.bottom);
    DrawText(dc, text, -1, &box, DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOCLIP);
    return box.right;
}

void DrawArrivals(HDC dc, const Rail& rail, int mode) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, GetSysColor(COLOR_GRAYTEXT)));
    SetTextColor(dc, kBlack);
    for (const LineStopRecord& stop : rail.way.stops) {
        if (!stop.diagramStop) continue;
        std::vector<std::pair<std::string, COLORREF>> boxes;
        const auto add = [&](int minutes, COLORREF ground) {
            boxes.emplace_back(minutes < kNoBusExpected ? std::to_string(minutes) : "99999",
                               minutes < kNoBusExpected ? ground : kNoBusBox);
        };
        if (mode & 1) add(stop.nextArrival, stop.nextArrival < kSoonMinutes ? kSoonBox : kWhite);
        if (mode & 2) add(stop.followingArrival, kFollowingBox);
        int left = rail.X(stop.share);
        for (const auto& box : boxes) left -= GetTextExtent(dc, box.first).cx / 2 + 3;
        for (const auto& [text, ground] : boxes)
            left = DrawBox(dc, left, rail.Y(rail.layout.arrival), kSmallFont, text, ground);
    }
}

struct ShownBus {
    int track;
    RECT picture, label = {};
};

std::string LabelText(int track) {
    const TrackActivity& bus = gTrackActivity[track];
    const bool offSchedule = bus.offScheduleFlag == kLate || bus.offScheduleFlag == kEarly;
    const std::string& name = gTracks[track].name;
    return offSchedule ? Format("%s(%d)", name, std::abs(int64_t{bus.minutesOffSchedule})) : name;
}

// The label follows its bus, but keeps within the row. Where buses crowd, it lies above its own, or below.
RECT LabelRect(HDC dc, const Rail& rail, const ShownBus& bus, const std::vector<RECT>& taken) {
    constexpr int kMostMoves = 2, kLabelGap = 6;  // which leaves the minutes of its stop in sight
    RECT place = bus.picture;
    InflateRect(&place, kLabelGap, 0);
    const int width = GetTextExtent(dc, LabelText(bus.track)).cx + 6;
    const bool fitsRight = place.right + width<rail.row.right - 2, fitsLeft = place.left - width> rail.row.left + 2;
    const bool onRight = rail.direction == kForward ? fitsRight : !fitsLeft;
    const int left = onRight ? place.right : place.left - width;
    RECT label{left, place.top, left + width, place.top + kBusSize.cy - 1};
    const auto covers = [&](const RECT& other) {
        RECT common;
        return IntersectRect(&common, &label, &other);
    };
    for (int moves = 0; moves < kMostMoves && std::ranges::any_of(taken, covers); ++moves)
        OffsetRect(&label, (place.left + place.right - label.left - label.right) / 2,
                   rail.direction == kForward ? -kBusSize.cy : kBusSize.cy);
    return label;
}

// In the order in which they are drawn: all pictures, then all labels.
std::vector<ShownBus> PlaceBuses(HDC dc, const Rail& rail, const BusLineRecord& line) {
    const ScopedObject font(dc, CreateFont(kNameFont, FW_BOLD));
    std::vector<ShownBus> buses;
    std::vector<RECT> taken;
    for (const int track : BusesOn(line, rail.direction)) {
        buses.push_back({track, rail.BusRect(track)});
        taken.push_back(buses.back().picture);
    }
    for (ShownBus& bus : buses) {
        bus.label = LabelRect(dc, rail, bus, taken);
        taken.push_back(bus.label);
    }
    return buses;
}

void DrawLabel(HDC dc, const ShownBus& shown) {
    const TrackActivity& bus = gTrackActivity[shown.track];
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, ScheduleColour(bus)));
    SetTextColor(dc, bus.offScheduleFlag == kOnTime ? ScheduleColour(bus) : kWhite);
    DrawBox(dc, shown.label.left, shown.label.top, RectHeight(shown.label), LabelText(shown.track),
            bus.offScheduleFlag == kOnTime ? kWhite : ScheduleColour(bus));
}

// Whose label or picture is seen at the point, or -1.
int FindBusAt(const Rail& rail, const BusLineRecord& line, POINT point) {
    const HDC dc = GetDC(nullptr);
    const std::vector<ShownBus> buses = PlaceBuses(dc, rail, line);
    ReleaseDC(nullptr, dc);
    for (const auto part : {&ShownBus::label, &ShownBus::picture})
        for (const ShownBus& bus : std::views::reverse(buses))
            if (PtInRect(&(bus.*part), point)) return bus.track;
    return -1;
}

void DrawGround(HDC dc, const RECT& row, bool selected) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 4, kFrame));
    const ScopedObject brush(dc, CreateSolidBrush(selected ? kSelected : PaletteColor(gTrackListBackColor)));
    Rectangle(dc, row.left, row.top, row.right + 1, row.bottom + 1);
    for (const RailLayout* layout : {&kForwardLayout, &kReturnLayout})
        FillSolidRect(
            dc, {row.left + kRailInset, row.top + layout->rail, row.right - kRailInset, row.top + layout->rail + 2},
            kBlack);
}

}  // namespace

void DrawDiagramRow(HDC dc, const RECT& row, const BusLineRecord& line, const DiagramView& view, bool selected) {
    if (line.Direction(kForward).stops.empty() && line.Direction(kReturn).stops.empty()) return;
    const ScopedDCState state(dc);
    IntersectClipRect(dc, row.left, row.top, row.right, row.bottom);
    SetBkMode(dc, TRANSPARENT);
    DrawGround(dc, row, selected);
    const ScopedObject boardFont(dc, CreateFont(kBoardFont, FW_BOLD));
    DrawTitle(dc, row, line);

    for (const Rail& rail : ShownRails(line, view, row)) {
        DrawBoard(dc, rail);
        DrawPicture(dc, rail.layout.arrowPicture, rail.X(100, 2 * kArrowSize.cx + 4) - kArrowSize.cx / 2,
                    rail.Y(rail.layout.stop + kStopHeight / 2) - kArrowSize.cy / 2, kArrowSize);
        for (const LineStopRecord& stop : rail.way.stops)
            if (stop.diagramStop)
                FillSolidRect(dc, rail.StopRect(stop), stop.flags & kAnnouncedStop ? kRed : kStopGreen);

        const ScopedObject nameFont(dc, CreateFont(kNameFont));
        DrawStopNames(dc, rail, view);
        const std::vector<ShownBus> buses = PlaceBuses(dc, rail, line);
        for (const ShownBus& bus : buses)
            DrawPicture(dc, rail.layout.busPicture, bus.picture.left, bus.picture.top, kBusSize);
        // In front of the bus that stands at the stop.
        const ScopedObject smallFont(dc, CreateFont(kSmallFont));
        if (view.arrivalMode != 0) DrawArrivals(dc, rail, view.arrivalMode);
        const ScopedObject busFont(dc, CreateFont(kNameFont, FW_BOLD));
        for (const ShownBus& bus : buses) DrawLabel(dc, bus);
    }
}

std::optional<DiagramItem> FindDiagramItem(const BusLineRecord& line, const DiagramView& view, const RECT& row,
                                           POINT point) {
    for (const Rail& rail : ShownRails(line, view, row)) {
        if (const int track = FindBusAt(rail, line, point); track >= 0) {
            const TrackActivity& bus = gTrackActivity[track];
            return DiagramItem{Format("%s  %ld %.0lf(KM)", gTracks[track].name, bus.listNumber,
                                      TravelledDistance(bus, rail.direction) / 1000.0),
                               track};
        }
        for (const LineStopRecord& stop : rail.way.stops) {
            RECT reach = rail.StopRect(stop);
            InflateRect(&reach, 3, 4);
            OffsetRect(&reach, 0, rail.direction == kForward ? -4 : 4);
            if (stop.diagramStop && PtInRect(&reach, point))
                return DiagramItem{
                    Format("%s %.0lf(KM)", stop.name, stop.distance / 1000), -1, {stop.latitude, stop.longitude}};
        }
    }
    return {};
}
