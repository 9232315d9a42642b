// The dialogs in which the operator changes display options and the lists of maps.
#pragma once

#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/field_helpers.h"

enum class Fields { Text, Numbers };

// The procedure of a modal dialog that is filled when it opens and read on OK; it stays open while `Store` gives false.
template <void Fill(HWND), bool Store(HWND), Fields Kind = Fields::Numbers>
INT_PTR OptionDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) Fill(dialog);
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    if (id == IDCANCEL || (id == IDOK && Store(dialog)))
        EndDialog(dialog, id);
    else if (HIWORD(wParam) == EN_CHANGE && Kind == Fields::Numbers)
        FilterNumericField(dialog, id);
    return TRUE;
}
