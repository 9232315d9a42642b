// Rectangle arithmetic.
#include "platform/types.h"

#include <algorithm>

bool IntersectRect(RECT* result, const RECT* a, const RECT* b) {
    const RECT common{std::max(a->left, b->left), std::max(a->top, b->top), std::min(a->right, b->right),
                      std::min(a->bottom, b->bottom)};
    *result = IsRectEmpty(&common) ? RECT{} : common;
    return !IsRectEmpty(result);
}

bool UnionRect(RECT* result, const RECT* a, const RECT* b) {
    if (IsRectEmpty(a))
        *result = IsRectEmpty(b) ? RECT{} : *b;
    else if (IsRectEmpty(b))
        *result = *a;
    else
        *result = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
                   std::max(a->bottom, b->bottom)};
    return !IsRectEmpty(result);
}
