#include "scanner/device_finder.h"

#include "net/reply_server.h"
#include "net/wake_on_lan.h"
#include "platform/gui_call.h"
#include "scanner_sim.h"

#include <glib.h>
#include <gmock/gmock.h>

using namespace testing;
using namespace std::chrono_literals;

namespace
{

// The packets that wake machines, as one of them hears them.
class sleeper
{
public:
    static constexpr const char *ADDRESS = "127.0.0.9"; // where no other test sends any

    sleeper()
    {
        sockaddr_in here{};
        here.sin_family = AF_INET;
        here.sin_port = htons(9);
        here.sin_addr.s_addr = inet_addr(ADDRESS);
        const timeval patience{2, 0};
        setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        hears = bind(socket_, reinterpret_cast<sockaddr *>(&here), sizeof here) == 0;
    }
    ~sleeper() { close(socket_); }
    std::string next() const
    {
        char packet[1000];
        const ssize_t size = recv(socket_, packet, sizeof packet, 0);
        return {packet, size < 0 ? 0 : size_t(size)};
    }
    bool hears; // the port belongs to root

private:
    int socket_ = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
};

class finder : public Test
{
protected:
    finder() { gui_call_begin(); }

    template <class Condition>
    bool wait_until(Condition condition)
    {
        for (const auto end = std::chrono::steady_clock::now() + 60s;
             !condition() && std::chrono::steady_clock::now() < end;)
            if (!g_main_context_iteration(nullptr, FALSE))
                std::this_thread::sleep_for(1ms);
        return condition();
    }
    bool search(const std::string &ip, const std::string &port, bool refresh)
    {
        found.search({ip_range_get_ip_entry(ip, port)}, refresh);
        return wait_until([this] { return !found.is_searching(); });
    }
    bool idle()
    {
        return std::ranges::none_of(found.devices(),
                                    [](const found_device &each) { return each.task != nullptr; });
    }
    bool run(const std::string &id, device_action action, const std::string &firmware = {})
    {
        EXPECT_EQ(found.start({id}, action, firmware), 0);
        return wait_until([this] { return idle(); });
    }
    void add(const char *id, const std::string &host, const char *mac = "")
    {
        kvn_scanner_cfg scanner;
        scanner.id = id;
        scanner.name = "Lesesaal";
        scanner.host = host;
        scanner.mac = mac;
        kvn_scanner_cfg_write_file(scanner, folder.path().c_str());
        found.load();
    }
    kvn_scanner_cfg stored(const char *id) { return kvn_scanner_cfg_read_file(folder.path().c_str(), id); }

    const temp_folder folder, other;
    device_finder found{folder.path(), other / "undo", [] {}};
};

} // namespace

TEST_F(finder, finds_names_and_refreshes)
{
    const scanner_sim one({"-hostname", "dravex-0011223344aa"}), two({"-hostname", "dravex-0011223344bb"}),
        evil({"-hostname", "x-../../evil12"});
    for (const scanner_sim *each : {&one, &two, &evil})
        ASSERT_TRUE(search("127.0.0.1", std::to_string(each->port()), true));
    ASSERT_EQ(found.devices().size(), 2u);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 2);
    EXPECT_EQ(stored("0011223344aa").host, one.address());
    EXPECT_GT(stored("0011223344aa").last_on_time, 0u);
    EXPECT_EQ(found.devices()[1].power, found_device::ON);

    // The user's own name and address stay, in his own file, and nothing that he has written goes.
    found.load();
    add("0123456789", two.address(), "0011223344bb");
    std::filesystem::remove(folder / "0011223344bb");
    found.load();
    std::ofstream(folder / "0123456789", std::ios::app) << "string remark \"third floor\"\n"; // by another
    ASSERT_TRUE(search("127.0.0.1", std::to_string(two.port()), false));
    EXPECT_EQ(stored("0123456789").last_on_time, 0u) << "a search only adds";
    ASSERT_TRUE(run("0123456789", DEVICE_REFRESH));
    EXPECT_EQ(found.devices().size(), 2u);
    EXPECT_EQ(stored("0123456789").name, "Lesesaal");
    EXPECT_EQ(stored("0123456789").hostname, "dravex-0011223344bb");
    EXPECT_THAT(read_text(folder / "0123456789"), HasSubstr("third floor"));
}

TEST_F(finder, leaves_a_definition_to_the_scanner_that_has_taken_it_over)
{
    const scanner_sim repaired({"-hostname", "dravex-0011223344aa"});
    add("0011223344aa", "192.0.2.7", "0011223344bb"); // its successor
    for (const bool refresh : {false, true})
        ASSERT_TRUE(search("127.0.0.1", std::to_string(repaired.port()), refresh));
    EXPECT_EQ(stored("0011223344aa").host, "192.0.2.7");
    ASSERT_EQ(found.devices().size(), 2u);
    EXPECT_EQ(found.devices()[1].scanner.mac, "0011223344aa");
    EXPECT_EQ(stored(found.devices()[1].scanner.id.c_str()).host, repaired.address());
}

TEST_F(finder, knows_a_scanner_that_was_off_when_it_was_defined)
{
    const scanner_sim scanner({"-hostname", "dravex-0011223344aa"});
    add("0123456789", scanner.address());
    for (const bool refresh : {false, true})
        ASSERT_TRUE(search("127.0.0.1", std::to_string(scanner.port()), refresh));
    EXPECT_EQ(found.devices().size(), 1u);
    EXPECT_EQ(stored("0123456789").mac, "0011223344aa");
    EXPECT_EQ(stored("0123456789").name, "Lesesaal");
}

TEST_F(finder, takes_no_other_machine_for_a_scanner)
{
    reply_server router([](const std::string &) {
        return "HTTP/1.0 200 OK\r\nContent-Type: text/html\r\n\r\n<html>Login</html>";
    });
    add("a", router.address());
    ASSERT_TRUE(run("a", DEVICE_REFRESH));
    EXPECT_EQ(found.devices()[0].power, found_device::OFF);
}

TEST_F(finder, asks_a_second_address_for_nothing_but_information)
{
    reply_server second([](const std::string &) {
        return "HTTP/1.0 200 OK\r\nContent-Type: text/plain\r\n\r\nhostname: x-0011223344ab\nStatus: OK\n";
    });
    std::string address = second.address();
    address.replace(address.find(':'), 1, "%3a");
    for (const std::string &told : {address + "/cgi/shutdown?1+", address}) {
        reply_server scanner([&told](const std::string &) {
            return "HTTP/1.0 200 OK\r\nContent-Type: text/plain\r\n\r\nhostname: x-0011223344aa\nip2: " +
                   told + "\nStatus: OK\n";
        });
        add("a", scanner.address());
        ASSERT_TRUE(run("a", DEVICE_REFRESH));
    }
    EXPECT_THAT(second.requests(), ElementsAre("GET /cgi/drxinfo HTTP/1.0"));
    EXPECT_EQ(stored("a").mac2, "0011223344ab");
}

TEST_F(finder, works_on_both_addresses_and_says_what_became_of_it)
{
    scanner_sim scanner, second;
    add("a", scanner.address());
    EXPECT_EQ(found.start({"a"}, DEVICE_SHUTDOWN), 1) << "nobody knows whether it is on";
    ASSERT_TRUE(run("a", DEVICE_REFRESH));
    kvn_scanner_cfg both = stored("a");
    both.ip2 = second.address();
    kvn_scanner_cfg_write_file(both, folder.path().c_str());
    found.load();

    ASSERT_TRUE(run("a", DEVICE_UPDATE_REBOOT, folder / "missing.zip"));
    EXPECT_EQ(found.devices()[0].status, "Upload firmware failed");
    for (const scanner_sim *each : {&scanner, &second})
        EXPECT_THAT(each->requests(), Not(Contains(HasSubstr("/cgi/shutdown")))) << "with half a firmware";
    ASSERT_TRUE(run("a", DEVICE_UPDATE_REBOOT, other.file("firmware.zip", std::string(100'000, 'x'))));
    EXPECT_EQ(found.devices()[0].status, "Upload firmware success");
    for (const scanner_sim *each : {&scanner, &second}) {
        EXPECT_THAT(each->requests(), Contains("POST /cgi/upload"));
        EXPECT_THAT(each->requests(), Contains(AllOf(HasSubstr("/cgi/shutdown"), HasSubstr("+reboot"))));
    }
    ASSERT_TRUE(run("a", DEVICE_SHUTDOWN));
    EXPECT_EQ(found.devices()[0].power, found_device::OFF);
    for (scanner_sim *each : {&scanner, &second}) // it answers until it is off
        EXPECT_EQ(each->stop(), 0) << "it was still on";
    ASSERT_TRUE(run("a", DEVICE_REFRESH));
    EXPECT_EQ(found.devices()[0].power, found_device::OFF);
}

TEST_F(finder, leaves_no_session_behind_when_it_is_stopped)
{
    device_task *running = nullptr;
    reply_server scanner([&](const std::string &request) {
        if (request.find("shutdown") != request.npos)
            running->stop();
        return reply("ID: 1\nStatus: OK\n");
    });
    for (const bool has_two : {false, true}) {
        kvn_scanner_cfg cfg;
        cfg.host = has_two ? "127.0.0.1:1" : scanner.address();
        cfg.ip2 = has_two ? scanner.address() : "";
        device_task task(DEVICE_SHUTDOWN, cfg, "");
        running = &task;
        task.run();
        drx_end_sessions();
        EXPECT_EQ(scanner.requests().back(), "GET /cgi/drxclose?1 HTTP/1.0") << has_two;
    }
}

TEST_F(finder, wakes_a_scanner_and_waits_for_it)
{
    int port;
    {
        const scanner_sim asleep;
        port = asleep.port();
    }
    add("a", "127.0.0.1:" + std::to_string(port), "00aabbccddEE");
    for (const bool wakes : {false, true}) {
        found.start({"a"}, DEVICE_WAKE_UP);
        EXPECT_EQ(found.devices()[0].status_text(), "Wait for wakeup");
        wait_until([begin = std::chrono::steady_clock::now()] {
            return std::chrono::steady_clock::now() - begin > 300ms; // it has been asked once
        });
        EXPECT_FALSE(idle());
        std::optional<scanner_sim> awake;
        if (wakes)
            awake.emplace(std::vector<std::string>{"-port", std::to_string(port)});
        else
            found.stop({"a"});
        ASSERT_TRUE(wait_until([this] { return idle(); }));
        EXPECT_EQ(found.devices()[0].status, wakes ? "Wakeup success" : "Wakeup timeout, try again");
    }
}

TEST(wake_on_lan, sends_the_address_sixteen_times)
{
    EXPECT_EQ(wake_on_lan("00:11:22:33:44:55"), WAKE_INVALID_MAC);
    EXPECT_EQ(wake_on_lan("00112233445"), WAKE_INVALID_MAC);
    const sleeper machine;
    if (!machine.hears)
        GTEST_SKIP() << "port 9 cannot be used";
    ASSERT_EQ(wake_on_lan("00aabbCCDD0e", sleeper::ADDRESS), WAKE_SENT);
    std::string expected(6, '\xff');
    for (int i = 0; i < 16; ++i)
        expected += std::string("\x00\xaa\xbb\xcc\xdd\x0e", 6);
    EXPECT_EQ(machine.next(), expected);
}

TEST_F(finder, gives_a_removed_definition_back)
{
    add("a", "192.0.2.1");
    add("b", "192.0.2.2");
    found.set_quick_select("b", true);
    kvn_scanner_cfg other_one = stored("a"); // another program offers it, too
    other_one.quick_select_combo = true;
    kvn_scanner_cfg_write_file(other_one, folder.path().c_str());
    EXPECT_TRUE(found.save_quick_list());
    EXPECT_THAT(read_text(folder / "scanner-list.kvn-cfg"), AllOf(HasSubstr("\"a\""), HasSubstr("\"b\"")));
    EXPECT_TRUE(found.remove("a"));
    EXPECT_TRUE(found.remove("b"));
    EXPECT_THAT(found.devices(), IsEmpty());
    const std::string id = found.undo();
    EXPECT_EQ(id.size(), 10u);
    EXPECT_EQ(stored(id.c_str()).host, "192.0.2.2");
    EXPECT_FALSE(found.can_undo());
}

TEST_F(finder, gives_up_silent_scanners_when_it_is_stopped)
{
    reply_server silent([](const std::string &) { return ""; });
    const std::string address = silent.address();
    add("a", address);
    found.start({"a"}, DEVICE_REFRESH);
    found.search({ip_range_get_ip_entry("127.0.0.1-200", address.substr(address.find(':') + 1))}, true);
    std::this_thread::sleep_for(100ms);
    found.stop_search();
    found.stop({"a"});
    EXPECT_TRUE(wait_until([this] { return !found.is_searching() && idle(); }));
    EXPECT_EQ(found.devices()[0].power, found_device::NOT_ASKED) << "it was not given the time to answer";
}
