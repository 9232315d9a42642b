// The program's entry point.
#include "app/subsystems.h"

int main() {
    RegisterSubsystems();
}
