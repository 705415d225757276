/*
 * Moves values between a configuration and the variables of a compiled script, in both directions.
 * The storage argument picks the group below the job, a list of names can fill prefixed variables,
 * and a page brings its values in a file of its own. The script's said gathers the messages, so a
 * test can tell a silent skip from a report.
 */
#include "compiled_script.h"
#include "naming/name_sym_cfg.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(name_sym_cfg, values_come_from_the_group_of_their_storage_class)
{
    // count stands here as 1, as 7 and as a text, so its value in the script tells which group was
    // read. other has no variable, and size is a double for an int: neither causes a message, and
    // size keeps its 3.
    auto cfg = kvn_cfg_from_mem("group \"job\" {\n"
                                "  int count 1\n"
                                "  group \"persistent\" {\n"
                                "    int64 count 7\n    string title \"Letters\"\n    string other \"\"\n"
                                "    double size 1.5\n"
                                "  }\n"
                                "  group \"local\" {\n    string count \"text\"\n  }\n"
                                "}\n");
    ASSERT_TRUE(cfg);
    compiled_script script("init { persistent int count; persistent string title; int size = 3; }");
    EXPECT_EQ(kvn_cfg_values_to_symtab(*cfg, "job", *script.script, NAME_PERSISTENT), 0);
    EXPECT_EQ(script.number("count"), 7);
    EXPECT_EQ(script.text("title"), "Letters");
    EXPECT_EQ(script.number("size"), 3);
    EXPECT_EQ(script.said, "");

    // Storage does not filter the variables: count is persistent, yet 0 gives it the 1 that stands
    // directly in the job. A wrong type still returns 0, a group that is not there does not.
    EXPECT_EQ(kvn_cfg_values_to_symtab(*cfg, "job", *script.script, 0), 0);
    EXPECT_EQ(script.number("count"), 1);
    EXPECT_EQ(kvn_cfg_values_to_symtab(*cfg, "job", *script.script, NAME_LOCAL), 0);
    EXPECT_EQ(script.said, "ERROR symbol(2): wrong symbol typ \"count\" 1:3\n");
    EXPECT_NE(kvn_cfg_values_to_symtab(*cfg, "job", *script.script, NAME_EVOLVING), 0);
}

TEST(name_sym_cfg, values_come_back_as_they_were_kept)
{
    constexpr char SOURCE[] =
        "init { persistent int count; local string title; evolving int chapter; int other; }"
        "exec { count = -5; title = \"say \\\"hi\\\"\"; chapter = 2; other = 9; }";
    compiled_script from(SOURCE), to(SOURCE);
    from.sym("count").storage = NAME_PERSISTENT | NAME_PREVIOUS; // the first class that is kept
    from.run();
    auto cfg = kvn_cfg_from_mem("");
    kvn_cfg_values_from_symtab_all(*cfg, "job", *from.script);
    EXPECT_EQ(kvn_cfg_id_get_int(cfg->root, "job.previous.count", 0), -5);
    EXPECT_FALSE(kvn_cfg_search_item(cfg->root, "job.transient"));
    // The mask leaves out the persistent group, so -5 must come from previous, although count is
    // plain persistent in this script.
    kvn_cfg_values_to_symtab(*cfg, "job", *to.script, NAME_LOCAL | NAME_EVOLVING | NAME_PREVIOUS);
    EXPECT_EQ(to.number("count"), -5);
    EXPECT_EQ(to.text("title"), "say \"hi\"");
    EXPECT_EQ(to.number("chapter"), 2);
    EXPECT_EQ(to.number("other"), 0);

    kvn_cfg_values_from_symtab(*cfg, nullptr, *from.script, NAME_EVOLVING);
    EXPECT_EQ(kvn_cfg_id_get_int(cfg->root, "evolving.chapter", 0), 2);
}

TEST(name_sym_cfg, a_set_of_items_fills_its_variables)
{
    constexpr name_cfg_var ITEMS[] = {
        {"pages", NAME_INT}, {"title", NAME_STRING}, {"missing", NAME_STRING}, {"wrong", NAME_INT}};
    auto cfg = kvn_cfg_from_mem("group \"Formats\" {\n  uint tif_pages 4\n  string tif_title \"A\"\n"
                                "  string tif_wrong \"5\"\n}\n");
    compiled_script script("init { int x_pages = 1; string x_title = \"old\"; string x_missing = \"old\";"
                           "int x_wrong = 8; }");
    // Prefix and name are joined by an underscore: tif_pages fills x_pages. A missing item or a
    // wrong type clears the variable, so 8 becomes 0.
    kvn_cfg_var_list_to_symtab(*cfg, "Formats", *script.script, "tif", "x", ITEMS);
    EXPECT_EQ(script.number("x_pages"), 4);
    EXPECT_EQ(script.text("x_title"), "A");
    EXPECT_EQ(script.text("x_missing"), "");
    EXPECT_EQ(script.number("x_wrong"), 0);
}

TEST(name_sym_cfg, a_page_brings_what_was_entered_for_it)
{
    temp_folder folder;
    std::filesystem::create_directory(folder / "0000");
    folder.file("0000/0012", "group letters { group local { string shelf \"A 7\" int box 1 }"
                             " group persistent { int box 2 } }");
    compiled_script script("init { local string shelf; persistent int box; }");
    EXPECT_EQ(name_page_indexe_read_result(*script.script, "0000/0012"), 1); // of no job
    script.script->cmd_path = folder.path();
    script.script->caller_text = "letters";
    // A page without a file gives the same 1 as a script without a job. caller_text names the
    // group to read in the file.
    EXPECT_EQ(name_page_indexe_read_result(*script.script, "0000/0013"), 1);
    EXPECT_EQ(name_page_indexe_read_result(*script.script, "0000/0012"), 0);
    EXPECT_EQ(script.text("shelf"), "A 7");
    EXPECT_EQ(script.number("box"), 2);
}
