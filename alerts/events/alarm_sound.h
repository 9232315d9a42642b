// What is heard when an alarm comes into sight. See ShowAlarmWindow.
#pragma once

struct AlarmSound {
    const char* file = nullptr;
    bool repeats = false;  // until the last window that has raised an alarm with a sound is closed
    int beeps = 0;
};

inline constexpr AlarmSound kEmergencySound{.file = "emergency.wav", .beeps = 2};
