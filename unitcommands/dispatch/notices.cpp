// The lines to the clients, the trip files and the calls for support.
#include "unitcommands/dispatch/notices.h"

#include <map>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "unitcommands/dispatch/message_list.h"

namespace {

std::map<std::string, std::string> gTelephones;  // by their word in lower case

void SendRegionAndPlace(const char* keyword, int32_t number, int32_t latitude, int32_t longitude, bool displayName) {
    const AlertRegion* region = AlertRegionAt(latitude, longitude);
    const std::string name = !region ? "None" : displayName ? region->ShownName() : region->Name();
    BroadcastDbMessage(DbLine("%s,%ld,%s,%s", keyword, number, name, DescribeLocation(latitude, longitude)));
}

}  // namespace

void SendUrMessage(int32_t number, int32_t latitude, int32_t longitude) {
    SendRegionAndPlace("$UR", number, latitude, longitude, true);
}

void SendRsnmMessage(int32_t number, int32_t latitude, int32_t longitude, int flag) {
    SendRegionAndPlace("$RSNM", number, latitude, longitude, flag == 1);
}

void SendEntryInfo(int32_t number, int track) {
    if (!IsTrack(track)) return;
    const std::vector<std::string> texts = ReadMessageList();
    const bool known = number >= 0 && number < std::ssize(texts);
    BroadcastDbMessage(DbLine("$EntryInfo,%ld,%s,%s", number, gTracks[track].name, known ? texts[number] : ""));
}

void AppendTripRecord(int track, const std::string& line, uint32_t trip, uint32_t time) {
    if (!IsTrack(track) || !PlainFileName(line)) return;
    const std::string path = line + ".trp", start = Format("%lu,", trip);
    for (const std::string& known : LinesOf(path))
        if (known.starts_with(start)) return;
    AppendTextLine(path, Format("%s%s,%ld", start, gTracks[track].name, time));
}

void LoadSupportList() {
    const auto lines = ReadTextLines("support.txt");
    gSupportListLoaded = lines.has_value();
    gTelephones.clear();
    for (const std::string& line : lines.value_or(std::vector<std::string>{}))
        if (const auto fields = SplitFields(line); fields.size() >= 2)
            gTelephones[ToLowerCase(Trimmed(fields[0]))] = Trimmed(fields[1]);
}

void TellSupportCall(int track, const std::string& word, uint32_t time) {
    const auto telephone = gTelephones.find(ToLowerCase(word));
    PostMainWindowText(Format("%s, %s, %s, %s", gTracks[track].name, word, Trimmed(FormatTimeOfDay(time)),
                              telephone == gTelephones.end() ? "" : telephone->second),
                       MB_ICONEXCLAMATION);
}
