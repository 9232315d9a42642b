// Fills the port selector and colours the lamps. A lamp's text is the number of its colour.
#include "shell/ui/port_lamps.h"

#include <bitset>
#include <utility>

#include "base/scan.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/tool_bar.h"

namespace {

constexpr int kNetwork = 100;
constexpr COLORREF kIdle = RGB(255, 0, 0), kBusy = RGB(0, 255, 0);
constexpr uint32_t kGlowMilliseconds = 2000;
constexpr int kLampSize = 10;

std::bitset<kPortCount> gListedPorts;
int gShownPort = kNetwork;
std::array<std::optional<uint32_t>, 2> gLitAt;

void Switch(PortLamp lamp, std::optional<uint32_t> litAt) {
    if (std::exchange(gLitAt[lamp - kTransmitLamp], litAt).has_value() != litAt.has_value())
        SetDlgItemText(gToolBarWindow, lamp, std::to_string(litAt ? kBusy : kIdle));
}

void TakeChosenPort() {
    const HWND selector = GetDlgItem(gToolBarWindow, kPortSelector);
    gShownPort = int(SendMessage(selector, CB_GETITEMDATA, SendMessage(selector, CB_GETCURSEL)));
    for (const PortLamp lamp : {kTransmitLamp, kReceiveLamp}) Switch(lamp, std::nullopt);
}

void ListPorts() {
    const HWND selector = GetDlgItem(gToolBarWindow, kPortSelector);
    SendMessage(selector, CB_RESETCONTENT);
    LRESULT chosen = 0;
    for (int port = 0; port < kPortCount; ++port) {
        if (!gListedPorts[port]) continue;
        if (port == gShownPort) chosen = SendMessage(selector, CB_GETCOUNT);
        AddComboItem(selector, Format("Com%d", port + 1), port);
    }
    AddComboItem(selector, Translate("Network"), kNetwork);
    SendMessage(selector, CB_SETCURSEL, chosen);
    TakeChosenPort();
    ArrangeToolBar();
}

}  // namespace

bool ArePortLampsShown() {
    return gListedPorts.any();
}

void LightPortLamp(int port, PortLamp lamp) {
    if (port == gShownPort) Switch(lamp, GetTickCount());
}

void WatchPortLamps(const std::bitset<kPortCount>& open) {
    if (std::exchange(gListedPorts, open) != open) ListPorts();
    for (const PortLamp lamp : {kTransmitLamp, kReceiveLamp})
        if (const auto litAt = gLitAt[lamp - kTransmitLamp]; litAt && GetTickCount() - *litAt >= kGlowMilliseconds)
            Switch(lamp, std::nullopt);
}

void OnPortLampCommand(int id, int notification) {
    if (id == kPortSelector && notification == CBN_SELCHANGE) TakeChosenPort();
    if (id != kPortSelector && notification == BN_CLICKED && gShownPort != kNetwork)
        RunCommand(kCmdPortMonitorBlock + gShownPort);
}

void DrawPortLamp(const DRAWITEMSTRUCT& item) {
    uint32_t colour = kIdle;
    Scan(GetWindowText(item.hwndItem), "%ld", colour);
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(COLOR_WINDOW));
    const ScopedObject brush(item.hDC, CreateSolidBrush(colour));
    const ScopedObject pen(item.hDC, CreatePen(PS_SOLID, 1, GetSysColor(COLOR_GRAYTEXT)));
    const int left = (RectWidth(item.rcItem) - kLampSize) / 2, top = (RectHeight(item.rcItem) - kLampSize) / 2;
    SetSmoothing(item.hDC, true);
    Ellipse(item.hDC, left, top, left + kLampSize, top + kLampSize);
}
