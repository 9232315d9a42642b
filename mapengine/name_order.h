// The order of street names in code page 1255, the same on every machine. Each comparison gives -1, 0 or 1.
#pragma once

#include <string_view>

// The order of version-3 name files: letter case and Hebrew points do not count; blanks and signs come before digits,
// Latin and Hebrew letters; hyphen and apostrophe count only when all else is equal.
int CompareNamesNoCase(std::string_view a, std::string_view b);

// The same, but 0 whenever `a` begins with the letters of `b`.
int ComparePrimaryNoCase(std::string_view a, std::string_view b);

// By the first characters alone; of the same letter, the capital comes first.
int CompareFirstLetterCapitalsFirst(std::string_view a, std::string_view b);

// The order of version-2 name files: by bytes, with a to z taken as capitals.
int CompareUpperCase(std::string_view a, std::string_view b);
