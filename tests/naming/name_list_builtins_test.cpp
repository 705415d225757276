#include "compiled_script.h"
#include "naming/name_job.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

struct list_script : compiled_script {
    explicit list_script(const std::string &body, bool display_image_extensions = true)
        : compiled_script("init { string s = \"a.tif\"; int n = -99; int page_number = 5; }\nexec { " + body +
                              " }",
                          name_list_builtins)
    {
        EXPECT_EQ(error, NAME_ERR_NONE) << said;
        script->display_image_extensions = display_image_extensions;
        run();
        EXPECT_EQ(said, "");
    }

    std::string printed(bool numbered) const
    {
        char *text = nullptr;
        size_t size = 0;
        FILE *out = open_memstream(&text, &size);
        name_multi_page_list_print_all(out, script->multi_page_lists, numbered);
        fclose(out);
        std::string all(text, size);
        free(text);
        return all;
    }
};

} // namespace

TEST(name_list_builtins, names_to_show_and_paths_to_check)
{
    list_script script("__append_file_check_list__(s); __append_file_check_list__(s);"
                       "__append_path_check_list__(s); __append_path_check_list__(s);"
                       "__append_path_create_list__(s); __append_path_create_list__(\"b\");"
                       "__append_mpage_display_list__(s); __append_display_list__(s);");
    EXPECT_THAT(script.script->file_check_list, ElementsAre("a.tif", "a.tif"));
    EXPECT_THAT(script.script->path_check_list, ElementsAre("a.tif"));
    EXPECT_THAT(script.script->path_create_list, ElementsAre("a.tif", "b"));
    EXPECT_EQ(name_get_first_mpage_display_name(script.script.get()), "a.tif");
    EXPECT_EQ(name_get_first_display_name(script.script.get()), "a.tif");

    list_script bare("__append_display_list__(s);", false);
    EXPECT_THAT(bare.script->display_list, ElementsAre("a"));
    EXPECT_EQ(bare.text("s"), "a");

    EXPECT_EQ(name_get_first_mpage_display_name(bare.script.get()), "No display name (2)");
    EXPECT_EQ(name_get_first_mpage_display_name(bare.script.get(), "page 1"), "page 1");
    EXPECT_EQ(name_get_first_display_name(nullptr, "page 1"), "No display name (1)");
}

TEST(name_list_builtins, texts_of_several_pages_come_in_the_order_of_the_pages)
{
    temp_folder folder;
    list_script script(
        "__append_multi_page_list__(\"pdf\", \"five %d\", 5);"
        "__append_multi_page_list_pos__(\"pdf\", 1, \"one\");"
        "__append_multi_page_list_pos__(\"pdf\", 5, \"five again\");"
        "__prepend_multi_page_list__(\"pdf\", \"before five\");"
        "__prepend_multi_page_list_pos__(\"pdf\", 3, \"\");"
        "__new_multi_page_list__(\"hidden\", 0); __append_multi_page_list__(\"hidden\", \"x\");"
        "n = __write_multi_page_list__(\"hidden\", \"" +
        folder / "hidden" + "\");");
    EXPECT_EQ(script.printed(false), "before five five 5 one five again ");
    name_multi_page_list_sort(script.script->multi_page_lists);
    EXPECT_EQ(script.printed(false), "one before five five 5 five again ");
    EXPECT_EQ(script.printed(true), "0000000001 - one\n0000000005 - before five\n0000000005 - five 5\n"
                                    "0000000005 - five again\n");
    EXPECT_EQ(read_text(folder / "hidden"), "x\n");
    EXPECT_EQ(script.number("n"), 0);

    name_multi_page_list_write(*script.script, "pdf", (folder / "pdf").c_str());
    EXPECT_EQ(read_text(folder / "pdf"), "one\nbefore five\nfive 5\nfive again\n");
    EXPECT_EQ(name_multi_page_list_write(*script.script, "none", (folder / "none").c_str()), 1);
    EXPECT_EQ(name_multi_page_list_write(*script.script, "pdf", (folder / "no/such").c_str()), 1);
    EXPECT_FALSE(std::filesystem::exists(folder / "none"));
    EXPECT_EQ(script.said, "name_multi_page_list_write: no multi page list found\n"
                           "name_multi_page_list_write: error open cmd-file\n");
}
