// Keeps what may not have reached the server while the link is lost.
#include "gateway/kept_work.h"

#include <optional>
#include <utility>

#include "base/scan.h"
#include "gateway/files/history_fetch.h"
#include "gateway/protocol.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "platform/clock.h"
#include "platform/resource.h"

namespace {

struct UnprovenWork {
    KeptWork work;
    DWORD since;
};

std::optional<std::string> gOwner;    // whose link was lost, until somebody has logged in
std::vector<UnprovenWork> gUnproven;  // sent over the link that is up
std::vector<KeptWork> gToRepeat;
bool gIsReturn = false;

void DropProven() {
    std::erase_if(gUnproven,
                  [](const UnprovenWork& one) { return GetTickCount() - one.since > kSilenceMs + kKeepAliveMs; });
}

}  // namespace

void KeepUntilProven(KeptWork work) {
    DropProven();
    if (gGatewayLoggedIn)
        gUnproven.push_back({std::move(work), GetTickCount()});
    else
        gToRepeat.push_back(std::move(work));
}

void NoteProven(uint32_t until) {
    std::erase_if(gUnproven, [&](const UnprovenWork& one) { return int32_t(until - one.since) >= 0; });
}

const std::vector<KeptWork>& WorkToRepeat() {
    return gToRepeat;
}

void RepeatWork() {
    for (const KeptWork& work : std::exchange(gToRepeat, {})) work.repeat();
}

bool IsReturnAfterLoss() {
    return gIsReturn;
}

void PauseWork(const std::string& owner) {
    gOwner = owner;
    DropProven();
    for (UnprovenWork& one : std::exchange(gUnproven, {})) gToRepeat.push_back(std::move(one.work));
}

bool IsWorkPaused() {
    return gOwner.has_value();
}

bool ResumeWork(const std::string& owner) {
    gIsReturn = std::exchange(gOwner, std::nullopt) == owner;
    return gIsReturn;
}

std::string LostWorkText() {
    constexpr size_t kMostLines = 20;
    std::vector<std::string> lines = gUnfinishedWork();
    for (const std::string& history : MissingHistories()) lines.push_back(history);
    for (const KeptWork& work : gToRepeat)
        if (!work.loss.empty()) lines.push_back(work.loss);
    if (lines.empty()) return "";
    std::string text =
        Translate("The link was lost, and it is not certain that these were done. They are not repeated:") + "\n";
    for (size_t i = 0; i < std::min(lines.size(), kMostLines); ++i) text += "\n" + lines[i];
    if (lines.size() > kMostLines) text += Format("\n... (%d)", lines.size() - kMostLines);
    return text;
}

void ForgetWork() {
    gOwner.reset();
    gIsReturn = false;
    gToRepeat.clear();
    gUnproven.clear();
}
