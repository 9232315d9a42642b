// The map scale: the list of widths, the bar that can be dragged, the readout, and what depends on the scale.
#include "shell/ui/scale.h"

#include <algorithm>
#include <cmath>

#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "model/options.h"
#include "model/steps.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/main_window/commands.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/subclass.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/map_view.h"
#include "shell/view/reference_map.h"

namespace {

constexpr int kFirstScaleText = 977, kLastScaleText = 985;  // from the widest to the narrowest
constexpr int kKilometreText = 953;
constexpr int kShortestBar = 10;
constexpr double kStreetNamesOfferedUpTo = 16894.5, kSitesOfferedUpTo = 241350;

struct Unit {
    int wordText;
    int labelText;
    double metres;
    const char* format;
};

constexpr Unit kUnits[] = {
    {951, 954, kMetresPerScaleMile, "%.2lf"},
    {kKilometreText, 956, 1000, "%.2lf"},
    {952, 955, 1, "%.0lf"},
};
constexpr Unit kUnknownUnit{0, 957, 1, "%.0lf"};

const Unit& UnitOf(const std::string& distance) {
    std::string word;
    Scan(distance, "%*s %s", word);
    for (const Unit& unit : kUnits) {
        if (StartsWithNoCase(word, LoadResString(unit.wordText))) return unit;
    }
    return kUnknownUnit;
}

// The metres of a text like "1/4 Miles".
double ParseScaleText(const std::string& text) {
    const Unit& unit = UnitOf(text);
    int numerator = 0, denominator = 1;
    Scan(text, "%d/%d", numerator, denominator);
    return &unit == &kUnknownUnit || denominator == 0 ? 1000 : unit.metres * numerator / denominator;
}

struct BarText {
    int pixels = 1;
    std::string distance;
};

BarText ReadBar(HWND bar) {
    BarText text;
    Scan(GetWindowText(bar), "%d, %[^\n]", text.pixels, text.distance);
    return text;
}

int WidthOf(HWND bar) {
    RECT rect{};
    GetWindowRect(bar, &rect);
    return RectWidth(rect);
}

void ShowScale(HWND toolBar, const BarText& bar, double scale) {
    const Unit& unit = UnitOf(bar.distance);
    SetDlgItemText(toolBar, kScaleBar, Format("%d, %s", bar.pixels, bar.distance));
    RedrawDlgItem(toolBar, kScaleBar);
    SetDlgItemText(toolBar, kUnitAcross, LoadResString(unit.labelText));
    SetDlgItemText(toolBar, kWidthAcross, Format(unit.format, scale / unit.metres));
}

// Shows the bar with this text, and returns the map width that follows from it.
double ApplyScaleBarText(const BarText& text) {
    const int lastPixel = WidthOf(GetDlgItem(gToolBarWindow, kScaleBar)) - 1;
    const double scale = ParseScaleText(text.distance) * lastPixel / text.pixels;
    ShowScale(gToolBarWindow, text, scale);
    return scale;
}

void RescaleReferenceMap(GeoPoint middle) {
    InvalidateRect(gReferenceWindow, nullptr, false);  // the frame of the main map changes in any case
    if (!gReferenceWindow || gRefMapFollows) return;
    if (gReferenceRatio > 0) gReferenceScale = gReferenceRatio * gMapScale;
    SetReferenceView(middle.lat, middle.lon);
}

}  // namespace

void FillScaleList() {
    const HWND list = GetDlgItem(gToolBarWindow, kScaleList);
    SendMessage(list, CB_RESETCONTENT);
    for (int id = kFirstScaleText; id <= kLastScaleText; ++id) {
        std::string text = LoadResString(id);
        const size_t miles = text.find("Mi");
        if (gDistanceUnit == 'K' && miles != std::string::npos) {
            text = text.substr(0, miles) + LoadResString(kKilometreText);
        }
        SendMessage(list, CB_SETITEMDATA, SendMessage(list, CB_ADDSTRING, 0, text), TruncateInt(ParseScaleText(text)));
    }
}

double UpdateScaleReadout(double scale, HWND toolBar) {
    const HWND list = GetDlgItem(toolBar, kScaleList);
    const int last = static_cast<int>(SendMessage(list, CB_GETCOUNT)) - 1;
    if (last < 0) return scale;
    const auto metresOf = [&](int entry) { return static_cast<double>(SendMessage(list, CB_GETITEMDATA, entry)); };
    const int barWidth = WidthOf(GetDlgItem(toolBar, kScaleBar)) + 1;

    // At its widest, the widest entry is one pixel long.
    scale = std::clamp(std::isnan(scale) ? gMapScale : scale, metresOf(last), barWidth * metresOf(0));
    int entry = 0;
    while (entry < last && metresOf(entry) > scale) ++entry;
    SendMessage(list, CB_SETCURSEL, entry);
    ShowScale(toolBar, {std::max(TruncateInt(metresOf(entry) / scale * barWidth), 1), GetItemText(list, entry)}, scale);
    return scale;
}

void SetMapScale(double scale, GeoPoint middle) {
    gMapScale = scale;
    SetViewScale(gMainView, gViewWidth, gViewHeight, scale, middle.lat, middle.lon);
    ProjectMark();
    RedrawBaseMap();
    RescaleReferenceMap(middle);

    EnableToolButton(kToolStreetNames, scale <= kStreetNamesOfferedUpTo);
    EnableCommand(kCmdStreetNames, scale <= kStreetNamesOfferedUpTo);
    EnableCommand(kCmdSites, scale <= kSitesOfferedUpTo);
    RunStep(ViewStep::EnableTrackActionButtons);
}

void ZoomMapTo(double scale) {
    SetMapScale(UpdateScaleReadout(scale, gToolBarWindow));
}

void ApplyChosenScale() {
    const HWND list = GetDlgItem(gToolBarWindow, kScaleList);
    const std::string distance = GetItemText(list, static_cast<int>(SendMessage(list, CB_GETCURSEL)));
    if (distance.empty()) return;
    SetMapScale(ApplyScaleBarText({WidthOf(GetDlgItem(gToolBarWindow, kScaleBar)) - 1, distance}));
}

LRESULT ScaleBarProc(HWND bar, UINT message, WPARAM wParam, LPARAM lParam) {
    const bool dragging = GetCapture() == bar;
    if (message == WM_SETCURSOR) {
        SetCursor(LoadCursor(IDC_SIZEWE));
        return TRUE;
    }
    if (message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK) {
        SetCapture(bar);
    } else if (!dragging || (message != WM_MOUSEMOVE && message != WM_LBUTTONUP)) {
        return CallSavedWindowProc(bar, ScaleBarProc, message, wParam, lParam);
    }

    const int pixels = std::max(std::min(GET_X_LPARAM(lParam), WidthOf(bar) - 1), kShortestBar);
    const double scale = ApplyScaleBarText({pixels, ReadBar(bar).distance});
    if (message == WM_LBUTTONUP) {
        ReleaseCapture();
        SetMapScale(scale);
        SetFocus(GetFocusBeforeClick());
    }
    return 0;
}

// It looks like the slider that it is: a groove as wide as the map, filled as far as the distance reaches.
void DrawScaleBar(const DRAWITEMSTRUCT& item) {
    constexpr int kGrooveTop = 3, kThickness = 3, kKnobRadius = 4, kTextTop = 9, kTextMargin = 4, kRoomOfZero = 14;
    const auto [left, top, right, bottom] = item.rcItem;
    const BarText text = ReadBar(item.hwndItem);
    const int end = std::min(left + text.pixels, right), groove = top + kGrooveTop;
    const COLORREF ink = GetSysColor(COLOR_HIGHLIGHT);
    const HDC dc = item.hDC;

    const ScopedDCState state(dc);
    FillSolidRect(dc, item.rcItem, GetSysColor(COLOR_BTNFACE));
    FillSolidRect(dc, {left, groove + 1, right, groove + kThickness - 1}, GetSysColor(COLOR_BTNSHADOW));
    FillSolidRect(dc, {left, groove, end, groove + kThickness}, ink);

    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, ink));
    const ScopedObject brush(dc, CreateSolidBrush(ink));
    const POINT knob{std::min(std::max(end, left + kKnobRadius), right - kKnobRadius - 1), groove + kThickness / 2};
    SetSmoothing(dc, true);
    Ellipse(dc, knob.x - kKnobRadius, knob.y - kKnobRadius, knob.x + kKnobRadius + 1, knob.y + kKnobRadius + 1);

    const ScopedObject font(dc, CreateFont(-11));
    const int width = GetTextExtent(dc, text.distance).cx;
    const int textLeft = std::min(std::max(end - width / 2, left + kRoomOfZero), right - kTextMargin - width);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
    TextOut(dc, left + kTextMargin, top + kTextTop, "0");
    TextOut(dc, textLeft, top + kTextTop, text.distance);
}
