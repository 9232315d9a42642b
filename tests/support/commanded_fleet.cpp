// The fixture for the windows that command units.
#include "tests/support/commanded_fleet.h"

#include <utility>

#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "samples/standin/organisation.h"
#include "samples/standin/unit_settings.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/unit_picker.h"

CommandedFleet::CommandedFleet() : car(Live("Car1")), otherCar(Live("Car2")) {
    RunTicks(4);
    program.server.onUnitMessage = [this](StandInTrack& track, std::string_view message) {
        sentTo_.push_back(track.name);
        sent_.emplace_back(message);
    };
}

void CommandedFleet::Report(int track, int type, const std::string& words, const std::string& identifier) {
    gTrackActivity[track].awaited.questions.set();
    std::string message = AssembleMessage(type, words);
    message.replace(1, identifier.size(), identifier);
    DispatchUnitMessage(kGatewaySource, message, track);
    PumpMessages();
}

CommandedFleet::Texts CommandedFleet::TakeSent() {
    RunTicks(6);
    receivers = std::exchange(sentTo_, {});
    return std::exchange(sent_, {});
}

void CommandedFleet::AcceptAirTime() {
    WhenDialogOpens("AIRTIME", [](HWND warning) { ClickItem(warning, IDOK); });
}

void CommandedFleet::PickAll(const char* picker, bool warns, bool closesByItself) {
    WhenDialogOpens(picker, [=](HWND dialog) {
        SendDlgItemMessage(dialog, kUnitPickerList, LB_SETSEL, TRUE, -1);
        if (warns) AcceptAirTime();
        ClickItem(dialog, IDOK);
        RunTicks(6);
        EXPECT_EQ(!IsWindowVisible(dialog), closesByItself) << picker;
        EndDialog(dialog, 0);
    });
}
