// Finding, handing out and pressing access keys.
#include "platform/windowing/access_keys.h"

#include <cctype>
#include <set>

#include "platform/widgets/widgets.h"
#include "platform/windowing/dialog.h"

namespace platform {
namespace {

// Of a control that was given a letter: its place in the text, and in the low byte the letter itself.
constexpr char kGivenLetter[] = "given access key";

UINT KeyOfLetter(u8 letter) {
    constexpr u8 kAlef = 0xE0;
    constexpr std::string_view kKeysFromAlef = "TCDSVUZJYHLFKONIBXG P MERA";  // a blank: no Latin letter is on that key
    if (letter < 0x80) return std::isalnum(letter) ? std::toupper(letter) : 0;
    const size_t place = letter - kAlef;
    return place < kKeysFromAlef.size() && kKeysFromAlef[place] != ' ' ? kKeysFromAlef[place] : 0;
}

// What follows a tab names an accelerator.
void MarkFreeLetter(std::string& text, std::set<UINT>& taken, bool atWordStart) {
    for (size_t at = 0; at < text.size() && text[at] != '\t'; ++at) {
        const UINT key = KeyOfLetter(text[at]);
        if (!key || (atWordStart && at > 0 && text[at - 1] != ' ' && text[at - 1] != '\xFE')) continue;
        if (taken.insert(key).second) return void(text.insert(at, 1, '&'));
    }
}

bool IsLabel(const Window& control) {
    return control.kind.name == "STATIC" ? !control.Has(SS_NOPREFIX) : IsGroupBox(control);
}

bool IsUsable(HWND control) {
    for (WindowRef window = Find(control); window; window = Find(window->parent))
        if (!window->Has(WS_VISIBLE) || window->Has(WS_DISABLED)) return false;
    return true;
}

// A label stands for the control that follows it.
HWND ControlMeantBy(const Window& marked) {
    if (!IsLabel(marked)) return marked.kind.name == "BUTTON" ? marked.handle : nullptr;
    const std::vector<HWND>& all = SiblingsOf(marked);
    const auto next = std::find_if(std::ranges::find(all, marked.handle), all.end(), [](HWND other) {
        return Find(other)->kind.name != "STATIC" && !IsGroupBox(*Find(other)) && IsWindowVisible(other);
    });
    return next == all.end() ? nullptr : *next;
}

// OK and Cancel have Enter and Esc.
bool DeservesKey(const Window& control) {
    if (control.kind.name == "BUTTON")
        return !IsGroupBox(control) && (control.style & BS_TYPEMASK) != BS_OWNERDRAW && control.id != IDOK &&
               control.id != IDCANCEL;
    const bool endsInColon = control.text.ends_with(':') || control.text.ends_with(":\xFE");
    if (!IsLabel(control) || !endsInColon) return false;
    const std::vector<HWND>& all = SiblingsOf(control);
    const auto next = std::ranges::find(all, control.handle) + 1;
    return next != all.end() && Find(*next)->Has(WS_TABSTOP) && Find(*next)->kind.name != "BUTTON";
}

// F10 opens the first menu that can be opened.
bool OpenMenu(const Window& window, UINT key) {
    if (!window.menuBar) return false;
    for (QAction* action : window.menuBar->actions()) {
        if (!action->isEnabled() || (key != VK_F10 && AccessKeyOf(FromQt(action->text())) != key)) continue;
        window.menuBar->setActiveAction(action);
        return true;
    }
    return false;
}

}  // namespace

UINT AccessKeyOf(std::string_view text) {
    for (size_t at = 0; (at = text.find('&', at)) != text.npos && at + 1 < text.size(); at += 2)
        if (text[at + 1] != '&') return KeyOfLetter(text[at + 1]);
    return 0;
}

void GiveAccessKeys(const std::vector<std::string*>& texts) {
    std::set<UINT> taken;
    for (const std::string* text : texts) taken.insert(AccessKeyOf(*text));
    for (const bool atWordStart : {true, false})
        for (std::string* text : texts)
            if (text->find('&') == text->npos) MarkFreeLetter(*text, taken, atWordStart);
}

void GiveAccessKeysToControls(const Window& dialog) {
    std::vector<std::pair<WindowRef, std::string>> controls;
    for (const HWND child : ChildWindows(dialog.handle)) {
        const WindowRef control = Find(child);
        if (DeservesKey(*control) || AccessKeyOf(control->text)) controls.emplace_back(control, control->text);
    }
    std::vector<std::string*> texts;
    for (auto& [control, text] : controls) texts.push_back(&text);
    GiveAccessKeys(texts);
    for (const auto& [control, text] : controls)
        if (const size_t at = text.find('&'); text != control->text)
            control->properties[kGivenLetter] = at << 8 | u8(text[at + 1]);
}

std::string MarkedText(const Window& control) {
    std::string text = control.text;
    const auto given = control.properties.find(kGivenLetter);
    if (given == control.properties.end() || text.find('&') != text.npos) return text;
    const size_t at = given->second >> 8;
    return at < text.size() && text[at] == char(given->second) ? text.insert(at, 1, '&') : text;
}

bool PressAccessKey(const Window& window, UINT key) {
    if (!key || window.Has(WS_DISABLED)) return false;
    if (OpenMenu(window, key)) return true;

    std::vector<HWND> meant;
    bool presses = false;
    for (const HWND child : ChildWindows(window.handle)) {
        const WindowRef marked = Find(child);
        const HWND control =
            AccessKeyOf(MarkedText(*marked)) == key && IsUsable(child) ? ControlMeantBy(*marked) : nullptr;
        if (!control || !IsUsable(control)) continue;
        meant.push_back(control);
        presses = control == child;
    }
    if (meant.empty()) return false;
    // Controls that share a letter only take the focus in turn: a guess must not send anything to a vehicle.
    const auto focused = std::ranges::find(meant, GetFocus());
    const HWND control = focused == meant.end() || focused + 1 == meant.end() ? meant.front() : focused[1];
    FocusItem(control);
    if (presses && meant.size() == 1) SendMessage(control, BM_CLICK);
    return true;
}

}  // namespace platform
