/*
 * Asks whether a disk takes a name and tells case apart, and checks that no file stays behind.
 */
#include "platform/disk_names.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

// Of a disk that takes all of them.
TEST(disk_names, are_tried_where_the_files_are_to_lie_and_leave_nothing_there)
{
    const temp_folder folder;
    // One folder exists, one is yet to be made and one cannot be made.
    for (const std::string &there : {folder.path(), folder / "not/yet", std::string("/proc/no-folder")}) {
        EXPECT_TRUE(disk_takes(there, "Schmidt & Co.")) << there;
        EXPECT_TRUE(disk_minds_case(there)) << there;
    }
    EXPECT_FALSE(disk_takes(folder.path(), std::string(300, 'n')));
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}
