// Draws the place tags, and lets the operator add and delete them.
#include "mapobjects/places/labels.h"

#include <cmath>

#include "base/scan.h"
#include "base/text.h"
#include "mapengine/draw/colours.h"
#include "mapengine/streets/geometry.h"
#include "mapobjects/places/tags.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "platform/controls.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/toggles.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/street_finder.h"

namespace {

struct ClassStyle {
    int fontHeight;
    int fontWeight;
    double shownUpTo;    // map width in metres
    double offeredUpTo;  // in NEWTAG
    int button;
};

// By PlaceClass.
constexpr ClassStyle kStyles[] = {
    {-18, FW_SEMIBOLD, INFINITY, INFINITY, 467},
    {-16, FW_BOLD, 804'500, 804'500, 472},
    {-14, FW_NORMAL, 48'270, 96'540, 473},
    {-12, FW_NORMAL, 48'270, 96'540, 474},
};

constexpr int kNameEdit = 150;
constexpr int kNoTagText = 1404, kDeleteTagText = 1405, kDeleteTagCaption = 1415;
constexpr int kLabelGap = 2;

int gLastClass = kMainCity;
GeoPoint gNewTagPlace;  // marked when the window was opened
const BelongsToOperator kOwner{gLastClass};

HFONT CreateTagFont(const ClassStyle& style) {
    LOGFONT font{.lfHeight = style.fontHeight, .lfWeight = style.fontWeight, .lfItalic = true};
    SetFieldText(font.lfFaceName, gMapFontFace);
    return CreateFontIndirect(&font);
}

void TellTagsNotSaved(HWND owner) {
    MessageBox(owner, Translate("The city names could not be saved."), gWindowTitleBase, MB_ICONERROR);
}

void FillNewTag(HWND dialog) {
    gNewTagPlace = {gMapCentreLat, gMapCentreLon};
    for (const ClassStyle& style : kStyles) EnableDlgItem(dialog, style.button, gMapScale <= style.offeredUpTo);
    while (gMapScale > kStyles[gLastClass].offeredUpTo) --gLastClass;
    CheckDlgButton(dialog, kStyles[gLastClass].button, true);
    SendDlgItemMessage(dialog, kNameEdit, EM_LIMITTEXT, kMaxPlaceName);
    if (const auto street = FindStreetPointedAt(gMapCentreLat, gMapCentreLon))
        SetDlgItemText(dialog, kNameEdit, street->CityOrSecond().substr(0, street->CityOrSecond().find(' ')));
}

bool StoreNewTag(HWND dialog) {
    const std::string name = Trimmed(GetDlgItemText(dialog, kNameEdit));
    if (name.empty()) {
        MessageBox(dialog, "Please enter a name for this tag.", gWindowTitleBase, MB_ICONEXCLAMATION);
        return false;
    }
    for (int placeClass = kMainCity; placeClass <= kSmallTown; ++placeClass)
        if (IsDlgButtonChecked(dialog, kStyles[placeClass].button)) gLastClass = placeClass;
    if (!AddPlaceTag(gNewTagPlace.lat, gNewTagPlace.lon, name, PlaceClass(gLastClass))) TellTagsNotSaved(dialog);
    if (gPlaceTagsOn != kOptionOn) ToggleRasterLayer104();
    RedrawMap();
    return true;
}

}  // namespace

// A name gives way to the one drawn just before it, unless it is of a greater place.
void DrawPlaceTags(HDC dc) {
    SetBkMode(dc, TRANSPARENT);
    SetTextHalo(dc, kWhite);
    RECT lastRoom{};
    int lastClass = kMainCity;
    const MapBounds view = MainViewBox();
    ForEachRecordInRange(gPlaceTags, view.south, view.west, view.north, view.east, [&](PlaceTagRecord tag, int) {
        if (tag.placeClass > kSmallTown || gMapScale > kStyles[tag.placeClass].shownUpTo) return;
        const ScopedObject font(dc, CreateTagFont(kStyles[tag.placeClass]));
        const std::string name = PlaceTagName(tag);
        const SIZE size = GetTextExtent(dc, name);
        const POINT middle = MapPixelOf(tag.latitude, tag.longitude);
        const int left = middle.x - size.cx / 2, top = middle.y - size.cy / 2;
        const RECT room{left, top, left + size.cx + 1, top + size.cy};
        if (RECT shared; tag.placeClass >= lastClass && IntersectRect(&shared, &room, &lastRoom)) return;
        TextOut(dc, left, top, name);
        lastRoom = room;
        InflateRect(&lastRoom, kLabelGap, kLabelGap);
        lastClass = tag.placeClass;
    });
}

INT_PTR NewTagDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (message == WM_INITDIALOG) FillNewTag(dialog);
    if (id == IDCANCEL || (id == IDOK && StoreNewTag(dialog))) EndDialog(dialog, id);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

void DeleteTagAt() {
    constexpr int kReachAcross = 20, kReachDown = 6;
    const MapBounds box = BoxOfPixels(gMainView, gViewWidth, gViewHeight,
                                      {gMarkedPointX - kReachAcross, gMarkedPointY - kReachDown,
                                       gMarkedPointX + kReachAcross, gMarkedPointY + kReachDown});
    int found = -1;
    ForEachRecordInRange(gPlaceTags, box.south, box.west, box.north, box.east,
                         [&](PlaceTagRecord, int index) { found = index; });
    const std::string caption = LoadResString(kDeleteTagCaption);
    if (found < 0) {
        MessageBox(gMainWindow, LoadResString(kNoTagText), caption, MB_ICONINFORMATION);
        return;
    }
    const std::string question = Format("%s %s?", LoadResString(kDeleteTagText), PlaceTagName(gPlaceTags[found]));
    if (MessageBox(gMainWindow, question, caption, MB_YESNO | MB_ICONEXCLAMATION) != IDYES) return;
    if (!DeletePlaceTag(found)) TellTagsNotSaved(gMainWindow);
    RedrawMap();
}
