/*
 * Starts the library around one test chosen by name on the command line, and shuts it down again.
 * The tests lie in tables of rows with a name, a kind and a function. main() looks the test up
 * before anything is started, because its kind decides whether GTK, the window setup and the
 * settings file are needed. Then run() goes through the words once more, carries out the options
 * and hands the rest of the line to the test. The closing calls follow in a fixed order, whatever
 * the test returned.
 */
#include "test_row.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/kvn_gtk.h"
#include "dialog/widget_class.h"
#include "foundation/app_signal.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "hotkeys/hotkey_dispatch.h"
#include "scanner/drx_req.h"
#include "start/kvn_start.h"
#include "windows/clv_setup.h"
#include "windows/kvn_debug.h"

#include <optional>
#include <string_view>

namespace
{

constexpr char USAGE[] = R"(Kvn test programm
For developers: tries single functions and windows of the library.
Usage:
kvn-test programm [options]

Programm:
sizeof                               - Print sizeof data type
job                                  - Kvn job dialog test
settings                             - Kvn settings test
img-mng dir                          - Kvn image manager test, which takes the commands of kvn-remote
script-view [prototypes] [file]      - Kvn script viewer/editor
kvn-cfg                              - Kvn cfg file
kvn-cfg-debug                        - Kvn cfg file
img-list                             - Image list for image manager
file-list                            - Raw file list (used by image manager)
recover-file-list                    - Recover file list
index-test dir                       - The names that the num-script of a job gives its pages
modes                                - Modes list editor
user                                 - Users and their groups' rights
login                                - Login, on the user list in use
wise-edit                            - Function wise editor
send-signal signal "signal msg&msg2" - Send kvn script signal
var-hbox                             - ClvVarBox Test
var-hbox                             - ClvVarBox Test

sidebar-edit                         - Signal Sidebar Editor
ctrlbar-edit                         - Signal Ctrlbar Editor
hotkey-translate                     - Signal Hotkey Translate
signal-hotkey                        - Signal Hotkey Execute
hotkey-edit                          - Hotkey Editor
signal-edit file                     - Names of the signals, and which ones users may choose

hotkey-parse signal-hotkey-file      - Parse Signal Hotkey File

signal-cfg-write file                - Replace new Signal Properties in cfg file
signal-check in-file,... out-file    - Parse signal description
custom-format                        - Shipyard test
---------------------------------------------
speed-log    [kvn-log-file]          -
drx                                  - 
script-dialog   script-root file     - 
script-parse    file [prototypes]    - Parse a layout script, check it by prototypes
script-print    file [new-file]      - Write a layout script as text
script-show     file [item] [cfg] [par] - Show it, with a settings file and a scanner's parameters
parbox-dialog        - -par file -check file -layout file -translate file
sim                                 - DRX Simulator Dialoge
)";

int developers_mode(int, char **)
{
    global_prop.debug_flags = ~0u;
    return 0;
}

// In the folder where it was started, in place of the program's own.
int open_log(const char *said, unsigned flags)
{
    puts(said);
    // The log that is open so far has to be closed before the new one takes its place.
    LogClose();
    return LogOpen("kvn-test.log", LOG_ROTATE | flags, "Kvn Test Prg");
}

// Rows of kind OPTION use up one word and let run() go on. "sizeof" is one of them, so a test may
// still follow it.
constexpr test_row OPTIONS[] = {
    {"-clv", OPTION, developers_mode},
    {"-clv-mode", OPTION, developers_mode},
    {"-log", OPTION, [](int, char **) { return open_log("Open log file", 0); }},
    {"-log-stdout", OPTION, [](int, char **) { return open_log("Open log file and stdout", LOG_TO_STDOUT); }},
    {"-dbg-printf", OPTION,
     [](int, char **) {
         dbg_printf_on(true);
         return 0;
     }},
    {"sizeof", OPTION,
     [](int, char **) {
         printf(" sizeof(long long unsigned int) %zu \n", sizeof(unsigned long long));
         return 0;
     }},
};

const test_row *find_test(std::string_view name)
{
    // The first match wins, so a name that stands in two tables runs the row of the earlier one.
    for (std::span<const test_row> table :
         {std::span<const test_row>(OPTIONS), TEXT_TESTS, FILE_TESTS, PARAMETER_TESTS, JOB_TESTS,
          SCANNER_TESTS, SCRIPT_TESTS, SIGNAL_TESTS, DIALOG_TESTS, WINDOW_TESTS})
        for (const test_row &row : table)
            if (row.name == name)
                return &row;
    return nullptr;
}

// Before it, GTK may have options of its own.
const test_row *first_test(int argc, char **argv)
{
    // Unlike run(), this passes over words it does not know. In "--display :1 login" it still
    // finds "login", although GTK has not taken its two words yet.
    for (int i = 0; i < argc; ++i)
        if (const test_row *test = find_test(argv[i]); test && test->kind != OPTION)
            return test;
    return nullptr;
}

// The options and one test. Nothing: a word that is neither.
std::optional<int> run(int argc, char **argv)
{
    // A row gets the line from its own word on: with "-log login x" the test sees argc 2 and
    // argv[0] "login". What an OPTION row returns is dropped, and a line of options alone ends
    // with 0.
    for (; argc > 0; --argc, ++argv) {
        const test_row *test = find_test(*argv);
        if (!test)
            return {};
        const int status = test->run(argc, argv);
        if (test->kind != OPTION)
            return status;
    }
    return 0;
}

void print_versions()
{
    // These macros give the version of the headers used for compiling, which may differ from that
    // of the library loaded at run time.
    printf("GTK  Version %d.%d:%d\n", GTK_MAJOR_VERSION, GTK_MINOR_VERSION, GTK_MICRO_VERSION);
    printf("GLIB Version %d.%d:%d\n", GLIB_MAJOR_VERSION, GLIB_MINOR_VERSION, GLIB_MICRO_VERSION);
    kvn_print_version_ids();
}

} // namespace

// The 1 is the exit status for a call without a test; the help options drop it and return 0.
int usage()
{
    fputs(USAGE, stdout);
    return 1;
}

int main(int argc, char **argv)
{
    // setvbuf() has to come before the first output to the stream.
    setvbuf(stdout, nullptr, _IOLBF, 0); // in step with standard error, also in a file
    // An array and not a literal, because argv holds pointers to writable characters; static, so
    // that it lasts as long as argv is used.
    static char finder[] = "device-finder";
    int first = 1;
    if (argc > 0 && clv_split_path_file(argv[0]).file == finder) { // the program's second name
        argv[0] = finder;
        // The name itself is now the test's word. Called as "/usr/bin/device-finder a", run() gets
        // argc 2 and starts at "device-finder"; under any other name it starts at argv[1].
        first = 0;
    }
    // Help counts only as the sole word. In "login -h" the "-h" is left to the test.
    const std::string_view only = argc == first + 1 ? argv[first] : "";
    if (only == "-h" || only == "-help" || only == "--help") {
        usage();
        return 0;
    }
    if (argc <= first)
        return usage();

    // It points into a table and not into argv, so it stays valid when GTK takes words out of the
    // line.
    const test_row *test = first_test(argc - first, argv + first);
    const bool has_windows = test && test->kind == WINDOW;
    // GTK gets the addresses of both, as it may remove its own options; the words for run() are
    // therefore counted only afterwards.
    if (has_windows && !kvn_gtk_init(&argc, &argv)) {
        fprintf(stderr, "kvn-test: \"%s\" needs a display\n", test->name);
        return 1;
    }
    // Static, so that the lambda below can use it without a capture and the pointers to it stay
    // valid.
    static constexpr char LOG[] = "KVN_TEST_LOG_FILE";
    kvn_start_options options = {.log_variable = LOG};
    if (has_windows) {
        options.setup = dialog_setup;
        options.save_crash_log = [] { kvn_debug_save_crash_log(LOG); };
    }
    if (!kvn_read_env(options))
        return 1;
    if (has_windows)
        app_end_on_signal(misc_destroy);
    // A test of kind SHARED runs without this settings file; a line without a test does open it.
    if (!test || test->kind != SHARED)
        kvn_env_cfg_open("KVN_TEST_CFG_FILE");
    drx_init("KVN_TEST");
    if (has_windows)
        hotkey_start(); // buttons run their programs

    const std::optional<int> status = run(argc - first, argv + first);
    widgets_end();
    if (status)
        puts("kvn_test_exit");
    else
        print_versions();
    kvn_env_deinit();
    drx_de_init(); // behind the last session
    kvn_env_free();
    // Without a value, run() met an unknown word, and the exit status is 1. Options in front of
    // that word have been carried out by then.
    return status.value_or(1);
}
