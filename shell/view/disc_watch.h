// Notices that the disc in a drive was changed, and reads the maps again.
#pragma once

// Remembers what the drives hold now.
void SurveyMapDiscs();

// Called at every tick; it looks at the drives every ten seconds.
void WatchMapDiscs();
