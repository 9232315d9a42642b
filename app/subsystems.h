// The one list of what the program is made of.
#pragma once

// Lets every folder fill its rows of the shared tables. Once, before start-up.
void RegisterSubsystems();
