// What the main window does with tracks by itself, and the keys that it passes on to the track controls.
#include "platform/process.h"
#include "shell/files.h"
#include "shell/mainwindow/commands.h"
#include "shell/mainwindow/mainwindow.h"
#include "shell/mainwindow/steps.h"
#include "shell/register.h"
#include "shell/scan.h"
#include "shell/startup/app.h"
#include "shell/view/mapview.h"
#include "tracks/button_layouts.h"
#include "tracks/map_hits.h"
#include "tracks/track_controls.h"
#include "tracks/track_list.h"
#include "tracks/track_tables.h"

namespace {

// Buttons of the track controls that have a key in the main window's accelerators.
constexpr int kTrackControlKeys[] = {171, 173, 174, 179, 181, 447, 1067, 1392, 1395, 1396, 1399, 1437};

void GoToTrack(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    SetMapCentre(fix.latitude, fix.longitude);
    RecentreOnMarkedPoint();
}

// Of several tracks at the mark none is chosen.
void SelectSingleTrackAtMark() {
    int found = -1;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (!activity.IsActive() || !activity.IsOnLine() || !activity.HasFix()) continue;
        if (!IsAtMarkedPoint(activity.CurrentFix().latitude, activity.CurrentFix().longitude)) continue;
        if (found >= 0) return;
        found = track;
    }
    if (found >= 0 && SelectTrackInList(found)) RefreshTrackControlButtons();
}

void WriteTrackList() {
    constexpr char kFile[] = "track.lst";
    std::vector<std::string> lines = {std::string(45, '*') + "Track.lst" + std::string(41, '*'), "", "",
                                      "Name;-->> ID;-IP(MAN); (Shape)", ""};
    for (const TrackRecord& track : gTracks) {
        if (track.kind != kDataLinkTrack || track.subKind != 's') continue;
        lines.push_back(Format("%s;-->> %s;-%s; (%d)", track.name, track.unitId, track.address, track.symbol));
    }
    if (WriteTextLines(kFile, lines)) OpenTextFile(kFile, gEditorPath);
}

}  // namespace

void RegisterTrackMenuCommands() {
    for (int button : kTrackControlKeys) {
        SetCommand(button, [button] { PostMessage(gTrackControlsWindow, WM_COMMAND, button); });
    }
    SetCommand(kCmdWriteTrackList, WriteTrackList);
    SetCommandBlock(kCmdGoToTrackBlock, GoToTrack);
    SetStep(MarkStep::SelectTrack, SelectSingleTrackAtMark);
}
