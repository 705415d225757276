#include "net/ip_range.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

std::vector<std::string> hosts(const std::string &ip, const std::string &port)
{
    ip_range_walk walk({ip_range_get_ip_entry(ip, port)});
    std::vector<std::string> all;
    while (all.size() < 10)
        if (const auto host = walk.next())
            all.push_back(*host);
        else
            break;
    return all;
}

} // namespace

TEST(ip_range, reads_what_users_write)
{
    const struct {
        const char *ip, *port;
        std::vector<std::string> hosts;
    } CASES[] = {
        {"192.0.2.3", "80", {"192.0.2.3:80"}},
        {" 192.0.2.3 - 5",
         "8080-8081",
         {"192.0.2.3:8080", "192.0.2.3:8081", "192.0.2.4:8080", "192.0.2.4:8081", "192.0.2.5:8080",
          "192.0.2.5:8081"}},
        {"192.0.2.300", "", {"192.0.2.255:80"}},
        {"192.0.2.254-300", "0-90", {"192.0.2.254:80", "192.0.2.255:80"}},
        {"192.0.2.9 - 3", "81 - 7", {"192.0.2.9:81"}},
        {"192.0.2.8 - 192.0.2.9", "80", {"192.0.2.8:80", "192.0.2.9:80"}},
        {"192.0.2.255-192.0.3.0", "80", {"192.0.2.255:80", "192.0.3.0:80"}},
        {"192.0.2", "80", {"192.0.2.0:80"}},
        {"255.255.255.255", "65534-99999", {"255.255.255.255:65534", "255.255.255.255:65535"}},
        {"scanner", "x", {"0.0.0.0:80"}},
    };
    for (const auto &one : CASES)
        EXPECT_EQ(hosts(one.ip, one.port), one.hosts) << one.ip << " " << one.port;
    EXPECT_EQ(ip_range_walk({ip_range_get_ip_entry("10.0.0.0-255", "1-65535")}).count(), 256u * 65535);
}

TEST(ip_range, comes_back_from_its_file)
{
    const temp_folder folder;
    const std::string path = folder / "ip-range.kvn-cfg";
    EXPECT_THAT(ip_range_read_file(path.c_str()), IsEmpty());
    ASSERT_EQ(ip_range_save_file(path.c_str(), {ip_range_get_ip_entry("192.0.2.3-5", "8080-8090"),
                                                ip_range_get_ip_entry("192.0.2.9", ""),
                                                ip_range_get_ip_entry("192.0.2.9-192.0.3.1", "")}),
              0);
    EXPECT_EQ(read_text(path), R"(/* do not edit */
version=0
int hidden 1
group  "IpPortList" {
  group "IpPort000" {
    string ip   "192.0.2.3 - 5"
    string port  "8080 - 8090"
  }
  group "IpPort001" {
    string ip   "192.0.2.9"
    string port  "80"
  }
  group "IpPort002" {
    string ip   "192.0.2.9 - 192.0.3.1"
    string port  "80"
  }
}
)");
    const auto ranges = ip_range_read_file(path.c_str());
    ASSERT_EQ(ranges.size(), 3u);
    EXPECT_EQ(ranges[0].port, "8080 - 8090");
    EXPECT_EQ(ip_range_walk(ranges).count(), 3u * 11 + 1 + 249);
}
