/*
 * Console tests of message lists, base64, a lexer, colours and container speed. They print what
 * they get for a person to compare and, except when the base64 pair lacks its argument, end with 0
 * even if input is refused. They are reached through ROWS, which TEXT_TESTS hands to the driver; a
 * test finds its row name in argv[0] and its argument in argv[1]. The helpers split, print and hex
 * turn literals into lists and results into text.
 */
#include "str_base64.h"
#include "test_row.h"

#include "foundation/checksum.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_time.h"
#include "foundation/min_lex.h"
#include "scanner/drx_encode.h"

#include <algorithm>
#include <cstdlib>
#include <glib.h>
#include <langinfo.h>
#include <locale.h>
#include <pango/pango.h>

// Messages, numbers and other small texts.

namespace
{

// Entries are parted by '+', id and value by ':', so "set1:1+set2:2" is two entries; print uses
// the same two signs.
msg_list split(const char *text) { return min_lex_split_msg_esc_val(text, '+', ':'); }
void print(const msg_list &list) { min_lex_split_msg_print(stdout, list, '+', ':'); }

// Callers pass their own __func__ as test, so lines start with a function name such as
// main_set_cmp and not with the name of the row.
size_t print_differences(const char *test, const msg_list &first, const msg_list &second)
{
    const std::vector<std::string> differences = min_lex_split_msg_cmp_list(first, second);
    for (const std::string &text : differences)
        printf("%s: %s\n", test, text.c_str());
    return differences.size();
}

int main_set_cmp(int, char **)
{
    constexpr char FIRST[] = "set1:1+set2:2+set4:4+set5:5", SECOND[] = "set1:1+set2:2+set3:3+set5:5";
    printf("set-cmp cmp >%s<\nset-cmp cmp >%s<\n", FIRST, SECOND);
    msg_list changed = split(FIRST);
    // set1 is given 10 here and 20 by the list below, so the two printed lines tell the single
    // replacement from the replacement by list.
    min_lex_split_msg_list_remove_set(changed, "set5");
    min_lex_split_msg_list_replace_val(changed, "set1", "10");
    print(changed);
    min_lex_split_msg_list_replace_id_list(changed, split("set1:20+set4:40"));
    print(changed);
    const msg_list some = min_lex_split_msg_collect_entrys(changed, {"set1", "set2"});
    min_lex_split_msg_print(stdout, some);
    // The differences are printed while the arguments are worked out, so their lines come before
    // the line with the count.
    printf("set-cmp diffs=%zu\n", print_differences(__func__, split(SECOND), some));
    return 0;
}

int main_set_rem(int, char **)
{
    constexpr char TEXT[] = "set1:1+set2:2+set4:4+set5:5";
    printf("set-rem start >%s<\n", TEXT);
    msg_list list = split(TEXT);
    print(list);
    // The list has no "setset", so this also covers an id that cannot be found.
    min_lex_split_msg_list_remove_set_list(list, split("set1+setset"));
    print(list);
    puts("set-rem ende");
    return 0;
}

int main_settings_check(int, char **)
{
    // The values of set2 differ by one underscore. The number of differences is dropped, so only
    // the printed lines tell the outcome.
    print_differences(__func__, split("set1:par1+set2:par2"), split("set1:par1+set2:par2_"));
    return 0;
}

int main_encode_url(int, char **)
{
    puts("TEST encode querry start");
    printf(
        "TEST encode querry >%s<\n",
        drx_encode_querry_fmt_strdup(';', {{"var1", "val1"}, {"var2", "val2 val2"}, {"ende", ""}}).c_str());
    return 0;
}

int main_lex(int, char **)
{
    auto lex = clv_lex_new({}, LEX_ESCAPES | LEX_NEWLINE_BLANK | LEX_LINE_MARKERS);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(""));
    puts("LEX Start");
    while (clv_next_token(*lex).id != LEX_END)
        printf("LEX token %3d >%s<\n", lex->current.id, lex->current.text.c_str());
    puts("LEX End");
    return 0;
}

int main_parse_ip(int argc, char **argv)
{
    if (argc < 2)
        return 0;
    printf("%s: parse ip >%s<\n", __func__, argv[1]);
    const char *cursor = argv[1];
    if (const auto address = clv_min_lex_get_ip(cursor))
        printf("%s: >%s<\n", __func__, address->c_str());
    else
        printf("%s: ERROR at %td\n", __func__, cursor - argv[1]);
    return 0;
}

// Two digits a byte, each pair led by before: "A b" with "%" becomes "%41%20%62". The unsigned
// loop variable keeps a byte such as 0xe4 from growing to ffffffe4.
std::string hex(std::string_view bytes, const char *before = "")
{
    std::string text;
    char digits[3];
    for (unsigned char byte : bytes) {
        snprintf(digits, sizeof digits, "%02x", byte);
        text.append(before).append(digits);
    }
    return text;
}

// Takes each digest from hex to bytes, to base64 and back to hex; the first and the third printed
// form agree if both conversions work.
int main_nr(int, char **)
{
    for (int round = 0; round < 20; ++round) {
        const int number = rand(); // never seeded: the same numbers on every run
        const std::string text = std::to_string(number), digest = pdfassemble_calc_md5sum(text.c_str());
        std::string bytes;
        // Each pair of digits is one byte: "4f" is 79. The digest must have hex digits only, as
        // std::stoi throws if it finds no number.
        for (size_t i = 0; i < digest.size(); i += 2)
            bytes += static_cast<char>(std::stoi(digest.substr(i, 2), nullptr, 16));
        const std::string coded = str_base8_to_base64(bytes),
                          decoded = hex(str_base64_to_base8(coded).value_or(""));
        printf("%4d:%d----\n%s\n", round, number, text.c_str());
        for (const std::string &form : {digest, coded, decoded})
            printf("%s >%s<\n", text.c_str(), form.c_str());
        printf("%4d:%s\n", round, decoded.c_str());
    }
    return 0;
}

int missing_text(const char *name)
{
    printf("kvn-test %s text\n", name);
    return 1;
}

int main_base_8_64(int argc, char **argv)
{
    if (argc < 2)
        return missing_text(argv[0]);
    printf("base_8_64 >%s<\n", str_base8_to_base64(argv[1]).c_str());
    return 0;
}

int main_base_64_8(int argc, char **argv)
{
    if (argc < 2)
        return missing_text(argv[0]);
    const auto bytes = str_base64_to_base8(argv[1]);
    printf(bytes ? "base_64_8 >%s<\n" : "base_64_8: ERROR >%s<\n", bytes ? bytes->c_str() : argv[1]);
    return 0;
}

int main_percent_escape_out(int argc, char **argv)
{
    if (argc > 1)
        fputs(hex(argv[1], "%").c_str(), stdout);
    return 0;
}

int main_rgba(int argc, char **argv)
{
    puts("rgba start");
    PangoColor color;
    // color is filled in only if parsing succeeds, so the last branch alone reads it. Channels
    // have 16 bits: "#ffff80000000" prints rgb(255,128,0) and rgb(1.0,0.5,0.0).
    if (argc < 2)
        fputs("rgba \"#rrrrggggbbbb\"", stdout);
    else if (!pango_color_parse(&color, argv[1]))
        printf("rgba: ERROR no colour >%s<\n", argv[1]);
    else
        printf("rgb(%i,%i,%i)\nrgb(%0.1lf,%0.1lf,%0.1lf)\n", color.red >> 8, color.green >> 8,
               color.blue >> 8, color.red / 65535.0, color.green / 65535.0, color.blue / 65535.0);
    return 0;
}

int main_test(int, char **)
{
    for (int width : {12, 32, 36})
        printf(">%*s<\n", width, "");
    return 0;
}

// What the console takes and shows.
int main_utf8(int, char **)
{
    const locale_t user = newlocale(LC_CTYPE_MASK, "", nullptr);
    const char *codes = user ? nl_langinfo_l(CODESET, user) : "unknown";
    printf("GetConsoleCP(1)       %s\nGetConsoleOutputCP(1) %s\n", codes, codes);
    // codes may point into the locale, which is therefore released only after printing. Null must
    // not be passed to freelocale.
    if (user)
        freelocale(user);
    return 0;
}

// How long lists take to fill, to search and to clear.
int main_data_list(int, char **)
{
    constexpr int COUNT = 1000;
    std::vector<std::string> keys, values;
    for (int i = 0; i < COUNT; ++i) {
        char text[32];
        snprintf(text, sizeof text, "key-%010d", i);
        keys.push_back(text);
        snprintf(text, sizeof text, "value-%010d", COUNT - i);
        values.push_back(text);
    }
    // watch is made right before work and read right after it, so filling keys and values is not
    // part of a measured time.
    const auto timed = [](const char *what, auto work) {
        const clv_time watch;
        work();
        printf("time %s %lf\n", what, clv_time_get_runtime_msec(watch));
    };

    printf("%s: test start\n", __func__);
    GData *data;
    g_datalist_init(&data);
    // The data list stores bare pointers into values, so values must neither change nor go away
    // until the list is cleared. No destroy function is given, so clearing does not free them.
    timed("data-list test insert", [&] {
        for (int i = 0; i < COUNT; ++i)
            g_datalist_set_data(&data, keys[i].c_str(), values[i].data());
    });
    timed("data_list test retrieve", [&] {
        for (const std::string &key : keys)
            if (!g_datalist_get_data(&data, key.c_str()))
                printf("error >%s<\n", key.c_str());
    });
    timed("data_list test clear", [&] { g_datalist_clear(&data); });
    puts("---------------------");
    std::vector<std::string> list;
    timed("clv-list test insert", [&] {
        for (const std::string &key : keys)
            list.push_back(key);
    });
    // The search walks from the front: finding all 1000 keys in turn takes 1 + 2 + ... + 1000 =
    // 500500 comparisons.
    timed("clv-list test retrieve", [&] {
        for (const std::string &key : keys)
            if (std::ranges::find(list, key) == list.end())
                printf("error >%s<\n", key.c_str());
    });
    timed("clv-list test clear", [&] { list.clear(); });
    printf("%s: test ende\n", __func__);
    return 0;
}

int main_time(int, char **)
{
    printf("time >%lli<\n", static_cast<long long>(time(nullptr)));
    return 0;
}

int main_string_escape(int, char **)
{
    puts("string escape");
    return 0;
}

int main_web_kit(int, char **)
{
    puts("web-kit test only under linux");
    return 0;
}

int main_nothing(int, char **) { return 0; }

constexpr test_row ROWS[] = {
    {"set-cmp", CONSOLE, main_set_cmp},
    {"set-rem", CONSOLE, main_set_rem},
    {"settings-check", CONSOLE, main_settings_check},
    {"encode-url", CONSOLE, main_encode_url},
    {"lex", CONSOLE, main_lex},
    {"parse-ip", CONSOLE, main_parse_ip},
    {"nr", CONSOLE, main_nr},
    {"base_8_64", CONSOLE, main_base_8_64},
    {"base_64_8", CONSOLE, main_base_64_8},
    {"percent-escape-out", CONSOLE, main_percent_escape_out},
    {"percent-escape-in", CONSOLE, main_under_construction},
    {"string-escape", CONSOLE, main_string_escape},
    {"rgba", CONSOLE, main_rgba},
    {"test", CONSOLE, main_test},
    {"utf-8", CONSOLE, main_utf8},
    {"data-list", CONSOLE, main_data_list},
    {"time", CONSOLE, main_time},
    {"web-kit", CONSOLE, main_web_kit},
    {"completion", CONSOLE, main_nothing},
    {"par-box", CONSOLE, main_nothing},
};

} // namespace

// test_row.h declares it extern; without that the const would stay local to this file. The span
// only points at ROWS, which lives as long as the program.
const std::span<const test_row> TEXT_TESTS = ROWS;
