// The file "users": a count of 16 bits, then 30 bytes of name, 30 of password and a level of 16 bits for each user.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

inline constexpr char kUsersFile[] = "users";
inline constexpr size_t kLongestUserText = 29;

struct UserRecord {
    std::string name;
    std::string password;
    int16_t level = 1;
};

// The first user is the administrator. Nothing comes back when there is no file.
std::optional<std::vector<UserRecord>> ReadUsers();

// The format keeps passwords in the clear, so only the file's owner may read it.
bool WriteUsers(const std::vector<UserRecord>& users);

// The account with which a station without that file is set up: the two lines of "firstuser.cfg". Without them it is
// empty, and nobody gets in.
UserRecord FirstAccount();
