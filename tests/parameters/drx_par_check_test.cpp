#include "par_lines.h"
#include "parameters/drx_par_update.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

constexpr char SETTINGS[] = "a: x [enum] x y Z\n"
                            "b: x [enum] x y\n"
                            "c: x [enum] x y\n"
                            "out: 0 [string]\n";

// Runs a program over the settings. What it leaves in "out"; the syntax error's code when there is one.
std::string run(const std::string &program, const char *values = "")
{
    auto par = drx_par_parse_mem(SETTINGS, true, DRX_PAR_SCAN);
    drx_par_merge_par_str(*par, values);
    for (auto &entry : par->entries)
        entry->dirty = 0;
    if (int error = drx_par_check_parse_mem(*par, program.c_str()))
        return "error " + std::to_string(error);
    EXPECT_EQ(drx_par_check(*par, DRX_PAR_CHECK_ALL), 0);
    return par_value(*par, "out");
}

// The settings that the built-in rules speak of.
constexpr char SCANNER[] = R"(
dpi_mode: fixed [enum] fixed flexible
colormode: truecolor [enum] truecolor indexed8 grayscale photo lineart Lineart
fileformat: jpeg [enum] jpeg tiff pdf pnm
tiff_compr: jpeg [enum] none g4 jpeg lzw
pdf_compr: jpeg [enum] none g4 jpeg
jpeg_quality: 85 [range] 1 100
preview_jpeg_quality: 85 [range] 1 100
docsize: a4 [enum] auto user a4 maxl maxp
docmode: 0 [enum] 0 1 3 5
docheight: 5 [range] 0 9
user_x: 5 [range] 0 9
tr_fillmode: 1 [enum] 1 2
xmp: on [enum] on off
invert: on [enum] on off
despeckle: on [enum] on off
aexp: on [enum] on off
)";

std::string sensitive(const drx_par &par)
{
    std::string names;
    for (const auto &entry : par.entries)
        if (entry->sensitive)
            names += entry->name + " ";
    return names;
}

std::string offered(const drx_par &par, const char *name)
{
    std::string values;
    for (const auto &each : drx_par_get_entry(par, name)->enum_list)
        if (each.enabled)
            values += each.text + " ";
    return values;
}

} // namespace

TEST(drx_par_check, conditions_group_to_the_right)
{
    const struct {
        const char *condition, *values;
        bool is_true;
    } CASES[] = {
        {"a == x", "", true},
        {"a == X", "", false},
        {"a != y", "", true},
        {"a == y && b == y || c == x", "", false}, // a && (b || c)
        {"(a == y && b == y) || c == x", "", true},
        {"a == x || b == x && c == y", "", true}, // a || (b && c)
        {"a == y || b == x && c == x", "", true},
        {"a", "", false}, // it has not changed
        {"none == x || a == x", "", false},
    };
    for (const auto &each : CASES)
        EXPECT_EQ(run(std::string("if (") + each.condition + ") { set out 1 } else { set out 2 }"),
                  each.is_true                                    ? "1"
                  : std::string(each.condition).find("none") == 0 ? "0" // without the setting, no branch
                                                                  : "2")
            << each.condition;
}

TEST(drx_par_check, programs)
{
    const struct {
        const char *program, *out;
    } CASES[] = {
        {"switch (a) { case \"X\": set out 1 break; case y: set out 2 }", "1"},
        {"switch (a) { case x: set out 1 case y: set b y default: if (b == y) { set out 2 } }", "2"},
        {"switch (a) { case x: if (b == x) { set out 1 break } set out 2 } if (a == x) { set c y }", "1"},
        {"switch (a) { default: set out 3 case y: set out 2 break; }", "2"},
        {"switch (none) { default: set out 3 } switch (a) { }", "0"},
        {"set out 1 parameter_check", "0"}, // never reached
        {"parameter_check call f set out b return function f set out 1 return", "b"},
        {"parameter_check call f return function g set out 2 function F switch (a) { case x: set out 1 "
         "return }",
         "1"},
        {"set out 1 call none set out 2", "1"},
        {"call f function f call f", "0"},                                     // without end
        {"call f switch (a) { case x: function f set out 1 } set out 2", "1"}, // no switch to leave
        {"if (a == x) { set out 1 exit set out 2 } ", "1"},
        {"if (a == x) { set out 1; }", "1"},
        {"if (a == x) { nop } set out 1", "1"},
        {"/* a */ set \"out\" \"a b\" // end", "a b"},
        {"validate a y validate none 1 disable a x validate a y if (a == y) { set out 1 }", "1"},
        // Faults.
        {"if (a == x) { set out 1", "error 1"},
        {"switch (a) { case x: set out 1", "error 1"},
        {"switch (a) { case 8: set out 1 }", "error 1"},
        {"switch (a) { case on: case ON: }", "error 1"},
        {"if (a == x) set out 1", "error 1"},
        {"if (a == x { }", "error 1"},
        {"set out \"1", "error 1"},
        {"set out", "error 1"},
        {"exit", "error 1"},
        {"break;", "error 1"},
        {"force a y", "error 1"}, // a word of the built-in rules
        {"active a string", "error 1"},
    };
    for (const auto &each : CASES)
        EXPECT_EQ(run(each.program), each.out) << each.program;
}

TEST(drx_par_check, nesting_without_end_is_a_fault)
{
    for (const std::string part : {"if (a) { ", "if (a == x && ", "if ((", "switch (a) { case x: "}) {
        std::string program;
        for (int i = 0; i < 100000; ++i)
            program += part;
        EXPECT_EQ(run(program), "error 1") << part;
    }
}

TEST(drx_par_check, statements_on_the_description_act_at_once)
{
    auto par = drx_par_parse_mem(SETTINGS, true, DRX_PAR_SCAN);
    EXPECT_EQ(drx_par_check_parse_mem(*par, "save_par a : y \"b:y\" save_list a \"b\" remove_enum a x\n"
                                            "if (c == x) { set out 1 } avail_remove a c avail_remove none b\n"
                                            "remove_setting none if (a == Z) { remove_enum a Z }"),
              0);
    EXPECT_EQ(par_lines(*par), "a: y [enum] y Z \nb: x [enum] x y \nout: 0 [string]\n");
    drx_par_set_par(*par, "a", "Z");
    drx_par_set_par(*par, "a", "y");
    EXPECT_EQ(par_value(*par, "b"), "x"); // as it was with y before
    drx_par_set_par(*par, "a", "Z");
    drx_par_check(*par, DRX_PAR_CHECK_ALL); // does not look at the setting that is gone
    EXPECT_EQ(par_lines(*par), "a: y [enum] y \nb: x [enum] x y \nout: 0 [string]\n");
}

TEST(drx_par_check, hide_only_greys_out_before_version_2)
{
    for (bool is_2 : {false, true}) {
        auto par = drx_par_parse_mem(SETTINGS, true, DRX_PAR_SCAN);
        drx_par_check_parse_mem(*par, is_2 ? "version 2 hide a" : "hide a");
        drx_par_check(*par, DRX_PAR_CHECK_ALL);
        EXPECT_EQ(par->entries[0]->visible, !is_2);
        EXPECT_EQ(par->entries[0]->sensitive, is_2);
    }
}

TEST(drx_par_check, a_faulty_program_leaves_the_one_before)
{
    auto par = drx_par_parse_mem(SETTINGS, true, DRX_PAR_SCAN);
    EXPECT_EQ(drx_par_check_parse_mem(*par, "set out 1"), 0);
    EXPECT_EQ(drx_par_check_parse_mem(*par, "set out 2 }"), DRX_PAR_CHECK_SYNTAX);
    drx_par_check(*par, DRX_PAR_CHECK_ALL);
    EXPECT_EQ(par_value(*par, "out"), "1");
}

TEST(drx_par_check, finds_its_file)
{
    temp_folder folder;
    auto par = drx_par_parse_mem(SETTINGS, true, DRX_PAR_SCAN);
    EXPECT_EQ(drx_par_check_parse_file(*par, nullptr, folder.path()), DRX_PAR_CHECK_NO_SOURCE);
    folder.file("default.par-check", "set out home");
    std::string file = folder.file("my.par-check", "set out file");
    EXPECT_EQ(drx_par_check_parse_file(*par, (folder / "none").c_str(), folder.path()), 0);
    drx_par_check(*par, DRX_PAR_CHECK_ALL);
    EXPECT_EQ(par_value(*par, "out"), "home");
    EXPECT_EQ(drx_par_check_parse_file(*par, file.c_str(), folder.path()), 0);
    drx_par_check(*par, DRX_PAR_CHECK_ALL);
    EXPECT_EQ(par_value(*par, "out"), "file");
}

TEST(drx_par_check, values_that_bring_each_other_back_come_to_an_end)
{
    auto par = drx_par_parse_mem(SETTINGS, true, DRX_PAR_SCAN);
    ASSERT_EQ(drx_par_check_parse_mem(*par,
                                      "save_list a \"b\" save_par a : x \"b:x\" save_par a : y \"b:y\"\n"
                                      "if (b == x) { set a y } if (b == y) { set a x }"),
              0);
    drx_par_check(*par, DRX_PAR_CHECK_ALL);
}

TEST(drx_par_rules, keep_a_set_consistent)
{
    const struct {
        const char *values, *sensitive, *after;
    } CASES[] = {
        {"fileformat:jpeg",
         "dpi_mode colormode fileformat jpeg_quality preview_jpeg_quality docsize docmode aexp ", ""},
        {"fileformat:tiff",
         "dpi_mode colormode fileformat tiff_compr jpeg_quality preview_jpeg_quality docsize docmode aexp ",
         "tiff_compr:jpeg"},
        {"colormode:lineart+fileformat:tiff",
         "dpi_mode colormode fileformat tiff_compr docsize docmode invert despeckle ", "tiff_compr:g4"},
        {"colormode:photo+fileformat:pdf",
         "dpi_mode colormode fileformat pdf_compr docsize docmode xmp invert ", "pdf_compr:none"},
        {"colormode:lineart+fileformat:pdf",
         "dpi_mode colormode fileformat pdf_compr docsize docmode xmp invert despeckle ", "pdf_compr:g4"},
        {"colormode:indexed8+fileformat:pnm",
         "dpi_mode colormode fileformat tiff_compr docsize docmode aexp ", "fileformat:tiff+tiff_compr:none"},
        {"docmode:1+docsize:user",
         "dpi_mode colormode fileformat jpeg_quality preview_jpeg_quality docmode user_x aexp ", ""},
        {"docmode:5", "dpi_mode colormode fileformat jpeg_quality preview_jpeg_quality docsize docmode aexp ",
         "docsize:auto"},
        {"docmode:3+docsize:auto",
         "dpi_mode colormode fileformat jpeg_quality preview_jpeg_quality docsize docmode docheight "
         "tr_fillmode "
         "aexp ",
         ""},
    };
    for (const auto &each : CASES) {
        auto par = drx_par_parse_mem(SCANNER, true, DRX_PAR_SCAN);
        for (const auto &[name, value] : drx_gen_par_list_from_str(each.values))
            drx_par_set_par(*par, name, value);
        drx_par_check(*par, DRX_PAR_CHECK_ALL);
        EXPECT_EQ(sensitive(*par), each.sensitive) << each.values;
        for (const auto &[name, value] : drx_gen_par_list_from_str(each.after))
            EXPECT_EQ(par_value(*par, name.c_str()), value) << each.values;
    }
}

TEST(drx_par_rules, follow_only_what_changed_when_asked)
{
    auto par = drx_par_parse_mem(SCANNER, true, DRX_PAR_SCAN);
    for (auto &entry : par->entries)
        entry->dirty = 0;
    drx_par_set_par(*par, "fileformat", "pdf");
    par->entries[2]->dirty = 0;
    drx_par_set_par(*par, "tiff_compr", "none");
    drx_par_check(*par, DRX_PAR_CHECK_CHANGED);
    EXPECT_FALSE(drx_par_get_entry(*par, "jpeg_quality")->sensitive);
    EXPECT_TRUE(drx_par_get_entry(*par, "despeckle")->sensitive); // nobody touched the colour mode
    drx_par_check(*par, DRX_PAR_CHECK_ALL);
    EXPECT_TRUE(drx_par_get_entry(*par, "jpeg_quality")->sensitive);
    EXPECT_EQ(offered(*par, "pdf_compr"), "none jpeg ");
}
