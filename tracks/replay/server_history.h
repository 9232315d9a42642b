// A vehicle's past as the gateway server has recorded it, and the history tracks that show it.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

// Asks the server for the fixes of a span. In "<name>.bin" they take the place of those of the same seconds. The span
// is then replayed, unless there is somebody to be told.
void RequestTrackHistory(const std::string& name, uint32_t from, uint32_t to, std::function<void(bool came)> told = {});

// With "<name>.bin": opens that file as a history track and centres the map on its first fix.
// With a text that holds no '.': gives every live track its history entry.
void ShowFetchedHistory(const std::string& fileName);

// The same for a span of that file, at its first record. False, and nothing is opened, when the span holds none.
bool PrepareReplay(const std::string& name, uint32_t from, uint32_t until);
