// Takes apart the requests for a trip log or a stop report, and carries them out under the window KELVORPT.
//
// A request is: the hours back, or a letter and two dates; the numbers of its kind; folder, output file, number of
// vehicles; their names. All are parted by commas.
#include <deque>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/broadcast.h"
#include "integration/companion.h"
#include "model/network_config.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/report_writer.h"
#include "tracks/history/reports.h"
#include "tracks/register.h"

namespace {

constexpr int kProgressBar = 1449, kFileCount = 1451, kFileNumber = 1452, kVehicleName = 1453;
constexpr int kProgressSteps = 1000;
constexpr size_t kLongestFolder = 51, kLongestOutput = 99, kLongestName = 31;

struct Order {
    ReportRequest request;
    std::string output;
    std::vector<std::string> vehicles;
    std::string head;  // the text before the names
};

// Takes the field and its comma off the front of the text. Nothing when that is empty.
std::optional<std::string> TakeField(std::string_view& text, const char* separators = ",") {
    if (text.empty()) return {};
    const std::string field(text.substr(0, text.find_first_of(separators)));
    text.remove_prefix(std::min(field.size() + 1, text.size()));
    return field;
}

bool TakeNumbers(std::string_view& text, std::initializer_list<int*> numbers) {
    return std::ranges::all_of(numbers,
                               [&](int* number) { return Scan(TakeField(text).value_or(""), "%d", *number) == 1; });
}

// The midnight that begins the day; `ofNoYear` for a date whose year is 0.
std::optional<int64_t> TakeDate(std::string_view& text, int64_t ofNoYear) {
    std::tm date{};
    int16_t day = 0, month = 0, year = 0;
    if (Scan(TakeField(text).value_or(""), "%hd/%hd/%hd", day, month, year) != 3) return {};
    if (gDateOrderAmerican) std::swap(day, month);
    date.tm_mday = day;
    date.tm_mon = month - 1;
    date.tm_year = year > 1900 ? year - 1900 : year;
    return date.tm_year > 0 ? timegm(&date) - gTimeZoneOffset : ofNoYear;
}

bool TakeRange(std::string_view& text, ReportRequest& request) {
    if (text.empty() || (text[0] >= '0' && text[0] <= '9')) return TakeNumbers(text, {&request.hoursBack});
    TakeField(text);
    const std::optional<int64_t> from = TakeDate(text, INT64_MIN), to = TakeDate(text, INT64_MAX);
    if (!from || !to) return false;
    if (*to != INT64_MAX) std::tie(request.from, request.to) = std::pair(*from, *to);
    return true;
}

std::optional<Order> ParseRequest(std::string_view whole, bool tripLog) {
    Order order;
    ReportRequest& request = order.request;
    std::string_view text = whole;
    if (!TakeRange(text, request)) return {};
    if (tripLog ? !TakeNumbers(text, {&request.startLine, &request.coordinates, &request.distance, &request.speed,
                                      &request.place, &request.leastMetres, &request.leastMinutes})
                : !TakeNumbers(text, {&request.radius, &request.leastStopMinutes, &request.testsAverageSpeed}))
        return {};
    request.folder = Trimmed(TakeField(text).value_or(""));
    order.output = TakeField(text).value_or("");
    int count = 0;
    if (!TakeNumbers(text, {&count}) || request.folder.size() > kLongestFolder || order.output.size() > kLongestOutput)
        return {};
    order.head = whole.substr(0, whole.size() - text.size());
    while (std::ssize(order.vehicles) < count && !text.empty())
        order.vehicles.push_back(TakeField(text, ",;\r\n")->substr(0, kLongestName));
    return order;
}

// The requester reaches the data folder and that of the reports program, and nothing else.
bool IsWithinReach(const std::string& path) {
    const std::string reportsFolder = FolderPart(gNetworkConfig.importPath);
    return IsInsideFolder(path, gStartFolder) || (!reportsFolder.empty() && IsInsideFolder(path, reportsFolder));
}

// Nor can it destroy a file that is no report, or make one that would be taken for a history.
bool MayWriteReportTo(const std::string& path) {
    if (!IsWithinReach(path) || IsVehicleRecord(path)) return false;
    std::string start(64, '\0');
    start.resize(File(path, FileMode::Read).Read(start.data(), start.size()));
    int number = 0;
    return start.empty() || Scan(start, "%*[^;\n]; %d/%d/%d;%d:", number, number, number, number) == 4;
}

INT_PTR ReportProgressDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || LOWORD(wParam) != IDCANCEL) return FALSE;
    DestroyWindow(dialog);
    return TRUE;
}

// False when no report was written, or not all of it.
bool CarryOut(const Order& order, decltype(WriteTripLogForVehicle) writeVehicle) {
    File output;
    if (MayWriteReportTo(order.output) && IsWithinReach(order.request.folder))
        output = File(order.output, FileMode::Create);
    if (!output) {
        PostMainWindowText("You are not permitted to write to this output file.", MB_ICONSTOP);
        return false;
    }

    const HWND window = CreateDialogParam("KELVORPT", gMainWindow, ReportProgressDialogProc);
    SetDlgItemInt(window, kFileCount, order.vehicles.size());
    SendDlgItemMessage(window, kProgressBar, PBM_SETRANGE, 0, MAKELPARAM(0, kProgressSteps));
    ShowWindow(window, SW_SHOWNOACTIVATE);
    ReportWriter report(output, window);
    report.showProgress = [&](double share) {
        SendDlgItemMessage(window, kProgressBar, PBM_SETPOS, int(share * kProgressSteps));
    };
    for (size_t i = 0; i < order.vehicles.size() && report.GoesOn(); ++i) {
        SetDlgItemText(window, kVehicleName, order.vehicles[i]);
        SetDlgItemInt(window, kFileNumber, i + 1);
        writeVehicle(order.vehicles[i], order.request, report);
    }
    DestroyWindow(window);
    if (report.Finish()) return true;
    PostMainWindowText(Format(Translate("%s could not be written"), order.output), MB_ICONSTOP);
    return false;
}

void TellCompanion(const std::string& command) {
    if (const HCONV conversation = ConnectCompanionDb(true)) DdeExecute(conversation, command);
}

void MakeLogReport(std::string_view text) {
    const std::optional<Order> order = ParseRequest(text, true);
    if (order && CarryOut(*order, WriteTripLogForVehicle)) TellCompanion("PRNRPTLOG " + order->head);
}

// A database client begins its request with "*,".
void MakeStopParkReport(std::string_view text) {
    const bool ofClient = text.starts_with('*');
    if (ofClient) text.remove_prefix(std::min<size_t>(2, text.size()));
    const std::optional<Order> order = ParseRequest(text, false);
    if (!order || !CarryOut(*order, WriteStopReportForVehicle)) return;
    if (ofClient)
        BroadcastDbMessage("$PRNRPTPSTOP,\r\n");
    else
        TellCompanion("PRNRPTSTPARCV");
}

// The first is being carried out while `gRunning` is set; the messages that it lets through may bring more.
std::deque<std::pair<UINT, std::string>> gWaiting;
bool gRunning = false;

void Queue(UINT message, const std::string& request) {
    if (PostMessage(gMainWindow, message)) gWaiting.emplace_back(message, request);
}

void CarryOutWaiting(WPARAM, LPARAM) {
    if (std::exchange(gRunning, true)) return;
    for (; !gWaiting.empty(); gWaiting.pop_front()) {
        const auto& [message, request] = gWaiting.front();
        if (gMainWindow) message == kMsgLogReport ? MakeLogReport(request) : MakeStopParkReport(request);
    }
    gRunning = false;
}

}  // namespace

void QueueLogReportRequest(const std::string& request) {
    Queue(kMsgLogReport, request);
}

void QueueStopReportRequest(const std::string& request) {
    Queue(kMsgStopParkReport, request);
}

void RegisterReportRequests() {
    for (const UINT message : {kMsgLogReport, kMsgStopParkReport}) SetMessageHandler(message, CarryOutWaiting);
}
