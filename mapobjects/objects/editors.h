// The editors of icons, shapes and texts, and what they have in common. Of each kind at most one is open.
#pragma once

#include <optional>
#include <string>

#include "mapobjects/objects/rows.h"
#include "mapobjects/tables/object_tables.h"
#include "platform/controls.h"

// Without a row for a new object. An owner other than the main window is hidden meanwhile, and gets kMsgObjectSaved.
inline constexpr UINT kMsgObjectSaved = WM_USER + 112;
void OpenIconEditor(HWND owner, const std::optional<IconRow>& row = {});
void OpenShapeEditor(HWND owner, const std::optional<ShapeRow>& row = {});

// Lets the operator drag the icon at that pixel of the map, if there is one.
void PickIconForDrag(int x, int y);

// For a double click, and for "Edit the selected item". False when no shown object of that kind lies at the mark.
bool ShowIconInfoAtMark();
bool ModifySelectedShape();
bool EditIconAtMark();
bool EditShapeAtMark();
bool EditTextAtMark();

// As at every start.
void ShowTextLabels();

// After the document's title has changed. Editors of new objects go on in another document; those of its old objects
// close.
void FollowRenamedDocument(const std::string& oldTitle);
void FollowOtherDocument(const std::string& oldTitle);

// An open editor changes the icon where it is now.
void FollowMovedIcon(const IconRow& before, const IconRow& after);

// The shape as its open editor has it; null when there is none.
const ShapeRow* EditedShape();

// MAPNEWICONS and MAPNEWSHAPES: the objects of the tables that are still to be put on the map.
void PlaceNewIconsDialog();
void PlaceNewShapesDialog();

// The rest is for the editors themselves.

inline constexpr int kSourceField = 280, kObjectNameField = 150, kSaveButton = 278;

// The two templates of an editor, and the commands that are grey while it is open.
struct EditorKind {
    const char* newTemplate;
    const char* modifyTemplate;
    int newCommand;
    int editCommand;

    HWND Window() const;

    // Brings an open one back, also from drawing on the map. False when there is none.
    bool Raise() const;

    // For WM_INITDIALOG and WM_DESTROY.
    void Begin(HWND dialog) const;
    void End(HWND dialog) const;
};

// After the object was stored: OK closes the editor; the other button leaves it open for the next, with OK grey.
void FinishSaving(HWND dialog, int button);
void TellNotSaved(HWND dialog);

// The combo box of a new object's sources: its answer to kMsgAddSource and kMsgRemoveSource.
void UpdateSourceCombo(HWND dialog, UINT message, LPARAM lParam);

// Nothing, with the complaint, when the field is empty or the name cannot be stored there.
std::optional<std::string> RequiredSource(HWND dialog, int complaint);
std::optional<std::string> RequiredName(HWND dialog, const std::string& source, const char* complaint);

// Whoever makes an icon or a shape, or looks for one, wants to see it.
void ShowOverlayLayer();
