// Files and folders. Names are code page 1255 and are found without regard to letter case, with either slash, and
// relative to a current folder that is the layer's own. "C:" stands for the root; other drives are not there.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

std::string GetCurrentDirectory();  // absolute, without a slash at its end
bool SetCurrentDirectory(TextArg folder);
std::string GetFullPathName(TextArg path);
// A path from the command line, made absolute. It is found whatever letters it has.
std::string PathFromArgument(const std::string& argument);
// The name to hand to the system: absolute, UTF-8, spelled as on the disk as far as it exists.
std::string NativePath(TextArg path);

enum class FileMode {
    Read,
    Update,          // read and write an existing file
    UpdateOrCreate,  // the same; made when missing
    Create,          // read and write; emptied when it exists
    Append,          // read; every write goes to the end; made when missing
};

// An open file, closed when it goes. Nothing is buffered: every write reaches the system at once.
class File {
public:
    File() = default;
    File(TextArg path, FileMode mode);
    File(File&& other) noexcept;
    File& operator=(File&& other) noexcept;
    ~File();

    explicit operator bool() const { return descriptor_ >= 0; }

    // Reads return how many bytes there were; writes whether all were written.
    size_t Read(void* bytes, size_t count);
    size_t ReadAt(i64 offset, void* bytes, size_t count) const;
    bool Write(const void* bytes, size_t count);
    bool Write(std::string_view bytes) { return Write(bytes.data(), bytes.size()); }
    bool WriteAt(i64 offset, const void* bytes, size_t count);

    bool Seek(i64 offset);
    i64 Position() const;
    i64 Size() const;  // 0 when not open
    bool Truncate(i64 size);
    bool Sync();  // to the disk itself
    void Close();

private:
    int descriptor_ = -1;
};

std::optional<std::string> ReadWholeFile(TextArg path);

// Writes beside the old file, then renames over it: after a failure or a crash the old content is still there.
enum class FileAccess { Everyone, OwnerOnly };
bool ReplaceFile(TextArg path, std::string_view bytes, FileAccess access = FileAccess::Everyone);

struct FileInfo {
    i64 size = 0;
    i64 modified = 0;  // nanoseconds since 1970
    u64 identity = 0;  // differs when another file has taken the name
    bool isFolder = false;
    bool operator==(const FileInfo&) const = default;
};

std::optional<FileInfo> GetFileInfo(TextArg path);
bool FileExists(TextArg path);  // and is no folder
bool FolderExists(TextArg path);
bool IsFolderWritable(TextArg path);  // whether this account may make files in it, and the disk has room
bool DeleteFile(TextArg path);
bool MoveFile(TextArg from, TextArg to);  // replaces an existing file
bool CopyFile(TextArg from, TextArg to);  // replaces an existing file, completely or not at all
bool CreateDirectory(TextArg path);       // true also when it is there

// The names, without their folder, of the files that match a pattern such as "maps\\*.bnd"; sorted, ignoring case.
std::vector<std::string> FindFiles(TextArg pattern);
std::vector<std::string> FindFolders(TextArg pattern);

// Whether the path, once its links and its ".." are followed, is the folder or lies below it. It need not exist.
bool IsInsideFolder(TextArg path, TextArg folder);

// Raises the limit of open files as far as the system allows and returns it.
int MaxOpenFiles();
