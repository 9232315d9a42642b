// What the files of the route editor share.
#pragma once

#include <algorithm>
#include <optional>
#include <string>

#include "platform/window.h"
#include "routes/editor/route_editor.h"

// What a click on the map does. Each is the id of its button in NEWROUTE.
enum class EditMode { None = 0, Add = 1204, Delete, Move, ArrivalPoint };

struct RouteEditState {
    EditMode mode = EditMode::None;
    bool loaded = false;           // the route was opened or saved
    bool changed = false;          // since it was opened or saved
    bool opened = false;           // to be looked at; only administrators change it
    size_t insertAt = 0;           // where the next point goes
    std::optional<size_t> picked;  // the point that the next click moves
};

inline RouteEditState gRouteEdit;
inline HWND gRouteEditorWindow = nullptr;

// While a box asks about the route, neither the map nor the editor changes it, and no other window puts another in its
// place. The main window owns the box. Who was working on the map goes on there: his next key must not reach the
// editor's buttons.
class RouteHeld {
public:
    RouteHeld() : wasInEditor_(GetActiveWindow() == gRouteEditorWindow) { EnableWindow(gRouteEditorWindow, false); }
    RouteHeld(const RouteHeld&) = delete;
    ~RouteHeld() {
        EnableWindow(gRouteEditorWindow, true);
        if (wasInEditor_) SetForegroundWindow(gRouteEditorWindow);
    }

private:
    bool wasInEditor_;
};

// An action byte with the bits event and message in its lower, its upper and both its groups.
inline constexpr uint8_t kReportLower = 0x05, kReportUpper = 0x50, kReportBoth = kReportLower | kReportUpper;
inline constexpr uint16_t kDefaultStopRadius = 100;

// edits.cpp
void InsertRoutePoint(size_t index, RoutePoint point);  // the editor goes on at the same place of the route
void EditRouteAtMark();
std::optional<size_t> FindRoutePointNear(GeoPoint place, int pixels);  // the first
RoutePoint PositionOf(const CheckPointRecord& check);
const CheckPointRecord* FindCheckPointAt(RoutePoint position);  // null when there is none
RouteStopData NewCheckPoint(uint16_t departureTime, int32_t stopNumber);
void AddCheckPoint(RoutePoint position, const RouteStopData& data);  // at each visit of the route

// window.cpp
void CloseRouteEditor();  // the route stays
void DiscardRoute();

// current_route.cpp
void OpenRouteFile();
void RefreshCurrentRoute();  // a colleague's version may have come from the server since it was opened
void ShowCurrentSchedule();

// save_dialog.cpp, point_dialog.cpp
void RunRouteControlDialog(const std::string& path);
bool ShowPointDataDialog();  // false when no point of the route is at the pointer

// imports.cpp
void ImportRouteStopsFromText();
void ImportCheckPointInfo();
void SaveRouteFile();  // makes route files of an exported text

// A time of a stop from a sum or a difference.
inline uint16_t StopSeconds(int64_t seconds) {
    return uint16_t(std::clamp<int64_t>(seconds, 0, UINT16_MAX));
}
