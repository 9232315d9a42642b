// The small option dialogs: each is a pair of functions, one that fills it and one that stores what it holds.

#include "app/register.h"
#include "base/geo/angles.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "integration/clients/reports.h"
#include "integration/companion.h"
#include "integration/plugins/host.h"
#include "mapobjects/objects/shape_drawing.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/time_picker.h"
#include "tracks/status/status.h"

namespace {

// SCALEFORMAT

constexpr int kMiles = 1170, kKilometres = 1171;

void ShowDistanceUnit(HWND dialog) {
    CheckRadioButton(dialog, kMiles, kKilometres, gDistanceUnit == 'K' ? kKilometres : kMiles);
}

bool StoreDistanceUnit(HWND dialog) {
    gDistanceUnit = IsDlgButtonChecked(dialog, kKilometres) ? 'K' : 'M';
    NoteSettingsChanged();
    FillScaleList();
    SetMapScale(UpdateScaleReadout(gMapScale, gToolBarWindow), MiddleOfMap());
    BroadcastRegionSettings();
    return true;
}

bool Changed() {
    NoteSettingsChanged();
    return true;
}

void RefreshShownPositionsAndTimes() {
    ShowMarkedPlace();
    if (const int track = SensorStatusTrack(); track >= 0) FillSensorStatusPanel(gSensorStatusPanel, track);
}

// LATLONFORMAT

constexpr int kDecimalDegreesButton = 297, kWholeSecondsButton = 300;  // the styles count down from this one
constexpr int kDatumList = 375;
constexpr int kFirstDatumText = 301, kWgs84Text = 339;

void FillCoordinateFormat(HWND dialog) {
    if (gCoordinateFormat.style < kGridMetres)
        CheckRadioButton(dialog, kDecimalDegreesButton, kWholeSecondsButton,
                         kWholeSecondsButton - gCoordinateFormat.style);
    for (int text = kFirstDatumText; text <= kWgs84Text; ++text)
        SendDlgItemMessage(dialog, kDatumList, CB_ADDSTRING, 0, LoadResString(text));
    SendDlgItemMessage(dialog, kDatumList, CB_SETCURSEL,
                       gCoordinateFormat.datum < 0 ? kWgs84Text - kFirstDatumText : gCoordinateFormat.datum);
}

bool StoreCoordinateFormat(HWND dialog) {
    for (uint8_t style = 0; style < kGridMetres; ++style)
        if (IsDlgButtonChecked(dialog, kWholeSecondsButton - style)) gCoordinateFormat.style = style;
    gCoordinateFormat.datum = -1;
    RefreshShownPositionsAndTimes();
    return Changed();
}

// NAMETHRESH, ALERTNAMETHRESH, LANDTHRESH

struct Threshold {
    double& metres;
    int field;
    int unitLabel;
};

constexpr Threshold kStreetNames{gStreetNameMaxScale, 398, 1425}, kRegionNames{gRegionNameMaxScale, 398, 1425};
// Kept in the file for the programs that share it: here the types of the landmarks alone say when they are drawn.
constexpr Threshold kLandmarks{gLandmarkMaxScale, 2135, 1178}, kLandmarkNames{gLandmarkNameMaxScale, 398, 2134};

double MetresPerUnit() {
    return gDistanceUnit == 'K' ? 1000 : kMetresPerMile;
}

std::string ThresholdText(const Threshold& threshold) {
    return Format("%.2f", threshold.metres / MetresPerUnit());
}

template <const Threshold&... Thresholds>
void FillThresholds(HWND dialog) {
    for (const Threshold& threshold : {Thresholds...}) {
        SetDlgItemText(dialog, threshold.field, ThresholdText(threshold));
        SetDlgItemText(dialog, threshold.unitLabel, Translate(gDistanceUnit == 'K' ? "Km.(scale)" : "Miles.(scale)"));
    }
}

template <const Threshold&... Thresholds>
bool StoreThresholds(HWND dialog) {
    for (const Threshold& threshold : {Thresholds...}) {
        const auto typed = NumberInField(dialog, threshold.field);
        // The text is rounded, and the map may be exactly as wide as the threshold.
        const bool isChanged = GetDlgItemText(dialog, threshold.field) != ThresholdText(threshold);
        if (typed && isChanged) threshold.metres = *typed * MetresPerUnit();
    }
    RedrawBothMaps();
    return Changed();
}

// Whoever sets their scale wants to see them.
template <const Threshold& Names, const auto& Shown, int Command>
bool StoreNameThreshold(HWND dialog) {
    if (Shown != kOptionOn) RunCommand(Command);
    return StoreThresholds<Names>(dialog);
}

// TIMEFMT

constexpr int kZoneField = 264, k24HoursButton = 433, k12HoursButton = 434, kAmericanButton = 1176,
              kEuropeanButton = 1177;

std::string gZoneShown;  // summer time may begin or end while the dialog is open

void FillTimeFormat(HWND dialog) {
    SetDlgItemText(dialog, kZoneField, gZoneShown = Format("%.2f", ZoneHours()));
    CheckRadioButton(dialog, k24HoursButton, k12HoursButton,
                     gTimeDisplayFlags & kTwelveHourClock ? k12HoursButton : k24HoursButton);
    CheckRadioButton(dialog, kAmericanButton, kEuropeanButton, gDateOrderAmerican ? kAmericanButton : kEuropeanButton);
}

bool StoreTimeFormat(HWND dialog) {
    ChangeTimeFormat([dialog] {
        const auto hours = NumberInField(dialog, kZoneField);
        if (hours && GetDlgItemText(dialog, kZoneField) != gZoneShown)
            gTimeZoneOffset = TruncateInt(*hours * kSecondsPerHour);
        gTimeDisplayFlags &= ~kTwelveHourClock;
        if (IsDlgButtonChecked(dialog, k12HoursButton)) gTimeDisplayFlags |= kTwelveHourClock;
        gDateOrderAmerican = IsDlgButtonChecked(dialog, kAmericanButton);
    });
    gDateLetter = gDateOrderAmerican ? 'A' : 'E';
    SendDateFormatToCompanionDb(gDateLetter);
    BroadcastRegionSettings();
    TellPluginsZoneOffset();
    RefreshShownPositionsAndTimes();
    return Changed();
}

// TEMPERATURETEXT

constexpr int kSensorNameFields[] = {1272, 1908, 1270, 1909, 1271, 1910, 1273};

std::string gSensorNamesShown;  // the file as the dialog has it

bool MergeSensorNames(const std::string& file, const FileVersions& versions, Disputes& disputes) {
    return MergeCutFile(file, versions, disputes, [](const std::string& names) {
        std::vector<FilePart> parts;
        for (size_t sensor = 0; sensor < gTemperatureNames.size(); ++sensor) {
            std::string name = names.substr(std::min(sensor * kSensorNameField, names.size()), kSensorNameField);
            name.resize(kSensorNameField);
            parts.push_back({std::to_string(sensor + 1), name});
        }
        return parts;
    });
}

void FillSensorNames(HWND dialog) {
    if (!MayChangeServerFile(kTemperatureTextFile, GetParent(dialog))) EndDialog(dialog, IDCANCEL);
    gSensorNamesShown = ReadWholeFile(kTemperatureTextFile).value_or("");
    for (size_t sensor = 0; sensor < gTemperatureNames.size(); ++sensor) {
        SendDlgItemMessage(dialog, kSensorNameFields[sensor], EM_LIMITTEXT, kSensorNameField - 1);
        SetDlgItemText(dialog, kSensorNameFields[sensor], gTemperatureNames[sensor]);
    }
}

bool StoreSensorNames(HWND dialog) {
    if (!MayChangeServerFile(kTemperatureTextFile, dialog)) return false;
    auto names = gTemperatureNames;
    for (size_t sensor = 0; sensor < names.size(); ++sensor)
        names[sensor] = GetDlgItemText(dialog, kSensorNameFields[sensor]);
    MarkServerFileEdited(kTemperatureTextFile, gSensorNamesShown);
    if (!WriteTemperatureText(names)) {
        ComplainNotWritten(dialog, kTemperatureTextFile);
        return false;
    }
    gTemperatureNames = names;
    return true;
}

// REPLAYDISP, TRACKDISPLAY

constexpr int kDirectionBox = 465, kJoinBox = 466, kAddressesBox = 220, kTailBox = 467, kSpacingField = 1411;
constexpr int kDisplayFlagBoxes[] = {kDirectionBox, kJoinBox, kAddressesBox};  // by bit

template <const uint8_t& Flags>
void FillDisplayFlags(HWND dialog) {
    for (size_t bit = 0; bit < std::size(kDisplayFlagBoxes); ++bit)
        CheckDlgButton(dialog, kDisplayFlagBoxes[bit], Flags >> bit & 1);
}

template <uint8_t& Flags>
bool StoreDisplayFlags(HWND dialog) {
    Flags = 0;
    for (size_t bit = 0; bit < std::size(kDisplayFlagBoxes); ++bit)
        Flags |= IsDlgButtonChecked(dialog, kDisplayFlagBoxes[bit]) << bit;
    RedrawMap();
    return Changed();
}

void FillTrackDisplay(HWND dialog) {
    FillDisplayFlags<gTrackDisplayFlags>(dialog);
    CheckDlgButton(dialog, kTailBox, gTrackTailMode == kOptionOn);
    if (gMinTrailSpacing) SetDlgItemInt(dialog, kSpacingField, gMinTrailSpacing);
}

bool StoreTrackDisplay(HWND dialog) {
    gTrackTailMode = IsDlgButtonChecked(dialog, kTailBox) ? kOptionOn : kOptionOff;
    if (const auto metres = NumberInField(dialog, kSpacingField)) gMinTrailSpacing = TruncateInt(*metres);
    return StoreDisplayFlags<gTrackDisplayFlags>(dialog);
}

}  // namespace

void RegisterOptionDialogs() {
    RegisterDialog("SCALEFORMAT", OptionDialogProc<ShowDistanceUnit, StoreDistanceUnit>);
    RegisterDialog("LATLONFORMAT", OptionDialogProc<FillCoordinateFormat, StoreCoordinateFormat>);
    RegisterDialog("NAMETHRESH", OptionDialogProc<FillThresholds<kStreetNames>,
                                                  StoreNameThreshold<kStreetNames, gStreetNamesOn, kCmdStreetNames>>);
    RegisterDialog("ALERTNAMETHRESH",
                   OptionDialogProc<FillThresholds<kRegionNames>,
                                    StoreNameThreshold<kRegionNames, gShapeNamesShown, kCmdShapeNames>>);
    RegisterDialog(
        "LANDTHRESH",
        OptionDialogProc<FillThresholds<kLandmarks, kLandmarkNames>, StoreThresholds<kLandmarks, kLandmarkNames>>);
    RegisterDialog("TIMEFMT", OptionDialogProc<FillTimeFormat, StoreTimeFormat>);
    SetServerFileMerger(kTemperatureTextFile, MergeSensorNames);
    RegisterDialog("TEMPERATURETEXT", OptionDialogProc<FillSensorNames, StoreSensorNames, Fields::Text>);
    RegisterDialog("REPLAYDISP",
                   OptionDialogProc<FillDisplayFlags<gReplayDisplayFlags>, StoreDisplayFlags<gReplayDisplayFlags>>);
    RegisterDialog("TRACKDISPLAY", OptionDialogProc<FillTrackDisplay, StoreTrackDisplay>);
}
