// The fuzz target of the unit lines. Its entry has the form that libFuzzer expects; driver.cpp does without libFuzzer.
#pragma once

#include <cstddef>
#include <cstdint>

// The ports of the target; the first byte of an input chooses one, and the rest arrives there.
enum FuzzedPort {
    kFuzzedUnitLine,
    kFuzzedInfraRed,
    kFuzzedRadioModem,
    kFuzzedPacComm,
    kFuzzedMpt1327,
    kFuzzedPortCount
};

// Aborts when the good frame that follows the input is not understood.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

// Shuts the program down and removes its data folder.
void StopFuzzTarget();
