// Sounds. The player is a library of its own, loaded for the first sound: the sound system is slow to load and start.
#include "platform/sound.h"

#include <dlfcn.h>

#include <QApplication>

#include "platform/file.h"
#include "platform/sound_player/player.h"

namespace {

constexpr size_t kLoggedSounds = 100;

bool gPlayerLoaded = false;

const SoundPlayer* LoadPlayer() {
    if (QGuiApplication::platformName() == "offscreen") return nullptr;
    void* library = dlopen(NativePath(GetProgramFolder() + "/ktz_sound.so").c_str(), RTLD_NOW | RTLD_LOCAL);
    gPlayerLoaded = library != nullptr;
    return library ? static_cast<const SoundPlayer*>(dlsym(library, "kSoundPlayer")) : nullptr;
}

const SoundPlayer* Player() {
    static const SoundPlayer* const player = LoadPlayer();
    return player;
}

}  // namespace

SoundLog& GetSoundLog() {
    static SoundLog log;
    return log;
}

bool sndPlaySound(const char* file, UINT flags) {
    SoundLog& log = GetSoundLog();
    if (!file || !*file) {
        log.looping.clear();
        if (gPlayerLoaded && Player()) Player()->stop();
        return true;
    }
    if ((flags & SND_NOSTOP) && (!log.looping.empty() || (Player() && Player()->isPlaying()))) return false;
    if (log.played.size() >= kLoggedSounds) log.played.erase(log.played.begin());
    log.played.push_back(file);

    const bool found = FileExists(file), loop = flags & SND_LOOP;
    if (!found && (flags & SND_NODEFAULT)) return false;
    log.looping = loop ? file : "";
    if (Player()) {
        Player()->play(found ? NativePath(file).c_str() : nullptr, loop);
    } else {
        QApplication::beep();
    }
    return found;
}

bool MessageBeep(UINT) {
    ++GetSoundLog().beeps;
    if (Player()) {
        Player()->beep();
    } else {
        QApplication::beep();
    }
    return true;
}
