// The window procedures of the standard controls, and what the rest of the layer asks of them.
#pragma once

#include "platform/windowing/core.h"

namespace platform {

constexpr int kScrollBarWidth = 12;

// Drawn by the layer itself.
LRESULT ButtonProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT StaticProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT ListBoxProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT ComboBoxProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);

// Widgets of the toolkit.
QWidget* MakeEdit(Window& window);
LRESULT EditProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
QWidget* MakeProgress(Window& window);
LRESULT ProgressProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
QWidget* MakeSlider(Window& window);
LRESULT SliderProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
QWidget* MakeTabs(Window& window);
LRESULT TabsProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
QWidget* MakeDateTime(Window& window);
LRESULT DateTimeProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);

// The default procedures of the two kinds: repainting when the state changes; handing keys to the widget.
LRESULT DefPaintedProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT DefWidgetProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);

// paste.cpp
constexpr UINT kTextArrived = 0x10011;  // a message of the layer to the field where another program's text is pasted
void WatchPasting();
bool IsPasting();  // the user's input waits
void InsertArrivedText();

bool IsGroupBox(const Window& window);
bool IsRadio(HWND control);
std::vector<HWND> GroupOf(HWND control);
void ColorEdit(Window& edit);
int TakeComboHeight(Window& combo, int wanted);  // keeps it for the list; returns the height of the closed box

}  // namespace platform
