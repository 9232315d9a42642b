// Logging in to the gateway server and out again.
#pragma once

// Saves the operator's work, offers to send the changed files, waits until the server has them, and ends the log-in.
// Does nothing while nobody is logged in.
void LogoutFromGateway();

// The same before the program quits.
void HandleGatewayLogout();

// Returns the program to its logged-out state.
void EndGatewayLogin();
