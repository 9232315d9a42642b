// Code page 1255, in which the program keeps all its texts.
#include "platform/code_page.h"

#include <array>

#include "platform/internal/convert.h"
#include "platform/resource.h"

namespace {

constexpr char16_t kNone = 0xFFFD;

constexpr std::array<char16_t, 256> kUnicode = [] {
    constexpr char16_t punctuation[32] = {0x20AC, kNone,  0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                          0x02C6, 0x2030, kNone,  0x2039, kNone,  kNone,  kNone,  kNone,
                                          kNone,  0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                          0x02DC, 0x2122, kNone,  0x203A, kNone,  kNone,  kNone,  kNone};
    std::array<char16_t, 256> table{};
    for (int byte = 0; byte < 256; ++byte) table[byte] = byte < 0xC0 ? byte : kNone;
    for (int i = 0; i < 32; ++i) table[0x80 + i] = punctuation[i];
    for (int i = 0; i < 20; ++i) table[0xC0 + i] = 0x05B0 + i;  // points
    for (int i = 0; i < 5; ++i) table[0xD4 + i] = 0x05F0 + i;   // ligatures
    for (int i = 0; i < 27; ++i) table[0xE0 + i] = 0x05D0 + i;  // letters
    table[0xA4] = 0x20AA;
    table[0xAA] = 0x00D7;
    table[0xBA] = 0x00F7;
    table[0xFD] = 0x200E;
    table[0xFE] = 0x200F;
    return table;
}();

char ByteOf(char16_t character) {
    if (character < 0x80) return static_cast<char>(character);
    for (int byte = 255; byte >= 0x80 && character != kNone; --byte)
        if (kUnicode[byte] == character) return static_cast<char>(byte);
    return '?';
}

}  // namespace

QString platform::ToQt(std::string_view text) {
    QString result(static_cast<qsizetype>(text.size()), Qt::Uninitialized);
    QChar* next = result.data();
    for (const u8 byte : text) *next++ = kUnicode[byte];
    return result;
}

std::string platform::FromQt(const QString& text) {
    std::string result;
    result.reserve(text.size());
    for (const QChar character : text) result += ByteOf(character.unicode());
    return result;
}

std::u16string ToUtf16(std::string_view text) {
    return platform::ToQt(text).toStdU16String();
}

std::string FromUtf16(std::u16string_view text) {
    return platform::FromQt(QString::fromUtf16(text.data(), static_cast<qsizetype>(text.size())));
}

std::string ToUtf8(std::string_view text) {
    return platform::ToQt(text).toStdString();
}

std::string FromUtf8(std::string_view text) {
    return platform::FromQt(QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())));
}

bool IsUtf8(std::string_view bytes) {
    return QUtf8StringView(bytes.data(), static_cast<qsizetype>(bytes.size())).isValidUtf8();
}
