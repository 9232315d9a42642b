// The way from a server's name to an accepted log-in, and going it again after the link was lost.
#include <optional>
#include <utility>

#include "gateway/link_loss.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "model/network_config.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr DWORD kStageTimeoutMs = 10000;
constexpr DWORD kRetryMs = 30000;
constexpr char kLoggedOff[] = "Logged off Automatic by gateway";

struct Attempt {
    enum Stage { FindingHost, Connecting, AwaitingAnswer };

    GatewayIdentity identity;
    LoginListener listener;
    bool automatic = false;
    std::shared_ptr<const HostLookup> host = LookUpHost(identity.host);
    SOCKET socket = INVALID_SOCKET;  // until it is connected and becomes the link
    Stage stage = FindingHost;
    DWORD stageStart = GetTickCount();
};

std::optional<Attempt> gAttempt;
std::optional<DWORD> gRetryWaitStart;  // set while the log-in is to come back by itself
DWORD gLostAt = 0;

void Fail(LoginOutcome outcome, const std::string& text) {
    const LoginListener listener = gAttempt->listener;
    CancelLogin();
    listener(outcome, text);
}

void FailUnreachable() {
    Fail(LoginOutcome::Failed, Translate("The server cannot be reached. Check its address and port."));
}

void EnterStage(Attempt::Stage stage) {
    gAttempt->stage = stage;
    gAttempt->stageStart = GetTickCount();
}

SocketAddress ServerAddress() {
    return {*gAttempt->host->address, gAttempt->identity.port ? gAttempt->identity.port : kDefaultGatewayPort};
}

void Connect() {
    if (!gAttempt->host->address) return Fail(LoginOutcome::Failed, Translate("No server of this name was found."));
    gAttempt->socket = OpenTcpSocket();
    if (!StartConnect(gAttempt->socket, ServerAddress())) return FailUnreachable();
    EnterStage(Attempt::Connecting);
}

void SendLogin() {
    gNetworkConfig.gatewayAddress = ServerAddress();
    SaveNetworkConfig();
    const SOCKET socket = std::exchange(gAttempt->socket, INVALID_SOCKET);
    OpenGatewayLink(socket);
    const GatewayIdentity& identity = gAttempt->identity;
    ByteWriter body;
    body.Text(identity.organisation, kOrganisationField).Text(identity.user, kNameField);
    SendPacket(Packet(PacketType::Login, body.Text(identity.password, kPasswordField)));
    FlushGatewaySocket();
    EnterStage(Attempt::AwaitingAnswer);
}

void AdvanceAttempt() {
    if (gAttempt->stage == Attempt::FindingHost && gAttempt->host->done) Connect();
    if (gAttempt && gAttempt->stage == Attempt::Connecting) {
        const ConnectResult result = ConnectState(gAttempt->socket);
        if (result == ConnectResult::Failed) return FailUnreachable();
        if (result == ConnectResult::Connected) SendLogin();
    }
    if (gAttempt && GetTickCount() - gAttempt->stageStart >= kStageTimeoutMs)
        Fail(LoginOutcome::Failed, Translate("The server does not answer."));
}

void ReportProgress(const std::string& text) {
    PostIncomingMessage(text, kTransientMessage);
    ShowLinkLossProgress(text);
}

void Retry() {
    gRetryWaitStart = GetTickCount();
    ReportProgress("Retrying login to the gateway...");
    const auto listener = [](LoginOutcome outcome, const std::string& text) {
        if (outcome != LoginOutcome::Refused) return;
        if (TryOtherPassword()) return void(gRetryWaitStart = GetTickCount() - kRetryMs);
        // Until the server has noticed the loss, it may hold the operator for logged in. Later the refusal stands.
        if (GetTickCount() - gLostAt >= 2 * kSilenceMs) gRetryWaitStart.reset();
        ReportProgress(text);
    };
    gAttempt = Attempt{gGatewayIdentity, listener, true};
}

void ReconnectLater() {
    gRetryWaitStart = gLostAt = GetTickCount();
    ShowLinkLoss(kLoggedOff);
}

// The link has closed, for whatever reason but a log-out.
void HandleLinkLoss() {
    PostIncomingMessage(kLoggedOff, kTransientMessage);
    if (gAttempt) {
        Fail(LoginOutcome::Failed, Translate("The server has closed the connection."));
    } else if (gGatewayLoggedIn && AbandonGatewayLogin()) {
        ReconnectLater();
    }
}

}  // namespace

void BeginLogin(const GatewayIdentity& identity, LoginListener listener) {
    CancelLogin();
    gAttempt = Attempt{identity, std::move(listener)};
    AdvanceAttempt();
}

void CancelLogin() {
    if (!gAttempt) return;
    if (gAttempt->socket != INVALID_SOCKET) closesocket(gAttempt->socket);
    gAttempt.reset();
    CloseGatewayLink();
}

void HandleLoginAnswer(std::string_view packet) {
    if (!gAttempt) return;
    ByteReader body = PacketBody(packet);
    const bool refused = body.U8() != 0;
    const LoginAnswer answer{body.U32(), body.U8() != 0, body.U32()};
    if (refused) {
        constexpr size_t kLongestReason = 500;
        const std::string reason = body.CString().substr(0, kLongestReason);
        return Fail(LoginOutcome::Refused, reason.empty() ? "User name or Password not found!!!" : reason);
    }
    const Attempt attempt = *std::exchange(gAttempt, std::nullopt);
    gRetryWaitStart.reset();
    StartGatewayLogin(attempt.identity, answer, attempt.automatic);
    attempt.listener(LoginOutcome::Accepted, "");
}

bool LogoutFromGateway() {
    if (IsWorkPaused()) {
        gRetryWaitStart.reset();
        CancelLogin();
        ClearLinkLoss();
    }
    const bool loggedOut = EndWork();
    if (!loggedOut && !gGatewayLoggedIn) ReconnectLater();
    return loggedOut;
}

void HandleGatewayEvent(int event) {
    if (!HandleLinkEvent(event)) HandleLinkLoss();
}

void GatewayTick() {
    if (!LinkTick()) HandleLinkLoss();
    const bool retryDue = gRetryWaitStart && GetTickCount() - *gRetryWaitStart >= kRetryMs;
    if (retryDue && !gAttempt && !gLoginDialog && gAutoReconnect == kOptionOn && gManualConnection != kOptionOn)
        Retry();
    if (gAttempt) AdvanceAttempt();
}
