// What the windows of routes and lines do with their lists.
#pragma once

#include <string>
#include <vector>

#include "model/track_types.h"
#include "platform/controls.h"
#include "platform/draw.h"
#include "platform/messages.h"
#include "platform/types.h"
#include "shell/ui/list_window.h"

void DeleteRowsByData(HWND list, LPARAM data);

// The names of the routes that have files, added with LB_ADDSTRING or CB_ADDSTRING.
void ListRouteFiles(HWND list, UINT addMessage);

// An owner-drawn row: its text in bold.
void DrawBoldRow(const DRAWITEMSTRUCT& item);
inline constexpr int kBoldRowFont = 17, kBoldRowHeight = 20;

// The procedure of a dialog with such rows, or none, that is filled and then obeys its controls. Its list, if it is
// named, grows with the dialog.
template <void Fill(HWND dialog, LPARAM param), void Obey(HWND dialog, int id, int code), int List = 0,
          void Draw(const DRAWITEMSTRUCT& item) = DrawBoldRow>
INT_PTR RowsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (List != 0) StretchWithList(dialog, List, message, lParam);
    switch (message) {
        case WM_INITDIALOG: Fill(dialog, lParam); return TRUE;
        case WM_COMMAND: Obey(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = kBoldRowHeight; return TRUE;
        case WM_DRAWITEM: Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        default: return FALSE;
    }
}

// The flags of DrawText for one line that begins at the edge from which the interface is read.
UINT RowTextFormat();

// Centres the map on the vehicle and asks it where it is.
void ShowAndPollVehicle(int track);

// For a vehicle's name and minutes: green, red, blue, or violet once it has left its route.
COLORREF ScheduleColour(const TrackActivity& activity);
