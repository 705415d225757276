#include "foundation/disk_trouble.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

// What is written below the place of a disk that is not there seems to be lost once it is.
TEST(disk_trouble, a_disk_that_belongs_there_and_is_not_mounted_is_missing)
{
    const temp_folder folder;
    for (const char *place : {"the server/scans", "used/scans", "server"})
        std::filesystem::create_directories(folder / place);
    const std::string table =
        folder.file("table", "# disks\nUUID=1 none swap sw 0 0\nproc /proc proc defaults 0 0\nserver:/a " +
                                 folder / "the\\040server" + "/scans nfs noauto 0 0\nserver:/b " +
                                 folder / "used nfs defaults 0 0\n");
    EXPECT_NE(disk_missing(folder / "the server/scans/2027/Deeds", table.c_str()).find("the server/scans "),
              std::string::npos);
    std::filesystem::create_symlink(folder / "the server", folder / "scans of all");
    EXPECT_NE(disk_missing(folder / "scans of all/scans/2027", table.c_str()), "");
    for (const std::string &there :
         {folder / "server", folder / "the server", folder / "used/scans", std::string("/proc/self")})
        EXPECT_EQ(disk_missing(there, table.c_str()), "");
    EXPECT_EQ(disk_missing(folder / "server", (folder / "no table").c_str()), "");
}
