#include "config/kvn_cfg.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_img_check.h"
#include "platform/gui_call.h"
#include "platform/stop.h"
#include "scan/drx_scan.h"
#include "scanner/drx_command.h"
#include "scanner_sim.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <semaphore>

using namespace testing;
using namespace std::chrono_literals;

namespace
{
constexpr unsigned USUAL = DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW | DRX_SCAN_INFO;

// An engine at a simulated scanner, with all files in one folder.
class drx_scans : public Test
{
protected:
    drx_scans()
    {
        drx_scan_set_tmp_dir(*engine, folder.path().c_str());
        on(DRX_STOP_FUNC, [this](drx_scan_engine &) {
            ended.release();
            return 0;
        });
        on(DRX_ERROR_FUNC, [this](drx_scan_engine &now) {
            errors.push_back(now.error_code);
            return 0;
        });
    }

    void on(int type, const drx_scan_callback &callback)
    {
        ASSERT_EQ(drx_scan_set_callback(*engine, type, callback), 0);
    }
    void start(unsigned mode = USUAL, int number = 1)
    {
        errors.clear();
        ASSERT_EQ(drx_scan_start(*engine, number, mode), 0);
    }
    void end() { ASSERT_TRUE(ended.try_acquire_for(30s)); }
    void run(unsigned mode = USUAL, int number = 1)
    {
        start(mode, number);
        end();
    }

    std::vector<std::string> files() const
    {
        std::vector<std::string> names = dir_list(folder.path().c_str());
        std::ranges::sort(names);
        return names;
    }
    int count(const char *ending) const { return int(dir_list(folder.path().c_str(), ending).size()); }
    void delete_files() const
    {
        for (const std::string &each : files())
            std::filesystem::remove(folder / each);
    }
    // A value of an info file, read as the image manager does.
    std::string info(const std::string &name, const char *key) const
    {
        auto cfg = kvn_cfg_from_mem(read_text(folder / name));
        kvn_cfg_item *item = cfg ? kvn_cfg_search_item(cfg->root, key) : nullptr;
        if (!item)
            return "none";
        return item->type == KVN_CFG_TYP_INT ? std::to_string(kvn_cfg_id_get_int(cfg->root, key, -1))
                                             : kvn_cfg_id_get_str(cfg->root, key, "none");
    }

    scanner_sim scanner;
    temp_folder folder;
    std::unique_ptr<drx_scan_engine> engine = drx_scan_new(scanner.address().c_str(), nullptr);
    std::counting_semaphore<> ended{0};
    std::vector<int> errors;
};
} // namespace

TEST_F(drx_scans, leave_an_image_for_each_side_half_region_and_sheet)
{
    const struct {
        const char *name;
        std::vector<const char *> scan, image, front, back;
        int count;
        unsigned mode;
        std::vector<std::string> sides; // "<side><split page><parameter set>" of each image
    } CASES[] = {
        {"single", {}, {}, {}, {}, 0, 0, {"000"}},
        {"duplex", {"duplex:on"}, {}, {}, {}, 0, 0, {"000", "100"}},
        {"split", {"splitting:auto"}, {}, {}, {}, 0, 0, {"010", "020"}},
        {"from the right",
         {"splitting:auto+splitting_startpage:right+duplex:on"},
         {},
         {},
         {},
         0,
         0,
         {"020", "120", "010", "110"}},
        {"batch", {"dpi:75"}, {}, {}, {}, 10, 0, std::vector<std::string>(10, "000")},
        {"in turn", {"dpi:75", "dpi:100"}, {}, {}, {}, 2, 0, std::vector<std::string>(4, "000")},
        {"regions", {"dpi:100"}, {"dpi:75", "parameter; settings dpi:100; back;"}, {}, {}, 2, 0, {"001", "102", "001", "102"}},
        {"fronts", {"duplex:on"}, {}, {"dpi:75", "dpi:100"}, {"dpi:150"}, 0, 0, {"001", "101", "002", "102"}},
        {"continuous", {"scanmode:continuous"}, {}, {}, {}, 1, DRX_SCAN_CONTINUOUS, std::vector<std::string>(5, "000")},
    };
    for (const auto &each : CASES) {
        SCOPED_TRACE(each.name);
        delete_files();
        scanner.press("forget");
        ASSERT_EQ(drx_scan_reset(*engine), 0);
        for (const char *text : each.scan)
            drx_scan_add_par_scan(*engine, text);
        for (const char *text : each.image)
            drx_scan_add_par_image(*engine, text);
        for (const char *text : each.front)
            drx_scan_add_par_image_front(*engine, text);
        for (const char *text : each.back)
            drx_scan_add_par_image_back(*engine, text);
        drx_scan_set_scan_count(*engine, each.count);
        run(USUAL | each.mode);
        EXPECT_THAT(errors, IsEmpty());
        std::vector<std::string> expected, sides;
        for (size_t number = 1; number <= each.sides.size(); ++number)
            for (const char *kind : {"image", "info", "preview"}) {
                char name[32];
                snprintf(name, sizeof name, "%05zu.%s", number, kind);
                expected.push_back(name);
                if (kind != std::string("info"))
                    EXPECT_GT(clv_img_check_get_wh((folder / name).c_str()).width, 0) << name;
                else
                    sides.push_back(info(name, "side") + info(name, "split_page") +
                                    info(name, "masking_counter"));
            }
        EXPECT_EQ(files(), expected);
        EXPECT_EQ(sides, each.sides);
    }
}
