// The orders in which tracks are listed.
#include "tracks/list/order.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "base/natural_order.h"
#include "base/text.h"
#include "model/track_tables.h"

namespace {

bool BeginsWithDigit(const std::string& name) {
    return name[0] >= '0' && name[0] <= '9';
}

// Takes the number off the front of the name. A name without one counts as the largest.
uint64_t TakeLeadingNumber(std::string_view& name) {
    uint64_t number = std::numeric_limits<uint64_t>::max();
    name.remove_prefix(std::from_chars(name.data(), name.data() + name.size(), number).ptr - name.data());
    return number;
}

template <class Number>
int CompareNumbers(Number a, Number b) {
    return (a > b) - (a < b);
}

}  // namespace

int CompareTracksByName(int a, int b) {
    const TrackRecord& first = gTracks[a];
    const TrackRecord& second = gTracks[b];
    if (!BeginsWithDigit(first.name) && !BeginsWithDigit(second.name)) {
        return first.kind != second.kind ? first.kind - second.kind : CompareNatural(first.name, second.name);
    }
    std::string_view firstRest = first.name;
    std::string_view secondRest = second.name;
    const int order = CompareNumbers(TakeLeadingNumber(firstRest), TakeLeadingNumber(secondRest));
    return order != 0 ? order : CompareNoCase(firstRest, secondRest);
}

int CompareTracksByDriver(int a, int b) {
    return CompareNatural(gTrackActivity[a].driverName, gTrackActivity[b].driverName);
}

int CompareTracksByLine(int a, int b) {
    return CompareNatural(gTrackActivity[a].lineName, gTrackActivity[b].lineName);
}

int CompareTracksByStatusColor(int a, int b) {
    return CompareNumbers(gTrackActivity[a].groupColor, gTrackActivity[b].groupColor);
}
