/*
 * Checks three text functions against fixed inputs: one splits an address into host, port,
 * resource and parameters, one joins pairs into an encoded message, and one reads scan settings
 * into a list. The tests share no state, and each table row begins with a fresh url or list, so
 * rows can be added or moved freely.
 */
#include "net/clv_url.h"
#include "parameters/drx_scan_par.h"
#include "scanner/drx_encode.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(clv_url, reads_addresses_proxies_and_redirects)
{
    struct {
        const char *text, *host;
        int port;
        const char *resource, *par;
    } cases[] = {
        {"192.0.2.10", "192.0.2.10", 80, "/old", "?old"},
        {"http://192.0.2.10:8080/cgi/drxinfo?a=b", "192.0.2.10", 8080, "/cgi/drxinfo", "?a=b"},
        {"192.0.2.10?x", "192.0.2.10", 80, "/old", "?x"},
        {"https://h/a b", "h", 443, "/a%20b", "?old"},
        {"/path", "was", 81, "/path", "?old"},
        {"/path?to=http://other", "was", 81, "/path", "?to=http://other"},
        {"", "was", 81, "/old", "?old"},
    };
    for (auto &each : cases) {
        SCOPED_TRACE(each.text);
        // The url is filled beforehand because a part missing from the text may keep its old
        // value: "/path" leaves host "was" and port 81. A new host brings its own port instead, 80
        // or, with https, 443.
        clv_url url{"http", "was", 81, "/old", "?old"};
        EXPECT_TRUE(clv_http_parse_url(each.text, url));
        EXPECT_EQ(url.host, each.host);
        EXPECT_EQ(url.port, each.port);
        EXPECT_EQ(url.resource, each.resource);
        EXPECT_EQ(url.par, each.par);
    }
    // This url has no earlier host, so "" and "/path", which pass above, fail here. Port 65536 is
    // one more than 16 bits can hold.
    for (const char *wrong : {"", "/path", "h:port", "h:65536", "h\r\nx: y"}) {
        clv_url url;
        EXPECT_FALSE(clv_http_parse_url(wrong, url)) << wrong;
    }
}

TEST(drx_encode, writes_messages_that_readers_split_again)
{
    EXPECT_EQ(drx_encode_querry_fmt_strdup('&', {{"cmd", "image"}, {"file", "C:/scan 1.tif"}}),
              "cmd=image&file=C%3A%2Fscan%201.tif");
    // An empty value drops its equals sign too, so the last pair is the bare word "end".
    EXPECT_EQ(drx_encode_querry_fmt_strdup(';', {{"a", "1"}, {"b", "~-._%\xc3\xa4"}, {"end", ""}}),
              "a=1;b=~-._%25%C3%A4;end");
}

TEST(drx_scan_par, takes_plain_strings_and_blocks)
{
    struct {
        const char *text;
        int side;
        const char *settings, *info;
    } cases[] = {
        {"dpi:300", 1, "dpi:300", ""},
        {"parameter; settings \"mode:color+dpi:300\"; info_file page1; back;", 1, "mode:color+dpi:300",
         "page1"},
        {"parameter settings mode:color; info_file \"a \\\"b\\\"\"; other x; info_file c; back; front", 0,
         "mode:color", "a \"b\"\nc"},
        {"parameter settings a info_file b info_file c", 0, "a", "b\nc"},
    };
    for (auto &each : cases) {
        SCOPED_TRACE(each.text);
        drx_scan_par list;
        drx_scan_par_add_par_str(list, each.text, each.side);
        ASSERT_EQ(list.size(), 1u);
        EXPECT_EQ(list[0].side, each.side);
        EXPECT_EQ(list[0].settings, each.settings);
        EXPECT_EQ(list[0].info, each.info);
    }
    drx_scan_par list;
    // A block without settings adds no entry, even with an info_file.
    drx_scan_par_add_par_str(list, "parameter; info_file x; front", 0);
    EXPECT_TRUE(list.empty());
}
