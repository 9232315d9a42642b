// Whatever the program offers or waits for has somebody who does it.
#include <gtest/gtest.h>

#include <set>

#include "gateway/files/server_file_table.h"
#include "gateway/packets.h"
#include "model/login_steps.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/port_lamps.h"
#include "shell/ui/tool_bar.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"

namespace {

void ExpectOwners(HMENU menu) {
    for (int i = 0; i < GetMenuItemCount(menu); ++i) {
        if (const HMENU subMenu = GetSubMenu(menu, i)) ExpectOwners(subMenu);
        const int id = GetMenuItemID(menu, i);
        EXPECT_TRUE(id <= 0 || HasCommand(id)) << "menu command " << id;
    }
}

template <class... Step>
void ExpectAllSteps() {
    const auto expect = [](const auto& steps, const char* list) {
        for (size_t i = 0; i < steps.size(); ++i) EXPECT_TRUE(steps[i]) << "step " << i << " of " << list;
    };
    (expect(gSteps<Step>, typeid(Step).name()), ...);
}

TEST(Owners, EveryMenuItemStepAndLayerHasOne) {
    LoggedInProgram program;
    ExpectOwners(GetMenu(gMainWindow));
    ExpectAllSteps<ViewStep, MarkStep, PlaceStep, AlarmStep, RegionStep, LoginStep, SaveWorkStep, LinkDownStep,
                   EndLoginStep>();
    for (int layer = 0; layer < int(Layer::Count); ++layer)
        EXPECT_TRUE(HasPaintLayer(Layer(layer))) << "layer " << layer;
}

TEST(Owners, EveryPacketOfTheServerHasOne) {
    const LoggedInProgram program;
    for (const PacketType type :
         {PacketType::LoginAnswer, PacketType::TrackSetup, PacketType::Position, PacketType::TrackInfo,
          PacketType::SetupComplete, PacketType::OverlayPolygon, PacketType::OverlayMarkers, PacketType::UnitMessage,
          PacketType::PlaceOfPoint, PacketType::TextMessage, PacketType::TextCommand, PacketType::FileData,
          PacketType::FileStored, PacketType::PasswordAnswer, PacketType::UnitEvent, PacketType::TrackGroup,
          PacketType::Rename, PacketType::UserText})
        EXPECT_TRUE(HasGatewayPacketHandler(type)) << "packet " << int(type);
}

TEST(Owners, EveryFileOfTheServerHasAReaderOrIsReadWhenItIsNeeded) {
    const LoggedInProgram program;
    const std::set<std::string_view> readLater = {
        "alerts.crd",        "alerts.dat",       "alerts.nam",      "client.crd",
        "client.ttx",                                                               // by the table behind them
        "track.tlb",         "lev1.tlb",         "lev2.tlb",        "history.tlb",  // when the buttons are laid out
        "SavedMessages.dat", "ZPUFavorites.dat", "ZPUStandarts.dat"};               // when their window opens
    std::set<std::string_view> without;
    for (const FileSyncEntry& file : ServerFileTable())
        if (!file.reader) without.insert(file.name);
    EXPECT_EQ(without, readLater);
}

TEST(Owners, EveryKindOfDeviceHasAReader) {
    const RunningProgram program;
    // Nothing is known of what the GPS receivers and the Mobitex modem say; the others are only written to.
    const std::set<std::string_view> silent = {"(Not used)",    "Arnav GPS", "Rockwell GPS",
                                               "Mobitex Modem", "Out-RS232", "Out-SMS"};
    std::set<std::string_view> without;
    for (const DeviceKind& kind : DeviceKinds())
        if (!PortDriverFor(kind.code).read) without.insert(kind.name);
    EXPECT_EQ(without, silent);
}

// Buttons, menu items and vehicles open windows by their names, so those must be registered. The others are opened by
// the file that has their procedure.
TEST(Owners, EveryTemplateHasAProcedure) {
    const RunningProgram program;
    const std::string sources = SourceCode();
    std::string byName;
    for (const char* file : {"unitcommands/buttons/window_commands.cpp", "tracks/track_windows.cpp",
                             "shell/main_window/command_windows.cpp"})
        byName += ReadWholeFile(SourcePath(file)).value();
    for (const std::string& name : DialogTemplateNames()) {
        // The one that others are made like, one of those, and the tables whose names end in their number of columns.
        if (name == "UNITPICKER" || name == "BROADCASTAPP" || name.starts_with("AREAS")) continue;
        const std::string quoted = '"' + name + '"';
        EXPECT_TRUE(IsDialogRegistered(name) ||
                    (sources.find(quoted) != std::string::npos && byName.find(quoted) == std::string::npos))
            << name;
    }
}

TEST(Owners, EveryToolButtonIsOfferedButThoseOfPlugins) {
    const LoggedInProgram program;
    const std::set<int> ofPlugins = {405, 409, 410, 411, 412, 413, 414, 415, 416, 417, 418, 419, 2269};
    std::set<int> hidden;
    for (const HWND button : ChildWindows(gToolBarWindow))
        if (GetClassName(button) == "BUTTON" && !IsWindowVisible(button)) hidden.insert(GetDlgCtrlID(button));
    for (const int other : {+IDOK, +kTransmitLamp, +kReceiveLamp}) hidden.erase(other);
    EXPECT_EQ(hidden, ofPlugins);
}

}  // namespace
