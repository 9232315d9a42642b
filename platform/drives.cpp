// Finds the optical discs in the table of mounted file systems.
#include "platform/drives.h"

#include <mntent.h>

#include <cctype>
#include <string_view>

std::optional<std::string> GetDiscFolder(char drive) {
    FILE* table = setmntent(gMountTablePath.c_str(), "r");
    if (!table) return std::nullopt;
    std::optional<std::string> folder;
    char letter = 'D';
    while (const mntent* entry = getmntent(table)) {
        const std::string_view type = entry->mnt_type;
        if ((type == "iso9660" || type == "udf") && letter++ == std::toupper(static_cast<unsigned char>(drive)))
            folder = entry->mnt_dir;
    }
    endmntent(table);
    return folder;
}

std::optional<std::string> GetDiscLabel(char drive) {
    const std::optional<std::string> folder = GetDiscFolder(drive);
    return folder ? std::optional(folder->substr(folder->rfind('/') + 1)) : std::nullopt;
}
