/*
 * Runs numbering scripts for a made-up job through index_test_run and checks the file names and
 * log lines that it reports. Each test puts a num-script, and in one case a page-index, into a
 * temporary folder and passes the folder and a number of images. The script texts at the top are
 * joined as a test needs them: paths and trace log, image names, text files.
 */
#include "naming/index_test.h"

#include "temp_folder.h"

#include <algorithm>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

// The schema of 6 closes a block of the trace log after six entries. The functions hand over their
// results by filling variables, as nothing is returned.
constexpr char PATHS[] = R"(
init { int __var_trace_log_on__ = 1; int __var_trace_log_entry_schema__ = 6; }
function __func_image_path__ { strcpy(image_path, "/deeds"); }
function __func_text_path__ { strcpy(__var_text_path__, ""); }
function __func_generate_multi_page_names__ { __append_mpage_display_list__("all.pdf"); }
function __func_trace_log_file__ { strcpy(__var_trace_log_file__, "deeds.log"); }
function __func_trace_log_path__ { strcpy(__var_trace_log_path__, "/logs"); }
function __func_trace_log_prefix__ { strcpy(__var_trace_log_prefix__, "begin"); }
function __func_trace_log_postfix__ { strcpy(__var_trace_log_postfix__, "end"); }
function __func_trace_log_entry_prefix__ { strcpy(__var_trace_log_entry_prefix__, "<"); }
function __func_trace_log_entry_postfix__ { strcpy(__var_trace_log_entry_postfix__, ">");
}
function __func_trace_log_entry__ { sprintf(__var_trace_log_entry__, "%d", image_pos); }
)";
// image_pos counts from 0, so the first of 7 images becomes "1 of 7.tif".
constexpr char NAMES[] = R"(
function __func_generate_display_names__
{
  sprintf(image_name, "%d of %d.tif", image_pos + 1, images);
  __append_display_list__(image_name);
}
)";
// The division drops the remainder: images 0 and 1 both get 0.txt, image 2 gets 1.txt.
constexpr char TEXTS[] = R"(
function __func_text_file__ { sprintf(__var_text_file__, "%d.txt", image_pos / 2); }
function __func_text_entry__ { strcpy(__var_text_entry__, "text"); }
)";

// The folder lives until the return, so callers can look at the result but not at the files.
index_test run(const std::string &script, int images = 20)
{
    const temp_folder folder;
    folder.file("num-script", script);
    return index_test_run(folder.path(), images);
}

} // namespace

TEST(index_test, shows_every_file_of_a_job)
{
    // Seven images are one more than a block of the trace log holds, which leaves a second block
    // with a single entry.
    const index_test test = run(std::string(PATHS) + NAMES, 7);
    EXPECT_TRUE(test.compiled);
    EXPECT_EQ(test.image_path, "/deeds");
    EXPECT_THAT(test.documents, ElementsAre("/deeds/all.pdf"));
    ASSERT_EQ(test.images.size(), 7u);
    EXPECT_EQ(test.images.front(), "/deeds/1 of 7.tif");
    EXPECT_EQ(test.images.back(), "/deeds/7 of 7.tif");
    EXPECT_TRUE(test.trace_log_on);
    EXPECT_EQ(test.trace_log, "/logs/deeds.log");
    EXPECT_THAT(test.trace_log_lines, ElementsAre("begin", "<", "0", "1", "2", "3", "4", "5", ">", "<", "6",
                                                  ">", "end")); // the last block is closed, too
    EXPECT_EQ(test.text_path, "");
    EXPECT_EQ(test.double_name, "");
}

// Each call in the script aims at a path in the folder, where a file written or deleted would show
// up in the listing at the end.
TEST(index_test, writes_and_deletes_nothing)
{
    const temp_folder folder;
    folder.file("kept", "text");
    std::string script = R"(
init { ptr file; }
function __func_image_path__
{
  strcpy(capture_path_tmp, "@/tmp");
  strcpy(info_tmp, "@/tmp/info");
  file = fopen("@/opened", "w");
  fprintf(file, "text");
  printf_file("@/new/text", "text");
  unlink("@/kept");
  __func_printf_meta_data_file__("text");
  __func_printf_info_data_file__("xml", "text");
  __func_info_file_set_var__("name", "text");
  __func_info_file_write_vars__("@/info");
  __append_multi_page_list__("list", "text");
  __write_multi_page_list__("list", "@/list");
  execute(0, "@/out/text", "touch @/made", "@/log");
  strcpy(image_path, "/deeds");
}
)";
    // The search goes on at the start of the inserted path, so the loop ends only if that path has
    // no '@' of its own.
    for (size_t at = 0; (at = script.find('@', at)) != script.npos;)
        script.replace(at, 1, folder.path());
    folder.file("num-script", script);
    // image_path is set by the last statement, so this also shows that the script got past all the
    // calls before it.
    EXPECT_EQ(index_test_run(folder.path(), 1).image_path, "/deeds");
    std::vector<std::string> left;
    // This lists the top level only, which is enough: "@/new/text" would show up as "new". The
    // order of the entries is not defined, hence the unordered comparison.
    for (const auto &file : std::filesystem::directory_iterator(folder.path()))
        left.push_back(file.path().filename());
    EXPECT_THAT(left, testing::UnorderedElementsAre("kept", "num-script"));
}

TEST(index_test, finds_files_that_would_be_written_twice)
{
    const index_test texts = run(std::string(PATHS) + NAMES + TEXTS, 3);
    // The text path is empty, so the files land beside the images in /deeds.
    EXPECT_THAT(texts.text_lines,
                ElementsAre("/deeds/0.txt", "text", "/deeds/0.txt", "text", "/deeds/1.txt", "text"));
    EXPECT_EQ(texts.double_name, "/deeds/0.txt");
    // The names would clash just as above, among 20 images, but the text files are switched off.
    const index_test off = run(std::string("init { int __var_text_file_on__ = 0; }") + NAMES + TEXTS);
    EXPECT_EQ(off.double_name, "") << "they are not written";

    const index_test names =
        run("function __func_generate_display_names__ { __append_display_list__(\"a\"); }");
    // A name that occurs twenty times stays in the list twenty times; nothing is merged.
    EXPECT_EQ(std::ranges::count(names.images, "a"), 20);
    EXPECT_EQ(names.double_name, "a");
}

TEST(index_test, counts_the_index_fields_on_from_page_to_page)
{
    const temp_folder folder;
    folder.file("num-script", R"(
init { evolving int folio = 0; local string mark = ""; }
function __func_page_indexe__ { folio = folio + 2; }
function __func_generate_display_names__
{
  sprintf(image_name, "%d%s", folio, mark);
  __append_display_list__(image_name);
  strcpy(mark, "changed");
}
)");
    folder.file("page-index", "version=1\ngroup \"default\" {\n  group \"local\" { string mark \"r\" }\n"
                              "  group \"evolving\" { int folio 5 }\n}\n");
    // folio starts from the 5 of page-index, not from the 0 in the script, and keeps growing: 5 +
    // 2 = 7, then 9 and 11. mark is local and gets its "r" back for each page, although the script
    // changes it after every name.
    const index_test test = index_test_run(folder.path(), 3);
    EXPECT_THAT(test.images, ElementsAre("7r", "9r", "11r"));
    EXPECT_EQ(test.double_name, "");
}

TEST(index_test, tells_when_a_job_has_no_place_for_its_files)
{
    // The path is set to an empty text here, which brings in the substitute folder. In the tests
    // above that have no such function at all, the names stay bare.
    const index_test test =
        run("function __func_image_path__ { strcpy(image_path, \"\"); }" + std::string(NAMES), 1);
    EXPECT_THAT(test.images, ElementsAre("unknown-image-path/1 of 1.tif"));
}

TEST(index_test, a_script_that_does_not_compile_gives_nothing)
{
    // The empty text stands for a folder without a num-script; that fails as well, but has no
    // message.
    for (const char *script : {"function {", ""}) {
        const temp_folder folder;
        if (*script)
            folder.file("num-script", script);
        const index_test test = index_test_run(folder.path());
        EXPECT_FALSE(test.compiled);
        // Lines count from 1 and columns from 0, so the brace after "function " is at 1:9.
        EXPECT_EQ(test.why_not, *script ? "ERROR syntax: 1:9 expected  identifier" : "");
    }
}

TEST(index_test, tells_why_names_are_missing)
{
    // The script compiles, and the division fails when it runs: `compiled` stays true, while the
    // reason is found in why_not.
    const index_test test =
        run("function __func_generate_display_names__ { image_pos = 1 / images_processed; }");
    EXPECT_TRUE(test.compiled);
    EXPECT_TRUE(test.images.empty());
    EXPECT_THAT(test.why_not, testing::HasSubstr("Division by zero"));
}
