#include "foundation/clv_dir.h"
#include "scanner/device_id.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(device_id, names_a_model)
{
    EXPECT_EQ(gen_device_id("UserFormat", {7, 0, 0}), "UserFormat-007-000-00");
    EXPECT_EQ(gen_device_id("drx-par", {1, 22, 3}, "6-02"), "drx-par-001-022-03-6-02");
    EXPECT_EQ(gen_device_id(nullptr, {1, 22, 3}, "par-check"), "001-022-03-par-check");
}

TEST(device_id, finds_the_file_that_fits_a_scanner_best)
{
    temp_folder folder;
    for (const char *version : {"Dravex/001-000", "Dravex/002-005", "Dravex/003-000"})
        cre_dir(folder.path().c_str(), version);
    auto found = [&](int major, int minor) {
        std::string path =
            gen_check_cfg_file_name(folder.path().c_str(), "Dravex", {major, minor}, {4, 5, 6}, "model-cfg");
        return path.empty() ? path : path.substr(folder.path().size() + 8);
    };
    EXPECT_EQ(found(9, 9), "");
    folder.file("Dravex/001-000/004-005-06-model-cfg", "");
    folder.file("Dravex/002-005/000-000-00-model-cfg", "");
    folder.file("Dravex/003-000/004-000-00-model-cfg", "");
    folder.file("Dravex/003-000/004-005-00-model-cfg", "");
    EXPECT_EQ(found(9, 9), "003-000/004-005-00-model-cfg");
    EXPECT_EQ(found(2, 5), "002-005/000-000-00-model-cfg");
    EXPECT_EQ(found(2, 4), "001-000/004-005-06-model-cfg");
    EXPECT_EQ(found(0, 1), "");
}
