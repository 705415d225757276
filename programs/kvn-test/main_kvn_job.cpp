#include "test_row.h"

#include "dialog/clv_dialog.h"
#include "dialog/clv_top.h"
#include "dialog/kvn_gtk.h"
#include "editors/clv_external_edit.h"
#include "editors/clv_function.h"
#include "editors/clv_index_browser.h"
#include "editors/clv_index_test.h"
#include "foundation/clv_args.h"
#include "foundation/log.h"
#include "job/convert_job.h"
#include "jobs/clv_index.h"
#include "jobs/clv_job_browser.h"
#include "jobs/clv_job_templ_browser.h"
#include "naming/clv_index_script.h"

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
    TO_COME
};

constexpr name_id OPTIONS[] = {
    {"-help", HELP},
    {"-h", HELP},
    {"-?", HELP},
    {"-log", LOG},
    {"-parse-index", PARSE_INDEX},
    {"-var-list", VAR_LIST},
    {"-external", EXTERNAL},
    {"-function-edit", FUNCTION_EDIT},
    {"-job", TO_COME},
    {"-job-update", TO_COME},
    {"-job-browser", JOB_BROWSER},
    {"-job-templ-browser", TEMPL_BROWSER},
    {"-usr-var", TO_COME},
    {"-job-index", JOB_INDEX},
    {"-image-index", PAGE_INDEX},
    {"-page-index", PAGE_INDEX},
    {"-file-name-select", TO_COME},
    {"-convert-all-jobs", CONVERT_ALL},
    {"-convert-jobs", CONVERT_ALL},
    {"-convert-job", CONVERT_JOB},
    {"-connect", TO_COME},
    {"-ignore-converted", IGNORE_CONVERTED},
    {"-print-test", TO_COME},
    {"-index-edit", INDEX_EDIT},
};

int job_usage(int status)
{
    fputs(USAGE, stdout);
    return status;
}

void parse_index(const std::string &text)
{
    for (const int mode : {INDEX_CALL_SPRINTF, INDEX_CALL_MSPRINTF, INDEX_CALL_FPRINTF})
        if (const std::string call = clv_index_parse("index_parse_test", text, mode); !call.empty())
            printf("main_parse_index: >%s<\n", call.c_str());
}

void edit_functions()
{
    const auto variables = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*variables);
    GtkWidget *panel = clv_function_new(), *window = clv_top_new(640, 480);
    clv_function_set_index_list(panel, variables);
    gtk_widget_set_name(window, "ClvFunctionEditor");
    gtk_container_set_border_width(GTK_CONTAINER(window), 6);
    gtk_container_add(GTK_CONTAINER(window), panel);
    on_signal(panel, "function-index-test", [panel] { // of the job in the working folder
        GtkWidget *test = clv_index_test_new();
        clv_index_test_set_path(test, ".");
        clv_dialog_run_with_toplevel(test, panel, true);
    });
    on_signal(window, "destroy", gtk_main_quit);
    gtk_widget_show_all(window);
    kvn_gtk_main();
}

// Of the job in the working folder; it is not written.
void edit_index(int index_typ)
{
    const auto variables = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*variables);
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

void browse_index(const std::string &file)
{
    const auto variables = std::make_shared<clv_index_list>();
    clv_index_list_read_file(*variables, file, "IndexList");
    GtkWidget *browser = clv_index_browser_new();
    clv_index_browser_set_wise(browser, INDEX_FOR_ALL);
    clv_index_browser_set_index_edit(browser, true);
    clv_index_browser_set_list(browser, variables, 0);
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

void browse_jobs()
{
    GtkWidget *browser = clv_job_browser_new();
    clv_job_browser_set_policy(browser, JOB_BROWSER_OPEN_ONE);
    const int result = clv_dialog_run(browser);
    printf("job browser %d >%s<\n", result, clv_job_browser_get_job_file(browser).c_str());
    gtk_widget_destroy(browser);
}

void browse_templates()
{
    GtkWidget *browser = clv_job_templ_browser_new();
    const int result = clv_dialog_run(browser);
    printf("job template browser %d >%s<\n", result, clv_job_templ_browser_get_templ_id(browser).c_str());
    gtk_widget_destroy(browser);
}

} // namespace

int main_kvn_job(int argc, char **argv)
{
    arg_cursor words(argc, argv);
    if (!words.left())
        return job_usage(1);
    convert_job_options conversion;
    while (words.left()) {
        const std::string option = words.peek();
        switch (check_argv_str_to_num(words, OPTIONS, HELP)) {
        case LOG:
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
        case JOB_BROWSER: browse_jobs(); break;
        case TEMPL_BROWSER: browse_templates(); break;
        case IGNORE_CONVERTED: conversion.ignore_converted = true; break;
        case CONVERT_ALL: return convert_all_jobs(conversion);
        case CONVERT_JOB: {
            std::string file;
            if (argv_get_str(words, file) != ARGV_OK)
                return job_usage(1);
            if (convert_job(file, conversion) != 0)
                return 1;
            break;
        }
        case TO_COME:
            fprintf(stderr, "kvn-test: what \"job %s\" tests is not in this version yet\n", option.c_str());
            return 1;
        default: return job_usage(1);
        }
    }
    return 0;
}
