#include "config/model_cfg.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(model_cfg, switches_the_renewal_of_the_viewer)
{
    temp_folder folder;
    std::string off = folder.file("off", "group \"model-cfg\" { disable \"refresh-scanner-viewer\" }");
    std::string on = folder.file("on", "group \"model-cfg\" { enable \"refresh-scanner-viewer\" }");
    std::string other = folder.file("other", "version=1");
    EXPECT_TRUE(model_cfg_refresh_scanner_viewer);
    model_cfg_read_file(off.c_str());
    EXPECT_FALSE(model_cfg_refresh_scanner_viewer);
    model_cfg_read_file((folder / "none").c_str());
    EXPECT_FALSE(model_cfg_refresh_scanner_viewer);
    for (const char *path : {on.c_str(), other.c_str(), static_cast<const char *>(nullptr)}) {
        model_cfg_read_file(off.c_str());
        model_cfg_read_file(path);
        EXPECT_TRUE(model_cfg_refresh_scanner_viewer);
    }
}
