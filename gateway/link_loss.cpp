// Keeps and draws the notice of a lost link.
#include "gateway/link_loss.h"

#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "platform/clock.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"

namespace {

constexpr COLORREF kAlarmRed = RGB(0xDC, 0x26, 0x26);
constexpr int kTop = 64;  // below the passing notes
constexpr int kPadding = 8, kHeadlineHeight = 34, kProgressHeight = 26;

void DrawLine(HDC dc, const std::string& text, int top, int height) {
    constexpr int kLeading = 8;
    const ScopedObject font(dc, CreateFont(height - kLeading, FW_BOLD));
    RECT line{kPadding, top, gViewWidth - kPadding, top + height};
    DrawText(dc, text, -1, &line, DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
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

void DrawLinkLoss(HDC dc, const RECT&) {
    const auto& [headline, progress] = gLinkLossNotice;
    if (headline.empty()) return;
    const int height = 2 * kPadding + kHeadlineHeight + (progress.empty() ? 0 : kProgressHeight);
    FillSolidRect(dc, {0, kTop, gViewWidth, kTop + height}, kAlarmRed);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, RGB(255, 255, 255));
    DrawLine(dc, headline, kTop + kPadding, kHeadlineHeight);
    DrawLine(dc, progress, kTop + kPadding + kHeadlineHeight, kProgressHeight);
}
