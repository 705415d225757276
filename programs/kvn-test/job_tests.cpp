/*
 * Holds the table of commands that work on jobs without a window and hands it out as JOB_TESTS.
 * Its functions take argc and argv like main and return an exit code. The short ones are written
 * here: they print a message history, generated index script, the numbering of a trace log, an
 * index test and the joining of pages. Samples and default numbers are built in where a command
 * needs no job.
 */
#include "main_file_list.h"
#include "main_name.h"
#include "test_row.h"

#include "foundation/clv_args.h"
#include "foundation/clv_str.h"
#include "naming/clv_index_script.h"
#include "naming/index_test.h"
#include "naming/name_mpage_join.h"
#include "scan/usr_msg.h"

#include <cstdio>

// Jobs without their windows: page lists, names, trace logs.

namespace
{

// Without a file name it returns 1. If the history cannot be had, it prints nothing and still
// returns 0.
int main_img_msg(int argc, char **argv)
{
    if (argc < 2) {
        puts("no file name given");
        return 1;
    }
    if (const auto text = clv_usr_msg_read_history_file(argv[1]))
        printf("IMG_MSG Print Start:\n%sIMG_MSG Print Ende:\n", text->c_str());
    return 0;
}

// Builds two sample entries, one with a single part in its body and one with two, and prints the
// init section and the commands generated from them. The separators contain __LINE__, so the
// output changes when this code moves within the file.
int main_index_parse(int, char **)
{
    clv_index_list list;
    const struct {
        const char *variable, *first, *body;
    } SAMPLES[] = {
        {"test_variable_01", "test_default_01", "%s(test_variable_01_in)"},
        {"test_variable_02", "test_default_02", "%s(test_variable_02_in)-%s(test_variable_03_in)"},
    };
    for (const auto &[variable, first, body] : SAMPLES) {
        clv_index_entry entry;
        entry.func = entry.var = variable;
        entry.def = first;
        entry.body = body;
        entry.data_typ = INDEX_STRING;
        entry.declare = 1;
        entry.call_typ = INDEX_CALL_SPRINTF;
        clv_index_list_append(list, entry);
    }
    printf("%s:%d -------------------\n", __func__, __LINE__);
    for (const auto &lines : {clv_index_gen_init_section(list), clv_index_gen_cmds(list)}) {
        // fputs adds no newline, so the generated lines must bring their own.
        for (const std::string &line : lines)
            fputs(line.c_str(), stdout);
        printf("%s:%d -------------------\n", __func__, __LINE__);
    }
    return 0;
}

// Which pages a trace log writes its texts for: see trace_log.h for the two schemas.
int main_trace_log_calc(int argc, char **argv)
{
    int offset = 1, images = 17, schema = 3, entry_schema = 4;
    arg_cursor words(argc, argv);
    for (int *value : {&offset, &images, &schema, &entry_schema})
        argv_get_int(words, *value);
    printf("trace_log_calc: numbering_offset=%d images=%d schema=%d entry_schema=%d\n", offset, images,
           schema, entry_schema);
    // schema is the divisor below, so it must not be 0.
    if (schema < 1) {
        puts("trace_log_calc: ERROR the schema begins with 1");
        return 0;
    }
    // Images that do not fill a whole group get no entry: 17 images with schema 3 give 5 entries,
    // and 2 images are left over.
    const int entries = images / schema;
    for (int entry = 0; entry < entries; ++entry) {
        // The number of the last image in the group. With offset 1 and schema 3 the entries get 3,
        // 6, 9, 12 and 15.
        const int number = offset + (entry + 1) * schema - 1;
        // This case must leave the loop round before entry_schema becomes a divisor below.
        if (entry_schema == 0) {
            printf("Schema %04d\n", number);
            continue;
        }
        const bool is_first = entry == 0, is_last = entry == entries - 1;
        // With 5 entries and entry_schema 4, entries 0 and 4 begin a block and entry 3 ends one.
        // The last block may be short: entry 4 both begins it and is the last.
        const bool begins = entry % entry_schema == 0, ends = (entry + 1) % entry_schema == 0;
        if (begins)
            printf(is_first ? "    prefix  first >>>>>>> %04d\n" : "    prefix  >>>>>>   %04d\n", number);
        // The order of the tests decides when several hold. In the run with the defaults the kinds
        // are 1, 5, 5, 3, 4: the last entry gets 4 and not 2, because it also begins a block.
        const int kind = is_first ? 1 : begins ? 4 : is_last ? 2 : ends ? 3 : 5;
        printf("            entry(%d) %04d\n", kind, number);
        // The last entry gets the closing postfix, even in a short block. The exception is a
        // single entry that fills its block, as with 3 images, schema 3 and entry_schema 1: it
        // gets the plain postfix.
        if (is_last && !(is_first && ends))
            printf("    postfix last <<<<<<< %04d\n", number);
        else if (ends)
            printf("    postfix >>>>>>   %04d\n", number);
    }
    return 0;
}

void print_lines(const std::vector<std::string> &lines)
{
    for (const std::string &line : lines)
        puts(line.c_str());
}

// What the "Index Test" window shows.
int main_index_test(int argc, char **argv)
{
    if (argc < 2) {
        puts("kvn-test index-test DIR");
        return 1;
    }
    const index_test test = index_test_run(argv[1]);
    // Without a compiled script there are no results to print.
    if (!test.compiled) {
        puts("ERROR: init num script");
        return 1;
    }
    for (const auto *lines : {&test.documents, &test.images})
        print_lines(*lines);
    if (!test.trace_log.empty())
        puts(test.trace_log.c_str());
    for (const auto *lines : {&test.trace_log_lines, &test.text_lines})
        print_lines(*lines);
    // The lists are already printed by now, so a failed test still shows how far it came. Either
    // this text or a double name makes the exit code 1.
    if (!test.why_not.empty())
        puts(test.why_not.c_str());
    if (!test.double_name.empty())
        puts("ERROR double filenames");
    return test.why_not.empty() && test.double_name.empty() ? 0 : 1;
}

// Gives the table a function with the signature it needs; the exit code is 0 whatever
// main_name_comp does.
int main_name_row(int argc, char **argv)
{
    main_name_comp(argc, argv);
    return 0;
}

// The commands for 30 pages.
name_mpage_join thirty_pages(const char *program, const char *name, const char *extension)
{
    name_mpage_join join;
    join.program = program;
    // The three names start out equal, and the callers append their own endings.
    join.result_file = join.temp_dir = join.script = name;
    // Pages 6, 16 and 26 get the number of the page before, so two pages in a row share one. Page
    // 6 has number 5 but keeps its own files, 0006.org and, for pdf, 0006.pdf. This tries how the
    // join treats a repeated number.
    for (int page = 1; page <= 30; ++page)
        join.pages.push_back({page % 10 == 6 ? page - 1 : page, clv_strdup_printf("%04d.%s", page, extension),
                              clv_strdup_printf("%04d.org", page)});
    return join;
}

// The endings make test-mpage.pdf, test-mpage-pdf.tmp and test-mpage.data, so result, temporary
// folder and script do not collide.
int main_pdftk_mpage(int, char **)
{
    name_mpage_join join = thirty_pages("pdftk.exe", "test-mpage", "pdf");
    join.result_file += ".pdf";
    join.temp_dir += "-pdf.tmp";
    join.script += ".data";
    return pdftk_mpage_list_print(join, stdout, true);
}

// Here the result file keeps the bare name test-mpage; the temporary folder and the script need
// endings to differ from it.
int main_mpage_list(int, char **)
{
    name_mpage_join join = thirty_pages("convert.exe", "test-mpage", "cgi");
    join.temp_dir += ".tmp";
    join.script += ".data";
    return mpage_list_list_print(join, stdout, true);
}

// A new command needs a row here to be found through JOB_TESTS.
constexpr test_row ROWS[] = {
    {"file-list", CONSOLE, main_file_list},
    {"img-list", CONSOLE, main_img_list},
    {"img-msg", CONSOLE, main_img_msg},
    {"img-store", SHARED, main_img_store},
    {"job-store", SHARED, main_job_store},
    {"recover-file-list", CONSOLE, main_list_recovery},
    {"file-list-check", CONSOLE, main_file_list_check},
    {"name", CONSOLE, main_name_row},
    {"name-job", CONSOLE, main_name},
    {"index-parse", CONSOLE, main_index_parse},
    {"index-test", CONSOLE, main_index_test},
    {"pdftk-mpage", CONSOLE, main_pdftk_mpage},
    {"mpage-list", CONSOLE, main_mpage_list},
    {"trace-log-calc", CONSOLE, main_trace_log_calc},
};

} // namespace

// A span only points to its rows. ROWS has static storage, so it stays valid for the whole run,
// although its name is local to this file.
const std::span<const test_row> JOB_TESTS = ROWS;
