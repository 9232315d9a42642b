// What the operator can do with the region at the marked point.
#pragma once

// For a double click, and for "Edit the selected item". False when no region is meant.
bool ConfirmAlertRegionAction();

bool EditCurrentRegion();
