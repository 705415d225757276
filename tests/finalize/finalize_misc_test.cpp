/*
 * Checks the helpers around finalize one by one, without a queue: which target paths are refused,
 * what part of a log is shown, error texts, command files, custom info, marks and the pictures
 * handed to other programs. Most tests write small files into a temp_folder, call one helper and
 * compare its result. They share no fixture. Only the test of the marks changes global state, by
 * pointing KVN_ENV.path_drx_finalize at its own folder.
 */
#include "config/kvn_env.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_log.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_marks.h"
#include "finalize/finalize_misc.h"
#include "finalize/finalize_path.h"
#include "finalize/finalize_pictures.h"
#include "image/clv_img_check.h"
#include "image/img_files.h"
#include "naming/name_job.h"
#include "temp_folder.h"

#include <glib.h>
#include <gtest/gtest.h>

TEST(finalize_path, what_nobody_wants_emptied_is_refused)
{
    const std::string home = g_get_home_dir();
    temp_folder folder;
    // A link to the home directory must be followed, or the home could be emptied under another
    // name.
    std::filesystem::create_symlink(home, folder / "link");
    struct {
        std::string path;
        int error;
    } const cases[] = {
        {"", FINALIZE_ERR_PATH},
        {"/", FINALIZE_ERR_PATH},
        {"scans", FINALIZE_ERR_PATH}, // it would be where the program was started
        {"D:/scans", FINALIZE_ERR_PATH},
        {"//tmp/..", FINALIZE_ERR_PATH},
        {"/tmp/a\"b", FINALIZE_ERR_PATH},
        {home, FINALIZE_ERR_SYSTEM_PATH},
        {home + "/x/..//", FINALIZE_ERR_SYSTEM_PATH},
        {folder / "link", FINALIZE_ERR_SYSTEM_PATH},
        {home + "/scans", 0},
        {home + "-2", 0},
        {folder.path(), 0},
    };
    // Paths are judged by where they lead: "//tmp/.." is the root and home + "/x/..//" is the home
    // itself. A directory in the home is allowed, and so is home + "-2", which only begins with
    // the same letters.
    for (const auto &c : cases)
        EXPECT_EQ(finalize_check_finalize_path(c.path.c_str()), c.error) << c.path;
    // Null stands apart from the table because a std::string cannot be made from it.
    EXPECT_EQ(finalize_check_finalize_path(nullptr), FINALIZE_ERR_PATH);
}

TEST(finalize_log, shows_the_last_page_before_an_error)
{
    temp_folder folder;
    // The quote after the first exec is left open on purpose of the input: the parser has to find
    // the next position line all the same, and also behind a time of day.
    const std::string pages = "finalize_exec_srcid \"0000/0001\"\nfinalize_exec_position 0\nexec \"a\n"
                              "10:00:00 finalize_exec_position 1\nexec b\n";
    auto range = [&](const std::string &text) {
        return finalize_parse_show_logfile(folder.file("exec.log", text).c_str());
    };
    const finalize_log_range failed = range(pages + "finalize_exec_error_exit_position 1\n");
    // The range begins at the line of position 1, with its time, and ends where the error line
    // begins. The first three lines have 32, 25 and 8 bytes, so it runs from 65 to 106.
    EXPECT_EQ(failed.start, static_cast<int64_t>(pages.find("10:00:00")));
    EXPECT_EQ(failed.end, static_cast<int64_t>(pages.size()));
    const finalize_log_range ready = range(pages + "finalize_exec_exit_position 1\n");
    // A log that ends without an error has nothing to show, which is the empty range 0 to 0.
    EXPECT_EQ(ready.start, 0);
    EXPECT_EQ(ready.end, 0);
    EXPECT_EQ(range("finalize_exec_position x\n").error, FINALIZE_ERR_PARSE);
}

TEST(finalize_err, every_code_has_a_text)
{
    EXPECT_STREQ(finalize_err_str(95), "ERROR: Open cmd file");
    EXPECT_STREQ(finalize_err_str(107), "ERROR: No such file or directory");
    // A number without an entry still gets a text, not null, so callers can print the result
    // directly.
    EXPECT_STREQ(finalize_err_str(13), "Unknown ERROR");
    EXPECT_STREQ(finalize_status_str(FINALIZE_THREAD_PAUSE), "FINALIZE_THREAD_PAUSE");
}

TEST(finalize_cmd_file, counts_when_it_is_complete)
{
    temp_folder folder;
    // A file counts as complete by its last word, "eof", with or without one line break after it.
    // A file cut off while it was written lacks that word. The texts below are all shorter than
    // it, so they also try reading back from the end of a file that is too short.
    for (const char *text : {"stop\neof", "stop\neof\n"}) // the second was written by hand
        EXPECT_TRUE(finalize_cmd_file_complete(folder.file("a", text).c_str())) << text;
    for (const char *text : {"", "of", "\n", "eo"})
        EXPECT_FALSE(finalize_cmd_file_complete(folder.file("a", text).c_str())) << text;
    EXPECT_FALSE(finalize_cmd_file_complete((folder / "none").c_str()));
    // Text is quoted, with its quotes and line breaks escaped so that a command stays on one line.
    // Keywords and numbers are written bare.
    EXPECT_EQ(finalize_write_cmd(CMD_CREATE_TRACE_LOG, {"a\"\n", CMD_ENTRY_POSTFIX, 5}),
              "create_trace_log \"a\\\"\\n\" entry_postfix 5\n");
}

TEST(finalize_misc, custom_info_becomes_variables)
{
    temp_folder folder;
    std::filesystem::create_directories(folder / "info/0000");
    folder.file("info/0000/0001.custom-info",
                "version=1\nint one_image_width 5\nint two_image_width 7\nstring own \"text\"\n");
    auto script = name_new_from_file(
        folder
            .file("num-script",
                  "init { int shipyard_image_width = 1; int shipyard_image_height = 2; } exec { }")
            .c_str());
    // The info files are looked up below this variable, as info/<id>.custom-info, so it must be
    // set before the first read.
    name_symtab_put_val(script->symtab, "capture_path_tmp", folder.path());
    auto number = [&](const char *name) { return name_symtab_get(script->symtab, name)->value.number; };

    // A page without custom info is no error: the result is 1 and the width keeps the 1 from the
    // script's init block.
    EXPECT_EQ(finalize_misc_read_custom_info(script.get(), "0000/0002", nullptr), 1);
    EXPECT_EQ(finalize_misc_read_custom_info_with_prefix(script.get(), "0000/0002", "one", nullptr), 1);
    EXPECT_EQ(number("shipyard_image_width"), 1);
    EXPECT_EQ(finalize_misc_read_custom_info(script.get(), "0000/0001", nullptr), 0);
    EXPECT_EQ(name_symtab_get(script->symtab, "own")->text, "text");
    EXPECT_EQ(finalize_misc_read_custom_info_with_prefix(script.get(), "0000/0001", "two", nullptr), 0);
    // The prefix "two" picks two_image_width, 7, for shipyard_image_width. The file has no
    // two_image_height, so the height becomes 0 and does not keep its 2 from init, which would
    // belong to no picture.
    EXPECT_EQ(number("shipyard_image_width"), 7);
    EXPECT_EQ(number("shipyard_image_height"), 0);
    EXPECT_EQ(finalize_misc_read_custom_info(nullptr, "0000/0001", nullptr), FINALIZE_ERR_INFO_FILE);
}

TEST(finalize_marks, go_with_the_directory_of_their_files_but_not_with_its_disk)
{
    const temp_folder home;
    KVN_ENV.path_drx_finalize = home / "finalize";
    for (const char *directory : {"finalize", "out/kept", "out/removed", "disk/away"})
        std::filesystem::create_directories(home / directory);
    for (const char *name : {"out/kept/a", "out/removed/a", "disk/away/a"}) {
        const std::string file = home.file(name, "a");
        finalize_marks_put(file, file, "mark");
        EXPECT_EQ(finalize_marks_get(file), "mark");
        // The file is written again before the mark is asked for, and a mark does not hold for
        // changed contents.
        EXPECT_EQ(finalize_marks_get(home.file(name, "another")), "");
    }
    std::filesystem::remove_all(home / "out/removed");
    std::filesystem::remove_all(home / "disk/away");
    finalize_marks_tidy();
    // Three marks were put and two must be left. The directory "out" still holds "kept", so
    // "removed" was really deleted; "disk" is now empty, like a mount point without its disk, and
    // its mark has to stay for when the disk returns.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(home / "finalize/finished"), {}), 2);
}

// Programs that show pictures as they lie in their files are given others.
TEST(finalize_pictures, pages_come_upright_and_in_proportion)
{
    const temp_folder capture;
    std::filesystem::create_directories(capture / "images/0000");
    const std::string page = capture / "images/0000/0001";
    for (const char *program : {"vips", "tesseract"}) {
        const auto size_of = [&] {
            const finalize_pictures command({program, page, "out"}, capture.path());
            // Argument 1 is the page's place in the command, and by now names the picture that the
            // program would be given.
            const clv_img_header given = clv_img_check_get_wh(command.arguments[1].c_str());
            EXPECT_EQ(given.orientation, 1) << program;
            return std::pair(given.width, given.height);
        };
        // Orientation 6 asks for a quarter turn, so 30 x 20 comes out as 20 x 30.
        write_jpeg(page, {.width = 30, .height = 20}, {.orientation = 6});
        EXPECT_EQ(size_of(), std::pair(20, 30)) << program;
        // The TIFF replaces the JPEG under the same name without an extension. At 200 dots across
        // and 100 down, its 20 rows are as high as 40 rows at 200, so 30 x 20 becomes 30 x 40.
        write_tiff(page, {.width = 30, .height = 20}, {.dots = 200, .dots_down = 100});
        EXPECT_EQ(size_of(), std::pair(30, 40)) << program;
    }
}
