/*
 * Works through a command line from left to right, as a small script on page lists. Some words
 * only set a field of the command_line; others take their arguments from it, open the list named
 * there and change or print it. So a setting has to stand before the command it is meant for, and
 * it holds until another word changes it. Each command opens the list anew, so the next one finds
 * what the last one left. Wrong words and lists that do not open leave through two exceptions,
 * which main_file_list() catches to close the log.
 */
#include "main_file_list.h"
#include "file_list_print.h"

#include "foundation/clv_args.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "scan/clv_log_file.h"

#include <chrono>
#include <functional>

namespace
{

constexpr char USAGE[] =
    "Usage:\n"
    "options:\n"
    "list options                  prepend                    data\n"
    "list options [-before|-after] insert         pos         data\n"
    "list options                  append         pos         data\n"
    "list options                  del            pos\n"
    "list options [-before|-after] move       old_pos new_pos\n"
    "list options [-verbose]\n"
    "-create [options] list-name\t\t- create file list\n"
    "-create-from-trace [options] path/file-list-trace path/file-list\t-\tcreate filer-list from "
    "file-list-trace\n"
    "\n"
    "debug functions\n"
    "list options testdata count\n"
    "-debug-list  [options] list-name  - print file list entrys from file list (follwing links)\n"
    "-debug-links [options] trace-file  - print file list entrys from file list\n"
    "-debug-log  [options] list-name  - print log file entrys from file list\n"
    "-debug-trace [options] trace-file  - print log file entrys from trace file\n"
    "\n";

// What ends the run before its last word.
struct usage_error {
};
// Thrown after opened() has printed the message. It makes the result 1, whereas a usage_error
// leaves it 0.
struct list_failure {
};

// One object serves the whole line: in "-file a append x append y" both entries go to the list a.
struct command_line {
    arg_cursor words;
    std::string list = "test.file-list";
    bool verbose = false;
    // Where insert and move put the entry: false is behind the given position, true in front of
    // it.
    bool before = false;
    bool transactions = false;
    // Has an effect only while transactions is on. With "-log -nocommit" a change is begun and the
    // list released without file_list_commit().
    bool commit = true;
    bool timing = false;

    // An empty word counts as missing, so append "" ends the run with the usage text.
    std::string text()
    {
        std::string value;
        if (argv_get_str(words, value) != ARGV_OK || value.empty())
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
    // Positions count from 1; 0 and negative numbers are refused before a list is opened.
    int slot()
    {
        int value = number();
        if (value < 1)
            throw usage_error();
        return value;
    }
};

// Passes a list through, or throws when the pointer is null, so callers can use the result
// unchecked. The path serves only for the message.
std::shared_ptr<file_list> opened(std::shared_ptr<file_list> list, const char *doing, const std::string &path)
{
    if (!list) {
        fprintf(stderr, "ERROR: %s file_list file %s\n", doing, path.c_str());
        throw list_failure();
    }
    return list;
}

std::shared_ptr<file_list> open_list(const command_line &line, const char *doing = "opening")
{
    return opened(file_list_open(line.list.c_str()), doing, line.list);
}

// Opens the list for this one change and lets go of it on return. Callers read their arguments
// first, so a wrong word among them ends the run before the list is touched.
void change(const command_line &line, const std::function<void(file_list &)> &make,
            const char *doing = "opening")
{
    auto list = open_list(line, doing);
    if (line.transactions)
        file_list_begin(*list);
    make(*list);
    if (line.transactions && line.commit)
        file_list_commit(*list);
}

void timed(const command_line &line, const std::function<void()> &work)
{
    auto start = std::chrono::steady_clock::now();
    work();
    // The cast cuts off fractions: 1.9 seconds are printed as 1.
    auto time = std::chrono::duration_cast<std::chrono::seconds>(std::chrono::steady_clock::now() - start);
    if (line.timing)
        dbg_printf("runtime %li\n", static_cast<long>(time.count()));
}

// Names the list and prints it in one of the ways there are.
void show(command_line &line, const std::function<void(file_list &)> &print)
{
    // The name stays set for the commands behind it: "-list a append x" prints a and then appends
    // to it.
    line.list = line.text();
    auto list = open_list(line);
    timed(line, [&] { print(*list); });
}

void print_log_file(command_line &line) { clv_log_file_print(line.text(), stdout); }

void rebuild(command_line &line)
{
    // Two statements, because the order counts: the trace comes first on the line, the list to be
    // built second.
    std::string trace = line.text();
    line.list = line.text();
    clv_file_list_re_construct(trace, line.list);
}

void insert(command_line &line)
{
    int beside = line.slot();
    std::string data = line.text();
    change(line, [&](file_list &list) { file_list_insert(list, beside, line.before, data); });
}

void move(command_line &line)
{
    // Declarators are evaluated from left to right, so "move 5 2" takes entry 5 and puts it beside
    // entry 2.
    int slot = line.slot(), beside = line.slot();
    change(line, [&](file_list &list) { file_list_move(list, slot, beside, line.before); });
}

void add_test_data(command_line &line)
{
    int count = line.number();
    auto add = [&](file_list &list) {
        // A count of 3 appends "testdat 000000000" to "testdat 000000002"; 0 or a negative count
        // appends nothing.
        for (int i = 0; i < count; ++i) {
            std::string data = clv_strdup_printf("testdat %09d", i);
            if (line.verbose)
                printf("insert %s\n", data.c_str());
            file_list_append(list, data);
        }
    };
    // The time covers opening and committing too, as change() runs inside the measured work.
    timed(line, [&] { change(line, add, "creating"); });
    dbg_printf("testdata write entrys %d\n", count);
}

// Opening a list applies its journal.
void repair(command_line &line)
{
    // Asked before the list is opened, since the journal is applied by then. The answer decides
    // only about the message; the list is opened either way.
    if (clv_exists(clv_log_file_journal(line.list).c_str()))
        dbg_printf("schreibe veraenderungen\n");
    open_list(line, "creating");
}

// A place for the repair of single entries, switched off.
void file_list_patch_entry(file_list &)
{
    for (int i = 0; i < 8; ++i)
        dbg_printf("Ausgeschaltet Ausgeschaltet Ausgeschaltet Ausgeschaltet\n");
}

// The function reads the arguments of its word from the line itself, so a row need not say how
// many there are.
struct command {
    const char *word;
    void (*run)(command_line &);
};

// Settings and commands share one table and are compared as whole words, which keeps "-log" and
// "-log-file" apart.
constexpr command COMMANDS[] = {
    {"-file", [](command_line &line) { line.list = line.text(); }},
    {"-verbose", [](command_line &line) { line.verbose = true; }},
    {"-before", [](command_line &line) { line.before = true; }},
    {"-after", [](command_line &line) { line.before = false; }},
    {"-log", [](command_line &line) { line.transactions = true; }},
    {"-nolog", [](command_line &line) { line.transactions = false; }},
    {"-commit", [](command_line &line) { line.commit = true; }},
    {"-nocommit", [](command_line &line) { line.commit = false; }},
    {"-time", [](command_line &line) { line.timing = true; }},
    {"append",
     [](command_line &line) {
         std::string data = line.text();
         change(line, [&](file_list &list) { file_list_append(list, data); });
     }},
    {"prepend",
     [](command_line &line) {
         std::string data = line.text();
         change(line, [&](file_list &list) { file_list_prepend(list, data); });
     }},
    {"insert", insert},
    {"del",
     [](command_line &line) {
         int slot = line.slot();
         change(line, [&](file_list &list) { file_list_del(list, slot); });
     }},
    {"move", move},
    {"nth",
     [](command_line &line) {
         // Read with number() and not slot(), so 0 and negative numbers are passed on to
         // file_list_nth().
         int n = line.number();
         auto list = open_list(line);
         timed(line, [&] { file_list_nth(*list, n); });
         dbg_printf("\n");
     }},
    {"test",
     [](command_line &line) {
         auto list = open_list(line);
         timed(line, [&] { dbg_printf("file list test count %d  \n", file_list_test(*list)); });
     }},
    {"testdata", add_test_data},
    {"repair", repair},
    {"-create",
     [](command_line &line) {
         line.list = line.text();
         // opened() is called for its check alone; the new list is released at once, and later
         // commands open it by its name.
         opened(file_list_create(line.list.c_str(), 0, 32), "creating", line.list);
     }},
    {"-list",
     [](command_line &line) {
         // verbose is read when the list is printed, so "-verbose" has to stand in front of
         // "-list".
         show(line, [&](file_list &list) { file_list_print(list, stdout, line.verbose); });
     }},
    {"-debug-list",
     [](command_line &line) { show(line, [](file_list &list) { file_list_debug_list(list, stdout); }); }},
    {"-debug-links",
     [](command_line &line) {
         show(line, [](file_list &list) { file_list_debug_links(list, stdout, false); });
     }},
    {"-debug-links-reverse",
     [](command_line &line) {
         show(line, [](file_list &list) { file_list_debug_links(list, stdout, true); });
     }},
    {"-debug-log",
     [](command_line &line) {
         show(line, [](file_list &list) { file_list_debug_print_log(list, stdout); });
     }},
    {"-debug-trace", [](command_line &line) { timed(line, [&] { print_log_file(line); }); }},
    {"-log-file", print_log_file},
    {"-create-from-trace", rebuild},
    {"-build", rebuild},
    {"-patch",
     [](command_line &line) {
         auto list = open_list(line, "creating");
         dbg_printf("patch entry\n");
         file_list_patch_entry(*list);
         dbg_printf("patch exit\n");
     }},
};

void run_next(command_line &line)
{
    std::string word = line.text();
    for (const command &row : COMMANDS)
        if (word == row.word)
            return row.run(line);
    throw usage_error();
}

} // namespace

int main_file_list(int argc, char **argv)
{
    // argv[0] is the command's own name, so fewer than two words means that nothing was asked for.
    if (argc < 2) {
        fputs(USAGE, stdout);
        return 0;
    }
    int result = 0;
    command_line line{arg_cursor(argc, argv)};
    LogOpen("list.log", LOG_ROTATE | LOG_TO_STDOUT, "0.1");
    try {
        // What ran before a wrong word stays done: "append a foo" appends "a", then prints the
        // usage text and returns 0.
        while (line.words.left())
            run_next(line);
    } catch (const usage_error &) {
        fputs(USAGE, stdout);
    } catch (const list_failure &) {
        result = 1;
    }
    LogClose();
    return result;
}
