/*
 * Writes a list of functions to a file in a temporary folder, reads it back and compares the
 * fields. Other files are written by hand, with fields left out or a broken text, to check the
 * returned code and the values filled in. The last test needs no file and goes through the rights
 * to edit and remove a function.
 */
#include "naming/function_file.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

TEST(function_file, keeps_what_users_wrote)
{
    const temp_folder folder;
    clv_index_entry text = function_new("page.no"), script = function_new("folio");
    // Line break, quotes, backslash and percent signs must all survive the way through the file.
    text.body = "%04d(page_number)\n\"quoted\" \\ 100%%";
    text.prompt = "Page";
    text.help = "Länge: 4";
    text.wise = 0x40219070;
    script.call_typ = INDEX_CALL_NONE;
    script.init = "int folios = 0;";
    script.body = "folios = folios + 1;\nreturn(msprintf(\"%d\", folios));";
    script.locked = 1;
    script.locked_flags = 2;
    ASSERT_EQ(function_file_write({text, script}, folder / "functions"), 0);

    clv_index_list read;
    ASSERT_EQ(function_file_read(read, folder / "functions"), 0);
    ASSERT_EQ(read.size(), 2u);
    // Both lists are walked in step, so the order of writing has to be kept as well.
    for (size_t i = 0; const clv_index_entry &wanted : {text, script}) {
        const clv_index_entry &function = read[i++];
        EXPECT_EQ(function.func, wanted.func);
        EXPECT_EQ(function.var, wanted.func);
        EXPECT_EQ(function.source, "function:" + wanted.func);
        EXPECT_EQ(function.body, wanted.body);
        EXPECT_EQ(function.init, wanted.init);
        EXPECT_EQ(function.prompt, wanted.prompt);
        EXPECT_EQ(function.help, wanted.help);
        EXPECT_EQ(function.call_typ, wanted.call_typ);
        EXPECT_EQ(function.wise, wanted.wise);
        EXPECT_EQ(function.locked, wanted.locked);
        EXPECT_EQ(function.locked_flags, wanted.locked_flags);
    }
    clv_index_list for_the_script; // which reads the same file
    clv_index_list_read_file(for_the_script, folder / "functions", FUNCTION_LIST);
    EXPECT_EQ(for_the_script.at(0).index_typ, INDEX_USER);
    EXPECT_EQ(for_the_script.at(0).data_typ, INDEX_STRING_FUNCTION);

    // An empty list succeeds and replaces the old one: not even the name of the group is left in
    // the file.
    ASSERT_EQ(function_file_write({}, folder / "functions"), 0);
    EXPECT_EQ(read_text(folder / "functions").find(FUNCTION_LIST), std::string::npos);
}

TEST(function_file, takes_files_of_other_releases)
{
    const temp_folder folder;
    clv_index_list read;
    // A missing file gives 1, a text that cannot be parsed gives 2.
    EXPECT_EQ(function_file_read(read, folder / "functions"), 1);
    EXPECT_EQ(function_file_read(read, folder.file("damaged", "FunctionList { a { string body \"")), 2);
    // `count` is a plain number inside the group and must not be taken for a function, so one
    // entry is left.
    ASSERT_EQ(function_file_read(read, folder.file("functions", "version=0\nFunctionList {\n int count 2\n"
                                                                " old { string body \"x\" }\n}\n")),
              0);
    ASSERT_EQ(read.size(), 1u);
    EXPECT_EQ(read[0].func, "old");
    // The file names neither field, so these are the values that the reader fills in.
    EXPECT_EQ(read[0].call_typ, INDEX_CALL_MSPRINTF);
    EXPECT_EQ(read[0].wise, 0x19070u);

    std::map<std::string, int> used;
    EXPECT_EQ(
        function_file_read_used(
            used, folder.file("used-var",
                              "version=1\nUsedVariables { \"a.b\" { int used 1 } c { int used 0 } }\n")),
        0);
    // A name with the value 0 stays in the map, and quotes around a name are not part of it.
    EXPECT_THAT(used, testing::ElementsAre(testing::Pair("a.b", 1), testing::Pair("c", 0)));
}

TEST(function_file, templates_lock_their_functions)
{
    // Without a lock, use by something else forbids only removal. With a lock, flag 1 allows
    // editing and flag 2 removal, but flags 3 on a function in use still leave only editing.
    struct {
        int locked;
        unsigned flags;
        bool in_use, edit, remove;
    } cases[] = {
        {0, 0, false, true, true},  {0, 0, true, true, false},  {1, 0, false, false, false},
        {1, 1, false, true, false}, {1, 2, false, false, true}, {1, 3, true, true, false},
    };
    for (const auto &c : cases) {
        clv_index_entry function;
        function.locked = c.locked;
        function.locked_flags = c.flags;
        const function_rights rights = function_get_locked_flags(function, c.in_use);
        EXPECT_EQ(rights.edit, c.edit) << c.locked << c.flags << c.in_use;
        EXPECT_EQ(rights.remove, c.remove) << c.locked << c.flags << c.in_use;
    }
}
