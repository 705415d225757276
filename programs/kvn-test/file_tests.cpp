/*
 * Tries out the functions for files, folders, settings, logs and images from the command line. The
 * commands do not depend on each other: each takes its paths from argv, where argv[0] is the
 * command word, calls the function in question and prints what came of it. The two log commands
 * share print_blocks and differ only in the marks they look for. The table at the end joins these
 * functions with commands implemented elsewhere.
 */
#include "collect_infos.h"
#include "main_kvn_cfg.h"
#include "test_row.h"

#include "config/cfg.h"
#include "config/kvn_cfg_merge.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "foundation/speed_log.h"
#include "image/clv_tiff.h"
#include "image/img_type.h"

#include <cerrno>
#include <filesystem>
#include <libexif/exif-data.h>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

// Files, folders and logs.

namespace
{

// Prints a folder before what it contains and calls itself for each subfolder.
void list_folder(const std::string &folder)
{
    for (const std::string &name : dir_list(folder.c_str())) {
        const std::string path = gen_path({folder, name});
        const bool is_folder = clv_is_dir(path.c_str());
        printf("dir_list %s >%s<\n", is_folder ? "dir " : "file", path.c_str());
        // Links to folders are listed but not entered, as a link to a folder further up would send
        // the recursion round in circles. The error code keeps is_symlink from throwing.
        std::error_code ignored;
        if (is_folder && !std::filesystem::is_symlink(path, ignored))
            list_folder(path);
    }
}

int main_dir_list(int argc, char **argv)
{
    list_folder(argc > 1 ? argv[1] : ".");
    return 0;
}

int main_access(int argc, char **argv)
{
    if (argc < 2)
        return 0;
    const char *path = argv[1];
    debug_printf(__func__, __LINE__, " path >%s<\n", path);
    const unsigned rights = clv_access(path);
    const struct {
        const char *label;
        bool is_so;
    } CHECKS[] = {
        {"File ", clv_exists(path)},
        {"Write", (rights & CLV_WRITE) != 0},
        {"Read ", (rights & CLV_READ) != 0},
    };
    // Prints a line only for what holds; a path that does not exist and gives no rights prints
    // none.
    for (const auto &[label, is_so] : CHECKS)
        if (is_so)
            printf("%s OK >%s<\n", label, path);
    return 0;
}

// A template gives one name, and is none any more.
int main_tmpnam(int, char **)
{
    char name[] = "T.XXXXXXXX";
    for (int count = 0; count < 10; ++count) {
        // mkstemp writes the name over the X at the end of the array itself. Round 0 therefore
        // creates a file, which is removed again at once, while rounds 1 to 9 find no template,
        // get -1 and print the name of round 0 again.
        if (const int file = mkstemp(name); file >= 0) {
            close(file);
            unlink(name);
        }
        debug_printf(__func__, __LINE__, "Temp Name %2d >%s<\n", count, name);
    }
    return 0;
}

// The lines of a log from each `start` mark to the next `end`.
int print_blocks(int argc, char **argv, const char *start, const char *end)
{
    if (argc < 2) {
        printf("kvn-test %s log-file\n", argv[0]);
        return 0;
    }
    printf("kvn-test open >%s<\n", argv[1]);
    // The pointer closes the file on return and does not call fclose if the file could not be
    // opened.
    const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(argv[1], "re"), fclose);
    bool is_inside = false;
    // Without a file the loop ends before its first round, and the command still gives 0.
    while (const auto line = file ? clv_min_lex_fget_line(file.get()) : std::nullopt) {
        // The start mark is tested before the line is printed and the end mark after it, so both
        // marked lines belong to the block. A line with both marks is a block of its own, and a
        // second start mark inside a block prints another row of arrows.
        if (line->find(start) != line->npos) {
            puts(std::string(32, '>').c_str());
            is_inside = true;
        }
        if (!is_inside)
            continue;
        puts(line->c_str());
        if (line->find(end) != line->npos) {
            puts(std::string(32, '<').c_str());
            is_inside = false;
        }
    }
    return 0;
}

int main_scan_log(int argc, char **argv) { return print_blocks(argc, argv, "LOG_START", "LOG_END"); }
int main_collect(int argc, char **argv) { return print_blocks(argc, argv, "SPEED_ENTRY", "SPEED_EXIT"); }

int main_cfg_merge(int, char **)
{
    const auto merged =
        kvn_cfg_new_merge_files("./test-modes-list", "./test-user-modes-list", LOCK_MODE_NONE);
    // If the merge gave nothing, CFG_NO_FILE takes the place of the write error, so one message
    // covers both cases.
    if (const int error = merged ? kvn_cfg_write_as(*merged, "./tmp-modes-list") : CFG_NO_FILE)
        printf("ERROR: %d write >./tmp-modes-list<\n", error);
    return 0;
}

int main_img_fmt(int argc, char **argv)
{
    if (argc > 1) {
        const int format = clv_read_img_format(argv[1]);
        printf("%s ", clv_get_img_ext(format));
        clv_print_img_type(format);
    }
    return 0;
}

int main_tiff2jpeg(int argc, char **argv)
{
    if (argc > 2)
        return clv_tiff2jpeg(argv[1], argv[2]);
    puts("kvn-test tiff2jpeg src-image dst-image");
    return 1;
}

int main_exif_test(int argc, char **argv)
{
    if (argc < 2) {
        puts("Usage: kvn-test exif-test image.jpg");
        return 1;
    }
    // A file that cannot be read and one without EXIF data both end in a null pointer here and
    // give 2, while a missing parameter gives 1.
    const std::unique_ptr<ExifData, void (*)(ExifData *)> data(exif_data_new_from_file(argv[1]),
                                                               exif_data_unref);
    if (!data) {
        printf("File not readable or no EXIF data in file %s\n", argv[1]);
        return 2;
    }
    // The entry belongs to `data` and stays valid until that is released at the end of the
    // function.
    if (ExifEntry *entry = exif_content_get_entry(data->ifd[EXIF_IFD_0], EXIF_TAG_DATE_TIME)) {
        char value[1024];
        const std::string text = clv_str_trim(exif_entry_get_value(entry, value, sizeof value));
        if (!text.empty())
            printf("%s: %s\n", exif_tag_get_name_in_ifd(entry->tag, EXIF_IFD_0), text.c_str());
    }
    return 0;
}

// Gives a file to the administrator, for everybody to read.
int main_admin(int argc, char **argv)
{
    puts("admin");
    // Each condition is tested only if those before it did not hold, so the file is touched only
    // with root rights and a path. The owner is changed first: if chmod then fails, the file
    // already belongs to root. `errno` is printed directly behind the call that set it.
    if (geteuid() != 0)
        puts("The token does not have the specified privilege. \nYou must be logged on as Administrator.");
    else if (argc < 2)
        puts("kvn-test admin file");
    else if (chown(argv[1], 0, 0) != 0)
        printf("Could not set owner. Error: %d\n", errno);
    else if (chmod(argv[1], 0644) != 0)
        printf("Could not set rights. Error: %d\n", errno);
    else {
        puts("Successfully changed DACL");
        return 0;
    }
    return 1;
}

// The two lambdas are needed because those functions take `char *const *`: a `char **` converts to
// that, but a pointer to such a function does not convert to the type in the row.
constexpr test_row ROWS[] = {
    {"kvn-cfg", CONSOLE, main_kvn_cfg},
    {"kvn-cfg-debug", CONSOLE, main_kvn_cfg_debug},
    {"cfg-merge", CONSOLE, main_cfg_merge},
    {"collect-infos", CONSOLE, [](int argc, char **argv) { return main_collect_infos(argc, argv); }},
    {"dir-list", CONSOLE, main_dir_list},
    {"access", CONSOLE, main_access},
    {"-access", CONSOLE, main_access},
    {"admin", CONSOLE, main_admin},
    {"tmpnam", CONSOLE, main_tmpnam},
    {"-tmpnam", CONSOLE, main_tmpnam},
    {"scan-log", CONSOLE, main_scan_log},
    {"collect", CONSOLE, main_collect},
    {"speed-log", CONSOLE, [](int argc, char **argv) { return main_speed_log(argc, argv); }},
    {"-img-fmt", CONSOLE, main_img_fmt},
    {"tiff2jpeg", CONSOLE, main_tiff2jpeg},
    {"exif-test", CONSOLE, main_exif_test},
};

} // namespace

const std::span<const test_row> FILE_TESTS = ROWS;
