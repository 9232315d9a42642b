// Draws symbols with a contrasting outline, in the colour of a track's state, with their labels and marks.
#include "mapobjects/symbols/track_symbols.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/scan.h"
#include "mapengine/draw/colours.h"
#include "mapengine/draw/palette.h"
#include "mapengine/draw/symbol_library.h"
#include "model/lifetime.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/window.h"

const BelongsToOperator kOwner{gSmallTrackSymbols};

namespace {

constexpr COLORREF kGreen = RGB(0, 255, 0), kBlue = RGB(0, 0, 255), kViolet = RGB(224, 176, 255),
                   kPaleYellow = RGB(255, 255, 100), kLabelEdge = RGB(100, 116, 139);

constexpr int kSmallSymbol = 21;
constexpr int kLabelPadding = 3;
constexpr int kRingGap = 5, kMarksReach = 8;  // pixels beyond the symbol
constexpr uint8_t kScheduleStates = 4;        // on time, late, early, off the route

SymbolBitmapPair gStopMarkSymbol;

const SymbolBitmapPair& LibrarySymbol(int symbol) {
    const SymbolBitmapPair* found = symbol >= 0 && symbol <= UINT8_MAX ? FindSymbol(symbol) : nullptr;
    return found ? *found : gDefaultSymbol;
}

COLORREF RouteColour(const TrackActivity& activity, COLORREF colour) {
    constexpr COLORREF kBySchedule[kScheduleStates] = {kGreen, kRed, kBlue, kViolet};
    if (activity.routeActive == 0) return kWhite;
    if (activity.routeActive != 1) return colour;
    if (activity.routeDirection == 'd') return kWhite;
    if (!activity.routeNear) return kViolet;
    return activity.offScheduleFlag < kScheduleStates ? kBySchedule[activity.offScheduleFlag] : colour;
}

// The organisation's colours, by a status code from 1 to 10.
COLORREF StatusColour(const TrackActivity& activity, COLORREF colour) {
    constexpr int kParked = 1, kIdle = 3, kHasTasks = 4, kBySchedule[kScheduleStates] = {5, 7, 6, 8};
    const auto of = [](int code) { return gStatusColours[code - 1]; };
    const int manual = activity.manualStatus;
    if (manual == 2 || manual == 9 || manual == 10) return of(manual);
    const PositionFix fix = activity.CurrentFix();
    if (activity.HasFix() && gIsParkingPlace && gIsParkingPlace(fix.latitude, fix.longitude)) return of(kParked);
    if (activity.routeActive == 0) return of(activity.openTasks > 0 ? kHasTasks : kIdle);
    return activity.offScheduleFlag < kScheduleStates ? of(kBySchedule[activity.offScheduleFlag]) : colour;
}

COLORREF StateColour(const TrackActivity& activity, COLORREF colour) {
    constexpr COLORREF kByDeviation[] = {kGreen, kRed, kBlue, kGreen, kGreen, kBlue};
    const uint8_t deviation = activity.routeColourState;  // 0 while nothing has told one
    if (gWideRouteTolerance && deviation > 0 && deviation < std::size(kByDeviation)) return kByDeviation[deviation];
    if (gTrackColorMode > 0 && activity.groupColor != 0) return PaletteColor(activity.groupColor);
    if (!gGatewayLoggedIn || gStateColouringOff) return colour;
    return gLineDiagramOption ? StatusColour(activity, colour) : RouteColour(activity, colour);
}

RECT CentredRect(HBITMAP bitmap, int x, int y) {
    const SIZE size = GetBitmapSize(bitmap);
    return {x - size.cx / 2, y - size.cy / 2, x - size.cx / 2 + size.cx, y - size.cy / 2 + size.cy};
}

// Returns the first row below the outline.
int DrawSymbol(HDC dc, const SymbolBitmapPair& symbol, int x, int y, COLORREF colour) {
    const RECT outline = CentredRect(symbol.mask, x, y), image = CentredRect(symbol.image, x, y);
    DrawMask(dc, outline.left, outline.top, symbol.mask, IsDarkColour(colour) ? kWhite : kBlack);
    DrawMask(dc, image.left, image.top, symbol.image, colour);
    ++gDrawnSymbolCount;
    return outline.bottom;
}

void DrawSelectionRing(HDC dc, int x, int y, int radius) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 2, kRed));
    const ScopedSelect brush(dc, GetStockObject(NULL_BRUSH));
    const bool smooth = SetSmoothing(dc, true);
    Ellipse(dc, x - radius, y - radius, x + radius + 1, y + radius + 1);
    SetSmoothing(dc, smooth);
}

void DrawPlate(HDC dc, RECT plate, COLORREF edge, COLORREF face) {
    FillSolidRect(dc, plate, edge);
    InflateRect(&plate, -1, -1);
    FillSolidRect(dc, plate, face);
}

// The gateway track of this name, or -1. Mostly it is the one being drawn, which saves the search.
int NamedTrack(const std::string& label, int track) {
    if (IsTrack(track) && gTracks[track].kind == kGatewayTrack && gTracks[track].name == label) return track;
    return label.empty() || track == kNeverATrack ? -1 : FindTrackByName(label, kGatewayTrack);
}

void LayOutLabel(HDC dc, LabelledSymbol& symbol, const std::string& label, int track, int named) {
    const bool isTrack = IsTrack(track);
    int top = CentredRect(symbol.picture->mask, symbol.at.x, symbol.at.y).bottom;
    // The label makes way for a heading arrow that points down.
    if (const auto angle = isTrack ? HeadingAngle(gTrackActivity[track]) : std::nullopt)
        top = std::max(top, symbol.at.y + static_cast<int>(std::sin(*angle) * kHeadingLength) + 3);

    const char letter = isTrack ? gTrackActivity[track].arrowLetter : 0;
    symbol.text = letter ? Format("%s->%c ", label, letter) : named >= 0 ? BuildTrackLabelText(named) : label;
    symbol.rightToLeft = !letter && (static_cast<uint8_t>(label[0]) >= 0x80 || (isTrack && named < 0));
    symbol.face = isTrack ? kPaleYellow : kWhite;
    const SIZE size = GetTextExtent(dc, symbol.text);
    const int left = symbol.at.x - size.cx / 2;
    symbol.plate = {left - kLabelPadding, top, left + size.cx + kLabelPadding, top + size.cy + 2};
    if (letter) gWidestLabel = std::max(gWidestLabel, size.cx);
}

bool IsCurrentRow(const DRAWITEMSTRUCT& item, UINT state) {
    return (item.itemState & state) && item.itemID == SendMessage(item.hwndItem, LB_GETCURSEL);
}

void DrawNumberedSymbol(const DRAWITEMSTRUCT& item, const std::string& number, COLORREF colour) {
    const RECT& rect = item.rcItem;
    if (int symbol = 0; Scan(number, "%d", symbol) == 1)
        DrawLandmarkSymbol(item.hDC, (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2, colour, symbol);
}

}  // namespace

void LoadStopMark() {
    gStopMarkSymbol = {LoadBitmap("STOP"), LoadBitmap("STOPMASK")};
}

void FreeStopMark() {
    DeleteObject(gStopMarkSymbol.image);
    DeleteObject(gStopMarkSymbol.mask);
    gStopMarkSymbol = {};
}

std::optional<LabelledSymbol> LayOutLabelledSymbol(HDC dc, POINT at, COLORREF colour, int symbol,
                                                   const std::string& label, int track) {
    if (gSmallTrackSymbols) symbol = kSmallSymbol;
    const SymbolBitmapPair& pair = symbol == kStopMarkSymbol ? gStopMarkSymbol : LibrarySymbol(symbol);
    if (!pair.image) return std::nullopt;
    LabelledSymbol laid{.at = at, .picture = &pair, .colour = colour, .box = CentredRect(pair.mask, at.x, at.y)};
    const RECT image = CentredRect(pair.image, at.x, at.y);
    UnionRect(&laid.box, &laid.box, &image);

    const int named = NamedTrack(label, track);
    if (named >= 0) {
        laid.colour = StateColour(gTrackActivity[named], colour);
        laid.ringed = named == gSelectedListTrack;
        laid.overCapacity = gTrackActivity[named].overCapacity;
    }
    if (laid.ringed || laid.overCapacity) InflateRect(&laid.box, kMarksReach, kMarksReach + RectWidth(image) / 2);
    if (!label.empty()) LayOutLabel(dc, laid, label, track, named);
    return laid;
}

void DrawSymbolAndMarks(HDC dc, const LabelledSymbol& symbol) {
    const auto [x, y] = symbol.at;
    DrawSymbol(dc, *symbol.picture, x, y, symbol.colour);
    const RECT image = CentredRect(symbol.picture->image, x, y);
    const int halfWidth = RectWidth(image) / 2;
    if (symbol.ringed) DrawSelectionRing(dc, x, y, halfWidth + kRingGap);
    if (symbol.overCapacity)
        DrawPlate(dc, {image.left, image.top - 5, image.left + halfWidth, image.top + 2}, kBlack, kRed);
}

// The text stands on a plate with an edge, so that it reads on any map and apart from the labels it overlaps.
void DrawSymbolLabel(HDC dc, const LabelledSymbol& symbol) {
    if (IsRectEmpty(&symbol.plate)) return;
    DrawPlate(dc, symbol.plate, kLabelEdge, symbol.face);
    const COLORREF colour = SetTextColor(dc, kBlack);
    const int mode = SetBkMode(dc, TRANSPARENT);
    const UINT align = SetTextAlign(dc, symbol.rightToLeft ? TA_RTLREADING : TA_LEFT);
    TextOut(dc, symbol.plate.left + kLabelPadding, symbol.plate.top + 1, symbol.text);
    SetTextAlign(dc, align);
    SetBkMode(dc, mode);
    SetTextColor(dc, colour);
}

void DrawLabelledSymbol(HDC dc, int x, int y, COLORREF colour, int symbol, const std::string& label, int track) {
    const auto laid = LayOutLabelledSymbol(dc, {x, y}, colour, symbol, label, track);
    if (!laid) return;
    DrawSymbolAndMarks(dc, *laid);
    DrawSymbolLabel(dc, *laid);
}

void DrawLandmarkSymbol(HDC dc, int x, int y, COLORREF colour, int symbol, const std::string& name) {
    const SymbolBitmapPair& pair = LibrarySymbol(symbol);
    if (!pair.image) return;
    const int labelTop = DrawSymbol(dc, pair, x, y, colour);
    if (name.empty()) return;
    const int width = GetTextExtent(dc, name).cx;
    gWidestLabel = std::max(gWidestLabel, width);
    TextOut(dc, x - width / 2, labelTop, name);
}

SIZE GetTrackBitmapSize(int symbol) {
    return GetBitmapSize(LibrarySymbol(symbol).mask);
}

void DrawColourSwatchItem(const DRAWITEMSTRUCT& item, COLORREF colour) {
    const int frame = IsCurrentRow(item, ODS_SELECTED) ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT;
    DrawPlate(item.hDC, item.rcItem, GetSysColor(frame), GetNearestColor(item.hDC, colour));
    if (IsCurrentRow(item, ODS_FOCUS)) DrawFocusRect(item.hDC, &item.rcItem);
}

void DrawOwnerListItem(const DRAWITEMSTRUCT& item, COLORREF colour) {
    FillSolidRect(item.hDC, item.rcItem,
                  GetSysColor(IsCurrentRow(item, ODS_SELECTED) ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    DrawNumberedSymbol(item, GetItemText(item.hwndItem, item.itemID), colour);
    if (IsCurrentRow(item, ODS_FOCUS)) DrawFocusRect(item.hDC, &item.rcItem);
}

void DrawOwnerListBackground(const DRAWITEMSTRUCT& item, COLORREF colour) {
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(COLOR_WINDOW));
    DrawNumberedSymbol(item, GetWindowText(item.hwndItem), colour);
}

std::optional<double> HeadingAngle(const TrackActivity& activity) {
    if (activity.heading < 0 || !(gTrackDisplayFlags & kShowDirection)) return {};
    return (activity.heading * 2 - 90) * std::numbers::pi / 180;
}
