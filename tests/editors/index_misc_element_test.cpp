/*
 * Builds counter items, wraps their init and body texts into a small naming script, runs that for
 * six pages and compares the number shown on each. The items are thus judged by what their scripts
 * work out, not by the wording of the scripts.
 */
#include "editors/index_misc_element.h"

#include "naming/name_job.h"

#include <gmock/gmock.h>

namespace
{

// What the counter shows for each page, as the job's naming script works it out.
std::vector<int> count(const kvn_script_item &item, const std::string &name, const std::string &before = "")
{
    const std::string script = std::string("init {\nint image_pos; int images; int ") + name + ";\n" +
                               kvn_script_get_str(item, "init") + "}\nfunction page {\n" + before +
                               kvn_script_get_str(item, "body") + "}\n";
    // A script that does not compile leaves the list empty, so the comparison in the test fails.
    const auto compiled = name_new_from_mem(script);
    std::vector<int> counts;
    for (int i = 0; compiled && i < 6; ++i) {
        name_exec_script(*compiled, "page", {.image_pos = i, .images = 6});
        counts.push_back(static_cast<int>(name_symtab_get(compiled->symtab, name)->value.number));
    }
    return counts;
}

} // namespace

TEST(index_misc_element, chapters_begin_where_the_operator_says)
{
    kvn_script_item item;
    index_misc_element_chapter_counter(item, "chapter", 3, 1, 2);
    EXPECT_EQ(item.element, "cfg_counter");
    EXPECT_EQ(kvn_script_get_int(item, "default_value", 0), 3);
    EXPECT_EQ(kvn_script_get_int(item, "steps", 0), 2);
    // Page 0 comes before the first chapter and shows 2; pages 1 and 4 each add the step of 2,
    // which gives 4 and then 6.
    EXPECT_THAT(count(item, "chapter", "__chapter_on__ = image_pos == 1 || image_pos == 4;\n"),
                testing::ElementsAre(2, 4, 4, 4, 6, 6));
}

TEST(index_misc_element, counts_every_n_images)
{
    kvn_script_item item;
    index_misc_element_count_every_n_image(item, "sheet", 1, 2);
    EXPECT_THAT(count(item, "sheet"), testing::ElementsAre(1, 1, 2, 2, 3, 3));
    // The same item is filled again, and 0 counts each page, as 1 would.
    index_misc_element_count_every_n_image(item, "sheet", 1, 0);
    EXPECT_THAT(count(item, "sheet"), testing::ElementsAre(1, 2, 3, 4, 5, 6)) << "it never divides by zero";
}
