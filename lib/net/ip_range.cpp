#include "net/ip_range.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <string_view>

namespace
{

constexpr int HIGHEST_PORT = 65535;

bool take(std::string_view &text, char wanted)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    if (!text.starts_with(wanted))
        return false;
    text.remove_prefix(1);
    return true;
}

// The next number, at most `most`; a negative one is 0.
std::optional<int> take_number(std::string_view &text, int most)
{
    const bool is_negative = take(text, '-');
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    long long number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error == std::errc::invalid_argument || text.starts_with('-'))
        return {};
    text.remove_prefix(size_t(end - text.data()));
    if (is_negative)
        return 0;
    return error == std::errc::result_out_of_range || number > most ? most : int(number);
}

// How many of the four parts stand there; the others are 0.
int take_address(std::string_view &text, uint32_t &address)
{
    int parts = 0;
    for (std::optional<int> number; parts < 4 && (number = take_number(text, 255));) {
        address |= uint32_t(*number) << (24 - 8 * parts++);
        if (parts == 4 || !text.starts_with('.'))
            break;
        text.remove_prefix(1);
    }
    return parts;
}

std::string to_text(uint32_t address)
{
    return clv_strdup_printf("%u.%u.%u.%u", address >> 24, address >> 16 & 255, address >> 8 & 255,
                             address & 255);
}

uint64_t ports_of(const ip_range &range) { return uint64_t(range.last_port - range.first_port) + 1; }
uint64_t steps_of(const ip_range &range)
{
    return (uint64_t(range.last - range.first) + 1) * ports_of(range);
}

} // namespace

ip_range ip_range_get_ip_entry(const std::string &ip, const std::string &port)
{
    ip_range range{ip, port};
    std::string_view text = ip;
    if (take_address(text, range.first) == 4 && take(text, '-')) { // the last part of the end, or all of it
        uint32_t end = 0;
        range.last = take_address(text, end) == 4 ? end : (range.first & ~255u) | end >> 24;
    }
    range.last = std::max(range.first, range.last);

    text = port;
    range.first_port = take_number(text, HIGHEST_PORT).value_or(0);
    if (range.first_port == 0)
        range.first_port = range.last_port = 80;
    else
        range.last_port =
            std::max(range.first_port, take(text, '-') ? take_number(text, HIGHEST_PORT).value_or(0) : 0);
    return range;
}

std::vector<ip_range> ip_range_read_file(const char *path)
{
    std::vector<ip_range> ranges;
    if (const auto cfg = kvn_cfg_read(path))
        kvn_cfg_group_foreach(cfg->root, "IpPortList", [&ranges](kvn_cfg_item &group) {
            ranges.push_back(ip_range_get_ip_entry(kvn_cfg_id_get_str(group, "ip", ""),
                                                   kvn_cfg_id_get_str(group, "port", "")));
        });
    return ranges;
}

int ip_range_save_file(const char *path, const std::vector<ip_range> &ranges)
{
    std::string text = "/* do not edit */\nversion=0\nint hidden 1\ngroup  \"IpPortList\" {\n";
    for (int number = 0; const ip_range &range : ranges) {
        std::string ip = to_text(range.first), port = std::to_string(range.first_port);
        if (range.last != range.first)
            ip += " - " + (range.last >> 8 == range.first >> 8 ? std::to_string(range.last & 255)
                                                               : to_text(range.last));
        if (range.last_port != range.first_port)
            port += " - " + std::to_string(range.last_port);
        text += clv_strdup_printf(
            "  group \"IpPort%03d\" {\n    string ip   \"%s\"\n    string port  \"%s\"\n  }\n", number++,
            ip.c_str(), port.c_str());
    }
    if (replace_file(path, text + "}\n", 0666, REPLACE_PROTECTED) == REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "ip_range_save_file: ERROR write >%s< %s\n", path, strerror(errno));
    return 1;
}

ip_range_walk::ip_range_walk(std::vector<ip_range> ranges) : ranges_(std::move(ranges)) {}

std::optional<std::string> ip_range_walk::next()
{
    if (range_ == ranges_.size())
        return {};
    const ip_range &range = ranges_[range_];
    const uint64_t ports = ports_of(range);
    const std::string host = to_text(range.first + uint32_t(step_ / ports)) + ":" +
                             std::to_string(range.first_port + int(step_ % ports));
    if (++step_ == steps_of(range)) {
        step_ = 0;
        ++range_;
    }
    return host;
}

uint64_t ip_range_walk::count() const
{
    uint64_t all = 0;
    for (const ip_range &range : ranges_)
        all += steps_of(range);
    return all;
}
