// Draws the rows of the track list, the entries of its status combo and the lines of its information box.
//
// A row's frame says whether the track is on line; the lamp and the colour of the text say how its link is.
#include "base/text.h"
#include "mapengine/draw/palette.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/draw.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/queue.h"

namespace {

// Lamps, and texts on a dark ground, have the bright colour; on a light ground only the deep one can be read.
struct StateColour {
    COLORREF bright;
    COLORREF deep;
};
constexpr StateColour kBlack{RGB(0, 0, 0), RGB(31, 41, 55)};
constexpr StateColour kRed{RGB(255, 0, 0), RGB(185, 28, 28)};
constexpr StateColour kGreen{RGB(0, 255, 0), RGB(21, 112, 54)};
constexpr StateColour kBlue{RGB(0, 0, 255), RGB(29, 78, 216)};
constexpr StateColour kYellow{RGB(255, 255, 0), RGB(133, 100, 4)};
constexpr StateColour kOrange{RGB(255, 138, 60), RGB(194, 85, 12)};
constexpr StateColour kGrey{RGB(176, 182, 190), kOldTextColour};
constexpr StateColour kLinkColours[] = {kBlack, kRed, kGreen, kBlue, kYellow, kOrange};

constexpr COLORREF kOnLineFrame = RGB(167, 224, 186);
constexpr COLORREF kOffLineFrame = RGB(240, 140, 140);
constexpr COLORREF kMarkedGround = RGB(254, 240, 138);
constexpr int kLampSize = 10;
constexpr int kTextInset = 6;
constexpr int kColumnGap = 10;

bool IsDark(COLORREF colour) {
    return 3 * GetRValue(colour) + 6 * GetGValue(colour) + GetBValue(colour) < 1200;
}

COLORREF TextColour(const StateColour& state, COLORREF ground) {
    if (!IsDark(ground)) return state.deep;
    return IsDark(state.bright) || ground == GetSysColor(COLOR_HIGHLIGHT) ? RGB(255, 255, 255) : state.bright;
}

StateColour LinkColour(int linkState) {
    return linkState < std::ssize(kLinkColours) ? kLinkColours[linkState] : kBlack;
}

StateColour RowColour(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    if (gTracks[track].kind == kHistoryTrack) return activity.IsOnLine() ? kGreen : kRed;
    return activity.yellowMark ? kYellow : LinkColour(activity.linkState);
}

COLORREF FrameColour(const TrackActivity& activity) {
    if (!activity.IsOnLine()) return kOffLineFrame;
    const bool blinks = gListBlinkEnabled && activity.silent && !activity.reporting && activity.HasFix() &&
                        activity.linkState >= kLinkOnLine;
    return blinks && gListBlinkPhase ? kBlack.bright : kOnLineFrame;
}

// Takes `width` pixels off the side of the room at which reading begins.
RECT TakeFromStart(RECT& room, int width) {
    RECT part = room;
    if (gHebrew) {
        room.right = part.left = room.right - width;
    } else {
        room.left = part.right = room.left + width;
    }
    return part;
}

void DrawBox(HDC dc, const RECT& box, COLORREF colour, int corner) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, colour));
    const ScopedObject brush(dc, CreateSolidBrush(colour));
    RoundRect(dc, box.left, box.top, box.right, box.bottom, corner, corner);
}

void DrawLamp(HDC dc, RECT& room, const StateColour& state, bool selected) {
    const int left = TakeFromStart(room, kLampSize).left;
    const int top = (room.top + room.bottom - kLampSize) / 2;
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, selected ? GetSysColor(COLOR_HIGHLIGHTTEXT) : state.deep));
    const ScopedObject brush(dc, CreateSolidBrush(state.bright));
    Ellipse(dc, left, top, left + kLampSize, top + kLampSize);
    TakeFromStart(room, kTextInset);
}

void DrawLine(HDC dc, RECT room, const std::string& text, COLORREF colour) {
    SetTextColor(dc, colour);
    const UINT direction = (gHebrew ? +DT_RIGHT : +DT_LEFT) | (gHebrew && HasHebrewLetter(text) ? +DT_RTLREADING : 0);
    DrawText(dc, text, -1, &room, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | direction);
}

RECT TextRoom(const DRAWITEMSTRUCT& item) {
    RECT room = item.rcItem;
    InflateRect(&room, -kTextInset, 0);
    return room;
}

void DrawRow(const DRAWITEMSTRUCT& item, int track) {
    const HDC dc = item.hDC;
    const TrackActivity& activity = gTrackActivity[track];
    const bool selected = item.itemState & ODS_SELECTED, isOld = IsLinkDown(track);
    const COLORREF plainGround = PaletteColor(gTrackListBackColor);
    const COLORREF ground = selected ? GetSysColor(COLOR_HIGHLIGHT) : activity.yellowMark ? kMarkedGround : plainGround;

    FillSolidRect(dc, item.rcItem, plainGround);
    RECT box = item.rcItem;
    box = {box.left + 1, box.top + 1, box.right - 1, box.bottom};
    if (gTracks[track].kind != kHistoryTrack) {
        const COLORREF frame = isOld ? kGrey.bright : FrameColour(activity);
        const int thickness = frame == kOnLineFrame ? 1 : 2;
        DrawBox(dc, box, frame, 8);
        InflateRect(&box, -thickness, -thickness);
    }
    DrawBox(dc, box, ground, 6);

    const StateColour state = isOld ? kGrey : RowColour(track);
    const ScopedObject font(dc, CreateFont(gTrackListLargeRows ? -16 : -13, FW_BOLD));
    RECT room = TextRoom(item);
    room.top += 2;  // in the middle of the frame
    DrawLamp(dc, room, state, selected);
    for (const std::string& column : TrackRowColumns(track)) {
        if (IsRectEmpty(&room)) break;
        DrawLine(dc, room, column, TextColour(state, ground));
        TakeFromStart(room, GetTextExtent(dc, column).cx + kColumnGap);
    }
}

void DrawStatusEntry(const DRAWITEMSTRUCT& item) {
    const bool selected = (item.itemState & ODS_SELECTED) && !(item.itemState & ODS_COMBOBOXEDIT);
    const COLORREF ground = GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW);
    FillSolidRect(item.hDC, item.rcItem, ground);

    const int linkState = kStatusEntries[item.itemID].linkState;
    const bool history = item.itemID == kHistoryStatusEntry;
    const StateColour state = history ? kBlack : linkState == kAnyLinkState ? kGreen : LinkColour(linkState);
    RECT room = TextRoom(item);
    if (linkState != kAnyLinkState) DrawLamp(item.hDC, room, state, selected);

    const ScopedObject font(item.hDC, CreateFont(-13, FW_BOLD));
    const bool refused = history && !gReplayHistoryAllowed;
    DrawLine(item.hDC, room, GetItemText(item.hwndItem, item.itemID),
             refused ? GetSysColor(COLOR_GRAYTEXT) : TextColour(state, ground));
}

void DrawInfoLine(const DRAWITEMSTRUCT& item, int track) {
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(COLOR_INFOBK));
    const int height = item.itemID >= kFirstTemperatureLine ? -11 : -13;  // three readings have to fit a line
    const ScopedObject font(item.hDC, CreateFont(height, item.itemID == kNameLine ? FW_BOLD : FW_NORMAL));
    DrawLine(item.hDC, TextRoom(item), TrackInfoLine(track, item.itemID), GetSysColor(COLOR_INFOTEXT));
}

}  // namespace

COLORREF TextColourOn(COLORREF ground) {
    return TextColour(kBlack, ground);
}

void DrawTrackListItem(const DRAWITEMSTRUCT& item) {
    if (item.itemID < 0) return;
    const ScopedDCState state(item.hDC);
    SetBkMode(item.hDC, TRANSPARENT);
    SetSmoothing(item.hDC, true);
    if (item.CtlID == kStatusCombo) return DrawStatusEntry(item);

    const int track = item.itemData;
    if (!gTruckTypesLoaded || !IsTrack(track)) return;
    if (item.CtlID == kTrackListBox) DrawRow(item, track);
    if (item.CtlID == kTrackInfoBox) DrawInfoLine(item, track);
}
