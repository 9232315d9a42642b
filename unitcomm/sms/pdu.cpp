// Builds SMS-SUBMIT and reads SMS-DELIVER.
#include "unitcomm/sms/pdu.h"

#include "base/byte_writer.h"
#include "base/scan.h"
#include "platform/code_page.h"
#include "unitcomm/messages/hex_digits.h"

namespace {

constexpr size_t kMostCharacters = 160, kMostBytes = 140, kMostDigits = 20, kLongestShortCode = 6;
constexpr uint8_t kSubmit = 1, kNational = 0x81, kInternational = 0x91;
constexpr uint8_t kDefaultAlphabet = 0, kEightBitData = 0xF6, kEightBitFlag = 4, kUcs2 = 8;
constexpr size_t kTimeStampSize = 7;

// The alphabet of GSM is ASCII but for these, which have other numbers, and those that it lacks.
constexpr std::pair<char, char> kRenumbered[] = {{'@', 0}, {'$', 2}, {'_', 0x11}};
constexpr std::string_view kLacking = "[\\]^`{|}~";

bool IsInDefaultAlphabet(std::string_view text) {
    return std::ranges::all_of(
        text, [](char letter) { return uint8_t(letter) < 0x80 && kLacking.find(letter) == kLacking.npos; });
}

std::string InDefaultAlphabet(std::string text) {
    for (const auto& [letter, number] : kRenumbered) std::ranges::replace(text, letter, number);
    return text;
}

// Numbers are written with the digits of each pair swapped, filled up with 'f'.
std::string SwapPairs(std::string digits) {
    if (digits.size() % 2) digits += 'f';
    for (size_t at = 0; at < digits.size(); at += 2) std::swap(digits[at], digits[at + 1]);
    return digits;
}

// Takes `from` bits of each byte and gives bytes of `to` bits, the lowest bits first.
UnitMessage Regroup(UnitMessageView bytes, int from, int to) {
    UnitMessage result;
    unsigned bits = 0;
    int count = 0;
    for (const uint8_t byte : bytes) {
        bits |= (byte & ((1u << from) - 1)) << count;
        for (count += from; count >= to; count -= to, bits >>= to) result.push_back(uint8_t(bits & ((1u << to) - 1)));
    }
    if (count > 0) result.push_back(uint8_t(bits));
    return result;
}

std::optional<UnitMessage> SubmitPdu(std::string_view number, uint8_t coding, size_t length, UnitMessageView data) {
    std::string digits(number);
    std::erase_if(digits, [](char character) { return character < '0' || character > '9'; });
    if (digits.empty() || digits.size() > kMostDigits || data.size() > kMostBytes) return {};
    const bool national = digits.size() <= kLongestShortCode || digits[0] == '0';
    ByteWriter pdu;
    pdu.U8(kSubmit).U8(0).U8(digits.size()).U8(national ? kNational : kInternational);
    return pdu.Bytes(*FromHexDigits(SwapPairs(digits))).U8(0).U8(coding).U8(length).Bytes(data.bytes()).bytes;
}

// Also those that are to be shown at once, deleted after reading, or that announce a stored message.
bool IsUcs2(uint8_t coding) {
    constexpr uint8_t kAlphabetBits = 0x0C;
    return coding < 0x80 ? (coding & kAlphabetBits) == kUcs2 : coding >> 4 == 0xE;
}

// Each part of a long text begins with a header, whose length comes first.
std::string Ucs2Text(UnitMessageView data, bool hasHeader) {
    std::u16string letters;
    for (size_t at = hasHeader ? 1 + data.u8(0) : 0; at + 1 < data.size(); at += 2)
        if (const char16_t letter = data.u8(at) << 8 | data.u8(at + 1); letter >> 10 != 0xDC00 >> 10)
            letters += letter;  // the second half of a pair is no letter of its own
    return FromUtf16(letters);
}

std::optional<ReceivedSms> DecodeDeliver(UnitMessageView pdu) {
    constexpr uint8_t kHeaderFlag = 0x40;
    ByteReader in(pdu.bytes(), 1);
    const size_t digitCount = in.U8();
    ReceivedSms sms;
    sms.sender = SwapPairs(HexDigits(AsText(in.Skip(1).Bytes((digitCount + 1) / 2)))).substr(0, digitCount);
    const uint8_t coding = in.Skip(1).U8();
    const bool eightBit = coding & kEightBitFlag || IsUcs2(coding);
    const size_t length = in.Skip(kTimeStampSize).U8();
    const UnitMessageView data = AsText(in.Bytes(eightBit ? length : (length + 1) * 7 / 8));
    if (!in.Ok() || !in.AtEnd()) return {};
    sms.data = data.copy();
    sms.text = IsUcs2(coding) ? Ucs2Text(data, pdu.u8(0) & kHeaderFlag)
                              : UnitMessageView(eightBit ? sms.data : Regroup(data, 8, 7)).bytes(0, length);
    return sms;
}

}  // namespace

size_t LongestSmsText(std::string_view text) {
    return IsInDefaultAlphabet(text) ? kMostCharacters : kMostBytes / 2;
}

std::optional<UnitMessage> TextSmsPdu(std::string_view number, std::string_view text) {
    if (text.size() > LongestSmsText(text)) return {};
    if (!IsInDefaultAlphabet(text)) {
        UnitMessage data;
        for (const char16_t letter : ToUtf16(text)) data.insert(data.end(), {uint8_t(letter >> 8), uint8_t(letter)});
        return SubmitPdu(number, kUcs2, data.size(), data);
    }
    return SubmitPdu(number, kDefaultAlphabet, text.size(), Regroup(InDefaultAlphabet(std::string(text)), 7, 8));
}

std::optional<UnitMessage> BinarySmsPdu(std::string_view number, UnitMessageView data, bool eightBitCoding) {
    return eightBitCoding ? SubmitPdu(number, kEightBitData, data.size(), data)
                          : SubmitPdu(number, kDefaultAlphabet, data.size() * 8 / 7, data);
}

std::string SmsCentreField(std::string_view digits) {
    if (digits.empty()) return "00";
    const std::string swapped = SwapPairs(std::string(digits));
    return Format("%02x%02x%s", swapped.size() / 2 + 1, kInternational, swapped);
}

std::optional<ReceivedSms> DecodeSmsLine(std::string_view line) {
    const auto bytes = FromHexDigits(line);
    if (!bytes || line.size() % 2) return {};
    const UnitMessageView whole(*bytes), behindCentre = whole.bytes(1 + whole.u8(0));
    if (whole.u8(1) == kInternational || whole.u8(1) == kNational) return DecodeDeliver(behindCentre);
    if (const auto sms = DecodeDeliver(whole)) return sms;
    return whole.u8(0) == 0 ? DecodeDeliver(behindCentre) : std::nullopt;
}
