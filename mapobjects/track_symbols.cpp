// Draws symbols with a contrasting outline, in the colour of a track's state, with their labels and marks.
#include "mapobjects/track_symbols.h"

#include <algorithm>
#include <cmath>

#include "alerts/regions.h"
#include "gateway/login_state.h"
#include "gateway/organisation.h"
#include "mapengine/draw/colours.h"
#include "mapengine/draw/palette.h"
#include "mapengine/draw/symbollibrary.h"
#include "platform/window.h"
#include "shell/scan.h"
#include "shell/settings/options.h"
#include "tracks/fix_drawing.h"
#include "tracks/track_tables.h"

namespace {

constexpr COLORREF kGreen = RGB(0, 255, 0), kBlue = RGB(0, 0, 255), kViolet = RGB(224, 176, 255),
                   kPaleYellow = RGB(255, 255, 100), kLabelEdge = RGB(100, 116, 139);

constexpr int kSmallSymbol = 21;
constexpr int kLabelPadding = 3;
constexpr uint8_t kScheduleStates = 4;  // on time, late, early, off the route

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
    if (activity.HasFix() && IsInParkingOrIpRegion(fix.latitude, fix.longitude)) return of(kParked);
    if (activity.routeActive == 0) return of(activity.openTasks > 0 ? kHasTasks : kIdle);
    return activity.offScheduleFlag < kScheduleStates ? of(kBySchedule[activity.offScheduleFlag]) : colour;
}

COLORREF StateColour(const TrackActivity& activity, COLORREF colour) {
    constexpr COLORREF kByDeviation[] = {kGreen, kRed, kBlue, kGreen, kGreen, kBlue};
    if (gWideRouteTolerance && activity.routeColourState < std::size(kByDeviation))
        return kByDeviation[activity.routeColourState];
    if (gTrackColorMode > 0) return PaletteColor(activity.groupColor);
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

// The text stands on a plate with an edge, so that it reads on any map and apart from the labels it overlaps.
int DrawLabel(HDC dc, int x, int top, const std::string& text, COLORREF face, bool rightToLeft) {
    const SIZE size = GetTextExtent(dc, text);
    const int left = x - size.cx / 2;
    DrawPlate(dc, {left - kLabelPadding, top, left + size.cx + kLabelPadding, top + size.cy + 2}, kLabelEdge, face);
    const COLORREF colour = SetTextColor(dc, kBlack);
    const int mode = SetBkMode(dc, TRANSPARENT);
    const UINT align = SetTextAlign(dc, rightToLeft ? TA_RTLREADING : TA_LEFT);
    TextOut(dc, left, top + 1, text);
    SetTextAlign(dc, align);
    SetBkMode(dc, mode);
    SetTextColor(dc, colour);
    return size.cx;
}

bool IsCurrentRow(const DRAWITEMSTRUCT& item, UINT state) {
    return (item.itemState & state) && item.itemID == SendMessage(item.hwndItem, LB_GETCURSEL);
}

void DrawNumberedSymbol(const DRAWITEMSTRUCT& item, const std::string& number, COLORREF colour) {
    const RECT& rect = item.rcItem;
    if (int symbol = 0; Scan(number, "%d", symbol) == 1)
        DrawLabelledSymbol(item.hDC, (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2, colour, symbol);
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

void DrawLabelledSymbol(HDC dc, int x, int y, COLORREF colour, int symbol, const std::string& label, int track) {
    if (gSmallTrackSymbols) symbol = kSmallSymbol;
    const SymbolBitmapPair& pair = symbol == kStopMarkSymbol ? gStopMarkSymbol : LibrarySymbol(symbol);
    if (!pair.image) return;
    const int named = label.empty() ? -1 : FindTrackByName(label, kGatewayTrack);
    int labelTop = DrawSymbol(dc, pair, x, y, named >= 0 ? StateColour(gTrackActivity[named], colour) : colour);
    if (label.empty()) return;

    if (named >= 0) {
        const RECT image = CentredRect(pair.image, x, y);
        const int halfWidth = RectWidth(image) / 2;
        if (named == gSelectedListTrack) DrawSelectionRing(dc, x, y, halfWidth + 5);
        if (gTrackActivity[named].overCapacity)
            DrawPlate(dc, {image.left, image.top - 5, image.left + halfWidth, image.top + 2}, kBlack, kRed);
    }

    const bool isTrack = IsTrack(track);
    // The label makes way for a heading arrow that points down.
    if (const auto angle = isTrack ? HeadingAngle(gTrackActivity[track]) : std::nullopt)
        labelTop = std::max(labelTop, y + static_cast<int>(std::sin(*angle) * kHeadingLength) + 3);
    const COLORREF face = isTrack ? kPaleYellow : kWhite;
    if (const char letter = isTrack ? gTrackActivity[track].arrowLetter : 0) {
        const int width = DrawLabel(dc, x, labelTop, Format("%s->%c ", label, letter), face, false);
        gWidestLabel = std::max(gWidestLabel, width);
        return;
    }
    const bool rightToLeft = static_cast<uint8_t>(label[0]) >= 0x80 || (isTrack && named < 0);
    DrawLabel(dc, x, labelTop, named >= 0 ? BuildTrackLabelText(named) : label, face, rightToLeft);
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
