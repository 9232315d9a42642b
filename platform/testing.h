// What tests need from inside the layer: a user's hands and eyes. The program never calls this.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

constexpr WPARAM MK_ALT = 0x20;

// These go through the toolkit and into the queue, as real input does. `keys` holds MK_SHIFT, MK_CONTROL and MK_ALT.
void InjectKey(UINT key, WPARAM keys = 0);  // down and up, to the window with the focus
void InjectText(TextArg text);
// `message` is one of the mouse messages; the point is in client coordinates. WM_MOUSEWHEEL turns by `wheel`.
void InjectMouse(HWND window, UINT message, POINT point, WPARAM keys = 0, int wheel = 0);
// What another program has copied, in UTF-8; empty when it was no text.
void CopyElsewhere(std::string_view text);
// Types a path, UTF-8 as the operator sees it, into the file chooser that is or will be open and presses its button.
void EnterInFileDialog(std::string_view path);

// Adds the resources of a script to those of the program; returns its faults.
std::vector<std::string> AddResourceScript(const std::string& source);

// Runs whenever a modal dialog or a message box has been shown, before its loop.
void SetModalDialogHook(std::function<void(HWND dialog, const std::string& templateName)> hook);
// Runs whenever a dialog is about to leave the screen, which it still shows as it was filled.
void SetClosingDialogHook(std::function<void(HWND dialog, const std::string& templateName)> hook);

// The next file chooser answers with this path, without a window; an empty one cancels, and '|' parts several.
void AnswerNextFileDialog(TextArg path);
// The same for the colour dialog; CLR_INVALID cancels.
void AnswerNextColorDialog(COLORREF color);
// The same for the font dialog, which gets this face and height; an empty face cancels.
void AnswerNextFontDialog(TextArg face, int height);
// The next pop-up menu answers with this command, without a window, when it has it enabled; else with none.
void AnswerNextPopupMenu(int command);
// The enabled commands of the pop-up menu that was shown last.
std::vector<int> LastPopupMenuCommands();
std::string MenuItemText(HMENU menu, int command);

// From now on this program is started in place of the sound player, also without a screen.
void PlaySoundsWith(TextArg program);

bool SaveWindowPicture(HWND window, TextArg pngPath);
COLORREF ShownPixel(HWND window, int x, int y);  // client coordinates; children included
bool IsTextCutOff(HWND control);
HWND DroppedList(HWND combo);  // the list box of a combo box
