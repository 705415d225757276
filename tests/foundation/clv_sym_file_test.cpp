#include "foundation/clv_sym_file.h"

#include "temp_folder.h"

#include <gtest/gtest.h>
#include <random>

TEST(clv_sym_file, names_ignore_case_and_entries_keep_their_type)
{
    clv_sym_file table;
    EXPECT_EQ(clv_sym_file_update(table, SYM_PATH, "Home", "/a"), 0);
    EXPECT_EQ(clv_sym_file_update(table, SYM_STRING, "HOME", "/b"), 4);
    EXPECT_EQ(clv_sym_file_insert(table, SYM_PATH, "home", "/b"), 1);
    EXPECT_EQ(clv_sym_file_volatile_insert(table, SYM_PATH, "home", "/b"), 1);
    EXPECT_EQ(clv_sym_file_select(table, "hOME")->value, "/a");
    EXPECT_EQ(clv_sym_file_select(table, "Hom"), nullptr);
}

TEST(clv_sym_file, writes_the_format_that_other_programs_read)
{
    temp_folder folder;
    clv_sym_file table;
    clv_sym_file_update(table, SYM_PATH, "TEMP", "C:\\tmp");
    clv_sym_file_update(table, SYM_INT, "COUNT", "-5");
    clv_sym_file_update(table, SYM_BOOL, "FLAG", "true");
    clv_sym_file_update(table, SYM_STRING, "NONE", "");
    clv_sym_file_update(table, SYM_STRING, "LONG", std::string(1100, 'x').c_str());
    clv_sym_file_volatile_insert(table, SYM_STRING, "SECRET", "x");
    ASSERT_EQ(clv_sym_file_write(table, (folder / "a").c_str()), 0);
    std::string piece = " \"" + std::string(520, 'x') + "\"\n";
    EXPECT_EQ(read_text(folder / "a"), "version 1\n"
                                       "path    TEMP = \"C:\\\\tmp\"\n"
                                       "int     COUNT = -5\n"
                                       "bool    FLAG = true\n"
                                       "string  NONE =\n"
                                       "string  LONG =" +
                                           piece + "              " + piece + "               \"" +
                                           std::string(60, 'x') + "\"\n");
}

TEST(clv_sym_file, whatever_is_typed_reads_back_the_same)
{
    temp_folder folder;
    std::mt19937 random(1);
    const std::string characters = "aZ09 _-+.=\"\\/*#'\n\r\t$({,\x01\x7f\xc3\xa4";
    auto text = [&](size_t most) {
        std::string out(random() % (most + 1), ' ');
        for (char &c : out)
            c = characters[random() % characters.size()];
        return out;
    };
    clv_sym_file table;
    for (const char *keyword : {"version", "path", "call", "true", "08", "void"})
        clv_sym_file_update(table, SYM_INT, keyword, keyword);
    for (int i = 0; i < 2000; ++i)
        clv_sym_file_update(table, i % 2 ? SYM_PATH : SYM_STRING, text(6).c_str(),
                            text(i % 50 ? 20 : 3000).c_str());
    ASSERT_EQ(clv_sym_file_write(table, (folder / "a").c_str()), 0);

    clv_sym_file again;
    ASSERT_TRUE(clv_sym_file_read(again, (folder / "a").c_str()));
    EXPECT_EQ(again.version, 1);
    ASSERT_EQ(again.entries.size(), table.entries.size());
    for (size_t i = 0; i < table.entries.size(); ++i) {
        EXPECT_EQ(again.entries[i].name, table.entries[i].name);
        EXPECT_EQ(again.entries[i].value, table.entries[i].value) << table.entries[i].name;
        EXPECT_EQ(again.entries[i].type, table.entries[i].type);
    }
}

// The next write would drop everything that a reader gives up on.
TEST(clv_sym_file, a_damaged_entry_costs_none_of_the_others)
{
    temp_folder folder;
    clv_sym_file table;
    ASSERT_TRUE(clv_sym_file_read(table, folder
                                             .file("a", "version 3\n"
                                                        "path A = plain\n"
                                                        "int NONE =\n"
                                                        "int B = -5\n"
                                                        "bool ALSO_NONE =\n"
                                                        "bool YES = true \"x\"\n"
                                                        "string BROKEN \"x\"\n"
                                                        "call D = \"x\"\n"
                                                        "string C = \"one\"\n  \" two\"\n")
                                             .c_str()));
    EXPECT_EQ(table.version, 3);
    EXPECT_EQ(clv_sym_file_print(table), "path    A = \"plain\"\n"
                                         "int     NONE =\n"
                                         "int     B = \"-5\"\n"
                                         "bool    ALSO_NONE =\n"
                                         "bool    YES = \"true\"\n"
                                         "string  C = \"one two\"\n");
    EXPECT_FALSE(clv_sym_file_read(table, (folder / "missing").c_str()));
    EXPECT_EQ(clv_sym_file_write(table, (folder / "no/where").c_str()), 5);
}
