/*
 * Runs small script bodies against the text builtins and compares what they leave in the variables
 * with a table. text_script compiles and runs a body as it is constructed, so a test only reads r,
 * n and the messages afterwards. Wrong calls get a table of their own, because they must report
 * something and still let the script finish. The last test compiles the numbering orders into
 * scripts and runs them position by position.
 */
#include "compiled_script.h"
#include "naming/name_numbering.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

namespace
{

// A script whose statements set `r` (a text) or `n`.
struct text_script : compiled_script {
    // n starts at -99 and r empty, so a result that was never assigned can be recognized.
    // image_name, __var_trace_log_entry__, date_string and scan_time are declared because some
    // builtins use them without getting them as arguments. A body may contain several statements
    // but no declarations, since it lands in exec.
    explicit text_script(const std::string &body)
        : compiled_script(
              "init { int n = -99; string r = \"\"; string t = \"abcdef\"; ptr p; string image_name;\n"
              " string __var_trace_log_entry__; string date_string; int scan_time = 86400; }\n"
              "exec { " +
                  body + " }",
              name_text_builtins)
    {
        EXPECT_EQ(error, NAME_ERR_NONE) << body << said;
        run();
        EXPECT_EQ(script->error, NAME_ERR_NONE) << body;
    }
};

} // namespace

TEST(name_text_builtins, texts_and_numbers)
{
    // Several results differ from C: strcmp("a", "b") is 1, strcpy returns 0 and sprintf 1. substr
    // counts from 1, so 2, 3 of abcdef is bcd; a length of 0 or one too long runs to the end, and
    // a start of 0 or 7 empties the target. strlen counts bytes, which makes größe 7. Where target
    // and source are the same variable, the old value must be read before it is overwritten.
    struct {
        const char *body, *text;
        int number;
    } cases[] = {
        {R"(n = sprintf(r, "%s-%04d", t, 12);)", "abcdef-0012", 1},
        {R"(r = "a"; sprintf(r, "%s%s", r, r);)", "aa", -99},
        {R"(r = msprintf("%:xml:s", "<"); n = sprintf_escape(t, "");)", "&lt;", 1},
        {R"(n = build_image_name("%s.tif", t); r = image_name;)", "abcdef.tif", 1},
        {R"(n = build_trace_entry("%d", 5); r = __var_trace_log_entry__;)", "5", 1},
        {R"(n = strlen("größe");)", "", 7},
        {R"(r = "x"; n = strcpy(r, t);)", "abcdef", 0},
        {R"(r = "x"; n = strcat(r, t);)", "xabcdef", 7},
        {R"(r = "x"; n = strcat(r, r);)", "xx", 2},
        {R"(n = strcmp("a", "b");)", "", 1},
        {R"(n = strcmp("b", "a");)", "", -1},
        {R"(n = strcmp("a", "a");)", "", 0},
        {R"(n = strcmp("", "a");)", "", 1},
        {R"(n = strcmpi("ÄB", "äb");)", "", 0},
        {R"(n = strcmpi("AB\xff", "ab\xff");)", "", 0},
        {R"(n = substr(r, t, 2, 3);)", "bcd", 3},
        {R"(n = substr(r, t, 5, 9);)", "ef", 2},
        {R"(n = substr(r, t, 5, 0);)", "ef", 2},
        {R"(r = "x"; n = substr(r, t, 7, 1);)", "", 0},
        {R"(r = "x"; n = substr(r, t, 0, 1);)", "", 0},
        {R"(n = substr(t, t, 3, 1); r = t;)", "c", 1},
        {R"(r = toupper("größe x"); n = strcmp(tolower("ÄB"), "äb");)", "GRÖSSE X", 0},
        {R"(r = toupper("a\xff");)", "a\xff", -99},
        {R"(n = atoi("  -42abc");)", "", -42},
        {R"(n = atoi("abc");)", "", 0},
        {R"(n = atoi("99999999999");)", "", 2147483647},
        {R"(r = test_func();)", "test-test-func-test", -99},
        {R"(r = setting_value("Res:300+Mode:Color", "mode");)", "Color", -99},
        {R"(r = setting_value("Res:300", "mode");)", "NotFound(mode)", -99},
        {R"(r = setting_value("Note:\"A+B\"+Mode:Color", "note");)", "A+B", -99},
        {R"(r = lang_get_string("job", "No such text");)", "No such text", -99},
        {R"(r = lang_get("here", "job", "No such text");)", "No such text", -99},
        {R"(r = md5sum("abc"); n = strlen(sha256sum("abc"));)", "900150983cd24fb0d6963f7d28e17f72", 64},
        {R"(n = strlen(sha512sum("abc"));)", "", 128},
        {R"(if strcmp(md5sum(), md5sum()) n = 1;)", "", 1},
    };
    // The empty said is part of the check: bytes that are not UTF-8, a number too large for an int
    // and a setting that is not found are handled without a message.
    for (auto &c : cases) {
        text_script script(c.body);
        EXPECT_EQ(script.text("r"), c.text) << c.body;
        EXPECT_EQ(script.number("n"), c.number) << c.body;
        EXPECT_EQ(script.said, "") << c.body;
    }
}

TEST(name_text_builtins, paths)
{
    // An empty part ends genpath, which is why c is lost after "" in the first case. Its root gets
    // forward slashes, while a backslash inside a later part stays; create_path converts those
    // too. repl_img_ext appends instead of replacing, a.jpg to a.jpg.tif, and returns the new
    // length, 9. For remove_extension a dot in a folder name or at the start of the file name is
    // no extension.
    struct {
        const char *body, *path;
        int number;
    } cases[] = {
        {R"(n = genpath(r, "\\root", "/a/", "b", "", "c");)", "/root/a/b", 0},
        {R"(n = genpath(r, "c:", "");)", "c:/", 0},
        {R"(n = genpath(r, "", "a", "b");)", "/a/b", 0},
        {R"(n = genpath(r, "/", "a\\b", "c");)", "/a\\b/c", 0},
        {R"(n = create_path(r, 0, "/scans/", "info", "info.main");)", "/scans/info/info.main", 0},
        {R"(n = create_path(r, 0, "c:\\scans", "2024\\may\\a.tif");)", "c:/scans/2024/may/a.tif", 0},
        {R"(r = "a.tif"; n = repl_img_ext(r, "tif", 1);)", "a.tif", 5},
        {R"(r = "a.jpg"; n = repl_img_ext(r, "tif");)", "a.jpg.tif", 9},
        {R"(r = "a.jpg"; repl_img_ext(r, "tif", 0);)", "a.jpg", -99},
        {R"(r = remove_extension("dir.d/file");)", "dir.d/file", -99},
        {R"(r = remove_extension(".profile");)", ".profile", -99},
        {R"(r = full_path_without_extension("a.b/c.tar.gz");)", "a.b/c.tar", -99},
        {R"(r = remove_extension("");)", "", -99},
    };
    for (auto &c : cases) {
        text_script script(c.body);
        EXPECT_EQ(script.text("r"), c.path) << c.body;
        EXPECT_EQ(script.number("n"), c.number) << c.body;
    }
}

TEST(name_text_builtins, files)
{
    temp_folder folder;
    std::string path = folder / "new/folder/page.txt";
    // printf_file creates the missing folders and replaces the content: the shorter second text
    // leaves nothing of the first.
    text_script whole("n = printf_file(\"" + path + "\", \"%s\\n\", \"long text\"); printf_file(\"" + path +
                      "\", \"%s\", t); r = read_file(\"" + path + "\");");
    EXPECT_EQ(whole.text("r"), "abcdef");
    EXPECT_EQ(whole.number("n"), 1);

    text_script parts("p = fopen(\"" + path + "\", \"a\"); n = fprintf(p, \"-%d\\n\", 5); fclose(p);");
    EXPECT_EQ(read_text(path), "abcdef-5\n");
    EXPECT_EQ(parts.number("n"), 1);

    EXPECT_EQ(text_script("n = unlink(\"" + path + "\"); r = read_file(\"" + path + "\");").text("r"), "");
    // fopen creates no folders, unlike printf_file. The pointer stays unusable, and fprintf then
    // returns 0 instead of stopping the script.
    EXPECT_EQ(text_script("p = fopen(\"" + path + "/x\", \"w\"); n = fprintf(p, \"lost\");").number("n"), 0);
    EXPECT_EQ(text_script("n = printf_file(\"/proc/no/such\", \"lost\");").number("n"), 0);
    EXPECT_EQ(text_script("fclose(p); n = fclose(p);").number("n"), -1);
}

TEST(name_text_builtins, dates)
{
    // The expected texts hold only in UTC. scan_time is 86400 seconds, one day after the epoch,
    // hence 02.01.1970; 3660 seconds are 01:01.
    setenv("TZ", "UTC", 1);
    text_script script("build_date_string(\"%d.%m.%Y\"); n = sprintf_date(r, \"%B %H:%M\", 3660);"
                       "t = msprintf_date(\"%A\", 0);");
    EXPECT_EQ(script.text("date_string"), "02.01.1970");
    EXPECT_EQ(script.text("r"), "January 01:01");
    EXPECT_EQ(script.text("t"), "Thursday");
    unsetenv("TZ");
    for (const char *body : {"n = time();", "n = time(0);"}) {
        // The clock may move on while the script is compiled and run, so the result is only held
        // between two readings.
        const time_t before = time(nullptr);
        const auto now = text_script(body).number("n");
        EXPECT_TRUE(now >= before && now <= time(nullptr)) << body;
    }
}

TEST(name_text_builtins, a_wrong_call_is_reported_and_the_script_goes_on)
{
    // The constructor already demands that the script ends without an error, so a wrong call shows
    // only in its result and its message. The result is not the same everywhere: -1, -2 or -4 for
    // numbers, and remove_extension returns an error text as its value. sprintf keeps what it had
    // formed before the bad argument, here "a".
    struct {
        const char *body, *text;
        int number;
        const char *message;
    } cases[] = {
        {"n = sprintf();", "", -1, "sprintf: ERROR wrong par count 0\n"},
        {"n = sprintf(5, t);", "", -1, "ERROR: sprintf par 1 string expected\n"},
        {"n = sprintf(r, \"a%d\", t);", "a", -1,
         "ERROR: line 0 col 0 argument list, wrong data typ. t Must be an integer or char\n"},
        {"n = strcpy(r, 5);", "", -1, "ERROR: strcpy par 2 string expected\n"},
        {"n = fprintf(t, \"text\");", "", -1, "ERROR: fprintf par 1 ptr expected\n"},
        {"n = create_path(r, 0);", "", -1, "create_path: ERROR wrong par count 2\n"},
        {"n = create_path(r, 0, t, 5);", "", -1, "ERROR: create_path par 4 string expected\n"},
        {"r = toupper(5);", "", -99, "ERROR: toupper par 1 string expected\n"},
        {"r = remove_extension(5);", "error(1) exepected string", -99,
         "ERROR: remove_extension par 1 string expected\n"},
        {"n = magazine_duplex(1, t, 1);", "", -2, "ERROR: magazine_duplex 2 expected int\n"},
        {"n = magazine_simplex(1);", "", -4, "magazine_simplex: ERROR wrong par count 1\n"},
    };
    for (auto &c : cases) {
        text_script script(c.body);
        EXPECT_EQ(script.text("r"), c.text) << c.body;
        EXPECT_EQ(script.number("n"), c.number) << c.body;
        EXPECT_EQ(script.said, c.message) << c.body;
    }
}

TEST(name_numbering, every_order_gives_every_page_once)
{
    // pages lists the page number for positions 0, 1, 2 and so on. Two step skips numbers:
    // position 2 gives 1 + 2 * 2 = 5. In the magazine of 8 images neighbours share one side of a
    // sheet, so they add up to 9: 4 and 5, 2 and 7, 6 and 3, 8 and 1.
    struct {
        const char *order;
        int images;
        std::vector<int> pages;
    } cases[] = {
        {"__numbering_order_normal__", 4, {1, 2, 3, 4}},
        {"__numbering_order_backward__", 4, {4, 3, 2, 1}},
        {"__numbering_order_two_step__", 4, {1, 3, 5, 7}},
        {"__numbering_order_magazine__", 8, {4, 5, 2, 7, 6, 3, 8, 1}},
        {"__numbering_order_magazine__", 6, {4, 2, 5, 3, 6, 1}},
        {"__numbering_order_magazine__", 4, {2, 3, 4, 1}},
        {"__numbering_order_magazine_duplex__", 8, {6, 4, 3, 5, 8, 2, 1, 7}},
        {"__numbering_order_magazine_duplex__", 6, {4, 3, 6, 2, 1, 5}},
        {"__numbering_order_magazine_duplex__", 4, {4, 2, 1, 3}},
        {"__numbering_order_newspaper__", 6, {1, 3, 5, 2, 4, 6}},
        {"__numbering_order_newspaper_duplex__", 4, {2, 1, 4, 3}},
        {"__numbering_order_bookcradle_odd__", 6, {1, 3, 5, 6, 4, 2}},
    };
    for (auto &c : cases) {
        // An order consists of two pieces of source: the fixed part holds declarations and must go
        // into init, the function part holds statements for exec.
        compiled_script script("init {\n" + image_name_numbering_order_get_fixed(c.order) +
                                   "int image_pos; int images; int numbering_offset = 1; int page_number;"
                                   "int page_number_reverse; }\nexec {\n" +
                                   image_name_numbering_order_get_function(c.order) + "}",
                               name_text_builtins);
        ASSERT_EQ(script.error, NAME_ERR_NONE) << c.order << script.said;
        std::vector<int> pages;
        // One script serves the whole sequence, so variables that an order keeps between images
        // live on from one position to the next.
        for (int position = 0; position < c.images; ++position) {
            name_symtab_put_val(script.script->symtab, "image_pos", position);
            name_symtab_put_val(script.script->symtab, "images", c.images);
            script.run();
            pages.push_back(script.number("page_number"));
        }
        EXPECT_EQ(pages, c.pages) << c.order;
    }
    // An unknown or null order gives a bare line end, which can be put into a script without
    // changing it.
    EXPECT_EQ(image_name_numbering_order_get_function("none"), "\n");
    EXPECT_EQ(image_name_numbering_order_get_fixed(nullptr), "\n");
    EXPECT_EQ(image_name_numbering_order_get_fixed("__numbering_order_magazine__"),
              "  string settings_fixed = \"splitting:auto+duplex:off\";\n  int __iTmp__ = 0;\n");
}
