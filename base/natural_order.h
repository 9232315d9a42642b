// The order in which people expect names with numbers: "Van9" before "Van10".
#pragma once

#include <cstddef>
#include <string_view>

struct NumericSuffix {
    size_t leadingLength;  // the text before the trailing run of digits and '-'
    size_t numberStart;    // behind the zeros that the run begins with
    size_t numberLength;
};

NumericSuffix SplitNumericSuffix(std::string_view text);

// Negative, 0 or positive; letter case is ignored. The order is not transitive
// ("A9" < "A10" < "A1x" < "A9"), so never hand it to std::sort.
int CompareNatural(std::string_view a, std::string_view b);
