/*
 * Runs a small command language over an image list: main_img_list reads word after word, looks
 * each one up in OPTIONS and runs it at once, so what earlier options did stays done when a later
 * one fails. The options share a command_line, which holds the words still to be read and the
 * settings that last, such as the list name. Each option opens the list anew, and those that write
 * records go through change(), which makes the edit a unit that is committed or aborted. Errors
 * that end the run are thrown: usage_error brings up the help, failure has already printed its
 * reason.
 */
#include "file_list_print.h"
#include "img_list_print.h"
#include "test_row.h"

#include "foundation/clv_args.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "platform/replace_file.h"
#include "scan/clv_log_file.h"

#include <algorithm>
#include <functional>

// Creates, fills and edits the image list of a job, one option after another, and measures how fast lists
// and renames are here.

namespace
{

constexpr char USAGE[] = R"(usage: 
list -option file_list_name -option,....
------------------------------------------------------------
-back                      the following listings run from the last entry to the first
-file-list name            the list that the following options work on
-num-script name           the numbering script
------------------------------------------------------------
-create name               a new, empty list
-append name               appends an empty entry
-append-n n name           appends n of them
------------------------------------------------------------
-foreach-test-n n name     reads all entries n times
-foreach-test name         reads all entries
-move-test n               renames a file n times, in this folder
-move-test-dir n           the same through folders, as a job has them
------------------------------------------------------------
-list name                 the list and its entries
-list-trace file           a journal or trace
-select pos name           one entry, by the position that the list shows
-list-flags name           the flags of the entries
------------------------------------------------------------
-clr-finalize name         nothing runs on this list any more
------------------------------------------------------------
-set-flags pos flags name  sets flags of an entry, counted from 1
-clr-flags pos flags name  clears them
------------------------------------------------------------
flags: image preview dst thumbnail info special cmd_file message
)";

// What ends the run before its last word.
struct usage_error {
};
// Thrown by fail() once the message is out, so the run ends with 1 and without the help text.
struct failure {
};

struct command_line {
    arg_cursor words;
    // Stays set for the following options until another name replaces it.
    std::string list = {};
    // Read only by -idx-file-test, and therefore set by a -loop in front of it.
    int loops = 1;
    bool backwards = false;

    // Takes the next word as the parameter of the running option; if there is none, the run ends
    // with the help.
    std::string text()
    {
        std::string value;
        if (argv_get_str(words, value) != ARGV_OK)
            throw usage_error();
        return value;
    }
    int number()
    {
        int value = 0;
        if (argv_get_int(words, value) != ARGV_OK)
            throw usage_error();
        return value;
    }
    // Reads a name only if none is set yet. In "-list a -list b" the first option takes "a"; the
    // second finds it set and lists "a" again, and "b" is then a plain word that sets the name for
    // whatever follows. The pointer is good until `list` changes.
    const char *list_name()
    {
        if (list.empty())
            list = text();
        return list.c_str();
    }
};

[[noreturn]] void fail(const char *doing, const std::string &list)
{
    printf("ERROR: %s file list >%s<\n", doing, list.c_str());
    throw failure();
}

// Never gives null: a list that does not open ends the run.
std::shared_ptr<file_list> open_list(command_line &line)
{
    auto list = file_list_open(line.list_name());
    if (!list)
        fail("open", line.list);
    return list;
}

// Puts `make` between begin and commit. If it gives false, or the commit reports
// FILE_LIST_UNWRITTEN, the change is taken back. The abort has to come before fail(), which throws
// and does not return.
void change(file_list &list, const std::function<bool()> &make)
{
    file_list_begin(list);
    if (!make() || file_list_commit(list) == FILE_LIST_UNWRITTEN) {
        file_list_abort(list);
        fail("write", file_list_path(list));
    }
}

// ---- the options ----

void create(command_line &line)
{
    auto list = file_list_create(line.list_name(), sizeof(img_list_head), sizeof(img_list_entry));
    if (!list)
        fail("create", line.list);
    // A new list gets a zeroed head record straight away; print_list and others read that record,
    // and print_list stops when it is empty.
    change(*list, [&] { return file_list_set_head_data(*list, img_list_data(img_list_head{})) != 0; });
}

void append(command_line &line, int count)
{
    auto list = open_list(line);
    // All entries go into one change, so if one cannot be appended none of them is committed.
    change(*list, [&] {
        for (int i = 0; i < count; ++i)
            if (file_list_append(*list, img_list_data(img_list_entry{})) < 0)
                return false;
        return true;
    });
}

void print_info(command_line &line) { file_list_print_head(*open_list(line), stdout); }

void move(command_line &line)
{
    // Two declarators are evaluated from left to right, so the first word is `from`. As two
    // arguments of one call their order would not be fixed.
    const int from = line.number(), to = line.number();
    if (file_list_move(*open_list(line), from, to, true) != 0)
        fail("move in", line.list);
}

void edit_flags(command_line &line, bool set)
{
    const int position = line.number();
    unsigned flags = 0;
    argv_get_flags_by_str(line.words, IMG_LIST_FLAG_NAMES, flags);
    auto list = open_list(line);
    // The position counts entries from 1 and is turned into the slot under which the data is
    // stored. When there is no such entry, no data is read and the option only reports it; the run
    // goes on.
    const int slot = file_list_nth(*list, position);
    const std::string data = slot > 0 ? file_list_get_data(*list, slot) : "";
    if (data.empty()) {
        printf("set_clr_flag: ERROR read entry at pos %d\n", position);
        return;
    }
    printf("set_clr_flag: reading entry at pos %d\n", position);
    auto entry = img_list_record<img_list_entry>(data);
    // Only the named bits change: with flags 0110 and the named bits 0011, setting gives 0111 and
    // clearing gives 0100.
    entry.flags = set ? entry.flags | flags : entry.flags & ~flags;
    change(*list, [&] { return file_list_set_data(*list, slot, img_list_data(entry)) != 0; });
}

// Only says whether they are flags: the options that work with flags have their own behind them.
void read_flags(command_line &line)
{
    if (unsigned flags; argv_get_flags_by_str(line.words, IMG_LIST_FLAG_NAMES, flags) != ARGV_OK)
        throw usage_error();
}

void clear_finalize(command_line &line)
{
    // Always takes the next word as the name, even if a list is already set, unlike the options
    // that use list_name().
    line.list = line.text();
    auto list = file_list_open(line.list.c_str());
    if (!list) {
        printf("unable to open >%s<\n", line.list.c_str());
        return;
    }
    auto head = img_list_record<img_list_head>(file_list_get_head_data(*list));
    // Only these three bits are cleared; the head is read, changed and written back as a whole, so
    // its other values stay as they are.
    head.flags &= ~(PRUNE_RUNNING | FINALIZE_RUNNING | ABORT_LOCK);
    change(*list, [&] { return file_list_set_head_data(*list, img_list_data(head)) != 0; });
}

void select(command_line &line)
{
    // This number is the slot itself, shown as "pos" by -list, and not the position counted from 1
    // that the flag options take.
    const int slot = line.number();
    auto list = open_list(line);
    const std::string data = file_list_get_data(*list, slot);
    if (data.empty())
        printf("ERROR: read file list >%s<\n", line.list.c_str());
    else
        img_list_print_entry(img_list_record<img_list_entry>(data), IMG_LIST_PRINT_ALL, stdout);
}

void print_list(command_line &line, img_list_print_mask mask)
{
    auto list = open_list(line);
    const std::string head = file_list_get_head_data(*list);
    if (head.empty()) {
        puts("ERROR: read head data");
        return;
    }
    printf("list img list\nimages %d\n", file_list_used(*list));
    // The head is shown only in the full listing; -list-flags goes straight to the entries.
    if (mask == IMG_LIST_PRINT_ALL)
        img_list_print_head(img_list_record<img_list_head>(head), stdout);
    // The step must fit the start chosen in the loop below: backwards from the last entry,
    // forwards from the first.
    const auto next = line.backwards ? file_list_prev : file_list_next;
    const int slots = file_list_get_head(*list).count; // the links of a damaged list may lead in circles
    int number = 0;
    for (int slot = line.backwards ? file_list_last(*list) : file_list_first(*list);
         slot > 0 && number < slots; slot = next(*list, slot)) {
        // "pos" is the slot and "nr" only counts the lines of this listing, so after -back number
        // 1 is the last entry.
        printf("entry pos=%09d nr=%09d ------------------\n", slot, ++number);
        const std::string data = file_list_get_data(*list, slot);
        if (data.empty())
            printf("error read data  at pos %d\n", slot);
        else
            img_list_print_entry(img_list_record<img_list_entry>(data), mask, stdout);
        // Read separately from the data, so the links of an entry are shown even if its data
        // cannot be read, and the other way round.
        if (const auto entry = file_list_read_entry(*list, slot))
            printf("      entry->pos:   %d --\n      entry->next:  %d ->\n      entry->prev:  %d <-\n"
                   "      entry->size:  %d\n\n",
                   entry->pos, entry->next, entry->prev, entry->size);
        else
            printf("error read file list entry at pos %d\n", slot);
    }
}

void print_trace(command_line &line)
{
    // The callback gets bare bytes, so their length alone decides which record they are taken for.
    // Bytes of any other length are passed over.
    clv_log_file_print(line.list_name(), stdout, [](FILE *out, std::string_view data) {
        if (data.size() == sizeof(img_list_head))
            img_list_print_head(img_list_record<img_list_head>(data), out);
        else if (data.size() == sizeof(img_list_entry))
            img_list_print_entry(img_list_record<img_list_entry>(data), IMG_LIST_PRINT_ALL, out);
    });
}

void foreach_test(command_line &line, int count)
{
    const clv_time watch;
    // Fetches the name before the loop, so its word is used up even with a count of 0 and is not
    // taken for the next option.
    line.list_name();
    for (int i = 0; i < count; ++i) {
        printf("loops %d\n", i);
        // The list is opened afresh in each round, so the time measured covers opening, reading
        // and the progress lines.
        if (auto list = file_list_open(line.list.c_str()); !list)
            printf("unable to open %s\n", line.list.c_str());
        else if (file_list_foreach(*list, 0, [](auto &&...) { return 0; }) != 0)
            puts("ERROR reading list");
    }
    printf("foreach test runtime %10.2lf\n", clv_time_get_runtime_sec(watch));
}

void idx_file_test(command_line &line)
{
    line.list_name();
    // Writes the slot of each entry as nine digits and a newline, slot 42 as "000000042", so up to
    // 999999999 each line has ten bytes. With -loop the whole sequence is repeated that many
    // times.
    const replace_result result = replace_file("./test.idx", [&](FILE *index) {
        for (int i = 0; i < line.loops; ++i) {
            printf("loops %d\n", i);
            auto list = file_list_open(line.list.c_str());
            if (!list) {
                printf("unable to open %s\n", line.list.c_str());
                break;
            }
            file_list_foreach(*list, 0, [&](int slot, const std::string &) {
                fprintf(index, "%09d\n", slot);
                return 0;
            });
        }
        return 0;
    });
    if (result != REPLACE_OK)
        puts("ERROR: write >./test.idx<");
}

// In a folder of its own: the files have the names of a job's pages, and this may be where those lie.
void move_test(command_line &line, std::string (*name)(int number))
{
    // Read before the folder is made: a missing number throws, and nothing has been left on the
    // disk by then.
    const int count = line.number();
    char folder[] = "./move-test-XXXXXX";
    // Holds `folder` by reference and so sees the name that mkdtemp writes into it. It must not be
    // called earlier, which the order of the conditions below ensures.
    const auto path = [&](int number) { return gen_path({folder, name(number)}); };
    // Makes the folder a page lies in. With flat names that is the test folder itself, which
    // exists already; with job names it is a new one after every 1000 pages.
    const auto make_folder = [&](int number) {
        return cre_dir(nullptr, clv_split_path_file(path(number)).directory.c_str()) == CRE_DIR_OK;
    };
    if (!mkdtemp(folder) || !make_folder(0) || replace_file(path(0).c_str(), "test file\n") != REPLACE_OK) {
        puts("ERROR: move test unable to open test file");
        return;
    }
    const clv_time watch;
    int moved = 0;
    // One file travels through the names 0, 1, 2 and so on. Making the next folder is part of the
    // time measured, and `moved` counts the renames that succeeded, so at the end it is below
    // `count` only after a failure.
    while (moved < count && make_folder(moved + 1) &&
           clv_rename(path(moved).c_str(), path(moved + 1).c_str()) == 0)
        ++moved;
    if (moved < count)
        puts("ERROR: move test unable to rename test file");
    else
        printf("move test runtime %10.2lf\n", clv_time_get_runtime_sec(watch));
    del_dir(folder);
}

std::string flat_name(int number) { return clv_strdup_printf("%06d", number); }
// Number 999 gives "0000/0999", 1000 gives "0001/0000" and 12345 gives "0012/0345".
std::string job_name(int number) { return clv_strdup_printf("%04d/%04d", number / 1000, number % 1000); }

void open_log(command_line &)
{
    // Closes the log that may be open before this one takes its place.
    LogClose();
    LogOpen("./img-list.log", LOG_ROTATE, "img-list");
}

// Each function reads its own parameters from `line`, in the order the user writes them, and must
// leave the words at the next option. That is why -num-script reads its word although nothing uses
// it: otherwise the word would be taken for a list name.
constexpr struct {
    const char *name;
    void (*run)(command_line &line);
} OPTIONS[] = {
    {"-log", open_log},
    {"-loop", [](command_line &line) { line.loops = line.number(); }},
    {"-file", [](command_line &line) { line.list = line.text(); }},
    {"-file-list", [](command_line &line) { line.list = line.text(); }},
    {"-num-script", [](command_line &line) { line.text(); }},
    {"-create", create},
    {"-append", [](command_line &line) { append(line, 1); }},
    {"-append-n", [](command_line &line) { append(line, line.number()); }},
    {"-move", move},
    {"-info", print_info},
    {"-set-flag", [](command_line &line) { edit_flags(line, true); }},
    {"-set-flags", [](command_line &line) { edit_flags(line, true); }},
    {"-clr-flag", [](command_line &line) { edit_flags(line, false); }},
    {"-clr-flags", [](command_line &line) { edit_flags(line, false); }},
    {"-flag", read_flags},
    {"-flags", read_flags},
    {"-clr-finalize", clear_finalize},
    {"-foreach-test", [](command_line &line) { foreach_test(line, 1); }},
    {"-foreach-test-n", [](command_line &line) { foreach_test(line, line.number()); }},
    {"-idx-file-test", idx_file_test},
    {"-move-test", [](command_line &line) { move_test(line, flat_name); }},
    {"-move-test-dir", [](command_line &line) { move_test(line, job_name); }},
    {"-back", [](command_line &line) { line.backwards = true; }},
    {"-list", [](command_line &line) { print_list(line, IMG_LIST_PRINT_ALL); }},
    {"-list-flags", [](command_line &line) { print_list(line, IMG_LIST_PRINT_FLAGS); }},
    {"-list-trace", print_trace},
    {"-select", select},
};

} // namespace

int main_img_list(int argc, char **argv)
{
    puts("start img-list");
    puts(std::string(56, '-').c_str());
    const clv_time watch;
    command_line line{arg_cursor(argc, argv)};
    try {
        if (!line.words.left())
            throw usage_error();
        while (line.words.left()) {
            const std::string word = line.text();
            const auto *option =
                std::ranges::find_if(OPTIONS, [&](const auto &row) { return row.name == word; });
            // The order of the cases matters: a known option runs, any other word with a dash ends
            // in the help, and what remains is the name of a list for the options behind it.
            if (option != std::end(OPTIONS))
                option->run(line);
            else if (word.starts_with('-'))
                throw usage_error();
            else
                line.list = word;
        }
        // Reached only if every option ran to its end; after an exception there is no time, and
        // the result is 1.
        printf("runtime %10.2lf\n", clv_time_get_runtime_sec(watch));
        return 0;
    } catch (const usage_error &) {
        fputs(USAGE, stdout);
    } catch (const failure &) {
    }
    return 1;
}
