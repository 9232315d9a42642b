// The parts of a line's name, and the form in which it is shown.
#include "model/line_names.h"

#include <span>

#include "base/scan.h"
#include "model/switches.h"
#include "model/track_tables.h"

namespace {

constexpr char kForwardDigit = '1', kReturnDigit = '2', kOneWayDigit = '3';

using Words = std::initializer_list<std::pair<char, const char*>>;

std::string WordFor(char letter, Words words) {
    for (const auto& [key, word] : words)
        if (key == letter) return word;
    return {};
}

// Empty for the plain variant.
std::string VariantText(std::string_view name, size_t place, const char* format) {
    const char variant = NameCharacter(name, place);
    return variant == '0' || variant == 0 ? "" : Format(format, variant);
}

}  // namespace

char NameCharacter(std::string_view name, size_t place) {
    return place < name.size() ? name[place] : '\0';
}

int DirectionOfLine(std::string_view name) {
    const char digit = NameCharacter(name, kDirectionPlace);
    return digit == kReturnDigit ? kReturn : digit == kForwardDigit || digit == kOneWayDigit ? kForward : 0;
}

bool HasReturnDirection(std::string_view name) {
    return name.size() > kDirectionPlace && name[kDirectionPlace] != kOneWayDigit;
}

std::span<const int> DirectionsOf(std::string_view name) {
    static constexpr int kBoth[] = {kForward, kReturn};
    return {kBoth, HasReturnDirection(name) ? 2u : 1u};
}

std::string ForwardLineName(std::string_view name) {
    std::string forward(name);
    if (DirectionOfLine(name) == kReturn) forward[kDirectionPlace] = kForwardDigit;
    return forward;
}

std::string ReturnLineName(std::string_view name) {
    std::string back(name);
    if (back.size() > kDirectionPlace) back[kDirectionPlace] = kReturnDigit;
    return back;
}

int LineNumberOf(std::string_view name) {
    int number = 0;
    Scan(name, "%3d", number);
    return number;
}

std::string FormatLineName(std::string_view name, bool withVariant) {
    std::string text(name.substr(0, kLineNumberLength));
    if (gLineKindsNamed) {
        const char kind = NameCharacter(name, kKindPlace);
        const std::string service = WordFor(kind, {{'7', "SOR"}, {'8', "ENT"}, {'9', "HLP"}});
        if (!service.empty()) return service;
        if (withVariant) text += VariantText(name, kVariantPlace, "(%c)");
        text += WordFor(kind, {{'2', "c"}, {'3', "t"}, {'5', "x"}, {'6', "s"}}) + '-';
    }
    text += WordFor(NameCharacter(name, kDirectionPlace),
                    {{kForwardDigit, gSecondLineNaming ? "A" : "F"}, {kReturnDigit, "R"}, {kOneWayDigit, "C"}});
    return text +
           (gSecondLineNaming ? VariantText(name, kSubVariantPlace, "[v%c]") : VariantText(name, kVariantPlace, "-%c"));
}

void NormalizeLineName(std::string_view name, int track) {
    if (IsTrack(track)) gTrackActivity[track].lineName = FormatLineName(name);
}
