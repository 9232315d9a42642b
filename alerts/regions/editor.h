// EDITALERT, the window in which a region is drawn and set up.
#pragma once

#include <optional>
#include <string>

#include "alerts/regions/record.h"

// Opens it for a new region. An open one only comes to the front.
void ShowEditAlertDialog();

// Opens it on a region of the table, or turns the open one to that.
void EditAlertRegion(AlertRegion region);

// The region as far as it has been edited; the map shows it in place of the stored one.
struct RegionDraft {
    AlertRegion region;
    std::optional<std::string> storedName;  // none: it is new
    AlertRegion asOpened = {};              // to see whether somebody else has changed it meanwhile
};
const RegionDraft* EditedRegion();  // null while the editor is closed

// Another set is opened: saving must not replace a region there that happens to have the same name.
void MakeEditedRegionNew();

// The marked point has moved.
void NoteMarkInRegionEditor();
