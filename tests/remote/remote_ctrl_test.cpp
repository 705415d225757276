/*
 * Tests a server that works registered objects by text statements over a connection, and the
 * client for it. A peer stands for the other end: it sends statements and reads as much of the
 * answer as a test expects. The objects made by the fixture note their calls in a shared list, so
 * tests can compare what was answered with what was done. Later tests cover who may connect, how
 * connections end and on which thread objects run.
 */
#include "other_machine.h"
#include "other_user.h"
#include "own_port.h"

#include "net/clv_inet.h"
#include "platform/gui_call.h"
#include "remote/kvn_remote_ctrl.h"

#include <arpa/inet.h>
#include <atomic>
#include <cstring>
#include <glib.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <thread>

using namespace std::chrono_literals;
using namespace std::string_literals;
using testing::ElementsAre;

namespace
{

// The peer of a server.
class peer
{
public:
    explicit peer(uint16_t port) : inet_("127.0.0.1", port)
    {
        // Tries until the server listens, so a test need not wait for the start itself; without a
        // server it would not return.
        while (clv_inet_connect(inet_) != CLV_INET_OK) // it is starting
            std::this_thread::sleep_for(1ms);
        inet_.receive_timeout = 60s;
    }

    void say(std::string_view text) { clv_inet_snd(inet_, text); }
    // So much of the answer as is expected; less at its end.
    std::string hear(size_t size)
    {
        // A block may end inside an answer or hold more than one. What goes beyond size stays in
        // heard_: of "RET g 6;RET g 7;", hear(8) takes the first half and the next call the
        // second.
        while (heard_.size() < size) {
            const std::string_view block = clv_inet_rec(inet_);
            if (block.empty())
                break;
            heard_ += block;
        }
        std::string answer = heard_.substr(0, size);
        heard_.erase(0, size);
        return answer;
    }

private:
    clv_inet inet_;
    std::string heard_;
};

class remote_ctrl_test : public testing::Test
{
protected:
    // Calls are noted by id and value, so two combo entries with the id m appear as ma and mb. The
    // set function returns an empty text, which the server answers with the id and "RET default
    // OK;", while the get function gives the whole answer. The fixture is the owner by which
    // remote_ctrl_rem_obj_all finds the objects.
    remote_ctrl_obj object(const char *id, int kind, const char *value = "")
    {
        const std::string name = std::string(id) + value;
        return {id,
                kind,
                this,
                [this, name](int code, const char *text) {
                    called.push_back(name + " " + std::to_string(code) +
                                     (text ? " " + std::string(text) : ""));
                    return "";
                },
                [name](int code) { return "RET " + name + " " + std::to_string(code) + ";"; },
                value};
    }

    const uint16_t port = own_port();
    std::vector<std::string> called;
};

} // namespace

TEST_F(remote_ctrl_test, statements_work_the_registered_objects)
{
    std::string errors;
    auto server = remote_ctrl_server_new(
        port, {.known_hosts = {},
               .stop = [&] { called.push_back("stop"); },
               .error = [&](int code, const char *text) { errors += text + std::to_string(code); }});
    for (const auto &each : {object("t", REMOTE_TOGGLE), object("r", REMOTE_RADIO),
                             object("b", REMOTE_BUTTON), object("e", REMOTE_ENTRY), object("g", REMOTE_RANGE),
                             object("m", REMOTE_COMBO, "a"), object("m", REMOTE_COMBO, "b")})
        remote_ctrl_add_obj(*server, each);
    remote_ctrl_add_obj(*server, {"none", REMOTE_ENTRY, nullptr, nullptr, nullptr, ""});
    ASSERT_EQ(remote_ctrl_start(*server), 0);
    EXPECT_EQ(remote_ctrl_start(*server), 4);

    // The number in a call tells what was asked: 0 a text, 1 and 2 up and down, 3 and 4 on and
    // off, 5 a press; for get, 6 is the plain form, 7 list, 8 minmax and 9 state. A combo value
    // that no object has, like c, goes to the first object with that id, here ma.
    constexpr struct {
        const char *statement, *call, *answer;
    } CASES[] = {
        {"set toggle \"t\" on;", "t 3", "tRET default OK;"},
        {"set toggle \"t\" off;", "t 4", "tRET default OK;"},
        {"set radio \"r\"\n on ;", "r 3", "rRET default OK;"},
        {"set button \"b\";", "b 5", "bRET default OK;"},
        {"set entry \"e\" \"a \\\"b\\\" ü\";", "e 0 a \"b\" ü", "eRET default OK;"},
        {"set range \"g\" up;", "g 1", "gRET default OK;"},
        {"set range \"g\" down;", "g 2", "gRET default OK;"},
        {"set combo \"m\" \"b\";", "mb 0 b", "mRET default OK;"},
        {"set combo \"m\" \"c\";", "ma 0 c", "mRET default OK;"},
        {"get range \"g\";", "", "RET g 6;"},
        {"get range \"g\" list;", "", "RET g 7;"},
        {"get range \"g\" minmax;", "", "RET g 8;"},
        {"get toggle \"t\" state;", "", "RET t 9;"},
        {"set toggle \"not \\\"here\" on;", "", "error \"not \\\"here\" 4;"},
        {"set entry \"none\" \"x\";", "", "noneERROR \"x\" 3;"},
        {"get entry \"none\";", "", "ERROR \"no function\" 3;"},
        // What is no whole statement of ours is passed over, up to the next one.
        {"set toggle \"t\" 5; ; nop; ret toggle \"t\" on; RET default OK; set \"t\" on; set button \"b\";",
         "b 5", "bRET default OK;"},
        {"set toggle \"t\" maybe set button \"b\";", "b 5", "bRET default OK;"},
        {"error \"their trouble\" 3; get range \"g\";", "", "RET g 6;"},
        {"stop; get range \"g\";", "stop", "RET g 6;"},
    };
    peer with(port);
    for (const auto &[statement, call, answer] : CASES) {
        called.clear();
        with.say(statement);
        // Hear the answer before looking at called, since the object has been worked by then. One
        // connection serves all cases, so bytes left over from one would spoil the next.
        EXPECT_EQ(with.hear(strlen(answer)), answer) << statement;
        EXPECT_EQ(called, *call ? std::vector<std::string>{call} : std::vector<std::string>{}) << statement;
    }
    // Only the peer's error statement reaches the handler; the errors that the server itself
    // answers with do not.
    EXPECT_EQ(errors, "their trouble3");

    EXPECT_EQ(remote_ctrl_send(*server, "set toggle \"x\" on;"), 0);
    EXPECT_EQ(with.hear(18), "set toggle \"x\" on;");
    // With the owner's objects gone the id is unknown, which is error 4.
    remote_ctrl_rem_obj_all(*server, this);
    with.say("set toggle \"t\" on;");
    EXPECT_EQ(with.hear(12), "error \"t\" 4;");
}

// The browser sends what any page wants it to, behind a head of its own.
TEST_F(remote_ctrl_test, no_web_page_works_the_windows)
{
    auto server = remote_ctrl_server_new(port, {});
    remote_ctrl_add_obj(*server, object("b", REMOTE_BUTTON));
    remote_ctrl_start(*server);
    for (const char *head : {"POST / HTTP/1.1\r\nHost: localhost\r\nContent-Type: text/plain\r\n\r\n",
                             "GET /?;stop; HTTP/1.1\r\n\r\n", "PUT /a HTTP/1.1\r\n\r\n"}) {
        peer browser(port);
        browser.say(std::string(head) + "set button \"b\";");
        EXPECT_EQ(browser.hear(16), "") << head; // hung up
    }
    // Behind a binary head it sends what another server gave it, or the name of another browser.
    for (const std::string &head : {"\x16\x03\x01\x02"s, "\0\x60\0\x01"s}) {
        peer browser(port);
        // The heads are std::string, since one begins with a null byte, where a C string would
        // end.
        browser.say(head + ";set button \"b\";");
        EXPECT_EQ(browser.hear(16), "");
    }
    EXPECT_THAT(called, ElementsAre());
    peer with(port);
    with.say("set button \"b\";");
    EXPECT_EQ(with.hear(16), "bRET default OK;");
}

TEST_F(remote_ctrl_test, no_peer_brings_the_program_down)
{
    auto server = remote_ctrl_server_new(port, {});
    // std::stoi throws for "many", and the server must turn that into error 1. For "7" the answer
    // is the id followed by the returned text, number7.
    remote_ctrl_add_obj(*server, {"number", REMOTE_ENTRY, nullptr,
                                  [](int, const char *value) { return std::to_string(std::stoi(value)); },
                                  nullptr, ""});
    remote_ctrl_start(*server);
    peer with(port);
    with.say("set entry \"number\" \"many\";");
    EXPECT_EQ(with.hear(17), "ERROR \"number\" 1;");
    with.say("set entry \"number\" \"7\";");
    EXPECT_EQ(with.hear(7), "number7");
    // Two MiB of a text whose quote is never closed: the server has to give up on it rather than
    // gather without end.
    with.say("set entry \"" + std::string(2 << 20, 'x'));
    EXPECT_EQ(with.hear(1), ""); // hung up
    peer(port).say("nop;");
}

TEST_F(remote_ctrl_test, the_next_peer_gets_its_turn)
{
    auto server = remote_ctrl_server_new(port, {});
    remote_ctrl_add_obj(*server, object("b", REMOTE_BUTTON));
    EXPECT_EQ(remote_ctrl_send(*server, "nop;"), 1); // to nobody
    remote_ctrl_start(*server);
    // Held by pointer so that the connection can be closed at a chosen moment, while second is
    // already connected.
    auto first = std::make_unique<peer>(port);
    first->say("get button \"b\";");
    EXPECT_EQ(first->hear(8), "RET b 6;");
    peer second(port);
    second.say("get button \"b\" state;");
    first->say("set toggle"); // it ends in the middle of a statement
    first.reset();
    EXPECT_EQ(second.hear(8), "RET b 9;");

    const auto begin = std::chrono::steady_clock::now();
    // second is connected and silent, so the stop must end the wait for its next statement itself.
    remote_ctrl_stop(*server);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 20s); // the peer has all the time of the world
    EXPECT_FALSE(remote_ctrl_active(*server));
    EXPECT_EQ(second.hear(1), "");
    EXPECT_EQ(remote_ctrl_start(*server), 0); // again, on the same port
    peer(port).say("nop;");
}

TEST_F(remote_ctrl_test, a_client_works_a_server)
{
    std::atomic<int> code = 0;
    auto client = remote_ctrl_client_new(
        "127.0.0.1", port, {.known_hosts = {}, .stop = {}, .error = [&](int its, auto) { code = its; }});
    remote_ctrl_start(*client); // there is no server yet
    std::this_thread::sleep_for(10ms);
    auto server = remote_ctrl_server_new(port, {});
    std::atomic<bool> pressed = false;
    remote_ctrl_add_obj(*server, {"b", REMOTE_BUTTON, nullptr,
                                  [&](int, const char *) {
                                      pressed = true;
                                      return "";
                                  },
                                  nullptr, ""});
    remote_ctrl_start(*server);
    // Sending fails until the client has found the server. The loop ends with the first success,
    // so the statement goes out once; that it was worked shows only in pressed.
    while (remote_ctrl_send(*client, "set button \"b\";") != 0)
        std::this_thread::sleep_for(1ms);
    while (!pressed)
        std::this_thread::sleep_for(1ms);
    // Destroying the server breaks the connection. The client must report that before it counts as
    // inactive, as code is read right after the loop.
    server.reset();
    while (remote_ctrl_active(*client))
        std::this_thread::sleep_for(1ms);
    EXPECT_EQ(code, REMOTE_LOST);
}

TEST_F(remote_ctrl_test, another_machine_needs_leave)
{
    const std::string own = clv_inet_get_local_ip();
    if (own.empty())
        GTEST_SKIP() << "there is no network";
    std::atomic<bool> may = false;
    // The server has to ask for the hosts again for a new connection, since may changes while it
    // runs.
    const auto known = [&] { return std::vector<std::string>{"localhost", may ? own : "203.0.113.1"}; };
    auto server = remote_ctrl_server_new(port, {.known_hosts = known, .stop = {}, .error = {}});
    remote_ctrl_add_obj(*server, object("b", REMOTE_BUTTON));
    remote_ctrl_start(*server);
    for (const bool answered : {false, true}) {
        may = answered;
        EXPECT_EQ(answers_other_machine(port, own, "set button \"b\";"), answered);
        // called is not cleared between the rounds, so the refused one comes first: 0 calls, then
        // 1.
        EXPECT_EQ(called.size(), size_t{answered});
    }
}

TEST_F(remote_ctrl_test, other_users_of_this_machine_need_leave)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    std::atomic<bool> may = false;
    const auto known = [&] { return std::vector<std::string>{may ? "127.0.0.1" : "203.0.113.1"}; };
    auto server = remote_ctrl_server_new(port, {.known_hosts = known, .stop = {}, .error = {}});
    remote_ctrl_add_obj(*server, object("b", REMOTE_BUTTON));
    remote_ctrl_start(*server);
    peer(port).say(";"); // it has started
    for (const bool answered : {false, true}) {
        may = answered;
        // Gives 1 if even one byte of an answer came, to be compared with answered.
        const auto press = [this] {
            peer other(port);
            other.say("set button \"b\";");
            return int{!other.hear(1).empty()};
        };
        EXPECT_EQ(as_other_user(press), answered);
        EXPECT_EQ(called.size(), size_t{answered});
    }
}

TEST(clv_inet_resolve, knows_machines_by_name_and_by_address)
{
    const std::vector<uint32_t> found = clv_inet_resolve({"localhost", "no such host", "192.0.2.7"}, {});
    EXPECT_NE(std::ranges::find(found, htonl(INADDR_LOOPBACK)), found.end());
    EXPECT_NE(std::ranges::find(found, inet_addr("192.0.2.7")), found.end());
    // localhost may be found more than once, the plain address once, and the unknown name adds
    // nothing: with one loopback entry that is 1 + 1 = 2.
    EXPECT_EQ(std::ranges::count(found, htonl(INADDR_LOOPBACK)) + 1, std::ssize(found));
}

TEST_F(remote_ctrl_test, objects_run_on_the_gui_thread_and_may_end_the_server)
{
    gui_call_begin();
    const auto gui = std::this_thread::get_id();
    std::atomic<bool> done = false;
    kvn_remote_ctrl_server_init(port, {});
    kvn_remote_ctrl_add_obj({"end", REMOTE_BUTTON, nullptr,
                             [&](int, const char *) {
                                 EXPECT_EQ(std::this_thread::get_id(), gui);
                                 // Ends the server from within a call that the server itself has
                                 // asked for, so it must not wait here for that call to finish.
                                 kvn_remote_ctrl_deinit();
                                 done = true;
                                 return "";
                             },
                             nullptr, ""});
    kvn_remote_ctrl_start();
    peer with(port);
    with.say("set button \"end\";");
    // This is the GUI thread, and the call is carried out by this loop; without it the button
    // would not be worked.
    while (!done)
        g_main_context_iteration(nullptr, TRUE);
    with.hear(100);
    EXPECT_EQ(kvn_remote_ctrl_start(), 1);

    // A stop does not wait for a call that waits for the GUI thread.
    kvn_remote_ctrl_server_init(port, {});
    kvn_remote_ctrl_add_obj({"b", REMOTE_BUTTON, nullptr, nullptr, nullptr, ""});
    kvn_remote_ctrl_start();
    peer last(port);
    last.say("get button \"b\";");
    // Time for the statement to arrive. This thread runs no main loop meanwhile, so the call stays
    // pending, and a deinit that waited for it would not return.
    std::this_thread::sleep_for(20ms);
    kvn_remote_ctrl_deinit();
}
