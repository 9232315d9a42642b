// The window in which the operator writes a text for one unit or for a group of them.
#include "unitcommands/texts/message_out.h"

#include <optional>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/services.h"
#include "integration/clients/reports.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitcommands/order_ends.h"
#include "unitcommands/register.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

const BelongsToOperator kOwner{gLastEmergencyText};

namespace {

enum Control { kTextBox = 221, kSendButton = 265, kGroupButton = 403, kDistressBox = 1018, kEraseButton = 1430 };

constexpr int kNoMessageText = 1037;
constexpr size_t kShortLineLength = 20;
constexpr char kRadioGroupAddress[] = "7000";

HFONT gTextFont = nullptr;

size_t LineLength() {
    return gShortLineOption ? kShortLineLength : kDisplayLineLength;
}

std::string TypedText() {
    return GetDlgItemText(gMessageOutWindow, kTextBox);
}

// The lines of a text that can be sent whole; else the operator is told why not.
std::optional<std::vector<std::string>> LinesToSend() {
    const std::vector<std::string> lines = BreakIntoLines(TypedText(), LineLength());
    if (!TypedText().empty() && lines.size() <= kLongMessageLines) return lines;
    MessageBox(gMessageOutWindow,
               TypedText().empty()
                   ? LoadResString(kNoMessageText)
                   : Format(Translate("The text is too long (not more than %d lines)."), kLongMessageLines),
               GetWindowText(gMessageOutWindow), MB_ICONEXCLAMATION);
    return {};
}

std::optional<UnitMessage> TypedEmergencyMessage() {
    if (TypedText().size() > kOneLineTextLength) {
        PostMainWindowText("The emergency message is too long (not more than 30 characters) !!!", kTransientMessage);
        return std::nullopt;
    }
    gLastEmergencyText = TypedText();
    return BuildEmergencyMessage(gLastEmergencyText);
}

bool IsServed(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    return activity.IsActive() && (gTracks[track].kind != kGatewayTrack || activity.linkState >= kLinkOnLine);
}

void TellNotActive() {
    RefuseField(gMessageOutWindow, kTextBox, Translate("The vehicle is not active."));
}

void SendEmergency(int track) {
    const std::optional<UnitMessage> prepared = TypedEmergencyMessage();
    if (!prepared) return;
    const UnitMessage message = Numbered(*prepared);
    gTrackActivity[track].resendTime = CurrentUnixTime();
    const bool isTaken = SendOrderOnce(message, AckOfText(message), track);
    if (gTracks[track].kind == kGatewayTrack)
        SendTrackNoticePacket(message);
    else
        RelayTextToClients(gTracks[track].name, gLastEmergencyText);
    if (!isTaken || !IsServed(track)) TellNotActive();
}

void SendEmergencyToOneOfGroup(int track, const UnitMessage& prepared) {
    const UnitMessage message = Numbered(prepared);
    if (!SendOrderOnce(message, AckOfText(message), track)) TellOrderEnds({{track, message}});
}

void SendShortText(int track, const std::vector<std::string>& lines) {
    gLastEmergencyText.clear();
    QueueTextMessage(track, BuildShortTextMessage(lines));
    NextUnitMessageNumber();  // a short text uses up two numbers
    std::string shown = ConvertToDisplayOrder(lines[0]);
    for (size_t i = 1; i < lines.size(); ++i) {
        if (!lines[i].empty()) shown += " " + ConvertToDisplayOrder(lines[i]);
    }
    SendBaseMessageToDb(track, shown);
}

void Send(HWND, int track) {
    const bool distress = IsDlgButtonChecked(gMessageOutWindow, kDistressBox);
    if (distress && !gOperatorMode) return SendEmergency(track);
    const auto lines = LinesToSend();
    if (!lines) return;
    if (!HasServingPort(track)) return TellNotActive();  // what waits for it is discarded when it starts
    if (distress || lines->size() > kShortMessageLines) {
        QueueTextMessage(track, BuildLongTextMessage(*lines), !distress);
    } else {
        SendShortText(track, *lines);
    }
    DestroyWindow(gMessageOutWindow);
}

// The radio takes its destination from the track's address.
void SendToRadioGroup(int track) {
    gTrackActivity[track].resendTime = CurrentUnixTime();
    const std::string ownAddress = std::exchange(gTracks[track].address, kRadioGroupAddress);
    SendToUnit(track, BuildRadioGroupText(TypedText()));
    gTracks[track].address = ownAddress;
}

void SendToGroup(HWND, int track) {
    const auto lines = LinesToSend();
    if (!lines) return;
    if (PortDeviceCode(gTrackActivity[track].sourcePort) == kDeviceMptKenwood) {
        SendToRadioGroup(track);
    } else if (!IsDlgButtonChecked(gMessageOutWindow, kDistressBox)) {
        const UnitMessage text = BuildLongTextMessage(*lines);
        PickUnits(gMessageOutWindow, {.name = "BROADCASTLONGMESSAGE",
                                      .ackType = kFreeTextAckType,
                                      .send = [text](int unit) { QueueTextMessage(unit, text); },
                                      .skipsUnserved = true});
    } else if (const std::optional<UnitMessage> message = TypedEmergencyMessage()) {
        PickUnits(gMessageOutWindow, {.name = "BROADCASTEMERGENCY",
                                      .ackType = kEmergencyAckType,
                                      .send = [message](int unit) { SendEmergencyToOneOfGroup(unit, *message); }});
    }
}

// Letters of one width, in a box that breaks its lines where the unit's display does and shows eight of them.
void ShapeTextBox(HWND box) {
    constexpr int kBoxPadding = 14, kThin = 100;
    const LOGFONT font{.lfHeight = -22, .lfWeight = kThin, .lfPitchAndFamily = FIXED_PITCH};
    gTextFont = CreateFontIndirect(&font);
    SendMessage(box, WM_SETFONT, gTextFont);
    SendMessage(box, EM_LIMITTEXT, kLongMessageLines * kDisplayLineLength);

    const HDC dc = GetDC(nullptr);
    SelectObject(dc, gTextFont);
    const SIZE line = GetTextExtent(dc, std::string(LineLength(), 'W'));
    ReleaseDC(nullptr, dc);
    SetWindowPos(box, nullptr, 0, 0, line.cx + kBoxPadding, 8 * line.cy + kBoxPadding / 2, SWP_NOMOVE | SWP_NOZORDER);
}

void Initialise(HWND window, int track) {
    gMessageOutWindow = window;
    SetWindowText(window, Format(Translate("%s Message out"), gTracks[track].name));
    ShapeTextBox(GetDlgItem(window, kTextBox));
    SetDlgItemText(window, kTextBox, gLastEmergencyText);
}

void Erase(HWND window, int) {
    SetDlgItemText(window, kTextBox, "");
    SetFocus(GetDlgItem(window, kTextBox));
}

void Close(HWND, int) {
    DeleteObject(gTextFont);
    gMessageOutWindow = nullptr;
}

}  // namespace

void OpenMessageOutWindow(int track) {
    const int addressee = TrackOfUnitWindow(gMessageOutWindow);
    if (IsTrack(addressee) && addressee != track) {
        if (!TypedText().empty() && TypedText() != gLastEmergencyText) {
            SetActiveWindow(gMessageOutWindow);
            MessageBox(
                gMessageOutWindow,
                Format(Translate("This text is for %s. Send it or close the window first."), gTracks[addressee].name),
                GetWindowText(gMessageOutWindow), MB_ICONEXCLAMATION);
            return;
        }
        CloseUnitWindow(gMessageOutWindow);
    }
    if (!gMessageOutWindow && IsTrack(track)) OpenUnitWindow(track, "MESSAGEOUT");
    SetActiveWindow(gMessageOutWindow);
}

// What was sent last stands in the window too.
std::string WrittenText() {
    const std::string text = gMessageOutWindow ? TypedText() : "";
    return text.empty() || text == gLastEmergencyText
               ? ""
               : gTracks[TrackOfUnitWindow(gMessageOutWindow)].name + ": " + text;
}

void RegisterMessageOutWindow() {
    RegisterUnitDialog({.name = "MESSAGEOUT",
                        .scope = UnitDialogScope::OneUnit,
                        .open = Initialise,
                        .buttons = {{kSendButton, Send}, {kGroupButton, SendToGroup}, {kEraseButton, Erase}},
                        .close = Close,
                        .outlastsStop = true});
}
