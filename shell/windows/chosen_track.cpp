// Reads the choice from the combo box that these windows have in common.
#include "shell/windows/chosen_track.h"

#include "base/text.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/ui/combo_items.h"

int SensorStatusTrack() {
    return ChosenComboTrack(gSensorStatusPanel);
}

int ChosenComboTrack(HWND dialog) {
    const int track = SelectedComboNumber(GetDlgItem(dialog, kTrackCombo));
    return IsTrack(track) ? track : -1;
}

int TrackInField(HWND dialog, int field) {
    const std::string name = GetDlgItemText(dialog, field);
    const int exact = FindTrackByName(name, kGatewayTrack);
    return exact >= 0 ? exact : FindTrackByName(Trimmed(name), kGatewayTrack);
}

void RenameInField(HWND dialog, int field, int track, const std::string& oldName) {
    if (gTracks[track].kind == kGatewayTrack && GetDlgItemText(dialog, field) == oldName)
        SetDlgItemText(dialog, field, gTracks[track].name);
}
