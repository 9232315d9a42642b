// Takes apart the requests for a trip log or a stop report, and carries them out, both under the window KELVORPT.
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
#include "model/zone.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/long_work.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/report_writer.h"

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

// A report that waits or is being written.
struct Job {
    std::string output, folder;
    FileMode mode = FileMode::Create;
    std::vector<std::string> vehicles;
    std::function<std::unique_ptr<VehicleReport>(const std::string& vehicle, ReportWriter& report)> begin;
    std::function<void()> tellReady;
    bool showsProgress = true;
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
    return date.tm_year > 0 ? FromLocalClock(timegm(&date)) : ofNoYear;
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

// Nor can it destroy a text that is no report, or make a file that the program would take for one of its own.
bool MayWriteReportTo(const std::string& path) {
    if (!IsWithinReach(path) || !HasExtension(path, ".txt")) return false;
    std::string start(64, '\0');
    start.resize(File(path, FileMode::Read).Read(start.data(), start.size()));
    int number = 0;
    return start.empty() || Scan(start, "%*[^;\n]; %d/%d/%d;%d:", number, number, number, number) == 4;
}

File OpenOutput(const Job& job) {
    File output;
    if (MayWriteReportTo(job.output) && IsWithinReach(job.folder)) output = File(job.output, job.mode);
    if (!output) PostMainWindowText("You are not permitted to write to this output file.", MB_ICONSTOP);
    return output;
}

INT_PTR ReportProgressDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || LOWORD(wParam) != IDCANCEL) return FALSE;
    DestroyWindow(dialog);
    return TRUE;
}

HWND OpenReportProgress(size_t vehicles) {
    const HWND window = CreateDialogParam("KELVORPT", gMainWindow, ReportProgressDialogProc);
    SetDlgItemInt(window, kFileCount, vehicles);
    SendDlgItemMessage(window, kProgressBar, PBM_SETRANGE, 0, MAKELPARAM(0, kProgressSteps));
    ShowWindow(window, SW_SHOWNOACTIVATE);
    return window;
}

struct RunningJob {
    Job job;
    File output = OpenOutput(job);
    ReportWriter report{output};
    HWND window = output && job.showsProgress ? OpenReportProgress(job.vehicles.size()) : nullptr;
    size_t begun = 0;                        // of the vehicles
    std::unique_ptr<VehicleReport> lines{};  // of the last of these, until it is done

    // False when the report has come to its end, or the operator has closed its window.
    bool Step() {
        if (!output || report.IsBroken() || (window && !IsWindow(window))) return false;
        if (lines) {
            if (!lines->Step()) lines.reset();
            return true;
        }
        if (begun == job.vehicles.size()) return false;
        const std::string& vehicle = job.vehicles[begun++];
        SetDlgItemText(window, kVehicleName, vehicle);
        SetDlgItemInt(window, kFileNumber, begun);
        lines = job.begin(vehicle, report);
        return true;
    }

    void ShowProgress() const {
        if (lines) SendDlgItemMessage(window, kProgressBar, PBM_SETPOS, int(lines->ShareRead() * kProgressSteps));
    }
};

std::deque<Job> gWaiting;
std::optional<RunningJob> gRunning;

void FinishRunning() {
    const bool opened = bool(gRunning->output), written = opened && gRunning->report.Finish();
    DestroyWindow(gRunning->window);
    const Job job = std::move(gRunning->job);
    gRunning.reset();  // telling may let messages through
    if (written)
        job.tellReady();
    else if (opened)
        PostMainWindowText(Format(Translate("%s could not be written"), job.output), MB_ICONSTOP);
}

void TellCompanion(const std::string& command) {
    if (const HCONV conversation = ConnectCompanionDb(true)) DdeExecute(conversation, command);
}

bool QueueOrder(const std::optional<Order>& order, decltype(BeginTripLog) begin, std::function<void()> tellReady) {
    if (!order) return false;
    const auto beginVehicle = [begin, request = order->request](const std::string& vehicle, ReportWriter& report) {
        return begin(vehicle, request, report);
    };
    gWaiting.push_back({.output = order->output,
                        .folder = order->request.folder,
                        .vehicles = order->vehicles,
                        .begin = beginVehicle,
                        .tellReady = std::move(tellReady)});
    return true;
}

}  // namespace

void QueueLogReportRequest(const std::string& request) {
    const std::optional<Order> order = ParseRequest(request, true);
    QueueOrder(order, BeginTripLog, [command = "PRNRPTLOG " + (order ? order->head : "")] { TellCompanion(command); });
}

// A database client begins its request with "*,".
bool QueueStopReportRequest(const std::string& request) {
    const bool ofClient = request.starts_with('*');
    const std::string_view text = std::string_view(request).substr(ofClient ? std::min<size_t>(2, request.size()) : 0);
    return QueueOrder(ParseRequest(text, false), BeginStopReport, [ofClient] {
        if (ofClient)
            BroadcastDbMessage("$PRNRPTPSTOP,\r\n");
        else
            TellCompanion("PRNRPTSTPARCV");
    });
}

void QueueHistoryReport(const std::string& vehicle, const std::string& path, const HistoryReportOptions& options,
                        std::function<void()> tellReady) {
    gWaiting.push_back({.output = path,
                        .mode = FileMode::Append,
                        .vehicles = {vehicle},
                        .begin = [options](const std::string& name,
                                           ReportWriter& report) { return BeginHistoryReport(name, options, report); },
                        .tellReady = std::move(tellReady),
                        .showsProgress = false});
}

void ReportRequestsTick() {
    if (!gRunning) {
        if (gWaiting.empty()) return;
        Job next = std::move(gWaiting.front());
        gWaiting.pop_front();
        gRunning.emplace(std::move(next));
    }
    for (const LongWork turn(gMainWindow); !turn.IsPauseDue();)
        if (!gRunning->Step()) return FinishRunning();
    gRunning->ShowProgress();
}

void DropReportRequests() {
    gRunning.reset();
    gWaiting.clear();
}
