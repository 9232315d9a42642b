// DGPSbaseStation: the name and the surveyed place of the differential base station.
#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "receivers/differential/base_station.h"
#include "receivers/differential/history_correction.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr char kTemplate[] = "DGPSbaseStation";
constexpr int kNameField = 150, kTakeMarkButton = 279, kLatitudeField = 501, kLongitudeField = 504;
constexpr int kLongestName = 8, kLongestLatitude = 10, kLongestLongitude = 11;
constexpr int kTextBadLatitude = 573, kTextBadLongitude = 574;

void ShowPlace(HWND dialog, GeoPoint place) {
    const bool west = place.lon > kHalfTurn;
    SetDlgItemText(dialog, kLatitudeField,
                   Format("%09.2lf%c", AngleUnitsToDms(std::abs(place.lat)), place.lat > 0 ? 'N' : 'S'));
    SetDlgItemText(dialog, kLongitudeField,
                   Format("%010.2lf%c", AngleUnitsToDms(west ? kFullTurn - place.lon : place.lon), west ? 'W' : 'E'));
}

void Fill(HWND dialog, const std::string& stationFile) {
    SendDlgItemMessage(dialog, kNameField, EM_LIMITTEXT, kLongestName);
    SendDlgItemMessage(dialog, kLatitudeField, EM_LIMITTEXT, kLongestLatitude);
    SendDlgItemMessage(dialog, kLongitudeField, EM_LIMITTEXT, kLongestLongitude);
    SetDlgItemText(dialog, kNameField, SplitFields(FileNamePart(stationFile), '.')[0].substr(0, kLongestName));
    const auto position = ReadStationPosition(stationFile);
    if (!position) return;
    const GeoPoint place = EcefToGeodetic(*position);
    if (std::abs(place.lat) > kPoleLatitude) return;  // some other kind of file
    ShowPlace(dialog, place);
    SetMarkedPoint(place.lat, place.lon);
    RecentreMap(place.lat, place.lon);
}

// With a hemisphere letter, or in one of the forms that `parse` reads.
int32_t ReadAngle(HWND dialog, int field, int32_t (*parse)(std::string_view)) {
    const std::string text = Trimmed(GetDlgItemText(dialog, field));
    return !text.empty() && std::isalpha(uint8_t(text.back())) ? ParseCoordinateWithHemisphere(text) : parse(text);
}

void Confirm(HWND dialog) {
    const std::string name = Trimmed(GetDlgItemText(dialog, kNameField)).substr(0, kLongestName);
    if (name.empty()) return PostIncomingMessage("The DGPS base station name is missing !!!", kTransientMessage);
    if (!PlainFileName(name)) return RefuseField(dialog, kNameField, Translate("This name cannot be used for a file."));
    const int32_t latitude = ReadAngle(dialog, kLatitudeField, ParseLatitudeText);
    if (latitude == kNoCoordinate || std::abs(latitude) > kPoleLatitude)
        return RefuseField(dialog, kLatitudeField, LoadResString(kTextBadLatitude));
    const int32_t longitude = ReadAngle(dialog, kLongitudeField, ParseLongitudeText);
    if (longitude == kNoCoordinate) return RefuseField(dialog, kLongitudeField, LoadResString(kTextBadLongitude));

    gBaseStation.name = name;
    gBaseStation.position = GeodeticToEcef(latitude, longitude);
    const int port = FindMarkedSlot();
    if (port >= 0) PortDeviceCode(port) == kDeviceTsip ? StartTsipBaseStation(port) : StartBinaryBaseStation(port);
    DestroyWindow(dialog);
}

INT_PTR DgpsBaseStationDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) Fill(dialog, reinterpret_cast<const char*>(lParam));
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == kTakeMarkButton) ShowPlace(dialog, {gMapCentreLat, gMapCentreLon});
    if (LOWORD(wParam) == IDOK) Confirm(dialog);
    if (LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}

// Asks for a file of an earlier station, then for the name and the place of this one. The first station of all has no
// file yet, so the window opens also when none is chosen.
void SetBaseStationLocation() {
    OPENFILENAME request;
    request.owner = gMainWindow;
    request.title = Translate("Open an earlier base station, or cancel for a new one");
    request.filter = "Base Station Files (*.dif)|*.dif|All Files|*.*|";
    if (!gBaseStation.name.empty()) request.file = gBaseStation.CorrectionFile();
    const std::string stationFile = GetOpenFileName(request).value_or("");
    DestroyWindow(FindDialog(kTemplate));
    CreateDialogParam(kTemplate, gMainWindow, DgpsBaseStationDialogProc, stationFile);
}

}  // namespace

void RegisterBaseStation() {
    PortDriverFor(kDeviceBaseReceiver).read = ReadDgpsPackets;
    SetCommand(kCmdDgpsBaseStation, SetBaseStationLocation);
    SetCommand(kCmdCorrectHistory, ChoosePseudoRangeFile);
}
