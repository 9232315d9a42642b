// Making a history file out of others: merging, archiving, restoring, purging.
//
// The new file is written beside the old one and takes its place only when it is complete and on the disk, so a crash
// or a full disk loses nothing. A live vehicle need not be stopped: its next fix goes into the new file.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/types.h"

class LongWork;

// The records of a file from one time up to, and without, another.
struct HistorySource {
    std::string path;
    int64_t from = INT64_MIN;
    int64_t before = INT64_MAX;
};

// Replaces `target`, which may be one of the sources, by their records in the order of time; equal ones all stay.
// Returns what the operator has to be told; empty when it is done. After a failure the target is as it was.
// With `turns` positions and alarms have theirs meanwhile.
std::string WriteHistoryFile(const std::string& target, const std::vector<HistorySource>& sources,
                             LongWork* turns = nullptr);

// Drops the records before the time, and the file when none is left. The result is the same as above.
std::string PurgeHistoryFile(const std::string& fileName, int64_t breakOff);

// Asks the operator for the files and for the one that they shall become.
void MergeTrackHistories(HWND owner);
