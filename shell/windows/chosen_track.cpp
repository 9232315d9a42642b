// Reads the choice from the combo box that these windows have in common.
#include "shell/windows/chosen_track.h"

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
