// Asks the kernel whose socket the other end of a local connection is.
#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "platform/socket.h"

namespace {

std::optional<inet_diag_msg> DescribeSocket(const sockaddr_in& local, const sockaddr_in& remote) {
    struct {
        nlmsghdr header;
        inet_diag_req_v2 body;
    } question{};
    question.header = {.nlmsg_len = sizeof question, .nlmsg_type = SOCK_DIAG_BY_FAMILY, .nlmsg_flags = NLM_F_REQUEST};
    question.body.sdiag_family = AF_INET;
    question.body.sdiag_protocol = IPPROTO_TCP;
    question.body.idiag_states = ~0u;
    question.body.id = {.idiag_sport = local.sin_port,
                        .idiag_dport = remote.sin_port,
                        .idiag_src = {local.sin_addr.s_addr},
                        .idiag_dst = {remote.sin_addr.s_addr},
                        .idiag_cookie = {INET_DIAG_NOCOOKIE, INET_DIAG_NOCOOKIE}};
    struct {
        nlmsghdr header;
        inet_diag_msg body;
    } answer{};

    // The kernel has answered by the time send returns; what follows the record is not needed.
    const int kernel = socket(AF_NETLINK, SOCK_DGRAM | SOCK_CLOEXEC, NETLINK_SOCK_DIAG);
    if (kernel < 0) return {};
    const bool answered = send(kernel, &question, sizeof question, 0) == sizeof question &&
                          recv(kernel, &answer, sizeof answer, MSG_DONTWAIT) == sizeof answer;
    close(kernel);
    return answered && answer.header.nlmsg_type == SOCK_DIAG_BY_FAMILY ? std::optional(answer.body) : std::nullopt;
}

}  // namespace

bool IsPeerOwnAccount(SOCKET connection) {
    sockaddr_in here{}, there{};
    socklen_t size = sizeof here;
    if (getsockname(connection, reinterpret_cast<sockaddr*>(&here), &size) != 0) return false;
    if (getpeername(connection, reinterpret_cast<sockaddr*>(&there), &size) != 0) return false;
    const auto peer = DescribeSocket(there, here);
    // A socket that its program has closed has no inode and reads as root's; a listener has no far port.
    return peer && peer->idiag_inode != 0 && peer->id.idiag_dport == here.sin_port && peer->idiag_uid == geteuid();
}
