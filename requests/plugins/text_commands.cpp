// What plug-ins ask for in words: the commands of slot 1, and the addresses of slot 24.
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/clients/log.h"
#include "integration/plugins/host.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "requests/address_request.h"
#include "requests/plugins/callbacks.h"
#include "requests/plugins/vehicle_status.h"
#include "routes/exchange/route_messages.h"
#include "routes/lines/bus_lines.h"
#include "shell/windows/traffic_log.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/packet_relay.h"

namespace {

struct Command {
    const std::string& whole;
    const std::string& fields;  // what follows the keyword

    std::string FirstWord() const {
        std::string word;
        Scan(fields, "%s", word);
        return word;
    }
};

// "MMDDYYhhmmss,user,"
std::string Signature() {
    return Format("%s,%s,", DbLocalClock(false), gUserName);
}

void TellAlertList(const Command&) {
    std::string text = "Alerts:";
    for (const std::string& name : BuildSortedAlertNameList()) text += name + '-' + GetAlertDisplayName(name) + ';';
    SendToPlugins(text);
}

void SendToSign(const Command& command) {
    constexpr uint8_t kSignSubType = 225;
    const size_t comma = command.fields.find(',');
    const int track = comma == std::string::npos ? -1 : GatewayTrackNamed(command.fields.substr(0, comma));
    if (track >= 0) QueuePacketRelayMessage(track, kSignSubType, "WMB" + command.fields.substr(comma), false);
}

void NotifySupervisor(const Command& command) {
    if (gUserLevel != kServerLevel)
        SendGatewayTextMessage53(kServerItself, kSuperNotificationKind, command.fields, "Dadov");
}

void StartRoute(const Command& command) {
    constexpr size_t kLongestRoute = 9;
    std::string name, route;
    if (Scan(command.fields, "%[^,],%[^,]", name, route) < 2 || route.size() > kLongestRoute) return;
    if (const int track = GatewayTrackNamed(name); track >= 0)
        QueueRouteSelection(track, {.route = route, .time = CurrentUnixTime() + gTimeZoneOffset});
}

void EndRoute(const Command& command) {
    constexpr uint8_t kRouteSubType = 220;
    std::string name;
    Scan(command.fields, " %[^,]", name);
    const int track = GatewayTrackNamed(name);
    if (track < 0) return;
    QueuePacketRelayMessage(track, kRouteSubType, "TriggerEndOfRoute", false);
    SendGatewayCommand(Format("TriggerEndOfRouteFromDll,%s,%s", name, Signature()));
}

void SetManualStatus(const Command& command) {
    const int track = TakeManualStatus(command.whole);
    if (track < 0) return;
    SendGatewayCommand(Format("Client,ManualStatusUpdate,%s,%d,%s", gTracks[track].name,
                              gTrackActivity[track].manualStatus, Signature()));
    SendGatewayTextMessage(kEveryStation, kManualStatusKind, command.whole);
}

void SetStatusColours(const Command& command) {
    if (TakeStatusColours(command.whole)) SendGatewayTextMessage(kEveryStation, kStatusColoursKind, command.whole);
}

void HideGatewayTracks(bool hidden) {
    for (int track = 0; track < gTrackCount; ++track)
        if (gTracks[track].kind == kGatewayTrack) gTrackActivity[track].pluginFilterMatch = hidden;
}

void FilterList(const Command& command) {
    HideGatewayTracks(true);
    std::vector<std::string> names = SplitFields(command.fields, ';');
    names.pop_back();  // each name ends with its semicolon
    for (const std::string& name : names)
        if (const int track = FindTrackByName(name, kGatewayTrack); track >= 0)
            gTrackActivity[track].pluginFilterMatch = 0;
    RefillTrackList();
}

void UnfilterList(const Command&) {
    HideGatewayTracks(false);
    RefillTrackList();
}

void SetTripStatus(const Command& command) {
    const int track = TakeTripStatus(command.fields);
    if (track < 0) return;
    AppendLogLine(TrackLogWindow(track), AsDbLine(command.whole));
    if (gUserLevel == kServerLevel)
        SendGatewayTextMessage(gTracks[track].name, kTripStatusKind, TripStatusMessage(track));
}

void FetchUsersFile(const Command& command) {
    std::string first, second;
    if (Scan(command.fields, "%[^,],%s", first, second) == 2) SendGatewayPacket52(first, second);
}

// "*.ext" stands for the files of that kind which are here already.
void FetchFiles(const Command& command) {
    const std::string name = command.FirstWord();
    if (!name.starts_with("*.")) return RequestServerFile(name);
    if (name != FileNamePart(name)) return;
    for (const std::string& file : FindFiles(name)) RequestServerFile(file);
}

void SendFile(const Command& command) {
    if (PlainFileName(command.FirstWord())) QueueFileUploadAs(command.FirstWord(), "");
}

void SendUsersFile(const Command& command) {
    if (PlainFileName(command.FirstWord())) QueueFileUpload(command.FirstWord());
}

struct Keyword {
    std::string_view text;
    void (*run)(const Command&);
    bool goesOn = false;
};

// The first that occurs anywhere in the text takes it.
constexpr Keyword kKeywords[] = {
    {"RequestAlertList", TellAlertList},
    {"SendPsnMsg2Sign:", SendToSign},
    {"RequestScheduleFromDB", [](const Command&) { RequestExpectedSchedules(); }},
    {"SendSuperNotification:", NotifySupervisor},
    {"TriggerStartOfRoute:", StartRoute},
    {"TriggerEndOfRoute:", EndRoute},
    {kManualStatusWord, SetManualStatus, true},
    {kStatusColoursWord, SetStatusColours},
    {"FilterListOn:", FilterList},
    {"FilterListOff:", UnfilterList},
    {"MT-Status:", SetTripStatus},
    {"SendMessageToVB:", [](const Command& command) { BroadcastDbMessage(DbLine("$%s", command.fields)); }},
    {"FetchUserFileFromUser:", FetchUsersFile},
    {"FetchFileFromServer:", FetchFiles},
    {"FetchUserFileFromServer:", [](const Command& command) { RequestServerFileEx(command.FirstWord()); }},
    {"SendFileToServer:", SendFile},
    {"SendUserFileToServer:", SendUsersFile},
    {"RtMgr,Goodbye", [](const Command&) { SendGatewayCommand("RtMgr,Goodbye"); }},
    {"RtMgr,Hello", [](const Command&) { SendGatewayCommand("RtMgr,Hello"); }},
};

void RunTextCommand(const std::string& text) {
    for (const Keyword& keyword : kKeywords) {
        const auto fields = TextAfter(keyword.text, text);
        if (fields) keyword.run({text, *fields});
        if (fields && !keyword.goesOn) return;
    }
    if (!text.empty()) SendGatewayCommand(text);
}

}  // namespace

std::optional<std::string> TextAfter(std::string_view marker, const std::string& text) {
    const size_t at = text.find(marker);
    if (at == std::string::npos) return std::nullopt;
    return text.substr(at + marker.size());
}

void PluginHostMessage(const char* given) {
    const std::string text = TextArg(given).chars;
    ShowInDbLogWindow(text);
    if (gDbTrafficLog) LogToDllLog(text, DllLogKind::Before);
    RunTextCommand(text);
    if (gDbTrafficLog) LogToDllLog(text, DllLogKind::After);
}

const char* PluginAddressToLatLon(const char* given) {
    static std::string answer;
    const std::string request = TextArg(given).chars;
    if (const auto text = TextAfter("StringToScreenOrder:", request))
        answer = ConvertToDisplayOrder(*text);
    else
        answer = AnswerAddressRequest(request, "DllLATLON-Response", "Dll-ADDRESSTOLATLON")
                     .value_or("$Dll-ADDRESSTOLATLON,S\r\n");
    return answer.c_str();
}
