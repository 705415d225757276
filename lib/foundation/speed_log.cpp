/*
 * Turns a log of timed calls into a readable report with run times, pauses and averages. The lexer
 * delivers keywords; each one found leads to reading its time and, except for cycles, a name, and
 * the line is printed at once. The times of the last start and end are carried from line to line,
 * so the log must be in order of time. Totals gather by call number and are printed last, even if
 * a faulty line stopped the reading.
 */
#include "foundation/speed_log.h"

#include "foundation/clv_lex.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "platform/replace_file.h"

#include <cstdlib>
#include <cstring>
#include <string>

namespace
{

// The reader tests for the range from ENTRY to ERROR, so the numbers must stay consecutive with
// these two at the ends.
enum speed_word : int { ENTRY = 20000, EXIT, CYCLE_START, CYCLE_END, URL, ERROR };
constexpr name_id WORDS[] = {
    {"SPEED_ENTRY", ENTRY},         {"SPEED_EXIT", EXIT}, {"SPEED_CYCLE_START", CYCLE_START},
    {"SPEED_CYCLE_END", CYCLE_END}, {"SPEED_URL", URL},   {"SPEED_ERROR", ERROR},
};

// The calls in the order of the summary. Two names of one call have one number; the first is shown.
constexpr int CALLS = 40;
// The numbers are indexes into `calls_` and must stay below CALLS; the highest here is 39.
constexpr name_id CALL_TABLE[] = {
    {"drx_chopt_raw", 6},
    {"drx_chopt", 5},
    {"drx_srv_chopt_raw", 8},
    {"drx_srv_chopt", 7},
    {"drx_close", 9},
    {"drx_err_reset", 10},
    {"drx_events", 30},
    {"drx_image_to_file", 11},
    {"drx_preview_to_file", 12},
    {"drx_image_with_cb", 13},
    {"drx_preview_with_cb", 14},
    {"drx_download_to_file", 38},
    {"drx_download_with_cb", 39},
    {"drx_info", 15},
    {"drx_info_document", 16},
    {"drx_get_content", 33},
    {"drx_move_doc", 17},
    {"drx_open", 18},
    {"drx_par_set", 19},
    {"drx_par_get", 20},
    {"drx_get_user_par", 35},
    {"drx_check_document", 1},
    {"drx_check_scan", 2},
    {"drx_check_image", 3},
    {"drx_check_preview", 4},
    {"drx_get_check_image", 3},
    {"drx_get_check_preview", 4},
    {"drx_par_refresh", 21},
    {"drx_par_get_str_all_common", 24},
    {"drx_par_get_all_common", 25},
    {"drx_scan", 26},
    {"drx_sendcmd", 34},
    {"drx_shutdown", 27},
    {"drx_upload", 28},
    {"drx_wait", 29},
    {"drx_par_entry_refresh", 22},
    {"drx_par_entry_emit", 23},
};

constexpr char RULE[] = "----------------------------------------------------------\n";

class speed_report
{
public:
    speed_report(FILE *out, std::shared_ptr<clv_lex_buf> log)
        : out_(out), lex_(WORDS, LEX_ONE_NUMBER | LEX_NO_COMMENTS) // the log writes its texts as they are
    {
        clv_lex_set_buf(lex_, std::move(log));
    }

    void write()
    {
        // Tokens other than the keywords are skipped. Only a keyword followed by something
        // unexpected ends the loop early.
        for (int word; (word = clv_next_token(lex_).id) != LEX_END;)
            if (word >= ENTRY && word <= ERROR && !read_line(word))
                break;
        write_summary();
    }

private:
    using milliseconds = uint32_t; // since the log was opened; they may pass their end

    FILE *out_;
    clv_lex lex_;
    milliseconds start_ = 0, end_ = 0, cycle_start_ = 0;
    bool has_end_ = false;
    struct {
        milliseconds total = 0;
        int count = 0;
    } calls_[CALLS], cycles_;

    // False when the line is not one that a log writes.
    bool read_line(int word)
    {
        const clv_token &number = clv_next_token(lex_);
        if (number.id != LEX_NUMBER)
            return fault("time", number);
        auto time = static_cast<milliseconds>(strtoul(number.text.c_str(), nullptr, 10));
        // Cycle lines carry no name, so they are done before one is asked for.
        if (word == CYCLE_START || word == CYCLE_END) {
            write_cycle(word, time);
            return true;
        }
        const clv_token &name = clv_next_token(lex_);
        if (name.id != LEX_ID && name.id != LEX_STRING)
            return fault("id", name);
        write_call(word, time, name.text.c_str());
        return true;
    }

    bool fault(const char *expected, const clv_token &token)
    {
        fprintf(out_, "ERROR %s %s expected %d\n", clv_lex_linemarker_info(lex_, token).c_str(), expected,
                token.id);
        return false;
    }

    void write_cycle(int word, milliseconds time)
    {
        if (word == CYCLE_START) {
            fprintf(out_, "cycle %010u cycle start\n", time);
            cycle_start_ = time;
            return;
        }
        // Unsigned subtraction stays right when the counter wraps once: from 4294967290 to 10 it
        // gives 16.
        milliseconds run_time = time - cycle_start_;
        cycles_.total += run_time;
        ++cycles_.count;
        // The average is that of the cycles so far, in whole milliseconds; the count was raised
        // just before and cannot be 0.
        fprintf(out_, "cycle %010u cycle end                   runtime %10ums cycles %04d average %10u\n",
                time, run_time, cycles_.count, cycles_.total / cycles_.count);
    }

    void write_call(int word, milliseconds time, const char *name)
    {
        if (word == URL) {
            fprintf(out_, "url   %010u >%s<\n", time, name);
            // The run time counts from here on: with ENTRY at 100, URL at 130 and EXIT at 180 it
            // is 50, not 80.
            start_ = time;
        } else if (word == ENTRY) {
            // Before the first call has ended there is nothing to measure a pause from.
            if (has_end_)
                fprintf(out_, "      %-10s %-26s    pause %10ums\n", " ", " ", time - end_);
            fprintf(out_, "start %010u %-26s\n", time, name);
            start_ = time;
        } else {
            fprintf(out_, "%s %010u %-26s  runtime %10ums\n", word == EXIT ? "ende " : "error", time, name,
                    time - start_);
            // An unknown name gets CALLS, one past the last index, and is printed but not counted.
            // Failed calls stay out of the averages too.
            int call = trans_str_id(CALL_TABLE, name, CALLS);
            if (word == EXIT && call < CALLS) {
                calls_[call].total += time - start_;
                ++calls_[call].count;
            }
            // An error ends a call as well, so the next pause starts from it.
            end_ = time;
            has_end_ = true;
        }
    }

    void write_summary()
    {
        fprintf(out_, "%sAverage:\n", RULE);
        // Goes by call number, not by row of the table. Calls that never ended normally have a
        // count of 0 and are left out, which also keeps the division valid.
        for (int call = 0; call < CALLS; ++call)
            if (auto [total, count] = calls_[call]; count > 0)
                fprintf(out_, "%-26s    %5d Times %10ums\n", trans_id_str(CALL_TABLE, call, ""), count,
                        total / count);
        fprintf(out_, "%sEOF\n", RULE);
    }
};

int write_report(FILE *out, const char *log)
{
    auto buffer = clv_lex_buf_file_new(log);
    if (!buffer) {
        // The message goes into the report itself, and 1 becomes the exit code.
        fprintf(out, "ERROR: open >%s<\n", log);
        return 1;
    }
    fprintf(out, "file: >%s<\n%s", log, RULE);
    speed_report(out, buffer).write();
    return 0;
}

} // namespace

int main_speed_log(int argc, char *const *argv)
{
    const char *log = argc > 1 ? argv[1] : "scan.log", *report = argc > 2 ? argv[2] : nullptr;
    if (!report)
        return write_report(stdout, log);
    int result = 0;
    // The callback returns 0 even when the log could not be opened, and hands the outcome on
    // through `result`; the code below is reached only if the replacing itself failed.
    if (replace_file(report, [&](FILE *out) {
            result = write_report(out, log);
            return 0;
        }) == REPLACE_OK)
        return result;
    LogPrint(LOG_TIME | LOG_STDERR, "speed_log: ERROR write >%s< %s\n", report, strerror(errno));
    return 1;
}
