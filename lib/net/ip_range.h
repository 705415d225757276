#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Where to look for scanners: addresses from the first to the last, and on each the ports.

struct ip_range {
    std::string ip, port; // as the user has written them: "192.0.2.3 - 5", "8080-8090"
    uint32_t first = 0, last = 0;
    int first_port = 80, last_port = 80;
};
// Reads what the user has written. Numbers that are too large become the largest; what is missing is 0, and
// an empty port 80.
ip_range ip_range_get_ip_entry(const std::string &ip, const std::string &port);

// The file "ip-range.kvn-cfg" among the scanners' definitions. A missing one has no ranges.
std::vector<ip_range> ip_range_read_file(const char *path);
int ip_range_save_file(const char *path, const std::vector<ip_range> &ranges); // 0, or 1: not written

// All of them one after the other, as "192.0.2.3:8080".
class ip_range_walk
{
public:
    explicit ip_range_walk(std::vector<ip_range> ranges);
    std::optional<std::string> next();
    uint64_t count() const; // of all

private:
    const std::vector<ip_range> ranges_;
    size_t range_ = 0;
    uint64_t step_ = 0; // within it
};
