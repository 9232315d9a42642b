// Compares names by their text first and their trailing number second.
#include "base/natural_order.h"

#include <algorithm>

#include "base/text.h"

NumericSuffix SplitNumericSuffix(std::string_view text) {
    const size_t run = text.find_last_not_of("0123456789-") + 1;  // npos + 1 is 0
    const size_t number = std::min(text.find_first_not_of('0', run), text.size());
    return {run, number, text.size() - number};
}

int CompareNatural(std::string_view a, std::string_view b) {
    const NumericSuffix x = SplitNumericSuffix(a), y = SplitNumericSuffix(b);
    if (x.leadingLength != y.leadingLength) return CompareNoCase(a, b);
    if (const int order = CompareNoCase(a.substr(0, x.leadingLength), b.substr(0, y.leadingLength))) return order;
    if (x.numberLength != y.numberLength) return x.numberLength < y.numberLength ? -1 : 1;
    return a.substr(x.numberStart).compare(b.substr(y.numberStart));
}
