// The files named after a track, and the recording of its history.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "model/track_types.h"
#include "platform/types.h"

// Appends the fix to the track's history file while the track is recording. The record has
// reached the system on return, whole or not at all.
void AppendTrackHistoryFix(int track, const PositionFix& fix);

// History files stay open between fixes. Call this before cutting, replacing, renaming or
// deleting one; the next fix opens it again.
void ReleaseHistoryFile(std::string_view fileName);
void ReleaseHistoryFiles();

// Runs a change of a history file, and returns its result. The file's replays go on where they were.
bool ChangeBelowReplays(const std::string& fileName, const std::function<bool()>& change);

// Sorts a history file, or a speed file, by time, keeping equal records. Recording goes on.
constexpr uint32_t kSpeedRecordSize = 20;
void SortTrackHistory(const std::string& fileName, uint32_t recordSize = sizeof(PositionFix));

// The same without notes, for a file that nobody records into. False when that fails.
bool SortHistoryQuietly(const std::string& fileName);

// When the track is recording, sorts its history and speed files if a fix has come late. The recording ends with
// this unless the track is a live one that is still active.
void CloseTrackHistory(int track);

// The time of the earliest fix that has come late and still stands behind later ones; UINT32_MAX when there is none.
uint32_t EarliestLateFix(const std::string& fileName);

// A vehicle that has got another name takes along all that was recorded of it.
void MoveFilesOfRenamed(int track, const std::string& oldName);

// Sends `message` (LB_ADDSTRING, CB_ADDSTRING) to the control with the name of each file that
// matches the pattern, without its extension if `stripExtension`. False when none matches.
bool FillListWithFiles(HWND control, UINT message, const std::string& pattern, bool stripExtension);
