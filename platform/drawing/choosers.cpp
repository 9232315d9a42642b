// The colour and font dialogs.
#include <QColorDialog>
#include <QFontDialog>

#include "platform/drawing/typeface.h"
#include "platform/internal/convert.h"
#include "platform/internal/toolkit.h"
#include "platform/testing.h"

using namespace platform;

namespace {

constexpr int kCustomColors = 16;
constexpr double kPixelsPerPoint = 96.0 / 72;

std::optional<COLORREF> gNextColor;

void Describe(const QFont& chosen, LOGFONT& font) {
    font.lfHeight = -qRound(chosen.pointSizeF() * kPixelsPerPoint);
    font.lfWidth = 0;
    font.lfWeight = chosen.weight();
    font.lfItalic = chosen.italic();
    font.lfUnderline = chosen.underline();
    font.lfStrikeOut = chosen.strikeOut();
    std::ranges::fill(font.lfFaceName, 0);
    FromQt(chosen.family()).copy(font.lfFaceName, sizeof font.lfFaceName - 1);
}

}  // namespace

void AnswerNextColorDialog(COLORREF color) {
    gNextColor = color;
}

bool ChooseColor(HWND owner, COLORREF* color, COLORREF* sixteenCustomColors) {
    if (const auto answer = std::exchange(gNextColor, std::nullopt)) {
        if (*answer != CLR_INVALID) *color = *answer;
        return *answer != CLR_INVALID;
    }
    const std::span custom(sixteenCustomColors, sixteenCustomColors ? kCustomColors : 0);
    for (int i = 0; i < std::ssize(custom); ++i) QColorDialog::setCustomColor(i, ToQtColor(custom[i]));
    QColorDialog dialog(ToQtColor(*color), WidgetOf(owner));
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    const bool chosen = RunToolkitDialog(dialog, owner);
    if (chosen) *color = FromQt(dialog.selectedColor());
    for (int i = 0; i < std::ssize(custom); ++i) custom[i] = FromQt(QColorDialog::customColor(i));
    return chosen;
}

bool ChooseFont(HWND owner, LOGFONT* font) {
    QFont start = Typeface(*font).ToolkitFont();
    start.setPointSize(std::max(1, qRound(start.pixelSize() / kPixelsPerPoint)));
    QFontDialog dialog(WidgetOf(owner));
    dialog.setOptions(QFontDialog::DontUseNativeDialog | QFontDialog::ScalableFonts);
    dialog.setCurrentFont(start);
    const bool chosen = RunToolkitDialog(dialog, owner);
    if (chosen) Describe(dialog.selectedFont(), *font);
    return chosen;
}
