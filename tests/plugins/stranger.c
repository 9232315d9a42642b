// A library that is no plug-in.
#include "integration/plugin_api.h"

const char* GetPrefix(void) {
    return "Truck";
}
