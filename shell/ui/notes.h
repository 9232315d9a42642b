// The small notes that appear near the mouse pointer: post-its, help for buttons, and tool tips.
#pragma once

#include <string>

#include "platform/types.h"

inline HWND gPostItWindow{};
inline HWND gTrackSpeedWindow{};

// Shows the text above the anchor, or above the pointer when the anchor is the main window, in place of the present
// post-it. Nothing is shown while a window is active that does not belong to the main window.
void ShowPostItMessage(const std::string& text, HWND anchor);

void DestroyPostIt();
void DestroyOrphanedPostIt();  // when what it explains is gone, or the operator is in another program

// A post-it above the control, unless that has one already.
void ShowHelpFor(HWND control, const std::string& text);

// A second note, which keeps its text out of sight until the clock removes it.
void ShowTrackSpeedText(const std::string& text);
void DestroyTrackSpeedWindow();

// The tool tip of the map: lines separated by "\n", shown below a point of the owner's client area.
bool CreateRFTooltip(HWND owner);
void ShowRFTooltip(POINT point, const std::string& text);
void HideRFTooltip();
void DestroyRFTooltip();

// The same for the line diagram.
bool CreateDiagramTooltip(HWND owner);
void ShowDiagramTooltip(POINT point, const std::string& text);
void HideDiagramTooltip();
void DestroyDiagramTooltip();

// The whole part, plus 1 from a fraction of 0.499; negative values go toward zero.
int RoundHalfUp(double x);

// An arrow from (x, y) with the selected pen; the angle is in radians, clockwise from the right.
void DrawArrow(HDC dc, int x, int y, double angle, int length);

// For so many ticks the pointer has rested; the map's tip is shown at the last of these, and none after it.
inline constexpr int kMapTipTicks = 20;
inline int gRestedTicks = 0;

// The tips go, and stay away until the pointer moves.
void DismissTips();

void DestroyNotes();
