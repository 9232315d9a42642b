// Starting other programs, and being told to end.
#include "platform/process.h"

#include <fcntl.h>
#include <sys/eventfd.h>
#include <sys/file.h>
#include <unistd.h>

#include <QProcess>
#include <cerrno>
#include <csignal>
#include <optional>

#include "platform/file.h"
#include "platform/internal/convert.h"
#include "platform/internal/toolkit.h"
#include "platform/resource.h"
#include "platform/window.h"

namespace {

std::optional<std::vector<std::vector<std::string>>> gRecorded;

bool Start(const std::string& nativeProgram, const QStringList& arguments) {
    if (!gRecorded)
        return QProcess::startDetached(QString::fromStdString(nativeProgram), arguments,
                                       QString::fromStdString(NativePath(".")));
    std::vector<std::string>& line = gRecorded->emplace_back(1, FromUtf8(nativeProgram));
    for (const QString& argument : arguments) line.push_back(platform::FromQt(argument));
    return true;
}

std::string Locate(TextArg program) {
    const bool isFile =
        std::string_view(program.chars).find_first_of("/\\") != std::string_view::npos || FileExists(program);
    return isFile ? NativePath(program) : ToUtf8(program.chars);
}

// The path is absolute, so it can never be taken for an option.
bool Show(const std::string& nativeProgram, TextArg path) {
    return GetFileInfo(path) && Start(nativeProgram, {QString::fromStdString(NativePath(path))});
}

}  // namespace

bool StartProgram(TextArg program, const std::vector<std::string>& arguments) {
    QStringList list;
    for (const std::string& argument : arguments) list << platform::ToQt(argument);
    return *program.chars && Start(Locate(program), list);
}

bool OpenDocument(TextArg path) {
    return Show("xdg-open", path);
}

void OpenTextFile(TextArg path, TextArg editor, std::function<void()> failed) {
    if (*editor.chars && Show(Locate(editor), path)) return;
    if (gRecorded) return (void)OpenDocument(path);
    // Only its exit code tells whether there is a program for the file. It may live as long as that one.
    auto* const opener = new QProcess;
    opener->setProcessChannelMode(QProcess::ForwardedChannels);
    opener->setChildProcessModifier([] { setsid(); });
    QObject::connect(opener, &QProcess::stateChanged, [=](QProcess::ProcessState state) {
        if (state != QProcess::NotRunning) return;
        if (opener->error() == QProcess::FailedToStart || opener->exitCode() != 0) failed();
        opener->deleteLater();
    });
    opener->start("xdg-open", {QString::fromStdString(NativePath(path))});
}

void PostOnTermination(HWND window, UINT message) {
    static const int signalled = eventfd(0, EFD_CLOEXEC);
    // Never freed: it must not be destroyed after the toolkit.
    static auto* const watch = new platform::DescriptorWatch(signalled, platform::DescriptorWatch::Read, [=] {
        PostMessage(window, message);
        PostQuitMessage(0);
    });
    watch->Arm();
    struct sigaction action {};
    action.sa_handler = [](int) { eventfd_write(signalled, 1); };
    action.sa_flags = SA_RESTART | SA_RESETHAND;
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
}

FileLock::FileLock(TextArg path) : descriptor_(open(NativePath(path).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666)) {
    // The file may belong to another account, and this one can then only read it.
    if (descriptor_ < 0) descriptor_ = open(NativePath(path).c_str(), O_RDONLY | O_CLOEXEC);
    held_ = descriptor_ < 0 || flock(descriptor_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

FileLock::~FileLock() {
    if (descriptor_ >= 0) close(descriptor_);
}

const std::vector<std::vector<std::string>>& RecordStartedPrograms() {
    if (!gRecorded) gRecorded.emplace();
    return *gRecorded;
}
