// The rows that tracks and replays fill in the program's tables.
#include "tracks/register.h"

#include "mapobjects/track_symbols.h"
#include "shell/mainwindow/commands.h"
#include "shell/mainwindow/mainwindow.h"
#include "shell/mainwindow/paintlayers.h"
#include "shell/mainwindow/steps.h"
#include "tracks/replay.h"
#include "tracks/replay/windows.h"
#include "tracks/track_combo.h"
#include "tracks/track_draw.h"
#include "tracks/track_link.h"
#include "tracks/track_list.h"

void RegisterTracks() {
    SetStep(LoadStep::StopMark, LoadStopMark);
    SetStep(TickStep::BlinkRadiusEvents, BlinkRadiusEvents);
    SetStep(TickStep::RepaintPostponedTracks, RepaintPostponedTracks);
    SetStep(ShutdownStep::CloseTracks, CloseAllTracks);
    SetStep(ShutdownStep::FreeStopMark, FreeStopMark);

    SetPaintLayer(Layer::RadiusCircles, [](HDC dc, const RECT&) { DrawRadiusCircles(dc); });
    SetPaintLayer(Layer::TrackHistory, DrawTrackHistory);
    SetPaintLayer(Layer::Tracks, DrawTracksOnMap);

    SetCommand(kCmdNearestTrack, ShowNearestTrack);
    SetTrackTimerHandler(ReplayTick);
    SetMessageHandler(kMsgHistoryInRect, [](WPARAM, LPARAM corners) {
        const int track = SelectedTrack();
        const HWND dialog = ChosenComboTrack(gTrackReplayDialog) == track ? gTrackReplayDialog : nullptr;
        if (corners) LimitReplayToArea(dialog, track, *reinterpret_cast<const ToolCorners*>(corners));
    });

    RegisterDialog("PLAYBACK", ReplayWindowDlgProc);
    RegisterDialog("MINIREPLAY", MiniReplayDlgProc);
    RegisterDialog("TRACKREPLAY", TrackReplayDlgProc);
    RegisterDialog("REPLAYMODE", ReplaySpeedDlgProc);
    RegisterDialog("REPLAYSTATUS", ReplayStatusDlgProc);
}
