/*
 * Turns the gathered pages of a multi-page file into the text of the commands that join them. The
 * pages are sorted by number first, because chunks and commands follow the order of the list. A
 * printer then cuts the list into chunks, writes a command for each and, when there are several,
 * one more that joins their outputs. The text stays in memory while its paths are checked, and
 * reaches the stream only when none was refused.
 */
#include "naming/name_mpage_join.h"

#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "naming/name_path.h"

#include <algorithm>
#include <filesystem>

namespace
{

// What one command can hold, and what its program has memory for.
constexpr size_t MOST_TEXT = 30'999;
constexpr uint64_t MOST_BYTES = 1'799'999'999;

using names = std::vector<std::string>;

std::vector<names> chunks_of(const std::vector<name_mpage_join::page> &pages)
{
    std::vector<names> chunks;
    size_t text = 0;
    uint64_t bytes = 0;
    for (const name_mpage_join::page &page : pages) {
        std::error_code missing;
        uint64_t size = std::filesystem::file_size(page.source, missing);
        // A source whose size cannot be read counts as 0 bytes: its page still goes into a
        // command, limited by text alone.
        if (missing)
            size = 0;
        // Only the page paths are counted. Program, options and output come on top, so MOST_TEXT
        // has to stay below what a command may really hold.
        text += page.file.size() + 2;
        bytes += size;
        // The page is counted before the test, so the one that oversteps a limit opens the next
        // chunk. With sources of 1,000,000,000 bytes each, the second makes 2,000,000,000 and
        // starts its own. A page too big by itself still gets a chunk, alone.
        if (chunks.empty() || text > MOST_TEXT || bytes > MOST_BYTES) {
            chunks.emplace_back();
            text = page.file.size() + 2;
            bytes = size;
        }
        chunks.back().push_back(page.file);
    }
    return chunks;
}

std::string quoted(const std::string &path) { return '"' + path + '"'; }

// The text of the commands. A path that cannot stand in one is remembered.
class printer
{
public:
    printer(const name_mpage_join &join, bool pdf, bool plain)
        : join_(join),
          pdf_(pdf),
          plain_(plain),
          stem_(join.temp_dir + '/' + (join.id.empty() ? "tesseract" : join.id) + "-mpage.tmp"),
          joined_(pdf && !join.id.empty() ? stem_ + ".pdf" : stem_)
    {
    }

    void print()
    {
        std::vector<names> chunks = chunks_of(join_.pages);
        bool has_options = !pdf_ && !join_.id.empty() && !plain_;
        const std::string options = has_options ? join_.options + ' ' : "";
        if (chunks.size() == 1) {
            join_files(options, chunks[0], joined_);
        } else {
            names parts;
            for (const names &chunk : chunks) {
                // The size is read before the part is added, so the names run from -000 in page
                // order.
                parts.push_back(stem_ + clv_strdup_printf("-%03zu", parts.size()));
                join_files(options, chunk, parts.back());
            }
            // The options went into the commands for the chunks, so they are left out here.
            join_files("", parts, joined_);
        }
        if (join_.id.empty() || (pdf_ && join_.final_call))
            make_result();
    }

    std::string text, refused;

private:
    void join_files(const std::string &options, const names &files, const std::string &output)
    {
        check(join_.program);
        std::string command = quoted(join_.program) + ' ' + options;
        for (const std::string &file : files) {
            check(file);
            command += quoted(file) + ' ';
        }
        command += (pdf_ ? "output " : " ") + quoted(output);
        check(output);
        if (plain_)
            text += command + '\n';
        else
            call("call 0 0", output, command);
    }

    void make_result()
    {
        check(join_.result_file);
        check(join_.script);
        call("call unicode 0 0", join_.result_file,
             join_.script.empty() ? "kvn-copy " + quoted(joined_) + ' ' + quoted(join_.result_file)
                                  : "bash " + quoted(join_.script));
    }

    void call(const char *head, const std::string &output, const std::string &command)
    {
        text += head;
        lex_write_strh(text, output);
        lex_write_strh(text, command);
        text += '\n';
    }

    // A later refusal overwrites an earlier one, so the log names the last; one is enough to hold
    // back all commands of the join.
    void check(const std::string &path)
    {
        if (!name_path_valid(path))
            refused = path;
    }

    const name_mpage_join &join_;
    const bool pdf_, plain_;
    // Members are initialised in the order of their declaration, and joined_ is built from stem_,
    // so stem_ has to stay first.
    const std::string stem_, joined_; // the file of all pages
};

int print(name_mpage_join &join, bool pdf, FILE *out, bool plain)
{
    if (join.pages.empty())
        return 0;
    // Sorts the caller's own list; pages with equal numbers keep the order in which they were
    // gathered.
    std::stable_sort(join.pages.begin(), join.pages.end(),
                     [](const auto &a, const auto &b) { return a.number < b.number; });
    printer commands(join, pdf, plain);
    commands.print();
    if (commands.refused.empty())
        return fputs(commands.text.c_str(), out) < 0;
    LogPrint(LOG_TIME, "name_mpage_join: ERROR invalid path >%s<\n", commands.refused.c_str());
    return 1;
}

int print_all(std::vector<name_mpage_join> &joins, bool pdf, FILE *out, bool plain)
{
    int error = 0;
    for (name_mpage_join &join : joins)
        if (join.print)
            error |= print(join, pdf, out, plain);
    return error;
}

} // namespace

int pdftk_mpage_list_print(name_mpage_join &join, FILE *out, bool plain)
{
    return print(join, true, out, plain);
}

int mpage_list_list_print(name_mpage_join &join, FILE *out, bool plain)
{
    return print(join, false, out, plain);
}

int name_pdftk_mpage_list_print_all(FILE *out, std::vector<name_mpage_join> &joins, bool plain)
{
    return print_all(joins, true, out, plain);
}

int name_mpage_list_list_print_all(FILE *out, std::vector<name_mpage_join> &joins, bool plain)
{
    return print_all(joins, false, out, plain);
}
