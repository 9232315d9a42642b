// Chooses, orders and writes the rows of the locations window.
#include "tracks/locations/locations.h"

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/natural_order.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/map_file.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/readings.h"
#include "model/track_filters.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/file_choosers.h"
#include "shell/view/operator_notes.h"
#include "tracks/list/order.h"
#include "tracks/locations/location_table.h"

namespace {

constexpr int kFirstSortButton = 1403, kExportButton = 1556;
constexpr char kExportFile[] = "LocationList.txt";

enum SortOrder { kByName, kByTime, kByArea, kBySpeed, kByLine, kByCooling, kSortOrders };

// The columns behind the name: driver, time, line, cooling state, the sensors, speed, area, place.
struct Form {
    const char* name;
    int sensors;
    std::string_view columns;
    int leastWidth = 450;
};
constexpr Form kHebrewForm{"LOCATIONS", 0, "dtavp"}, kEnglishForm{"LOCATIONSENG", 0, "tavpd"};
constexpr Form kSensorForms[] = {
    {"LOCATIONSINFO2", 2, "dtlcsvap"}, {"LOCATIONSINFO4", 4, "tsvap"}, {"LOCATIONSINFO7", 7, "tsvap"}};
// It draws its rows itself. These columns are only for printing.
constexpr Form kCoolingForm{"LOCATIONSINFOORVEL", 2, kSensorForms[0].columns, 676};

const Form* gForm = nullptr;  // of the open window
int gLocationsSortOrder = kByName;
const BelongsToOperator kOwner{gLocationsSortOrder};
std::unordered_map<int, int> gRowOfTrack;

const Form* ChosenForm() {
    if (gTempSensorCount == kCoolingForm.sensors && gOrvelLogin) return &kCoolingForm;
    const Form* form = std::ranges::find(kSensorForms, gTempSensorCount, &Form::sensors);
    return form != std::end(kSensorForms) ? form : gHebrew ? &kHebrewForm : &kEnglishForm;
}

HWND List() {
    return GetDlgItem(gLocationsWindow, kTableList);
}

std::string ReadingText(const TemperatureReading& reading) {
    if (reading.value == kNoTemperature) return {};
    const bool hasHumidity = reading.aux1 >= 1 && reading.aux1 <= 126;
    return Format(hasHumidity ? "%.1lf%s (%d%%)" : "%.1lf%s", reading.value, kCelsius, reading.aux1);
}

std::string RowText(int track, const PositionFix& fix, const std::string& speed) {
    const TrackActivity& activity = gTrackActivity[track];
    std::string row = gTracks[track].name;
    const auto add = [&](const std::string& cell) { row += '\t' + cell; };
    for (const char column : gForm->columns) {
        switch (column) {
            case 'd': add(activity.driverName); break;
            case 't': add(EventTimeText(fix.time)); break;
            case 'l': add(activity.lineName); break;
            case 'c': add(CoolingStateText(activity.coolingStatus)); break;
            case 'v': add(speed); break;
            case 'a': add(AlertRegionNameAt(fix.latitude, fix.longitude)); break;
            case 'p': add(DescribeLocation(fix.latitude, fix.longitude)); break;
            case 's':
                for (int sensor = 0; sensor < gForm->sensors; ++sensor) add(ReadingText(activity.temperatures[sensor]));
        }
    }
    return row;
}

bool HasRow(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    return gTracks[track].kind == kGatewayTrack && IsTrackWatched(track) && activity.IsOnLine() && activity.HasFix() &&
           (gForm->sensors == 0 || activity.linkState < kLinkNoAddress);
}

template <class Key>
void SortBy(std::vector<int>& tracks, Key key) {
    std::ranges::stable_sort(tracks, {}, [&](int track) { return key(gTrackActivity[track]); });
}

void SortByArea(std::vector<int>& tracks) {
    std::vector<std::string> areas(gTrackCount);
    for (const int track : tracks) {
        const PositionFix fix = gTrackActivity[track].CurrentFix();
        areas[track] = AlertRegionNameAt(fix.latitude, fix.longitude);
    }
    SortRecords(tracks, [&](int a, int b) { return CompareNatural(areas[a], areas[b]); });
}

std::vector<int> TracksInOrder() {
    std::vector<int> tracks;
    for (int track = 0; track < gTrackCount; ++track)
        if (HasRow(track)) tracks.push_back(track);
    switch (gLocationsSortOrder) {
        case kByName: SortRecords(tracks, CompareTracksByName); break;
        case kByTime: SortBy(tracks, [](const TrackActivity& activity) { return activity.CurrentFix().time; }); break;
        case kByArea: SortByArea(tracks); break;
        case kBySpeed: SortBy(tracks, [](const TrackActivity& activity) { return -activity.speed; }); break;
        case kByLine: SortRecords(tracks, CompareTracksByLine); break;
        case kByCooling: SortBy(tracks, [](const TrackActivity& activity) { return activity.coolingStatus; }); break;
    }
    return tracks;
}

// Returns the rows.
std::vector<std::string> FillLocationList() {
    const ScopedSteadyMapFiles steadyMap;
    const HWND list = List();
    SendMessage(list, LB_RESETCONTENT);
    gRowOfTrack.clear();
    std::vector<std::string> rows;
    for (const int track : TracksInOrder()) {
        rows.push_back(RowText(track, gTrackActivity[track].CurrentFix(), SpeedInRow(track)));
        gRowOfTrack[track] = AddListRow(list, gForm == &kCoolingForm ? gTracks[track].name : rows.back(), track);
    }
    return rows;
}

void ExportLocationList() {
    if (WriteTextLines(kExportFile, FillLocationList()))
        ShowWrittenText(kExportFile);
    else
        ComplainNotWritten(gLocationsWindow, kExportFile);
}

void NameSensors(HWND dialog) {
    for (int sensor = 0; sensor < gForm->sensors; ++sensor) {
        const std::string& name = gTemperatureNames[sensor];
        SetDlgItemText(dialog, kFirstSensorHead + sensor, name.empty() ? Format("Temp%d", sensor + 1) : name);
    }
}

void Open(HWND dialog) {
    gLocationsWindow = dialog;
    gForm == &kCoolingForm ? PrepareCoolingList(dialog) : NameSensors(dialog);
    if (!GetDlgItem(dialog, kFirstSortButton + gLocationsSortOrder)) gLocationsSortOrder = kByName;
    CheckDlgButton(dialog, kFirstSortButton + gLocationsSortOrder, true);
    FillLocationList();
}

void OnCommand(int id) {
    if (id == kExportButton) ExportLocationList();
    if (id < kFirstSortButton || id >= kFirstSortButton + kSortOrders) return;
    gLocationsSortOrder = id - kFirstSortButton;
    FillLocationList();
}

INT_PTR LocationsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DRAWITEM && gForm == &kCoolingForm) {
        DrawCoolingRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
        return TRUE;
    }
    if (HandleTableMessage(dialog, message, wParam, lParam, gLocationsRect, gForm->leastWidth)) return TRUE;
    switch (message) {
        case WM_INITDIALOG: Open(dialog); return TRUE;
        case WM_COMMAND: OnCommand(LOWORD(wParam)); return TRUE;
        case WM_DESTROY:
            gLocationsWindow = nullptr;
            gRowOfTrack.clear();
            if (gForm->sensors > 0) NoteSettingsChanged();
            return FALSE;
        default: return FALSE;
    }
}

}  // namespace

void OpenLocationsWindow() {
    if (gLocationsWindow) {
        ShowWindow(gLocationsWindow, SW_RESTORE);
    } else if (gTruckTypesLoaded) {
        gForm = ChosenForm();
        CreateDialogParam(gForm->name, gMainWindow, LocationsDialogProc);
        RequestListedPositions();
    }
}

void UpdateLocationsRow(int track, const PositionFix& fix) {
    if (!gLocationsWindow || !IsTrack(track)) return;
    const auto row = gRowOfTrack.find(track);
    if (gForm == &kCoolingForm) {
        if (row == gRowOfTrack.end()) gRowOfTrack[track] = AddListRow(List(), gTracks[track].name, track);
        RedrawLocationsRow(track);
    } else if (row != gRowOfTrack.end()) {
        const bool credible = VehicleSpeed(track) <= kHighestCredibleKmh;
        SetItemText(List(), row->second, RowText(track, fix, credible ? SpeedInRow(track) : CredibleSpeedText(track)));
    }
}

void RedrawLocationsRow(int track) {
    if (!gLocationsWindow || !gOrvelLogin) return;
    if (track < 0) InvalidateRect(List(), nullptr, false);
    if (const auto row = gRowOfTrack.find(track); row != gRowOfTrack.end())
        InvalidateListItem(List(), row->second, false);
}

void RefreshLocationsOnMinute() {
    static uint32_t last = 0;
    if (CurrentUnixTime() - last < 60) return;
    last = CurrentUnixTime();
    RedrawLocationsRow(-1);
}
