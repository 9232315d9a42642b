// Takes display names, and whole regions, from files into the open set.
#include <algorithm>
#include <map>
#include <set>

#include "alerts/regions/region_files.h"
#include "alerts/regions/regions.h"
#include "alerts/register.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "shell/view/operator_notes.h"

namespace {

void TellFileNotRead(const std::string& path) {
    MessageBox(gMainWindow, Format(Translate("%s could not be read"), path), Translate("Alert Region"),
               MB_ICONEXCLAMATION);
}

// Lines "name;display name;...". Names of regions that do not exist are passed over.
void ImportAlertNamesFromText() {
    const std::string path = ChooseFileToOpen(gMainWindow, kEventFiles);
    if (path.empty()) return;
    const auto lines = ReadTextLines(path);
    if (!lines) return TellFileNotRead(path);
    PostMainWindowText("Updating Data Base Please Wait A Few Seconds!!", kTransientMessage);
    std::map<std::string, std::string> names;
    for (const std::string& line : *lines)
        if (const auto fields = SplitFields(line, ';'); fields.size() >= 2) names[Trimmed(fields[0])] = fields[1];
    std::vector<AlertRegion> regions = AlertRegions();
    for (AlertRegion& region : regions)
        if (const auto name = names.find(region.Name()); name != names.end()) region.displayName = name->second;
    StoreAlertRegions(std::move(regions));
}

// Adds the regions of another set whose names are not taken here.
void ImportAlertRegionFiles() {
    const std::string path = ChooseFileToOpen(gMainWindow, kAlertFiles);
    if (path.empty()) return;
    const std::optional<RegionSet> other = ReadRegionSet(WithoutExtension(path));
    if (!other) return TellFileNotRead(path);
    std::vector<AlertRegion> regions = AlertRegions();
    const size_t before = regions.size();
    std::set<std::string> taken;
    for (const AlertRegion& region : regions) taken.insert(NameInUnits(region.Name()));
    for (const AlertRegion& region : other->regions) {
        const std::string name = region.Name();
        const bool fits = !region.points.empty() && name.find_first_of(",;") == name.npos && name != kLockRegionName &&
                          (!gUseOrganisationAlerts || region.record.shape == 'C');
        if (fits && taken.insert(NameInUnits(name)).second) regions.push_back(region);
    }
    const size_t added = regions.size() - before;
    if (added == 0 || StoreAlertRegions(std::move(regions)))
        PostMainWindowText(Format(Translate("%d of %d regions were added"), added, other->regions.size()),
                           kTransientMessage);
}

}  // namespace

void RegisterRegionImports() {
    SetCommand(kCmdImportAlertNames, ImportAlertNamesFromText);
    SetCommand(kCmdImportLocalAlertNames, ImportAlertNamesFromText);
    SetCommand(kCmdImportAlertFileNames, ImportAlertNamesFromText);
    SetCommand(kCmdMergeAlerts, ImportAlertRegionFiles);
}
