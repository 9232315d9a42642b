// Small helpers for window and dialog procedures: the subclass chain, lists, fields, buttons and bitmaps.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "platform/controls.h"
#include "platform/window.h"

// Puts the procedure in front of the window's others, once. What it does not consume it hands on with
// CallSavedWindowProc, naming itself. The chain of a destroyed window is forgotten by itself.
void SubclassWindow(HWND window, WNDPROC procedure);
LRESULT CallSavedWindowProc(HWND window, WNDPROC procedure, UINT message, WPARAM wParam, LPARAM lParam);
void RemoveSubclass(HWND window, WNDPROC procedure);
void RemoveAllSubclasses(HWND window);

// Repaints one line; LB_ERR when there is none.
int InvalidateListItem(HWND list, int index, bool erase);

// Changes the text of a line and keeps its data, the selection and the scroll position.
void ReplaceListItemText(HWND list, int index, const std::string& text);

// For list boxes that stand side by side as the columns of a table and form one dialog group: the others take over
// the selection and top line of `list`, lose their selection, or take over only its top line.
void SyncGroupListSelection(HWND dialog, HWND list);
void ClearGroupListSelection(HWND dialog, HWND list);
void SyncGroupListTop(HWND list);

// For EN_CHANGE: drop, with a beep, all but digits, one point and one sign; or all but digits.
void FilterNumericField(HWND dialog, int id);
void FilterIntegerField(HWND dialog, int id);

// Tells the operator what is wrong with the field, and selects it for another try.
void RefuseField(HWND dialog, int id, const std::string& text);

// For CBN_EDITCHANGE.
void UpperCaseComboEdit(HWND dialog, int id);

// The first checked button of the group from `firstId` to `lastId`, or -1.
int GetCheckedRadioId(HWND dialog, int firstId, int lastId);

// An owner-drawn button is pressed while its text ends in '*'. These add and remove the mark.
void MarkFieldModified(HWND dialog, int id);
void ClearFieldMark(HWND dialog, int id);
void RedrawDlgItem(HWND dialog, int id);

// The answer to WM_DRAWITEM for a button. Its text names a picture; where there is none of that name, the caption
// is shown, or without one the text itself.
void DrawShadedButton(const DRAWITEMSTRUCT& item, const std::string& caption = {});

// A picture in the middle of a white field.
void DrawBitmapButton(const std::string& picture, const DRAWITEMSTRUCT& item);

// A picture in a frame, inverted while the button is pressed.
void DrawBitmapSymbol(const DRAWITEMSTRUCT& item, std::string_view picture);

void BlitBitmap(HDC dc, HBITMAP bitmap, int x, int y, int width, int height);

// Paints the black pixels of a monochrome bitmap in the colour and leaves the rest alone.
void BlitMonoBitmapTransparent(HDC dc, HBITMAP bitmap, int x, int y, int width, int height, COLORREF colour);

// Nothing is drawn when the file does not load.
void DrawIconFileCentred(const std::string& path, HDC dc, int x, int y);

// Whether no visible window above this one meets the rectangle (in screen coordinates).
bool IsRectUncovered(const RECT& rect, HWND window);

// Hides those of them that the window owns; false when others are in the way too. ShowOwnedWindowsAbove undoes it.
bool HideOwnedWindowsOver(const RECT& rect, HWND window);
void ShowOwnedWindowsAbove(HWND window);

// In the client coordinates of the control's parent.
RECT PlaceInParent(HWND control);

// For a list window that only grows downward: its answers to WM_GETMINMAXINFO and WM_SIZE. The button goes to the
// bottom, and the lists reach down to it.
void KeepWidthAndLeastHeight(HWND dialog, MINMAXINFO& limits);
void StretchListsDownToButton(HWND dialog, std::initializer_list<int> lists, int button);

// Hides every child, or shows again those that were visible.
void HideOrRestoreChildren(HWND parent, bool restore);

// Moves the mouse pointer within the window; a held key goes one pixel further with each repeat, until the reset.
void MoveCursorByArrowKey(HWND window, int virtualKey);
void ResetArrowStep();

// Asks the operator to choose a line of the list first.
void ShowListRequiredMessage(HWND owner);

constexpr int kUnitPickerList = 155;
