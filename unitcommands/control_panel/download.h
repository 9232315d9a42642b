// Loads a new application into units, page by page. It goes on whether or not its window is open.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "model/unit_message.h"

struct UnitDownload {
    enum Stage { Offered, Running, Done };

    Stage stage = Offered;
    uint32_t identifier = 0;
    int32_t confirmed = 0;  // bytes that the unit has
    int32_t sent = 0;       // where the next page begins
    std::optional<int32_t> lastRejected;
    uint32_t lastPageTime = 0;
};

struct ApplicationDownload {
    std::string path;
    int32_t size = 0;
    std::map<int, UnitDownload> units;  // by track
};
inline ApplicationDownload gDownload;

// Whether some unit has been offered the file and does not have it yet.
bool IsDownloadActive();
// Offers gDownload.path to those of the units that are not loading it already. False when it cannot be read.
bool StartDownloads(const std::vector<int>& tracks);
void EndDownloads();

// On every tick: a unit that has been silent for 20 seconds gets its page again.
void RetryApplicationDownload();
// The answers to the offer and to a page.
void HandleNewApplicationAck(int port, const UnitMessageView& message, int track);
void HandleApplicationPageReply(int port, const UnitMessageView& message, int track);

// DOWNLOADAPPLICATION. The first asks for the file; both choose that track in the list.
void ChooseUnitApplicationFile(int track);
void OpenDownloadWindow(int track);
// The unit has accepted the offer, confirmed more, or has the whole file.
void ShowDownloadProgress(int track);
