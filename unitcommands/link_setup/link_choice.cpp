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
    {1002, kZpuUnit, kTetraLink, "TETRANOKIA"},   {1030, kZpuUnit, kPacCommLink, nullptr},
    {1003, kZpuUnit, kMobitexLink, "ZPUMOBSET"},  {1004, kZpuUnit, kTelephoneLink, "ZPUGSMSET"},
    {1048, kZpuUnit, kSmsLink, "ZPUSMSSET"},      {1050, kBenefonUnit, 0, nullptr},
    {1049, kZpuUnit, kMpt1327Link, "MPT1327"},    {1256, kZpuUnit, kMap27Link, "ZPUMPT1343SET"},
    {1295, kZpuUnit, kFixedIpLink, "ZPUCDPDSET"}, {1296, kZpuUnit, kVariableIpLink, "ZPUVARIPSET"},
    {1305, kZpuUnit, kKtzModemLink, nullptr},     {1299, kTcpIpUnit, 0, "TCIPSET"},
};

const Choice& FirstChoice(const std::function<bool(const Choice&)>& fits) {
    const Choice* found = std::ranges::find_if(kChoices, fits);
    return found == std::end(kChoices) ? kChoices[0] : *found;
}

const Choice& Chosen(HWND dialog) {
    return FirstChoice([dialog](const Choice& choice) { return IsDlgButtonChecked(dialog, choice.button); });
}

void EnableIdentifier(HWND dialog, int) {
    EnableDlgItem(dialog, kIdentifierField, Chosen(dialog).subKind == kZpuUnit);
}

void Fill(HWND dialog, int) {
    if (SetupTrackRow() < 0) return CloseUnitWindow(dialog);
    gUnitRetriesPaused = true;
    const TrackRecord& record = gSetupTracks[SetupTrackRow()];
    SendDlgItemMessage(dialog, kIdentifierField, EM_LIMITTEXT, kLongestIdentifier);
    if (record.subKind != kBenefonUnit) SetDlgItemText(dialog, kIdentifierField, record.unitId);
    const Choice& present = FirstChoice([&](const Choice& choice) {
        return choice.link != 0 ? choice.link == record.linkType : choice.subKind == record.subKind;
    });
    CheckDlgButton(dialog, present.button, true);
    EnableIdentifier(dialog, -1);
}

void Confirm(HWND dialog, int) {
    const Choice& choice = Chosen(dialog);
    if (choice.subKind == kZpuUnit && SetupTrackRow() >= 0) {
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
