// The program ktz_sound plays one sound through Qt Multimedia and ends with it. It fails when nothing can be heard.
//
//     ktz_sound once|loop [FILE]    // no file, or one that cannot be played, gives a chime
//     ktz_sound check               // plays nothing
//
// A process of its own meets the sound server afresh each time, and may hang or die without harm to the program.
#include <sys/mman.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <QAudioDevice>
#include <QCoreApplication>
#include <QDataStream>
#include <QFile>
#include <QMediaDevices>
#include <QSoundEffect>
#include <QTimer>
#include <QUrl>
#include <cmath>
#include <csignal>
#include <numbers>

namespace {

constexpr unsigned kPatienceSeconds = 5;

void WriteChime(QIODevice& file) {
    constexpr quint32 kRate = 22050, kSamples = kRate * 6 / 10, kBytes = kSamples * 2;
    QDataStream out(&file);
    out.setByteOrder(QDataStream::LittleEndian);
    file.write("RIFF");
    out << 36 + kBytes;
    file.write("WAVEfmt ");
    out << quint32{16} << quint16{1} << quint16{1} << kRate << kRate * 2 << quint16{2} << quint16{16};  // 16-bit mono
    file.write("data");
    out << kBytes;
    for (quint32 i = 0; i < kSamples; ++i) {
        const double seconds = double(i) / kRate;
        out << static_cast<qint16>(20000 * std::exp(-9 * seconds) * std::sin(2 * std::numbers::pi * 880 * seconds));
    }
}

// In memory, since a player that is killed can remove no file.
QUrl Chime() {
    const int memory = memfd_create("chime", 0);
    QFile file;
    if (file.open(memory, QIODevice::WriteOnly)) WriteChime(file);
    return QUrl::fromLocalFile(QString("/proc/self/fd/%1").arg(memory));
}

}  // namespace

int main(int count, char** arguments) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // no siren outlives the program that sounds it
    alarm(kPatienceSeconds);           // nor does a player that hangs keep the next from sounding
    QCoreApplication app(count, arguments);
    // Sound servers make up a dummy device when there is none.
    if (const QAudioDevice device = QMediaDevices::defaultAudioOutput(); device.isNull() || device.id() == "auto_null")
        return 1;
    const QString task = app.arguments().value(1), file = app.arguments().value(2);
    if (task == "check") return 0;

    QSoundEffect sound;
    QObject::connect(
        &sound, &QSoundEffect::playingChanged, &app,
        [&] {
            if (!sound.isPlaying()) app.quit();
        },
        Qt::QueuedConnection);
    sound.setLoopCount(task == "loop" ? int{QSoundEffect::Infinite} : 1);
    sound.setSource(file.isEmpty() ? Chime() : QUrl::fromLocalFile(file));
    sound.play();

    QTimer watch;
    watch.callOnTimeout([&] {
        alarm(kPatienceSeconds);
        if (sound.status() == QSoundEffect::Ready) return;
        // Begins anew with the chime: the toolkit may hang when it is to give up a damaged file.
        if (!file.isEmpty()) execl("/proc/self/exe", arguments[0], arguments[1], nullptr);
        app.exit(1);
    });
    watch.start(1000);
    return app.exec();
}
