// The standard controls in a dialog, worked with the mouse and the keys.
#include <gtest/gtest.h>

#include <cstring>

#include "platform/clock.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "shell/ui/list_window.h"
#include "tests/support/control_gallery.h"
#include "tests/support/windows.h"

namespace {

using Texts = std::vector<std::string>;

int Count(int id, int code) {
    return static_cast<int>(std::ranges::count(gGalleryCommands, std::pair(id, code)));
}

int FocusedId() {
    return GetDlgCtrlID(GetClassName(GetParent(GetFocus())) == "COMBOBOX" ? GetParent(GetFocus()) : GetFocus());
}

TEST(Controls, TabVisitsTheControlsInOrderAndEnterAndEscPressTheirButtons) {
    const HWND dialog = OpenGallery();
    EnableDlgItem(dialog, kNumber, false);
    ShowDlgItem(dialog, kColours, false);
    std::vector<int> order;
    for (int step = 0; step < 13; ++step, PressKey(VK_TAB)) order.push_back(FocusedId());
    EXPECT_EQ(order, (std::vector<int>{kName, kNotes, kCheck, kSlow, kList, kChoice, kStreet, kSlider, kTabs, kDate,
                                       IDOK, IDCANCEL, kName}));

    PressKey(VK_RETURN);  // in the field that wants it
    EXPECT_EQ(GetDlgItemText(dialog, kNotes), "\r\n");
    PressKey(VK_TAB, MK_SHIFT);
    PressKey(VK_RETURN);
    PressKey(VK_ESCAPE);
    EXPECT_EQ(Count(IDOK, BN_CLICKED), 1);
    EXPECT_EQ(Count(IDCANCEL, BN_CLICKED), 1);
}

TEST(Controls, EditFieldsLimitTypingButNotTheProgram) {
    const HWND dialog = OpenGallery();
    SendDlgItemMessage(dialog, kName, EM_LIMITTEXT, 5);
    TypeInto(dialog, kName, "a\xE0\xE1 Z-too long");
    EXPECT_EQ(GetDlgItemText(dialog, kName), "a\xE0\xE1 Z");
    EXPECT_EQ(Count(kName, EN_CHANGE), 5);
    SetDlgItemText(dialog, kName, "longer than five");
    EXPECT_EQ(GetDlgItemText(dialog, kName), "longer than five");
    EXPECT_EQ(Count(kName, EN_CHANGE), 6);

    TypeInto(dialog, kNumber, "1x2");
    EXPECT_EQ(GetDlgItemInt(dialog, kNumber), 12);
    TypeInto(dialog, kNumber, "l5");
    EXPECT_EQ(GetDlgItemText(dialog, kNumber), "5");
}

TEST(Controls, ATextThatComesIntoTheFieldWithTheKeyboardIsReplacedByTheNextKey) {
    const HWND dialog = OpenGallery();
    SetDlgItemText(dialog, kNumber, "");
    SetFocus(GetDlgItem(dialog, kNumber));
    SetDlgItemText(dialog, kNumber, "90");
    SetDlgItemText(dialog, kNumber, "91");
    PressKey('8');
    EXPECT_EQ(GetDlgItemText(dialog, kNumber), "8");
    SetDlgItemText(dialog, kNumber, "92");  // while he types
    PressKey('1');
    EXPECT_EQ(GetDlgItemText(dialog, kNumber), "192");
}

TEST(Controls, PastedTextStandsInAFieldAsItIsKept) {
    const HWND dialog = OpenGallery();
    for (const auto& [text, id, pasted] : {std::tuple{"4\n", kNumber, "4"},
                                           {"Herzl 4\r\nHaifa\r\n", kName, "Herzl 4 Haifa"},
                                           {"kiwi\n", kStreet, "kiwi"},
                                           {"4\u20285\n", kNotes, "4\r\n5\r\n"}}) {
        CopyElsewhere(text);
        SetFocus(GetDlgItem(dialog, id));
        PressKey('V', MK_CONTROL);
        EXPECT_EQ(GetDlgItemText(dialog, id), pasted);
    }
    SetDlgItemText(dialog, kNotes, "kept");
    SetFocus(GetDlgItem(dialog, kNotes));
    SendDlgItemMessage(dialog, kNotes, EM_SETSEL, 0, -1);
    CopyElsewhere("");
    PressKey('V', MK_CONTROL);
    EXPECT_EQ(GetDlgItemText(dialog, kNotes), "kept");
    for (const char* copied : {"1\r\n2\r\n", "1\t2"}) {
        SetDlgItemText(dialog, kName, "AB");
        SetFocus(GetDlgItem(dialog, kName));
        SendDlgItemMessage(dialog, kName, EM_SETSEL, 1, 1);
        CopyElsewhere(copied);
        PressKey('V', MK_CONTROL);
        PressKey('C');
        EXPECT_EQ(GetDlgItemText(dialog, kName), "A1 2cB");
    }
    // The code page has no Russian letters, and the user must see that before he sends them.
    const auto picture = [&](int id) {
        SetFocus(GetDlgItem(dialog, IDOK));  // without the caret, which blinks
        PumpMessages();
        SaveWindowPicture(GetDlgItem(dialog, id), "field.png");
        return ReadWholeFile("field.png");
    };
    CopyElsewhere("\u0434\u0430 GPS");
    for (const int id : {kName, kNotes}) {
        SetDlgItemText(dialog, id, "");
        SetFocus(GetDlgItem(dialog, id));
        PressKey('V', MK_CONTROL);
        const auto pasted = picture(id);
        SetDlgItemText(dialog, id, "?? GPS");
        EXPECT_EQ(pasted, picture(id));
    }
}

TEST(Controls, ShiftEnterEndsALineToo) {
    const HWND dialog = OpenGallery();
    TypeInto(dialog, kNotes, "4");
    PressKey(VK_RETURN, MK_SHIFT);
    EXPECT_EQ(GetDlgItemText(dialog, kNotes), "4\r\n");
}

TEST(Controls, LineEndsCountAsTwoCharacters) {
    const HWND notes = GetDlgItem(OpenGallery(), kNotes);
    SetWindowText(notes, "one\r\ntwo\r\nthree");
    EXPECT_EQ(SendMessage(notes, WM_GETTEXTLENGTH), 15);
    EXPECT_EQ(SendMessage(notes, EM_LINEINDEX, 2), 10);
    EXPECT_EQ(SendMessage(notes, EM_LINEFROMCHAR, 9), 1);
    SendMessage(notes, EM_SETSEL, 5, 10);
    EXPECT_EQ(SendMessage(notes, EM_GETSEL), MAKELPARAM(5, 10));
    SendMessage(notes, EM_REPLACESEL, false, "2\r\n");
    EXPECT_EQ(GetWindowText(notes), "one\r\n2\r\nthree");
}

TEST(Controls, CheckBoxesAndRadioButtons) {
    const HWND dialog = OpenGallery();
    EXPECT_EQ(GetDlgItemText(dialog, kCheck), "Say \"when\"");
    ClickItem(dialog, kCheck);
    EXPECT_TRUE(IsDlgButtonChecked(dialog, kCheck));
    PressKey(VK_SPACE);
    EXPECT_FALSE(IsDlgButtonChecked(dialog, kCheck));
    Drag(GetDlgItem(dialog, kCheck), {5, 5}, {5, 90});  // let go outside
    EXPECT_EQ(Count(kCheck, BN_CLICKED), 2);

    ClickItem(dialog, kFast);
    EXPECT_FALSE(IsDlgButtonChecked(dialog, kSlow));
    PressKey(VK_DOWN);
    EXPECT_TRUE(IsDlgButtonChecked(dialog, kSlow));
    EXPECT_FALSE(IsDlgButtonChecked(dialog, kFast));
}

TEST(Controls, ListsSortSearchAndTellOnlyOfTheUsersSelections) {
    const HWND dialog = OpenGallery(), list = GetDlgItem(dialog, kList);
    EXPECT_EQ(ItemTexts(dialog, kList), (Texts{"Apple\t12", "date\t1", "fig\t7", "pear\t3"}));
    EXPECT_EQ(SendMessage(list, LB_FINDSTRING, 2, "APP"), 0);
    EXPECT_EQ(SendMessage(list, LB_FINDSTRINGEXACT, -1, "fig"), LB_ERR);
    SendMessage(list, LB_SETSEL, true, 3);
    EXPECT_EQ(Count(kList, LBN_SELCHANGE), 0);

    ChooseRow(dialog, kList, 1);
    PressKey(VK_DOWN, MK_SHIFT);
    int rows[4] = {};
    EXPECT_EQ(SendMessage(list, LB_GETSELITEMS, 4, rows), 2);
    EXPECT_EQ(rows[0] * 10 + rows[1], 12);
    EXPECT_EQ(Count(kList, LBN_SELCHANGE), 2);
    DoubleClickRow(dialog, kList, 0);
    EXPECT_EQ(Count(kList, LBN_DBLCLK), 1);
}

TEST(Controls, ASelectionGoesOnFromItsRowsWhenOthersComeAndGo) {
    const HWND dialog = OpenGallery(), list = GetDlgItem(dialog, kList);
    ChooseRow(dialog, kList, 1);
    SendMessage(list, LB_ADDSTRING, 0, "banana");
    PressKey(VK_DOWN, MK_SHIFT);
    EXPECT_EQ(SelectedTexts(list), (Texts{"date\t1", "fig\t7"}));
    for (int gone = 0; gone < 2; ++gone) SendMessage(list, LB_DELETESTRING, 0);
    PressKey(VK_DOWN, MK_SHIFT);
    EXPECT_EQ(SelectedTexts(list), (Texts{"date\t1", "fig\t7", "pear\t3"}));

    // A row comes above while the button is held, and the hand trembles.
    InjectMouse(list, WM_LBUTTONDOWN, {5, 5}, MK_LBUTTON);
    PumpMessages();
    SendMessage(list, LB_ADDSTRING, 0, "cherry");
    for (const UINT message : {WM_MOUSEMOVE, WM_LBUTTONUP}) InjectMouse(list, message, {6, 5}, MK_LBUTTON);
    PumpMessages();
    EXPECT_EQ(SelectedTexts(list), Texts{"date\t1"});

    for (int row = 0; row < 20; ++row) SendMessage(list, LB_ADDSTRING, 0, "quince");
    SendMessage(list, LB_SETTOPINDEX, 3);
    const std::string top = GetItemText(list, 3);
    for (const char* text : {"apricot", "avocado"}) SendMessage(list, LB_ADDSTRING, 0, text);
    SendMessage(list, LB_DELETESTRING, 0);
    EXPECT_EQ(GetItemText(list, SendMessage(list, LB_GETTOPINDEX)), top);
}

TEST(Controls, AClickOnARowThatHasJustMovedUnderThePointerSelectsNone) {
    const HWND dialog = OpenGallery();
    StopClock();
    for (const int style : {0, int(LBS_EXTENDEDSEL)}) {
        const HWND list = CreateWindowEx(0, "LISTBOX", "", WS_CHILD | WS_VISIBLE | style, 0, 0, 100, 100, dialog);
        const auto isAnyChosenAfter = [&](int milliseconds) {
            AdvanceClock(milliseconds);
            Click(list, {20, 25});
            return style ? !SelectedIndices(list).empty() : SendMessage(list, LB_GETCURSEL) >= 0;
        };
        for (const char* car : {"Car 1", "Car 2", "Car 3"}) AddListRow(list, car, car[4]);
        EXPECT_TRUE(isAnyChosenAfter(0));
        SendMessage(list, LB_DELETESTRING, 0);
        PumpMessages();
        EXPECT_FALSE(isAnyChosenAfter(200));
        EXPECT_TRUE(isAnyChosenAfter(200));
        if (!style) continue;

        SendMessage(list, LB_SETSEL, true, -1);
        SendMessage(list, LB_DELETESTRING, 0);
        PumpMessages();
        InjectMouse(list, WM_LBUTTONDOWN, {20, 5}, MK_CONTROL);
        PumpMessages();
        EXPECT_EQ(SelectedIndices(list).size(), 0u) << "what he takes out gets no order";
    }
}

TEST(Controls, OwnerDrawnListIsDrawnByItsDialogAndScrolls) {
    const HWND dialog = OpenGallery(), list = GetDlgItem(dialog, kColours);
    EXPECT_EQ(ShownPixel(list, 5, 25), RGB(20, 160, 235));
    InjectMouse(list, WM_MOUSEWHEEL, {5, 5}, 0, -WHEEL_DELTA);
    PumpMessages();
    EXPECT_EQ(ShownPixel(list, 5, 25), RGB(80, 160, 175));
    ChooseRow(dialog, kColours, 50);
    EXPECT_EQ(ShownPixel(list, 5, 5), RGB(255, 0, 0));
    SendMessage(list, LB_DELETESTRING, 0);
    EXPECT_EQ(SendMessage(list, LB_GETCURSEL), 49);
}

TEST(Controls, ComboBoxesCanBeFilledWhileTheyAreOpen) {
    const HWND dialog = OpenGallery(), street = GetDlgItem(dialog, kStreet);
    ChooseRow(dialog, kChoice, 2);
    EXPECT_EQ(GetDlgItemText(dialog, kChoice), "fig");
    PressKey(VK_F4);
    PressKey(VK_DOWN);
    PressKey(VK_ESCAPE);  // closes the list, not the dialog
    EXPECT_EQ(GetDlgItemText(dialog, kChoice), "fig");
    EXPECT_EQ(Count(kChoice, CBN_SELCHANGE), 1);
    EXPECT_EQ(Count(IDCANCEL, BN_CLICKED), 0);

    SetWindowText(street, "quiet");
    TypeInto(dialog, kStreet, "ki");
    EXPECT_EQ(Count(kStreet, CBN_EDITCHANGE), 2);
    SendMessage(street, CB_SHOWDROPDOWN, true);
    SendMessage(street, CB_INSERTSTRING, 0, "kiwi");
    EXPECT_TRUE(SendMessage(street, CB_GETDROPPEDSTATE));
    PressKey(VK_DOWN);
    PressKey(VK_RETURN);
    EXPECT_EQ(GetWindowText(street), "kiwi");
    EXPECT_EQ(Count(kStreet, CBN_CLOSEUP), 1);
}

TEST(Controls, AnOpenListChangesNoChoice) {
    const HWND dialog = OpenGallery(), choice = GetDlgItem(dialog, kChoice);
    ChooseRow(dialog, kChoice, 1);
    const std::string chosen = GetWindowText(choice);
    PressKey(VK_F4);
    PressKey(VK_DOWN);
    EXPECT_EQ(SendMessage(choice, CB_GETCURSEL), 1);
    EXPECT_EQ(GetWindowText(choice), chosen);
    for (int row = 0; row < 2; ++row) SendMessage(choice, CB_INSERTSTRING, 0, "new");
    SendMessage(choice, CB_DELETESTRING, 0);
    PressKey(VK_ESCAPE);
    EXPECT_EQ(SendMessage(choice, CB_GETCURSEL), 2);
    EXPECT_EQ(GetWindowText(choice), chosen);
}

TEST(Controls, TabTakesTheRowThatTheKeysHaveMarkedInAnOpenList) {
    const HWND dialog = OpenGallery(), choice = GetDlgItem(dialog, kChoice);
    ChooseRow(dialog, kChoice, 2);
    // Whatever else closes the list chooses nothing: there are lists that send orders.
    const auto chooseForUser = [&] {
        SendMessage(choice, CB_SETCURSEL, 2);
        PressKey(VK_TAB);
    };
    const std::function<void()> ends[] = {[] { PressKey(VK_ESCAPE); },
                                          [&] { ClickItem(dialog, IDOK); },
                                          chooseForUser,
                                          [&] { SetFocus(GetDlgItem(dialog, kName)); },
                                          [&] { MessageBox(dialog, "An alarm", "", MB_OK); },
                                          [] { PressKey(VK_TAB); }};
    for (const auto& end : ends) {
        EXPECT_EQ(SendMessage(choice, CB_GETCURSEL), 2);
        EXPECT_EQ(Count(kChoice, CBN_SELCHANGE), 1);
        SetFocus(choice);
        for (const UINT key : {VK_F4, VK_UP}) PressKey(key);
        end();
        EXPECT_FALSE(SendMessage(choice, CB_GETDROPPEDSTATE));
    }
    EXPECT_EQ(SendMessage(choice, CB_GETCURSEL), 1);
    EXPECT_EQ(Count(kChoice, CBN_SELCHANGE), 2);
}

TEST(Controls, WhatTheKeysPutIntoTheFieldOfAComboBoxIsItsChoice) {
    const HWND dialog = OpenGallery(), street = GetDlgItem(dialog, kStreet);
    for (const UINT end : {VK_TAB, VK_ESCAPE, VK_RETURN}) {
        TypeInto(dialog, kStreet, "kiwi");
        for (const UINT key : {VK_F4, VK_DOWN, end}) PressKey(key);
        EXPECT_EQ(SendMessage(street, CB_GETCURSEL), 0);
        EXPECT_EQ(GetWindowText(street), GetItemText(street, 0));
    }
}

TEST(Controls, ATypedNameLeadsToItsRow) {
    const HWND dialog = OpenGallery();
    for (const int id : {kList, kChoice}) {
        const HWND control = GetDlgItem(dialog, id);
        const bool isList = id == kList;
        SendMessage(control, isList ? LB_RESETCONTENT : CB_RESETCONTENT);
        for (const char* name : {"11", "110", "2", "21", "Taxi 1", "Taxi 2"})
            SendMessage(control, isList ? LB_ADDSTRING : CB_ADDSTRING, 0, name);
        SetFocus(control);
        const auto findTyped = [&](const char* typed) {
            InjectText(typed);
            PumpMessages();
            return GetItemText(control, SendMessage(control, isList ? LB_GETCURSEL : CB_GETCURSEL));
        };
        for (const auto& [typed, found] :
             {std::pair{"11", "11"}, {"21", "21"}, {"taxi 2", "Taxi 2"}, {"t", "Taxi 1"}, {"tt", "Taxi 1"}}) {
            AdvanceClock(2000);
            EXPECT_EQ(findTyped(typed), found);
        }
        EXPECT_FALSE(SendMessage(control, CB_GETDROPPEDSTATE));
        // A key that moves or ticks ends the name.
        PressKey(VK_UP);
        EXPECT_EQ(findTyped("11"), "11");
        EXPECT_EQ(findTyped(isList ? " 21" : ""), isList ? "21" : "11");
    }
}

TEST(Controls, ATextThatWasMeantForAFieldChoosesNoRow) {
    const HWND dialog = OpenGallery();
    const HWND list = CreateWindowEx(0, "LISTBOX", "", WS_CHILD | WS_VISIBLE, 0, 0, 100, 100, dialog);
    for (const HWND control : {list, GetDlgItem(dialog, kChoice)}) {
        const bool isList = control == list;
        const auto fill = [&](std::vector<LPARAM> rows) {
            SendMessage(control, isList ? LB_RESETCONTENT : CB_RESETCONTENT);
            for (const LPARAM row : rows) {
                const char* names[] = {"Van 1", "Bus 1", "Ambulance 2", "Ambulance 1"};
                const LRESULT index = SendMessage(control, isList ? LB_INSERTSTRING : CB_INSERTSTRING, -1, names[row]);
                SendMessage(control, isList ? LB_SETITEMDATA : CB_SETITEMDATA, index, row);
            }
        };
        const auto select = [&](int row) { SendMessage(control, isList ? LB_SETCURSEL : CB_SETCURSEL, row); };
        const auto chosen = [&] {
            PumpMessages();
            return GetItemText(control, SendMessage(control, isList ? LB_GETCURSEL : CB_GETCURSEL));
        };
        SetFocus(control);
        for (const char* text : {"back", "a bus waits", "van here", "Turn back"}) {
            for (const int row : {3, -1}) {
                AdvanceClock(2000);
                fill({0, 1, 2, 3});
                select(row);
                InjectText(text);
                EXPECT_EQ(chosen(), row < 0 ? "" : "Ambulance 1") << text;
                EXPECT_FALSE(SendMessage(control, CB_GETDROPPEDSTATE));
            }
        }

        AdvanceClock(2000);
        fill({0, 1, 2, 3});
        select(3);
        InjectText("b");
        EXPECT_EQ(chosen(), "Bus 1");
        fill({3, 2, 1});
        select(2);
        InjectText("a");
        EXPECT_EQ(chosen(), "Ambulance 1") << "it has another place now";
    }

    const HWND several =
        CreateWindowEx(0, "LISTBOX", "", WS_CHILD | WS_VISIBLE | LBS_EXTENDEDSEL, 0, 0, 100, 100, dialog);
    for (const char* name : {"Ann", "Ben", "Cal"}) SendMessage(several, LB_ADDSTRING, 0, name);
    SetFocus(several);
    for (const std::vector<int>& rows : {std::vector{0, 2}, {}}) {
        AdvanceClock(2000);
        SendMessage(several, LB_SETSEL, false, -1);
        for (const int row : rows) SendMessage(several, LB_SETSEL, true, row);
        InjectText("back home");
        PumpMessages();
        std::vector<int> selected(SendMessage(several, LB_GETSELCOUNT));
        SendMessage(several, LB_GETSELITEMS, selected.size(), selected.data());
        EXPECT_EQ(selected, rows);
    }
}

TEST(Controls, SliderTabsAndDateFollowTheKeys) {
    const HWND dialog = OpenGallery();
    SYSTEMTIME date{2024, 2, 0, 28};
    SendDlgItemMessage(dialog, kDate, DTM_SETSYSTEMTIME, 0, &date);
    for (const auto& [id, key] : {std::pair{kSlider, VK_END}, {kTabs, VK_RIGHT}, {kDate, VK_UP}}) {
        SetFocus(GetDlgItem(dialog, id));
        PressKey(key);
    }
    EXPECT_EQ(SendDlgItemMessage(dialog, kSlider, TBM_GETPOS), 100);
    EXPECT_EQ(SendDlgItemMessage(dialog, kTabs, TCM_GETCURSEL), 1);
    SendDlgItemMessage(dialog, kDate, DTM_GETSYSTEMTIME, 0, &date);
    EXPECT_EQ(date.wDay, 29);

    const auto turnWheel = [&] {
        InjectMouse(GetDlgItem(dialog, kSlider), WM_MOUSEWHEEL, {5, 5}, 0, -WHEEL_DELTA);
        PumpMessages();
        return SendDlgItemMessage(dialog, kSlider, TBM_GETPOS);
    };
    EXPECT_EQ(turnWheel(), 100) << "it has no focus";
    SetFocus(GetDlgItem(dialog, kSlider));
    EXPECT_LT(turnWheel(), 100);
}

TEST(Controls, ATimeFieldHoldsEveryTimeOfDayInEveryZone) {
    const HWND dialog = OpenGallery();
    SetUnixTime(1798450260);  // 28 December 2026, 09:31 universal time
    for (const auto& [zone, hourNow] : {std::pair{"UTC0", 9},
                                        {"Asia/Jerusalem", 11},
                                        {"America/New_York", 4},
                                        {"Asia/Tokyo", 18},
                                        {"Pacific/Honolulu", 23}}) {
        setenv("TZ", zone, 1);
        AdvanceClock(1000);
        const HWND field = CreateWindow("SysDateTimePick32", "", WS_CHILD | DTS_TIMEFORMAT, 0, 0, 90, 20, dialog, 900);
        SYSTEMTIME time{};
        SendMessage(field, DTM_GETSYSTEMTIME, 0, &time);
        EXPECT_EQ(std::pair(time.wHour, time.wMinute), std::pair(WORD(hourNow), WORD(31))) << zone;
        for (const WORD hour : {0, 4, 12, 21, 23}) {
            const SYSTEMTIME chosen{2026, 7, 0, 1, hour, WORD(hour ? 59 : 0), WORD(hour ? 59 : 0), 0};
            SendMessage(field, DTM_SETSYSTEMTIME, 0, &chosen);
            SendMessage(field, DTM_GETSYSTEMTIME, 0, &time);
            EXPECT_EQ(std::tuple(time.wDay, time.wHour, time.wMinute, time.wSecond),
                      std::tuple(chosen.wDay, chosen.wHour, chosen.wMinute, chosen.wSecond))
                << zone;
        }
        DestroyWindow(field);
    }
}

TEST(Controls, DatesAndTimesAreTypedAsTheyStand) {
    const HWND dialog = OpenGallery(), field = GetDlgItem(dialog, kDate);
    const std::tuple<const char*, const char*, SYSTEMTIME> cases[] = {
        {"dd/MM/yyyy", "31/03/2027", {2027, 3, 3, 31, 9, 31}},  // February has no 31st
        {"dd/MM/yyyy", "2.1.27", {2027, 1, 6, 2, 9, 31}},
        {"MM/dd/yyyy", "02/29/2028", {2028, 2, 2, 29, 9, 31}},
        {"MM/dd/yyyy", "02/31*05", {2026, 5, 4, 28, 9, 31}},  // he has seen that it is the 28th
        {"HH:mm:ss", "18:30", {2026, 2, 6, 28, 18, 30}},
        {"HH:mm:ss", "2.30", {2026, 2, 6, 28, 2, 30}},
        {"HH:mm:ss", "1>45", {2026, 2, 6, 28, 1, 45}},
        {"HH:mm:ss", "18>45", {2026, 2, 6, 28, 18, 45}},
        {"HH:mm:ss", "19<8:30", {2026, 2, 6, 28, 8, 30}},
        {"HH:mm:ss", "1x8:30", {2026, 2, 6, 28, 8, 30}},
        {"HH:mm:ss", "0815", {2026, 2, 6, 28, 8, 15}},
        {"HH:mm:ss", "1^8:30", {2026, 2, 6, 28, 8, 30}},
        {"dd/MM/yyyy  HH:mm:ss", "02/01/2027  18:30", {2027, 1, 6, 2, 18, 30}},
        {"dd/MM/yyyy  HH:mm:ss", "02/01/27 1830", {2027, 1, 6, 2, 18, 30}},
    };
    const std::map<char, UINT> keys{{'>', VK_RIGHT}, {'<', VK_BACK}, {'x', VK_DELETE}, {'^', VK_UP}};
    for (const auto& [format, typed, expected] : cases) {
        SYSTEMTIME time{2026, 2, 6, 28, 9, 31};
        SendMessage(field, DTM_SETFORMAT, 0, format);
        SendMessage(field, DTM_SETSYSTEMTIME, 0, &time);
        SetFocus(field);
        for (const char letter : std::string(typed)) {
            if (const auto key = keys.find(letter); key != keys.end())
                PressKey(key->second);
            else if (letter == '*')
                for (const int id : {kName, kDate}) SetFocus(GetDlgItem(dialog, id));
            else
                InjectText(std::string(1, letter));
            PumpMessages();
        }
        SendMessage(field, DTM_GETSYSTEMTIME, 0, &time);
        EXPECT_EQ(std::memcmp(&time, &expected, sizeof time), 0) << typed;
        SetFocus(GetDlgItem(dialog, kName));
    }
}

TEST(Controls, ASwappedProcedureSeesMessagesBeforeTheControl) {
    static WNDPROC base;
    const HWND dialog = OpenGallery();
    base = SetWindowProc(GetDlgItem(dialog, kName), [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        return message == WM_CHAR && wParam == 'x' ? 0 : CallWindowProc(base, window, message, wParam, lParam);
    });
    TypeInto(dialog, kName, "taxi");
    EXPECT_EQ(GetDlgItemText(dialog, kName), "tai");
}

TEST(Controls, AnAcceleratorTakesItsKeyFromTheField) {
    const HWND dialog = OpenGallery();
    gTestMessageHandler = [dialog, keys = LoadAccelerators("GalleryKeys")](MSG& message) {
        if (!TranslateAccelerator(dialog, keys, &message)) IsDialogMessage(dialog, &message);
    };
    PressKey('G', MK_CONTROL);
    PressKey('G');
    EXPECT_EQ(Count(kGalleryAccelerator, 1), 1);
    EXPECT_EQ(GetDlgItemText(dialog, kName), "g");
}

TEST(Controls, HebrewMirrorsTheDialog) {
    const auto gaps = [](HWND dialog) {
        RECT whole, button;
        GetWindowRect(dialog, &whole);
        GetWindowRect(GetDlgItem(dialog, IDCANCEL), &button);
        return std::pair(button.left - whole.left, whole.right - button.right);
    };
    const HWND english = OpenGallery();
    SetHebrewInterface(true);
    const HWND hebrew = OpenGallery();
    EXPECT_EQ(gaps(hebrew).first, gaps(english).second);
    EXPECT_EQ(ToUtf8(GetDlgItemText(hebrew, IDCANCEL)), "\u05D1\u05D9\u05D8\u05D5\u05DC");
    Screenshot(english, "gallery-en");
    Screenshot(hebrew, "gallery-he");
}

TEST(Controls, ARowThatIsTooLongLosesItsEndInHebrewToo) {
    SetHebrewInterface(true);
    const HWND dialog = OpenGallery();
    const auto picture = [&](const char* start, const char* end) {
        SendDlgItemMessage(dialog, kList, LB_RESETCONTENT);
        SendDlgItemMessage(dialog, kList, LB_ADDSTRING, 0, start + std::string(200, 'x') + end);
        PumpMessages();
        SaveWindowPicture(GetDlgItem(dialog, kList), "row.png");  // without the caret, which blinks
        return ReadWholeFile("row.png");
    };
    EXPECT_EQ(picture("Taxi 1", ""), picture("Taxi 1", "end"));
    EXPECT_NE(picture("Taxi 1", ""), picture("Taxi 2", ""));
}

// A mark that says so changes nothing in a text that is read from the right anyway.
TEST(Controls, AHebrewWindowReadsItsTextsFromTheRight) {
    constexpr char kFromRight[] = "\xFE", kFromLeft[] = "\xFD";
    const auto picture = [](const char* control, DWORD style, const std::string& text) {
        const HWND window = CreateWindowEx(WS_EX_RTLREADING, control, text,
                                           WS_POPUP | WS_VISIBLE | WS_DISABLED | style,  // a field without its caret
                                           0, 0, 300, 40, nullptr);
        PumpMessages();
        SaveWindowPicture(window, "text.png");
        DestroyWindow(window);
        return ReadWholeFile("text.png");
    };
    for (const char* text : {"רכב VIP", "תקלה ב-GPS, צריך עזרה!", "למחוק את Haifa?", "APN:"}) {
        SCOPED_TRACE(text);
        EXPECT_EQ(picture("STATIC", 0, FromUtf8(text)), picture("STATIC", 0, kFromRight + FromUtf8(text)));
    }
    const std::string path = "/home/dana/Van.bin", saved = FromUtf8("נשמר ב ");
    EXPECT_EQ(picture("STATIC", 0, saved + path), picture("STATIC", 0, saved + kFromLeft + path));
    EXPECT_EQ(picture("STATIC", 0, "Car 1."), picture("STATIC", 0, "Car 1." + std::string(kFromLeft)));

    // In a field of several lines a Latin word in front does not turn the line around.
    const std::string question = FromUtf8("GPS לא עובד?");
    EXPECT_EQ(picture("EDIT", ES_MULTILINE, question), picture("EDIT", ES_MULTILINE, question + kFromRight));
}

TEST(Controls, BrokenLinesOfAHebrewTextBeginAtTheEdge) {
    const std::string word = "\xE0\xE1\xE2\xE3\xE4\xE5\xE6";
    const HWND label = CreateWindowEx(WS_EX_RTLREADING, "STATIC", "", WS_POPUP | WS_VISIBLE, 0, 0, 70, 40, nullptr);
    const auto picture = [&](const std::string& text) {
        SetWindowText(label, text);
        PumpMessages();
        SaveWindowPicture(label, "label.png");
        return ReadWholeFile("label.png");
    };
    EXPECT_EQ(picture(word + ' ' + word), picture(word + '\n' + word));
}

TEST(Controls, AModalDialogBlocksItsOwnerButNotItsTimers) {
    const HWND owner = OpenGallery();
    static int ticks = 0;
    static WNDPROC base = SetWindowProc(owner, [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_TIMER && ++ticks == 3) PostMessage(FindDialog("GALLERY"), WM_CLOSE);
        return CallWindowProc(base, window, message, wParam, lParam);
    });
    WhenDialogOpens("GALLERY", [&](HWND) {
        Click(GetDlgItem(owner, kCheck), {5, 5});
        SetTimer(owner, 0, 10);
    });
    EXPECT_EQ(DialogBoxParam("GALLERY", owner, GalleryProc), 77);
    EXPECT_FALSE(IsDlgButtonChecked(owner, kCheck));
    EXPECT_TRUE(IsWindowEnabled(owner));
    EXPECT_EQ(GetFocus(), GetDlgItem(owner, kName));
}

TEST(Controls, EscapeAndTheCloseButtonAnswerAQuestionWithNo) {
    const auto answerTo = [](std::function<void(HWND)> user) {
        WhenDialogOpens("MessageBox", user);
        return MessageBox(nullptr, "Send the changed files?\r\nThey are kept until then.", "Log-out",
                          MB_YESNO | MB_ICONQUESTION);
    };
    EXPECT_EQ(answerTo([](HWND) { PressKey(VK_ESCAPE); }), IDNO);
    EXPECT_EQ(answerTo([](HWND box) { PostMessage(box, WM_CLOSE); }), IDNO);
    EXPECT_EQ(answerTo([](HWND) { PressKey('N', MK_ALT); }), IDNO);
    EXPECT_EQ(answerTo([](HWND) { PressKey('N'); }), IDNO);
    const auto lookAndAgree = [](HWND box) {
        Screenshot(box, "message-box");
        EXPECT_FALSE(IsTextCutOff(GetDlgItem(box, kMessageBoxText)));
        PressKey(VK_RETURN);
    };
    EXPECT_EQ(answerTo(lookAndAgree), IDYES);
}

TEST(Controls, WhoGoesOnTypingWhenAMessageBoxOpensDoesNotAnswerIt) {
    const HWND dialog = OpenGallery();
    StopClock();
    TypeInto(dialog, kName, "Repl");
    WhenDialogOpens("MessageBox", [](HWND box) {
        for (const char* word : {"y.", " Come", " now", " yes"}) {
            InjectText(word);
            PumpMessages();
            AdvanceClock(900);
        }
        PressKey(VK_RETURN);
        EXPECT_TRUE(IsWindowVisible(box));
        AdvanceClock(1000);
        PressKey(VK_SPACE);
        EXPECT_FALSE(IsWindowVisible(box));
    });
    EXPECT_EQ(MessageBox(nullptr, "This text is for another vehicle.", "", MB_YESNO | MB_DEFBUTTON2), IDNO);
}

TEST(Controls, AQuestionInTheMiddleOfATextIsNotAnsweredByItButOneThatAKeyHasOpenedIsAtOnce) {
    StopClock();
    const struct {
        const char* text;
        UINT key;  // pressed before the question comes
        WPARAM keys;
        UINT next;
        bool answers;
    } cases[] = {{"come", 0, 0, VK_SPACE, false},      {"come ", 0, 0, 'N', false},
                 {"come", VK_SHIFT, 0, 'N', false},    {"come", VK_RETURN, 0, 'N', true},
                 {"come", VK_DELETE, 0, 'N', true},    {"come", 'S', MK_ALT, VK_RETURN, true},
                 {"", 'S', MK_CONTROL, VK_SPACE, true}};
    const HWND dialog = OpenGallery();
    for (const auto& row : cases) {
        SetFocus(GetDlgItem(dialog, kName));
        InjectText(row.text);
        if (row.key) PressKey(row.key, row.keys);
        PumpMessages();
        AdvanceClock(300);
        WhenDialogOpens("MessageBox", [&](HWND box) {
            PressKey(row.next);
            EXPECT_EQ(IsWindowVisible(box), !row.answers) << row.text << row.key;
            AdvanceClock(1000);
            if (!row.answers) PressKey('N');
        });
        EXPECT_EQ(MessageBox(dialog, "Delete all?", "", MB_YESNO | MB_DEFBUTTON2), IDNO);
    }
}

TEST(Controls, TheSecondClickOfADoubleClickAnswersNoQuestionThatTheFirstHasOpened) {
    const HWND dialog = OpenGallery();
    Click(GetDlgItem(dialog, kCheck), {5, 5});
    WhenDialogOpens("MessageBox", [](HWND box) {
        const HWND yes = GetDlgItem(box, IDYES);
        InjectMouse(yes, WM_LBUTTONDBLCLK, {5, 5}, MK_LBUTTON);
        InjectMouse(yes, WM_LBUTTONUP, {5, 5});
        PumpMessages();
        EXPECT_TRUE(IsWindowVisible(box));
        Click(yes, {5, 5});
    });
    EXPECT_EQ(MessageBox(dialog, "Delete all?", "", MB_YESNO | MB_DEFBUTTON2), IDYES);
}

TEST(Controls, WhatIsMissingFailsQuietly) {
    const HWND dialog = OpenGallery();
    EXPECT_EQ(DialogBoxParam("NOSUCH", dialog, GalleryProc), -1);
    EXPECT_EQ(CreateRegisteredDialog("GALLERY", dialog), nullptr);
    EXPECT_EQ(GetDlgItemText(dialog, 9999), "");
    EXPECT_FALSE(SetDlgItemText(dialog, 9999, "x"));
    EXPECT_EQ(SendDlgItemMessage(dialog, kList, LB_GETITEMDATA, 4), LB_ERR);
    EXPECT_EQ(LoadString(65000), "");
    EXPECT_EQ(LoadCursor("NoSuchPicture"), nullptr);
    EXPECT_EQ(LoadMenu("NoSuchMenu"), nullptr);
    EXPECT_EQ(AddResourceScript("BAD DIALOGEX 0, 0, 9\nBEGIN\n LTEXT \"a\", NO_SUCH, 1, 1, 1, 1\n").size(), 3u);
}

}  // namespace
