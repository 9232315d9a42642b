// The topic "Map": the commands that it runs and the requests that it answers.
#include <algorithm>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/geo/angles.h"
#include "base/text.h"
#include "integration/clients/fields.h"
#include "integration/companion.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/tables/object_tables.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "requests/dde/companion_commands.h"
#include "requests/dde/server.h"
#include "search/geocode.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/placement.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/street_finder.h"
#include "tracks/history/reports.h"

namespace {

using Text = const std::string&;

void BringUpMainWindow() {
    ShowWindow(gMainWindow, IsIconic(gMainWindow) ? SW_RESTORE : SW_SHOW);
    BringWindowToTop(gMainWindow);
}

std::optional<GeoPoint> PointOfText(Text text) {
    double latitude = 0, longitude = 0;
    return Scan(text, "%lf,%lf", latitude, longitude) == 2 ? std::optional(PointOfDms(latitude, longitude))
                                                           : std::nullopt;
}

void ShowBox(GeoPoint a, GeoPoint b) {
    constexpr double kRoomAround = 1.25;
    const double across = GeoDistance(a.lat, a.lon, a.lat, b.lon), down = GeoDistance(a.lat, a.lon, b.lat, a.lon);
    ZoomMapOn(MiddleOf(a, b), std::max(across, down * gViewWidth / std::max(gViewHeight, 1)) * kRoomAround,
              MarkedBy::Program);
}

void MoveMap(Text rest) {
    if (const auto point = PointOfText(rest)) ShowMapPoint(point->lat, point->lon, MarkedBy::Program);
}

void Activate(Text rest) {
    MinimizeIconTableWindows();
    MinimizeShapeTableWindows();
    BringUpMainWindow();
    double corners[4] = {};
    const int count = Scan(rest, "%lf,%lf,%lf,%lf", corners[0], corners[1], corners[2], corners[3]);
    if (count == 4)
        ShowBox(PointOfDms(corners[0], corners[1]), PointOfDms(corners[2], corners[3]));
    else
        MoveMap(rest);
}

// PokeLoc: a program that talks DDE asks the operator to point at a place. Its window makes way until it has the
// answer.
struct Question {
    HWND caller{};
    bool maximised = false;
    std::string service{};
    double miles = 0;
};
Question gQuestion;

void TellPlace(const Question question) {
    if (question.caller) ShowWindow(question.caller, question.maximised ? SW_MAXIMIZE : SW_RESTORE);
    const std::string place = DescribeLocationShort(gMapCentreLat, gMapCentreLon, LocationForm::PassedOn);
    PokeDdeItem(question.service, "Location", "Info", PositionWithRadius(MarkedPoint(), question.miles) + ',' + place);
}

INT_PTR PokeLocDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    constexpr int kServiceText = 282;
    if (message == WM_INITDIALOG) {
        SetDlgItemText(dialog, kServiceText, gQuestion.service);
        PlaceOverMap(dialog, MapPlace::TopRight);
    }
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (id == IDOK || id == IDCANCEL) DestroyWindow(dialog);
    if (id == IDOK) TellPlace(gQuestion);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

// The text is the program's service name, and perhaps a radius in miles.
void ShowPokeLocDialog(Text rest) {
    HWND caller = GetActiveWindow();
    BringUpMainWindow();
    DestroyWindow(FindDialog("PokeLoc"));
    if (caller == gMainWindow) caller = nullptr;  // the map is what the operator needs
    gQuestion = {caller, IsZoomed(caller)};
    Scan(rest, "%s %f", gQuestion.service, gQuestion.miles);
    ShowWindow(caller, SW_MINIMIZE);
    ShowWindow(CreateDialogParam("PokeLoc", gMainWindow, PokeLocDialogProc), SW_SHOW);
}

// A command is known by its beginning, in any letter case; `run` gets what stands from `restAt` on.
constexpr size_t kNothingFollows = 0;
struct MapCommand {
    std::string_view beginning;
    size_t restAt;
    void (*run)(Text rest);
};

constexpr MapCommand kCommands[] = {
    {"Activate", 8, Activate},
    {"ReturnMap", 10, [](Text rest) { ReturnCompanionCommand(rest.c_str()[0]); }},
    {"Repaint", kNothingFollows, [](Text) { RedrawMap(); }},
    {"Iconize", kNothingFollows, [](Text) { ShowWindow(gMainWindow, SW_MINIMIZE); }},
    {"PokeLo", 8, ShowPokeLocDialog},
    {"MoveMap", 7, MoveMap},
    {"ShowMe", 6, [](Text) { MoveWindow(gCompanionWindow, 60, 200, 200, 200); }},
    {"Remove", 6, [](Text) { MoveWindow(gCompanionWindow, 2500, 60, 200, 225); }},
    {"StopRpt", 8, [](Text rest) { QueueStopReportRequest(rest); }},
    {"FivePos", 7, [](Text) { SendFivePositions(); }},
    {"Exit", 4, [](Text) { QuitApplication(); }},
    {"EnableClose", 11, [](Text) { gCloseAllowed = true; }},
    {"DisableClose", 12, [](Text) { gCloseAllowed = false; }},
};

// Four fields: house number, street, city, map.
std::string AddressAt(GeoPoint point) {
    const auto street = FindNearestStreet(point.lat, point.lon);
    if (!street) return ",,,";
    return Format("%s%ld%s,%s,%s,%s", street->prefix, street->houseNumber, street->suffix, street->street, street->city,
                  FileNamePart(gVectorMapList[street->map].path));
}

template <class Test>
std::string TrackNames(Test belongs) {
    std::string names;
    for (int track = 0; track < gTrackCount; ++track)
        if (belongs(track)) names += gTracks[track].name + ';';
    return names;
}

std::string RegionNames() {
    std::string names;
    for (const std::string& name : BuildSortedAlertNameList()) names += GetAlertDisplayName(name) + ';';
    return names;
}

DdeAnswer RegionCentre(Text name) {
    const AlertRegion* region = FindAlertRegionByName(name);
    return region ? DdeAnswer(FormatCoordinates(region->Centre().lat, region->Centre().lon)) : std::nullopt;
}

}  // namespace

void HandleDdeExecute(const std::string& command) {
    for (const MapCommand& row : kCommands) {
        if (row.restAt == kNothingFollows ? EqualsNoCase(command, row.beginning)
                                          : StartsWithNoCase(command, row.beginning))
            return row.run(command.substr(std::min(row.restAt, command.size())));
    }
}

DdeAnswer AnswerDdeRequest(const std::string& item) {
    const size_t blank = item.find(' ');
    const std::string word = ToLowerCase(item.substr(0, blank)),
                      rest = blank == item.npos ? "" : item.substr(blank + 1);
    if (word == "regionnames") return RegionNames();
    if (word == "activevehicles") return TrackNames([](int track) { return gTrackActivity[track].IsOnLine(); });
    if (word == "availablevehicles") return TrackNames([](int track) { return gTracks[track].kind == kGatewayTrack; });
    if (word == "georef") return GeocodeAddressString(rest);
    if (word == "alertloc") return RegionCentre(rest);
    if (word == "location")
        return Format("%.2lf,%.2lf,%s", LatitudeToDms(gMapCentreLat), LongitudeToDms(gMapCentreLon),
                      AddressAt(MarkedPoint()));
    if (const auto point = PointOfText(rest); word == "address" && point) return AddressAt(*point);
    return std::nullopt;
}
