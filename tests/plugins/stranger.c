// A library that is no plug-in.
#include "integration/plugins/api.h"

const char* GetPrefix(void) {
    return "Truck";
}
