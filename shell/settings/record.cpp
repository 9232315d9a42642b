// The layout of the file "settings": where each option lies, and whether loading takes it. Gaps are zero.
#include "shell/settings/record.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <vector>

#include "base/byte_writer.h"
#include "base/text.h"
#include "model/language.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kCannotSaveText = 593;

static_assert(std::endian::native == std::endian::little, "numbers are copied as they lie in memory");

bool IsSaneWindowPlace(const RECT& rect) {
    constexpr int kLimit = 32767;
    const auto inRange = [](int value) { return value >= -kLimit && value <= kLimit; };
    return std::ranges::all_of(std::array{rect.left, rect.top, rect.right, rect.bottom}, inRange) &&
           !IsRectEmpty(&rect) && IsRectOnAnyScreen(rect);
}

enum Rule {
    kRestored,
    kUnlessEmpty,
    kAnyButZero,  // means on; see UnpackSettings
    kOnlyTold,    // to others: the place of the map and the time zone
};

struct Field {
    size_t offset;
    size_t width;
    void* option;
    Rule rule;
    void (*write)(char* bytes, const Field& field);
    void (*read)(const char* bytes, const Field& field);
};

template <size_t Width, class T>
Field Value(size_t offset, T& option, Rule rule = kRestored) {
    static_assert(sizeof(T) == Width && std::is_trivially_copyable_v<T>);
    const auto write = [](char* bytes, const Field& field) { std::memcpy(bytes, field.option, Width); };
    const auto read = [](const char* bytes, const Field& field) {
        T value;
        std::memcpy(&value, bytes, Width);
        if constexpr (std::is_same_v<T, double>) {
            if (!std::isfinite(value)) return;
        } else if constexpr (std::is_same_v<T, RECT>) {
            if (!IsSaneWindowPlace(value)) value = {};
        }
        *static_cast<T*>(field.option) = value;
    };
    return {offset, Width, &option, rule, write, read};
}

// Texts are cut to fit, but a path that is too long is left out: a part of it would name another file.
Field Text(size_t offset, size_t width, std::string& option, Rule rule = kRestored) {
    const auto write = [](char* bytes, const Field& field) {
        const std::string& text = *static_cast<std::string*>(field.option);
        if (text.size() < field.width || field.option != &gProjectionFile) SetFieldText(bytes, field.width, text);
    };
    const auto read = [](const char* bytes, const Field& field) {
        *static_cast<std::string*>(field.option) = FieldText(bytes, field.width - 1);
    };
    return {offset, width, &option, rule, write, read};
}

constexpr size_t kAllStopsOffset = 1053, kMarkedStopsOffset = 1054, kStopNumbersOffset = 1055;

// Options of other programs that share the file.
struct {
    int16_t at96;
    uint8_t at100, at540, at787;
    std::array<uint8_t, 6> at647;
    int32_t at779, at783;
} gKept;

const Field kFields[] = {
    Value<1>(0, gCoordinateFormat.datum),
    Value<1>(1, gCoordinateFormat.style),
    Value<4>(2, gMapCentreLat, kOnlyTold),
    Value<4>(6, gMapCentreLon, kOnlyTold),
    Value<8>(10, gMapScale, kOnlyTold),
    Value<8>(18, gZoomFactor),
    Value<8>(26, gStreetNameMaxScale),
    Value<1>(34, gTimeDisplayFlags),
    Value<1>(35, gDateLetter),
    Value<4>(36, gTimeZoneOffset, kOnlyTold),
    Value<8>(40, gLandmarkMaxScale),
    Value<1>(48, gReplayDisplayFlags),
    Value<1>(49, gTrackDisplayFlags),
    Value<1>(50, gDistanceUnit),
    Value<8>(51, gRefMapSavedRatio),
    Value<2>(59, gRefMapFixedMiles),
    Value<1>(61, gRefMapFollows),
    Value<1>(62, gRefMapKind),
    Value<16>(63, gRefMapRect),
    Value<1>(79, gNearestTrackOption),
    Value<4>(80, gNearestLimit),
    Value<4>(84, gNearestCount),
    Value<4>(88, gListBlinkEnabled),
    Value<2>(92, gNoContactMinutes),
    Value<2>(94, gTrackTailMode),
    Value<2>(96, gKept.at96),
    Value<2>(98, gCaptureAllVehicles),
    Value<1>(100, gKept.at100),
    Value<1>(103, gDbTrafficLog),
    Value<1>(104, gDbBackUp),
    Value<2>(105, gSoundOn),
    Value<2>(107, gShowIncomingMessages),
    Value<1>(109, gAreaCount),
    Value<4>(110, gUseLocalAlerts),
    Value<1>(114, gAlertNameOption),
    Value<10>(315, gAlertGroupShown[0]),
    Value<10>(525, gAlertGroupShown[1]),
    Value<2>(535, gTempSensorCount),
    Value<2>(537, gWatchStillInRegion),
    Value<1>(539, gLogTemperatureEvents),
    Value<1>(540, gKept.at540),
    Value<2>(541, gAutoReconnect),
    Value<2>(543, gManualConnection),
    Value<2>(545, gShowLandmarks),
    Value<2>(547, gStatusPanelMode),
    Value<9>(549, gTrackLabelItems),
    Value<2>(565, gStatusInputChoice),
    Value<16>(567, gStillInAlertsRect),
    Value<16>(583, gRouteOperationRect),
    Value<16>(599, gRouteStatusRect),
    Value<16>(615, gTrailerInfoRect),
    Value<16>(631, gLateLinesRect),
    Value<6>(647, gKept.at647),
    Value<16>(653, gDiagramRect),
    Text(669, 84, gProjectionFile, kUnlessEmpty),
    Value<16>(753, gSavedTrackListRect),
    Value<4>(769, gShowSpecialEvents),
    Value<1>(773, gUnitMileageOption),
    Value<1>(774, gOffDelayOption),
    Value<4>(779, gKept.at779),
    Value<4>(783, gKept.at783),
    Value<1>(787, gKept.at787),
    Value<1>(788, gShowLateEarlyWindow),
    Value<4>(789, gShowPopupsMinimised),
    Value<4>(793, gMinTrailSpacing),
    Value<1>(797, gCirclesAsSymbols),
    Value<8>(798, gRegionNameMaxScale),
    Value<8>(806, gLandmarkNameMaxScale),
    Value<2>(814, gShowEngineEvents),
    Value<2>(816, gShowEngineFaults),
    Value<2>(818, gAutoShowEngineReadings),
    Value<1>(820, gTrackListShowName),
    Value<1>(821, gTrackListShowDriver),
    Value<1>(822, gTrackListShowLine),
    Value<1>(823, gTrackListSortKey),
    Value<1>(824, gTrackListShowTrailer),
    Value<1>(825, gTrackListLargeRows),
    Value<4>(834, gTrackListBackColor),
    Value<4>(838, gHidePopups),
    Value<4>(842, gPlaySoundOnce),
    Value<4>(846, gDiagramShowNames),
    Value<4>(850, gDiagramRouteOnMap),
    Value<16>(854, gLocationsRect),
    Value<16>(870, gEventMessagesRect),
    Value<16>(886, gEventPopupRect),
    Value<2>(902, gTrackColorMode),
    Value<100>(904, gGroupColors),
    Value<2>(1004, gStopMarkMinutes),
    Value<1>(1006, gShowRouteSchedAlerts),
    Value<4>(1007, gLateDepartureAlertSeconds),
    Value<4>(1011, gNextTripDelaySeconds),
    Value<4>(1015, gEarlyAlertSeconds),
    Value<4>(1019, gLineClusterFilter),
    Text(1023, 30, gAddressStreet),
    Value<1>(kAllStopsOffset, gAllStopsShown, kAnyButZero),
    Value<1>(kMarkedStopsOffset, gMarkedStopsShown, kAnyButZero),
    Value<1>(kStopNumbersOffset, gStopNumbersOnly, kAnyButZero),
    Value<1>(1056, gLateDepartureAlerts),
};

constexpr size_t kGroupNameOffsets[] = {115, 325}, kGroupNameWidth = 20;

// Of this byte of gTrackLabelItems only the lowest bit belongs to the file.
constexpr size_t kLabelItemsOffset = 549, kPartlySavedLabelByte = 4;

std::vector<Field> AllFields() {
    std::vector<Field> fields(std::begin(kFields), std::end(kFields));
    for (size_t set = 0; set < gAlertGroupNames.size(); ++set) {
        size_t offset = kGroupNameOffsets[set];
        for (std::string& name : gAlertGroupNames[set]) {
            fields.push_back(Text(offset, kGroupNameWidth, name));
            offset += kGroupNameWidth;
        }
    }
    return fields;
}

std::string gFirstSettings;

// Not in a passing note: a log-out takes it away.
bool TellIfNotSaved(bool saved) {
    if (!saved) PostMainWindowText(LoadResString(kCannotSaveText), MB_ICONERROR);
    return saved;
}

}  // namespace

std::string PackSettings() {
    std::string record(kSettingsRecordSize, '\0');
    for (const Field& field : AllFields()) field.write(&record[field.offset], field);
    record[kLabelItemsOffset + kPartlySavedLabelByte] &= 1;
    return record;
}

void KeepFirstSettings() {
    gFirstSettings = PackSettings();
}

void RestoreFirstSettings() {
    if (gFirstSettings.empty()) return;
    for (const Field& field : AllFields())
        if (field.rule != kOnlyTold) field.read(&gFirstSettings[field.offset], field);
    gAllStopsStored = gMarkedStopsStored = false;
}

std::string MergeSettings(const std::string& before, const std::string& ours, const std::string& theirs) {
    std::string merged = theirs;
    merged.resize(std::max(theirs.size(), ours.size()));
    for (const Field& field : AllFields()) {
        if (field.offset + field.width > ours.size()) continue;
        const std::string value = ours.substr(field.offset, field.width);
        if (before.size() < field.offset || before.substr(field.offset, field.width) != value)
            merged.replace(field.offset, field.width, value);
    }
    return merged;
}

bool AreSameSettings(const std::string& a, const std::string& b) {
    return a.size() == b.size() && std::ranges::all_of(AllFields(), [&](const Field& field) {
               return field.rule == kOnlyTold ||
                      a.compare(field.offset, field.width, b, field.offset, field.width) == 0;
           });
}

void UnpackSettings(std::string record) {
    record.resize(kSettingsRecordSize);
    char& labelByte = record[kLabelItemsOffset + kPartlySavedLabelByte];
    labelByte = static_cast<char>((labelByte & 1) | (gTrackLabelItems[kPartlySavedLabelByte] & ~1));

    for (const Field& field : AllFields())
        if (field.rule == kRestored || (field.rule == kUnlessEmpty && record[field.offset] != 0))
            field.read(&record[field.offset], field);
    gAllStopsStored = record[kAllStopsOffset] != 0;
    gMarkedStopsStored = record[kMarkedStopsOffset] != 0;
    gStopNumbersOnly = record[kStopNumbersOffset] != 0 ? kOptionOn : kOptionOff;
}

bool SaveSettings() {
    return TellIfNotSaved(ReplaceFile(kSettingsFile, PackSettings()));
}

bool SaveAlertSetup() {
    ByteWriter view;
    view.U32(gMapCentreLat).U32(gMapCentreLon).F64(gMapScale);
    return TellIfNotSaved(ReplaceFile(kStartViewFile, AsText(view.bytes)));
}
