// The three controls with which a dialog lets the operator choose a symbol and its colour.
#pragma once

#include "platform/controls.h"

constexpr int kSymbolList = 140, kSymbolSample = 148, kColourList = 308;

struct SymbolChoice {
    int symbol = 0;
    COLORREF colour = 0;
};

void FillSymbolPicker(HWND dialog, const SymbolChoice& choice);

// For WM_COMMAND: a selection in one of the lists changes the choice.
void TakeSymbolChoice(HWND dialog, WPARAM command, SymbolChoice& choice);

// After the choice has changed in another way.
void ShowSymbolChoice(HWND dialog, const SymbolChoice& choice);

// For WM_DRAWITEM.
void DrawSymbolPickerItem(const DRAWITEMSTRUCT& item, COLORREF colour);

// A list of the custom colours in one row, which its items carry as their number. With `withNone` the last stands for
// no colour, CLR_INVALID.
void FillColourList(HWND dialog, int list, COLORREF selected, bool withNone = false);
void DrawColourListItem(const DRAWITEMSTRUCT& item);
