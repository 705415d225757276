#include "net/wake_on_lan.h"

#include "config/kvn_env.h"
#include "foundation/log.h"
#include "platform/descriptor.h"

#include <arpa/inet.h>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <ifaddrs.h>
#include <memory>
#include <net/if.h>
#include <netinet/in.h>
#include <string>
#include <string_view>
#include <sys/socket.h>
#include <vector>

namespace
{

constexpr size_t MAC_DIGITS = 12;
constexpr uint16_t DISCARD_PORT = 9;

// Six bytes of ones, then the address sixteen times.
std::string magic_packet(std::string_view mac)
{
    std::string address, packet(6, '\xff');
    for (size_t at = 0; at < MAC_DIGITS; at += 2) {
        unsigned char byte = 0;
        std::from_chars(mac.data() + at, mac.data() + at + 2, byte, 16);
        address += static_cast<char>(byte);
    }
    for (int i = 0; i < 16; ++i)
        packet += address;
    return packet;
}

std::vector<in_addr> broadcast_addresses()
{
    std::vector<in_addr> found;
    ifaddrs *all = nullptr;
    if (getifaddrs(&all) != 0)
        return found;
    const std::unique_ptr<ifaddrs, void (*)(ifaddrs *)> owner(all, freeifaddrs);
    for (const ifaddrs *each = all; each; each = each->ifa_next)
        if (each->ifa_addr && each->ifa_addr->sa_family == AF_INET && each->ifa_flags & IFF_UP &&
            each->ifa_flags & IFF_BROADCAST && each->ifa_broadaddr)
            found.push_back(reinterpret_cast<const sockaddr_in *>(each->ifa_broadaddr)->sin_addr);
    return found;
}

} // namespace

bool wake_on_lan_mac_valid(const char *mac)
{
    const std::string_view digits = mac ? mac : "";
    return digits.size() == MAC_DIGITS && digits.find_first_not_of("0123456789abcdefABCDEF") == digits.npos;
}

std::string wake_on_lan_mac_of(const std::string &typed)
{
    std::string digits = typed;
    std::erase_if(digits, [](char c) { return strchr(":-. \t", c) != nullptr; });
    return wake_on_lan_mac_valid(digits.c_str()) ? digits : typed;
}

int wake_on_lan(const char *mac, const char *address)
{
    if (!wake_on_lan_mac_valid(mac)) {
        LogPrint(LOG_TIME, "wakeonlan: Invalid mac address was given. >%s<\n", mac ? mac : "");
        return WAKE_INVALID_MAC;
    }
    const std::string only = address ? address : kvn_env_cfg_get_str("KvnProperties.WakeOnLanAddress", "");
    in_addr wanted;
    const std::vector<in_addr> targets =
        inet_pton(AF_INET, only.c_str(), &wanted) == 1 ? std::vector{wanted} : broadcast_addresses();
    const descriptor out(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    const int on = 1;
    setsockopt(out.fd, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    const std::string packet = magic_packet(mac);
    bool sent = false;
    for (const in_addr &target : targets) {
        sockaddr_in to{};
        to.sin_family = AF_INET;
        to.sin_port = htons(DISCARD_PORT);
        to.sin_addr = target;
        const bool went =
            sendto(out.fd, packet.data(), packet.size(), 0, reinterpret_cast<const sockaddr *>(&to),
                   sizeof to) == ssize_t(packet.size());
        char text[INET_ADDRSTRLEN];
        LogPrint(LOG_TIME, "wakeonlan: packet for %s to %s: %s\n", mac,
                 inet_ntop(AF_INET, &target, text, sizeof text), went ? "sent" : strerror(errno));
        sent |= went;
    }
    if (!sent)
        LogPrint(LOG_TIME, "wakeonlan: ERROR no packet was sent\n");
    return sent ? WAKE_SENT : WAKE_NO_SOCKET;
}
