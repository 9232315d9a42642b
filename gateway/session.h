// What the files of this folder ask of each other.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "gateway/link.h"
#include "gateway/login.h"
#include "gateway/protocol.h"

// connecting.cpp

enum class LoginOutcome { Accepted, Refused, Failed };

// Told how a log-in ended and, unless it was accepted, why. It may
// run inside a packet handler, so it must not wait for the operator.
using LoginListener = std::function<void(LoginOutcome outcome, const std::string& text)>;

// Finds the server, connects and logs in, without holding up the program.
void BeginLogin(const GatewayIdentity& identity, LoginListener listener);
// Gives that up; the listener is not told.
void CancelLogin();
void HandleLoginAnswer(std::string_view packet);

// login.cpp

constexpr char kLoginLog[] = "LogInInfo.txt";

struct LoginAnswer {
    uint32_t level = 0;
    bool administrator = false;
    uint32_t switches = 0;
};

void StartGatewayLogin(const GatewayIdentity& identity, const LoginAnswer& answer, bool automatic);
// Ends a log-in whose link is gone. False when the operator was logging out anyway.
bool AbandonGatewayLogin();
// Logs out, or ends the work that a lost link has paused. False when the operator would rather stay.
bool EndWork();
// The menu's "Save changes on the server".
void SaveWorkOnServer();

// kept_work.cpp

// The link is lost. The operator's work is paused until somebody logs in, or he logs out.
void PauseWork();
bool IsWorkPaused();
// What ends with it; empty when nothing does.
std::string UnfinishedWorkText();
void ForgetWork();

// windows/accounts.cpp

// When the answer to a new password was lost with the link, either may hold. Puts the other one into gGatewayIdentity;
// false when there is none.
bool TryOtherPassword();
// The log-in was accepted, and so tells which of them holds.
void SettlePassword();

// login_dialog.cpp

inline HWND gLoginDialog = nullptr;
void ShowLoginDialog();
INT_PTR GatewayLoginDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
