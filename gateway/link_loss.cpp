// Keeps and draws the notice of a lost link.
#include "gateway/link_loss.h"

#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "platform/clock.h"
#include "platform/draw.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/colours.h"
#include "shell/view/main_map.h"

namespace {

// The notice lies in the strip at the top of the map that windows leave free, and its text at the left, for the passing
// notes come and go at the right.
constexpr int kPadding = 2, kHeadlineHeight = 32, kProgressHeight = 21;

void DrawLine(HDC dc, const std::string& text, int top, int height) {
    constexpr int kLeading = 6, kIndent = 24;
    const ScopedObject font(dc, CreateFont(height - kLeading, FW_BOLD));
    RECT line{kIndent, top, gViewWidth - kPadding, top + height};
    DrawText(dc, text, -1, &line, DT_SINGLELINE | DT_LEFT | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

}  // namespace

void ShowLinkLoss(const std::string& text) {
    const uint32_t now = CurrentUnixTime();
    gLinkLossNotice = {Trimmed(Format("%s   %s %s", text, FormatDate(now), FormatTimeOfDay(now))), ""};
    RedrawMap();
    FlashWindow(gMainWindow);
}

void ShowLinkLossProgress(const std::string& text) {
    gLinkLossNotice.progress = text;
    RedrawMap();
}

void ClearLinkLoss() {
    gLinkLossNotice = {};
    RedrawMap();
}

int LinkLossHeight() {
    const auto& [headline, progress] = gLinkLossNotice;
    return headline.empty() ? 0 : 2 * kPadding + kHeadlineHeight + (progress.empty() ? 0 : kProgressHeight);
}

void DrawLinkLoss(HDC dc, const RECT&) {
    if (LinkLossHeight() == 0) return;
    FillSolidRect(dc, {0, 0, gViewWidth, LinkLossHeight()}, kAlarmRed);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, RGB(255, 255, 255));
    DrawLine(dc, gLinkLossNotice.headline, kPadding, kHeadlineHeight);
    DrawLine(dc, gLinkLossNotice.progress, kPadding + kHeadlineHeight, kProgressHeight);
}
