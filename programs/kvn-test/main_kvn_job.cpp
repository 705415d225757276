/*
 * Runs the dialogs and converters around jobs from the console. main_kvn_job takes its words from
 * left to right and acts on an option as soon as it is read, so one that changes a setting, such
 * as -log or -ignore-converted, has to stand before those it is meant for. A window option blocks,
 * in a dialog run or in a GTK main loop of its own, until its window is closed; then the next word
 * is read. Once all words are read, only the print test and the conversions can have made the exit
 * status 1.
 */
#include "clv_external_edit.h"
#include "naming/clv_index_string.h"
#include "test_row.h"

#include "dialog/clv_dialog.h"
#include "dialog/clv_top.h"
#include "dialog/dialog_rows.h"
#include "dialog/kvn_gtk.h"
#include "editors/clv_function.h"
#include "editors/clv_index_browser.h"
#include "editors/clv_index_test.h"
#include "foundation/clv_args.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "job/convert_job.h"
#include "jobs/clv_index.h"
#include "jobs/clv_job.h"
#include "jobs/clv_job_browser.h"
#include "jobs/clv_job_templ_browser.h"
#include "jobs/clv_job_usr_var.h"
#include "settings/clv_drx_connect.h"
#include "windows/clv_file_name_select.h"

#include <gtk/gtk.h>

// The windows that belong to a job, one option after another, each until it is closed.

namespace
{

constexpr char USAGE[] = R"(job widget test programm
usage
job -job                     - job dialog
job -job-update              - job dialog Update Job
job -print-test              - Output /tmp/image.jpg to printer
job -job-templ-browser       - job template browser
job -usr-var  file           - usr var test dialog
job -job-index               - Job index test dialog
job -image-index             - Image/Page index test dialog
job -convert-all-jobs        - Convertiert alle job und template files
job -convert-job job-file    - Convertiert einen job
job -ignore-converted -convert-jobs - Convertiert alle job und template files
job -connect                 - DRX Connect test
job -var-list                - Test var browser
job -parse-index  str        - Index parse test
job -file-name-select        - Select file name
job -function-edit           - Function editor
)";

// The numbers must differ from each other. A new option needs a row in OPTIONS and a case in the
// switch of main_kvn_job; with the row alone it ends in the default case, which prints the usage.
enum job_option {
    HELP = 1,
    LOG,
    PARSE_INDEX = 10,
    VAR_LIST = 15,
    INDEX_EDIT = 18,
    EXTERNAL,
    FUNCTION_EDIT = 21,
    JOB_BROWSER,
    TEMPL_BROWSER,
    JOB_INDEX,
    PAGE_INDEX,
    CONVERT_JOB,
    CONVERT_ALL,
    IGNORE_CONVERTED,
    JOB,
    JOB_UPDATE,
    USR_VAR,
    FILE_NAME_SELECT,
    CONNECT,
    PRINT_TEST,
};

// Several words may share a number: -image-index and -page-index open the same panel,
// -convert-jobs and -convert-all-jobs start the same conversion.
constexpr name_id OPTIONS[] = {
    {"-help", HELP},
    {"-h", HELP},
    {"-?", HELP},
    {"-log", LOG},
    {"-parse-index", PARSE_INDEX},
    {"-var-list", VAR_LIST},
    {"-external", EXTERNAL},
    {"-function-edit", FUNCTION_EDIT},
    {"-job", JOB},
    {"-job-update", JOB_UPDATE},
    {"-job-browser", JOB_BROWSER},
    {"-job-templ-browser", TEMPL_BROWSER},
    {"-usr-var", USR_VAR},
    {"-job-index", JOB_INDEX},
    {"-image-index", PAGE_INDEX},
    {"-page-index", PAGE_INDEX},
    {"-file-name-select", FILE_NAME_SELECT},
    {"-convert-all-jobs", CONVERT_ALL},
    {"-convert-jobs", CONVERT_ALL},
    {"-convert-job", CONVERT_JOB},
    {"-connect", CONNECT},
    {"-ignore-converted", IGNORE_CONVERTED},
    {"-print-test", PRINT_TEST},
    {"-index-edit", INDEX_EDIT},
};

// Hands back the status it was given, so a caller can print the help and leave in one statement.
int job_usage(int status)
{
    fputs(USAGE, stdout);
    return status;
}

// Turns the text into a call in three modes, one after another. A mode that gives an empty string
// is passed over, so one text can lead to anything from no result to three.
void parse_index(const std::string &text)
{
    for (const int mode : {INDEX_CALL_SPRINTF, INDEX_CALL_MSPRINTF, INDEX_CALL_FPRINTF})
        if (const std::string call = clv_index_parse("index_parse_test", text, mode); !call.empty())
            printf("main_parse_index: >%s<\n", call.c_str());
}

// The editor sits in a plain window and not in a dialog, so this function runs the main loop
// itself: closing the window sends "destroy", that calls gtk_main_quit, and kvn_gtk_main returns.
void edit_functions()
{
    const auto variables = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*variables);
    GtkWidget *panel = clv_function_new(), *window = clv_top_new(640, 480);
    clv_function_set_index_list(panel, variables);
    gtk_widget_set_name(window, "ClvFunctionEditor");
    gtk_container_set_border_width(GTK_CONTAINER(window), 6);
    gtk_container_add(GTK_CONTAINER(window), panel);
    // The panel only reports the wish; the test window is opened here. The pointer is captured by
    // value and is valid whenever the signal comes, since the panel itself sends it.
    on_signal(panel, "function-index-test", [panel] { // of the job in the working folder
        GtkWidget *test = clv_index_test_new();
        clv_index_test_set_path(test, ".");
        clv_dialog_run_with_toplevel(test, panel, true);
    });
    // Without this the loop would go on after the window is gone, and the next option would not be
    // reached.
    on_signal(window, "destroy", gtk_main_quit);
    gtk_widget_show_all(window);
    kvn_gtk_main();
}

// Of the job in the working folder; it is not written.
void edit_index(int index_typ)
{
    const auto variables = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*variables);
    // The type is fixed when the panel is made: INDEX_JOB for -job-index, INDEX_PAGE for
    // -image-index and -page-index.
    GtkWidget *panel = clv_index_new(index_typ), *window = clv_top_new(648, 480);
    clv_index_set_index_list(panel, variables);
    clv_index_read_templ_file(panel, ".");
    gtk_widget_set_name(window, "ClvIndexTest");
    gtk_container_set_border_width(GTK_CONTAINER(window), 6);
    gtk_container_add(GTK_CONTAINER(window), panel);
    on_signal(window, "destroy", gtk_main_quit);
    gtk_widget_show_all(window);
    kvn_gtk_main();
}

// Lets the user pick an entry from the "IndexList" of a file and prints it. After a result other
// than 0, or when no entry was picked, nothing is printed.
void browse_index(const std::string &file)
{
    const auto variables = std::make_shared<clv_index_list>();
    clv_index_list_read_file(*variables, file, "IndexList");
    GtkWidget *browser = clv_index_browser_new();
    clv_index_browser_set_wise(browser, INDEX_FOR_ALL);
    clv_index_browser_set_index_edit(browser, true);
    clv_index_browser_set_list(browser, variables, 0);
    // With false as the last argument the browser is still there after the run, so the picked item
    // can be read from it; it has to be destroyed below. The calls in this program that pass true
    // have no destroy after them.
    if (clv_dialog_run_with_toplevel(browser, nullptr, false) == 0)
        if (const auto field = clv_index_browser_get_script_item(browser))
            kvn_script_print_item(stdout, *field, 0);
    gtk_widget_destroy(browser);
}

void edit_external()
{
    const bool ok = clv_dialog_run_with_toplevel(clv_external_edit_new(), nullptr, true) == 0;
    dbg_printf(ok ? "external edit >result< OK\n" : "external edit CANCEL\n");
}

// Opened again until it is closed with Cancel.
void run_job(clv_job_state state)
{
    // The result of the dialog is the index, so a name has to stand at the number of its JOB_EXIT_
    // value: 5 prints JOB_EXIT_FINALIZE. Places 0 and 4 have no name of their own and print NULL.
    constexpr const char *RESULTS[] = {"NULL", "CANCEL",   "VIEWER",          "SELECT",
                                       "NULL", "FINALIZE", "FINALIZE_DELETE", "DELETE"};
    // Starting from 0 opens the window at least once. Each round makes a new window, and only the
    // state is the same again.
    for (int result = 0; result != JOB_EXIT_CANCEL;) {
        puts("main_job: start test, exit with Cancel");
        GtkWidget *window = clv_job_new();
        clv_job_set_job_state(window, state);
        result = clv_dialog_run_with_toplevel(window, nullptr, false);
        printf("main_job: JOB_EXIT_%s\n", RESULTS[result]);
        // The path comes from the widget, so it is asked for before the window is destroyed.
        if (const std::string file = clv_job_get_job_file(window); !file.empty())
            printf("main_job: job_file         >%s<\n", file.c_str());
        // Output to a pipe or a file is held back in a buffer; flushing shows the lines of this
        // round before the next window blocks.
        fflush(stdout);
        gtk_widget_destroy(window);
    }
}

// Opens the browser once and returns how it was closed. main_kvn_job_browser leaves it at that,
// while browse_jobs_again goes by the result.
int browse_jobs()
{
    GtkWidget *browser = clv_job_browser_new();
    clv_job_browser_set_policy(browser, JOB_BROWSER_ALL);
    const int result = clv_dialog_run_with_toplevel(browser, nullptr, false);
    puts(result == JOB_BROWSER_OPEN   ? "job browser OPEN"
         : result == JOB_BROWSER_EDIT ? "job browser EDIT"
                                      : "job browser CANCEL");
    if (result != JOB_BROWSER_CLOSED)
        dbg_printf("job file >%s<\n", clv_job_browser_get_job_file(browser).c_str());
    fflush(stdout);
    gtk_widget_destroy(browser);
    return result;
}

// Opening or editing a job in the browser starts another round; JOB_BROWSER_CLOSED ends them.
void browse_jobs_again()
{
    do
        puts("main_job_browser: start test, exit with Cancel");
    while (browse_jobs() != JOB_BROWSER_CLOSED);
}

void browse_templates()
{
    GtkWidget *browser = clv_job_templ_browser_new();
    if (clv_dialog_run_with_toplevel(browser, nullptr, false) == 0)
        dbg_printf("job template browser >%s< OK\n", clv_job_templ_browser_get_templ_path(browser).c_str());
    else
        dbg_printf("job template browser CANCEL\n");
    gtk_widget_destroy(browser);
}

// With the values of a settings file in the working folder.
void fill_in_values()
{
    // The panel is only the inner part; the dialog around it brings the OK and Cancel buttons.
    GtkWidget *dialog = clv_dialog_new(), *panel = clv_job_usr_var_new();
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), panel, FALSE, FALSE, 0);
    clv_dialog_add_ok_cancel(dialog);
    clv_job_usr_var_set_script(panel, "", true, dialog);
    // Connected before the values are loaded, so a change reported during loading is printed as
    // well.
    on_signal(panel, "usr-var-changed", [panel] {
        dbg_printf("-------->job_usr_var_length_ok 0x%p %d\n", static_cast<void *>(panel),
                   clv_job_usr_var_is_complete(panel));
    });
    // Opened without a lock. A read error does not end the test: the dialog still opens, but no
    // values are loaded into the panel and none are taken from it afterwards.
    const auto values = kvn_cfg_new("test.kvn-cfg", LOCK_MODE_NONE);
    if (values->read_error)
        printf("error open kvn_cfg >%s<\n", "test.kvn-cfg");
    else
        clv_job_usr_var_get_cfg(panel, values);
    const bool ok = clv_dialog_run_with_toplevel(dialog, nullptr, false) == 0;
    // Has to come before the dialog is destroyed, because the panel is packed inside it and goes
    // with it.
    if (!values->read_error)
        clv_job_usr_var_set_cfg(panel, values);
    dbg_printf(ok ? "usr var OK\n" : "usr var CANCEL\n");
    gtk_widget_destroy(dialog);
}

void select_file_name()
{
    GtkWidget *dialog = clv_file_name_select_new();
    if (clv_dialog_run_with_toplevel(dialog, nullptr, false) == 0)
        printf("file_name_select OK\n%s\n\n%s\n\n", clv_file_name_select_get_name(dialog).c_str(),
               clv_file_name_select_get_short_comment(dialog).c_str());
    else
        puts("file_name_select CANCEL");
    gtk_widget_destroy(dialog);
}

} // namespace

// Takes no options: the status is 0 however the browser was closed.
int main_kvn_job_browser(int, char **)
{
    browse_jobs();
    return 0;
}

int main_kvn_job(int argc, char **argv)
{
    arg_cursor words(argc, argv);
    if (!words.left())
        return job_usage(1);
    // Shared by the conversions that follow. With "-ignore-converted -convert-jobs" the flag is
    // set in time; the other way round the conversion has already run.
    convert_job_options conversion;
    bool has_failed = false;
    // A word without a row in OPTIONS counts as HELP and, like -help itself, ends in the default
    // case: the usage is printed and the words after it are not read.
    while (words.left())
        switch (check_argv_str_to_num(words, OPTIONS, HELP)) {
        case LOG:
            // Closes a log that may be open already, so that what follows goes to "job-log" and to
            // stdout. Options before -log have run without it.
            LogClose();
            LogOpen("job-log", LOG_ROTATE | LOG_TO_STDOUT, "job-widget-test");
            break;
        case PARSE_INDEX: {
            std::string text;
            if (argv_get_str(words, text) != ARGV_OK)
                return job_usage(0);
            parse_index(text);
            break;
        }
        case INDEX_EDIT: {
            std::string file;
            if (argv_get_str(words, file) != ARGV_OK)
                return job_usage(0);
            browse_index(file);
            break;
        }
        case JOB_INDEX: edit_index(INDEX_JOB); break;
        case PAGE_INDEX: edit_index(INDEX_PAGE); break;
        case EXTERNAL: edit_external(); break;
        case FUNCTION_EDIT: edit_functions(); break;
        case JOB: run_job(JOB_STATE_NONE); break;
        case JOB_UPDATE: run_job(JOB_STATE_UPDATE); break;
        case JOB_BROWSER: browse_jobs_again(); break;
        case TEMPL_BROWSER: browse_templates(); break;
        case USR_VAR: fill_in_values(); break;
        case FILE_NAME_SELECT: select_file_name(); break;
        case CONNECT: clv_try_drx_connect(nullptr, "127.0.0.1:8080", "", "00:00:00:00:00:00"); break;
        // An earlier failure is kept: after a failed print test, a conversion that succeeds still
        // leaves the status at 1. The remaining options are carried out all the same.
        case PRINT_TEST: has_failed |= main_print_test() != 0; break;
        case IGNORE_CONVERTED: conversion.ignore_converted = true; break;
        case CONVERT_ALL: has_failed |= convert_all_jobs(conversion) != 0; break;
        case CONVERT_JOB: {
            std::string file;
            if (argv_get_str(words, file) != ARGV_OK)
                return job_usage(0);
            has_failed |= convert_job(file, conversion) != 0;
            break;
        }
        default: return job_usage(1);
        }
    return has_failed;
}
