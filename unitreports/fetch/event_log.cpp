// The pages of a unit's event log in their four forms: into the list, the history and the clients' lines.
#include "unitreports/fetch/event_log.h"

#include <map>

#include "alerts/events/alarm_lists.h"
#include "base/scan.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/clients/reports.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_window.h"
#include "shell/view/operator_notes.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/fetch/stored_event.h"
#include "unitreports/register.h"

namespace {

constexpr char kListWindow[] = "EVENTLIST";
constexpr int kStopButton = 287, kSaveButton = 1020, kSystemOnlyBox = 1168, kLastDaysButton = 1679, kDaysCombo = 363;
constexpr int kTextEventsFetched = 1120;

constexpr uint8_t kSystemEventsOnly = 2;
constexpr size_t kOldPageLength = 124, kLongestNewPage = 490;
constexpr UINT kAnswerMilliseconds = 50'000;  // as long as a unit has to acknowledge an order

struct PageForm {
    size_t head;
    size_t eventSize;
    size_t eventsWhenFull;
    bool asksByPage;  // else by the number of the next event

    constexpr size_t LengthOf(size_t count) const { return head + count * eventSize; }
};
constexpr PageForm kOldForm{12, 14, 8, false}, kShortHeadForm{12, 28, 17, false}, kNewForm{14, 28, 17, true},
    kExtendedForm{14, 36, 17, true};

// By vehicle: what has come in the running retrieval.
std::map<int, std::vector<UnitMessage>> gPages;

// With a short head, the last page may be as long as those of the old form. These have nothing behind their last event.
bool IsOfOldForm(const UnitMessageView& page, const std::vector<UnitMessage>& pagesBefore) {
    if (page.size() != kOldPageLength) return false;
    if (!pagesBefore.empty()) return pagesBefore.back().size() == kOldPageLength;
    const size_t count = page.u8(10);
    return kShortHeadForm.LengthOf(count) != kOldPageLength ||
           page.bytes(kOldForm.LengthOf(count)).find_first_not_of('\0') == std::string_view::npos;
}

// Nothing else tells the newer forms apart but their length. Null when the count does not fit it.
const PageForm* FormOf(const UnitMessageView& page, const std::vector<UnitMessage>& pagesBefore) {
    const size_t count = page.u8(10);
    const auto lengthAs = [count](const PageForm& form) { return form.LengthOf(count); };
    if (IsOfOldForm(page, pagesBefore)) return count <= kOldForm.eventsWhenFull ? &kOldForm : nullptr;
    if (page.size() == lengthAs(kExtendedForm)) return &kExtendedForm;
    if (page.size() > kLongestNewPage) return nullptr;
    if (page.size() == lengthAs(kShortHeadForm)) return &kShortHeadForm;
    return page.size() >= lengthAs(kNewForm) ? &kNewForm : nullptr;
}

// 0 class; 1 code; 2 time; 6 latitude; 10 longitude. The newer forms mask the position and go on: 14 data[8]; 22 the
// number of a stop, whose high byte is the speed of other events.
StoredEvent DecodeEvent(const UnitMessageView& bytes, int track) {
    const bool oldForm = bytes.size() == kOldForm.eventSize;
    const GeoPoint place = UnmaskedPosition(bytes, 6, oldForm ? -1 : track);
    return {oldForm,   bytes.u8(0),       bytes.u8(1),   bytes.u32(2), place.lat,
            place.lon, bytes.text(14, 8), bytes.i16(22), bytes.u8(23)};
}

int64_t OldestWanted(HWND window) {
    if (!IsDlgButtonChecked(window, kLastDaysButton)) return 0;
    const LRESULT choice = SendDlgItemMessage(window, kDaysCombo, CB_GETCURSEL);
    if (choice < 0) return 0;
    return int64_t{CurrentUnixTime()} - SendDlgItemMessage(window, kDaysCombo, CB_GETITEMDATA, choice) * kSecondsPerDay;
}

std::string StoredSpeedText(const StoredEvent& event) {
    if (IsAtStop(event.eventClass, event.code)) return "";
    const uint8_t kmh = event.speedKmh;
    const std::string text = ShowsKilometres() ? Format("%d K/H", kmh) : Format("%.0lf MPH", InChosenUnit(kmh));
    return kmh <= kHighestCredibleKmh ? text : text + (ShowsKilometres() ? "*(KM)" : "*(MPH)");
}

void ListEvent(HWND window, const StoredEvent& event, int track) {
    const HWND list = GetDlgItem(window, kEventList);
    const std::string text = StoredEventText(event, LoadResString);
    FitListColumns(window, kEventList, Format("%s\t%s\t%s\t", gTracks[track].name, EventTimeText(event.time), text));
    const int row = AddListRow(
        list,
        Format("%s;  %s; -> %s;%s", gTracks[track].name, EventTimeText(event.time), text,
               event.oldForm ? DescribeLocationFull(event.latitude, event.longitude) : StoredSpeedText(event) + ";"),
        PlaceAsRowData(event.latitude, event.longitude));
    if (!event.oldForm && row >= 0 && row < kWholeControl) SetLocationText(list, event.latitude, event.longitude, row);
}

void ReportEvent(const StoredEvent& event, const std::string& text, int track) {
    if (event.oldForm || event.eventClass != kInputsClass)
        return ReportTrackEventToDb(track, text, event.time, event.latitude, event.longitude, 0, -1.0, -1.0);
    std::array<uint8_t, 11> digits;
    digits.fill(9);  // the outputs of that time are unknown
    for (int input = 0; input < 8; ++input) digits[input] = event.code >> input & 1;
    ReportTrackInputsToDb(track, digits, event.time, event.latitude, event.longitude, -1.0, -1.0, 0);
}

void TakeEvent(HWND window, const StoredEvent& event, int track) {
    const std::string text = StoredEventText(event);
    ++gTrackActivity[track].eventListState;
    ListEvent(window, event, track);
    if (!IsSystemEvent(event)) RecordStoredPosition(track, event.latitude, event.longitude, event.time);
    ReportEvent(event, text, track);
}

void EndFetch(HWND window, int track) {
    gTrackActivity[track].eventListPending = false;
    gPages.erase(track);
    KillTimer(window, track);
    SendMessage(window, kUnitAcknowledgedMessage, track);
}

void FinishFetch(HWND window, int track) {
    EndFetch(window, track);
    PostIncomingMessage(Format(LoadResString(kTextEventsFetched), gTracks[track].name), kTransientMessage);
    NotifyUnitPicker(kEventPageType, track);
}

void AskPage(HWND window, int track, uint8_t number, bool systemEventsOnly) {
    UnitMessage request = BlankUnitMessage(kAskEventsType, 12);
    request[10] = number;
    request[11] = systemEventsOnly ? kSystemEventsOnly : 0;
    SetTimer(window, track, kAnswerMilliseconds);
    if (!SendNow(track, request)) EndFetch(window, track);
}

void HandleEventPage(int port, const UnitMessageView& page, int track) {
    if (IsFromOtherUnit(port, page, track) || !gTrackActivity[track].eventListPending) return;
    std::vector<UnitMessage>& pages = gPages[track];
    const PageForm* form = FormOf(page, pages);
    if (!form || std::ranges::count(pages, page.copy()) > 0) return;  // some links bring a page twice
    pages.push_back(page.copy());
    const HWND window = FindDialog(kListWindow);
    const size_t count = page.u8(10);
    if (count == 0) return FinishFetch(window, track);
    if (!window) return;

    std::vector<StoredEvent> events;  // the newest comes first
    for (const int64_t oldest = OldestWanted(window); events.size() < count;) {
        StoredEvent event =
            DecodeEvent(page.bytes(form->head + events.size() * form->eventSize, form->eventSize), track);
        if (event.time < oldest) break;
        events.push_back(std::move(event));
    }
    BroadcastDbMessage(DbLine("$EventLog,%s,%d", gTracks[track].name, events.size()));
    for (const StoredEvent& event : events)
        if (IsTrack(track)) TakeEvent(window, event, track);
    if (!IsTrack(track)) return;

    for (const int button : {kGoToAlarmButton, kSaveButton}) EnableDlgItem(window, button, true);
    const uint32_t next = gTrackActivity[track].eventListState / (form->asksByPage ? form->eventsWhenFull : 1);
    if (events.size() < form->eventsWhenFull || next > UINT8_MAX) return FinishFetch(window, track);
    EnableDlgItem(window, kStopButton, true);
    AskPage(window, track, next, form != &kOldForm && IsDlgButtonChecked(window, kSystemOnlyBox));
}

}  // namespace

void StartEventFetch(int track, bool systemEventsOnly) {
    if (!IsTrack(track)) return;
    gTrackActivity[track].eventListPending = true;
    gTrackActivity[track].eventListState = 0;
    gPages.erase(track);
    AskPage(FindDialog(kListWindow), track, 0, systemEventsOnly);
}

void NoteMissingEvents(HWND window, int track) {
    KillTimer(window, track);
    SendMessage(window, kUnitAcknowledgedMessage, track);
    if (!IsTrack(track) || !gTrackActivity[track].eventListPending) return;
    PostMainWindowText(Format(Translate("%s has not sent its events"), gTracks[track].name), kFailureMessage);
}

void StopEventFetch() {
    for (TrackActivity& activity : gTrackActivity) activity.eventListPending = false;
    gPages.clear();
}

void RegisterEventLog() {
    for (const size_t length : {kOldPageLength, kLongestNewPage, kLongestNewPage + 1})
        SetUnitMessageHandler(kEventPageType, length, HandleEventPage);
}
