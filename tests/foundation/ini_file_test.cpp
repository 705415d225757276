#include "foundation/ini_file.h"

#include "temp_folder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(ini_file, a_new_file_has_its_sections_in_the_order_in_which_they_came)
{
    temp_folder folder;
    ini_file file = ini_file_open((folder / "books.kvn-ini").c_str());
    EXPECT_EQ(ini_file_get_int(file, "mainWin", "w", 800), 800);
    ini_file_set_int(file, "", "version", 0);
    ini_file_set_text(file, "language", "language_file", "english.lang");
    ini_file_set_quoted(file, "language", "dstDir", "/home/a b");
    ini_file_set_int(file, "mainWin", "x", -1);
    ASSERT_EQ(ini_file_write(file), 0);
    EXPECT_EQ(read_text(file.path), "version=0\n"
                                    "\n[language]\n"
                                    "language_file=english.lang\n"
                                    "dstDir= \"/home/a b\"\n"
                                    "\n[mainWin]\n"
                                    "x=-1\n");
}

TEST(ini_file, reads_what_older_programs_and_people_write)
{
    temp_folder folder;
    ini_file file = ini_file_open(folder
                                      .file("a", "version=3\r\n"
                                                 "; a note\n"
                                                 "[ mainWin ]\n"
                                                 "  x = -5  \n"
                                                 "no equals sign\n"
                                                 "big=99999999999\n"
                                                 "[path\n"
                                                 "a= \"C:\\\\scans\\\\new\"\n"
                                                 "b=-plain text = \"x\"\n"
                                                 "[mainWin]\n"
                                                 "y=7")
                                      .c_str());
    EXPECT_EQ(ini_file_get_int(file, "", "version", 0), 3);
    EXPECT_EQ(ini_file_get_int(file, "mainWin", "x", 0), -5);
    EXPECT_EQ(ini_file_get_int(file, "mainWin", "y", 0), 7);
    EXPECT_EQ(ini_file_get_int(file, "mainWin", "big", 1), 1);
    EXPECT_EQ(ini_file_get_text(file, "path", "a"), "C:\\scans\\new");
    EXPECT_EQ(ini_file_get_text(file, "path", "b"), "-plain text = \"x\"");
    EXPECT_EQ(file.sections.size(), 3u);
}

TEST(ini_file, quoted_texts_come_back_the_same_whatever_they_hold)
{
    temp_folder folder;
    const std::string texts[] = {"", " blanks ", "a\nb\n\nc", "\"\\n\t=[;", std::string(5000, 'x'), "ä"};
    ini_file file = ini_file_open((folder / "a").c_str());
    for (const std::string &text : texts)
        ini_file_set_quoted(file, "texts", std::to_string(&text - texts), text);
    ASSERT_EQ(ini_file_write(file), 0);
    ini_file again = ini_file_open(file.path.c_str());
    for (const std::string &text : texts)
        EXPECT_EQ(ini_file_get_text(again, "texts", std::to_string(&text - texts), "none"), text);
}

TEST(ini_file, keys_that_the_program_does_not_know_stay_as_they_are)
{
    temp_folder folder;
    const std::string text = "version=0\n"
                             "\n[other]\n"
                             "a=-1\n"
                             "b= \"one\\n\"\n"
                             "   \"two\"\n"
                             "c=\n";
    ini_file file = ini_file_open(folder.file("a", text).c_str());
    ini_file_set_int(file, "", "version", 0);
    ASSERT_EQ(ini_file_write(file), 0);
    EXPECT_EQ(read_text(file.path), text);
}

TEST(ini_file, what_cannot_be_read_is_not_replaced)
{
    temp_folder folder;
    mkdir((folder / "a").c_str(), 0777);
    ini_file file = ini_file_open((folder / "a").c_str());
    EXPECT_EQ(ini_file_write(file), 2);
    EXPECT_EQ(ini_file_write(ini_file_open((folder / "none/a").c_str())), 4);
}
