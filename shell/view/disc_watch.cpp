// The kinds of discs in the drives, and what follows from a change.
#include "shell/view/disc_watch.h"

#include <array>

#include "model/language.h"
#include "platform/dialog.h"
#include "platform/drives.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/view/street_finder.h"

namespace {

constexpr int kDiscChangedText = 700;
constexpr int kTicksBetweenLooks = 200;

enum class DiscKind { NoVolume, MapDisc, OtherDisc };

std::array<DiscKind, 26> gDiscKinds{};

DiscKind MapDiscKind(char drive) {
    const std::optional<std::string> label = GetDiscLabel(drive);
    if (!label) return DiscKind::NoVolume;
    return label == "KTZ_MAP_.EAS" || label == "KTZMAPEA.ST" ? DiscKind::MapDisc : DiscKind::OtherDisc;
}

bool CheckMapDiscChange() {
    const auto before = gDiscKinds;
    SurveyMapDiscs();
    return gDiscKinds != before;
}

void ReloadMapsAfterDiscChange() {
    PostMainWindowText(LoadResString(kDiscChangedText), MB_ICONINFORMATION);
    for (MapListEntry& map : gVectorMapList) LookAtMapFiles(map);
    ForgetFoundStreets();
    RedrawBothMaps();
}

}  // namespace

void SurveyMapDiscs() {
    for (char drive = 'A'; drive <= 'Z'; ++drive) gDiscKinds[drive - 'A'] = MapDiscKind(drive);
}

void WatchMapDiscs() {
    static int ticks = 0;
    ticks = (ticks + 1) % kTicksBetweenLooks;
    if (ticks == 0 && CheckMapDiscChange()) ReloadMapsAfterDiscChange();
}
