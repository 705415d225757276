/*
 * Saves masks into a temporary job and reads them back by name, by list and from the raw file. A
 * save returns 0 or 1, a load gives nullopt when the name is unknown, and each mask type has a
 * file of its own. The damaged and older files are written by hand, because a save would not
 * produce them.
 */
#include "masks/mask_file.h"

#include "mask_job.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

TEST(mask_file, finds_every_mask_again_by_the_name_that_the_user_gave)
{
    const mask_job job;
    // Names that differ only in case, or hold dots, quotes, braces, a comment end, a line break or
    // UTF-8 letters, must neither collide nor break the syntax of the file.
    const std::vector<std::string> names = {"Left", "left", "a.b", "a", ".", "a \"b\" */ {\n}", "Größe 5,5"};
    for (const std::string &name : names) {
        const std::string mask = "tool rect masking_name=\"" + name + "\" x=1 y=2 w=3 h=4;";
        EXPECT_EQ(tool_misc_save_mask(job.path, name.c_str(), mask.c_str(), MASK_MAIN), 0) << name;
    }
    // Saving again replaces the text but keeps the place of a.b in the list. An empty mask is
    // still a mask: it loads as "", not as nullopt.
    EXPECT_EQ(tool_misc_save_mask(job.path, "a.b", "", MASK_MAIN), 0);
    EXPECT_EQ(tool_misc_mask_names(job.path, MASK_MAIN), names);
    for (const std::string &name : names)
        EXPECT_EQ(tool_misc_load_mask(job.path, name.c_str(), MASK_MAIN),
                  name == "a.b" ? "" : "tool rect masking_name=\"" + name + "\" x=1 y=2 w=3 h=4;");
    EXPECT_EQ(tool_misc_load_mask(job.path, "LEFT", MASK_MAIN), std::nullopt);
    EXPECT_THAT(tool_misc_mask_names(job.path, MASK_TOOL), ElementsAre());
}

TEST(mask_file, keeps_what_others_save_at_the_same_moment)
{
    const mask_job job;
    constexpr int EACH = 25;
    const auto save = [&job](const std::string &whose) {
        for (int i = 0; i < EACH; ++i)
            EXPECT_EQ(tool_misc_save_mask(job.path, (whose + std::to_string(i)).c_str(), "nop;", MASK_MAIN),
                      0);
    };
    {
        // Both threads are joined at the end of this block, so the count below sees every save. If
        // one thread wrote back a file it had read before the other's save, fewer than 2 * 25 = 50
        // names would remain.
        const std::jthread ours(save, "ours "), theirs(save, "theirs ");
    }
    EXPECT_EQ(tool_misc_mask_names(job.path, MASK_MAIN).size(), 2 * EACH);
}

TEST(mask_file, finds_names_with_dots_in_older_files)
{
    const mask_job job;
    job.folder.file("job/default/kvn-mask", "version=1\ngroup KvnMask { a { b { string mask \"nop;\" } } }");
    // The dot is followed into the nested groups: b inside a answers to the name a.b.
    EXPECT_EQ(tool_misc_load_mask(job.path, "a.b", MASK_MAIN), "nop;");
    EXPECT_THAT(tool_misc_mask_names(job.path, MASK_MAIN), ElementsAre()); // there is no mask "a"
}

TEST(mask_file, tells_what_it_did_not_store)
{
    const mask_job job;
    // A folder in which job/default was never created, unlike the one in mask_job.
    const temp_folder no_job;
    EXPECT_EQ(tool_misc_save_mask(nullptr, "a", "nop;", MASK_TOOL), 1);
    EXPECT_EQ(tool_misc_save_mask(no_job.path().c_str(), "a", "nop;", MASK_TOOL), 1);
    EXPECT_EQ(tool_misc_save_mask(job.path, "", "nop;", MASK_TOOL), 1);
    // A null mask is refused, while an empty one can be stored.
    EXPECT_EQ(tool_misc_save_mask(job.path, "a", nullptr, MASK_TOOL), 1);

    // A damaged file is left as it is.
    const std::string file = tool_misc_save_restore_mask_gen_file(job.path, MASK_TOOL);
    job.folder.file("job/default/scan-tool-mask", "group \"ToolMask\" { string");
    EXPECT_EQ(tool_misc_save_mask(job.path, "a", "nop;", MASK_TOOL), 1);
    EXPECT_EQ(read_text(file), "group \"ToolMask\" { string");
}

TEST(mask_file, keeps_the_tools_on_screen_out_of_the_job)
{
    const mask_job job;
    // The save reports success although nothing is stored; not even the file is created.
    EXPECT_EQ(tool_misc_save_mask(job.path, "Current", "nop;", MASK_MAIN), 0);
    EXPECT_EQ(tool_misc_load_mask(job.path, "Current", MASK_MAIN), std::nullopt);
    EXPECT_FALSE(std::filesystem::exists(tool_misc_save_restore_mask_gen_file(job.path, MASK_MAIN)));
}
