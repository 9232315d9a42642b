// The part of a picture that opaque things will lie over, so that what is beneath need not be drawn.
#pragma once

#include <cstring>
#include <vector>

#include "platform/types.h"

class HiddenArea {
public:
    // At first only what lies outside `shown` is hidden.
    explicit HiddenArea(const RECT& shown) : shown_(shown), hidden_(size_t(RectWidth(shown)) * RectHeight(shown)) {}

    void Add(RECT rect) {
        if (!IntersectRect(&rect, &rect, &shown_)) return;
        for (int y = rect.top; y < rect.bottom; ++y) std::memset(&hidden_[Index(rect.left, y)], 1, RectWidth(rect));
    }

    bool Holds(RECT rect) const {
        if (!IntersectRect(&rect, &rect, &shown_)) return true;
        for (int y = rect.top; y < rect.bottom; ++y)
            if (std::memchr(&hidden_[Index(rect.left, y)], 0, RectWidth(rect))) return false;
        return true;
    }

private:
    size_t Index(int x, int y) const { return size_t(y - shown_.top) * RectWidth(shown_) + (x - shown_.left); }

    RECT shown_;
    std::vector<char> hidden_;  // for each pixel
};
