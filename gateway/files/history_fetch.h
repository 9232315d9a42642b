// The wait for spans of the vehicles' past, which the server sends like files. Each is asked for when the one before
// it has come.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "gateway/protocol.h"

struct HistorySpan {
    std::string fileName;  // as the server calls it
    uint32_t from = 0;
    uint32_t to = 0;
};

// Told what came; nothing when the server stays silent or sends a damaged file. The file has the name that it has here
// by then.
using HistoryListener = std::function<void(const HistorySpan& span, const std::optional<std::string>& fixes)>;

void FetchHistory(const std::string& track, const HistorySpan& span, HistoryListener arrived);
void ForgetHistoryRequests();
// The server has announced its vehicles, perhaps after a lost link.
void RepeatHistoryRequests();
std::vector<std::string> MissingHistories();  // a line for each, for the operator

// Takes the block when it belongs to the span that was asked for.
bool TakeHistoryBlock(const FileBlock& block);
void HistoryTick();
