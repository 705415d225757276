#pragma once

#include <span>

// A sub-command of the test driver is one line in the table of its theme. Its function gets the words of the
// command line from the row's own name on, and returns the exit status.

enum test_kind {
    CONSOLE, // runs without a display
    SHARED,  // the same without settings, which only one program at a time can have open
    WINDOW,  // GTK has been started
    OPTION,  // the next word is looked at too
};

struct test_row {
    const char *name;
    test_kind kind;
    int (*run)(int argc, char **argv);
};

extern const std::span<const test_row> TEXT_TESTS, FILE_TESTS, PARAMETER_TESTS, JOB_TESTS, SCANNER_TESTS,
    SCRIPT_TESTS, SIGNAL_TESTS, DIALOG_TESTS, WINDOW_TESTS;

int usage(); // prints what kvn-test does; 1

int main_under_construction(int argc, char **argv); // for rows whose test was never written
int main_kvn_job(int argc, char **argv);
int main_kvn_job_browser(int argc, char **argv);
int main_print_test(); // of "job"
int main_img_list(int argc, char **argv);
int main_img_mng(int argc, char **argv);
int main_img_store(int argc, char **argv);
int main_tools(int argc, char **argv);
int main_view(int argc, char **argv);
int main_draw(int argc, char **argv);
int main_tool_box(int argc, char **argv);
int main_job_store(int argc, char **argv);
int main_list_recovery(int argc, char **argv);
int main_file_list_check(int argc, char **argv);
int main_settings(int argc, char **argv);

// The pages of the job window, and the dialogs that they open.
int main_date_edit(int argc, char **argv);
int main_dialog_image_files(int argc, char **argv);
int main_dialog_trace_log(int argc, char **argv);
int main_meta_data_pdf_test(int argc, char **argv);
int main_custom_format(int argc, char **argv);
