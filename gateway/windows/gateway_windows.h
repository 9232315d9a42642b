// The windows that work with the gateway server. Most are opened by the names of their templates.
#pragma once

#include <string>

// In the talk window; when that is closed, as a notice.
void ShowTalkLine(const std::string& text);

void RegisterAccountWindows();
void RegisterAddressWindows();
void RegisterTalkWindows();
