#include "scanner_by_name.h"

#include "config/kvn_cfg.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

TEST(scanner_by_name, finds_a_scanner_by_the_name_that_the_user_sees)
{
    const temp_folder folder;
    const std::string directory = folder.path();
    const auto add = [&](const char *id, const char *name, const char *mac, bool hidden = false) {
        kvn_scanner_cfg scanner;
        scanner.id = id;
        scanner.name = name;
        scanner.mac = mac;
        scanner.hidden = hidden;
        EXPECT_EQ(kvn_scanner_cfg_write_file(scanner, directory.c_str()), SCANNER_CFG_OK);
    };
    add("a", "Lesesaal \"Süd\"", "01");
    add("b", "Lesesaal \"Süd\"", "02");
    add("c", "Virtual", "03", true);
    EXPECT_EQ(kvn_scanner_cfg_get_id(directory, "lesesaal \"SÜD\" - 02"), "b");
    EXPECT_EQ(kvn_scanner_cfg_get_id(directory, "Virtual - 03"), "");
    EXPECT_EQ(kvn_scanner_cfg_get_id(directory, "Lesesaal"), "");
    EXPECT_EQ(kvn_scanner_cfg_get_id(directory, "Lesesaal \"Süd\""), "") << "which of them?";
    add("d", "New", ""); // after the list was written
    EXPECT_EQ(kvn_scanner_cfg_get_scanner(directory, "new").id, "d");

    std::string list = read_text(folder / "scanner-name-list.kvn-cfg");
    EXPECT_THAT(list,
                testing::StartsWith("/* do not edit */\nversion=0\nint hidden 1\ngroup  \"ScannerIDList\" {\n"
                                    "  group \"Scanner000\" {\n    string \"ScannerName\" \""));
    auto cfg = kvn_cfg_from_mem(list);
    ASSERT_TRUE(cfg);
    EXPECT_EQ(kvn_cfg_group_count(cfg->root, "ScannerIDList"), 3u);
    kvn_cfg_group_foreach(cfg->root, "ScannerIDList", [](kvn_cfg_item &group) {
        if (kvn_cfg_id_get_str(group, "ScannerId", "") == "a") {
            EXPECT_EQ(kvn_cfg_id_get_str(group, "ScannerName", ""), "Lesesaal \"Süd\" - 01");
        }
    });
}
