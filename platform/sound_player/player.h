// What the library ktz_sound.so offers, under the name kSoundPlayer.
#pragma once

struct SoundPlayer {
    // In place of what is playing. No file, or one that cannot be played, gives a chime.
    void (*play)(const char* nativePath, bool loop);
    void (*stop)();
    bool (*isPlaying)();
    // Beside what is playing.
    void (*beep)();
};
