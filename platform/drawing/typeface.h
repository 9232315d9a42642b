// A font in one size and style, and the texts that have been set in it. Shaping a text costs far more than painting it,
// and a map shows the same names again and again, so every text is measured and rendered once.
#pragma once

#include <QPainter>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/drawing/objects.h"

namespace platform {

enum class Reading { LeftToRight, RightToLeft, AsGiven };

// A text as a picture, with `margin` pixels around its cell.
struct TextPicture {
    Coverage letters;
    Coverage halo;  // made when first needed
    int margin = 0;
    Reading reading = Reading::LeftToRight;
    int zoom = 1;
};

class Typeface {
public:
    explicit Typeface(const LOGFONT& description);

    const QFont& ToolkitFont() const { return font_; }
    const TEXTMETRIC& Metrics() const { return metrics_; }
    int Width(std::string_view text);

    // `zoom` is 1, or 2 for a text that will be turned. Valid until the next call.
    const TextPicture& Picture(std::string_view text, Reading reading, int zoom, bool withHalo);

    // With the top left corner of the text's cell at the painter's origin, in its pen.
    void Paint(QPainter& painter, std::string_view text, Reading reading) const;

private:
    struct KeptText {
        int width = 0;
        std::vector<TextPicture> pictures;
    };

    KeptText& Kept(std::string_view text);  // valid until the next call
    TextPicture Render(std::string_view text, int width, Reading reading, int zoom) const;

    QFont font_;
    TEXTMETRIC metrics_;
    double stretch_ = 1;
    std::unordered_map<std::string, KeptText> texts_;
    size_t keptBytes_ = 0;
};

}  // namespace platform
