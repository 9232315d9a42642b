// The fuzz target of the ports. Its entry has the form that libFuzzer expects; driver.cpp does without libFuzzer.
#pragma once

#include <cstddef>
#include <cstdint>

// The first byte of an input chooses one of FuzzedDevices, and the rest arrives from it.
// Aborts when the good message that follows the input is not understood.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

// Shuts the program down and removes its data folder.
void StopFuzzTarget();
