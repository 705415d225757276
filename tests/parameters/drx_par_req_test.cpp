#include "net/reply_server.h"
#include "par_lines.h"
#include "parameters/drx_par_req.h"
#include "parameters/drx_par_update.h"
#include "scanner_sim.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

struct drx_par_requests : Test {
    scanner_sim scanner;
    temp_folder home;
    std::shared_ptr<drx_req> req = drx_new_req();

    drx_par_requests()
    {
        drx_set_host(*req, scanner.address().c_str());
        req->home_path = home.path();
        drx_open(*req);
    }

    // The settings that were sent, without their session.
    std::string sent() const
    {
        std::string text;
        for (const std::string &request : scanner.requests())
            if (request.starts_with("GET /cgi/set"))
                text += request.substr(request.find('+') + 1) + " ";
        return text;
    }
};

} // namespace

TEST_F(drx_par_requests, read_all_that_the_scanner_offers)
{
    std::shared_ptr<drx_par> par;
    ASSERT_EQ(drx_par_get_all_ext(req, par, true), 0);
    EXPECT_EQ(sent(), "dpi_mode:flexible dpi_mode:fixed dpi_mode:fixed dpi:300 "
                      "dpi_mode:flexible dpi_mode:fixed dpi_mode:fixed dpi:300 ");
    EXPECT_GT(par->entries.size(), 60u);
    EXPECT_EQ(par->active_mode, unsigned{DRX_PAR_SCAN});
    EXPECT_EQ(drx_par_get_entry(*par, "dpi")->set_mask, unsigned{DRX_PAR_SCAN | DRX_PAR_IMAGE});
    EXPECT_EQ(drx_par_get_entry(*par, "docsize")->set_mask, unsigned{DRX_PAR_SCAN});
    for (const auto &entry : par->entries) {
        EXPECT_NE(entry->typ, 0u) << entry->name;
        EXPECT_TRUE(drx_par_entry_is_valid_par_set(*entry)) << entry->name << " " << entry->value;
    }

    // Both resolution modes are known, and the rules switch between them.
    drx_par_set_par(*par, "dpi_mode", "flexible");
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    EXPECT_EQ(drx_par_set_par(*par, "dpi", "333"), 0);

    // What a scan sends and compares.
    EXPECT_EQ(drx_par_set(*req, drx_par_gen_str(*par).c_str()), 0);
    std::string now;
    EXPECT_EQ(drx_par_get_str_all(*req, now), 0);
    EXPECT_EQ(drx_par_str_get_par(now.c_str(), "dpi"), "333");
    for (const auto &[name, value] : drx_gen_par_list_from_str(now.c_str()))
        EXPECT_EQ(par_value(*par, name.c_str()), value) << name;
}

TEST_F(drx_par_requests, change_single_settings)
{
    std::shared_ptr<drx_par> par;
    ASSERT_EQ(drx_par_get_all(*req, par, false), 0);
    EXPECT_EQ(drx_par_set_single(*req, "colormode:none+imprint:a++b c\r\nfileformat:tiff"),
              DRX_ERR_WRONG_SET);
    std::string line;
    EXPECT_EQ(drx_par_get(*req, "imprint", line), 0);
    EXPECT_THAT(line, HasSubstr("a+b c"));
    EXPECT_EQ(drx_par_get(*req, "fileformat", line), 0);
    EXPECT_THAT(line, StartsWith("fileformat: tiff [enum]"));
    EXPECT_EQ(drx_par_set_ext(*req, "imprint", "100% of %41"), 0);
    EXPECT_EQ(drx_par_get(*req, "imprint", line), 0);
    EXPECT_THAT(line, HasSubstr("\"100% of %41\"")) << "a page whose scanner tells another text is refused";
    EXPECT_EQ(drx_par_get(*req, "unknown", line), DRX_ERR_INVALID_SET);
    EXPECT_EQ(line, "");
    EXPECT_EQ(drx_par_entry_refresh(*par->entries[0]), DRX_API_ERR_NO_ADDR); // this set keeps no connection

    drx_set_side_id(*req, DRX_BACK);
    EXPECT_EQ(drx_par_set_ext(*req, "bright", "5"), 0);
    EXPECT_THAT(scanner.requests().back(), AllOf(StartsWith("GET /cgi/set-back?"), EndsWith("+bright:5")));
}

TEST_F(drx_par_requests, come_from_the_scanners_check_program)
{
    home.file("default.par-check", "if (dpi_mode) { emit dpi_mode refresh dpi }\n"
                                   "if (colormode == lineart) { send fileformat tiff refresh fileformat }");
    std::shared_ptr<drx_par> par;
    ASSERT_EQ(drx_par_get_all_ext(req, par, true), 0);
    drx_close(*req);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    size_t before = scanner.requests().size();

    drx_par_set_par(*par, "dpi_mode", "flexible");
    drx_par_set_par(*par, "colormode", "lineart");
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    EXPECT_EQ(drx_par_get_entry(*par, "dpi")->typ, unsigned{DRX_PAR_RANGE});
    EXPECT_EQ(par_value(*par, "fileformat"), "tiff");
    std::vector<std::string> requests = scanner.requests();
    requests.erase(requests.begin(), requests.begin() + static_cast<long>(before));
    EXPECT_THAT(requests, ElementsAre("GET /cgi/drxopen", EndsWith("+dpi_mode:flexible"), EndsWith("+dpi"),
                                      EndsWith("+fileformat:tiff"), EndsWith("+fileformat"),
                                      StartsWith("GET /cgi/drxclose")));
}

TEST(drx_par_replies, give_a_set_unless_they_failed)
{
    std::string body;
    reply_server scanner([&](const std::string &) { return reply(body); });
    drx_req req;
    drx_set_host(req, scanner.address().c_str());
    drx_set_id(req, "1");
    const struct {
        const char *body;
        int result;
        bool has_set;
    } CASES[] = {
        {"Status: OK\n", 0, true},
        {"x: 1 [string]\nStatus: WARNING 160 No%20data\n", DRX_WARN_SCANNER, true},
        {"Status: ERROR 1 In%20use\n", DRX_ERR_IN_USE, false},
        {"x: 1 [string]\n", DRX_API_ERR_STATUS_MISSING, false},
    };
    for (const auto &each : CASES) {
        body = each.body;
        std::shared_ptr<drx_par> par;
        EXPECT_EQ(drx_par_get_all(req, par, false), each.result) << each.body;
        EXPECT_EQ(par != nullptr, each.has_set) << each.body;
    }
}

TEST(drx_par_replies, give_a_value_string_of_what_the_scanner_has)
{
    std::string body = "a: -5 [range] -9 9\nb: not found [enum] x\nc: \"1+\\1\" [string]\nd: \"\" [string]\n";
    reply_server scanner([&](const std::string &) { return reply(body + "Status: OK\n"); });
    drx_req req;
    drx_set_host(req, scanner.address().c_str());
    drx_set_id(req, "1");
    std::string text;
    EXPECT_EQ(drx_par_get_str_all(req, text), 0);
    EXPECT_EQ(text, "a:-5+c:1++\\1+d:");
    body = "nothing\n";
    EXPECT_EQ(drx_par_get_str_all(req, text), DRX_API_ERR_GET_PAR);
}
