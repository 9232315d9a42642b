// The one list of what the program is made of.
#include "app/subsystems.h"

#include "gateway/register.h"

void RegisterSubsystems() {
    RegisterGateway();
}
