/*
 * Runs the scanner commands of drx_command and drx_image against servers in the same process and
 * checks both the code that comes back and the requests that went out. A scanner_sim keeps a
 * session between requests and misbehaves when press() tells it to; a reply_server hands the text
 * of a request to a lambda, which returns the raw answer. The TEST_P cases run once with libcurl
 * and once with the own client. Inside a test one drx_req carries address, session id and stop
 * mark from step to step, so the order of the calls matters.
 */
#include "foundation/log.h"
#include "net/reply_server.h"
#include "own_port.h"
#include "scanner/drx_command.h"
#include "scanner/drx_image.h"
#include "scanner_sim.h"

#include <future>
#include <gmock/gmock.h>

using namespace testing;
using namespace std::chrono_literals;

namespace
{
// Everything here holds for both transports.
class drx_requests : public TestWithParam<bool>
{
protected:
    // The transport is chosen before the first request, so a whole test stays with one of them.
    drx_requests() { req.use_curl = GetParam(); }

    // Sets the address and sends nothing; the first command makes the connection.
    void connect(const std::string &address) { drx_set_host(req, address.c_str()); }
    drx_req req;
};
INSTANTIATE_TEST_SUITE_P(scanner, drx_requests, Bool(),
                         [](auto &with) { return with.param ? "libcurl" : "own_client"; });
} // namespace

TEST_P(drx_requests, scan_a_page_and_fetch_it)
{
    scanner_sim scanner;
    temp_folder folder;
    connect(scanner.address());
    ASSERT_EQ(drx_open(req), 0);
    // Returns 0 without asking the scanner again: the list at the end holds a single drxopen.
    EXPECT_EQ(drx_open(req), 0); // it is open
    EXPECT_EQ(drx_scan(req), 0);
    EXPECT_EQ(drx_check_image(req), 0);
    // The side becomes part of the command: DRX_BACK asks for preview-back, DRX_FRONT for plain
    // image.
    drx_set_side_id(req, DRX_BACK);
    EXPECT_EQ(drx_preview_to_file(req, (folder / "preview").c_str()), 0);
    drx_set_side_id(req, DRX_FRONT);
    EXPECT_EQ(drx_image_to_file(req, (folder / "image").c_str()), 0);
    EXPECT_GT(req.image.width, 0);
    EXPECT_EQ(req.image.width, req.image.received_width);
    EXPECT_EQ(req.image.height, req.image.received_height);
    EXPECT_EQ(req.image.size, int64_t(read_text(folder / "image").size()));
    // Copied before drx_close, because afterwards the request has no id left to build the expected
    // list from.
    std::string id = drx_get_host(req).session_id;
    EXPECT_EQ(drx_close(req), 0);
    EXPECT_EQ(drx_scan(req), DRX_API_ERR_NO_SESSION_ID);
    // The second drx_open and the drx_scan after closing are missing here, which shows that both
    // were decided without the scanner.
    EXPECT_THAT(scanner.requests(),
                ElementsAre("GET /cgi/drxopen", "GET /cgi/scan?" + id, "GET /cgi/check?" + id + "+image",
                            "GET /cgi/preview-back?" + id, "GET /cgi/image?" + id,
                            "GET /cgi/drxclose?" + id));
}

TEST_P(drx_requests, a_page_is_whole_or_an_error)
{
    // Redirects and foreign answers come back as 1000 plus the HTTP status, so 302 gives 1302. The
    // row "none" comes last and shows that five failures in the same session do not spoil the next
    // fetch.
    constexpr struct {
        const char *fault;
        int result;
    } CASES[] = {
        {"cut", DRX_API_ERR_TCPIP_READ},
        {"reset", DRX_API_ERR_TCPIP_READ},
        {"redirect", 1302},
        {"noimage", DRX_ERR_NO_IMAGE_AVAILABLE},
        {"foreign", 1404},
        {"none", 0},
    };
    scanner_sim scanner;
    temp_folder folder;
    connect(scanner.address());
    ASSERT_EQ(drx_open(req), 0);
    for (auto &each : CASES) {
        scanner.press(std::string("fault:") + each.fault);
        EXPECT_EQ(drx_image_to_file(req, (folder / "image").c_str()), each.result) << each.fault;
    }
    // The scanner drops the session, and the fetch succeeds all the same, since a new session is
    // opened and the command repeated.
    scanner.press("forget");
    EXPECT_EQ(drx_image_to_file(req, (folder / "image").c_str()), 0);
}

TEST_P(drx_requests, buttons_on_the_scanner_are_events)
{
    scanner_sim scanner;
    connect(scanner.address());
    ASSERT_EQ(drx_open(req), 0);
    EXPECT_EQ(drx_events(req), 0);
    EXPECT_FALSE(req.external_scan_request || req.foot_pedal);
    scanner.press("start");
    EXPECT_EQ(drx_events(req), 0);
    EXPECT_TRUE(req.external_scan_request);
    // An event is reported once. The flag is written by each call, so the second one clears what
    // the first one set.
    EXPECT_EQ(drx_events(req), 0);
    EXPECT_FALSE(req.external_scan_request);
    bool is_present = false;
    EXPECT_EQ(drx_check_document(req, is_present), 0);
    EXPECT_TRUE(is_present);
    EXPECT_EQ(drx_move_doc(req, true), 0);
    // A reboot ends the session on this side too, without a drx_close.
    EXPECT_EQ(drx_shutdown_reboot(req), 0);
    EXPECT_FALSE(drx_get_host(req).is_open);
}

TEST_P(drx_requests, a_forgotten_session_is_opened_again_once)
{
    int opened = 0;
    // Each drxopen gets a new id, s1 and then s2, and the other commands get error 2, which means
    // an unknown session. A scan that tried again without a limit would never return.
    reply_server scanner([&](const std::string &request) {
        bool opens = request.find("drxopen") != request.npos;
        return reply(opens ? "ID: s" + std::to_string(++opened) + "\nStatus: OK\n" : "Status: ERROR 2\n");
    });
    connect(scanner.address());
    ASSERT_EQ(drx_open(req), 0);
    EXPECT_EQ(drx_scan(req), DRX_ERR_SESSION_ID);
    EXPECT_THAT(scanner.requests(), ElementsAre("GET /cgi/drxopen HTTP/1.0", "GET /cgi/scan?s1 HTTP/1.0",
                                                "GET /cgi/drxopen HTTP/1.0", "GET /cgi/scan?s2 HTTP/1.0"));
    // With reopen off the error comes back at once: four requests so far and this scan make five.
    req.reopen = false;
    EXPECT_EQ(drx_scan(req), DRX_ERR_SESSION_ID);
    EXPECT_EQ(scanner.requests().size(), 5u);
}

TEST_P(drx_requests, close_a_forgotten_session_without_opening_another)
{
    scanner_sim scanner;
    connect(scanner.address());
    ASSERT_EQ(drx_open(req), 0);
    scanner.press("forget");
    // A session that the scanner no longer knows counts as closed. The two requests are drxopen
    // and drxclose; a reopening here would add more.
    EXPECT_EQ(drx_close(req), 0);
    EXPECT_FALSE(drx_get_host(req).is_open);
    EXPECT_EQ(scanner.requests().size(), 2u);
}

// Else the scanner would have one that nobody knows, and serve nobody.
TEST_P(drx_requests, close_a_session_that_is_opened_while_they_are_stopped)
{
    std::stop_source stop;
    reply_server scanner([&](const std::string &request) {
        if (request.find("drxopen") == request.npos)
            return reply("Status: OK\n");
        // The stop comes while the client waits for the answer, and the 50 ms let it give up
        // before the id arrives.
        stop.request_stop();
        std::this_thread::sleep_for(50ms);
        return reply("ID: 4711\nStatus: OK\n");
    });
    connect(scanner.address());
    {
        const drx_stop_with stopped(req, stop.get_token());
        drx_open(req);
        // The missing session is noticed before the stop is, so this is not
        // DRX_API_ERR_INTERUPTED.
        EXPECT_EQ(drx_scan(req), DRX_API_ERR_NO_SESSION_ID);
    }
    // The drxclose for 4711 goes out apart from the stopped call. The list is read after this
    // line, when that request has been made.
    drx_end_sessions();
    EXPECT_THAT(scanner.requests(),
                ElementsAre("GET /cgi/drxopen HTTP/1.0", "GET /cgi/drxclose?4711 HTTP/1.0"));
}

// However late the scanner answers: who is stopped does not wait for that, and the next one gets the scanner.
TEST_P(drx_requests, a_stop_leaves_no_session_behind)
{
    scanner_sim scanner;
    connect(scanner.address());
    // The first round stops a drx_open, the second a drx_close of a session that was opened
    // before.
    for (const bool is_open : {false, true}) {
        SCOPED_TRACE(is_open);
        ASSERT_EQ(is_open ? drx_open(req) : 0, DRX_OK);
        scanner.press("answer_time:1200");
        std::stop_source stop;
        const std::jthread user([&] {
            std::this_thread::sleep_for(100ms);
            // The answer time is set back before the stop, so that the requests of the next user
            // are not slowed down as well.
            scanner.press("answer_time:0");
            stop.request_stop();
        });
        {
            const drx_stop_with stopped(req, stop.get_token());
            EXPECT_EQ(is_open ? drx_close(req) : drx_open(req), DRX_API_ERR_INTERUPTED);
        }
        // A second drx_req knows nothing of the first one's session. It can open only if the
        // scanner has been freed of that one.
        drx_req next;
        drx_set_host(next, scanner.address().c_str());
        EXPECT_EQ(drx_open(next), DRX_OK);
        EXPECT_EQ(drx_close(next), DRX_OK);
    }
}

// A cable that is out for a moment would keep everybody from the scanner for half a minute.
TEST_P(drx_requests, close_a_session_as_soon_as_the_scanner_is_there_again)
{
    int closes = 0;
    reply_server scanner([&](const std::string &request) {
        // Just the first drxclose breaks off after the status line, which the client sees as a
        // failed read. The id is kept, so the next drx_open first sends drxclose for it again and
        // then asks for a new session.
        if (request.find("drxclose") != request.npos && ++closes == 1)
            return std::string("HTTP/1.0 200 OK\r\n"); // and no more
        return reply("ID: 1\nStatus: OK\n");
    });
    connect(scanner.address());
    ASSERT_EQ(drx_open(req), DRX_OK);
    EXPECT_EQ(drx_close(req), DRX_API_ERR_TCPIP_READ);
    EXPECT_EQ(drx_open(req), DRX_OK);
    EXPECT_THAT(scanner.requests(), ElementsAre("GET /cgi/drxopen HTTP/1.0", "GET /cgi/drxclose?1 HTTP/1.0",
                                                "GET /cgi/drxclose?1 HTTP/1.0", "GET /cgi/drxopen HTTP/1.0"));
}

TEST_P(drx_requests, wait_until_a_scanner_is_free)
{
    const scanner_sim scanner({"-fault", "busy", "-fault_count", "1"});
    connect(scanner.address());
    int told = 0;
    // The single busy answer leads to one call of the callback and one more attempt, which
    // succeeds.
    EXPECT_EQ(drx_open_within(req, DRX_AFTER_A_CRASH, [&told] { ++told; }), DRX_OK);
    EXPECT_EQ(told, 1);
}

// A program looks at many scanners at once, and some of them are off.
TEST(drx_req, sessions_of_many_scanners_begin_and_end_at_once)
{
    // Sixteen threads with 500 attempts each make 8000 failed opens. Every thread has its own
    // drx_req, so what they can disturb is the state that requests share. The vector joins the
    // threads when the test ends.
    std::vector<std::jthread> all;
    for (int scanner = 0; scanner < 16; ++scanner)
        all.emplace_back([] {
            const auto req = drx_new_req();
            req->silent = true;
            drx_set_host(*req, "127.0.0.1:1");
            for (int attempt = 0; attempt < 500; ++attempt)
                EXPECT_EQ(drx_open(*req), DRX_API_ERR_CONNECT);
        });
}

TEST_P(drx_requests, are_refused_without_what_they_need)
{
    reply_server scanner([](const std::string &) { return reply("Status: OK\n"); });
    EXPECT_EQ(drx_open(req), DRX_API_ERR_NO_ADDR);
    EXPECT_EQ(drx_change_host(req, 2), DRX_API_ERR_UNKNOWN_HOST);
    connect(scanner.address());
    EXPECT_EQ(drx_scan(req), DRX_API_ERR_NO_SESSION_ID);
    // An id set by hand replaces drx_open, so the checks that follow are reached.
    drx_set_id(req, "1");
    EXPECT_EQ(drx_chopt(req, std::string(2048, 'x')), DRX_API_ERR_URL_TO_LONG);
    // The stop stays in force for later commands until drx_set_stop takes it back.
    drx_stop(req);
    EXPECT_EQ(drx_scan(req), DRX_API_ERR_INTERUPTED);
    EXPECT_THAT(scanner.requests(), IsEmpty());
    // Blanks, carriage return and line feed are escaped, so the text cannot begin a header line of
    // its own. The id sent is ten zeros, although "1" is set.
    EXPECT_EQ(drx_sendcmd(req, false, "beep twice\r\nHost: x"), 0); // the one that a stop does not hold
    EXPECT_THAT(scanner.requests(),
                ElementsAre("GET /cgi/sendcmd?0000000000+beep%20twice%0D%0AHost:%20x HTTP/1.0"));
}

// However the scanner keeps silent, and also for those who wait for their turn.
TEST_P(drx_requests, end_at_once_when_stopped)
{
    // The server falls silent before the answer, after the status line, and in the middle of the
    // text.
    for (const char *begin : {"", "HTTP/1.0 200 OK\r\n", "HTTP/1.0 200 OK\r\n\r\nimage_w: 1\n"}) {
        std::promise<void> asked;
        std::stop_source end;
        // Port 0 lets the system choose a free one, which server.port then tells.
        clv_inet server("", 0, end.get_token());
        clv_inet_listen(server, 0);
        std::jthread silent([&] {
            clv_inet_accept(server);
            clv_inet_rec(server);
            clv_inet_snd(server, begin);
            asked.set_value();
            stop_wait(end.get_token(), 1min);
        });
        connect("127.0.0.1:" + std::to_string(server.port));
        // Takes back the stop of the round before. Otherwise the scan would end without
        // connecting, and the wait for asked would never return.
        drx_set_stop(req, false);
        drx_set_id(req, "1");
        auto running = std::async([&] { return drx_scan(req); });
        // From here on the first command surely hangs in its read and holds the scanner.
        asked.get_future().wait();
        auto waiting = std::async([&] { return drx_reboot(req); });
        // Time for the second command to queue up. Whether it was already waiting or not decides
        // which of the two errors it returns.
        std::this_thread::sleep_for(20ms);
        auto stopped = std::chrono::steady_clock::now();
        drx_stop(req);
        EXPECT_EQ(running.get(), DRX_API_ERR_INTERUPTED);
        EXPECT_THAT(waiting.get(), AnyOf(DRX_API_ERR_LOCK_FAILED, DRX_API_ERR_INTERUPTED));
        // The server keeps silent for a minute, so an end within 20 s cannot come from its hanging
        // up.
        EXPECT_LT(std::chrono::steady_clock::now() - stopped, 20s);
        // Wakes the server thread, which is joined at the end of the round.
        end.request_stop();
    }
}

// Whoever looks for scanners asks one after the other.
TEST_P(drx_requests, for_information_end_soon_however_slowly_a_scanner_speaks)
{
    std::stop_source end;
    clv_inet server("", 0, end.get_token());
    clv_inet_listen(server, 0);
    std::jthread slow([&] {
        clv_inet_accept(server);
        clv_inet_rec(server);
        clv_inet_snd(server, "HTTP/1.0 200 OK\r\n\r\nhostname: ");
        // One character every 100 ms for up to 10 s: no single read waits long, so a limit on the
        // pause between reads would not help. The time for the whole answer has to be limited.
        for (int i = 0; i < 100 && clv_inet_snd(server, "x") == CLV_INET_OK; ++i)
            stop_wait(end.get_token(), 100ms);
        server.data.reset();
    });
    connect("127.0.0.1:" + std::to_string(server.port));
    EXPECT_EQ(drx_info(req), DRX_API_ERR_TCPIP_READ_TIMEOUT);
    end.request_stop();
}

TEST_P(drx_requests, tell_what_went_wrong)
{
    // An HTTP error is 1000 plus its status, but 408 comes out as 1505. The text names the foreign
    // server of a 404, or the path if the server is the scanner's own. A "Status: OK" below a 503
    // does not count, and 9 bytes where 20 were announced are a failed read.
    struct {
        const char *reply;
        int result;
        const char *text = "";
    } cases[] = {
        {"HTTP/1.0 404 Not Found\r\nServer: Other/1.0\r\n\r\n", 1404, "Other/1.0"},
        {"HTTP/1.0 404 Not Found\r\nServer: dravex technology\r\n\r\n", 1404, "/cgi/drxopen"},
        {"HTTP/1.1 408 Timeout\r\n\r\n", 1505},
        {"HTTP/1.0 503 Busy\r\n\r\nStatus: OK\n", 1503},
        {"HTTP/1.0 200 OK\r\nContent-Length: 20\r\n\r\nID: 4711\n", DRX_API_ERR_TCPIP_READ},
        {"HTTP/1.0 -1000 OK\r\n\r\n", DRX_API_ERR_INVALID_HEAD},
        {"HTTP/1.0 200 OK\r\nServer: x", DRX_API_ERR_TCPIP_READ},
        {"HTTP/1.0 302 Moved\r\nLocation: http:///x\r\n\r\n", DRX_API_ERR_INVALID_LOCATION},
        {"HTTP/1.0 200 OK\r\nContent-Type: text/html\r\n\r\n<html>", 0}, // the command was taken
    };
    for (auto &each : cases) {
        SCOPED_TRACE(each.reply);
        reply_server scanner([&](const std::string &) { return each.reply; });
        connect(scanner.address());
        EXPECT_EQ(drx_open(req), each.result);
        EXPECT_EQ(req.status1, each.text);
    }
    // The last row returned 0, and an open host answers drx_open without connecting. Clearing both
    // marks makes the next calls really try.
    drx_set_id(req, nullptr);
    req.hosts[0].is_open = false;
    connect("127.0.0.1:" + std::to_string(own_port())); // where nobody listens
    EXPECT_EQ(drx_open(req), DRX_API_ERR_CONNECT);
    connect("no-such..scanner"); // no name server is asked for that
    EXPECT_EQ(drx_open(req), DRX_API_ERR_UNKNOWN_HOST);
    // The port is beyond 65535, so the address is refused before a connection is tried.
    connect("127.0.0.1:99999");
    EXPECT_EQ(drx_open(req), DRX_API_ERR_UNKNOWN_HOST);
}

TEST_P(drx_requests, that_are_silent_fill_no_log)
{
    temp_folder folder;
    LogOpen((folder / "log").c_str(), LOG_ROTATE, "");
    // Opening the log may write to it, so only what comes after this point is compared.
    const size_t begin = read_text(folder / "log").size();
    req.silent = true;
    connect("127.0.0.1:1");
    EXPECT_EQ(drx_open(req), DRX_API_ERR_CONNECT);
    EXPECT_EQ(read_text(folder / "log").substr(begin), "");
    LogClose();
}

TEST_P(drx_requests, follow_twenty_redirects)
{
    int redirects = 20;
    reply_server scanner([&](const std::string &) {
        // Twenty answers redirect and the twenty-first request gets the reply. With 21 the last
        // answer allowed is still a redirect, and its 302 is returned as 1302.
        return redirects-- > 0 ? "HTTP/1.0 302 Moved\r\nLocation: /cgi/elsewhere\r\n\r\n"
                               : reply("Status: OK\n");
    });
    connect(scanner.address());
    EXPECT_EQ(drx_chopt(req, "a=b"), 0);
    // The new location has no arguments, so those of the command are added to it again.
    EXPECT_EQ(scanner.requests().back(), "GET /cgi/elsewhere?a=b HTTP/1.0");
    redirects = 21;
    EXPECT_EQ(drx_chopt(req, "a=b"), 1302);
}

TEST_P(drx_requests, go_to_an_address_that_was_copied_from_a_browser)
{
    reply_server scanner([&](const std::string &) { return reply("Status: OK\n"); });
    connect("http://" + scanner.address() + "/");
    EXPECT_EQ(drx_chopt(req, "a=b"), 0);
    // The slash at the end of the address must not double the one that begins the path.
    EXPECT_THAT(scanner.requests().back(), StartsWith("GET /cgi/"));
}

TEST_P(drx_requests, go_through_a_proxy)
{
    reply_server proxy([](const std::string &) { return reply("Status: OK\n"); });
    // This address is reserved for documentation, so the answer can only come from the proxy. The
    // request line carries the full URL with the port, as a proxy needs it.
    connect("192.0.2.10:8080");
    drx_set_proxy(req, proxy.address().c_str());
    EXPECT_EQ(drx_open(req), 0);
    EXPECT_THAT(proxy.requests(), ElementsAre("GET http://192.0.2.10:8080/cgi/drxopen HTTP/1.0"));
}

TEST(drx_req, its_own_client_sends_what_scanners_expect)
{
    std::string sent;
    reply_server scanner([&](const std::string &request) {
        sent = request;
        return reply("ID: 1\nStatus: OK\n");
    });
    drx_init("DRX Check Agent (Calvora)/0.4");
    drx_req req;
    drx_set_host(req, scanner.address().c_str());
    ASSERT_EQ(drx_open(req), 0);
    // Compared byte for byte, so the order of the header lines counts, too. The text given to
    // drx_init is the User-Agent.
    EXPECT_EQ(sent, "GET /cgi/drxopen HTTP/1.0\r\nUser-Agent: DRX Check Agent (Calvora)/0.4\r\n"
                    "Host: 127.0.0.1\r\n\r\n");
}
