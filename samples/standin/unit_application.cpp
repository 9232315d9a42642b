// The unit's side of an application download.
#include "samples/standin/unit_application.h"

#include "base/byte_writer.h"
#include "model/unit_message_types.h"

namespace {

constexpr size_t kHead = 20, kPageSize = 256, kSumsSize = 12;

bool SumsAreRight(std::string_view page) {
    ByteReader sums(page, kHead + kPageSize);
    for (const size_t width : {1, 2, 4}) {
        uint32_t sum = 0;
        for (ByteReader data(page.substr(kHead, kPageSize)); !data.AtEnd();) sum += uint32_t(data.Unsigned(width));
        if (sum != sums.U32()) return false;
    }
    return true;
}

}  // namespace

std::string AnswerDownloadCommand(std::string_view command, UnitApplication& application) {
    ByteReader in(command);
    const uint8_t type = in.U8();
    const uint32_t identifier = in.Seek(10).U32(), offset = in.U32(), count = in.U16();
    if (type == kNewApplicationType && command.size() == kHead) {
        if (identifier != application.identifier) application = {identifier, {}};
        return std::string(command);
    }
    if (type != kApplicationPageType || command.size() != kHead + kPageSize + kSumsSize ||
        identifier != application.identifier)
        return {};

    ByteWriter answer;
    answer.Bytes(command.substr(0, 14));
    if (offset == application.bytes.size() && count <= kPageSize && SumsAreRight(command)) {
        application.bytes += command.substr(kHead, count);
        answer.U32(offset).U16(count | 0x200);
    } else {
        answer.U32(application.bytes.size()).U16(count);
    }
    return std::string(AsText(answer.bytes));
}
