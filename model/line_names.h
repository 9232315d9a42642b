// The name of a line or route has eight characters: 0 to 2 the line's number, 4 the direction ('1' forward, '2' return,
// '3' a line that runs one way), 5 the variant, 6 the sub-variant, 7 the kind. Names from outside may be anything.
#pragma once

#include <span>
#include <string>
#include <string_view>

inline constexpr int kForward = 1, kReturn = 2;
inline constexpr size_t kLineNumberLength = 3, kDirectionPlace = 4, kVariantPlace = 5, kSubVariantPlace = 6,
                        kKindPlace = 7;

// 0 beyond the end.
char NameCharacter(std::string_view name, size_t place);

// kForward for '1' and '3', kReturn for '2', else 0.
int DirectionOfLine(std::string_view name);

bool HasReturnDirection(std::string_view name);
std::span<const int> DirectionsOf(std::string_view name);

// The name under which the table of lines holds the line ('2' read as '1'), and that of the files of its return.
std::string ForwardLineName(std::string_view name);
std::string ReturnLineName(std::string_view name);

// The number that the first three characters make, which is also that of the line's cluster; 0 when they make none.
int LineNumberOf(std::string_view name);

// As operators and passengers know it: "012F".
std::string FormatLineName(std::string_view name, bool withVariant = false);

// Makes that the line of the track's row.
void NormalizeLineName(std::string_view name, int track);
