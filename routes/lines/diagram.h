// SHOWDIAGRAM, the dispatcher's board: a row for each line with its stops, its buses and its next departures.
// While it is closed, the functions here do nothing.
#pragma once

#include <string_view>

#include "platform/types.h"

inline HWND gDiagramWindow{};

// After the table of lines has changed.
void FillDiagramRows();

void RedrawDiagram();
void RedrawDiagramRow(std::string_view route);
void SelectDiagramLine(std::string_view route);

void CloseLineDiagram();
// Which loads the lines anew. False when it was not open.
bool ReopenLineDiagram();
