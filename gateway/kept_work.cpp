// Keeps what may not have reached the server while the link is lost.
#include "gateway/kept_work.h"

#include <array>
#include <optional>
#include <ranges>
#include <utility>

#include "base/scan.h"
#include "gateway/files/history_fetch.h"
#include "gateway/protocol.h"
#include "gateway/session.h"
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

std::string LossText() {
    constexpr size_t kMostLines = 20;
    std::vector<std::string> losses = gUnfinishedWork();
    for (const std::string& history : MissingHistories()) losses.push_back(history);
    for (const Works& works : std::exchange(gKept, {}))
        for (const KeptWork& work : works)
            if (!work.loss.empty()) losses.push_back(work.loss);
    if (losses.empty()) return "";
    std::string text =
        Translate("The link was lost, and it is not certain that these were done. They are not repeated:") + "\n";
    for (size_t i = 0; i < std::min(losses.size(), kMostLines); ++i) text += "\n" + losses[i];
    if (losses.size() > kMostLines) text += Format("\n... (%d)", losses.size() - kMostLines);
    return text;
}

}  // namespace

void KeepUntilProven(KeptWork work, ReturnPoint point) {
    std::erase_if(gUnproven, &UnprovenWork::IsProven);
    gUnproven.push_back({std::move(work), point});
}

void NoteProven(uint32_t until) {
    std::erase_if(gUnproven, [&](const UnprovenWork& work) { return int32_t(until - work.since) >= 0; });
}

void GiveBackWork(ReturnPoint point) {
    for (const KeptWork& work : std::exchange(gKept[size_t(point)], {})) work.giveBack();
}

std::vector<KeptWork> UnheardRenames(const std::function<bool(const std::string& name)>& isKnown) {
    std::vector<KeptWork> renames;
    for (const KeptWork& work : gKept[size_t(ReturnPoint::VehiclesListed)] | std::views::reverse) {
        if (work.oldName.empty()) continue;
        if (!isKnown(work.oldName)) break;
        renames.push_back(work);
    }
    return renames;
}

bool IsReturnAfterLoss() {
    return gIsReturn;
}

void KeepWork(const std::string& owner) {
    gOwner = owner;
    for (const UnprovenWork& unproven : std::exchange(gUnproven, {}))
        if (!unproven.IsProven()) gKept[size_t(unproven.point)].push_back(unproven.work);
}

bool LeavesWorkTo(const std::string& owner) {
    const std::optional<std::string> before = std::exchange(gOwner, std::nullopt);
    gIsReturn = before == owner;
    if (!before || gIsReturn) return false;
    if (const std::string text = LossText(); !text.empty()) PostMainWindowText(text, MB_ICONEXCLAMATION);
    return true;
}

void ReportKeptWork() {
    if (!gOwner) return;
    if (const std::string text = LossText(); !text.empty()) MessageBox(gMainWindow, text, "", MB_ICONEXCLAMATION);
}

void ForgetKeptWork() {
    gOwner.reset();
    gKept = {};
    gUnproven.clear();
}
