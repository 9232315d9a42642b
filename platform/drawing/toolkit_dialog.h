// Runs a modal dialog of the toolkit over one of the program's windows.
#pragma once

#include <QDialog>
#include <QPointer>

#include "platform/internal/toolkit.h"

namespace platform {

// Takes over the dialog, which goes by itself when its owner is destroyed meanwhile. Calls `accepted` on OK.
template <class Accepted>
bool RunToolkitDialog(QDialog* made, Accepted accepted) {
    const QPointer<QDialog> dialog = made;
    const ForeignLoop loop;
    const bool ok = dialog->exec() == QDialog::Accepted && dialog;
    if (ok) accepted();
    delete dialog.data();
    return ok;
}

}  // namespace platform
