// The handlers of the keyword table, by the files that hold them, and what those share.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "integration/clients/fields.h"
#include "integration/clients/server.h"
#include "model/bus_lines.h"

// "$A,<word>,<code>"
std::string DbAnswer(std::string_view word, std::string_view code = {});

// "T" for no track, "A" for one that nothing serves; null for one that can be sent something.
const char* WhyNotServed(int track);

// A file that a client names lies in the data folder: any other name gives the empty text, which no file opens under.
std::string ClientFilePath(std::string_view name);

// A position of such a file, as people type it; nothing when an angle is zero or cannot be read.
std::optional<GeoPoint> PointOfTypedAngles(std::string_view latitude, std::string_view longitude);

// Scans a line whose format ends in "%n", and gives what follows that place: nothing when the line ends before it.
template <class... Targets>
int ScanWithRest(std::string_view line, std::string_view format, std::string& rest, Targets&&... targets) {
    int at = static_cast<int>(line.size());
    const int count = Scan(line, format, targets..., at);
    rest = line.substr(at);
    return count;
}

// Bit n is set when character n is '1'.
int BitsOfDigits(std::string_view digits);

// Whether the keyword is followed by its comma.
bool HasFields(const DbRequest& request);

// The requests whose fields are a number, the name of a bus line, and 'F' or 'B' for its direction.
inline constexpr char kNoLines[] = "No Lines";

struct LineRequest {
    explicit LineRequest(const DbRequest& request);

    const char* refusal = nullptr;  // the code of the answer, when there is no such direction
    std::string name;               // as it was asked for
    char letter = 0;
    std::string route;        // the name of that direction
    LineDirection direction;  // a copy: whoever hears a broadcast may have the lines loaded anew
};

// session.cpp
DbHandler HandleDbLogin, HandleDbLogoff, HandleDbLogStatus, HandleGetClientName;
DbHandler HandleAddClientTrack, HandleRemoveClientTrack, HandleSetUpdateMode, HandleSetPinRelayMode;

// track_queries.cpp
DbHandler HandleTrackListQuery, HandleDbPositionRequest, HandleDbTrackState, HandleDbTrackSubscribe,
    HandleDbFollowTrack;

// organisation.cpp
DbHandler HandleUnitNumberQuery, HandleAccountTreeQuery, HandleClientTreeQuery, HandleClientTreeUpdate;
DbHandler HandleGetSwitchText, HandleGetRegionSettings, HandleVehicleRename, HandleDriverInfo, HandleDallasKey;
DbHandler HandleShopNumberResponse, HandleGetEntryInfo;
DbHandler HandleDbNotification, HandleSubmitNotification, HandleSubmitUserNotification;

// unit_commands.cpp
DbHandler HandleDbUnitQuery, HandleDbAnalogRequest, HandleGetAirTime, HandleDbUnitSettings, HandleDbUnitAction;
DbHandler HandleDbSetOutputs, HandleDbUnitSound, HandleUnitLogRequest, HandleTestPosition, HandleChannelListMessage;
DbHandler HandleFuelTaxRequest, HandleTemperatureLogRequest;

// unit_texts.cpp
DbHandler HandleDbUnitList, HandleDbAppText, HandleTriggerEndOfRoute, HandleRelayData, HandleCardAnswer;
DbHandler HandleTicket, HandleResponseList, HandleListEntry, HandleUnitPrint;

// alert_regions.cpp
DbHandler HandleGetAlertList, HandleAlertTest, HandleDrawAlerts, HandleActivateUnitAlert, HandleSendUnitAlert;

// places.cpp
DbHandler HandleDescribePoint, HandleDescribeNumberedPoint, HandleRegionAtPoint, HandleRegionNameAtPoint;
DbHandler HandleAddressToLatLon, HandleGetDistance;

// route_server.cpp
DbHandler HandleRouteServerLogin, HandleRouteServerNameRequest, HandleGetRouteInfo, HandleRouteServerResponse;

// map.cpp
DbHandler HandleActivateWindow, HandleDbZoomToArea, HandleMoveMap, HandleStreetSign, HandleStreetSignAtPixel;
DbHandler HandleAddPoint, HandleRemovePoint, HandleMapNote;

// map_picture.cpp
DbHandler HandleDbMapPicture, HandleDbMapPictureFov;

// history.cpp
DbHandler HandleHistoryQuery, HandleReplayHistory, HandleHistoryReport, HandleStopReport, HandleRemotePosition;

// bus_lines.cpp
DbHandler HandleReqRoutes, HandleReqRouteInfo, HandleReqRoutePrimeDef, HandleReqLineStops, HandleReqAllLineStops;
DbHandler HandleReqBusStopInfo, HandleAddStopSign, HandleInitDiagram;

// arrivals.cpp
DbHandler HandleReqRouteSched, HandleReqRouteEstRuler, HandleReqRouteEstStop, HandleReqRouteStatus;
