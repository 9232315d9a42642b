// PT1000CONFIG, HM1500CONFIG and PT1000ADJUST show the values that a unit reports of its probes. They send nothing.
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_windows.h"

namespace {

constexpr uint8_t kProbesType = 236;
constexpr Field kValues[] = {U16Field(1411, 10), U16Field(1412, 12), U16Field(1413, 14), U16Field(1414, 16)};

void ShowPt1000ConfigReport(int, const UnitMessageView& report, int track) {
    FillForm(OpenUnitWindow(track, "PT1000CONFIG"), kValues, report);
}

void ShowHm1500ConfigReport(int, const UnitMessageView& report, int track) {
    FillForm(OpenUnitWindow(track, "HM1500CONFIG"), kValues, report);
}

void ShowPt1000AdjustReport(int, const UnitMessageView& report, int track) {
    FillForm(FindUnitWindow(track, "PT1000ADJUST"), kValues, report);
}

}  // namespace

void RegisterProbeWindows() {
    for (const char* name : {"PT1000CONFIG", "HM1500CONFIG", "PT1000ADJUST"}) RegisterUnitDialog({.name = name});
    SetUnitMessageHandler(kProbesType, 12, ShowPt1000ConfigReport);
    SetUnitMessageHandler(kProbesType, 14, ShowHm1500ConfigReport);
    SetUnitMessageHandler(kProbesType, 18, ShowPt1000AdjustReport);
}
