// Reading and writing the station's users.
#include "shell/main_window/user_file.h"

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "base/files.h"
#include "model/operator.h"
#include "platform/file.h"

namespace {

constexpr size_t kTextSize = kLongestUserText + 1;

}  // namespace

std::optional<std::vector<UserRecord>> ReadUsers() {
    const std::optional<std::string> bytes = ReadWholeFile(kUsersFile);
    // A file that is there but unreadable must not open the way to the first account.
    if (!bytes) return GetFileInfo(kUsersFile) ? std::optional(std::vector<UserRecord>{}) : std::nullopt;
    ByteReader reader(*bytes);
    std::vector<UserRecord> users;
    for (int left = reader.I16(); left > 0; --left) {
        const UserRecord user{reader.Text(kTextSize), reader.Text(kTextSize), reader.I16()};
        if (!reader.Ok()) break;
        users.push_back(user);
    }
    return users;
}

bool WriteUsers(const std::vector<UserRecord>& users) {
    ByteWriter writer;
    writer.U16(users.size());
    for (const UserRecord& user : users)
        writer.Text(user.name, kTextSize).Text(user.password, kTextSize).U16(user.level);
    return ReplaceFile(kUsersFile, AsText(writer.bytes), FileAccess::OwnerOnly);
}

UserRecord FirstAccount() {
    std::vector<std::string> lines = LinesOf("firstuser.cfg");
    lines.resize(2);
    return {lines[0], lines[1], kAdministratorLevel};
}
