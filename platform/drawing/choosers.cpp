// The colour dialog and the font dialog.
#include <QColorDialog>
#include <QFontDialog>
#include <cstring>
#include <optional>
#include <span>
#include <utility>

#include "platform/draw.h"
#include "platform/internal/convert.h"
#include "platform/internal/surface.h"
#include "platform/internal/toolkit.h"
#include "platform/testing.h"

using namespace platform;

namespace {

constexpr int kCustomColors = 16;
constexpr double kPixelsPerPoint = 96.0 / 72;

std::optional<COLORREF> gNextColor;
std::optional<std::pair<std::string, int>> gNextFont;

void SetFaceAndHeight(LOGFONT& font, const std::string& face, int height) {
    std::memset(font.lfFaceName, 0, sizeof font.lfFaceName);
    face.copy(font.lfFaceName, sizeof font.lfFaceName - 1);
    font.lfHeight = height;
    font.lfWidth = 0;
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

void AnswerNextFontDialog(TextArg face, int height) {
    gNextFont = {face.chars, height};
}

bool ChooseFont(HWND owner, LOGFONT* font) {
    if (const auto answer = std::exchange(gNextFont, std::nullopt)) {
        if (!answer->first.empty()) SetFaceAndHeight(*font, answer->first, answer->second);
        return !answer->first.empty();
    }
    const HFONT present = CreateFontIndirect(font);
    QFont start = FontOf(present);
    DeleteObject(present);
    start.setPointSize(std::max(1, qRound(start.pixelSize() / kPixelsPerPoint)));
    QFontDialog dialog(WidgetOf(owner));
    dialog.setOptions(QFontDialog::DontUseNativeDialog | QFontDialog::ScalableFonts);
    dialog.setCurrentFont(start);
    if (!RunToolkitDialog(dialog, owner)) return false;
    const QFont chosen = dialog.selectedFont();
    SetFaceAndHeight(*font, FromQt(chosen.family()), -qRound(chosen.pointSizeF() * kPixelsPerPoint));
    font->lfWeight = chosen.weight();
    font->lfItalic = chosen.italic();
    font->lfUnderline = chosen.underline();
    font->lfStrikeOut = chosen.strikeOut();
    return true;
}
