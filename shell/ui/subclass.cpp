// The chain by which several procedures stand in front of one window.
#include "shell/ui/subclass.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

// Of each subclassed window: its own procedure first, then the installed ones, the newest last.
std::map<HWND, std::vector<WNDPROC>> gChains;

}  // namespace

void SubclassWindow(HWND window, WNDPROC procedure) {
    std::erase_if(gChains, [](const auto& entry) { return !IsWindow(entry.first); });
    if (!IsWindow(window)) return;
    std::vector<WNDPROC>& chain = gChains[window];
    if (std::count(chain.begin(), chain.end(), procedure)) return;
    const WNDPROC current = SetWindowProc(window, procedure);
    if (!std::count(chain.begin(), chain.end(), current)) chain.push_back(current);
    chain.push_back(procedure);
}

LRESULT CallSavedWindowProc(HWND window, WNDPROC procedure, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto entry = gChains.find(window);
    if (entry == gChains.end()) return 0;
    const std::vector<WNDPROC>& chain = entry->second;
    const auto place = std::find(chain.begin() + 1, chain.end(), procedure);
    return CallWindowProc(place[-1], window, message, wParam, lParam);
}

void RemoveSubclass(HWND window, WNDPROC procedure) {
    const auto entry = gChains.find(window);
    if (entry == gChains.end()) return;
    std::vector<WNDPROC>& chain = entry->second;
    const auto place = std::find(chain.begin() + 1, chain.end(), procedure);
    if (place == chain.end()) return;
    chain.erase(place);
    if (GetWindowProc(window) == procedure) SetWindowProc(window, chain.back());
    if (chain.size() == 1) gChains.erase(entry);
}

void RemoveAllSubclasses(HWND window) {
    const auto entry = gChains.find(window);
    if (entry == gChains.end()) return;
    SetWindowProc(window, entry->second.front());
    gChains.erase(entry);
}
