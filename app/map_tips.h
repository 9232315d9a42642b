// The post-its that say what lies under the resting pointer. Each takes a pixel of the main map.
#pragma once

#include "platform/types.h"

void ShowStreetNameTip(POINT pixel);

// These two speak only while bus lines are in use.
void ShowTrackTip(POINT pixel);
void ShowStopNameTip(POINT pixel);
