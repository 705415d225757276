#include "parameters/drx_info_show.h"

#include "scanner_sim.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

TEST(drx_info_show, writes_what_the_scanner_says_or_why_it_does_not)
{
    temp_folder folder;
    std::string path = folder / "info", address;
    {
        scanner_sim sim;
        address = sim.address();
        EXPECT_EQ(drx_info_show(path.c_str(), address.c_str(), nullptr), 0);
        EXPECT_THAT(sim.requests().back(), StartsWith("GET /cgi/drxclose"));
    }
    std::string text = read_text(path);
    EXPECT_THAT(text, StartsWith("/*\n *\nHost  >" + address + "<\n"));
    for (const char *part : {"\nDRX_SRV_SCAN_SETTINGS {\n", "\nDRX_SRV_IMAGE_SETTINGS {\n", "\ndpi: "})
        EXPECT_THAT(text, HasSubstr(part));
    EXPECT_THAT(text, testing::Not(HasSubstr("ERROR")));

    EXPECT_EQ(drx_info_show(path.c_str(), address.c_str(), nullptr), 0); // switched off
    text = read_text(path);
    EXPECT_THAT(text, HasSubstr(">API Error 01012: Network connection failed<  */\n"));
    EXPECT_THAT(text, HasSubstr("/* ERROR no drx_par struct */\n/* ERROR no drx_par struct */\n/* EOF */\n"));
    EXPECT_EQ(drx_info_show((folder / "none/info").c_str(), address.c_str(), nullptr), 2);
}
