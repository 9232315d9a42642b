// Ties tracks to the ports of their links, and unties them.
#pragma once

// The port serves the track from now on: it is active, and its fixes are recorded.
void ServeTrackOnPort(int track, int port);
// The same, and the unit is polled; it is on line once it answers.
void BindTrackToPort(int track, int port);
// That on the first port of that kind; nothing without one.
void BindTrackToSmsModemPort(int track);
void BindTrackToMpt1327Port(int track);
void BindTrackToTetraPort(int track);
void BindTrackToPacCommPort(int track);
void BindTrackToKtzModemPort(int track);
void AssignUnitToRadioPort(int track);  // MAP27
// Binds and polls every GPS track, for the infra-red station.
void BindGpsTracksToPort(int port);
// Starts a GPS track on the port that its record names. False, and the operator is told, when no receiver
// or unit is set up there.
bool ConnectGpsTrack(int track);

// The unit has been heard on this port: the track is on line, and the windows that show it learn so.
void BringTrackOnLine(int port, int track);
// The first track that the port serves, or -1.
int FindTrackServedByPort(int port);
// The telephone call of the track has ended, or has not got through.
void TakeTrackOffCall(int track);
// Takes a unit off line: empties its queue, sends it the release command and frees its port.
void ResetUnitPendingList(int track);

// Set in the port set-up: the infra-red station fetches the history of every unit that says hello.
inline bool gInfraRedAutoFetch = false;
// Between two fetches the station calls for the next vehicle: from the end of one to the next hello.
inline bool gInfraRedStationFree = true;
