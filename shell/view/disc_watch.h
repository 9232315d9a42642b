// Notices that the disc in a drive was changed, and reads the maps again.
#pragma once

// Only the drives that held a disc at the last survey are watched.
void SurveyMapDiscs();

// Called at every tick; it looks at the drives every ten seconds.
void WatchMapDiscs();
