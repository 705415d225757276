/*
 * Compiles a naming script and runs one of its functions, to see which image names come out. Both
 * commands read their options through read_options into a name_test; a wrong or missing one throws
 * usage_error, which the command catches to print its help. main_name continues with run, which
 * compiles the file and calls run_page for one page or a row of them. main_name_comp puts the
 * steps of the compiler together itself and calls the function directly. What goes wrong in
 * compiling or running is kept in script->error, which decides whether the next step is taken.
 */
#include "main_name.h"

#include "foundation/clv_args.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "naming/name_builtin.h"
#include "naming/name_compile.h"
#include "naming/name_job.h"

#include <algorithm>

namespace
{

// Here "symbol" and "symbols" mean the same. The -1 of "all" has every bit set, so it also covers
// flags that get a row later.
constexpr name_id DEBUG_WORDS[] = {
    {"vm", NAME_DEBUG_VM},           {"parse", NAME_DEBUG_PARSE},
    {"code-gen", NAME_DEBUG_CODE},   {"data", NAME_DEBUG_DATA},
    {"stack-use", NAME_DEBUG_STACK}, {"symbol", NAME_DEBUG_SYMBOLS},
    {"symbols", NAME_DEBUG_SYMBOLS}, {"lex-name", NAME_DEBUG_LEX},
    {"builtin", NAME_DEBUG_BUILTIN}, {"all", -1},
};
constexpr char DEBUG_USAGE[] = "debug_flags:\n"
                               "  vm         virtual machine\n"
                               "  parse      parser\n"
                               "  code-gen   code generation\n"
                               "  stack-use  code generation with stack use\n"
                               "  symbol     symbol table\n"
                               "  lex-name   lexical scanner\n"
                               "  data       data\n"
                               "  builtin    builtin functions\n"
                               "  all        all of them\n";
constexpr char USAGE[] = "usage: name [options] -script script\n"
                         "  -func name         function call\n"
                         "  -pos n             image position in the job\n"
                         "  -job-name text     job name\n"
                         "  -user-name text    user name\n"
                         "  -ext text          extension of the image\n"
                         "  -scan-time n       scan time, seconds since 1970\n"
                         "  -splitcount n      split count\n"
                         "  -side n            side 0 none, 1 left, 2 right\n"
                         "  -loops n           run the function for n images\n"
                         "  -loops-compile n   compile the script n times\n"
                         "  -verbose           print results\n"
                         "  -cr                an empty line after each result\n"
                         "  -log               log to ./name.log\n"
                         "  -debug flags       trace, see below\n";

// UNKNOWN stands for a word that has no row in OPTIONS; read_options then looks at the word
// itself.
enum option {
    END = 0, // of the arguments
    HELP,
    SCRIPT,
    FUNCTION,
    DEBUG,
    POS,
    LOOPS,
    LOOPS_COMPILE,
    VERBOSE,
    CR,
    JOB_INFO,
    LOG,
    UNKNOWN,
};
constexpr name_id OPTIONS[] = {
    {"-h", HELP},
    {"/h", HELP},
    {"-?", HELP},
    {"/?", HELP},
    {"-help", HELP},
    {"-script", SCRIPT},
    {"-func", FUNCTION},
    {"-function", FUNCTION},
    {"-debug", DEBUG},
    {"-pos", POS},
    {"-loops", LOOPS},
    {"-loops-compile", LOOPS_COMPILE},
    {"-verbose", VERBOSE},
    {"-cr", CR},
    {"-job-info", JOB_INFO},
    {"-log", LOG},
};

// Options that set a variable of the script.
struct variable_option {
    const char *name, *variable;
    bool is_number;
};
// A row is enough to offer another variable, as read_variable takes the kind of argument and the
// name in the script from here: "-splitcount 2" sets split_count to the number 2.
constexpr variable_option VARIABLES[] = {
    {"-ext", "image_ext", false}, {"-scan-time", "scan_time", true},  {"-splitcount", "split_count", true},
    {"-side", "side", true},      {"-user-name", "user_name", false}, {"-job-name", "job_name", false},
};

// For loops and compilations, 0 means that the option was not given: one page is named and no
// runtime is printed. With compilations set, run only compiles and calls no function.
struct name_test {
    std::string path, function = "exec";
    unsigned debug_flags = 0;
    int position = 0, loops = 0, compilations = 0;
    bool verbose = false, empty_lines = false;
    std::vector<name_var> variables;
};

// Thrown when the command has to explain itself.
struct usage_error {
    // 1 is for a mistake. -help throws 0, so help that was asked for counts as success.
    int result = 1;
};

// Turns a failed read of an argument into the exception, so that read_options can read and check a
// value in one statement.
void expect(argv_result result)
{
    if (result != ARGV_OK)
        throw usage_error();
}

// Expects the cursor to be on the option's name still. is_number chooses the reader and also the
// type that is stored, by which run_page later tells a text from a number.
void read_variable(arg_cursor &words, name_test &test)
{
    // The string_view makes this a comparison of the texts; two char pointers would only be
    // compared as addresses.
    auto option = std::ranges::find_if(
        VARIABLES, [&](const variable_option &row) { return row.name == std::string_view(words.peek()); });
    if (option == std::end(VARIABLES)) {
        printf("Unknown option >%s<\n", words.peek());
        throw usage_error();
    }
    ++words.next;
    int number = 0;
    std::string text;
    expect(option->is_number ? argv_get_int(words, number) : argv_get_str(words, text));
    if (option->is_number)
        test.variables.push_back({option->variable, number});
    else
        test.variables.push_back({option->variable, text});
}

// Returns only when there is a path to a script, so the callers do not check for an empty one.
name_test read_options(arg_cursor words)
{
    name_test test;
    while (words.left())
        switch (check_argv_str_to_num(words, OPTIONS, UNKNOWN)) {
        case HELP: throw usage_error{0};
        case SCRIPT: expect(argv_get_str(words, test.path)); break;
        case FUNCTION: expect(argv_get_str(words, test.function)); break;
        case DEBUG: expect(argv_get_flags_by_str(words, DEBUG_WORDS, test.debug_flags)); break;
        case POS: expect(argv_get_int(words, test.position)); break;
        case LOOPS: expect(argv_get_int(words, test.loops)); break;
        case LOOPS_COMPILE: expect(argv_get_int(words, test.compilations)); break;
        case VERBOSE: test.verbose = true; break;
        case CR: test.empty_lines = true; break;
        case JOB_INFO: break; // accepted, with no effect
        case LOG: LogOpen("./name.log", LOG_ROTATE, "test"); break;
        default:
            // The unknown word is still under the cursor. The first one without a dash is taken as
            // the script, so "name my-script -pos 3" works without -script. With a dash, or once a
            // path is known, the word has to be in VARIABLES.
            if (test.path.empty() && words.peek()[0] != '-')
                expect(argv_get_str(words, test.path));
            else
                read_variable(words, test);
        }
    if (test.path.empty())
        throw usage_error();
    return test;
}

// Reads script.result, where the latest run left its value, so it has to be called before the next
// page is run. A string is put between > and <, which shows blanks at its ends; for the other
// types the number is printed.
void print_result(const name_script &script)
{
    constexpr name_id TYPES[] = {{"int", NAME_INT},         {"data", NAME_DATA},     {"string", NAME_STRING},
                                 {"builtin", NAME_BUILTIN}, {"func", NAME_FUNCTION}, {"ptr", NAME_PTR}};
    const name_value &value = script.result.value;
    std::string shown = value.type == NAME_STRING ? '>' + value.text() + '<' : std::to_string(value.number);
    printf("return val typ=%s  value=%s\n", trans_id_str(TYPES, value.type, "unknown"), shown.c_str());
}

bool run_page(name_script &script, const name_test &test, int position)
{
    // In a loop the side follows the position: 4 is even and gives 1, 5 gives 2. This has to come
    // before the variables of the options, so that a -side among them replaces it on each page.
    if (test.loops)
        name_symtab_put_val(script.symtab, "side", position % 2 ? 2 : 1); // unless an option gives it
    for (const name_var &variable : test.variables)
        if (auto *text = std::get_if<std::string>(&variable.value))
            name_symtab_put_val(script.symtab, variable.name, *text);
        else
            name_symtab_put_val(script.symtab, variable.name,
                                static_cast<int>(std::get<int64_t>(variable.value)));
    // An error is printed in any case. In a loop the names are printed only with -verbose, which
    // keeps the output of many pages out of the measured time.
    name_page_result page = name_exec_script(script, test.function.c_str(), {.image_pos = position});
    if (page.error)
        printf("Error executing numbering script no image name: %s", name_err_str(script.error));
    else if (!test.loops || test.verbose)
        printf("image_name ->%s<\n", page.image_name.c_str());
    if (test.verbose) {
        print_result(script);
        if (test.empty_lines)
            putchar('\n');
    }
    return !page.error;
}

// False when the script does not compile or when a page got no name; main_name turns that into
// status 1.
bool run(const name_test &test)
{
    // Made before the first compilation, so the runtime covers compiling as well as the pages.
    clv_time watch;
    auto compile = [&] {
        return name_new_from_file(
            test.path.c_str(), [](const char *text) { fputs(text, stdout); }, test.debug_flags);
    };
    auto script = compile();
    // Counts from 1 because the script has been compiled once above: "-loops-compile 3" adds two
    // rounds and makes three. The first error ends the loop and leaves the failed script for the
    // check below.
    for (int i = 1; i < test.compilations && !script->error; ++i)
        script = compile();
    if (script->error) {
        printf("ERROR parse name script\nmain: ERROR(%d) %s", script->error, name_err_str(script->error));
        return false;
    }
    script->writes = true; // trying that is what it is called for
    bool named = true;
    // run_page stands to the left of && so that it is called even after a page has failed. "-pos 5
    // -loops 3" runs 5, 6 and 7; if 6 gets no name, 7 is still tried and the result is false.
    // Without -loops, max gives one page.
    if (!test.compilations)
        for (int i = 0; i < std::max(test.loops, 1); ++i)
            named = run_page(*script, test, test.position + i) && named;
    if (test.compilations || test.loops)
        printf("runtime %.3f\n", clv_time_get_runtime_sec(watch));
    return named;
}

} // namespace

// Uses the script, the function and the debug flags. Other options, such as -pos and -loops, are
// accepted but do not change the run.
int main_name_comp(int argc, char **argv)
{
    try {
        name_test test = read_options(arg_cursor(argc, argv));
        auto script = name_comp_new(test.debug_flags);
        script->writes = true;
        // Comes before parsing, so that the built-in functions are there when the script is
        // compiled.
        name_init_builtin_functions(*script);
        // A file that cannot be opened becomes an error of the script and is reported in the same
        // place as those from parsing and running.
        if (auto source = clv_lex_buf_file_new(test.path.c_str()))
            name_new_parse_and_finish(*script, source);
        else
            script->error = NAME_ERR_OPEN_FILE;
        if (!script->error)
            name_exec(*script, test.function.c_str());
        if (script->error)
            printf("ERROR: %s", name_err_str(script->error));
        // The number of the error is the exit status itself, 0 when compiling and running both
        // went well.
        return script->error;
    } catch (const usage_error &error) {
        printf("name -script name-script -func function-name\n%s", DEBUG_USAGE);
        return error.result;
    }
}

int main_name(int argc, char **argv)
{
    int result;
    try {
        result = run(read_options(arg_cursor(argc, argv))) ? 0 : 1;
    } catch (const usage_error &error) {
        printf("%s%s", USAGE, DEBUG_USAGE);
        result = error.result;
    }
    // Also reached after a usage error, because -log may have opened the log before a later option
    // turned out wrong.
    LogClose();
    return result;
}
