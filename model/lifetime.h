// What belongs to the operator: whoever logs in after him finds it as it was when the program had started.
//
//     const BelongsToOperator kOwner{gLastCity, gLastStreet};  // beside the variables, in a .cpp file
#pragma once

#include <functional>
#include <utility>
#include <vector>

inline std::vector<std::function<void()>>& OperatorsTraces() {
    static std::vector<std::function<void()>> traces;
    return traces;
}

// For what has to be undone by its owner, because a menu or a panel shows it.
inline void WhenOperatorChanges(std::function<void()> undo) {
    OperatorsTraces().push_back(std::move(undo));
}

struct BelongsToOperator {
    template <class... T>
    explicit BelongsToOperator(T&... variables) {
        (WhenOperatorChanges([&variables, first = variables] { variables = first; }), ...);
    }
};

inline void ForgetOperator() {
    for (const auto& undo : OperatorsTraces()) undo();
}
