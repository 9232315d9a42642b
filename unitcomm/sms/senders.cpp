// Telephone numbers: the same one may be written with the country's code or without it.
#include "unitcomm/sms/senders.h"

#include <algorithm>
#include <string>

#include "model/track_tables.h"

namespace {

constexpr size_t kFewestTailDigits = 7;

bool IsSameTelephone(std::string a, std::string b) {
    const auto makePlainAndTellIfLocal = [](std::string& number) {
        std::erase_if(number, [](char character) { return character < '0' || character > '9'; });
        const bool trunkZero = number.starts_with('0');
        if (trunkZero) number.erase(0, 1);
        return trunkZero || number.size() < kFewestTailDigits;
    };
    const bool sameForm = makePlainAndTellIfLocal(a) == makePlainAndTellIfLocal(b);
    if (a.size() > b.size()) a.swap(b);
    return !a.empty() && (sameForm || a.size() < kFewestTailDigits ? a == b : b.ends_with(a));
}

// Empty for one that sends no short messages.
std::string TelephoneOf(const TrackRecord& record) {
    if (record.kind == kDataLinkTrack && record.subKind == kBenefonUnit) return record.unitText;
    return IsLinkedUnit(record) && record.linkType == kSmsLink ? record.address : "";
}

}  // namespace

int FindTrackBySmsSender(std::string_view number) {
    for (int track = 0; track < gTrackCount; ++track)
        if (IsSameTelephone(std::string(number), TelephoneOf(gTracks[track]))) return track;
    return -1;
}
