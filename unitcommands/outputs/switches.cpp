// SWITCHES and its twins for the two larger units: which outputs are to be on.
#include "base/scan.h"
#include "gateway/services.h"
#include "integration/clients/reports.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/outputs.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr int kFirstOutput = 1168;

void TellClients(int track, uint8_t outputs) {
    std::array<uint8_t, 11> digits;
    digits.fill(9);  // no reading
    for (int output = 0; output < 3; ++output) digits[8 + output] = outputs >> output & 1;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    ReportTrackInputsToDb(track, digits, CurrentUnixTime(), fix.latitude, fix.longitude, 0, 0, 0);
}

void Send(HWND window, int track, const OutputModel& model) {
    if (!HasServingPort(track)) return;
    std::vector<Field> fields;
    for (int box = 0; box < model.outputs; ++box)
        fields.push_back(CheckField(kFirstOutput + box, kUnitMessageHead, box));
    const UnitMessage command = FormCommand(window, fields, kOutputsType, model.length);
    const uint8_t outputs = command[kUnitMessageHead];
    const bool isAudited = &model == kOutputModels;
    if (isAudited)
        SendGatewayCommand(
            Format("Audit,PT,%s,1;%d,2;3,3;3,4;3,5;3,6;3,7;3", gTracks[track].name, outputs & 1 ? 0 : 3));
    if (SendNow(track, command) && isAudited) TellClients(track, outputs);
}

}  // namespace

void RegisterOutputWindows() {
    for (const OutputModel& model : kOutputModels) {
        RegisterUnitDialog({.name = model.window,
                            .scope = UnitDialogScope::OneUnit,
                            .buttons = {{IDOK, [&](HWND window, int track) { Send(window, track, model); }}}});
    }
}
