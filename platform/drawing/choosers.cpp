// The colour dialog.
#include <QColorDialog>
#include <optional>
#include <span>
#include <utility>

#include "platform/draw.h"
#include "platform/internal/convert.h"
#include "platform/internal/toolkit.h"
#include "platform/testing.h"

using namespace platform;

namespace {

constexpr int kCustomColors = 16;

std::optional<COLORREF> gNextColor;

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
