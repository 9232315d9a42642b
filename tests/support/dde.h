// Another application that speaks DDE: it serves one name, and talks to the program's own server.
//
//     DdePartner access("MSAccess");
//     access.answers["Data"] = "Depot\t2\t255\t320405.50\t344700.00\r\n";
//     access.Poke("IconServer", "MSAccess;fleet.Icons", "+");
#pragma once

#include <map>
#include <vector>

#include "platform/dde.h"

class DdePartner {
public:
    explicit DdePartner(const std::string& service);
    DdePartner(const DdePartner&) = delete;
    ~DdePartner();

    // Each is a conversation of its own with "KTZ-Map".
    DdeAnswer Request(const std::string& topic, const std::string& item) const;
    bool Execute(const std::string& topic, const std::string& command) const;
    bool Poke(const std::string& topic, const std::string& item, std::string_view data) const;

    // What it was sent since this was last asked: a request as its item, an execute as its data, a poke as "item=data".
    std::vector<std::string> TakeTexts();

    std::vector<DdeTransaction> calls;           // but for the connections
    std::map<std::string, std::string> answers;  // to requests, by item; all else is accepted
    DdeCallback answer;                          // when set, it answers instead
    bool refuses = false;                        // all but connections

private:
    DdeAnswer Serve(const DdeTransaction& call);

    DWORD instance_;
};
