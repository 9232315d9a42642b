// The few things that the main window itself does with units.
#include "base/files.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "shell/view/main_map.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/history/history_files.h"
#include "tracks/link.h"
#include "unitcomm/messages/requests.h"

namespace {

void WriteTrackList() {
    constexpr char kFile[] = "track.lst";
    std::vector<std::string> lines = {std::string(45, '*').append("Track.lst").append(41, '*'), "", "",
                                      "Name;-->> ID;-IP(MAN); (Shape)", ""};
    for (const TrackRecord& track : gTracks) {
        if (track.kind != kDataLinkTrack || track.subKind != kZpuUnit) continue;
        lines.push_back(Format("%s;-->> %s;-%s; (%d)", track.name, track.unitId, track.address, track.symbol));
    }
    if (WriteTextLines(kFile, lines)) ShowWrittenText(kFile);
}

void PollPickedTrack() {
    if (IsTrack(gContextTrack)) RequestUnitPosition(gContextTrack);
}

void ShutDownPickedTrack() {
    const int track = gContextTrack;
    if (!IsTrack(track)) return;
    const int answer =
        MessageBox(gMainWindow, "Shut down this unit???", "Confirmation!!!!", MB_YESNO | MB_ICONQUESTION);
    if (answer != IDYES || !IsTrack(track)) return;
    ReleaseTrackLink(track);
    CloseTrackHistory(track);
    RedrawMap();
}

// A text for the unit's display: three lines of 38 bytes from byte 11, then how long it shows and how it beeps.
UnitMessage CardDisplayMessage(const std::string& card) {
    UnitMessage message = BlankUnitMessage(kDisplayTextType, 134);
    message[10] = NextUnitMessageNumber();
    PutBytes(message, 11, Format("Card: %s ", card).substr(0, 37));
    message[125] = 20;
    PutField<std::array<uint16_t, 4>>(message, 126, {4000, 50, 1000, 50});
    return message;
}

void ShowUnitNotice(WPARAM wParam, LPARAM lParam) {
    const int track = LOWORD(wParam);
    if (!IsTrack(track) || lParam == 0) return;
    std::string what, card;
    Scan(reinterpret_cast<const char*>(lParam), "%79[^,],%*[^,],%79[^,]", what, card);
    MessageBox(gMainWindow, Format("%s for: %s from ID: %s", what, card, gTracks[track].name), "notify");
    if (IsTrack(track)) SendToUnit(track, CardDisplayMessage(card));
}

}  // namespace

void RegisterUnitActions() {
    SetCommand(kCmdWriteTrackList, WriteTrackList);
    SetCommand(kCmdPickedTrackPoll, PollPickedTrack);
    SetCommand(kCmdPickedTrackShutDown, ShutDownPickedTrack);
    SetMessageHandler(kMsgUnitNotice, ShowUnitNotice);
}
