// The rows of the address search and the route planning in the program's tables.
#include "search/register.h"

void RegisterSearch() {
    RegisterAddressDialogs();
    RegisterPlaceDialogs();
    RegisterRoutePlanning();
    RegisterRouteDirections();
}
