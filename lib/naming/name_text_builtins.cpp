/*
 * Implements the general built-ins that scripts call by name through TABLE. A function checks its
 * arguments, mostly with name_check_pars, reads them from the script's stack, where they count
 * from 1, and leaves its result with one of the name_ret_set functions. Some also write into the
 * variable given as their first argument, by name_stack_set_str. Opening a file for writing,
 * replacing one and deleting one depend on name_check_writes, and nothing on the disk is changed
 * when it says no.
 */
#include "naming/name_builtin.h"

#include "foundation/checksum.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "naming/name_numbering.h"
#include "naming/name_print.h"
#include "naming/name_words.h"
#include "parameters/drx_par_str.h"
#include "platform/regular_file.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <ctime>
#include <glib.h>

// The general functions of the language: printing, files, texts, paths, dates, checksums and the page numbers
// of folded magazines.

namespace
{

constexpr char WRONG_ARGUMENT[] = "error(%d) exepected string"; // the result, so that it is seen in names

void set_variable(name_script &script, const char *name, std::string_view text)
{
    // The variable has to exist in the script; a missing one is reported and not added.
    name_symtab_put_val(script.symtab, name, text);
}

// ---- printing ----

void do_printf(name_script &script)
{
    // In these patterns s stands for a text, i for a number and p for an open file, in the order
    // of the arguments; the closing + goes with calls that take further ones.
    if (!name_check_pars(script, "printf", "s+"))
        return;
    std::string text;
    // The number is the position of the format: 1 here, 2 where a target comes before it.
    name_print(script, 1, text);
    fputs(text.c_str(), stdout);
}

void do_sprintf(name_script &script)
{
    if (!name_check_pars(script, "sprintf", "s+"))
        return;
    // Built apart from the target, which may be among the values to print, as in sprintf(a,
    // "%s_1", a).
    std::string text;
    bool complete = name_print(script, 2, text);
    name_stack_set_str(script, 1, text);
    // An incomplete text is stored all the same; only the -1 tells of it.
    name_ret_set_int(script, complete ? 1 : -1);
}

void do_msprintf(name_script &script)
{
    // Functions that return a text pass a fourth argument, the result for wrong arguments.
    if (!name_check_pars(script, "msprintf", "s+", ""))
        return;
    std::string text;
    name_print(script, 1, text);
    name_ret_set_str(script, text);
}

void print_into(name_script &script, const char *name, const char *variable)
{
    if (!name_check_pars(script, name, "s+"))
        return;
    std::string text;
    bool complete = name_print(script, 1, text);
    // The target is a fixed variable of the script instead of an argument, so the format is the
    // first argument here.
    set_variable(script, variable, text);
    name_ret_set_int(script, complete ? 1 : -1);
}

void do_build_image_name(name_script &script) { print_into(script, "build_image_name", "image_name"); }
void do_build_trace_entry(name_script &script)
{
    print_into(script, "build_trace_entry", "__var_trace_log_entry__");
}

// ---- files ----

void do_fopen(name_script &script)
{
    if (!name_check_pars(script, "fopen", "ss"))
        return;
    const char *const path = name_stack_get_str(script, 1).c_str();
    std::string mode = name_stack_get_str(script, 2) + "e"; // not for the programs that the script starts
    // "r" and "rb" only read and need no permission to write; "r+" changes the file and goes the
    // other way. The added e is not among the letters searched for.
    if (mode.find_first_of("wa+") == mode.npos)
        return name_ret_set_ptr(script, script.files.own(regular_file_open(path)));
    const bool writes = name_check_writes(script, "fopen");
    // When writing is not permitted the script gets the handle 0, and do_fprintf answers 0 for a
    // handle without a file.
    name_ret_set_ptr(script, writes ? script.files.own(fopen(path, mode.c_str())) : 0);
}

void do_fprintf(name_script &script)
{
    if (!name_check_pars(script, "fprintf", "p+"))
        return;
    FILE *file = script.files.get(name_stack_get_ptr(script, 1));
    if (!file)
        return name_ret_set_int(script, 0);
    std::string text;
    bool complete = name_print(script, 2, text);
    // fwrite stands before the && so that an incomplete text is written, too. The stream is
    // buffered, so a full disk may show only when the file is closed.
    complete = fwrite(text.data(), 1, text.size(), file) == text.size() && complete;
    name_ret_set_int(script, complete ? 1 : -1);
}

void do_fclose(name_script &script)
{
    if (name_check_pars(script, "fclose", "p"))
        name_ret_set_int(script, script.files.close(name_stack_get_ptr(script, 1)));
}

void do_printf_file(name_script &script)
{
    if (!name_check_pars(script, "printf_file", "ss+"))
        return;
    const std::string &path = name_stack_get_str(script, 1);
    std::string text;
    bool complete = name_print(script, 2, text);
    // An empty path fails in any case. When writing is not permitted, nothing is touched but the
    // call counts as done, so the script goes on as it would otherwise. Else the directory comes
    // first, since the file cannot be put into one that is missing.
    bool written =
        !path.empty() && (!name_check_writes(script, "printf_file") ||
                          (cre_dir(nullptr, clv_split_path_file(path).directory.c_str()) == CRE_DIR_OK &&
                           replace_file(path.c_str(), text) == REPLACE_OK));
    // 0: not written; -1: written, but the format could not be filled completely; 1: all is well.
    name_ret_set_int(script, !written ? 0 : complete ? 1 : -1);
}

void do_read_file(name_script &script)
{
    if (!name_check_pars(script, "read_file", "s", ""))
        return;
    const std::string &path = name_stack_get_str(script, 1);
    if (path.empty())
        return name_ret_set_str(script, "read_file: ERROR: No file name");
    // A file that cannot be read gives the same result as an empty one; only a missing name gives
    // an error text.
    std::string text = clv_read_file(path.c_str()).value_or("");
    name_ret_set_str(script, text.c_str()); // a text ends at a zero byte, here as everywhere
}

void do_unlink(name_script &script)
{
    if (name_check_pars(script, "unlink", "s"))
        name_ret_set_int(script, name_check_writes(script, "unlink")
                                     ? clv_unlink(name_stack_get_str(script, 1).c_str())
                                     : 0);
}

// ---- texts ----

void do_strlen(name_script &script)
{
    // Bytes, not characters: an "ä" in UTF-8 counts as 2.
    if (name_check_pars(script, "strlen", "s"))
        name_ret_set_int(script, static_cast<int>(name_stack_get_str(script, 1).size()));
}

void do_strcpy(name_script &script)
{
    if (!name_check_pars(script, "strcpy", "ss"))
        return;
    name_stack_set_str(script, 1, name_stack_get_str(script, 2));
    name_ret_set_int(script, 0);
}

void set_and_measure(name_script &script, std::string_view text)
{
    // The callers pass texts of their own, not the stored first argument, so overwriting that one
    // does not disturb `text`.
    name_stack_set_str(script, 1, text);
    name_ret_set_int(script, static_cast<int>(text.size()));
}

void do_strcat(name_script &script)
{
    if (name_check_pars(script, "strcat", "ss"))
        set_and_measure(script, name_stack_get_str(script, 1) + name_stack_get_str(script, 2));
}

// Positions count bytes, from 1.
void do_substr(name_script &script)
{
    if (!name_check_pars(script, "substr", "ssii"))
        return;
    std::string text = name_stack_get_str(script, 2);
    int start = name_stack_get_int(script, 3), length = name_stack_get_int(script, 4);
    // From "abcdef", start 2 and length 3 give "bcd", and length 0 or less gives the rest,
    // "bcdef". Start 0 or 7 lies outside and gives an empty text. A length beyond the end is cut
    // by substr.
    bool is_inside = start > 0 && static_cast<size_t>(start) <= text.size();
    set_and_measure(script, is_inside ? text.substr(start - 1, length > 0 ? length : text.npos) : "");
}

std::string change_case(const std::string &text, gchar *(*change)(const gchar *, gssize))
{
    // GLib's case functions require valid UTF-8, so this check has to come before them.
    if (!g_utf8_validate(text.c_str(), -1, nullptr))
        return text; // not ours to read, such as the bytes of a bar code
    // GLib allocates the result, so g_free has to release it, not delete.
    std::unique_ptr<gchar, void (*)(gpointer)> changed(change(text.c_str(), -1), g_free);
    return changed.get();
}

void do_toupper(name_script &script)
{
    if (name_check_pars(script, "toupper", "s", ""))
        name_ret_set_str(script, change_case(name_stack_get_str(script, 1), g_utf8_strup));
}

void do_tolower(name_script &script)
{
    if (name_check_pars(script, "tolower", "s", ""))
        name_ret_set_str(script, change_case(name_stack_get_str(script, 1), g_utf8_strdown));
}

// strcmp("a", "b") is 1: the second text is compared with the first.
void set_order(name_script &script, int order) { name_ret_set_int(script, (order > 0) - (order < 0)); }

void do_strcmp(name_script &script)
{
    // Compares bytes, so upper case sorts before lower case and "ä" after "z".
    if (name_check_pars(script, "strcmp", "ss"))
        set_order(script, name_stack_get_str(script, 2).compare(name_stack_get_str(script, 1)));
}

void do_strcmpi(name_script &script)
{
    if (!name_check_pars(script, "strcmpi", "ss"))
        return;
    // This makes "Ä" and "ä" equal. A text that is not UTF-8 comes back unchanged, and for it the
    // comparison below still evens out A to Z.
    std::string first = change_case(name_stack_get_str(script, 1), g_utf8_strdown);
    std::string second = change_case(name_stack_get_str(script, 2), g_utf8_strdown);
    set_order(script, g_ascii_strcasecmp(second.c_str(), first.c_str())); // for those that are no UTF-8
}

void do_atoi(name_script &script)
{
    if (!name_check_pars(script, "atoi", "s"))
        return;
    // strtol skips leading blanks and stops at the first character that does not fit: "12abc"
    // gives 12, "abc" gives 0. Numbers beyond 32 bits stop at the limit: "3000000000" gives
    // 2147483647.
    long number = strtol(name_stack_get_str(script, 1).c_str(), nullptr, 10);
    name_ret_set_int(script, static_cast<int>(std::clamp<long>(number, INT32_MIN, INT32_MAX)));
}

void do_test_func(name_script &script)
{
    if (name_check_pars(script, "test_func", "", ""))
        name_ret_set_str(script, "test-test-func-test");
}

void do_setting_value(name_script &script)
{
    if (!name_check_pars(script, "setting_value", "ss", ""))
        return;
    const std::string &name = name_stack_get_str(script, 2);
    std::optional<std::string> value = drx_par_str_get_par(name_stack_get_str(script, 1).c_str(), name);
    // A missing setting shows in the result instead of ending the script. Names of up to 64 bytes
    // fit whole, as 9 + 64 + 1 is 74; a longer one loses its end and the bracket.
    name_ret_set_str(script, value ? *value : ("NotFound(" + name + ")").substr(0, 74));
}

void do_lang_get_string(name_script &script)
{
    if (name_check_pars(script, "lang_get_string", "ss", WRONG_ARGUMENT))
        name_ret_set_str(script, lang_get_string(name_stack_get_str(script, 1).c_str(),
                                                 name_stack_get_str(script, 2).c_str()));
}

void do_lang_get(name_script &script) // the first text only tells translators where it is used
{
    if (name_check_pars(script, "lang_get", "sss", WRONG_ARGUMENT))
        name_ret_set_str(script, lang_get_string(name_stack_get_str(script, 2).c_str(),
                                                 name_stack_get_str(script, 3).c_str()));
}

// Of a text, or, without one, a value that no other call gives.
void checksum(name_script &script, const char *name, std::string (*of_text)(const char *, int))
{
    // One counter for all three kinds of checksum and for all scripts of the process, hence
    // atomic. It starts at 1, as 0 is what goes along with a text.
    static std::atomic<int> calls = 1;
    // Two or more arguments also count as no text and get a value from the counter.
    if (name_stack_count(script) != 1)
        name_ret_set_str(script, of_text(nullptr, calls++));
    else if (name_check_pars(script, name, "s", WRONG_ARGUMENT))
        name_ret_set_str(script, of_text(name_stack_get_str(script, 1).c_str(), 0));
}

void do_md5sum(name_script &script) { checksum(script, "md5sum", pdfassemble_calc_md5sum); }
void do_sha256sum(name_script &script) { checksum(script, "sha256sum", pdfassemble_calc_sha256sum); }
void do_sha512sum(name_script &script) { checksum(script, "sha512sum", pdfassemble_calc_sha512sum); }

// ---- paths ----

// The parts from that argument on; an empty one after the first ends the path.
std::string join_path(const name_script &script, int argument)
{
    std::string path = gen_path({name_stack_get_str(script, argument)});
    // "a", "b", "", "c" joins only a and b. The first part is taken before the loop, so it may be
    // empty without ending the path.
    while (++argument <= name_stack_count(script) && !name_stack_get_str(script, argument).empty())
        path = gen_path({path, name_stack_get_str(script, argument)});
    return path;
}

void do_genpath(name_script &script)
{
    if (!name_check_pars(script, "genpath", "ss+"))
        return;
    bool is_root = name_stack_get_str(script, 2).empty(); // without a first part, the others begin there
    // The path is complete before the first argument is written, so that variable may also be one
    // of the parts.
    name_stack_set_str(script, 1, (is_root ? "/" : "") + join_path(script, 2));
    name_ret_set_int(script, 0);
}

// The number is not used: a path is always made anew. One that commands cannot hold ends an export.
void do_create_path(name_script &script)
{
    // One s for each part, since join_path reads them all as texts: five arguments give "sisss".
    // The max keeps a count below 3 from turning into a huge length; the pattern is then "sis",
    // which asks for more arguments than there are.
    std::string types = "sis" + std::string(std::max(0, name_stack_count(script) - 3), 's');
    if (!name_check_pars(script, "create_path", types))
        return;
    std::string path = clv_path_to_unix(join_path(script, 3));
    if (!name_check_path(script, "create_path", path))
        path.clear();
    name_stack_set_str(script, 1, path);
    name_ret_set_int(script, 0);
}

void do_repl_img_ext(name_script &script)
{
    bool has_switch = name_stack_count(script) == 3;
    // A third argument of 0 switches the function off: the name stays as it is.
    if (!name_check_pars(script, "repl_img_ext", has_switch ? "ssi" : "ss") ||
        (has_switch && name_stack_get_int(script, 3) == 0))
        return;
    std::string name = name_stack_get_str(script, 1), ending = "." + name_stack_get_str(script, 2);
    // The ending is added, not exchanged: "a.tif" with "jpg" becomes "a.tif.jpg", while "a.jpg"
    // stays. Case counts, so "a.JPG" becomes "a.JPG.jpg".
    set_and_measure(script, name.ends_with(ending) ? name : name + ending);
}

void do_remove_extension(name_script &script)
{
    if (name_check_pars(script, "remove_extension", "s", WRONG_ARGUMENT))
        name_ret_set_str(script, clv_del_file_ext(name_stack_get_str(script, 1)));
}

// ---- dates ----

void do_time(name_script &script) // time(), or time(0) as in C
{
    // The type of a single argument is checked, but its value is not used. With any other number
    // of arguments there is no check at all.
    if (name_stack_count(script) != 1 || name_check_pars(script, "time", "i"))
        name_ret_set_int(script, static_cast<int>(time(nullptr)));
}

std::string date(const name_script &script, int format, int time)
{
    // Script numbers have 32 bits with a sign. The cast reads them without one, so a time after
    // January 2038, negative as an int, comes out right: -2147483648 is 2147483648 again.
    return name_gen_date_str(script, name_stack_get_str(script, format), static_cast<uint32_t>(time));
}

void do_build_date_string(name_script &script)
{
    if (!name_check_pars(script, "build_date_string", "s"))
        return;
    const name_sym *scanned = name_symtab_get(script.symtab, "scan_time");
    // The format is the argument, the time comes from the script's scan_time, or is 0 when there
    // is no such variable.
    set_variable(script, "date_string",
                 date(script, 1, scanned ? static_cast<int>(scanned->value.number) : 0));
    name_ret_set_int(script, 1);
}

void do_sprintf_date(name_script &script)
{
    if (!name_check_pars(script, "sprintf_date", "ssi"))
        return;
    name_stack_set_str(script, 1, date(script, 2, name_stack_get_int(script, 3)));
    name_ret_set_int(script, 1);
}

void do_msprintf_date(name_script &script)
{
    if (name_check_pars(script, "msprintf_date", "si", "msprintf_date par %d wrong"))
        name_ret_set_str(script, date(script, 1, name_stack_get_int(script, 2)));
}

// ---- page numbers ----

void magazine(name_script &script, const char *name, int (*page)(int64_t, int64_t, int64_t))
{
    // Checked by hand, as the result has to name the mistake: -4 for a wrong count, -1 to -3 for
    // the argument that is no int.
    if (name_stack_count(script) != 3) {
        name_error_printf(script, "%s: ERROR wrong par count %d\n", name, name_stack_count(script));
        return name_ret_set_int(script, -4);
    }
    // Goes from the last argument to the first, so of several wrong ones the last is reported:
    // with 1 and 3 wrong the result is -3.
    for (int argument = 3; argument > 0; --argument)
        if (name_stack_get_datatyp(script, argument) != NAME_INT) {
            name_error_printf(script, "ERROR: %s %d expected int\n", name, argument);
            return name_ret_set_int(script, -argument);
        }
    name_ret_set_int(script, page(name_stack_get_int(script, 1), name_stack_get_int(script, 2),
                                  name_stack_get_int(script, 3)));
}

void do_magazine_simplex(name_script &script)
{
    magazine(script, "magazine_simplex", img_name_magazine_simplex);
}
void do_magazine_duplex(name_script &script)
{
    magazine(script, "magazine_duplex", img_name_magazine_duplex);
}

// The names are those that scripts write, so renaming one breaks the scripts that use it. Two
// functions have a second name: sprintf_escape does just what sprintf does, and
// full_path_without_extension is remove_extension.
constexpr name_builtin TABLE[] = {
    {"time", do_time},
    {"printf", do_printf},
    {"sprintf", do_sprintf},
    {"sprintf_escape", do_sprintf},
    {"fopen", do_fopen},
    {"fprintf", do_fprintf},
    {"fclose", do_fclose},
    {"unlink", do_unlink},
    {"msprintf", do_msprintf},
    {"read_file", do_read_file},
    {"magazine_simplex", do_magazine_simplex},
    {"magazine_duplex", do_magazine_duplex},
    {"build_image_name", do_build_image_name},
    {"build_trace_entry", do_build_trace_entry},
    {"build_date_string", do_build_date_string},
    {"sprintf_date", do_sprintf_date},
    {"msprintf_date", do_msprintf_date},
    {"strlen", do_strlen},
    {"strcpy", do_strcpy},
    {"strcat", do_strcat},
    {"strcmp", do_strcmp},
    {"strcmpi", do_strcmpi},
    {"substr", do_substr},
    {"create_path", do_create_path},
    {"repl_img_ext", do_repl_img_ext},
    {"full_path_without_extension", do_remove_extension},
    {"remove_extension", do_remove_extension},
    {"test_func", do_test_func},
    {"printf_file", do_printf_file},
    {"setting_value", do_setting_value},
    {"atoi", do_atoi},
    {"lang_get", do_lang_get},
    {"lang_get_string", do_lang_get_string},
    {"md5sum", do_md5sum},
    {"sha256sum", do_sha256sum},
    {"sha512sum", do_sha512sum},
    {"tolower", do_tolower},
    {"toupper", do_toupper},
    {"genpath", do_genpath},
};

} // namespace

// Only this view leaves the unnamed namespace. It stays valid because TABLE lives as long as the
// program.
const std::span<const name_builtin> name_text_builtins = TABLE;
