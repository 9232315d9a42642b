// TICKETMANAGEMENT sends tickets and shows what has become of them; NEWMISSION sends a driver to a place.
#include <algorithm>
#include <ranges>

#include "alerts/events/alarm_lists.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/unit_windows.h"
#include "tracks/list/list.h"
#include "tracks/status/track_combo.h"
#include "unitcommands/dispatch/tickets.h"

namespace {

constexpr char kTicketWindow[] = "TICKETMANAGEMENT", kMissionWindow[] = "NEWMISSION";
constexpr int kClockText = 215, kNumberField = 1409, kTextField = 221, kSendButton = 265, kCancelButton = 144;
constexpr int kTicketList = 155, kPointText = 216;

// By Ticket::State.
constexpr const char* kStateNames[] = {"Sent",   "Acknowledged",    "Answered", "Being cancelled",
                                       "Closed", "Not acknowledged"};

struct TicketRow {
    int track = -1;
    uint32_t number = 0;
    std::string text;

    bool operator==(const TicketRow&) const = default;
};
std::vector<TicketRow> gRows;  // of the open window

struct Mission {
    HWND window;
    GeoPoint destination;
};
std::vector<Mission> gMissions;  // of the open windows; the one used last stands at the end

std::string TextOf(const Ticket& ticket) {
    std::string text;
    for (const std::string& line : BreakIntoLines(ticket.text, SIZE_MAX)) text += line + " ";
    if (!ticket.answer.empty()) text = Format("[%s]  %s", ticket.answer, text);
    return Format("%lu\t%s\t%s\t%s\t%s", ticket.number, gTracks[ticket.track].name, FormatTimeOfDay(ticket.time),
                  Translate(kStateNames[ticket.state]), text);
}

// The latest comes first. The selection stays with its ticket.
void ShowTickets(HWND window) {
    std::vector<TicketRow> rows;
    for (const Ticket& ticket : gTickets | std::views::reverse)
        rows.push_back({ticket.track, ticket.number, TextOf(ticket)});
    if (rows == gRows) return;
    const std::optional<ListRow> selected = SelectedRow(window, kTicketList);
    const TicketRow chosen = selected ? gRows[selected->index] : TicketRow{};
    const LRESULT top = SendDlgItemMessage(window, kTicketList, LB_GETTOPINDEX);
    gRows = std::move(rows);
    SendDlgItemMessage(window, kTicketList, LB_RESETCONTENT);
    for (const TicketRow& row : gRows) {
        const int index = AddColumnRow(window, kTicketList, row.text);
        if (row.number == chosen.number && row.track == chosen.track)
            SendDlgItemMessage(window, kTicketList, LB_SETCURSEL, index);
    }
    SendDlgItemMessage(window, kTicketList, LB_SETTOPINDEX, top);
}

void OpenTickets(HWND window, int) {
    FillVehicleCombo(window, SelectedTrack());
    SetDlgItemInt(window, kNumberField, NextTicketNumber());
    FitListColumns(window, kTicketList);
    gRows.clear();
    RefreshTicketWindow();
}

// False when the operator has been told why it does not go.
bool SendTypedTicket(HWND window, int track, uint32_t number, const std::string& lastLine) {
    const std::string text = Trimmed(GetDlgItemText(window, kTextField));
    const char* objection = nullptr;
    if (text.empty())
        objection = "Write the text first.";
    else if (!gTrackActivity[track].IsActive())
        objection = "The vehicle is not active.";
    else if (SendTicketToUnit(gTracks[track].name, number, kUsualDisplayBlock, text + lastLine, "") != kTicketQueued)
        objection = "The text does not fit the 32 lines of a ticket.";
    else
        gTickets.back().isOperators = true;
    if (objection) RefuseField(window, kTextField, Translate(objection));
    return !objection;
}

void SendTicket(HWND window, int) {
    const int track = ChosenComboTrack(window);
    const int32_t number = GetDlgItemInt(window, kNumberField);
    if (!IsTrack(track)) return RefuseField(window, kTrackCombo, Translate("Choose a vehicle first."));
    if (number <= 0) return RefuseField(window, kNumberField, Translate("This value cannot be used."));
    if (!SendTypedTicket(window, track, uint32_t(number), "")) return;
    SetDlgItemText(window, kTextField, "");
    SetDlgItemInt(window, kNumberField, NextTicketNumber());
    SetFocus(GetDlgItem(window, kTextField));
    ShowTickets(window);
}

// Without a selected row it is the ticket that the fields name, which somebody else may have sent.
void CancelTicket(HWND window, int) {
    const std::optional<ListRow> row = SelectedRow(window, kTicketList);
    const int track = row ? gRows[row->index].track : ChosenComboTrack(window);
    if (!IsTrack(track)) return ShowListRequiredMessage(window);
    const uint32_t number = row ? gRows[row->index].number : uint32_t(GetDlgItemInt(window, kNumberField));
    if (MessageBox(window, Format(Translate("Cancel ticket %lu of %s?"), number, gTracks[track].name),
                   GetWindowText(window), MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) != IDYES ||
        !IsWindow(window))
        return;
    SendTicketCancelToUnit(gTracks[track].name, number);
    RefreshTicketWindow();
}

bool OnTicketMessage(HWND window, int, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || wParam != MAKEWPARAM(kTrackCombo, CBN_DROPDOWN)) return false;
    FillVehicleCombo(window, ChosenComboTrack(window));
    return true;
}

void OpenMission(HWND window, int) {
    gMissions.push_back({window});
    SendMissionTo({gMapCentreLat, gMapCentreLon});
}

void SendMission(HWND window, int track) {
    const uint32_t number = NextTicketNumber();
    const auto [lat, lon] = std::ranges::find(gMissions, window, &Mission::window)->destination;
    const std::string point = Format("\r\n%.2lf,%.2lf", LatitudeToDms(lat), LongitudeToDms(lon));
    if (!SendTypedTicket(window, track, number, point)) return;
    PostIncomingMessage(Format(Translate("Ticket %lu is on its way to %s"), number, gTracks[track].name),
                        kTransientMessage);
    CloseUnitWindow(window);
}

bool OnMissionMessage(HWND window, int, UINT message, WPARAM, LPARAM) {
    if (message == WM_ACTIVATE)
        std::ranges::stable_partition(gMissions, [&](const Mission& mission) { return mission.window != window; });
    return false;
}

void CloseMission(HWND window, int) {
    std::erase_if(gMissions, [&](const Mission& mission) { return mission.window == window; });
}

}  // namespace

void SendMissionTo(GeoPoint place) {
    if (gMissions.empty()) return;
    gMissions.back().destination = place;
    SetDlgItemText(gMissions.back().window, kPointText, AlarmPlaceText(place.lat, place.lon));
}

void RefreshTicketWindow() {
    const HWND window = FindDialog(kTicketWindow);
    if (!window) return;
    SetDlgItemText(window, kClockText, FormatDate(CurrentUnixTime()) + "  " + FormatTimeOfDay(CurrentUnixTime()));
    ShowTickets(window);
}

std::vector<std::string> WrittenTickets() {
    std::vector<std::string> lines;
    const auto add = [&](HWND window, int track) {
        const std::string text = GetDlgItemText(window, kTextField);
        if (!text.empty() && IsTrack(track)) lines.push_back(gTracks[track].name + ": " + text);
    };
    add(FindDialog(kTicketWindow), ChosenComboTrack(FindDialog(kTicketWindow)));
    for (const Mission& mission : gMissions) add(mission.window, TrackOfUnitWindow(mission.window));
    return lines;
}

void RegisterTicketWindows() {
    RegisterUnitDialog({.name = kTicketWindow,
                        .scope = UnitDialogScope::Fleet,
                        .open = OpenTickets,
                        .buttons = {{kSendButton, SendTicket}, {kCancelButton, CancelTicket}},
                        .other = OnTicketMessage});
    RegisterUnitDialog({.name = kMissionWindow,
                        .open = OpenMission,
                        .buttons = {{kSendButton, SendMission}},
                        .other = OnMissionMessage,
                        .close = CloseMission});
}
