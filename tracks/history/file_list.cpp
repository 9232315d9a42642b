// Lists history files by the names of their vehicles.
#include "tracks/history/file_list.h"

#include <ctime>

#include "base/files.h"
#include "base/text.h"
#include "model/track_tables.h"
#include "model/zone.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "tracks/list/list.h"

std::vector<std::string> ListHistories(HWND dialog, const std::string& folder) {
    std::vector<std::string> names;
    SendDlgItemMessage(dialog, kHistoryList, LB_RESETCONTENT);
    for (const std::string& file : FindFiles(folder + "*.bin")) {
        names.push_back(WithoutExtension(file));
        SendDlgItemMessage(dialog, kHistoryList, LB_ADDSTRING, 0, names.back());
    }
    return names;
}

void ChooseHistoryOfSelectedTrack(HWND dialog) {
    const int track = SelectedTrack();
    if (!IsTrack(track)) return;
    const HWND list = GetDlgItem(dialog, kHistoryList);
    const std::string name = WithoutExtension(TrackFileName(gTracks[track].name, ".bin"));
    for (int row = 0, rows = int(SendMessage(list, LB_GETCOUNT)); row < rows; ++row) {
        if (!EqualsNoCase(GetItemText(list, row), name)) continue;
        SendMessage(list, LB_SETSEL, TRUE, row);
        SendMessage(list, LB_SETTOPINDEX, row);
    }
}

std::vector<std::string> ChosenHistories(HWND dialog) {
    const HWND list = GetDlgItem(dialog, kHistoryList);
    std::vector<std::string> names;
    for (int row = 0, rows = int(SendMessage(list, LB_GETCOUNT)); row < rows; ++row)
        if (SendMessage(list, LB_GETSEL, row) > 0) names.push_back(GetItemText(list, row));
    return names;
}

int64_t StoredTime(int year, int month, int day, int hour, int minute, int second, bool isEnd) {
    std::tm time{};
    time.tm_year = year - 1900;
    time.tm_mon = month - 1;
    time.tm_mday = day;
    time.tm_hour = hour;
    time.tm_min = minute;
    time.tm_sec = second;
    return FromLocalClock(timegm(&time), isEnd);
}
