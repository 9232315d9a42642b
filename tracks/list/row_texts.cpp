// What the rows of the track list and the lines of its information box say.
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "tracks/list/order.h"
#include "tracks/list/panel.h"

namespace {

constexpr int kReadingsPerLine = 3;

std::string Join(std::initializer_list<std::string_view> fields) {
    std::string text;
    for (const std::string_view field : fields) text.append(field).append("  ");
    text.resize(text.size() - 2);
    return text;
}

std::string Trailers(const TrackActivity& activity) {
    std::string text;
    if (!activity.trailer1.empty()) text += "==" + activity.trailer1;
    if (!activity.trailer2.empty()) text += "==" + activity.trailer2;
    return text;
}

// The fields that the operator has switched on, the one that the list is sorted by in front.
std::string ChosenFields(const std::string& name, const TrackActivity& activity) {
    const bool withDriver = gTrackListShowDriver, withLine = gTrackListShowLine;
    const int key = gTrackListSortKey;
    const std::string& driver = activity.driverName;
    const std::string& line = activity.lineName;

    if (!gTrackListShowName) {
        if (withDriver && withLine) return key == kSortByLine ? Join({line, driver}) : Join({driver, line});
        return withDriver ? driver : withLine ? line : "";
    }
    if (withDriver && key == kSortByDriver) {
        if (gTrackListShowTrailer) return Join({driver, name, Trailers(activity)});
        return withLine ? Join({driver, name, line}) : Join({driver, name});
    }
    std::string text = name;
    if (gTrackListShowTrailer && key == kSortByName) {
        text = Join({name, Trailers(activity)});
    } else if (withLine) {
        text = key == kSortByLine ? Join({line, name}) : Join({name, line});
    }
    return withDriver ? Join({text, driver}) : text;
}

// A track that the gateway has flagged shows that mark and its name, nothing else.
std::string FlaggedOr(std::string text, const std::string& name, const TrackActivity& activity) {
    if (activity.gatewayFlags & 2) return "@" + name;
    if (activity.gatewayFlags & 1) return "*" + name;
    return text;
}

std::string PlainRow(const TrackRecord& record, const TrackActivity& activity) {
    std::string text = gOrgMessagingMode ? "" : ChosenFields(record.name, activity);
    if (text.empty() || (text[0] == ' ' && !gTrackListShowLine)) text = record.name;
    text = FlaggedOr(text, record.name, activity);
    if (activity.arrowLetter) text += Format("->%c ", activity.arrowLetter);
    if (record.linkType == kTelephoneLink) text += "(P)";
    return text;
}

std::string DriverRow(const std::string& name, const TrackActivity& activity) {
    const std::string& note = activity.driverNote;
    if (activity.driverName.empty()) return note.empty() ? name : name + " - " + note;
    std::string text = name + " - " + activity.driverName;
    if (activity.driverNumber > 0) text += Format(" - %ld", activity.driverNumber);
    if (!note.empty()) text += (activity.driverNumber > 0 ? " " : "  ") + note;
    return text;
}

std::string NumberedDriver(const TrackActivity& activity) {
    if (activity.driverNumber <= 0) return activity.driverName;
    if (activity.driverName.empty()) return Format("%ld", activity.driverNumber);
    return Format("%ld - %s", activity.driverNumber, activity.driverName);
}

std::vector<std::string> ColumnRow(const std::string& name, const TrackActivity& activity) {
    const bool numbered = gOrgMessagingMode && activity.listNumber > 0;
    std::vector columns{FlaggedOr(numbered ? Format("%s-%ld", name, activity.listNumber) : name, name, activity)};
    if (activity.linkState < kLinkOnLine) return columns;
    if (!gOrgMessagingMode || gTrackListShowLine) columns.push_back(activity.lineName);
    if (gOrgMessagingMode) columns.push_back(NumberedDriver(activity));
    if (!gOrgMessagingMode && gTrackListShowDriver) columns.push_back(activity.driverName);
    std::erase(columns, "");
    return columns;
}

std::string PlaceOf(const PositionFix& fix) {
    const std::string place = DescribeLocationShort(fix.latitude, fix.longitude);
    const std::string region = AlertRegionNameAt(fix.latitude, fix.longitude);
    return place.empty() || region.empty() ? place + region : Format("%s (%s)", place, region);
}

std::string TemperatureLine(const TrackActivity& activity, int first) {
    std::string text;
    for (int sensor = first; sensor < first + kReadingsPerLine && sensor < kTemperatureSensors; ++sensor) {
        const double value = activity.temperatures[sensor].value;
        if (value != kNoTemperature)
            text += Format("%s%d: %.1lf%s", sensor > first ? "  " : "", sensor + 1, value, kCelsius);
    }
    return text;
}

}  // namespace

std::vector<std::string> TrackRowColumns(int track) {
    const TrackRecord& record = gTracks[track];
    const TrackActivity& activity = gTrackActivity[track];
    if (gOrgRelayMode) return {DriverRow(record.name, activity)};
    if (gOrgColumnLayout && !gTrackListShowTrailer) return ColumnRow(record.name, activity);
    return {PlainRow(record, activity)};
}

int TrackInfoLineCount(int track) {
    if (gTempSensorCount == 0) return kFirstTemperatureLine;
    const bool hasLastReading = IsTrack(track) && gTrackActivity[track].temperatures.back().value != kNoTemperature;
    return kFirstTemperatureLine + (hasLastReading ? 3 : 2);
}

std::string TrackInfoLine(int track, int line) {
    const std::string& name = gTracks[track].name;
    const TrackActivity& activity = gTrackActivity[track];
    const PositionFix fix = activity.CurrentFix();
    switch (line) {
        case kNameLine: return activity.driverName.empty() ? name : name + " - " + activity.driverName;
        case kTimeLine: return activity.HasFix() ? FormatDate(fix.time) + "   " + FormatTimeOfDay(fix.time) : "";
        case kSpeedLine: return SpeedInRow(track);
        case kPlaceLine: return activity.HasFix() ? PlaceOf(fix) : "";
    }
    return TemperatureLine(activity, (line - kFirstTemperatureLine) * kReadingsPerLine);
}
