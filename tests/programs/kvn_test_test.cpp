/*
 * Runs the rows of kvn-test, a program whose first argument picks a small trial of some part of
 * the library, and checks exit status and output. Rows with a fixed result are in a table, and
 * rows that only have to run through are in a list. The other tests look at what a run leaves
 * behind, such as settings, an image list or renamed files. Each test() is a new process, so what
 * one run hands to the next has to be on disk.
 */
#include "image/img_files.h"
#include "program_test.h"
#include "scan/file_list.h"

using testing::EndsWith;
using testing::HasSubstr;

// In a home of its own, and without a display.
class kvn_test : public program_test
{
protected:
    kvn_test()
    {
        setenv("KVN_HOME", (folder / "home").c_str(), 1);
        setenv("KVN_DATA", (folder / "data").c_str(), 1);
        // Rows that open a window then have to fail with a message, whatever desktop the tests are
        // run from.
        unsetenv("DISPLAY");
    }
    int test(words arguments) { return run("kvn-test", std::move(arguments)); }
};

TEST_F(kvn_test, rows_print_what_the_library_gives)
{
    write_jpeg("a.jpg", {});
    // Two blocks are to be found: the line that holds both marks, and the three lines from
    // LOG_START to LOG_END. The lines a, b and d belong to neither and must not be printed.
    folder.file("scan.log", "a\nx LOG_START LOG_END\nb\nLOG_START\nc\nLOG_END\nd\n");
    // The leading zero makes 010 an octal number, which is printed as 8.
    folder.file("r.kvn-scr", "item vbox \"r\" { padding = 010; }");
    const std::string begin(32, '>'), end(32, '<');
    // The output is only a part of what has to appear. The order matters in one place:
    // script-print writes the new.kvn-scr that the next row parses. Some values can be worked out:
    // the x in 192.168.x is at index 8, counted from 0, and in #ffff80000000 each colour has four
    // digits, so 8000 is half of ffff and gives 128 or 0.5.
    const struct {
        words arguments;
        int status;
        std::string output;
    } CASES[] = {
        {{"-no-such-row"}, 1, "Kvn      Version ID 602043\nJob      Version ID 600243\n"},
        {{"no-such-row"}, 1, "Embedded Version ID 600243\n"},
        {{"sizeof"}, 0, " sizeof(long long unsigned int) 8 \nkvn_test_exit\n"},
        {{"web-kit", "no-such-row"}, 0, "web-kit test only under linux\nkvn_test_exit\n"},
        {{"set-cmp"}, 0, "main_set_cmp: >set1< >1:20<\nset-cmp diffs=1\n"},
        {{"set-rem"}, 0, ">set2:2+set4:4+set5:5<\nset-rem ende\n"},
        {{"encode-url"}, 0, ">var1=val1;var2=val2%20val2;ende<"},
        {{"parse-ip", "192.168.000.001"}, 0, "main_parse_ip: >192.168.0.1<\n"},
        {{"parse-ip", "192.168.x"}, 0, "main_parse_ip: ERROR at 8\n"},
        {{"percent-escape-out", "abc"}, 0, "%61%62%63"},
        {{"base_8_64", "scanner"}, 0, "base_8_64 >c2Nhbm5lcg==<\n"},
        {{"base_64_8", "c2Nhbm5lcg=="}, 0, "base_64_8 >scanner<\n"},
        {{"nr"}, 0, "1804289383 >"},
        {{"rgba", "#ffff80000000"}, 0, "rgb(255,128,0)\nrgb(1.0,0.5,0.0)\n"},
        {{"get-par", "set:par+set2:par2"}, 0, "get-par >set<>par<\nget-par >set2<>par2<\nget-par new"},
        {{"get-par"}, 1, "get-par \"set:par+set2:par2,...\""},
        {{"par-str-add-str"}, 0, "result >set1:set1set1+set2:par2+set3:par3<\n"},
        {{"drx-par-plus-test"}, 0, "drx_par_str_get_par           >str+str+str<\n"},
        {{"set-string"}, 0, "main_set_string: p >fileformat:"},
        {{"index-parse"}, 0, "test_variable_02_in"},
        {{"trace-log-calc"},
         0,
         "    prefix  first >>>>>>> 0003\n"
         "            entry(1) 0003\n"
         "            entry(5) 0006\n"
         "            entry(5) 0009\n"
         "            entry(3) 0012\n"
         "    postfix >>>>>>   0012\n"
         "    prefix  >>>>>>   0015\n"
         "            entry(4) 0015\n"
         "    postfix last <<<<<<< 0015\n"
         "kvn_test_exit\n"},
        {{"trace-log-calc", "1", "6", "3", "0"}, 0, "Schema 0003\nSchema 0006\nkvn_test_exit\n"},
        {{"trace-log-calc", "1", "3", "3", "1"},
         0,
         "entry(1) 0003\n    postfix >>>>>>   0003\nkvn_test_exit"},
        {{"scan-log", "scan.log"},
         0,
         "kvn-test open >scan.log<\n" + begin + "\nx LOG_START LOG_END\n" + end + "\n" + begin +
             "\nLOG_START\nc\nLOG_END\n" + end + "\nkvn_test_exit\n"},
        {{"-img-fmt", "a.jpg"}, 0, "jpg "},
        {{"exif-test", "a.jpg"}, 2, "File not readable or no EXIF data in file a.jpg\n"},
        {{"tiff2jpeg", "a.tif"}, 1, "kvn-test tiff2jpeg src-image dst-image\nkvn_test_exit\n"},
        {{"access", "a.jpg"}, 0, "File  OK >a.jpg<\nWrite OK >a.jpg<\nRead  OK >a.jpg<\n"},
        {{"pdftk-mpage"}, 0, "kvn_test_exit\n"},
        {{"script-print", "r.kvn-scr"}, 0, "  item vbox   \"r\"  {\n    padding = 8;\n  }\n"},
        {{"script-print", "r.kvn-scr", "new.kvn-scr"}, 0, "kvn_test_exit\n"},
        {{"script-parse", "new.kvn-scr"}, 0, "kvn_test_exit\n"},
        {{"script-print", "r.kvn-scr", "r.kvn-scr"}, 1, "overwrites"},
        {{"script-parse", "r.kvn-scr", "r.kvn-scr"}, 1, "no prototype found for >vbox<"},
        {{"simple-window"}, 1, "\"simple-window\" needs a display\n"},
        {{"midi"}, 1, "\n-test-input [device name]\nMIDI: Exit\n"},
        {{"midi", "-test-input", "no such input"}, 0, "\nMIDI: Input Test -1 >no such input<\nUsage\n"},
        {{"img-list", "-flag", "no-flag"}, 1, "usage: \n"},
        {{"img-list", "-flags", "image", "info"}, 0, "runtime "},
    };
    for (const auto &[arguments, status, output] : CASES) {
        // The first argument names the failing row, so no row may have an empty list of arguments.
        EXPECT_EQ(test(arguments), status) << arguments[0];
        EXPECT_THAT(said, HasSubstr(output)) << arguments[0];
    }
}

TEST_F(kvn_test, rows_that_need_no_words_run_through)
{
    for (const char *row : {"-tmpnam",        "cfg-merge",  "completion",       "data-list",
                            "dir-list",       "drx-script", "events",           "lex",
                            "lua-loop",       "mpage-list", "par-box",          "python",
                            "scanner",        "set-lang",   "string-escape",    "percent-escape-in",
                            "settings-check", "test",       "hotkey-translate", "time",
                            "utf-8"}) {
        EXPECT_EQ(test({row}), 0) << row;
        // The last line is checked as well as the status, to show that the row came to its end.
        EXPECT_THAT(said, EndsWith("kvn_test_exit\n")) << row;
    }
}

TEST_F(kvn_test, runs_the_lua_of_a_text_and_of_a_file)
{
    // The lua row is given no file name: it has to find test.lua in the current directory and call
    // test_file().
    folder.file("test.lua", "function test_file() print('of the file') end");
    const auto count = [this](const std::string &text) {
        int found = 0;
        // Goes on behind each find, so finds do not overlap. The text must not be empty, or the
        // search would stay where it is for ever.
        for (size_t at = 0; (at = said.find(text, at)) != said.npos; at += text.size())
            ++found;
        return found;
    };
    EXPECT_EQ(test({"lua"}), 0);
    EXPECT_EQ(count("Loop 0"), 15);
    EXPECT_EQ(count("  Lua Test String"), 10);
    EXPECT_EQ(count("of the file"), 10);
    EXPECT_EQ(test({"tcl"}), 0); // has no interpreter
    // Counts this run alone, since said no longer holds the output of the one before.
    EXPECT_EQ(count("Loop 0"), 10);
}

TEST_F(kvn_test, explains_itself_without_leaving_a_trace)
{
    EXPECT_EQ(test({}), 1);
    EXPECT_THAT(said, HasSubstr("kvn-test programm [options]\n"));
    // This is the KVN_HOME of the fixture, which was only named there and not created, so the
    // program itself would have made it.
    EXPECT_FALSE(std::filesystem::exists("home"));
}

TEST_F(kvn_test, logs_where_it_was_started)
{
    EXPECT_EQ(test({"-log"}), 0) << said;
    EXPECT_THAT(read_text("kvn-test.log"), EndsWith("________EOF________"));
}

TEST_F(kvn_test, settings_are_set_and_read_from_the_command_line)
{
    EXPECT_EQ(test({"kvn-cfg", "-file", "f", "-id", "A.B", "-int", "-val", "5", "-set"}), 0) << said;
    // A second process reads the value, so it must have been stored by the first.
    EXPECT_EQ(test({"kvn-cfg", "-file", "f", "-id", "A.B", "-int", "-get"}), 0);
    EXPECT_THAT(said, HasSubstr("do_get: int     ->5<-\n"));
}

TEST_F(kvn_test, image_lists_are_made_and_their_flags_edited)
{
    // The options work from left to right on one list: three entries are added, then entry 2 gets
    // the flags image and preview and loses image again, so that preview alone is left.
    EXPECT_EQ(test({"img-list", "-create", "list", "-append-n", "3", "-set-flags", "2", "image", "preview",
                    "-clr-flags", "2", "image"}),
              0)
        << said;
    const auto list = file_list_open("list");
    // The list is dereferenced below, so the test cannot go on without it.
    ASSERT_TRUE(list);
    EXPECT_EQ(file_list_used(*list), 3);
    const std::string entry = file_list_get_data(*list, file_list_nth(*list, 2));
    // The flags are the four bytes from offset 4, lowest byte first, and preview is the value 2.
    // The length is given because of the zero bytes.
    EXPECT_EQ(entry.substr(4, 4), std::string("\2\0\0\0", 4));
}

TEST_F(kvn_test, measuring_renames_leaves_the_pages_alone)
{
    std::filesystem::create_directory("0000");
    folder.file("0000/0001", "a page");
    EXPECT_EQ(test({"img-list", "-move-test-dir", "3", "-move-test", "3"}), 0);
    EXPECT_THAT(said, testing::Not(HasSubstr("ERROR")));
    EXPECT_EQ(read_text("0000/0001"), "a page");
    // The page must be alone again: a file left over from the trial would be counted here.
    EXPECT_EQ(std::ranges::distance(std::filesystem::directory_iterator("0000")), 1);
}

TEST_F(kvn_test, signals_reach_the_handlers_that_are_there)
{
    EXPECT_EQ(test({"signal-test"}), 0);
    // This is one text and not several checks, so the three handlers have to be called in this
    // order, with no other output between them or before the end.
    EXPECT_THAT(said, HasSubstr("Send signal    2 ---------------------\n"
                                "        signal-test-01\n"
                                "        signal-test-02\n"
                                "        signal-test-03\n"
                                "Send signal end"));
    EXPECT_THAT(said, HasSubstr("        signal-test-04-02 01 >g1<\n        signal-test-04-02 02 >g2<\n"));
}
