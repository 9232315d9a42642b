// A unit confirms that it has taken new settings.
#pragma once

// Set by whoever sends a choice of external devices. Until then a unit's confirmation of one is not told.
inline bool gExternalDeviceChanged = false;
