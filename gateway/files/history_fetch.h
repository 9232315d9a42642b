// The wait for a span of a vehicle's past, which the server sends like a file. There is one at a time.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "gateway/protocol.h"

struct HistorySpan {
    std::string fileName;  // as the server calls it
    uint32_t from = 0;
    uint32_t to = 0;
};

// Told what came; nothing when the server stays silent or sends a damaged file.
using HistoryListener = std::function<void(const HistorySpan& span, const std::optional<std::string>& fixes)>;

// Gives up the wait for another span.
void FetchHistory(const std::string& track, const HistorySpan& span, HistoryListener arrived);
void ForgetHistoryRequest();

// Takes the block when it belongs to that span.
bool TakeHistoryBlock(const FileBlock& block);
void HistoryTick();
