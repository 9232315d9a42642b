// The two records that describe a track: what it is (TrackRecord) and what it is doing
// (TrackActivity). Both live in memory only; PositionFix is also the record of the history files.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "model/track_letters.h"
#include "platform/types.h"

constexpr int kPortCount = 16;
// Port numbers from 16 up are carriers without a line: the gateway, IP links.
constexpr bool IsSerialPort(int port) {
    return port >= 0 && port < kPortCount;
}

// Time in seconds since 1970 (UTC); position in 1/100 arc-second.
struct PositionFix {
    uint32_t time = 0;
    int32_t latitude = 0;
    int32_t longitude = 0;

    // A receiver without a position reports 0/0; such records are never drawn or measured.
    bool IsNull() const { return latitude == 0 && longitude == 0; }
    bool operator==(const PositionFix&) const = default;
};
static_assert(sizeof(PositionFix) == 12);

// TrackRecord::remoteLink
constexpr uint8_t kRemoteDialUp = 1;
constexpr uint8_t kRemoteIp = 2;

constexpr size_t kMaxTrackName = 16;

struct TrackRecord {
    COLORREF color = 0x00FF00;
    uint8_t symbol = 2;
    std::string name;  // key of gTrackNameIndex: change it with RenameTrack only
    char kind = 0;
    char subKind = 0;         // unit model of a data-link track
    uint32_t unitNumber = 0;  // for a fixed IP link also the IPv4 address, host order
    char linkType = 0;        // a letter of track_letters.h, as the two above
    std::string address;      // telephone number or dotted address
    std::string unitText;     // identifier or telephone number of the units that are no ZPU
    uint8_t remoteLink = 0;
    uint32_t truckTypeId = 0;
    uint32_t territoryId = 0;
    uint8_t port = 0;  // serial port of a locally set-up track
    std::string satelliteId;
    std::array<uint32_t, 2> unitKey{};
    int16_t dataKind = 0;
    uint32_t modemStringOffset = 0;  // of a remote receiver: its text in "trkdata"; 0 none
    std::array<uint8_t, 2> oceanRegion{};
    std::array<uint32_t, 2> odometer{};
    std::string unitId;

    bool operator==(const TrackRecord&) const = default;
};

// For the letters of kinds, unit models and links.
inline bool IsOneOf(char letter, std::string_view letters) {
    return letters.find(letter) != std::string_view::npos;
}

// A unit with a link of its own that speaks the binary unit messages.
inline bool IsLinkedUnit(const TrackRecord& record) {
    return record.kind == kDataLinkTrack && record.subKind == kZpuUnit;
}

constexpr double kNoTemperature = 999.0;

struct TemperatureReading {
    double value = kNoTemperature;  // degrees Celsius
    uint8_t aux1 = 0;               // relative humidity, per cent
    int8_t aux2 = 0;                // sensor channel

    bool operator==(const TemperatureReading&) const = default;
};

// What a vehicle shows of itself, as its reports have told it.
enum class ReportTopic : uint8_t {
    LastEvent,
    Inputs,
    Speeding,
    Standing,
    Idling,
    OnRoute,
    Temperatures,
    CoolingAlarm,
    Cargo,
    Driver,
    Line,
    Passengers,
    Count
};

// What this program has asked a unit for. The answers reach every station; those to the others change nothing here.
struct AwaitedAnswers {
    uint32_t askedAt = 0;         // tick count of the latest question; 0: none
    std::bitset<256> questions;   // by the types of the answers
    bool engineReadings = false;  // whose question has the type of that for the engine's settings
    bool regionStatus = false;    // for the window of that name
    int messagePage = -1;         // of the messages that its driver has sent; -1: none
    uint8_t entityKind = 0;       // of the regions and routes that it is asked for; 0: all
    uint16_t entities = 0;        // received so far

    bool operator==(const AwaitedAnswers&) const = default;
};

// That a vehicle is in a region which reports long stays.
struct RegionStay {
    std::string region;
    uint32_t since = 0;  // by this computer's clock

    bool operator==(const RegionStay&) const = default;
};

// An order to a unit, or a part of one, until the unit acknowledges it.
struct UnitMessageNode {
    std::vector<uint8_t> message;
    std::vector<uint8_t> ackPattern;
    bool sticky = false;   // a later part
    bool once = false;     // is not repeated
    uint32_t givenAt = 0;  // these two are tick counts
    uint32_t lastSend = 0;
    int sends = 0;

    bool operator==(const UnitMessageNode&) const = default;
};

// A region or shape that is being sent to a unit.
struct EntityDownloadEntry {
    std::string name;
    uint32_t id = 0;
    int32_t points = -1;

    bool operator==(const EntityDownloadEntry&) const = default;
};

// The fetching of the positions that a unit has stored.
struct HistoryFetch {
    bool stopped = true;
    bool openEnded = false;  // everything since the last fetch was asked for
    uint32_t until = 0;      // later positions are not kept
    uint32_t points = 0;     // received so far
    uint8_t blocks = 0;      // received since the unit was last asked for its count

    bool operator==(const HistoryFetch&) const = default;
};

// TrackActivity::sourcePort, beside the serial ports 0 to 15
constexpr int8_t kNoSource = -1;
constexpr int8_t kGatewaySource = 100;  // also the source of a replay

// TrackActivity::lineState; 0 (calling) and 2 (announced) lie between
constexpr int8_t kOffLine = -1;
constexpr int8_t kOnLine = '@';

// TrackActivity::linkState
enum LinkState : uint8_t { kLinkNotActive, kLinkOffLine, kLinkOnLine, kLinkLost, kLinkPoweredOff, kLinkNoAddress };

// TrackActivity::fixSource of a live track ...
constexpr uint8_t kReceiverSilent = 0;
constexpr uint8_t kReceiverNoFix = 1;
constexpr uint8_t kReceiverTracking = 2;
// ... and of a history track, where it chooses the span to replay
constexpr uint8_t kSpanLastDay = 0;
constexpr uint8_t kSpanWholeFile = 1;
constexpr uint8_t kSpanBetweenTimes = 2;

// TrackActivity::sensorDisplay; 0 and 1 show the first reading
constexpr uint8_t kShowNoReadings = 99;
constexpr uint8_t kShowAllReadings = 100;

constexpr int kRecentFixCount = 50;
constexpr int kTrailFixCount = 100;
constexpr int kTemperatureSensors = 7;

// Seconds from the stop before to a stop, and at it.
struct StopTimes {
    uint16_t travel = 0;
    uint16_t dwell = 0;

    bool operator==(const StopTimes&) const = default;
};

// A route that is being loaded into a unit, and how much of it the unit has acknowledged.
struct RouteSendState {
    std::string name;
    uint32_t serial = 0;  // by which the answers find it
    size_t points = 0;
    size_t stops = 0;  // each goes as a check point and as a bus stop
    size_t pointsDone = 0;
    size_t checkPointsDone = 0;
    size_t stopsDone = 0;
    bool finished = false;

    bool operator==(const RouteSendState&) const = default;
};

struct RouteLoad {
    std::string name;        // of the route whose load is begun again until it ends
    uint32_t movedOnAt = 0;  // when it began, or the unit answered last; 0: it has ended
    int failures = 0;        // until it ends
    uint32_t refused = 0;    // the serial for which the unit was given a newer one
    std::vector<RouteSendState> routes;

    bool operator==(const RouteLoad&) const = default;
};

struct TimedRoute {
    std::string route;
    int64_t time = 0;  // local clock seconds

    bool operator==(const TimedRoute&) const = default;
};

// What is under way between the schedule and a unit. A time of 0 is none.
struct RouteSelectionState {
    int64_t requestValue = 0;  // the time of a driver's choice that was refused and that the unit still keeps
    int32_t answerValue = 0;   // came with his choice, and goes back in the answers
    int64_t runEnd = 0;        // of the run that the unit was given; local clock seconds
    TimedRoute withdrawn;      // these two are repeated until the unit confirms them
    TimedRoute replacement;
    uint32_t withdrawnAt = 0;
    uint32_t runIdSentAt = 0;
    std::string runIdText;
    std::string pendingLine;  // a departure that has passed without the unit having taken it
    int64_t pendingDeparture = 0;
    int64_t pendingSince = 0;
    TimedRoute firstStopRun;  // a coming run, and how far the vehicle was from its first stop
    int32_t firstStopMetres = 0;
    std::array<int32_t, 2> fareValues{};
    bool excluded = false;  // from the selections that pass the filter

    bool operator==(const RouteSelectionState&) const = default;
};

// The planned departures of a vehicle's runs, in local clock seconds; 0 for none.
struct RunTimes {
    int64_t announced = 0;  // to come, and shown with the vehicle
    int64_t announcedEnd = 0;
    int64_t begun = 0;  // of the run that it drives
    int64_t left = 0;   // of the last one that has left its first stop, or is waited for no more
    int64_t ended = 0;  // of the last one that is over

    bool operator==(const RunTimes&) const = default;
};

struct TrackActivity {
    bool IsActive() const { return sourcePort >= 0; }
    bool IsOnLine() const { return lineState == kOnLine; }
    // Also while it is lost or switched off.
    bool IsInService() const { return linkState >= kLinkOnLine && linkState <= kLinkPoweredOff; }
    bool IsSureOfOutputs() const { return outputsKnown && !outputsStale; }
    bool HasFix() const { return recentIndex >= 0; }
    // The latest place of the vehicle; a null fix while the track has none.
    PositionFix CurrentFix() const { return HasFix() ? recentFixes[recentIndex] : PositionFix{}; }

    // Source and state
    int8_t sourcePort = kNoSource;
    int8_t lineState = 0;
    uint8_t linkState = 0;
    uint8_t gatewayFlags = 0;    // bit 0: announced behind the set-up; bit 1: a set-up option
    bool justAnnounced = false;  // the server has yet to tell its last known position, which is no sign of life
    bool historyRecording = false;
    bool lineBlocked = false;
    bool reporting = false;  // heard within the contact time-out
    bool silent = false;     // the contact time-out has expired
    uint32_t lastHeard = 0;  // tick count
    int pluginIndex = -1;
    HWND window{};  // the track's open control, settings or emergency window

    // Track list and map
    bool listed = false;  // passes the list's filters, so it is drawn too
    bool statusFilterMatch = false;
    uint8_t pluginFilterMatch = 0;  // not 0: a plug-in hides the track
    char arrowLetter = 0;
    uint32_t groupColor = 0;  // palette index
    bool showTrail = false;
    bool blinkDark = false;  // the next blink step draws the symbol black

    // Fixes, oldest first; the indexes name the newest entry, -1 none
    std::array<PositionFix, kRecentFixCount> recentFixes{};
    std::array<PositionFix, kTrailFixCount> trailFixes{};
    int recentIndex = -1;
    int trailIndex = -1;
    PositionFix shownFix;          // where the map has drawn the symbol, see SymbolFix
    PositionFix regionCheckedFix;  // the position last checked against the alert regions
    uint32_t lateFixTime = 0;      // of the first of the late fixes that keep step with the clock; 0: none
    uint32_t lateFixTick = 0;      // when that one came
    double speed = 0;              // km/h; for a history track the replay rate (see replay.h)
    int16_t heading = -1;          // in steps of 2 degrees from north
    uint8_t fixSource = 0;         // kReceiver...; for a history track the span to replay, kSpan...
    int32_t rssi = 0;
    int32_t altitude = 0;
    double odometer = 0;  // metres, from the last input report

    // History and replay: byte offsets into the history file, -1 none
    int32_t historyCursor = -1;
    int32_t historyStart = -1;
    int32_t historyEnd = -1;
    std::string historyFileName;     // empty: named after the track
    double replaySpeed = 0;          // km/h
    double replayTotalDistance = 0;  // metres
    double replayTravelled = 0;
    int32_t historyMaxLat = 0;
    int32_t historyMinLat = 0;
    int32_t historyMaxLon = 0;
    int32_t historyMinLon = 0;
    std::string replayLabel;
    std::array<int32_t, 2> measuredSpan{-1, -1};  // the span that replayTotalDistance belongs to
    int32_t measuredCursor = -1;                  // the record that replayTravelled leads to

    // Link to the unit
    std::vector<UnitMessageNode> messageQueue;
    uint32_t lastAnswer = 0;             // to an order, also of another station; tick count
    std::array<uint32_t, 2> unitMask{};  // copy of unitKey, taken when the unit is bound
    uint32_t eventTimeA = 0;             // when the pending history request was last sent; 0 none
    uint32_t eventTimeB = 0;             // the start time that the request carries
    HistoryFetch historyFetch;
    size_t lastLiveBlock = 0;  // hash of the latest block of live positions
    uint32_t lastPollRequest = 0;
    uint32_t resendTime = 0;
    int resendsLeft = 0;
    uint8_t ipLinkState = 0;
    int unitSocket = -1;
    std::string unitTextRest;         // of a text unit: the start of a message whose end has not come yet
    uint32_t unitDayStart = 0;        // its fixes count seconds from here; 0 until it has told its date
    uint32_t unitEarliestSecond = 0;  // a fix before this second of the day belongs to the next day
    uint32_t unitDateAskedAt = 0;
    bool speedsInKmh = false;

    // Messages and acknowledgements
    bool confirmTextDelivery = false;
    int32_t pendingAck = -1;  // the socket of the client that last sent it texts; -1: none has
    uint8_t driverMessageCount = 0;
    AwaitedAnswers awaited;
    bool eventListPending = false;
    uint32_t eventListState = 0;  // events received in the running retrieval

    // Events and alarms
    std::array<uint32_t, size_t(ReportTopic::Count)> latestReports{};  // their times, see TakeAsLatest
    int16_t lastEventCode = 0;
    uint32_t lastEventTime = 0;
    std::string lastEventRegion;
    std::vector<RegionStay> stays;
    int32_t speedingSince = -1;
    uint32_t stopStartTime = 0;
    bool emergencyText = false;
    bool regionLock = false;  // the unit holds the reserved region
    bool engineLocked = false;
    bool poweredOff = false;

    // Inputs, outputs and sensors
    uint32_t inputStates = 0;  // bit k: input k + 1; 24 bits
    bool inputsKnown = false;
    bool ignition = false;
    uint32_t input5Since = 0;
    uint8_t unitModel = 0;          // 1 to 3, by its inputs and outputs; 0 unknown
    uint16_t outputs = 0;           // bit k: output k + 1; the first keeps the engine from starting
    bool outputsKnown = false;      // the unit has reported them
    bool outputsStale = false;      // the link was lost since: a colleague may have switched them
    int32_t orderedOutputs = -1;    // by the commands since that report; -1 none
    uint32_t outputsOrderedAt = 0;  // the latest of these; by this computer's clock
    std::array<TemperatureReading, kTemperatureSensors> temperatures{};
    uint8_t sensorDisplay = 0;
    int32_t coolingStatus = 0;
    char coolingAlarmLetter = 0;  // 'H': temperature alarm
    int32_t stateSince = 0;       // start of the cooling alarm or of the schedule state

    // Regions and shapes on their way to the unit
    uint8_t entityDownloadPending = 0;
    uint8_t regionsSent = 0;
    uint8_t regionsAcked = 0;
    uint8_t shapesSent = 0;
    uint8_t shapesAcked = 0;
    uint16_t pointsTotal = 0;
    uint16_t pointsAcked = 0;
    std::vector<EntityDownloadEntry> entityDownloadList;

    // Driver and load
    std::string driverName;
    int32_t driverNumber = 0;
    std::string trailer1;
    std::string trailer2;
    int32_t listNumber = 0;  // assignment number
    int16_t passengerCount = 0;
    bool overCapacity = false;
    int32_t openTasks = 0;
    int32_t manualStatus = 0;
    bool routeSelectAcked = false;
    int32_t tripStatus = 0;  // as a plug-in tells it: 1, 3 and 5 begin a trip, 2, 4 and 6 end it

    // Route and schedule
    int32_t scheduleConfig = -1;  // -1: not monitored
    int32_t routeActive = 0;
    std::string routeName;
    std::string lineName;  // the line column of the track list
    std::string lateLineText;
    std::string tripText;
    bool lineAssigned = false;   // takes part in the line diagram
    uint8_t routeDirection = 0;  // 1 forward, 2 return, 'd': see keptDirection
    uint8_t keptDirection = 0;
    bool routeNear = false;
    uint8_t offScheduleFlag = 0;  // 0 on time, 1 late, 2 early, 3 left the route
    int32_t minutesOffSchedule = 0;
    uint32_t routeLeaveTime = 0;
    uint32_t routeStartTime = 0;
    uint32_t routeDepartureTime = 0;  // of the selection that the unit has confirmed; local clock seconds
    double routeProgress = 0;
    std::array<int32_t, 2> routeSegment{};    // these two forward and return
    std::array<int32_t, 2> routeTravelled{};  // metres
    bool routeEndReached = false;
    uint8_t plannedEndHour = 0;
    uint8_t plannedEndMinute = 0;
    int32_t routeLastLat = 0;  // where and when it was last found on its route
    int32_t routeLastLon = 0;
    uint32_t routeLastTime = 0;
    uint32_t routeWatchTime = 0;  // a route is stale twenty minutes after this
    int32_t dwellStop = -1;       // the index of the stop at which it stands
    uint32_t dwellSince = 0;
    std::vector<StopTimes> stopTimes;  // of its trip; empty: those of the line
    RunTimes runs;
    uint32_t routeEventTime = 0;  // of the last start or end of a route, by the unit's clock
    int32_t departedStop = -1;    // the last whose departure its terminal has told
    RouteSelectionState selection;
    RouteLoad routeLoad;

    // Nothing in the program heeds these
    bool addedFlag = false;
    uint32_t fetchFrom = 0;  // times of a history fetched from the server
    uint32_t fetchTo = 0;
    uint32_t replayMethod = 0;
    uint32_t ipPollTick = 0;
    bool longHello = false;
    bool textAckPending = false;
    uint8_t listEntryIndex = 0;
    bool eventWarningShown = false;
    uint16_t emergencyCount = 0;
    bool segmentAccepted = false;  // what the driver has answered at his terminal
    bool tripTypeSeen = false;
    uint8_t routeStage = 0;
    uint32_t nextRouteTime = 0;  // the end of the driver's rest
    int32_t stopIndex = -1;
    uint8_t routePartsAcked = 0;

    // Nothing in the program sets these
    bool yellowMark = false;
    std::string driverNote;
    std::array<std::string, kTemperatureSensors> sensorNames;
    uint8_t routeColourState = 0;
    uint32_t lastAddress = 0;            // IPv4, host order
    std::vector<uint8_t> resendMessage;  // empty: nothing to repeat

    bool operator==(const TrackActivity&) const = default;
};

// TrackActivity::offScheduleFlag
enum ScheduleState : uint8_t { kOnTime, kLate, kEarly, kOffRoute };
