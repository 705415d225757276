/*
 * Checks how the text of a scanner's answer becomes a result code and the fields of drx_req. An
 * answered object pairs a server with one fixed text and a request that already has a session id;
 * a test sends a command through it and looks at the return value and at what was left in the
 * request. The later tests cover scanner information, and what remains of an old reply when the
 * next command is not sent at all.
 */
#include "net/reply_server.h"
#include "scanner/drx_command.h"
#include "scanner/drx_image.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// A connection to a server that answers every command with this text.
struct answered {
    // The lambda keeps its own copy of the text, since it is called after the argument is gone.
    explicit answered(const std::string &text) : server([text](const std::string &) { return reply(text); })
    {
        drx_set_host(req, server.address().c_str());
        // With an id set by hand the commands run without drx_open, which would get the same fixed
        // text.
        drx_set_id(req, "1");
        // An error about the session then comes back as it is, instead of leading to a drxopen and
        // a second try.
        req.reopen = false;
    }
    reply_server server;
    drx_req req;
};
} // namespace

TEST(drx_status, the_status_line_decides_the_result)
{
    // The type is 0 for success, 1 for ERROR and CRITICAL, 2 for warnings and for lines that make
    // no sense. Known codes such as 18 and 144 are the result themselves; others become 2002 as
    // errors and 2001 as warnings, with the number kept in code. An unreadable status gives 1000,
    // a missing one 1040. Blanks separate the two texts, and %20 stands for a blank inside one.
    // The flag for 148 clears code and text along with the result.
    struct {
        const char *reply;
        int result, code, type;
        const char *text1, *text2;
        unsigned flags = 0;
    } cases[] = {
        {"Status: OK\n", 0, 0, 0, "", ""},
        {"status: info\r\n", 0, 0, 0, "", ""},
        {"Status: ERROR 18 Paper%20jam Open%20cover\n", 18, 18, 1, "Paper jam", "Open cover"},
        {"Status: CRITICAL 23 Camera\n", 2002, 23, 1, "Camera", ""},
        {"Status: WARNING 144\n", 144, 144, 2, "", ""},
        {"Status: WARNING 160 100%%\n", 2001, 160, 2, "100%", ""},
        {"Status: ERROR 99\n", 2002, 99, 1, "", ""},
        {"Status: ERROR 148 Lamp\n", 2002, 148, 1, "Lamp", ""},
        {"Status: ERROR 148 Lamp\n", 0, 0, 0, "", "", DRX_CUSTOMER_IGNORE_148},
        {"Status: ERROR\n", 1000, 0, 1, "", ""},
        {"Status:\tOK\n", 1000, 0, 2, "", ""},
        {"Status: MAYBE 3\n", 1000, 3, 2, "", ""},
        {"no keyword\n# Status: OK\n", 1040, 0, 2, "", ""},
        {"", 1040, 0, 2, "", ""},
        {"Status: OK\nStatus: ERROR 18\n", 0, 0, 0, "", ""}, // nothing counts after it
    };
    for (auto &each : cases) {
        SCOPED_TRACE(each.reply);
        answered scanner(each.reply);
        scanner.req.customer_flags = each.flags;
        EXPECT_EQ(drx_scan(scanner.req), each.result);
        EXPECT_EQ(scanner.req.result, each.result);
        EXPECT_EQ(scanner.req.status_code, each.code);
        EXPECT_EQ(scanner.req.status_typ, each.type);
        EXPECT_EQ(scanner.req.status1, each.text1);
        EXPECT_EQ(scanner.req.status2, each.text2);
    }
}

TEST(drx_status, is_not_waited_for_without_end)
{
    // Three MiB of empty lines come before a good status. The reader gives up before it gets
    // there, so the status counts as missing.
    answered camera(std::string(3 << 20, '\n') + "Status: OK\n");
    EXPECT_EQ(drx_scan(camera.req), DRX_API_ERR_STATUS_MISSING);
}

TEST(drx_status, lines_before_it_fill_the_connection)
{
    // A line may hold several keywords, and numbers may be hexadecimal: 0x100 is 256. A number too
    // large for an int ends at INT_MAX instead of wrapping round, and the side's text ends at its
    // colon.
    answered scanner("image_w: 0x100 image_h: 2000\n"
                     "pages: left dpi: 300\n"
                     "scanner: ExternalScanRequest\n"
                     "Images: 99999999999\n"
                     "side: a:\"b:c\"\n"
                     "note: side image_w 1\n" // whatever that is, its words are no keywords
                     "Status: OK\n");
    EXPECT_EQ(drx_check_image(scanner.req), 0);
    EXPECT_EQ(scanner.req.image.width, 256);
    EXPECT_EQ(scanner.req.image.height, 2000);
    EXPECT_EQ(scanner.req.image.dpi, 300);
    EXPECT_EQ(scanner.req.pages, "left");
    EXPECT_EQ(scanner.req.images, INT_MAX);
    EXPECT_EQ(scanner.req.side_text, "a");
    EXPECT_TRUE(scanner.req.external_scan_request);
}

TEST(drx_info, tells_scanners_by_their_host_name_and_firmware)
{
    // The host name is split at the dash into model and mac. With nothing before the dash both
    // stay empty. The firmware decides about the two workarounds: bitmaps are patched at 6.84 but
    // no more at 6.96, and the letters around "v6.96b" do not disturb the comparison.
    struct {
        const char *hostname, *firmware;
        const char *model, *mac;
        bool check_tiff, patch_bmp;
    } cases[] = {
        {"scan01-001122AABBCC", "6.83", "scan01", "001122AABBCC", false, true},
        {"s-001122AABBCC", "6.84", "s", "001122AABBCC", true, true},
        {"-001122AABBCC", "v6.96b", "", "", true, false},
    };
    for (auto &each : cases) {
        answered scanner(std::string("hostname: ") + each.hostname + "\nFirmwareVersion: " + each.firmware +
                         "\nAPIVersion: 1.6\nOptions: Duplex VirtualRescan\nStatus: OK\n");
        EXPECT_EQ(drx_info(scanner.req), 0);
        EXPECT_EQ(scanner.req.info.model, each.model);
        EXPECT_EQ(scanner.req.info.mac, each.mac);
        // There is a uuid exactly when there is a mac.
        EXPECT_EQ(scanner.req.info.uuid.empty(), *each.mac == 0);
        EXPECT_EQ(scanner.req.check_tiff_truncated, each.check_tiff);
        EXPECT_EQ(scanner.req.patch_bmp_file_size, each.patch_bmp);
        EXPECT_TRUE(scanner.req.info.api_above_1_5 && scanner.req.info.virtual_rescan);
    }
    // Parts are compared as numbers, so 100 is more than 70, though as text it would sort first. A
    // missing part counts as 0, and -2 says that there was nothing to compare.
    EXPECT_EQ(drx_firmware_version_cmp("6.100", "6.70"), 1);
    EXPECT_EQ(drx_firmware_version_cmp("7", "7.0"), 0);
    EXPECT_EQ(drx_firmware_version_cmp(nullptr, "7.0"), -2);
}

// A scanner that is in use is there all the same; one that hangs up is not.
TEST(drx_info, any_answer_counts_as_a_scanner)
{
    answered busy("Status: ERROR 1 In%20use\n");
    EXPECT_EQ(drx_info(busy.req), 0);
    // Nine bytes are announced and five arrive, so the answer is incomplete and does not count.
    reply_server silent(
        [](const std::string &) { return "HTTP/1.0 200 OK\r\nContent-Length: 9\r\n\r\nip: 1"; });
    drx_req req;
    drx_set_host(req, silent.address().c_str());
    EXPECT_EQ(drx_info(req), DRX_API_ERR_TCPIP_READ);
}

// A warning lets a scan go on: what fails without the scanner must not look like the last one.
TEST(drx_info, a_request_that_is_not_sent_has_nothing_to_do_with_the_last_reply)
{
    answered scanner("Status: WARNING 144 White%20balance\n");
    EXPECT_EQ(drx_scan(scanner.req), 144);
    drx_stop(scanner.req);
    EXPECT_EQ(drx_scan(scanner.req), DRX_API_ERR_INTERUPTED);
    // The warning and its text from the first scan must be gone, although no new reply has
    // replaced them.
    EXPECT_EQ(scanner.req.err_typ, DRX_NO_ERROR);
    EXPECT_EQ(scanner.req.status1, "");
    drx_set_stop(scanner.req, false);
    // Brings the warning back, so that the next failure again has an old reply behind it.
    EXPECT_EQ(drx_scan(scanner.req), 144);
    drx_set_host(scanner.req, "");
    EXPECT_EQ(drx_info(scanner.req), DRX_API_ERR_NO_ADDR);
}

TEST(drx_info, a_list_keeps_the_address_of_a_scanner_that_does_not_say_it)
{
    answered scanner("hostname: scan01-001122AABBCC\nStatus: OK\n");
    std::vector<drx_scanner_info> list(2);
    list[0].ip = scanner.server.address();
    // The reply names no address. Had the first round overwritten the one in the list with
    // nothing, the second could not reach the scanner. The other entry has no address and stays
    // invalid.
    for (int i = 0; i < 2; ++i) {
        drx_refresh_info(scanner.req, list);
        EXPECT_TRUE(list[0].valid);
        EXPECT_FALSE(list[1].valid);
        EXPECT_EQ(list[0].model, "scan01");
    }
}
