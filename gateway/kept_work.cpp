// Keeps what may not have reached the server while the link is lost.
#include "gateway/kept_work.h"

#include <iterator>
#include <utility>

#include "base/scan.h"
#include "gateway/files/history_fetch.h"
#include "gateway/protocol.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "platform/clock.h"
#include "platform/resource.h"

namespace {

bool gLinkWasLost = false;        // since this operator began to work
std::vector<KeptWork> gUnproven;  // sent over the link that is up
std::vector<KeptWork> gToRepeat;

void DropProven() {
    std::erase_if(gUnproven,
                  [](const KeptWork& work) { return GetTickCount() - work.since > kSilenceMs + kKeepAliveMs; });
}

void AddLines(std::string& text, const std::string& headline, const std::vector<std::string>& lines) {
    constexpr size_t kMostLines = 20;
    if (lines.empty()) return;
    text += (text.empty() ? "" : "\n\n") + headline + "\n";
    for (size_t i = 0; i < std::min(lines.size(), kMostLines); ++i) text += "\n" + lines[i];
    if (lines.size() > kMostLines) text += Format("\n... (%d)", lines.size() - kMostLines);
}

}  // namespace

void KeepUntilProven(KeptWork work) {
    DropProven();
    work.since = GetTickCount();
    // Behind what is still to be repeated, which would undo it.
    (gGatewayLoggedIn && gToRepeat.empty() ? gUnproven : gToRepeat).push_back(std::move(work));
}

void NoteProven(uint32_t until) {
    std::erase_if(gUnproven, [&](const KeptWork& work) { return int32_t(until - work.since) >= 0; });
}

bool HasWorkToRepeat() {
    return !gToRepeat.empty();
}

void RepeatWork() {
    for (const KeptWork& work : std::exchange(gToRepeat, {})) work.repeat();
}

bool IsReturnAfterLoss() {
    return gLinkWasLost;
}

void PauseWork() {
    gLinkWasLost = true;
    DropProven();
    std::ranges::move(std::exchange(gUnproven, {}), std::back_inserter(gToRepeat));
}

bool IsWorkPaused() {
    return gLinkWasLost && !gGatewayLoggedIn;
}

std::string UnfinishedWorkText() {
    std::vector<std::string> lines = gUnfinishedWork();
    for (const std::string& history : MissingHistories()) lines.push_back(history);
    for (const KeptWork& work : gToRepeat)
        if (!work.loss.empty()) lines.push_back(work.loss);
    std::string text;
    AddLines(text, Translate("It is not certain that these were done. They are not repeated:"), lines);
    AddLines(text, Translate("Not sent:"), gUnsentTexts());
    return text;
}

void ForgetWork() {
    gLinkWasLost = false;
    gToRepeat.clear();
    gUnproven.clear();
}
