// Sounds. Each is played by a process of its own: a sound server that hangs, dies or comes back never touches this one.
#include "platform/sound.h"

#include <QApplication>
#include <QPointer>
#include <QProcess>
#include <QTimer>

#include "platform/file.h"
#include "platform/testing.h"

namespace {

constexpr size_t kLoggedSounds = 100;
constexpr int kRestartMilliseconds = 1000;

QPointer<QProcess> gSound, gBeep;

QString& Player() {
    static QString path =
        QGuiApplication::platformName() == "offscreen" ? "" : QApplication::applicationDirPath() + "/ktz_sound";
    return path;
}

bool IsRunning(const QProcess* player) {
    return player && player->state() != QProcess::NotRunning;
}

// Null without a player. `ended` gets whether all went well, and may start it again.
QProcess* Run(const QStringList& arguments, std::function<void(QProcess&, bool)> ended) {
    if (Player().isEmpty()) return nullptr;
    auto* player = new QProcess;
    // Queued, since the state changes before the reason is known.
    QObject::connect(
        player, &QProcess::stateChanged, player,
        [=](QProcess::ProcessState state) {
            if (state == QProcess::NotRunning)
                ended(*player, player->error() == QProcess::UnknownError && player->exitCode() == 0);
        },
        Qt::QueuedConnection);
    player->start(Player(), arguments, QIODevice::NotOpen);
    return player;
}

void Stop(QPointer<QProcess>& player) {
    if (!player) return;
    player->disconnect();
    if (IsRunning(player)) {
        QObject::connect(player, &QProcess::finished, player, &QObject::deleteLater);
        std::exchange(player, nullptr)->kill();
    } else {
        delete player;  // at once, or it might start again
    }
}

void Play(QPointer<QProcess>& player, const QStringList& arguments) {
    // A storm of alarms would else cut off each sound before it is heard.
    if (IsRunning(player) && player->arguments() == arguments) return;
    Stop(player);
    player = Run(arguments, [](QProcess& ended, bool heard) {
        if (!heard) QApplication::beep();
        // A siren goes on until it is stopped, whatever ended its player.
        if (ended.arguments().front() == "loop")
            QTimer::singleShot(kRestartMilliseconds, &ended, [&ended] { ended.start(QIODevice::NotOpen); });
    });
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
        Stop(gSound);
        return true;
    }
    if ((flags & SND_NOSTOP) && !SoundBeingPlayed().empty()) return false;
    if (log.played.size() >= kLoggedSounds) log.played.erase(log.played.begin());
    log.played.push_back(file);

    const bool found = FileExists(file), loop = flags & SND_LOOP;
    if (!found && (flags & SND_NODEFAULT)) return false;
    log.looping = loop ? file : "";
    Play(gSound, {loop ? "loop" : "once", found ? QString::fromStdString(NativePath(file)) : ""});
    return found;
}

std::string SoundBeingPlayed() {
    const SoundLog& log = GetSoundLog();
    return IsRunning(gSound) && !log.played.empty() ? log.played.back() : log.looping;
}

bool MessageBeep(UINT) {
    ++GetSoundLog().beeps;
    Play(gBeep, {"once"});
    return true;
}

void CheckSound(std::function<void()> unheard) {
    Run({"check"}, [=](QProcess& player, bool canBeHeard) {
        if (!canBeHeard) unheard();
        player.deleteLater();
    });
}

void PlaySoundsWith(TextArg program) {
    Player() = QString::fromStdString(NativePath(program));
}
