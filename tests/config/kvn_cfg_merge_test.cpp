/*
 * Checks how one settings tree is merged into another, in memory and from a shipped file into a
 * user's file, and how repeated items are thinned out. The trees are compared as text: merged()
 * parses both sides, applies the given merge function and returns the destination, and body()
 * strips the header.
 */
#include "config/kvn_cfg_merge.h"

#include "config/cfg.h"
#include "config/kvn_cfg_text.h"
#include "temp_folder.h"

#include <chrono>
#include <gtest/gtest.h>
#include <thread>

namespace
{

std::string body(kvn_cfg &cfg)
{
    // Everything up to the end of the version line is dropped, so the expected texts begin with
    // the first item.
    std::string text = kvn_cfg_write_text(cfg);
    return text.substr(text.find('\n', text.find("version=")) + 1);
}

std::string merged(const char *source, const char *destination, decltype(kvn_cfg_merge) merge)
{
    auto from = kvn_cfg_from_mem(source), to = kvn_cfg_from_mem(destination);
    merge(from->root, to->root);
    return body(*to);
}

} // namespace

TEST(kvn_cfg_merge, adds_what_is_missing_or_replaces_what_fits)
{
    // X is 5 after a merge and 1 after a replace. S stays 7 both times because a string does not
    // fit an int, while a lang text may replace the string L. Y is missing and is appended in both
    // cases.
    const char *source = "int X 1 int Y 2 string S \"new\" enable On lang L lang_get(\"c\", \"g\", \"t\")";
    const char *destination = "int X 5 int S 7 disable On string L \"own\"";
    EXPECT_EQ(merged(source, destination, kvn_cfg_merge),
              "int X 5\nint S 7\ndisable \"On\"\nstring L   \"own\"\nint Y 2\n");
    EXPECT_EQ(merged(source, destination, kvn_cfg_replace),
              "int X 1\nint S 7\ndisable \"On\"\nlang L  lang_get( \"c\",  \"g\",  \"t\")\nint Y 2\n");
    EXPECT_EQ(
        merged("group A { group B { int C 1 } }", "group A { int D 2 }", kvn_cfg_merge),
        "group  \"A\" {\n  int D 2\n  group  \"B\" {\n    int C 1\n  }  /*  \"B\" */\n}  /*  \"A\" */\n");
    // The group A cannot go into an int of that name, and C, which comes after it, is not added
    // either.
    EXPECT_EQ(merged("group A { int B 1 } int C 2", "int A 3", kvn_cfg_merge), "int A 3\n");
}

TEST(kvn_cfg_merge, a_shipped_file_is_merged_once_it_is_newer)
{
    temp_folder folder;
    std::string user = folder.file("user", "int A 1\n");
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the clock of the file system ticks slowly
    std::string shipped = folder.file("shipped", "int A 2 int B 2\n");
    // This handle holds the shipped file locked for writing; the merge must be able to read it all
    // the same.
    auto another_program = kvn_cfg_open(shipped.c_str(), LOCK_MODE_WRITE);
    auto cfg = kvn_cfg_new_merge_files_if_new(shipped.c_str(), user.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(body(*cfg), "int A 1\nint B 2\n");
    kvn_cfg_unlink_item_by_id(cfg->root, "B");
    // Writing makes the user's file newer than the shipped one, so the next call has nothing to
    // merge.
    EXPECT_EQ(kvn_cfg_write(*cfg), 0);
    // The old handle has to go first: in a plain assignment the file would be opened again while
    // it is still held.
    cfg.reset();
    cfg = kvn_cfg_new_merge_files_if_new(shipped.c_str(), user.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(body(*cfg), "int A 1\n"); // what the user removed stays removed
}

TEST(kvn_cfg_merge, one_item_of_each_name_stays)
{
    temp_folder folder;
    // Of Count the first stays, of S the middle one, "yy". Both E stay, one of them being empty,
    // and so do both groups G.
    std::string path =
        folder.file("a", "int Count 1 int Count 2 int Count 3 group G { string S \"x\" string S \"yy\" "
                         "string S \"z\" string E \"\" string E \"a\" } group G { int Count 4 }");
    EXPECT_EQ(kvn_cfg_check(path.c_str()), 0);
    EXPECT_EQ(body(*kvn_cfg_open(path.c_str(), LOCK_MODE_NONE)),
              "int Count 1\ngroup  \"G\" {\n  string S   \"yy\"\n  string E  \"\"\n  string E   \"a\"\n"
              "}  /*  \"G\" */\ngroup  \"G\" {\n  int Count 4\n}  /*  \"G\" */\n");
    auto holder = kvn_cfg_open(path.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(kvn_cfg_check(path.c_str()), CFG_REFUSED);
}
