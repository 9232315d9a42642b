// What the files about dialogs share.
#pragma once

#include <optional>
#include <span>

#include "platform/dialog.h"
#include "platform/resources/script.h"
#include "platform/windowing/core.h"

namespace platform {

// Dialog units to pixels.
constexpr int PixelsAcross(int units) {
    return (units * 7 + 2) / 4;
}
constexpr int PixelsDown(int units) {
    return units * 2;
}

// Those that had an access key have one in Hebrew too.
void TranslateControls(std::span<ControlTemplate> controls);

// The texts of `form` are shown as they are; `mirrored` lays it out from the right.
INT_PTR RunModal(const DialogTemplate& form, bool mirrored, HWND owner, DLGPROC procedure, LPARAM param);
HWND OpenModeless(const DialogTemplate& form, bool mirrored, HWND owner, DLGPROC procedure, LPARAM param);
void FocusItem(HWND control);  // and selects the text of an edit field

}  // namespace platform
