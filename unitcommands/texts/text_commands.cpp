// Builds the text commands. Byte 10 of each is its number; a display block says how the unit presents the text.
#include "unitcommands/texts/text_commands.h"

#include <array>

#include "base/files.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/unit_command.h"

namespace {

// The unit acknowledges each with the type that follows it.

constexpr size_t kNumberOffset = 10;
constexpr size_t kLineField = kDisplayLineLength + 1;
constexpr uint8_t kDisplayMode = kUsualDisplayBlock.mode;

using DisplayValues = std::array<uint16_t, 4>;
constexpr DisplayValues kUsualDisplay = kUsualDisplayBlock.values;
constexpr DisplayValues kEmergencyDisplay = {6000, 350, 0, 300};

void PutDisplayValues(UnitMessage& message, size_t offset, const DisplayValues& values) {
    for (size_t i = 0; i < values.size(); ++i) PutField<uint16_t>(message, offset + 2 * i, values[i]);
}

void PutLines(UnitMessage& message, size_t offset, const std::vector<std::string>& lines, size_t most) {
    for (size_t i = 0; i < lines.size() && i < most; ++i)
        PutDisplayText(message, offset + i * kLineField, lines[i], kDisplayLineLength);
}

UnitMessage OneLine(uint8_t type, const std::string& text, const DisplayBlock& display) {
    UnitMessage message = BlankUnitMessage(type, 52);
    PutDisplayText(message, 11, text, kOneLineTextLength);
    message[42] = display.mode;
    PutDisplayValues(message, 44, display.values);
    return message;
}

}  // namespace

std::vector<std::string> BreakIntoLines(const std::string& text, size_t width) {
    std::vector<std::string> lines;
    std::string_view rest = text;
    for (std::string paragraph; ReadTextLine(rest, paragraph);) {
        while (paragraph.size() > width) {
            const size_t blank = paragraph.rfind(' ', width);
            const bool atBlank = blank != std::string::npos && blank > 0;
            lines.push_back(paragraph.substr(0, atBlank ? blank : width));
            paragraph.erase(0, atBlank ? blank + 1 : width);
        }
        lines.push_back(paragraph);
    }
    return lines;
}

bool FitsInMessage(const std::string& text, size_t most) {
    if (text.size() <= most) return true;
    PostMainWindowText(Format(Translate("The text is too long for this command (not more than %d characters)."), most),
                       kTransientMessage);
    return false;
}

UnitMessage BuildShortTextMessage(const std::vector<std::string>& lines) {
    UnitMessage message = BlankUnitMessage(kDisplayTextType, 134);
    PutLines(message, 11, lines, kShortMessageLines);
    message[125] = kDisplayMode;
    PutDisplayValues(message, 126, kUsualDisplay);
    return message;
}

UnitMessage BuildLongTextMessage(const std::vector<std::string>& lines) {
    const auto end = lines.begin() + std::min(lines.size(), kLongMessageLines);
    return BuildListMessage({lines.begin(), end}, {kDisplayMode, kUsualDisplay});
}

UnitMessage BuildListMessage(const std::vector<std::string>& lines, const DisplayBlock& block) {
    const size_t count = std::min(lines.size(), kMostListLines);
    UnitMessage message = BlankUnitMessage(kFreeTextType, 20 + kLineField * count);
    // The count has five bits: three above the display mode, two above the first display value.
    DisplayValues display = block.values;
    message[11] = (block.mode & 0x1F) | (count & 7) << 5;
    display[0] = (display[0] & 0xFFF) | (count >> 3) << 14;
    PutDisplayValues(message, 12, display);
    PutLines(message, 20, lines, count);
    return message;
}

UnitMessage BuildOneLineMessage(const std::string& text, const DisplayBlock& display) {
    return OneLine(kFreeTextType, text, display);
}

UnitMessage BuildEmergencyMessage(const std::string& text) {
    return OneLine(kEmergencyType, text, {kDisplayMode, kEmergencyDisplay});
}

UnitMessage BuildRadioGroupText(const std::string& text) {
    UnitMessage message = BlankUnitMessage(kGroupTextType, 32);
    PutDisplayText(message, 1, text, message.size() - 1);
    return message;
}

UnitMessage Numbered(UnitMessage message) {
    message[kNumberOffset] = NextUnitMessageNumber();
    return message;
}

UnitMessage AckOfText(const UnitMessage& numbered) {
    UnitMessage answer = AckPattern(numbered[0] + 1, 12);
    answer[kNumberOffset] = numbered[kNumberOffset];
    return answer;
}

void QueueTextMessage(int track, const UnitMessage& message, bool confirm) {
    const UnitMessage numbered = Numbered(message);
    QueueUnitMessage(numbered, AckOfText(numbered), track);
    if (confirm) gTrackActivity[track].textAckPending = gTrackActivity[track].confirmTextDelivery = true;
}
