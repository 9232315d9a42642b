// What happens at each event of the main window, in this order: the one place where the program's parts meet.
#pragma once

// While the main window is created and the progress window is up; the panels do not exist yet.
void LoadMapData();

// The main window is shown, with its panels. The message loop runs next.
void FinishStart();

// Every 50 ms, also while a dialog is open; and every second.
void OnTick();
void OnSecond();

// Gateway and unit sockets, as the system reports them.
void OnSocket(int socket, int event);

// Mouse clicks on the map, after they have moved the marked point. True when a menu was shown.
void OnLeftClick();
bool OnRightClick();
void OnDoubleClick();

// "Edit the selected item".
void EditItemAtMark();

// The operator leaves; the main window still exists. Then it is gone.
void OnQuit();
void OnShutdown();
