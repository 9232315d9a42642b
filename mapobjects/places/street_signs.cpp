// The framed texts that the operator or a database client puts on the map.
#include <algorithm>
#include <cstdlib>

#include "mapengine/streets/geometry.h"
#include "mapobjects/map_places.h"
#include "mapobjects/places/labels.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/places/overlays.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/toggles.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"

namespace {

constexpr size_t kMaxSignText = 99;
constexpr COLORREF kSignGreen = RGB(0, 100, 0);
constexpr int kFontHeight = -12, kPaddingAcross = 3, kPaddingDown = 1;
constexpr int kReachPixels = 20;
constexpr int kZoomMarginPixels = 32;

constexpr int kNoAddressText = 661, kNoSignsText = 662, kDeleteAllText = 663, kDeleteCaption = 664,
              kNoSignThereText = 665;
constexpr int kOneSignButton = IDOK, kAllSignsButton = 175;

int gNoAddressWarningsLeft = 2;
const BelongsToOperator kOwner{gNoAddressWarningsLeft, gStreetSigns};

void SignsChanged() {
    EnableSignLayerSwitch();
    RedrawMap();
}

void AddSign(GeoPoint point, const std::string& text, bool fromClient) {
    gStreetSigns.push_back({point, text.substr(0, kMaxSignText), fromClient});
    SignsChanged();
    if (gStreetSignsOn != kOptionOn) ToggleRasterLayer103();
}

template <class Fits>
void DeleteLastSign(Fits fits) {
    const auto sign = std::find_if(gStreetSigns.rbegin(), gStreetSigns.rend(), fits);
    if (sign == gStreetSigns.rend()) return;
    gStreetSigns.erase(std::next(sign).base());
    SignsChanged();
}

// The gateway's overlay answers "area: 12 Street, city".
std::string StreetOfOverlayText(std::string text) {
    if (const size_t colon = text.find(':'); colon != text.npos) text.erase(0, colon + 2);
    return text.substr(0, text.find(','));
}

INT_PTR DeleteSignDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (id == kOneSignButton || id == kAllSignsButton || id == IDCANCEL) EndDialog(dialog, id);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

// Answers with the id of a button of DELETESIGN.
INT_PTR ChooseSignsToDelete(bool ask, bool oneIsMarked) {
    const bool several = gStreetSigns.size() > 1;
    const std::string caption = LoadResString(kDeleteCaption);
    if (oneIsMarked)
        return ask && several ? DialogBoxParam("DELETESIGN", gMainWindow, DeleteSignDialogProc) : kOneSignButton;
    if (!ask || gStreetSigns.empty()) {
        MessageBox(gMainWindow, LoadResString(ask ? kNoSignsText : kNoSignThereText), caption, MB_ICONINFORMATION);
        return IDCANCEL;
    }
    constexpr UINT kQuestion = MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION;
    return !several || MessageBox(gMainWindow, LoadResString(kDeleteAllText), caption, kQuestion) == IDYES
               ? kAllSignsButton
               : IDCANCEL;
}

}  // namespace

void EnableSignLayerSwitch() {
    EnableCommand(kCmdStreetSigns, !gStreetSigns.empty());
    EnableToolButton(kToolStreetSigns, !gStreetSigns.empty());
}

void DrawSignText(HDC dc) {
    const ScopedObject font(dc, CreateFont(kFontHeight));
    SelectObject(dc, GetStockObject(BLACK_PEN));
    SelectObject(dc, GetStockObject(WHITE_BRUSH));
    SetTextColor(dc, kSignGreen);
    SetBkMode(dc, TRANSPARENT);
    const MapBounds view = MainViewBox();
    for (const StreetSign& sign : gStreetSigns) {
        const auto [lat, lon] = sign.point;
        if (!BoxesOverlap({lat, lat, lon, lon}, view)) continue;
        const UINT format = DT_CENTER | DT_NOCLIP | (sign.fromClient ? 0u : DT_SINGLELINE);
        RECT room{};
        DrawText(dc, sign.text, -1, &room, format | DT_CALCRECT);
        const POINT middle = MapPixelOf(lat, lon);
        OffsetRect(&room, middle.x - (room.left + room.right) / 2, middle.y - room.bottom / 2);
        Rectangle(dc, room.left - kPaddingAcross, room.top - kPaddingDown, room.right + kPaddingAcross,
                  room.bottom + kPaddingDown);
        DrawText(dc, sign.text, -1, &room, format);
    }
}

void ShowStreetSignAtPoint() {
    const auto overlay = GetStreetNameAt(gMapCentreLat, gMapCentreLon);
    const std::string text =
        overlay ? StreetOfOverlayText(*overlay) : StreetNameAtPoint(gMapCentreLat, gMapCentreLon, false);
    if (!text.empty()) return AddSign({gMapCentreLat, gMapCentreLon}, text, false);
    if (gNoAddressWarningsLeft == 0) return;
    --gNoAddressWarningsLeft;
    MessageBox(gMainWindow, LoadResString(kNoAddressText), gWindowTitleBase, MB_ICONINFORMATION);
}

void AddStreetSign(int32_t latitude, int32_t longitude, const std::string& text) {
    AddSign({latitude, longitude}, text, true);
}

void DeleteStreetSignAt(int32_t latitude, int32_t longitude, const std::string& text) {
    DeleteLastSign([&](const StreetSign& sign) {
        return sign.fromClient && sign.point == GeoPoint{latitude, longitude} &&
               sign.text.starts_with(text.substr(0, kMaxSignText));
    });
}

void DeleteStreetSigns(bool ask) {
    const auto isMarked = [mark = MarkedPoint()](const StreetSign& sign) {  // it may move during a question
        return IsDrawnNear(sign.point.lat, sign.point.lon, MapPixelOf(mark.lat, mark.lon), kReachPixels);
    };
    const INT_PTR choice = ChooseSignsToDelete(ask, std::ranges::any_of(gStreetSigns, isMarked));
    if (choice == kOneSignButton) DeleteLastSign(isMarked);
    if (choice != kAllSignsButton) return;
    gStreetSigns.clear();
    SignsChanged();
}

void ZoomToItemExtent() {
    if (gStreetSigns.size() < 2 || gViewWidth <= 0 || gViewHeight <= 0) return;
    std::vector<GeoPoint> points;
    for (const StreetSign& sign : gStreetSigns) points.push_back(sign.point);
    const MapBounds box = BoxOfWay(points);
    const double across = WrapLongitude(int64_t{box.east} - box.west) / gMainView.lonUnitsPerPixel / gViewWidth;
    const double down = (double(box.north) - box.south) / gMainView.latUnitsPerPixel / gViewHeight;
    const double width = std::max(across, down) * gMapScale;
    ZoomMapOn(MiddleOfBox(box), width + width * kZoomMarginPixels / gViewWidth);
}
