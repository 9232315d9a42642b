// Menus are plain lists here; the toolkit's menus are filled from them each time they open.
#include "platform/menu.h"

#include <QMenu>
#include <optional>
#include <utility>

#include "platform/internal/handle_table.h"
#include "platform/internal/toolkit.h"
#include "platform/resource.h"
#include "platform/resources/script.h"
#include "platform/testing.h"
#include "platform/windowing/access_keys.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

constexpr UINT kGrey = MF_GRAYED | MF_DISABLED;

struct Item {
    UINT flags;
    int command;
    HMENU subMenu;
    std::string text;
};

struct Menu {
    std::vector<Item> items;
    HWND barOf = nullptr;
};

struct Place {
    std::shared_ptr<Menu> menu;
    int position = 0;

    explicit operator bool() const { return menu != nullptr; }
    Item* operator->() const { return &menu->items[position]; }
    auto At() const { return menu->items.begin() + position; }
};

HandleTable<HMENU, Menu> gMenus;
HandleTable<HACCEL, std::vector<Accelerator>> gAccelerators;
std::optional<int> gPopupAnswer;
std::vector<int> gLastPopupCommands;

std::vector<Item> ItemsOf(HMENU handle) {
    const auto menu = gMenus.Find(handle);
    return menu ? menu->items : std::vector<Item>();
}

Place Locate(HMENU handle, int item, UINT flags) {
    const auto menu = gMenus.Find(handle);
    const int count = menu ? static_cast<int>(menu->items.size()) : 0;
    if (flags & MF_BYPOSITION) return item >= 0 && item < count ? Place{menu, item} : Place{};
    for (int position = 0; position < count; ++position) {
        const Item& one = menu->items[position];
        if (one.command == item && !(one.flags & (MF_POPUP | MF_SEPARATOR))) return {menu, position};
        if (const Place inside = Locate(one.subMenu, item, flags)) return inside;
    }
    return {};
}

Item MakeItem(UINT flags, MessageArg idOrMenu, TextArg text) {
    const bool isPopup = flags & MF_POPUP;
    return {flags & ~MF_BYPOSITION, isPopup ? 0 : static_cast<int>(idOrMenu.value),
            isPopup ? HandleFrom<HMENU>(idOrMenu.value) : nullptr, text.chars};
}

void Fill(QWidget* shown, HMENU menu, HWND window, bool posts);

QAction* MakeAction(QWidget* shown, const Item& item, int position, HWND window, bool posts) {
    if (!(item.flags & MF_POPUP)) {
        auto* action = new QAction(shown);
        action->setSeparator(item.flags & MF_SEPARATOR);
        action->setData(item.command);
        if (posts)
            QObject::connect(action, &QAction::triggered, [window, command = item.command] {
                if (IsWindowEnabled(window)) PostMessage(window, WM_COMMAND, command);
            });
        return action;
    }
    auto* subMenu = new QMenu(shown);
    QObject::connect(subMenu, &QMenu::aboutToShow, [=, menu = item.subMenu] {
        SendMessage(window, WM_INITMENUPOPUP, menu, position);
        Fill(subMenu, menu, window, posts);
    });
    return subMenu->menuAction();
}

// A menu that runs from the right would put the dots behind an English text before it.
QString ShownText(const std::string& text) {
    constexpr QChar kLeftToRightMark(0x200E);
    const QString shown = ToQt(text);
    return !IsHebrewInterface() || shown.isEmpty() || shown.isRightToLeft()
               ? shown
               : kLeftToRightMark + shown + kLeftToRightMark;
}

void Fill(QWidget* shown, HMENU menu, HWND window, bool posts) {
    for (QAction* old : shown->actions()) {
        shown->removeAction(old);
        QObject* owner = QMenu::menuInAction(old);
        (owner ? owner : old)->deleteLater();
    }
    shown->setLayoutDirection(IsHebrewInterface() ? Qt::RightToLeft : Qt::LeftToRight);
    std::vector<Item> items = ItemsOf(menu);
    std::vector<std::string*> texts;
    for (Item& item : items) texts.push_back(&item.text);
    GiveAccessKeys(texts);
    int position = 0;
    for (const Item& item : items) {
        QAction* action = MakeAction(shown, item, position++, window, posts);
        action->setText(ShownText(item.text));
        action->setEnabled(!(item.flags & kGrey));
        action->setCheckable(item.flags & MF_CHECKED);
        action->setChecked(item.flags & MF_CHECKED);
        shown->addAction(action);
    }
}

bool Changed(const Menu& menu) {
    if (const WindowRef window = Find(menu.barOf); window && window->menuBar)
        Fill(window->menuBar, window->menu, menu.barOf, true);
    return true;
}

int SetFlags(HMENU menu, int item, UINT flags, UINT mask) {
    const Place place = Locate(menu, item, flags);
    if (!place) return -1;
    const UINT before = std::exchange(place->flags, (place->flags & ~mask) | (flags & mask));
    if (before != place->flags) Changed(*place.menu);
    return static_cast<int>(before & mask);
}

HMENU Build(const std::vector<MenuEntry>& entries) {
    const HMENU menu = CreatePopupMenu();
    for (const MenuEntry& entry : entries)
        AppendMenu(menu, entry.flags, entry.flags & MF_POPUP ? MessageArg(Build(entry.entries)) : entry.command,
                   Translate(entry.text));
    return menu;
}

void CollectEnabled(HMENU menu, std::vector<int>& commands) {
    for (const Item& item : ItemsOf(menu)) {
        if (item.flags & (kGrey | MF_SEPARATOR)) continue;
        if (item.subMenu)
            CollectEnabled(item.subMenu, commands);
        else
            commands.push_back(item.command);
    }
}

int Ask(HMENU menu, QPoint point, HWND window) {
    QMenu shown(WidgetOf(window));
    Fill(&shown, menu, window, false);
    const ForeignLoop loop(shown, window);
    const QAction* chosen = shown.exec(point);
    return chosen ? chosen->data().toInt() : 0;
}

}  // namespace

HMENU LoadMenu(TextArg name) {
    const auto found = Resources().menus.find(name.chars);
    return found == Resources().menus.end() ? nullptr : Build(found->second);
}

HMENU CreatePopupMenu() {
    return gMenus.Add(std::make_shared<Menu>());
}

bool DestroyMenu(HMENU menu) {
    if (!gMenus.Find(menu)) return false;
    for (const Item& item : ItemsOf(menu)) DestroyMenu(item.subMenu);
    gMenus.Remove(menu);
    return true;
}

HMENU GetMenu(HWND handle) {
    const WindowRef window = Find(handle);
    return window ? window->menu : nullptr;
}

bool SetMenu(HWND handle, HMENU menuHandle) {
    const WindowRef window = Find(handle);
    if (!window || !window->IsTopLevel()) return false;
    if (window->menuBar) {
        window->menuBar->hide();
        std::exchange(window->menuBar, nullptr)->deleteLater();
    }
    window->menu = menuHandle;
    if (const auto menu = gMenus.Find(menuHandle)) {
        menu->barOf = handle;
        window->menuBar = new QMenuBar(window->widget);
        window->menuBar->setNativeMenuBar(false);
        window->menuBar->show();
        Changed(*menu);
    }
    LayOutClient(*window);
    return true;
}

bool AppendMenu(HMENU menu, UINT flags, MessageArg idOrMenu, TextArg text) {
    return InsertMenu(menu, -1, flags | MF_BYPOSITION, idOrMenu, text);
}

bool InsertMenu(HMENU menu, int before, UINT flags, MessageArg idOrMenu, TextArg text) {
    Place place = Locate(menu, before, flags);
    if (!place) place = {gMenus.Find(menu), GetMenuItemCount(menu)};
    if (!place) return false;
    place.menu->items.insert(place.At(), MakeItem(flags, idOrMenu, text));
    return Changed(*place.menu);
}

bool ModifyMenu(HMENU menu, int item, UINT flags, MessageArg idOrMenu, TextArg text) {
    const Place place = Locate(menu, item, flags);
    if (!place) return false;
    *place.At() = MakeItem(flags, idOrMenu, text);
    return Changed(*place.menu);
}

bool DeleteMenu(HMENU menu, int item, UINT flags) {
    const Place place = Locate(menu, item, flags);
    if (!place) return false;
    DestroyMenu(place->subMenu);
    place.menu->items.erase(place.At());
    return Changed(*place.menu);
}

int CheckMenuItem(HMENU menu, int item, UINT flags) {
    return SetFlags(menu, item, flags, MF_CHECKED);
}

int EnableMenuItem(HMENU menu, int item, UINT flags) {
    return SetFlags(menu, item, flags, kGrey);
}

int GetMenuState(HMENU menu, int item, UINT flags) {
    const Place place = Locate(menu, item, flags);
    return place ? static_cast<int>(place->flags) : -1;
}

int GetMenuItemCount(HMENU handle) {
    const auto menu = gMenus.Find(handle);
    return menu ? static_cast<int>(menu->items.size()) : -1;
}

int GetMenuItemID(HMENU menu, int position) {
    const Place place = Locate(menu, position, MF_BYPOSITION);
    return place && !(place->flags & MF_POPUP) ? place->command : -1;
}

HMENU GetSubMenu(HMENU menu, int position) {
    const Place place = Locate(menu, position, MF_BYPOSITION);
    return place ? place->subMenu : nullptr;
}

int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, HWND window) {
    SendMessage(window, WM_INITMENUPOPUP, menu);
    gLastPopupCommands.clear();
    CollectEnabled(menu, gLastPopupCommands);
    ReleaseCapture();
    const int answer = gPopupAnswer ? *std::exchange(gPopupAnswer, std::nullopt) : Ask(menu, {x, y}, window);
    const int command = std::ranges::count(gLastPopupCommands, answer) ? answer : 0;
    if (command && !(flags & TPM_RETURNCMD)) PostMessage(window, WM_COMMAND, command);
    return command;
}

void AnswerNextPopupMenu(int command) {
    gPopupAnswer = command;
}

std::vector<int> LastPopupMenuCommands() {
    return gLastPopupCommands;
}

std::string MenuItemText(HMENU menu, int command) {
    const Place place = Locate(menu, command, MF_BYCOMMAND);
    return place ? place->text : "";
}

HACCEL LoadAccelerators(TextArg name) {
    const auto found = Resources().accelerators.find(name.chars);
    return found == Resources().accelerators.end()
               ? nullptr
               : gAccelerators.Add(std::make_shared<std::vector<Accelerator>>(found->second));
}

bool TranslateAccelerator(HWND window, HACCEL table, const MSG* message) {
    if (message->message != WM_KEYDOWN && message->message != WM_SYSKEYDOWN) return false;
    const auto keys = gAccelerators.Find(table);
    if (!keys || !IsWindowEnabled(window)) return false;
    const auto isDown = [](UINT key) { return GetKeyState(key) < 0; };
    for (const Accelerator& key : *keys) {
        if (key.key != message->wParam || key.shift != isDown(VK_SHIFT) || key.control != isDown(VK_CONTROL) ||
            key.alt != isDown(VK_MENU))
            continue;
        const Place place = Locate(GetMenu(window), key.command, MF_BYCOMMAND);
        if (!place || !(place->flags & kGrey)) SendMessage(window, WM_COMMAND, MAKEWPARAM(key.command, 1));
        return true;
    }
    return false;
}
