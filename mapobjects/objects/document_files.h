// The three databases of the object document: icons, shapes and texts.
#pragma once

void OpenObjectDatabases();
// Offers to save each that was changed.
void CloseObjectDatabases();

// The buttons follow the menu, which is grey without a log-in.
void EnableObjectButtons();
