// The red band across the map that says that the link to the gateway is lost. It stays until the next log-in.
#pragma once

#include <string>

#include "platform/types.h"

struct LinkLossNotice {
    std::string headline;  // with the time of the loss; empty while there is no band
    std::string progress;  // what has been done about it since
};

inline LinkLossNotice gLinkLossNotice;

void ShowLinkLoss(const std::string& text);
void ShowLinkLossProgress(const std::string& text);
void ClearLinkLoss();
int LinkLossHeight();  // of the band; 0 while there is none

void DrawLinkLoss(HDC dc, const RECT& update);
