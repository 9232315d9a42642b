// What a stand-in unit has stored: its latest positions and events, the fixed messages of its driver, and the regions
// and routes it was given.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct StoredPosition {
    uint32_t time;
    int32_t latitude, longitude;
};

class UnitMemory {
public:
    void StorePosition(const StoredPosition& fix);
    void StoreEvent(std::string_view eventReport);
    // The unit's own acknowledgements tell which entities come and go.
    void FollowEntities(std::string_view answer);

    // Nothing when the command is not about the memory; empty when the unit takes it in silence.
    std::optional<std::string> Answer(std::string_view command);

private:
    std::string Summary() const;
    std::string Positions(uint32_t since);
    std::string Messages(size_t page) const;

    std::deque<StoredPosition> positions_;  // oldest first
    uint32_t handedOver_ = 0;               // the time of the last that was fetched as new
    std::deque<std::string> events_;        // newest first, as in a page
    std::vector<std::string> entities_;     // kind, name and time, as in a page
};
