// Fills the rows of routes, bus lines and schedules in the program's tables.
#pragma once

void RegisterRoutes();

// Its parts, each in the file of what it registers.
void RegisterRouteLoad();
void RegisterSelections();
void RegisterRouteChoice();
void RegisterSelectionList();
void RegisterUnitChoice();
void RegisterScheduleAdherence();
void RegisterServerDialogs();
void RegisterShownRoutes();
void RegisterLineDiagram();

void RegisterRouteTables();
void RegisterSignInfo();

void RegisterRouteInfoWindow();
