#pragma once

#include <string>

// Wakes a scanner with the usual packet: it goes to UDP port 9 of every network that this machine is on, or
// only to `address`, or else to the one in the setting "KvnProperties.WakeOnLanAddress".

enum wake_on_lan_result : int {
    WAKE_SENT = 0,
    WAKE_INVALID_MAC = 1, // it needs 12 hexadecimal digits, without separators
    WAKE_NO_SOCKET = 3,   // nothing could be sent
};
int wake_on_lan(const char *mac, const char *address = nullptr);
bool wake_on_lan_mac_valid(const char *mac);
// The digits alone: labels and routers write "00:11:22-33..". What is no such address stays as it is.
std::string wake_on_lan_mac_of(const std::string &typed);
