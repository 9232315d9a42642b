// Follows the regions that are on their way to a unit, by its acknowledgements.
#pragma once

#include <cstdint>

// The unit has stored an entity of that kind; of a shape, so far only the head.
void CountStoredEntity(int track, uint8_t kind, uint32_t id);
