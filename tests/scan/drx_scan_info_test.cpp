#include "config/kvn_cfg.h"
#include "scan/drx_scan_run.h"

#include <gtest/gtest.h>

namespace
{
class drx_scan_infos : public testing::Test
{
protected:
    // An item, read as the readers of info files do.
    std::string value(const char *key)
    {
        auto cfg = kvn_cfg_from_mem(text);
        kvn_cfg_item *item = cfg ? kvn_cfg_search_item(cfg->root, key) : nullptr;
        if (!item)
            return "none";
        return item->type == KVN_CFG_TYP_INT ? std::to_string(kvn_cfg_id_get_int(cfg->root, key, -1))
                                             : kvn_cfg_id_get_str(cfg->root, key, "none");
    }

    std::unique_ptr<drx_scan_engine> engine = drx_scan_new("192.0.2.1", nullptr);
    drx_scan_run run{*engine};
    std::string text;
};
} // namespace

TEST_F(drx_scan_infos, name_a_scanner_that_says_nothing_of_itself)
{
    text = drx_scan_info_text(run, 0);
    EXPECT_TRUE(text.starts_with("/* do not edit */\nversion=2\n\n string login_name \""));
    EXPECT_EQ(value("scanner_host_name"), "unknown_scanner_host_name");
    EXPECT_EQ(value("scanner_device_name"), "unknown_scanner_device_name");
    EXPECT_EQ(value("mac_address"), "unknown_mac_address");
    EXPECT_TRUE(value("xmp_uuid").ends_with("-001122334455"));
    EXPECT_EQ(value("side_str"), "simplex");
    for (const char *absent : {"settings", "drx_xmp_name_space", "image_pwidth", "preview_pheight"})
        EXPECT_EQ(value(absent), "none") << absent;
}

TEST_F(drx_scan_infos, keep_every_text_that_comes_from_outside_in_its_place)
{
    const std::string name = "Scanner \"A\"\\\n int side 7\n";
    engine->drx->info.devicename = engine->drx->info.hostname = name;
    engine->drx->side_text = name;
    engine->settings = "imprint:" + name;
    drx_scan_set_info(*engine, "user_name", name);
    drx_scan_set_info(*engine, "job_create_time", 12);
    run.info_text = " int region 3";
    engine->image.width = 1240;
    engine->image.ppi = 150;
    text = drx_scan_info_text(run, 1798728756);
    for (const char *key : {"scanner_device_name", "scanner_host_name", "side_str", "user_name"})
        EXPECT_EQ(value(key), name) << key;
    EXPECT_EQ(value("settings"), engine->settings);
    EXPECT_EQ(value("side"), "0");
    EXPECT_EQ(value("job_create_time"), "12");
    EXPECT_EQ(value("region"), "3");
    EXPECT_EQ(value("image_pwidth"), "595");
    EXPECT_EQ(value("image_pheight"), "none");
    EXPECT_EQ(value("scan_count_start") + value("continuous_counter_start"), "11");
    text = drx_scan_info_text(run, 0); // the second image
    EXPECT_EQ(value("scan_count_start") + value("continuous_counter_start"), "00");
}

TEST(drx_scan_settings, tell_how_a_pdf_holds_the_image)
{
    const struct {
        const char *settings;
        int colours, compression;
    } CASES[] = {
        {"fileformat:jpeg+colormode:truecolor", 1, 1},
        {"fileformat:jpeg+colormode:photo", 0, 1},
        {"fileformat:bmp+colormode:indexed8", 6, 0},
        {"fileformat:tiff+colormode:lineart+tiff_compr:g4", 8, 1},
        {"fileformat:tiff+colormode:grayscale+tiff_compr:none", 0, 0},
        {"fileformat:tiff+colormode:grayscale+tiff_compr:lzw", -2, -2},
        {"fileformat:pdf+colormode:photo+pdf_compr:pdf", 8, 1},
        {"fileformat:pdf+colormode:photo", -3, -3},
        {"fileformat:jpeg", -1, -1},
    };
    for (const auto &each : CASES) {
        drx_scan_settings settings = drx_scan_evaluate(each.settings);
        EXPECT_EQ(settings.pdf_colormode(), each.colours) << each.settings;
        EXPECT_EQ(settings.pdf_compr(), each.compression) << each.settings;
    }
}
