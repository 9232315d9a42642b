// Files and folders, found without regard to letter case.
#include "platform/file.h"

#include <fcntl.h>
#include <strings.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <filesystem>
#include <utility>

#include "platform/drives.h"
#include "platform/internal/folder_index.h"
#include "platform/internal/lost_letters.h"
#include "platform/resource.h"

namespace {

bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](u8 byte) { return byte < 0x80; });
}

bool Exists(const std::string& native) {
    return access(native.c_str(), F_OK) == 0;
}

// Native, and empty for the root, so that a slash and a name can always be appended.
std::string& CurrentFolder() {
    static std::string folder = [] {
        char path[PATH_MAX];
        return std::string(getcwd(path, sizeof path) && path[1] ? path : "");
    }();
    return folder;
}

// Absolute and UTF-8, but in the letter case of the caller.
std::string SpelledPath(std::string_view name) {
    std::string path = IsAscii(name) ? std::string(name) : ToUtf8(name);
    std::ranges::replace(path, '\\', '/');
    if (path.starts_with("C:") || path.starts_with("c:")) path.replace(0, 2, path[2] == '/' ? "" : "/");
    if (path.size() >= 2 && path[1] == ':')
        if (const std::optional<std::string> disc = GetDiscFolder(path[0]))
            path.replace(0, 2, *disc + (path[2] == '/' ? "" : "/"));
    // "name." is "name".
    if (path.size() > 1 && path.back() == '.' && !path.ends_with("..") && !path.ends_with("/.")) path.pop_back();
    return path.starts_with('/') ? path : CurrentFolder() + '/' + path;
}

// For a path that does not exist as it is spelled.
std::string Respelled(const std::string& path) {
    const size_t slash = path.rfind('/');
    if (slash == std::string::npos) return path;
    std::string folder = path.substr(0, slash);
    folder = (folder == CurrentFolder() || Exists(folder) ? folder : Respelled(folder)) + '/';
    return folder + platform::NameInFolder(folder, platform::RestoreLostLetters(folder, path.substr(slash + 1)));
}

std::string AsOnDisk(const std::string& path) {
    return Exists(path) ? path : Respelled(path);
}

bool Matches(const char* pattern, const char* name) {
    const char *afterStar = nullptr, *retry = nullptr;
    while (*name) {
        if (*pattern == '*') {
            afterStar = ++pattern;
            retry = name;
        } else if (*pattern == '?' || strncasecmp(pattern, name, 1) == 0) {
            ++pattern, ++name;
        } else if (afterStar) {
            pattern = afterStar;
            name = ++retry;
        } else {
            return false;
        }
    }
    while (*pattern == '*') ++pattern;
    return !*pattern;
}

std::vector<std::string> Find(std::string_view pattern, bool folders) {
    const size_t nameStart = pattern.find_last_of("/\\") + 1;
    const std::string folder = AsOnDisk(SpelledPath(pattern.substr(0, nameStart))) + '/';
    const std::string wanted(pattern.substr(nameStart) == "*.*" ? "*" : pattern.substr(nameStart));
    std::vector<std::string> names;
    for (const std::string& entry : platform::ListFolder(folder)) {
        const std::string name = FromUtf8(entry);
        struct stat status;
        if (Matches(wanted.c_str(), name.c_str()) && stat((folder + entry).c_str(), &status) == 0 &&
            S_ISDIR(status.st_mode) == folders && name != "." && name != "..")
            names.push_back(name);
    }
    std::ranges::sort(names,
                      [](const std::string& a, const std::string& b) { return strcasecmp(a.c_str(), b.c_str()) < 0; });
    return names;
}

// Repeats a read or write until all bytes are done, the file ends or it fails. `step` gets the count done so far.
template <class Step>
size_t Transfer(size_t count, Step step) {
    size_t done = 0;
    while (done < count) {
        const ssize_t result = step(done);
        if (result > 0)
            done += result;
        else if (result == 0 || errno != EINTR)
            break;
    }
    return done;
}

bool WriteAll(int descriptor, const char* bytes, size_t count) {
    return Transfer(count, [&](size_t done) { return write(descriptor, bytes + done, count - done); }) == count;
}

}  // namespace

std::string GetCurrentDirectory() {
    return CurrentFolder().empty() ? "/" : platform::PathFromNative(CurrentFolder());
}

bool SetCurrentDirectory(TextArg folder) {
    if (SpelledPath(folder.chars) == CurrentFolder()) return true;
    char path[PATH_MAX];
    if (!FolderExists(folder) || !realpath(NativePath(folder).c_str(), path)) return false;
    CurrentFolder() = path[1] ? path : "";
    return true;
}

std::string GetFullPathName(TextArg path) {
    return platform::PathFromNative(NativePath(path));
}

std::string PathFromArgument(const std::string& argument) {
    return platform::PathFromNative(argument.starts_with('/') ? argument : CurrentFolder() + '/' + argument);
}

std::string NativePath(TextArg path) {
    return AsOnDisk(SpelledPath(path.chars));
}

File::File(TextArg path, FileMode mode) {
    constexpr int kFlags[] = {O_RDONLY, O_RDWR, O_RDWR | O_CREAT, O_RDWR | O_CREAT | O_TRUNC,
                              O_RDWR | O_CREAT | O_APPEND};
    const int flags = kFlags[static_cast<int>(mode)] | O_CLOEXEC;
    // Nearly every file exists, and as it is spelled: then one call does.
    const std::string spelled = SpelledPath(path.chars);
    descriptor_ = open(spelled.c_str(), flags & ~O_CREAT);
    if (descriptor_ < 0 && errno == ENOENT) descriptor_ = open(Respelled(spelled).c_str(), flags, 0666);
    struct stat status;
    if (mode == FileMode::Read && fstat(descriptor_, &status) == 0 && S_ISDIR(status.st_mode)) Close();
}

File::File(File&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

File& File::operator=(File&& other) noexcept {
    const int taken = std::exchange(other.descriptor_, -1);
    Close();
    descriptor_ = taken;
    return *this;
}

File::~File() {
    Close();
}

size_t File::Read(void* bytes, size_t count) {
    return Transfer(count,
                    [&](size_t done) { return read(descriptor_, static_cast<char*>(bytes) + done, count - done); });
}

size_t File::ReadAt(i64 offset, void* bytes, size_t count) const {
    return Transfer(count, [&](size_t done) {
        return pread(descriptor_, static_cast<char*>(bytes) + done, count - done, offset + done);
    });
}

bool File::Write(const void* bytes, size_t count) {
    return *this && WriteAll(descriptor_, static_cast<const char*>(bytes), count);
}

bool File::WriteAt(i64 offset, const void* bytes, size_t count) {
    const auto step = [&](size_t done) {
        return pwrite(descriptor_, static_cast<const char*>(bytes) + done, count - done, offset + done);
    };
    return *this && Transfer(count, step) == count;
}

bool File::Seek(i64 offset) {
    return lseek(descriptor_, offset, SEEK_SET) >= 0;
}

i64 File::Position() const {
    return lseek(descriptor_, 0, SEEK_CUR);
}

i64 File::Size() const {
    struct stat status;
    return fstat(descriptor_, &status) == 0 ? status.st_size : 0;
}

bool File::Truncate(i64 size) {
    return ftruncate(descriptor_, size) == 0;
}

bool File::Sync() {
    return fdatasync(descriptor_) == 0;
}

void File::Close() {
    if (*this) close(std::exchange(descriptor_, -1));
}

std::optional<std::string> ReadWholeFile(TextArg path) {
    File file(path, FileMode::Read);
    if (!file) return std::nullopt;
    std::string bytes(file.Size(), '\0');
    if (file.Read(bytes.data(), bytes.size()) != bytes.size()) return std::nullopt;
    return bytes;
}

bool ReplaceFile(TextArg path, std::string_view bytes, FileAccess access) {
    const std::string target = NativePath(path), beside = target + ".new~";
    unlink(beside.c_str());
    const int descriptor =
        open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, access == FileAccess::OwnerOnly ? 0600 : 0666);
    if (descriptor < 0) return false;
    const bool written = WriteAll(descriptor, bytes.data(), bytes.size()) && fdatasync(descriptor) == 0;
    if (close(descriptor) == 0 && written && rename(beside.c_str(), target.c_str()) == 0) return true;
    unlink(beside.c_str());
    return false;
}

std::optional<FileInfo> GetFileInfo(TextArg path) {
    struct stat status;
    if (!*path.chars) return std::nullopt;
    if (const std::string spelled = SpelledPath(path.chars); stat(spelled.c_str(), &status) != 0) {
        const std::string onDisk = Respelled(spelled);
        if (onDisk == spelled || stat(onDisk.c_str(), &status) != 0) return std::nullopt;
    }
    return FileInfo{status.st_size, status.st_mtim.tv_sec * i64{1'000'000'000} + status.st_mtim.tv_nsec, status.st_ino,
                    S_ISDIR(status.st_mode)};
}

bool FileExists(TextArg path) {
    const auto info = GetFileInfo(path);
    return info && !info->isFolder;
}

bool FolderExists(TextArg path) {
    const auto info = GetFileInfo(path);
    return info && info->isFolder;
}

bool IsFolderWritable(TextArg path) {
    const std::string probe = std::string(path.chars) + "/ktz.probe";
    return ReplaceFile(probe, std::string(1 << 16, ' ')) && DeleteFile(probe);
}

bool DeleteFile(TextArg path) {
    return unlink(NativePath(path).c_str()) == 0;
}

bool MoveFile(TextArg from, TextArg to) {
    if (rename(NativePath(from).c_str(), NativePath(to).c_str()) == 0) return true;
    return errno == EXDEV && CopyFile(from, to) && DeleteFile(from);
}

bool CopyFile(TextArg from, TextArg to) {
    const auto bytes = ReadWholeFile(from);
    return bytes && ReplaceFile(to, *bytes);
}

bool CreateDirectory(TextArg path) {
    return mkdir(NativePath(path).c_str(), 0777) == 0 || FolderExists(path);
}

std::vector<std::string> FindFiles(TextArg pattern) {
    return Find(pattern.chars, false);
}

std::vector<std::string> FindFolders(TextArg pattern) {
    return Find(pattern.chars, true);
}

bool IsInsideFolder(TextArg path, TextArg folder) {
    std::error_code error;
    const auto inner = std::filesystem::weakly_canonical(NativePath(path), error);
    if (error) return false;
    const auto outer = std::filesystem::canonical(NativePath(folder), error);
    return !error && std::ranges::mismatch(outer, inner).in1 == outer.end();
}

int MaxOpenFiles() {
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    const rlimit raised{limit.rlim_max, limit.rlim_max};
    if (setrlimit(RLIMIT_NOFILE, &raised) == 0) limit = raised;
    return static_cast<int>(std::min<rlim_t>(limit.rlim_cur, INT_MAX));
}
