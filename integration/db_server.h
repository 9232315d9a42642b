// The server to which the database clients connect.
#pragma once

#include <cstdint>

// The port on which it listens.
inline uint16_t gDbListenPort = 21953;
