// The telephone number, the protocol and the modem string of a remote receiver.
#include "mapengine/store/heap_file.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/combo_items.h"
#include "shell/view/operator_notes.h"
#include "tracks/setup/track_setup.h"

namespace {

constexpr int kPhoneField = 157, kProtocolCombo = 462, kModemField = 128;
constexpr int kLongestPhone = 47, kLongestModemString = 199;
constexpr int kFirstProtocol = 1019, kLastProtocol = 1022;  // texts of the string table, and values of dataKind
constexpr char kDataFile[] = "trkdata";

void Fill(HWND dialog) {
    const HWND protocols = GetDlgItem(dialog, kProtocolCombo);
    for (int protocol = kFirstProtocol; protocol <= kLastProtocol; ++protocol)
        AddComboItem(protocols, LoadResString(protocol), protocol);
    SelectComboItem(protocols, kFirstProtocol);
    SendDlgItemMessage(dialog, kPhoneField, EM_LIMITTEXT, kLongestPhone);
    SendDlgItemMessage(dialog, kModemField, EM_LIMITTEXT, kLongestModemString);
    if (SetupTrackRow() < 0) return;

    TrackRecord& record = gSetupTracks[SetupTrackRow()];
    const File data(kDataFile, FileMode::Read);
    const bool isRemoteGps = record.kind == kDataLinkTrack && record.subKind == kRemoteGpsUnit;
    if (!isRemoteGps || !data) record.modemStringOffset = 0;
    if (!isRemoteGps) return;
    SetDlgItemText(dialog, kPhoneField, record.unitText);
    SetDlgItemText(dialog, kModemField, ReadDataText(data, record.modemStringOffset, kLongestModemString));
    SelectComboItem(protocols, record.dataKind);
}

bool Store(HWND dialog) {
    const int row = SetupTrackRow();
    if (row < 0) return true;
    uint32_t offset = 0;
    if (const std::string text = GetDlgItemText(dialog, kModemField); text.size() >= 2) {
        File data = OpenOrCreateDataFile(kDataFile);
        offset = data ? StoreDataText(data, text.substr(0, kLongestModemString)) : 0;
        if (offset == 0) {
            ComplainNotWritten(dialog, kDataFile);
            return false;
        }
    }
    TrackRecord& record = gSetupTracks[row];
    if (!IsModemStringInUse(row)) FreeModemString(record.modemStringOffset);
    record.modemStringOffset = offset;
    record.kind = kDataLinkTrack;
    record.subKind = kRemoteGpsUnit;
    record.unitText = GetDlgItemText(dialog, kPhoneField).substr(0, kLongestPhone);
    record.dataKind = int16_t(SelectedComboNumber(GetDlgItem(dialog, kProtocolCombo)));
    RefreshSetupTrackRow();
    return true;
}

}  // namespace

INT_PTR RemoteGpsSetupDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    return OptionDialogProc<Fill, Store, Fields::Text>(dialog, message, wParam, lParam);
}

void FreeModemString(uint32_t offset) {
    if (File data(kDataFile, FileMode::Update); data && offset != 0) FreeDataBlock(data, offset);
}
