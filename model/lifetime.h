// Which variables belong to the operator: the log-in of another finds them as they were when the program started.
//
//     const BelongsToOperator kOwner{gLastCity, gLastStreet};  // beside the variables, in a .cpp file
#pragma once

#include <functional>
#include <vector>

inline std::vector<std::function<void()>>& FirstValuesOfOperator() {
    static std::vector<std::function<void()>> resets;
    return resets;
}

struct BelongsToOperator {
    template <class... T>
    explicit BelongsToOperator(T&... variables) {
        (FirstValuesOfOperator().push_back([&variables, first = variables] { variables = first; }), ...);
    }
};

inline void ForgetOperator() {
    for (const auto& reset : FirstValuesOfOperator()) reset();
}
