// Trailers are hooked and dropped, and the cargo's equipment tells its state.
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "integration/plugins/host.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "tracks/list/list.h"
#include "tracks/locations/trailers.h"
#include "tracks/position.h"
#include "unitreports/terminal/handlers.h"

namespace {

constexpr std::pair<std::string_view, int32_t> kCargoStates[] = {
    {"EM", 100}, {"LD", 101}, {"LT", 102}, {"LR", 103}, {"LH", 103}};

void ShowInLineColumn(int track, int32_t number) {
    gTrackActivity[track].lineName = std::to_string(number);
    InvalidateTrackList();
}

void SetCoolingAlarm(const RelayText& relay, std::string_view rest, char letter, int32_t since) {
    int32_t value = 0;
    if (Scan(rest, "%ld", value) != 1 || !TakeAsLatest(relay.track, ReportTopic::CoolingAlarm, relay.time)) return;
    ShowInLineColumn(relay.track, value % 1000);
    gTrackActivity[relay.track].coolingAlarmLetter = letter;
    gTrackActivity[relay.track].stateSince = since;
}

template <class Key>
TrailerRecord* FindTrailer(const Key& key, Key TrailerRecord::*field) {
    const auto found = std::ranges::find(gTrailers, key, field);
    return found == gTrailers.end() ? nullptr : &*found;
}

// Another vehicle may have taken it since, whose text has come first.
bool TakeAsLatestAboutTrailer(const RelayText& relay, TrailerRecord& trailer) {
    if (relay.time == 0) return true;
    if (relay.time < trailer.toldAt) return false;
    trailer.toldAt = std::min(relay.time, CurrentUnixTime());  // no clock that is ahead shuts out the others
    return true;
}

void ForgetTrailer(TrackActivity& activity, const TrailerRecord& trailer) {
    for (std::string* slot : {&activity.trailer1, &activity.trailer2})
        if (*slot == trailer.name) slot->clear();
}

void Hook(const RelayText& relay, TrailerRecord& trailer) {
    trailer.hooked = true;
    trailer.place.clear();
    for (int track = 0; track < gTrackCount; ++track)
        if (track != relay.track) ForgetTrailer(gTrackActivity[track], trailer);
    TrackActivity& activity = gTrackActivity[relay.track];
    if (activity.trailer1.empty()) activity.trailer1 = trailer.name;
    if (activity.trailer1 != trailer.name) activity.trailer2 = trailer.name;
    ShowTrailer();
    InvalidateTrackList();
}

void Unhook(const RelayText& relay, TrailerRecord& trailer) {
    const GeoPoint place = PlaceOrLastKnown(relay.track, relay.latitude, relay.longitude);
    trailer.hooked = false;
    trailer.latitude = place.lat;
    trailer.longitude = place.lon;
    if (const AlertRegion* region = AlertRegionAt(place.lat, place.lon)) trailer.place = region->Name();
    ShowTrailer();
    ForgetTrailer(gTrackActivity[relay.track], trailer);
    InvalidateTrackList();
}

// In some texts the trailer's id is the third of the fields that stars part. The plug-ins also hear of a trailer that
// the organisation does not know.
void ChangeTrailer(const RelayText& relay, std::string_view rest, bool hooked) {
    const bool inFields = relay.text.find(hooked ? "RQD,Hooked," : "RQD,Unhooked,") != std::string::npos;
    int32_t id = 0;
    if (Scan(rest, inFields ? "%*[^*]*%*[^*]*%ld" : "%ld", id) != 1) return;
    SendToPlugins(Format("Trailer %s:%s,%ld", hooked ? "Hooked" : "Unhooked", relay.vehicle, id));
    TrailerRecord* trailer = FindTrailer(id, &TrailerRecord::id);
    if (trailer && IsTrack(relay.track) && TakeAsLatestAboutTrailer(relay, *trailer))
        (hooked ? Hook : Unhook)(relay, *trailer);
}

}  // namespace

void StartCoolingAlarm(const RelayText& relay, std::string_view rest) {
    SetCoolingAlarm(relay, rest, 'H', int32_t(CurrentUnixTime()));
}

void EndCoolingAlarm(const RelayText& relay, std::string_view rest) {
    SetCoolingAlarm(relay, rest, 0, -1);
}

void TakeCargoState(const RelayText& relay, std::string_view rest) {
    std::string number, code;
    int32_t value = 0;
    if (Scan(rest, "%[^,],%[^,]", number, code) != 2 || Scan(number, "%ld", value) != 1) return;
    if (!TakeAsLatest(relay.track, ReportTopic::Cargo, relay.time)) return;
    ShowInLineColumn(relay.track, value % 1000);
    for (const auto& [letters, state] : kCargoStates)
        if (code.starts_with(letters)) gTrackActivity[relay.track].coolingStatus = state;
}

void TakeCoolingStatus(const RelayText& relay, std::string_view rest) {
    if (TakeAsLatest(relay.track, ReportTopic::Cargo, relay.time))
        Scan(rest, "%*d,%d", gTrackActivity[relay.track].coolingStatus);
}

void TakeDistribution(const RelayText& relay, std::string_view rest) {
    int16_t number = 0;
    if (Scan(rest, "%hd", number) == 1 && TakeAsLatest(relay.track, ReportTopic::Line, relay.time))
        ShowInLineColumn(relay.track, number);
}

void HookTrailer(const RelayText& relay, std::string_view rest) {
    ChangeTrailer(relay, rest, true);
}

void UnhookTrailer(const RelayText& relay, std::string_view rest) {
    ChangeTrailer(relay, rest, false);
}

// "1,<id>" while it tows, "0" when it does not; the unit repeats both.
void TakeTowState(const RelayText& relay, std::string_view rest) {
    int32_t state = 0, id = 0;
    const int count = Scan(rest, "%d,%ld", state, id);
    std::string& towed = gTrackActivity[relay.track].trailer1;
    if (count == 2 && state == 1 && towed.empty()) {
        TrailerRecord* trailer = FindTrailer(id, &TrailerRecord::id);
        if (trailer && TakeAsLatestAboutTrailer(relay, *trailer)) Hook(relay, *trailer);
    } else if (count == 1 && state == 0 && !towed.empty()) {
        TrailerRecord* trailer = FindTrailer(towed, &TrailerRecord::name);
        if (!trailer) {  // the organisation has it no more, or by another name
            towed.clear();
            return InvalidateTrackList();
        }
        if (!TakeAsLatestAboutTrailer(relay, *trailer)) return;
        trailer->place.clear();
        Unhook(relay, *trailer);
    }
}
