// The track tables. A track's number, its index in gTracks and gTrackActivity, is its identity
// everywhere. Adding a track may move the tables: keep no reference into them across that.
#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "base/geo/projection.h"
#include "model/track_types.h"

// Only the functions below grow and shrink the tables.
inline std::vector<TrackRecord> gTracks;
inline std::deque<TrackActivity> gTrackActivity;  // a new track moves none of the others
inline std::vector<int> gTrackNameIndex;          // track numbers in byte order of their names
inline int gTrackCount = 0;

inline int gSelfTrack = -1;        // the own vehicle
inline int gFollowedTrack = -1;    // the track that the map follows
inline bool gHistoryMode = false;  // only history tracks are listed and repainted

// What the windows and the history files must hear of the tracks.
struct TrackListener {
    void (*changed)(int track) = [](int) {};      // it became active; -1: the set of tracks changed
    void (*linkChanged)(int track) = [](int) {};  // another link state, or port
    void (*callEnded)(int track) = [](int) {};    // while its link still counts as up
    void (*stopped)(int track) = [](int) {};      // its link is down
    void (*moved)(int track) = [](int) {};        // it has a new position, and then:
    void (*regionsChecked)(int track) = [](int) {};
    void (*chosen)(int track) = [](int) {};  // the operator has gone to it, or to its alarm
    void (*discarding)() = [] {};            // all tracks are about to go
    void (*outOfMemory)() = [] {};
};
inline TrackListener gTrackListener;

inline bool IsTrack(int track) {
    return track >= 0 && track < gTrackCount;
}

// The look-ups return the track number, or -1.
// Exactly this name and kind; fast enough for every position packet.
int FindTrackByName(std::string_view name, char kind);
// Never a history track. Also takes a name in another letter case, unless one is exactly this.
int FindVehicle(std::string_view name);
// The first live track with the number that the text begins with.
int FindTrackByUnitNumber(const std::string& text);
int FindTrackByDriverNumber(const std::string& text);
// These two ignore letter case.
int FindTrackByDriverName(std::string_view name);
int FindGatewayTrackByUnitId(std::string_view unitId);

// Returns the track of this name (any letter case, cut to kMaxTrackName) and kind, creating it
// when there is none, and makes it active on `port`: a serial port, kGatewaySource, or negative
// for a track that stays inactive. A live track records its fixes from then on; a history track
// without a history file stays inactive. Returns -1 when memory has run out.
int AddTrack(std::string_view name, char kind, int port);

// Appends an inactive track without looking for one of that name; -1 when memory has run out.
int CreateTrack(std::string_view name, char kind);

void RenameTrack(int track, std::string_view name);

// Whoever keeps the name of a track, in a window, a file or a list, joins to hear that it has got another. Joining
// twice changes nothing.
using RenameListener = void (*)(int track, const std::string& oldName);
void WhenTrackRenamed(RenameListener listener);

// Makes a track inactive and off line, and forgets its fixes, queued messages and window.
void ResetTrackActivity(int track);

// The operator has asked a vehicle where it is: its next fix brings the map there. Only the vehicle that he asked last
// does so, and not when its answer comes minutes later, for then he looks at something else.
void LocateOnNextFix(int track);
bool TakeLocateRequest(int track);  // for each fix; true once

// Empties the tables and closes the open history files; no track is followed afterwards.
void DiscardAllTracks();

// The name followed by `extension` (".bin"). Track names come from outside: a letter that no file name may have is
// written as another that looks much like it. The empty name gives the empty text, which no file opens under.
std::string TrackFileName(std::string_view trackName, std::string_view extension);

// Whether "<name>.bin" can be opened for reading.
bool HistoryFileExists(int track);

// The place to tell him: for a unit that has lost its position, and reports 0/0, where it was last.
GeoPoint PlaceOrLastKnown(int track, int32_t latitude, int32_t longitude);
