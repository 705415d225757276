#include "naming/name_print.h"

#include "compiled_script.h"
#include "naming/name_words.h"

#include <gtest/gtest.h>

namespace
{

std::string printed;
bool complete;

void do_print(name_script &script)
{
    printed.clear();
    complete = name_print(script, 1, printed);
}

constexpr name_builtin BUILTINS[] = {{"print", do_print}};

std::string said_by(const std::string &arguments)
{
    compiled_script script("init { int n = 7; string s = \"a<b\"; string q = \"say \\\"\\\\hi\\\"\\n\";"
                           " string path = \"a/b\\\\c\"; }\nexec { print(" +
                               arguments + "); }",
                           BUILTINS);
    EXPECT_EQ(script.error, NAME_ERR_NONE) << arguments << script.said;
    script.run();
    return script.said;
}

} // namespace

TEST(name_print, formats)
{
    struct {
        const char *arguments, *text;
    } cases[] = {
        {R"("plain")", "plain"},
        {R"("")", ""},
        {R"("%s-%04d.%s", s, n, "tif")", "a<b-0007.tif"},
        {R"("100%% %5%%d", n)", "100% %7"},
        {R"("[%5d|%-5d|%+d|%x|%#X|%u]", n, n, n, 255, 255, 0-1)", "[    7|7    |+7|ff|0XFF|4294967295]"},
        {R"("[%05d|%5d|%03d|%u]", 0-42, 0-42, 12345, 7)", "[-0042|  -42|12345|7]"},
        {R"("%.3d %hhd %ld %lld %i", n, 257, 0-1, 0-1, 0-5)", "007 1 -1 -1 -5"},
        {R"("%c%c", 65, 98)", "Ab"},
        {R"("[%5s|%-5s|%.2s|%-4.1s]", "abc", "abc", "abc", "abc")", "[  abc|abc  |ab|a   ]"},
        {R"("%.2s|%.3s", "aä", "aä")", "a|aä"},
        {R"("[%5R|%R|%R|%R|%-3R]", 4, 3899, 3900, 0, 1)", "[   IV|MMMDCCCXCIX|error|error|I  ]"},
        {R"("%a %a %a %A %a", 1, 26, 27, 703, 0)", "a z aa AAA error"},
        {R"("%:xml:s %s %5:xml:s", s, s, "<")", "a&lt;b a<b     &lt;"},
        {R"("%:str:s", q)", R"(say \"\\hi\"\n)"},
        {R"("%:htmlstr:s", "<b class='x'>\"&\"ä")", "<b class=&apos;x&apos;>&quot;&amp;&quot;ä"},
        {R"("%:excelxml:s", "ä\n<")", "ä&#10;&lt;"},
        {R"("-title %:arg:s", q)", R"(-title "\%say %22%5Chi%22%0A")"},
        {R"("%:line:s", "a\n-if\r\nb")", "a -if  b"},
        {R"("%:path:s %:dospath:s %:unixpath:s %:none:s", path, path, path, path)",
         R"(a\b\c a\b\c a/b/c a/b\c)"},
        {R"("%:odd:s", s)", "a<b"},
        {R"("50 %")", "50 %"},
        {R"("%d of %", n)", "7 of %"},
    };
    for (auto &c : cases) {
        EXPECT_EQ(said_by(c.arguments), "") << c.arguments;
        EXPECT_EQ(printed, c.text) << c.arguments;
        EXPECT_TRUE(complete) << c.arguments;
    }
}

TEST(name_print, stops_at_what_it_cannot_use)
{
    struct {
        const char *arguments, *text, *message;
    } cases[] = {
        {R"("%d %d.", n)", "7 ", "ERROR: line 0 col 0 argument list, wrong paramter count.\n"},
        {R"("%s")", "", "ERROR: line 2 col 13 argument list, wrong paramter count.\n"},
        {R"("%s", n)", "", "ERROR: line 0 col 0 argument list, wrong data typ. n Must be a string\n"},
        {R"("%d", s)", "",
         "ERROR: line 0 col 0 argument list, wrong data typ. s Must be an integer or char\n"},
        {R"("a%n", n)", "a", "ERROR: line 2 col 13 argument list, unknown conversion.\n"},
        {R"("%*d", 5, n)", "", "ERROR: line 2 col 13 argument list, unknown conversion.\n"},
        {R"("%f", n)", "", "ERROR: line 2 col 13 argument list, unknown conversion.\n"},
        {"n", "", ""},
    };
    for (auto &c : cases) {
        EXPECT_EQ(said_by(c.arguments), c.message) << c.arguments;
        EXPECT_EQ(printed, c.text) << c.arguments;
        EXPECT_FALSE(complete) << c.arguments;
    }
}

TEST(name_print, long_texts_and_absurd_widths)
{
    std::string text(200'000, 'x');
    said_by("\"%s\", \"" + text + "\"");
    EXPECT_EQ(printed, text);
    for (const char *format : {"\"%99999999999d\", 1", "\"%.99999999999d\", 1", "\"%99999999999s\", s"}) {
        said_by(format);
        EXPECT_EQ(printed.size(), 65535u) << format;
    }
}

// As finalize prints paths.
TEST(name_print, names_that_a_disk_refuses_are_others_there)
{
    const struct {
        const char *job_name, *path, *name, *refused_path, *refused_name;
    } cases[] = {
        {"Deeds", "/out./Deeds/a.b", "Deeds/1-Deeds", "/out./Deeds/a.b", "Deeds/1-Deeds"},
        {"Schmidt & Co.", "/out./Schmidt & Co./a.b", "Schmidt & Co./1-Schmidt & Co.",
         "/out./Schmidt & Co_/a.b", "Schmidt & Co_/1-Schmidt & Co."},
        {"Aux", "/out./Aux/a.b", "Aux/1-Aux", "/out./Aux_/a.b", "Aux_/1-Aux"},
        {"com1.x", "/out./com1.x/a.b", "com1.x/1-com1.x", "/out./com1_.x/a.b", "com1_.x/1-com1.x"},
        {"Box ", "/out./Box /a.b", "Box /1-Box ", "/out./Box_/a.b", "Box_/1-Box "},
        {"/What: a \\\"day\\\"", "/out.//What_ a _day_/a.b", "/What_ a _day_/1-/What_ a _day_",
         "/out.//What_ a _day_/a.b", "/What_ a _day_/1-/What_ a _day_"},
        {"/Why?", "/out.//Why_/a.b", "/Why?/1-/Why_", "/out.//Why_/a.b", "/Why_/1-/Why_"},
    };
    for (const auto &each : cases)
        for (const bool is_refused : {false, true}) {
            compiled_script script(
                std::string("init { string job_name = \"") + each.job_name +
                    "\"; string finalize_path = \"/out.\"; string image_path = \"\"; }\n"
                    "exec { print(\"%:name:s/%:name:s/a.b\", finalize_path, job_name); }\n"
                    "function page { print(\"%:name:s/1-%:name:s\", job_name, job_name); }",
                BUILTINS);
            ASSERT_EQ(script.error, NAME_ERR_NONE) << script.said;
            script.script->asks_disk = true;
            for (const std::string folder : {"/out./", "/images/"})
                for (const char *name : {"Schmidt & Co.", "Aux", "com1.x", "Box ", "/Why?"})
                    script.script->disk_takes[folder + name] = !is_refused;
            script.run();
            EXPECT_EQ(printed, is_refused ? each.refused_path : each.path);
            name_symtab_put_val(script.script->symtab, "image_path", "/images");
            script.run("page");
            EXPECT_EQ(printed, is_refused ? each.refused_name : each.name);
        }
}

TEST(name_words, dates)
{
    auto script = name_comp_new();
    auto at = [](int day, int hour, int minute) {
        tm when = {};
        when.tm_year = 2024 - 1900, when.tm_mon = 2, when.tm_mday = day, when.tm_hour = hour;
        when.tm_min = minute, when.tm_isdst = -1;
        return static_cast<uint32_t>(mktime(&when));
    };
    EXPECT_EQ(name_gen_date_str(*script, "%d.%m.%Y %H:%M%Q%s%", at(5, 7, 8)), "05.03.2024 07:08");
    EXPECT_EQ(name_gen_date_str(*script, "%I %u %A %B", at(10, 0, 30)), "00 7 Sunday March");
    EXPECT_EQ(name_gen_date_str(*script, "%I", at(10, 13, 30)), "01");
    name_symtab_install(script->symtab, "sunday", "Sonntag");
    name_symtab_install(script->symtab, "march", 3);
    EXPECT_EQ(name_gen_date_str(*script, "%A %B", at(10, 13, 30)), "Sonntag March");
    EXPECT_EQ(name_gen_date_str(*script, "%Y", 0xFFFFFFFF), "2106");
}
