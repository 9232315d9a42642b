// The texts are "letter,station,user,file"; the user is empty for a file of the organisation's.
#include "gateway/files/turns.h"

#include <map>
#include <optional>
#include <random>
#include <utility>

#include "base/scan.h"
#include "gateway/login.h"
#include "gateway/services.h"
#include "platform/clock.h"

namespace {

constexpr char kBegins[] = "B", kEndsUnchanged[] = "E", kEndsChanged[] = "C";
constexpr DWORD kRepeatMs = 5000, kLongestSilenceMs = 20000;  // a station may lose its link in the middle of its turn

using Turn = std::pair<std::string, std::string>;  // the station, and the file behind its user

std::map<Turn, DWORD> gTurnsOfOthers;  // when they were heard of last
std::optional<SharedFile> gOwnTurn;
DWORD gAnnounced = 0;

const std::string& StationName() {
    static const std::string name = std::to_string(std::random_device{}());
    return name;
}

std::string UserAndFile(const SharedFile& file) {
    return (file.flags & kOwnFile ? gGatewayIdentity.user : "") + "," + file.name;
}

void Announce(const char* letter, const SharedFile& file) {
    gAnnounced = GetTickCount();
    SendGatewayTextMessage(kEveryStation, kFileTurnKind, Format("%s,%s,%s", letter, StationName(), UserAndFile(file)));
}

}  // namespace

void BeginTurn(const SharedFile& file) {
    gOwnTurn = file;
    Announce(kBegins, file);
}

void EndTurn(bool changed) {
    if (gOwnTurn) Announce(changed ? kEndsChanged : kEndsUnchanged, *std::exchange(gOwnTurn, std::nullopt));
}

bool HasLostTurn() {
    return gOwnTurn && GetTickCount() - gAnnounced >= kLongestSilenceMs;
}

bool IsTurnOfAnother(const SharedFile& file) {
    std::erase_if(gTurnsOfOthers, [](const auto& turn) { return GetTickCount() - turn.second >= kLongestSilenceMs; });
    for (const auto& [turn, heard] : gTurnsOfOthers)
        if (turn.second == UserAndFile(file)) return true;
    return false;
}

void RepeatTurn() {
    if (gOwnTurn) Announce(kBegins, *gOwnTurn);
}

void TurnTick() {
    if (GetTickCount() - gAnnounced >= kRepeatMs) RepeatTurn();
}

void ForgetTurns() {
    gTurnsOfOthers.clear();
    gOwnTurn.reset();
}

std::string TakeFileTurn(const std::string& text) {
    const std::vector<std::string> fields = SplitFields(text);
    if (fields.size() < 4 || fields[1] == StationName()) return "";
    const Turn turn(fields[1], text.substr(fields[0].size() + fields[1].size() + 2));
    const std::string &letter = fields[0], &user = fields[2];
    if (letter == kBegins) {
        gTurnsOfOthers[turn] = GetTickCount();
        return "";
    }
    gTurnsOfOthers.erase(turn);
    const bool concernsUs = letter == kEndsChanged && (user.empty() || user == gGatewayIdentity.user);
    return concernsUs ? turn.second.substr(user.size() + 1) : "";
}
