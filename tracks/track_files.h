// The files named after a track, and the recording of its history.
#pragma once

#include <string>
#include <string_view>

#include "platform/types.h"
#include "tracks/track_types.h"

// The name followed by `extension` (".bin"). Track names come from outside: one that is no plain
// file name gives the empty text, which no file opens under.
std::string TrackFileName(std::string_view trackName, std::string_view extension);

// Whether "<name>.bin" can be opened for reading.
bool HistoryFileExists(int track);

// Appends the fix to the track's history file while the track is recording. The record has
// reached the system on return, whole or not at all.
void AppendTrackHistoryFix(int track, const PositionFix& fix);

// History files stay open between fixes. Call this before cutting, replacing, renaming or
// deleting one; the next fix opens it again.
void ReleaseHistoryFile(std::string_view fileName);
void ReleaseHistoryFiles();

// Sorts a history file by time, keeping equal records. Recording goes on.
void SortTrackHistory(const std::string& fileName);

// When the track is recording, sorts its history and speed files. The recording ends with this
// unless the track is a live one that is still active.
void CloseTrackHistory(int track);

// Sends `message` (LB_ADDSTRING, CB_ADDSTRING) to the control with the name of each file that
// matches the pattern, cut at its first '.' with `stripExtension`. False when none matches.
bool FillListWithFiles(HWND control, UINT message, const std::string& pattern, bool stripExtension);
