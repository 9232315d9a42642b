// ZPUDEVICESET: a unit's identifier and the kind of its link, whose page follows.
#include "base/text.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/field_helpers.h"
#include "shell/windows/unit_windows.h"
#include "tracks/setup/track_setup.h"
#include "unitcomm/ports/poll.h"
#include "unitcommands/link_setup/pages.h"
#include "unitcommands/register.h"

namespace {

constexpr int kIdentifierField = 150, kLongestIdentifier = 8;
constexpr int kTextIdentifierMissing = 1123;

struct Choice {
    int button;
    char subKind, link;
    const char* page;
};

// A row without a link gets the first.
constexpr Choice kChoices[] = {
    {1002, 's', 'T', "TETRANOKIA"},  {1030, 's', 'C', nullptr},         {1003, 's', 'M', "ZPUMOBSET"},
    {1004, 's', 'P', "ZPUGSMSET"},   {1048, 's', 'S', "ZPUSMSSET"},     {1050, 'b', 0, nullptr},
    {1049, 's', 'k', "MPT1327"},     {1256, 's', 'm', "ZPUMPT1343SET"}, {1295, 's', 'c', "ZPUCDPDSET"},
    {1296, 's', 'V', "ZPUVARIPSET"}, {1305, 's', 'I', nullptr},         {1299, 't', 0, "TCIPSET"},
};

const Choice& FirstChoice(const std::function<bool(const Choice&)>& fits) {
    const Choice* found = std::ranges::find_if(kChoices, fits);
    return found == std::end(kChoices) ? kChoices[0] : *found;
}

const Choice& Chosen(HWND dialog) {
    return FirstChoice([dialog](const Choice& choice) { return IsDlgButtonChecked(dialog, choice.button); });
}

void EnableIdentifier(HWND dialog, int) {
    EnableDlgItem(dialog, kIdentifierField, Chosen(dialog).subKind == 's');
}

void Fill(HWND dialog, int) {
    if (SetupTrackRow() < 0) return CloseUnitWindow(dialog);
    gUnitRetriesPaused = true;
    const TrackRecord& record = gSetupTracks[SetupTrackRow()];
    SendDlgItemMessage(dialog, kIdentifierField, EM_LIMITTEXT, kLongestIdentifier);
    if (record.subKind != 'b') SetDlgItemText(dialog, kIdentifierField, record.unitId);
    const Choice& present = FirstChoice([&](const Choice& choice) {
        return IsOneOf(record.subKind, "bt") ? choice.subKind == record.subKind
                                             : choice.link != 0 && choice.link == record.linkType;
    });
    CheckDlgButton(dialog, present.button, true);
    EnableIdentifier(dialog, -1);
}

void Confirm(HWND dialog, int) {
    const Choice& choice = Chosen(dialog);
    if (choice.subKind == 's' && SetupTrackRow() >= 0) {
        const std::string identifier = Trimmed(GetDlgItemText(dialog, kIdentifierField));
        if (identifier.empty()) return RefuseField(dialog, kIdentifierField, LoadResString(kTextIdentifierMissing));
        TrackRecord& record = gSetupTracks[SetupTrackRow()];
        record.unitId = identifier;
        if (!choice.page) {
            record.kind = kDataLinkTrack;
            record.subKind = choice.subKind;
            record.linkType = choice.link;
        }
        RefreshSetupTrackRow();
    }
    choice.page ? GoToSetUpPage(dialog, choice.page) : CloseUnitWindow(dialog);
}

}  // namespace

void RegisterLinkChoice() {
    std::vector<UnitButton> buttons{{IDOK, Confirm}};
    for (const Choice& choice : kChoices) buttons.push_back({choice.button, EnableIdentifier});
    RegisterUnitDialog({.name = "ZPUDEVICESET",
                        .scope = UnitDialogScope::Fleet,
                        .open = Fill,
                        .buttons = buttons,
                        .close = [](HWND, int) { gUnitRetriesPaused = false; }});
}
