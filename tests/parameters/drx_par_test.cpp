#include "par_lines.h"
#include "parameters/drx_par_check.h"
#include "parameters/drx_par_entry.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(drx_par, reads_descriptions)
{
    const struct {
        const char *line, *read;
    } CASES[] = {
        {"x 5 [range] 1 10", "x: 5 [range] 1 10\n"},
        {"x: 5 [range, spin] 1 10", "x: 5 [range] 1 10\n"},
        {"x: -0x10 [range] -100 100", "x: -16 [range] -100 100\n"},
        {"x: not found [range] 0 100", "x: 50 [range] 0 100\n"},
        {"x: not found [range] -5 0", "x: -2 [range] -5 0\n"},
        {"x: [range] 2 8", "x: 5 [range] 2 8\n"},
        {"x: 99999999999 [range] 0 99999999999", "x: 2147483647 [range] 0 2147483647\n"},
        {"x: Two [enum] one two 4x4p \"a b\"", "x: Two [enum] one two 4x4p \"a b\" \n"},
        {"x: three [enum, hidden spin] one OK 2", "x: one [enum] one \"OK\" 2 \n"},
        {"x: not found [enum] one two", "x: one [enum] one two \n"},
        {"x: 1 [new] 0 1", "x: 1 [enum] 0 1 \n"},
        {"\"tool menu:a-b\": \"Str+Str [1]\" [string]", "\"tool menu:a-b\": \"Str+Str [1]\" [string]\n"},
        {"x: \"range\" [string]", "x: \"range\" [string]\n"},
        {"line [separator]", "line: \"\" [separator]\n"},
        {"x 1 2 3", "x: 1 [unknown]\n"},
        {"x: a+b [string]", "x: a [unknown]\n"},
        {"Status: ERROR 11", ""},
        {"12 [range] 0 1", ""},
        {"  ", ""},
    };
    for (const auto &each : CASES) {
        auto par = drx_par_parse_mem(each.line, false, DRX_PAR_SCAN);
        EXPECT_EQ(par_lines(*par), each.read) << each.line;
        auto again = drx_par_parse_mem(each.read, false, DRX_PAR_SCAN);
        bool is_faulty = par->entries.size() == 1 && !par->entries[0]->typ;
        EXPECT_EQ(par_lines(*again), is_faulty ? "" : each.read);
    }
}

TEST(drx_par, settings_without_a_choice_are_disabled)
{
    auto par = drx_par_parse_mem("a: 3 [range] 3 3\nb: 1 [enum]\r\nc: 1 [enum] 1\n", false, DRX_PAR_SCAN);
    ASSERT_EQ(par->entries.size(), 3u);
    EXPECT_FALSE(drx_par_get_entry(*par, "a", DRX_PAR_ALL));
    EXPECT_FALSE(par->entries[0]->sensitive);
    EXPECT_EQ(par->entries[1]->value, "b:ERROR:list");
    EXPECT_EQ(drx_par_gen_str(*par), "c:1");
}

TEST(drx_par, finds_the_first_of_a_name_in_its_sets)
{
    auto par = drx_par_parse_mem("dpi: 1 [string]\n", false, DRX_PAR_IMAGE);
    drx_par_add_entry_from_str(*par, "dpi: 2 [string]", DRX_PAR_SCAN);
    EXPECT_EQ(drx_par_get_entry(*par, "DPI")->value, "1");
    par->active_mode = DRX_PAR_SCAN;
    EXPECT_FALSE(drx_par_get_entry(*par, "dpi"));
    EXPECT_TRUE(drx_par_get_entry(*par, "dpi", DRX_PAR_IMAGE));
}

TEST(drx_par, keeps_attributes_and_both_descriptions_of_a_setting)
{
    auto par = drx_par_parse_mem("dpi: 300 [enum, hidden, spin] 150 300\n", false, DRX_PAR_SCAN);
    drx_par_entry &dpi = *par->entries[0];
    EXPECT_TRUE(drx_par_if_attr(dpi, "Hidden") && drx_par_if_attr(dpi, "spin"));
    EXPECT_FALSE(drx_par_entry_set_typ_active(dpi, DRX_PAR_RANGE));
    drx_par_parse(dpi, "dpi: 240 [range] 50 600", DRX_PAR_SCAN);
    dpi.dirty = 0;
    EXPECT_TRUE(drx_par_entry_set_typ_active(dpi, DRX_PAR_ENUM));
    EXPECT_EQ(dpi.value, "300");
    EXPECT_EQ(dpi.dirty, unsigned{DRX_PAR_DIRTY_TYP | DRX_PAR_DIRTY_VALUE});
    EXPECT_TRUE(drx_par_entry_set_typ_active(dpi, DRX_PAR_RANGE));
    EXPECT_EQ(dpi.value, "240");
}

TEST(drx_par, value_strings_hold_what_goes_to_the_scanner)
{
    auto par = drx_par_parse_mem(
        "string1 \" str+str \" [string]\nquality 85 [range] 1 100\nown 1 [enum] 1 2\n", false, DRX_PAR_SCAN);
    par->entries[2]->flags = DRX_PAR_FLAG_PROGRAM;
    EXPECT_EQ(drx_par_gen_str(*par), "string1: str++str +quality:85");
    EXPECT_EQ(drx_par_gen_str_trim(*par), "string1:str++str+quality:85");
    EXPECT_EQ(drx_par_gen_str_trim(*par, '&', '='), "string1=str+str&quality=85");
    EXPECT_EQ(drx_par_gen_str_ext(*par, ~0u), "string1: str++str +quality:85+own:1");
    EXPECT_EQ(drx_par_gen_str_from_set_list(*par, "own+none++String1"), "own:1+string1: str+str ");
    EXPECT_EQ(drx_par_gen_str_fixed(*par, ~0u), "");
    par->entries[0]->fixed = DRX_PAR_FIX_2;
    EXPECT_EQ(drx_par_gen_str_fixed(*par, DRX_PAR_FIX_2), "string1: str++str ");
}

TEST(drx_par, a_copy_is_independent_and_keeps_its_checks)
{
    auto par = drx_par_parse_mem("mode: 1 [enum, spin] 1 2\nother: 5 [range] 0 9\n", true, DRX_PAR_SCAN);
    ASSERT_EQ(drx_par_check_parse_mem(*par, "if (mode == 2) { insensitive other }"), 0);
    par->entries[0]->fixed = par->entries[0]->undo_mask = 1;
    auto copy = drx_par_dup(*par);
    EXPECT_TRUE(drx_par_if_attr(*copy->entries[0], "spin"));
    drx_par_set_par(*copy, "mode", "2");
    drx_par_check(*copy, DRX_PAR_CHECK_ALL);
    EXPECT_FALSE(copy->entries[1]->sensitive);
    EXPECT_TRUE(par->entries[1]->sensitive);
    EXPECT_EQ(par->entries[0]->value, "1");
    EXPECT_EQ(copy->entries[0]->undo_mask, 0u);
}

TEST(drx_par, merging_joins_sets_and_values)
{
    auto scan = drx_par_parse_mem("format: jpeg [enum] jpeg tiff\n", false, DRX_PAR_SCAN);
    auto image =
        drx_par_parse_mem("format: pdf [enum] pdf tiff\ncrop: on [enum] on off\n", false, DRX_PAR_IMAGE);
    drx_par_merge(*scan, *image);
    EXPECT_EQ(par_lines(*scan, DRX_PAR_ALL, true),
              "00000003:format: jpeg [enum] jpeg tiff pdf \n00000002:crop: on [enum] on off \n");
    auto empty = std::make_shared<drx_par>();
    drx_par_merge(*empty, *image);
    EXPECT_EQ(par_lines(*empty), par_lines(*image));
}

TEST(drx_par, enum_values_come_and_go)
{
    auto par = drx_par_parse_mem("x: b [enum] a b c\n", false, DRX_PAR_SCAN);
    drx_par_entry &x = *par->entries[0];
    drx_par_entry_disable_enum(x, "a");
    EXPECT_FALSE(drx_par_entry_get_enum(x, "a"));
    EXPECT_TRUE(drx_par_entry_enum_exist(x, "A"));
    EXPECT_EQ(drx_par_entry_remove_enum(x, "B"), 0);
    EXPECT_EQ(x.value, "c"); // the first that is offered
    EXPECT_EQ(par_lines(*par), "x: c [enum] a c \n");
    EXPECT_EQ(drx_par_entry_remove_enums_except(x, "c+e"), 0);
    EXPECT_EQ(par_lines(*par), "x: c [enum] c \n");
    EXPECT_EQ(drx_par_entry_remove_enums_except(x, ""), 1);
}

TEST(drx_par, reads_files)
{
    temp_folder folder;
    auto par = drx_par_parse_file(
        folder.file("par", "docmode: 3 [enum] 1 3\ndocheight: 1 [range] 0 9\n").c_str(), true, DRX_PAR_SCAN);
    EXPECT_EQ(par->entries.size(), 2u);
    EXPECT_FALSE(drx_par_parse_file((folder / "none").c_str(), true, DRX_PAR_SCAN));
}
