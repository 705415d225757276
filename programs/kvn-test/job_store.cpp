/*
 * Runs a row of job commands from the command line on one run object. For each word main_job_store
 * finds a member function in COMMANDS, which takes its arguments from the shared cursor and leaves
 * its outcome in error and made. Both are emptied before the call and printed after it, so no
 * result carries over to the next word.
 */
#include "job/job_exchange.h"
#include "job/job_list.h"
#include "test_row.h"

#include "config/kvn_env.h"
#include "finalize/finalize_marker.h"
#include "jobs/job_make.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>

// Makes, changes and lists jobs as the windows do, without a display.

namespace
{

constexpr char USAGE[] = R"(usage: job-store WORD...
  create TEMPLATE NAME      rename FILE NAME        save-template FILE NAME
  export FILE DIR           import DIR              list
FILE is the pointer file of a job. After each it prints the word and 0, or 1 when it failed, and for a new job its
pointer file.
)";

// An empty error means success. made is filled by create and import_job, the two that can bring a
// new job; the others leave it empty.
struct run {
    char **word;
    std::string error;
    job_place made;

    std::string text() { return *word ? *word++ : ""; }
    void create()
    {
        // The first argument is read in a statement of its own, here and in the methods below,
        // because the order of evaluation inside one call is not fixed. Otherwise NAME could be
        // taken for TEMPLATE.
        const std::string template_id = text();
        error = job_make(template_id, {{"job_name", text()}}, made);
    }
    void rename()
    {
        const job_place job = job_place_of(text());
        error = job_make_change(job, {{"job_name", text()}});
    }
    void save_template()
    {
        const job_place job = job_place_of(text());
        error = job_make_template(job, text());
    }
    void export_job()
    {
        const job_place job = job_place_of(text());
        error = job_export(job, text());
    }
    void import_job() { error = job_import(text(), kvn_env_get_global_capture_path(), made); }
    // Does not touch error, so the word "list" reports 0.
    void list()
    {
        job_list([](const job_row &row) {
            printf("%s %d %d >%s< >%s<\n", row.place.id.c_str(), row.state, finalize_get_status(row.place.id),
                   row.name.c_str(), row.info.c_str());
        });
    }
};

constexpr struct {
    std::string_view word;
    void (run::*act)();
} COMMANDS[] = {
    {"create", &run::create},     {"rename", &run::rename},     {"save-template", &run::save_template},
    {"export", &run::export_job}, {"import", &run::import_job}, {"list", &run::list},
};

} // namespace

int main_job_store(int argc, char **argv)
{
    if (argc < 2) {
        fputs(USAGE, stderr);
        return 1;
    }
    run now{argv + 1, {}, {}};
    bool has_failed = false;
    while (*now.word) {
        const std::string word = now.text();
        const auto *const command =
            std::ranges::find(COMMANDS, word, &std::remove_reference_t<decltype(COMMANDS[0])>::word);
        // Without a row nobody knows how many of the next words are arguments, so the run ends
        // here. Commands before it have already been done.
        if (command == std::end(COMMANDS)) {
            fputs(USAGE, stderr);
            return 1;
        }
        now.error.clear();
        now.made = {};
        (now.*command->act)();
        // One failure is enough for exit code 1, but the later words still run.
        has_failed |= !now.error.empty();
        printf("%s %d", word.c_str(), !now.error.empty());
        if (!now.made.pointer.empty())
            printf(" >%s<", now.made.pointer.c_str());
        putchar('\n');
        // Flushed before the error text, so the result line comes first when both streams go to
        // the same place.
        fflush(stdout);
        if (!now.error.empty())
            fprintf(stderr, "%s\n", now.error.c_str());
    }
    return has_failed;
}
