// A user at the windows: waiting, typing, clicking, reading. Everything goes through the real message queue.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/testing.h"

// What the loops below do with a message. At first: the keys of the active dialog, then translate and dispatch.
inline std::function<void(MSG&)> gTestMessageHandler;

// Handles messages until none is waiting.
void PumpMessages();
// Handles messages until the condition holds; false when it has not after so much real time. A stopped clock stays
// stopped.
bool RunUntil(const std::function<bool()>& condition, int realMilliseconds = 20000);
// Stops the clock and moves it on in steps, handling the timers that fall due.
void RunFor(int milliseconds, int step = 50);
// The time that this thread has run or slept, without that in which other programs had the processor.
double OwnMilliseconds();

// Starts what serves the two calls below. Tests and benchmarks find it running.
void WatchForDialogs();

// For modal dialogs, whose call does not return: as soon as a dialog of that template is open, `user` runs on it, once.
// It must close the dialog. Several may wait, for the same template in their order.
void WhenDialogOpens(const std::string& templateName, std::function<void(HWND dialog)> user);

// Message boxes that no WhenDialogOpens("MessageBox", ...) waits for are answered by themselves: with the answers
// given here, in their order, and then with their default button.
void AnswerNextMessageBox(int answer);
std::vector<std::string>& MessageBoxTexts();  // of all boxes answered so far

// Each of these handles the messages that follow from it.
void Click(HWND window, POINT point);
void RightClick(HWND window, POINT point);
void DoubleClick(HWND window, POINT point);
void Drag(HWND window, POINT from, POINT to);
void ClickItem(HWND dialog, int id);  // fails the test when the item is missing, hidden or disabled
void PressKey(UINT key, WPARAM keys = 0);
void TypeInto(HWND dialog, int id, const std::string& text);  // replaces what the field held
void ChooseRow(HWND dialog, int id, int row);                 // of a list box or a combo box
void DoubleClickRow(HWND dialog, int id, int row);

std::vector<std::string> ItemTexts(HWND dialog, int id);  // the rows of a list box or a combo box
RECT ScreenRectOf(HWND window);

// Writes <name>.png into the folder that the environment variable KTZ_SHOTS names; nothing without it.
// Each dialog is also saved by itself when it closes. KTZ_HEBREW=1 starts every program in Hebrew, to look at: tests
// that read English texts then fail.
void Screenshot(HWND window, const std::string& name);
