/*
 * Prints how setting strings such as "set:par+set2:par2" are split, merged, looked up and checked,
 * so that the output can be compared with the input by eye. Each command has the signature of main
 * and is bound to its command word in ROWS, which the span at the end hands out. The commands
 * share no data and can run in any order. Those that need an argument return 1 without it.
 */
#include "test_row.h"

#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "job/custom_format_settings.h"
#include "parameters/drx_par_check.h"
#include "parameters/drx_par_entry.h"
#include "settings/settings_lang.h"

// Scanner settings: their value strings, and the sets that describe them.

namespace
{

int main_get_par(int argc, char **argv)
{
    puts("get-par start");
    if (argc < 2) {
        fputs("get-par \"set:par+set2:par2,...\"", stdout);
        return 1;
    }
    printf("get-par old  >%s<\n", argv[1]);
    const char *cursor = argv[1];
    // The loop moves cursor and leaves argv[1] where it was, so the second way of parsing below
    // starts from the same text and the two lists can be compared.
    for (drx_par_list_entry pair; drx_par_str_get_next(cursor, pair);)
        printf("get-par >%s<>%s<\n", pair.name.c_str(), pair.value.c_str());
    printf("get-par new  >%s<\n", argv[1]);
    for (const auto &[name, value] : drx_gen_par_list_from_str(argv[1]))
        printf("get-par >%s<>%s<\n", name.c_str(), value.c_str());
    puts("get-par end");
    return 0;
}

int main_get_par_ext(int argc, char **argv)
{
    if (argc < 2) {
        debug_printf(__func__, __LINE__, "\"set=par&set2=par2,...\"\n");
        return 1;
    }
    debug_printf(__func__, __LINE__, ">%s<\n", argv[1]);
    // The same parser with other separators: '&' parts the pairs and '=' parts a name from its
    // value, as in the query of a URL.
    for (const auto &[name, value] : drx_gen_par_list_from_str(argv[1], '&', '='))
        debug_printf(__func__, __LINE__, ">%s<>%s<\n", name.c_str(), value.c_str());
    return 0;
}

int main_par_str_add_str(int, char **)
{
    // set1 stands in both strings, so the result shows what a merge does with a name that has two
    // values; set2 and set3 stand in one string each.
    constexpr char FIRST[] = "set1:par1+set2:par2", SECOND[] = "set1:set1set1+set3:par3";
    printf("\nstr1   >%s<\nstr2   >%s<\n\nresult >%s<\n\n", FIRST, SECOND,
           drx_par_str_merge_par_str(FIRST, SECOND).c_str());
    return 0;
}

int main_drx_par_test(int argc, char **argv)
{
    if (argc < 2) {
        puts("usage: kvn-test drx-par-test file");
        return 1;
    }
    const auto text = clv_read_file(argv[1]);
    if (!text) {
        printf("drx-par-test: ERROR read file >%s<\n", argv[1]);
        return 1;
    }
    drx_par_print_file(*drx_par_parse_mem(text->c_str(), false, DRX_PAR_SCAN), stdout, DRX_PAR_ALL, true);
    return 0;
}

int main_drx_par_plus_test(int, char **)
{
    const auto par = drx_par_parse_mem("string1  \"Str+Str\" [string]\n", false, DRX_PAR_SCAN);
    const auto show = [&] {
        printf("drx_par_gen_str_from_set_list >%s<\n",
               drx_par_gen_str_from_set_list(*par, "string1").c_str());
        printf("drx_par_gen_str               >%s<\n\n", drx_par_gen_str(*par).c_str());
    };
    show();
    // The new value holds '+', the character that parts one pair from the next in the strings of
    // get-par. The output after it shows whether such a value survives being written into a string
    // and looked up again.
    drx_par_set_par(*par, "string1", "str+str+str");
    printf("drx_par_set_par                 >%s<\n", "str+str+str");
    show();
    const auto value = drx_par_str_get_par(drx_par_gen_str(*par).c_str(), "string1");
    printf("drx_par_str_get_par           >%s<\n", value.value_or("").c_str());
    return 0;
}

int main_set_string(int, char **)
{
    const auto par = drx_par_parse_mem(custom_magick_get_par({}, "").c_str(), false, DRX_PAR_SCAN);
    // The check description is parsed into the set that the line above has made, so the two steps
    // cannot change places.
    drx_par_check_parse_mem(*par, custom_magick_get_check().c_str());
    printf("%s: p >%s<\n", __func__, drx_par_gen_str_from_set_list(*par, "fileformat+resample").c_str());
    return 0;
}

int main_set_lang(int, char **)
{
    const auto table = settings_translation_table_new("Test");
    settings_translation_table_add(*table, 0, "TestKey1", "TestKey1Übersetzung", "TestTip1");
    settings_translation_table_add(*table, 0, "TestKey2", "TestKey2Übersetzung", "TestTip2");
    settings_translation_table_add(*table, 0, "TestKey3", "TestKey3Übersetzung", "TestTip3");
    // TestKey4 was not added to the table, so the last round shows what a lookup without an entry
    // gives.
    for (const char *key : {"TestKey1", "TestKey2", "TestKey3", "TestKey4"}) {
        const auto [text, description] = settings_translation_table_lang_get(table.get(), key, nullptr);
        printf("%s:%d >%s<\n", __func__, __LINE__, text.c_str());
        printf("%s:%d >%s<\n", __func__, __LINE__, description.c_str());
    }
    return 0;
}

constexpr test_row ROWS[] = {
    {"get-par", CONSOLE, main_get_par},
    {"get-par-ext", CONSOLE, main_get_par_ext},
    {"par-str-add-str", CONSOLE, main_par_str_add_str},
    {"-par-str-add-str", CONSOLE, main_par_str_add_str},
    {"drx-par-test", CONSOLE, main_drx_par_test},
    {"-drx-par-test", CONSOLE, main_drx_par_test},
    {"drx-par-plus-test", CONSOLE, main_drx_par_plus_test},
    {"-drx-par-plus-test", CONSOLE, main_drx_par_plus_test},
    {"set-string", CONSOLE, main_set_string},
    {"set-lang", CONSOLE, main_set_lang},
};

} // namespace

const std::span<const test_row> PARAMETER_TESTS = ROWS;
