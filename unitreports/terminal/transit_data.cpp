// A transit terminal's configuration and readings, field by field in the two windows that have asked for them.
#include "base/scan.h"
#include "platform/dialog.h"
#include "shell/windows/traffic_log.h"
#include "unitreports/terminal/handlers.h"

namespace {

constexpr char kDataWindow[] = "COMDATA", kConfigurationWindow[] = "CONFIGTRANSIT";
constexpr int kVehicleField = 150, kLog = 221, kNotShown = 0;

struct DataSet {
    std::string_view name;
    const char* window;
    std::vector<int> fields;
    size_t firstReal = SIZE_MAX;  // from this value on they have a decimal
};

// Of the rows with a name, the first is taken for which the text has enough values.
const DataSet kDataSets[] = {
    {"TransitCfg", kConfigurationWindow, {1706, 2079}},
    {"InfoDevData", kDataWindow, {1706, kNotShown, kNotShown, 2080}},
    {"InfoDevData", kDataWindow, {1706, kNotShown, kNotShown}},
    {"InfoDevData", kDataWindow, {1706, 2079}},
    {"RwData", kDataWindow, {1727, 1728, 1729}, 1},
    {"DjData", kDataWindow, {1730, 1732, 1733, 1734, 1735}},
    {"SpreadData", kDataWindow, {1707, 1708, 1709, 1710, 1711, 1712, 1713, 1714, 1715, 1716, 1717, 1718, 1719, 1720}},
};

bool ShowsOtherVehicle(HWND window, const RelayText& relay) {
    return window && GetDlgItemText(window, kVehicleField) != relay.vehicle;
}

// The fields begin with the name of the set. False when they are too few, or no numbers.
bool Fill(HWND window, const DataSet& set, const std::vector<std::string>& fields) {
    if (fields.size() <= set.fields.size()) return false;
    std::vector<std::string> values;
    for (size_t at = 0; at < set.fields.size(); ++at) {
        int32_t whole = 0;
        double real = 0;
        const bool isReal = at >= set.firstReal;
        if ((isReal ? Scan(fields[at + 1], "%lf", real) : Scan(fields[at + 1], "%d", whole)) != 1) return false;
        values.push_back(isReal ? Format("%.1lf", real) : Format("%d", whole));
    }
    for (size_t at = 0; at < values.size(); ++at)
        if (set.fields[at] != kNotShown) SetDlgItemText(window, set.fields[at], values[at]);
    return true;
}

}  // namespace

void LogInTerminalWindow(const RelayText& relay, std::string_view) {
    if (const HWND window = FindDialog(kDataWindow))
        AppendLogLine(GetDlgItem(window, kLog), Format("%s==>%s\r\n", relay.vehicle, relay.text));
}

bool ShowTransitData(const RelayText& relay) {
    const size_t at = relay.text.find(kTransitDataKeyword);
    if (at == relay.text.npos) return true;
    const std::vector<std::string> fields = SplitFields(relay.text.substr(at + kTransitDataKeyword.size()));
    for (const DataSet& set : kDataSets) {
        if (set.name != fields[0]) continue;
        if (ShowsOtherVehicle(FindDialog(kDataWindow), relay)) return false;
        const HWND window = FindDialog(set.window);
        if (!window || ShowsOtherVehicle(window, relay) || Fill(window, set, fields)) break;
    }
    return true;
}
