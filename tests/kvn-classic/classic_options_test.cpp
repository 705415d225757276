/*
 * Tests what classic_options_read makes of a command line. The helper read() puts a program name
 * in front of the words, because argv has one at index 0.
 */
#include "classic_options.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

namespace
{
classic_options read(std::vector<const char *> words)
{
    words.insert(words.begin(), "kvn-classic");
    return classic_options_read(int(words.size()), words.data());
}
} // namespace

TEST(classic_options, values_stand_in_the_word_of_their_option)
{
    const classic_options options =
        read({"-i192.0.2.10:81", "-x", "-pproxy", "-t3", "-dfolder", "word", "-l"});
    EXPECT_EQ(options.addresse, "192.0.2.10:81");
    EXPECT_EQ(options.proxy, "proxy");
    EXPECT_EQ(options.scan_dir, "folder");
    EXPECT_FALSE(options.loop) << "a word without \"-\" ends them";
    EXPECT_FALSE(options.is_remote);
    // The ending .kvn-job is cut off, while the point within a.b stays.
    EXPECT_EQ(read({"-l", "-jobfile", "/jobs/a.b.kvn-job", "-n"}).job_file, "/jobs/a.b");
}

TEST(classic_options, a_scanner_names_itself_by_address_or_file)
{
    temp_folder folder;
    const std::string file = folder.file("pss.drx-kvn", "http://192.0.2.10/page\r\nmore");
    // An address may come from an option or from the first line of a file. In both cases the
    // scheme and the page are dropped, and a remote start does not loop, even with -l.
    for (const classic_options &options :
         {read({"-url", "http://192.0.2.10/page", "-l"}), read({file.c_str()})}) {
        EXPECT_TRUE(options.is_remote);
        EXPECT_EQ(options.url, "192.0.2.10");
        EXPECT_FALSE(options.loop);
    }
    const std::string missing = folder / "none";
    EXPECT_EQ(read({missing.c_str()}).missing_file, missing);
    // There is no result to compare: the call must return without reading past the last word.
    for (const char *last : {"-url", "-jobfile", "-", "-i"}) // without their values
        read({last});
}
