// What the configuration windows share: their pages under a row of tabs, and the rule for who may take them over.
#pragma once

#include <initializer_list>
#include <span>

#include "unitcommands/field_table.h"

// The configuration that was last saved as the default. Nothing here reads it.
constexpr char kDefaultConfigFile[] = "config.zpu";

// Each page is a child template whose caption is the text of its tab. Its buttons and sliders report to the window.
void CreatePages(HWND window, int tabs, std::span<const char* const> names);
HWND PageOf(HWND window, const char* name);

// Give it every message of the window; true when it has turned the page.
bool TurnPages(HWND window, int tabs, std::span<const char* const> names, UINT message, LPARAM lParam);

// Reads the fields of one page like ReadForm. One that is refused is brought into sight.
bool ReadPage(HWND window, int tabs, std::span<const char* const> names, size_t page, FieldTable fields,
              UnitMessage& command);

// Units also answer other operators. An open window turns to another unit only when that is the one selected here.
bool MayShowUnit(HWND openWindow, int track);

// Opens this window for the unit in place of an open one of the group. Null while the operator is at work there on
// another unit.
HWND OpenInPlaceOf(std::initializer_list<const char*> group, int track, const char* name);

// The one configuration window, as this template, for this unit. Null while it shows another unit than the selected
// one, or sensors.
HWND TakeUnitConfigWindow(const char* name, int track);

// Before the unit is asked for its configuration. True when that is open already: it comes to the front as it is, for
// the operator may have begun to change it. That of another unit closes, and so does the window of the sensors.
bool ShowOpenUnitConfig(int track);

// Whether the messages of the track's link are run-length packed.
bool HasCompressedLink(int track);
