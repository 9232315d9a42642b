// Keeps what the operator had while the link is lost.
#include "gateway/kept_work.h"

#include <array>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/history_fetch.h"
#include "gateway/protocol.h"
#include "gateway/session.h"
#include "model/login_steps.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"

namespace {

using Works = std::vector<KeptWork>;

constexpr DWORD kProofMs = kSilenceMs + kKeepAliveMs;

struct UnprovenWork {
    KeptWork work;
    ReturnPoint point;
    DWORD since = GetTickCount();

    bool IsProven() const { return GetTickCount() - since > kProofMs; }
};

std::optional<std::string> gOwner;  // whose link was lost, until somebody has logged in
std::array<Works, size_t(ReturnPoint::Count)> gKept;
std::vector<UnprovenWork> gUnproven;
bool gIsReturn = false;

std::string LossText(const std::vector<std::string>& losses) {
    constexpr size_t kMostLines = 20;
    if (losses.empty()) return "";
    std::string text =
        Translate("The link was lost, and it is not certain that these were done. They are not repeated:") + "\n";
    for (size_t i = 0; i < std::min(losses.size(), kMostLines); ++i) text += "\n" + losses[i];
    if (losses.size() > kMostLines) text += Format("\n... (%d)", losses.size() - kMostLines);
    return text;
}

void TellLosses(const std::vector<std::string>& losses) {
    if (!losses.empty()) PostMainWindowText(LossText(losses), MB_ICONEXCLAMATION);
}

// A new name that the server has not heard of is repeated last: until then the vehicle has the old one. The server has
// taken a renaming, and all before it, when there is no vehicle of the old name.
int FindVehicleAgain(std::string name) {
    for (const KeptWork& work : gKept[size_t(ReturnPoint::VehiclesListed)] | std::views::reverse) {
        if (work.oldName.empty()) continue;
        if (FindTrackByName(work.oldName, kGatewayTrack) < 0) break;
        if (work.newName == name) name = work.oldName;
    }
    return FindTrackByName(name, kGatewayTrack);
}

std::vector<std::string> DropKeptWork() {
    std::vector<std::string> losses;
    for (const Works& works : std::exchange(gKept, {}))
        for (const KeptWork& work : works)
            if (!work.loss.empty()) losses.push_back(work.loss);
    return losses;
}

}  // namespace

void KeepForReturn(KeptWork work, ReturnPoint point) {
    gKept[size_t(point)].push_back(std::move(work));
}

void KeepUntilProven(KeptWork work, ReturnPoint point) {
    std::erase_if(gUnproven, &UnprovenWork::IsProven);
    gUnproven.push_back({std::move(work), point});
}

void NoteProven(uint32_t until) {
    std::erase_if(gUnproven, [&](const UnprovenWork& work) { return int32_t(until - work.since) >= 0; });
}

void GiveBackWork(ReturnPoint point) {
    std::vector<std::string> losses;
    for (const KeptWork& work : std::exchange(gKept[size_t(point)], {})) {
        const int track = work.vehicle.empty() ? -1 : FindVehicleAgain(work.vehicle);
        if (track >= 0 || work.vehicle.empty())
            work.giveBack(track);
        else if (!work.loss.empty())
            losses.push_back(work.loss);
    }
    TellLosses(losses);
}

bool IsReturnAfterLoss() {
    return gIsReturn;
}

void KeepWork(const std::string& owner) {
    gOwner = owner;
    for (const UnprovenWork& unproven : std::exchange(gUnproven, {}))
        if (!unproven.IsProven()) KeepForReturn(unproven.work, unproven.point);
    KeepHistoryRequests();
    RunSteps<LinkLossStep>();
}

void ClaimKeptWork(const std::string& owner) {
    gIsReturn = std::exchange(gOwner, std::nullopt) == owner;
    if (!gIsReturn) TellLosses(DropKeptWork());
}

void ReportKeptWork() {
    if (const std::string text = LossText(DropKeptWork()); !text.empty())
        MessageBox(gMainWindow, text, "", MB_ICONEXCLAMATION);
}

void ForgetKeptWork() {
    gOwner.reset();
    gKept = {};
    gUnproven.clear();
}
