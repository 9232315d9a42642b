// Whatever the program offers or waits for has somebody who does it.
#include <gtest/gtest.h>

#include "model/login_steps.h"
#include "platform/menu.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "tests/support/gateway.h"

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
    ExpectAllSteps<EarlyStep, LoadStep, StartStep, TickStep, SecondStep, TimerStep, SettingsStep, ViewStep, MarkStep,
                   ClickStep, DoubleClickStep, TooltipStep, HoverStep, QuitStep, ShutdownStep, BeforeMarkStep, MenuStep,
                   EditStep, ExitVetoStep, LoginStep, TracksListedStep, SaveWorkStep, EndLoginStep>();
    for (int layer = 0; layer < int(Layer::Count); ++layer)
        EXPECT_TRUE(HasPaintLayer(Layer(layer))) << "layer " << layer;
}

}  // namespace
