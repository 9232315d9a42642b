// Stores the notes on a track, and FOOTENTRY, where the operator types one.
#include "tracks/history/notes.h"

#include "base/byte_writer.h"
#include "mapengine/store/heap_file.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"

namespace {

constexpr int kNoteField = 283;
constexpr int kLongestNote = 80;
constexpr int kTextNoteFailed = 544;

// The index holds u32 time and u32 position of the text, sorted by time.
bool AddToIndex(const std::string& path, uint32_t time, uint32_t position) {
    constexpr size_t kEntrySize = 8;
    const std::optional<std::string> old = ReadWholeFile(path);
    if (!old && FileExists(path)) return false;
    std::string index = old.value_or("");
    size_t at = index.size() - index.size() % kEntrySize;
    index.resize(at);
    while (at > 0 && ByteReader(index, at - kEntrySize).U32() > time) at -= kEntrySize;
    index.insert(at, AsText(ByteWriter().U32(time).U32(position).bytes));
    return ReplaceFile(path, index);
}

// False keeps the dialog open.
bool StoreTypedNote(HWND dialog) {
    const int track = int(GetWindowLong(dialog, DWL_USER));
    const std::string text = GetDlgItemText(dialog, kNoteField);
    if (text.empty() || !IsTrack(track)) return true;
    const TrackActivity& activity = gTrackActivity[track];
    return AppendTrackNote(dialog, track, activity.HasFix() ? activity.CurrentFix().time : CurrentUnixTime(), text);
}

INT_PTR FootEntryDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        SetWindowText(dialog, GetWindowText(dialog) + gTracks[lParam].name);
        SendDlgItemMessage(dialog, kNoteField, EM_LIMITTEXT, kLongestNote);
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    if (id == IDCANCEL || (id == IDOK && StoreTypedNote(dialog))) EndDialog(dialog, id);
    return TRUE;
}

}  // namespace

bool AppendTrackNote(HWND owner, int track, uint32_t time, const std::string& text) {
    const std::string name = gTracks[track].name;
    File texts = OpenOrCreateDataFile(TrackFileName(name, ".dat"));
    const uint32_t position = texts ? StoreDataText(texts, text) : 0;
    if (position != 0 && AddToIndex(TrackFileName(name, ".inf"), time, position)) return true;
    MessageBox(owner, LoadResString(kTextNoteFailed), "", MB_ICONWARNING);
    return false;
}

void AskForTrackNote(HWND owner, int track) {
    if (IsTrack(track)) DialogBoxParam("FOOTENTRY", owner, FootEntryDialogProc, track);
}
