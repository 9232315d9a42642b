// "FS,," and the pieces of the texts in display order, parted by '#'.
#include "routes/exchange/sign_texts.h"

#include <algorithm>
#include <optional>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/operator.h"
#include "unitcomm/messages/packet_relay.h"

namespace {

// Lines "<route>[-<suffix>],<text>[^<remark>],<more>".
std::optional<std::string> FrontSignText(const std::string& route) {
    for (const std::string& line : LinesOf("frontSign.txt")) {
        const std::vector<std::string> fields = SplitFields(line);
        if (fields.size() > 1 && (fields[0] == route || fields[0].starts_with(route + '-')))
            return fields[1].substr(0, fields[1].find('^'));
    }
    return {};
}

}  // namespace

void BuildSignTexts(int track, const std::string& route) {
    const std::optional<std::string> front = gUserLevel >= kSupervisorLevel ? FrontSignText(route) : std::nullopt;
    if (!front) return;
    std::vector<std::string> pieces = SplitFields(*front, '#');
    for (std::string line : LinesOf("specialText.txt")) {
        std::ranges::replace(line, '*', ';');
        for (const std::string& piece : SplitFields(line, ';'))
            if (!piece.empty()) pieces.push_back(piece);
    }
    std::string text = "FS,,";
    for (size_t i = 0; i < pieces.size(); ++i) text += (i > 0 ? "#" : "") + ConvertToDisplayOrder(pieces[i]);
    QueuePacketRelayText(track, text);
}
