// The server's file that names the organisation's users, each with his button layout.
#pragma once

#include <string>
#include <vector>

constexpr char kUsersFile[] = "OrganizationTlbs";

struct OrganisationUser {
    std::string name;
    std::string layout;  // without ".tlb"; empty: that of his level
};

std::vector<OrganisationUser> ReadOrganisationUsers();

// Writes the file and sends it to the server. False when it cannot be written.
bool SaveOrganisationUsers(const std::vector<OrganisationUser>& users);
