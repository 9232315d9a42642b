// The vehicles that this station follows alone: the others then leave their messages to it.
#pragma once

void AnnounceExclusiveTracks();
