/*
 * Turns the command line into one job and its exit code. main sets up the texts, folders and log,
 * then lang_edit takes word after word from a cursor: options leave their values in `shown` or
 * switch the log, and the first command gets the rest of the cursor and ends the loop. The
 * commands that write a language source file, check and convert, take a turn on it first, since
 * translators may save it at the same time.
 */
#include "check.h"
#include "compile.h"
#include "edit.h"
#include "import.h"
#include "lang_global.h"
#include "lang_src.h"

#include "dialog/kvn_gtk.h"
#include "foundation/clv_args.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "foundation/sprintf_date.h"
#include "platform/data_path.h"
#include "platform/file_turn.h"

#include <ctime>

// The texts of all programs in other languages: collected from the sources, translated in a window, and
// compiled into what the programs read.

namespace
{

constexpr char USAGE[] =
    R"(lang - collects the texts of the programs, has them translated in a window, and compiles them

usage :
---------------------------------------------------------------
lang [options] [commands]

options:
---------------------------------------------------------------
--help   - Display this help

commands:
---------------------------------------------------------------
compile         - Compile lang src file to language file/s (default)
check           - Check language file
edit langsrc    - Gui
convert [options] src.lang-src dst.lang-src
options:
-------------------------------------------
-used-only  - Write only used items
)";

constexpr char COMPILE_USAGE[] = R"(
usage :
---------------------------------------------------------------
lang compile [options] lang_src_file

options:
---------------------------------------------------------------
-?		-	Display this help
-h		-	Display this help
-help		-	Display this help
-dst-dir	-	Destination directory
)";

constexpr char CHECK_USAGE[] = R"(
usage :
---------------------------------------------------------------
lang check [options] lang_file c_file

options:
---------------------------------------------------------------
help		-	Display this help
verbose 	-	Verbose

)";

// The numbers behind the words of the tables below. NONE is passed along as the answer for a word
// that a table does not have; END is 0, which no table entry uses.
enum word {
    END,
    OFORMAT,
    CHECK,
    COMPILE,
    EDIT,
    HELP,
    EXCEL,
    UNICODE,
    MODE_1,
    MODE_2,
    LANG_1,
    LANG_2,
    LOG,
    CONVERT,
    ONLY_USED,
    DST_DIR,
    VERBOSE,
    NONE,
};

// Commands and options share this table, and several spellings may lead to one number, as "split"
// and "compile" do.
constexpr name_id COMMANDS[] = {
    {"oformat", OFORMAT},
    {"check", CHECK},
    {"split", COMPILE},
    {"compile", COMPILE},
    {"edit", EDIT},
    {"excel", EXCEL},
    {"unicode", UNICODE},
    {"-clv", MODE_1},
    {"clv", MODE_1},
    {"-clv2", MODE_2},
    {"clv2", MODE_2},
    {"-log", LOG},
    {"log", LOG},
    {"-output-lang-1", LANG_1},
    {"-output-lang-2", LANG_2},
    {"-only-used", ONLY_USED},
    {"-used-only", ONLY_USED},
    {"convert", CONVERT},
};
constexpr name_id HELPS[] = {{"-?", HELP},   {"/?", HELP},     {"/help", HELP}, {"-help", HELP},
                             {"help", HELP}, {"--help", HELP}, {"-h", HELP}};
// Counted from 1, because lang_edit asks with 0 as the answer for an unknown format.
constexpr name_id OUTPUT_FORMATS[] = {{"gtk", 1}, {"lang", 2}};
constexpr name_id COMPILE_OPTIONS[] = {{"-h", HELP}, {"-?", HELP}, {"-help", HELP}, {"-dst-dir", DST_DIR}};
constexpr name_id CHECK_OPTIONS[] = {
    {"--help", HELP}, {"help", HELP},  {"-help", HELP},          {"-h", HELP},     {"--verbose", VERBOSE},
    {"--v", VERBOSE}, {"-v", VERBOSE}, {"--recursive", VERBOSE}, {"--r", VERBOSE}, {"-r", VERBOSE}};

// Help that was asked for is no failure; everything else that ends with a usage is one.
int usage(const char *text, int result = 1)
{
    fputs(text, stdout);
    return result;
}

// Options come first, then the file. With "-dst-dir out a.lang-src", the option takes "out" as its
// value, and the next round finds a.lang-src as the one word left and compiles it. Running out of
// words before a file ends in the usage.
int compile_lang_file(arg_cursor &words)
{
    split_options options;
    while (words.left())
        switch (check_argv_str_to_num(words, COMPILE_OPTIONS, NONE)) {
        case HELP: return usage(COMPILE_USAGE, 0);
        case DST_DIR:
            if (argv_get_str(words, options.dst_dir) != ARGV_OK)
                return usage(COMPILE_USAGE);
            break;
        default: {
            // A word that is no option stays in the cursor and must be the last one; anything
            // behind it, even an option, ends in the usage.
            if (words.left() > 1)
                return usage(COMPILE_USAGE);
            const auto table = lang_read_file(words.peek());
            return table ? split_file(*table, options) : 1;
        }
        }
    return usage(COMPILE_USAGE);
}

// Collects into the table in memory and writes once at the end, so a source that fails leaves the
// language file as it was.
int check(arg_cursor &words)
{
    const int option = check_argv_str_to_num(words, CHECK_OPTIONS, NONE);
    if (option == HELP)
        return usage(CHECK_USAGE, 0);
    std::string path;
    // The file alone is not enough: at least one source must follow it.
    if (argv_get_str(words, path) != ARGV_OK || !words.left())
        return usage(CHECK_USAGE);
    printf("check: read file >%s<\n", path.c_str());
    // Kept for the comparison before writing. It is read ahead of the parsing, so that a save
    // between the two reads is noticed as well.
    const auto text = clv_read_file(path.c_str());
    std::unique_ptr<group_t> table;
    if (clv_exists(path.c_str())) {
        if (!(table = lang_read_file(path.c_str())))
            return 1; // the translations in it are not lost
    } else {
        puts("check: WARNING no group");
        table = std::make_unique<group_t>();
    }
    // The date text is made from the same number, so both name one moment.
    table->ctime = time(nullptr);
    table->create_date = sprintf_date("%Y-%m-%d %H:%M:%S", table->ctime);
    source_checker checker(*table);
    for (std::string source; argv_get_str(words, source) == ARGV_OK;) {
        printf("check: check directory >%s<\n", source.c_str());
        if (!checker.check(source))
            return 1;
    }
    // Taken after the collecting, which others need not wait for, and alive until the return, so
    // that comparison and writing fall into one turn. Where there was no file at the start, one
    // that has appeared since counts as a difference too.
    const file_turn turn(path);
    if (!turn.is_ours() || clv_read_file(path.c_str()) != text) { // translators may be at work
        puts("ERROR: somebody has saved the file meanwhile: please check again");
        return 1;
    }
    return lang_write_file(path.c_str(), *table);
}

int excel(arg_cursor &words)
{
    if (check_argv_str_to_num(words, COMMANDS, NONE) != UNICODE)
        return usage(USAGE);
    std::string source = "unknown.lang-src", out = "unknown.slk";
    // The results are not looked at: both names may be left out, and the two above stand in.
    argv_get_str(words, source);
    argv_get_str(words, out);
    const auto table = lang_read_file(source.c_str());
    if (!table)
        return usage(USAGE);
    // Success is true there, but 0 as an exit code.
    return !to_excel_unicode_text(*table, out.c_str());
}

// Reads a source and writes it anew, on request without the items that are not used.
int convert(arg_cursor &words)
{
    lang_write_options options;
    // Stops at the first word that the table does not have, which is then the source; |= keeps the
    // option set when further words follow it.
    for (int word; (word = check_argv_str_to_num(words, COMMANDS, NONE)) != NONE && word != END;)
        options.only_used |= word == ONLY_USED;
    std::string source, destination;
    // The comma yields what stands behind it, here the 1 of usage.
    if (argv_get_str(words, source) != ARGV_OK)
        return puts("ERROR: missing src file"), usage(USAGE);
    if (argv_get_str(words, destination) != ARGV_OK)
        return puts("ERROR: missing dst file"), usage(USAGE);
    // Taken before the source is read: when both names are the same file, a save between reading
    // and writing would otherwise be overwritten.
    const file_turn turn(destination); // often the source itself, which translators save
    if (!turn.is_ours())
        return printf("ERROR: somebody else writes %s\n", destination.c_str()), 1;
    const auto table = lang_read_file(source.c_str());
    if (!table)
        return printf("ERROR: read %s\n", source.c_str()), 1;
    if (lang_write_file(destination.c_str(), *table, options) != 0)
        return printf("ERROR: write %s\n", destination.c_str()), 1;
    return 0;
}

// The display is asked for here and not in main, so that compile, check and convert also run where
// there is none.
int open_window(int &argc, char **argv, const edit_langs &shown = {}, const std::string &file = "")
{
    if (!kvn_gtk_init(&argc, &argv)) {
        fputs("lang needs a display for its window\n", stderr);
        return 1;
    }
    kvn_gtk_use_icons();
    return edit(file, shown);
}

// Without words it opens the window. Help counts as such only in first place, as the loop below
// does not look into HELPS.
int lang_edit(int argc, char **argv)
{
    arg_cursor words(argc, argv);
    if (!words.left())
        return open_window(argc, argv);
    if (check_argv_str_to_num(words, HELPS, NONE) == HELP)
        return usage(USAGE, 0);
    std::string file;
    edit_langs shown;
    // Options go round again, commands return. In "-output-lang-1 german -output-lang-2 french
    // edit a.lang-src" the first two rounds fill `shown`, and the third opens the window with it.
    // Languages named behind the command would come too late.
    while (words.left())
        switch (const int word = check_argv_str_to_num(words, COMMANDS, NONE)) {
        case OFORMAT:
            if (check_argv_str_to_num(words, OUTPUT_FORMATS, 0) == 0)
                return usage(USAGE);
            break;
        case LANG_1:
        case LANG_2:
            if (argv_get_str(words, word == LANG_1 ? shown.first : shown.second) != ARGV_OK)
                return usage(USAGE);
            break;
        case LOG:
            // lang_global_init may have opened the log in the home folder; it is closed before the
            // one in the current folder takes over.
            LogClose();
            LogOpen("lang.log", LOG_ROTATE | LOG_TO_STDOUT, "Calvora language editor version 1.4");
            // As the last word this opens the window; otherwise the words behind it are still to
            // be read.
            if (!words.left())
                return open_window(argc, argv, shown);
            break;
        case UNICODE:
        case ONLY_USED: break;
        case CHECK: return check(words);
        case COMPILE: return compile_lang_file(words);
        case CONVERT: return convert(words);
        case EXCEL: return excel(words);
        case EDIT:
            if (argv_get_str(words, file) != ARGV_OK)
                usage(USAGE);
            return open_window(argc, argv, shown, file);
        // open_window has no parameter for the mode, so it travels in LANG_GLOBAL and must be set
        // before the call.
        case MODE_1: LANG_GLOBAL.mode = 1; return open_window(argc, argv, shown);
        case MODE_2: LANG_GLOBAL.mode = 2; return open_window(argc, argv, shown);
        default: return usage(USAGE);
        }
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    lang_load_english(data_path("languages/english").c_str());
    // Must come before lang_edit, since it resets the mode that the command line may set.
    lang_global_init();
    const int result = lang_edit(argc, argv);
    // Closes whichever log is open by now, the one from the start or the one that the log option
    // put in its place.
    LogClose();
    return result;
}
