// Loads the plug-ins, and brings them in wherever the main window and the log-in have a step for them.
#include "requests/plugins/lifecycle.h"

#include <algorithm>
#include <array>

#include "gateway/login.h"
#include "integration/plugins/host.h"
#include "model/login_steps.h"
#include "model/operator.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "platform/window.h"
#include "requests/plugins/callbacks.h"
#include "requests/register.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/notes.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "tracks/controls/track_commands.h"

namespace {

constexpr size_t kLongestName = 29;
constexpr size_t kLongestPrefix = 9;

// A saved copy such as "Ruler.old.dll" stands for "Ruler.dll", which is loaded once.
void LoadPlugin(const std::string& file) {
    const std::string stem = file.substr(0, file.find('.'));
    PluginRecord plugin{.name = stem.substr(0, kLongestName)};
    if (FindPlugin(plugin.name)) return;
    plugin.module = LoadLibrary(stem + ".dll");
    if (!plugin.module) return;
    const auto initialize = PLUGIN_EXPORT(plugin, Initialize);
    if (!initialize) return FreeLibrary(plugin.module);

    plugin.deliverMessage = PLUGIN_EXPORT(plugin, DeliverMessageFromPlugin);
    plugin.showControls = PLUGIN_EXPORT(plugin, ShowControls);
    plugin.showStatus = PLUGIN_EXPORT(plugin, ShowStatus);
    plugin.sendClientTree = PLUGIN_EXPORT(plugin, SendClientTree);
    plugin.deliverCmd = PLUGIN_EXPORT(plugin, DeliverCmdFromZPU);
    if (const auto getPrefix = PLUGIN_EXPORT(plugin, GetPrefix))
        plugin.prefix = std::string_view(TextArg(getPrefix()).chars).substr(0, kLongestPrefix);
    gPluginTable.push_back(plugin);
    initialize(&kPluginHost);
}

// The tool bar offers only the buttons whose plug-in is there; they work once the tracks are listed.
void OfferToolButtons() {
    if (std::ranges::any_of(gPluginTable, &PluginRecord::sendClientTree))
        SetToolButton(kToolClientTree, SendClientTreeToPlugins);
    for (const int button : kToolButtons) {
        const int command = button == kToolVimbrel2 ? kToolVimbrel : button;
        if (button != kToolClientTree && IsTrackCommandAvailable(command))
            SetToolButton(button, [command] { RunTrackCommand(command); });
    }
    EnableToolButtons(false);
}

void TellLogin() {
    for (const PluginRecord& plugin : gPluginTable)
        CallIfPresent(PLUGIN_EXPORT(plugin, DBLogin), gGatewayIdentity.organisation.c_str(),
                      gGatewayIdentity.user.c_str(), gUserLevel);
}

void TellLogout() {
    EnableToolButtons(false);
    for (const PluginRecord& plugin : gPluginTable) CallIfPresent(PLUGIN_EXPORT(plugin, Reset));
}

void TellNewView() {
    for (const PluginRecord& plugin : gPluginTable)
        CallIfPresent(PLUGIN_EXPORT(plugin, NewView), gViewWidth, gViewHeight);
}

// Each plug-in finds the context as the first did.
void DrawPlugins(uint8_t layer, HDC window, HDC map, const RECT& update) {
    for (const PluginRecord& plugin : gPluginTable) {
        if (!plugin.draw || plugin.drawLayer != layer) continue;
        const ScopedDCState state(map);
        const PluginRect part{update.left, update.top, update.right, update.bottom};
        plugin.draw(window, map, &part);
    }
}

void DrawIntoBaseMap(HDC map, const RECT& update) {
    const HDC window = GetDC(gMainWindow);
    DrawPlugins(kPluginInMap, window, map, update);
    ReleaseDC(gMainWindow, window);
}

std::string CollectPluginContextInfo(POINT pixel) {
    std::array<char, kPluginContextSize> text{};
    const PluginPoint pointer{static_cast<uint32_t>(pixel.x), static_cast<uint32_t>(pixel.y)};
    for (const PluginRecord& plugin : gPluginTable) {
        CallIfPresent(plugin.contextInfo, &pointer, text.data(), kPluginContextSize);
        text.back() = '\0';
    }
    return text.data();
}

bool DoPluginsDrawOverMap() {
    return std::ranges::any_of(
        gPluginTable, [](const PluginRecord& plugin) { return plugin.draw && plugin.drawLayer == kPluginOverMap; });
}

}  // namespace

void CleanUpPlugins() {
    for (const PluginRecord& plugin : gPluginTable) CallIfPresent(PLUGIN_EXPORT(plugin, Cleanup));
    gPluginTable.clear();
}

void ShowPluginContextInfo(POINT pixel) {
    const std::string text = CollectPluginContextInfo(pixel);
    text.empty() ? HideRFTooltip() : ShowRFTooltip(pixel, text);
}

void LoadPlugins() {
    for (const std::string& file : FindFiles("*.dll")) LoadPlugin(file);
    OfferToolButtons();
}

void RegisterPlugins() {
    gObjectsDrawnAtEveryPaint = DoPluginsDrawOverMap;
    SetStep(LoginStep::TellPlugins, TellLogin);
    SetStep(LinkDownStep::ResetPlugins, TellLogout);
    SetStep(ViewStep::TellPlugins, TellNewView);
    SetPaintLayer(Layer::PluginBaseDrawings, DrawIntoBaseMap);
    SetPaintLayer(Layer::PluginDrawings,
                  [](HDC dc, const RECT& update) { DrawPlugins(kPluginOverMap, dc, dc, update); });
}
