// Printing: the print dialog, and documents of pages that are drawn through a device context.
#pragma once

#include <string>
#include <string_view>

#include "platform/types.h"

// Asks for a printer. Returns its context, to be given back with DeleteDC, or null when the dialog was cancelled
// or the print server does not answer, which the operator is told. GetDeviceCaps tells the size of a page.
HDC PrintDlg(HWND owner);

// From now on PrintDlg asks nothing and prints into this PDF file; an empty path brings the dialog back.
void PrintToFile(std::string_view path);

// Each returns a number above 0 when it succeeds.
int StartDoc(HDC printer, std::string_view documentName);
int StartPage(HDC printer);
int EndPage(HDC printer);
int EndDoc(HDC printer);
int AbortDoc(HDC printer);
