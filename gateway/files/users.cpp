// The lines of the file are "user,layout".
#include "gateway/files/users.h"

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"

std::vector<OrganisationUser> ReadOrganisationUsers() {
    std::vector<OrganisationUser> users;
    for (const std::string& line : LinesOf(kUsersFile))
        if (const std::vector<std::string> fields = SplitFields(line); !fields[0].empty())
            users.push_back({fields[0], fields.size() > 1 ? Trimmed(fields[1]) : ""});
    return users;
}

bool SaveOrganisationUsers(const std::vector<OrganisationUser>& users) {
    std::vector<std::string> lines;
    for (const OrganisationUser& user : users) lines.push_back(user.name + "," + user.layout);
    MarkServerFileChanged(kUsersFile);
    if (!WriteTextLines(kUsersFile, lines)) return false;
    QueueFileUploadAs(kUsersFile, "");
    return true;
}
