/*
 * Writes lists of index entries to group files and reads them back, then searches them and cleans
 * variable names. A list is stored under a group path such as IndexStrings.Default, and the same
 * path must be given to read it again. Reading also takes the keys of older files, while writing
 * uses the present ones. Read and write return 0 on success and 1 on failure.
 */
#include "naming/clv_index_list.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace
{

clv_index_entry named(const char *func)
{
    clv_index_entry entry;
    entry.func = func;
    return entry;
}

std::vector<std::string> names(const clv_index_list &list)
{
    std::vector<std::string> names;
    for (const clv_index_entry &entry : list)
        names.push_back(entry.func);
    return names;
}

} // namespace

TEST(clv_index_list, comes_back_from_its_file_whole)
{
    temp_folder folder;
    clv_index_entry entry;
    // Only var is set, yet the entry comes back with shelf.mark as its func, so var stands in for
    // a missing func. The dot must not split the name into nested groups.
    entry.var = "shelf.mark";
    entry.prompt = "Shelf \"mark\"";
    entry.def = "a\\b\nc";
    entry.help = "line\nline";
    entry.init = "int a;";
    entry.body_pre = "1";
    entry.body = "%s(job_name)";
    entry.body_post = "2";
    // The top bit is set here and in locked_flags, so the values exceed a signed 32-bit int and
    // must still come back unchanged.
    entry.wise = 0x80000002;
    entry.index_typ = INDEX_JOB;
    entry.data_typ = INDEX_STRING;
    entry.storage_class = 3;
    entry.element = 5;
    entry.declare = 1;
    entry.call_typ = INDEX_CALL_MSPRINTF;
    entry.len = 8;
    entry.min = -1;
    entry.max = 9;
    entry.hide = 1;
    entry.locked = 1;
    entry.locked_flags = 0xF0000000;
    clv_index_list list;
    clv_index_list_append(list, entry);
    // This entry has neither func nor var, so there is no name to store it under and it is missing
    // after the read.
    clv_index_list_append(list, clv_index_entry());
    // What the file held before is damaged, which must not stop the write from replacing it.
    std::string path = folder.file("index-strings", "an old file, and damaged {");
    ASSERT_EQ(clv_index_list_write_file(list, path, "IndexStrings.Default"), 0);

    clv_index_list read;
    ASSERT_EQ(clv_index_list_read_file(read, path, "IndexStrings.Default"), 0);
    ASSERT_THAT(names(read), ElementsAre("shelf.mark"));
    entry = read[0];
    EXPECT_EQ(entry.var, "shelf.mark");
    EXPECT_EQ(entry.prompt, "Shelf \"mark\"");
    EXPECT_EQ(entry.def, "a\\b\nc");
    EXPECT_EQ(entry.help + entry.init + entry.body_pre + entry.body + entry.body_post,
              "line\nlineint a;1%s(job_name)2");
    EXPECT_EQ(entry.wise, 0x80000002);
    EXPECT_EQ(entry.locked_flags, 0xF0000000);
    // The 4 belongs to access, which was not set above and so shows its default.
    EXPECT_THAT((std::vector{entry.index_typ, entry.data_typ, entry.storage_class, entry.access,
                             entry.element, entry.declare, entry.call_typ, entry.len, entry.min, entry.max,
                             entry.hide, entry.locked}),
                ElementsAre(INDEX_JOB, INDEX_STRING, 3, 4, 5, 1, INDEX_CALL_MSPRINTF, 8, -1, 9, 1, 1));
}

TEST(clv_index_list, keeps_the_last_entry_of_a_name)
{
    temp_folder folder;
    // The last a takes the place of the first, so the order is a, b. It replaces the entry whole:
    // the init of the first a is gone rather than merged with the body of the last.
    clv_index_list list{named("a"), named("b"), named("a")};
    list[0].init = "of the first";
    list[2].body = "of the last";
    ASSERT_EQ(clv_index_list_write_file(list, folder / "list", "FunctionList"), 0);
    clv_index_list read;
    clv_index_list_read_file(read, folder / "list", "FunctionList");
    ASSERT_THAT(names(read), ElementsAre("a", "b"));
    EXPECT_EQ(read[0].init, "");
    EXPECT_EQ(read[0].body, "of the last");
}

TEST(clv_index_list, reports_what_it_cannot_write_or_read)
{
    temp_folder folder;
    clv_index_list list{named("a")};
    // The write does not create a missing folder.
    EXPECT_EQ(clv_index_list_write_file(list, folder / "missing/list", "FunctionList"), 1);
    EXPECT_EQ(clv_index_list_read_file(list, folder / "list", "FunctionList"), 1);
    EXPECT_EQ(clv_index_list_read_file(list, folder.file("damaged", "group {"), "FunctionList"), 1);
    // The failed reads leave the list as it was, with its one entry.
    EXPECT_EQ(list.size(), 1u);
}

TEST(clv_index_list, reads_the_files_of_older_versions)
{
    temp_folder folder;
    folder.file("predefined-index-list",
                "group IndexList { group shelf { string var \"shelf\" int typ 2 } }");
    folder.file(
        "predefined-functions",
        "int index_list_version 1 group FunctionList { group f { string func \"f\" int index_typ 3 } }");
    clv_index_list list;
    // Reads both files of the folder into one list, the variables before the functions. The older
    // key typ is taken as index_typ: 2 gives INDEX_USER, as 3 under the present key gives
    // INDEX_BUILTIN.
    clv_index_get_predefined_list(list, folder.path());
    ASSERT_THAT(names(list), ElementsAre("shelf", "f"));
    EXPECT_EQ(list[0].index_typ, INDEX_USER);
    EXPECT_EQ(list[0].access, 4);
    EXPECT_EQ(list[1].index_typ, INDEX_BUILTIN);

    ASSERT_EQ(clv_index_list_write_file(list, folder / "new", "IndexList"), 0);
    // Writing the list again replaces the older key by the present one.
    EXPECT_THAT(read_text(folder / "new"), HasSubstr("int index_typ 2"));
    EXPECT_THAT(read_text(folder / "new"), Not(HasSubstr("int typ")));
}

TEST(clv_index_list, finds_the_first_of_a_name_where_it_may_be_used)
{
    clv_index_list list{named("Shelf"), named("shelf")};
    list[0].wise = INDEX_FOR_IMAGE_NAME;
    list[1].wise = INDEX_FOR_TEXT_FILE;
    // Case does not count in the search, so SHELF finds Shelf, the first of the two.
    EXPECT_EQ(index_list_search_entry_by_id(list, "SHELF", INDEX_FOR_ALL), &list[0]);
    // The first entry of the name decides alone. It is for image names only, so the result is
    // null, although the second entry would be allowed in a text file.
    EXPECT_EQ(index_list_search_entry_by_id(list, "shelf", INDEX_FOR_TEXT_FILE), nullptr);
    EXPECT_EQ(index_list_search_entry_by_id(list, "box", INDEX_FOR_ALL), nullptr);
}

TEST(clv_index_list, makes_variable_names)
{
    // Blanks and tabs at the ends go away, and a leading digit gets an underscore before it. A
    // text of blanks only becomes empty, not an underscore.
    EXPECT_EQ(clv_index_trim_var(" 12ab\t"), "_12ab");
    EXPECT_EQ(clv_index_trim_var("shelf"), "shelf");
    EXPECT_EQ(clv_index_trim_var("  "), "");
}
