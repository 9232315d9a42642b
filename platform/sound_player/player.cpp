// Plays sounds through Qt Multimedia. It has a chime of its own, since the bell of many desktops is silent.
#include "platform/sound_player/player.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDir>
#include <QPointer>
#include <QSoundEffect>
#include <QTemporaryFile>
#include <QUrl>
#include <cmath>
#include <numbers>

namespace {

QPointer<QSoundEffect> gSound, gBeep;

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

QString ChimePath() {
    static QTemporaryFile file(QDir::temp().filePath("ktz-XXXXXX.wav"));  // removed when the program ends
    if (file.fileName().isEmpty() && file.open()) {
        WriteChime(file);
        file.close();
    }
    return file.fileName();
}

void End(QPointer<QSoundEffect>& effect) {
    if (!effect) return;
    effect->disconnect(qApp);
    effect->stop();
    effect->deleteLater();
    effect = nullptr;
}

void Start(QPointer<QSoundEffect>& effect, const QString& path, bool loop) {
    End(effect);
    effect = new QSoundEffect(qApp);
    QObject::connect(
        effect, &QSoundEffect::statusChanged, qApp,
        [&effect, path, loop] {
            if (effect && effect->status() == QSoundEffect::Error && path != ChimePath())
                Start(effect, ChimePath(), loop);
        },
        Qt::QueuedConnection);
    effect->setLoopCount(loop ? int{QSoundEffect::Infinite} : 1);
    effect->setSource(QUrl::fromLocalFile(path));
    effect->play();
}

}  // namespace

extern "C" const SoundPlayer kSoundPlayer = {
    [](const char* path, bool loop) { Start(gSound, path ? QString::fromUtf8(path) : ChimePath(), loop); },
    [] { End(gSound); },
    [] { return gSound && gSound->isPlaying(); },
    [] { Start(gBeep, ChimePath(), false); },
};
