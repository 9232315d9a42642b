// Saves the files "settings" and "alerts.stp".
#include "shell/settings/file.h"

#include "base/byte_writer.h"
#include "model/language.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/settings/record.h"
#include "shell/ui/scale.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kCannotSaveText = 593;

}  // namespace

bool SaveSettings() {
    if (ReplaceFile(kSettingsFile, PackSettings())) return true;
    PostMainWindowText(LoadResString(kCannotSaveText), kTransientMessage);
    return false;
}

bool SaveAlertSetup() {
    ByteWriter view;
    view.U32(CrossPlace().lat).U32(CrossPlace().lon).F64(gMapScale);
    if (ReplaceFile(kStartViewFile, AsText(view.bytes))) return true;
    PostMainWindowText(LoadResString(kCannotSaveText), MB_ICONERROR);
    return false;
}
