// The pages of a unit's entities and of its driver's fixed messages.
#include "unitcommands/lists/entity_listing.h"

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/ui/list_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/dispatch/lock_list.h"
#include "unitcommands/dispatch/message_list.h"
#include "unitcommands/entities/entity_commands.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr size_t kEntries = 12;  // where they begin in a page

// Entities

constexpr int kEntityList = 1134, kTextNoEntities = 1136, kTextEntitiesFetched = 1137;
constexpr size_t kEntitiesPerPage = 8, kEntitySize = 14;
constexpr uint8_t kMarked = 0x80;

constexpr std::pair<uint8_t, const char*> kEntityKinds[] = {
    {kCircleEntity, "circle"}, {kRectangleEntity, "rectangle"}, {kPolygonEntity, "polygon"},
    {kRouteEntity, "route"},   {kLineEntity, "line"},           {kStateEntity, "state"}};

HWND EntityListOf(int track) {
    return GetDlgItem(FindUnitWindow(track, "REGIONMENAGEMENT"), kEntityList);
}

void AskEntities(int track) {
    AwaitedAnswers& awaited = AwaitedFrom(track);
    UnitMessage request = BlankUnitMessage(kAskRegionListType, 14);
    request[10] = awaited.entityKind;
    PutField<uint16_t>(request, 12, awaited.entities);
    SendNow(track, request);
}

std::string KindSuffix(uint8_t kind) {
    for (const auto& [code, word] : kEntityKinds)
        if (code == (kind & ~kMarked)) return Format(kind & kMarked ? " /(%s)" : " (%s)", word);
    return "";
}

// False when it is listed already.
bool ListEntity(HWND list, const std::string& text, LPARAM storedAt) {
    for (int row = int(SendMessage(list, LB_GETCOUNT)) - 1; row >= 0; --row)
        if (GetItemText(list, row) == text && SendMessage(list, LB_GETITEMDATA, row) == storedAt) return false;
    AddListRow(list, text, storedAt);
    return true;
}

// 10 u16 count. An entry: kind; name[9]; the time when it was stored. No page says which question it answers, and one
// may come twice: what brings nothing new is not gone on with.
void HandleUnitRegionList(int, const UnitMessageView& page, int track) {
    AwaitedAnswers& awaited = AwaitedFrom(track);
    const bool asked = awaited.questions[kRegionListType];
    const size_t count = std::min<size_t>(page.u16(10), kEntitiesPerPage);
    bool isNew = false;
    for (size_t at = kEntries; at < kEntries + count * kEntitySize; at += kEntitySize) {
        const std::string name = page.text(at + 1, 9);
        if (name.empty()) continue;
        if (asked) isNew |= ListEntity(EntityListOf(track), name + KindSuffix(page.u8(at)), page.u32(at + 10));
        if ((page.u8(at) & ~kMarked) == kCircleEntity && name == kLockRegionName) SetRegionLock(track, true);
    }
    if (!asked || (count == kEntitiesPerPage && !isNew)) return;
    if (count == kEntitiesPerPage) {
        awaited.entities += count;
        return AskEntities(track);
    }
    const std::string text = LoadResString(awaited.entities + count > 0 ? kTextEntitiesFetched : kTextNoEntities);
    PostIncomingMessage(Format("%s %s!!", text, gTracks[track].name), kTransientMessage);
}

// Fixed messages

constexpr char kMessageWindow[] = "MESSAGELIST";
constexpr int kMessageList = 155;
constexpr size_t kMessagesPerPage = 19, kMessageSize = 6;

// 10 number of the page; 11 how many the unit holds. An entry: time; u16 line of the file, counted from 0.
void HandleMessageListReport(int port, const UnitMessageView& page, int track) {
    int& awaitedPage = AwaitedFrom(track).messagePage;
    if (IsFromOtherUnit(port, page, track) || page.u8(10) != awaitedPage) return;
    awaitedPage = -1;
    if (!FileExists(kMessageListFile)) return PostIncomingMessage("Missing a Message List File!!!!", kTransientMessage);
    const std::vector<std::string> texts = ReadMessageList();
    const HWND window = OpenInPlaceOf({kMessageWindow}, track, kMessageWindow);
    if (!window) return;

    size_t count = 0;
    for (size_t at = kEntries; count < kMessagesPerPage && page.u32(at) != 0; at += kMessageSize, ++count) {
        const size_t number = page.u16(at + 4);
        AddListRow(window, kMessageList,
                   Format("%s      %s;      %s", FormatDate(page.u32(at)), FormatTimeOfDay(page.u32(at)),
                          number < texts.size() ? texts[number] : ""),
                   0);
    }
    if (page.u8(11) < kMessagesPerPage || count < kMessagesPerPage - 1 || page.u8(10) == UINT8_MAX) return;
    AskMessagePage(track, page.u8(10) + 1);
}

}  // namespace

ListedEntity EntityInRow(const std::string& row) {
    for (const auto& [kind, word] : kEntityKinds)
        for (const std::string& suffix : {KindSuffix(kind), KindSuffix(kind | kMarked)})
            if (row.ends_with(suffix)) return {kind, row.substr(0, row.size() - suffix.size())};
    return {0, row};
}

void StartEntityListing(int track, uint8_t kind) {
    AwaitedAnswers& awaited = AwaitedFrom(track);
    awaited.entityKind = kind;
    awaited.entities = 0;
    AskEntities(track);
}

void AskMessagePage(int track, uint8_t number) {
    UnitMessage request = BlankUnitMessage(kAskMessageListType, 12);
    request[10] = number;
    const bool sent = SendNow(track, request);
    AwaitedFrom(track).messagePage = sent ? number : -1;
}

void RemoveFromEntityListing(int track, uint8_t kind, const std::string& name) {
    const HWND list = EntityListOf(track);
    if (name.empty()) SendMessage(list, LB_RESETCONTENT);
    for (int row = int(SendMessage(list, LB_GETCOUNT)) - 1; row >= 0; --row) {
        const ListedEntity entity = EntityInRow(GetItemText(list, row));
        if (entity.name == name && (entity.kind == kind || entity.kind == 0)) SendMessage(list, LB_DELETESTRING, row);
    }
}

void RegisterListFetches() {
    SetUnitMessageHandler(kRegionListType, 124, HandleUnitRegionList);
    SetUnitMessageHandler(kMessageListType, 126, HandleMessageListReport);
}
