// The two delays of a KTZ Modem and their dialog, KTZMODEMSTP. The file is u16 transmit delay, u8 channel delay.
#include "unitcomm/radios/ktz_modem.h"

#include "base/byte_writer.h"
#include "base/scan.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"

namespace {

constexpr int kTransmitField = 1206, kChannelField = 1207;
constexpr size_t kFileSize = 3;

bool Refuse(HWND dialog, const std::string& text, int field) {
    MessageBox(dialog, text, "", MB_ICONSTOP);
    SetFocus(GetDlgItem(dialog, field));
    return false;
}

bool Save(HWND dialog, int port) {
    int64_t transmit = -1, channel = gPortLines[port].channelDelay;
    Scan(GetDlgItemText(dialog, kTransmitField), "%d", transmit);
    Scan(GetDlgItemText(dialog, kChannelField), "%d", channel);
    if (transmit < 0 || transmit > UINT16_MAX) return Refuse(dialog, "The Xmit Delay is not valid", kTransmitField);
    const ByteWriter file = ByteWriter().U16(transmit).U8(std::clamp<int64_t>(channel, 0, UINT8_MAX));
    if (!ReplaceFile(ModemFileName(port), AsText(file.bytes)))
        return Refuse(dialog, Translate("The settings could not be saved."), IDOK);
    LoadKtzModemDelays(port);
    return true;
}

}  // namespace

// A file of another size is left from another kind of modem.
void LoadKtzModemDelays(int port) {
    const std::string file = ReadWholeFile(ModemFileName(port)).value_or("");
    const PortLineRecord usual;
    ByteReader in(file);
    gPortLines[port].transmitDelay = file.size() == kFileSize ? in.U16() : usual.transmitDelay;
    gPortLines[port].channelDelay = file.size() == kFileSize ? in.U8() : usual.channelDelay;
}

INT_PTR KtzModemSetupDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        const int port = LOWORD(lParam);
        SetWindowLong(dialog, DWL_USER, port);
        LoadKtzModemDelays(port);
        SetDlgItemInt(dialog, kTransmitField, gPortLines[port].transmitDelay);
        SetDlgItemInt(dialog, kChannelField, gPortLines[port].channelDelay);
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    if (id == IDCANCEL || (id == IDOK && Save(dialog, int(GetWindowLong(dialog, DWL_USER))))) EndDialog(dialog, id);
    return TRUE;
}
