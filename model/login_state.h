// What the gateway log-in has reached, and the switches that the organisation's server sets for all its operators.
#pragma once

#include <cstdint>
#include <map>

inline bool gGatewayLoggedIn = false;        // from the accepted log-in until the log-out or the loss of the link
inline bool gGatewayTracksReady = false;     // the server has announced all its tracks
inline bool gTruckTypesLoaded = false;       // "Trucktyp" was read; no track is listed or drawn before
inline bool gTrackSetupChanged = false;      // the operator (de)activated a track: the log-out tells the server
inline std::map<int, bool> gActiveAtServer;  // as it last announced each track
inline uint32_t gTcpBytesIn = 0;             // bytes received from the gateway

// Set by notifications of the server, cleared at log-out.
inline bool gOrvelLogin = false;  // the server, not this program, answers the log-ins of drivers
inline bool gEngineReleaseMode = false;
inline bool gWmbMode = false;

// The organisation switches of the log-in answer, cleared at log-out.
inline bool gOrgRelayMode = false;
inline bool gOrgMessagingMode = false;
inline bool gOrgColumnLayout = false;
inline bool gAfcMode = false;
inline bool gLineDiagramOption = false;     // also how vehicles are coloured and labelled
inline bool gWideRouteTolerance = false;    // also: schedules are sent to the server, not checked here
inline bool gUseEndOfRouteHandler = false;  // HandleEndOfRoute takes the place of CheckRouteSchedules
inline bool gUnitScheduleMode = false;
inline bool gNoLineScheduleRequests = false;
inline bool gStateColouringOff = false;  // tracks keep their own colour instead of that of their route state
inline bool gHideAreaInLocation = false;
