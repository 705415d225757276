/*
 * Checks how the values of a set of settings change: by name, by a string of name:value pairs
 * joined with +, along with the value they belong to, and while held, lent, fixed or undone. Each
 * test starts from a fresh set of four entries, changes it and compares single values or the
 * string made of the whole set. The three suites are one fixture under different names. The order
 * of calls within a test matters, since later expectations build on the values that earlier lines
 * left.
 */
#include "parameters/drx_par_update.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

// Each line gives a name, its first value, its kind in brackets, and then the choices or the two
// bounds. The fixture takes entries by index, so a line put in between shifts them.
constexpr char SETTINGS[] = "colormode: truecolor [enum] truecolor lineart\n"
                            "fileformat: jpeg [enum] jpeg tiff\n"
                            "comment: \"\" [string]\n"
                            "bright: 9 [range] 0 10\n";

struct settings : Test {
    std::shared_ptr<drx_par> par = drx_par_parse_mem(SETTINGS, false, DRX_PAR_SCAN);
    // These refer into the set, so par has to be declared before them.
    drx_par_entry &color = *par->entries[0], &format = *par->entries[1], &comment = *par->entries[2],
                  &bright = *par->entries[3];

    settings()
    {
        // Only what the test sets, no rules.
        drx_par_check_parse_mem(*par, "");
        // Cleared here, so that a mark found later comes from the test itself.
        for (auto &entry : par->entries)
            entry->dirty = 0;
    }
};
using drx_par_values = settings;
using drx_par_history_of = settings;
using drx_par_updates = settings;

} // namespace

TEST_F(drx_par_values, ranges_keep_to_their_bounds)
{
    // Counted from 9: plus5 would be 14 and stops at 10, MINUS20 would be -11 and stops at 0. A
    // plain 12 is out of range and leaves 9, while the last number is too big for 32 bits and
    // still ends at 10.
    const struct {
        const char *text, *value;
    } CASES[] = {{"plus", "10"}, {"plus5", "10"}, {"MINUS20", "0"}, {"minus", "8"},
                 {"12", "9"},    {"text", "1"},   {"0x5", "5"},     {"plus99999999999", "10"}};
    for (const auto &each : CASES) {
        // Back to 9 before each case, or plus would count from the result of the one before.
        drx_par_entry_set_par(bright, "9");
        drx_par_entry_set_par(bright, each.text);
        EXPECT_EQ(bright.value, each.value) << each.text;
    }
    EXPECT_EQ(drx_par_set_par(*par, "bright", "11"), 1);
    // The last case left 10, and 11 was refused. A new maximum of 4 pulls that value down with it.
    EXPECT_EQ(drx_par_range_set_max(*par, "bright", 4), 0);
    EXPECT_EQ(bright.value, "4");
}

TEST_F(drx_par_values, are_set_by_name_when_they_are_allowed)
{
    EXPECT_EQ(drx_par_set_par(*par, "Fileformat", "tiff"), 0);
    EXPECT_EQ(drx_par_set_par(*par, "fileformat", "bmp"), 1);
    EXPECT_EQ(drx_par_set_par(*par, "none", "1"), 1);
    // The entry is an enum, so setting it as a range is refused.
    EXPECT_EQ(drx_par_set_par_range(*par, "fileformat", 1), 1);
    EXPECT_EQ(drx_par_set_par_string(*par, "comment", "Invoice"), 0);
    // Differs from the value before only in case, and still counts as a new text.
    EXPECT_EQ(drx_par_set_par_string(*par, "comment", "invoice"), 0);
    EXPECT_EQ(drx_par_gen_str(*par), "colormode:truecolor+fileformat:tiff+comment:invoice+bright:9");
    EXPECT_EQ(color.dirty, 0u);
    EXPECT_EQ(format.dirty, unsigned{DRX_PAR_DIRTY_VALUE});
}

TEST_F(drx_par_values, of_a_set_list_come_back_with_the_value_they_belong_to)
{
    // The entries named here follow the value of color: leaving a value stores theirs under it,
    // and coming to one brings back what is stored there. So truecolor gets jpeg and 1+1 back, and
    // "other" stays behind with lineart.
    color.set_list = "fileformat+comment";
    drx_par_entry_put_saved_par(color, "lineart", "fileformat:tiff");
    drx_par_entry_set_par(comment, "1+1");
    drx_par_entry_set_par(color, "lineart");
    EXPECT_EQ(format.value, "tiff");
    drx_par_entry_set_par(comment, "other");
    drx_par_entry_set_par(color, "truecolor");
    // A plus inside a value is doubled, since a single one separates the pairs.
    EXPECT_EQ(drx_par_gen_str(*par), "colormode:truecolor+fileformat:jpeg+comment:1++1+bright:9");
    // The color changes to lineart, but with this flag the stored tiff is not fetched.
    drx_par_merge_par_str(*par, "colormode:lineart", DRX_PAR_IGNORE_SAVED);
    EXPECT_EQ(format.value, "jpeg");
}

TEST_F(drx_par_values, that_come_together_are_all_kept)
{
    color.set_list = "fileformat+comment";
    drx_par_entry_put_saved_par(color, "lineart", "fileformat:jpeg+comment:old");
    // The tiff given in the string beats the stored jpeg, although it stands before the colormode
    // that fetches it. No comment is given, so that one comes from the store.
    drx_par_change(*par, "fileformat:tiff+colormode:lineart", "test");
    EXPECT_EQ(drx_par_gen_str(*par), "colormode:lineart+fileformat:tiff+comment:old+bright:9");
    drx_par_change(*par, "colormode:truecolor", "test");
    EXPECT_EQ(format.value, "jpeg") << "as it was left, not as it came with the other";
}

TEST_F(drx_par_values, that_are_held_stay_until_the_end)
{
    // The hold shows tiff and keeps jpeg as the entry's own value. Changes reach only the own
    // value, which the second string in the loop gives. Releasing brings it into view, together
    // with its fix.
    drx_par_entry_hold(format, "tiff", DRX_PAR_HELD);
    const struct {
        const char *values, *kept;
        unsigned flags;
    } CASES[] = {
        {"bright:3", "jpeg", 0}, {"fileformat:tiff", "tiff", 0}, {"fileformat:jpeg", "jpeg", DRX_PAR_FIX_2}};
    for (const auto &row : CASES) {
        drx_par_change(*par, row.values, "test", row.flags);
        EXPECT_THAT(drx_par_gen_str(*par), HasSubstr("fileformat:tiff"));
        EXPECT_THAT(drx_par_gen_str_ext(*par, DRX_PAR_ALL), HasSubstr(std::string("fileformat:") + row.kept));
    }
    EXPECT_EQ(drx_par_gen_str_fixed(*par, DRX_PAR_FIX_2), "fileformat:jpeg");
    drx_par_entry_release(format);
    EXPECT_EQ(format.value, "jpeg");
    EXPECT_TRUE(format.fixed);
}

TEST_F(drx_par_values, that_are_lent_go_back_unless_somebody_changes_them)
{
    // Each case begins with 8 and lends 1. Changing another setting leaves the 8 to come back.
    // Setting 3 ends the loan, and so does setting 1, though it equals the lent value: the end is
    // then 1, not 8.
    const struct {
        const char *values, *own, *end;
    } CASES[] = {{"comment:x", "8", "8"}, {"bright:3", "3", "3"}, {"bright:1", "1", "1"}};
    for (const auto &row : CASES) {
        drx_par_change(*par, "bright:8", "test");
        drx_par_entry_hold(bright, "1", DRX_PAR_LENT);
        EXPECT_EQ(bright.range_val, 1);
        drx_par_change(*par, row.values, "test");
        EXPECT_EQ(drx_par_entry_get_own(bright), row.own) << row.values;
        // A copy of the set gets the own value: 8 in the first case, while the original shows 1.
        EXPECT_EQ(std::to_string(drx_par_get_entry(*drx_par_dup(*par), "bright")->range_val), row.own);
        drx_par_entry_release(bright);
        EXPECT_EQ(bright.value, row.end) << row.values;
    }
}

TEST_F(drx_par_values, that_are_fixed_stay)
{
    color.set_list = "fileformat";
    // The value none and the name unknown do not exist, and neither spoils what was fixed before
    // them.
    drx_par_merge_par_str(*par, "colormode:lineart+bright:3+colormode:none+unknown:1", DRX_PAR_FIX_2);
    EXPECT_FALSE(drx_par_entry_get_enum(color, "truecolor"));
    EXPECT_TRUE(color.sensitive);
    EXPECT_FALSE(bright.sensitive);
    drx_par_merge_par_str(*par, "colormode:truecolor+bright:5");
    EXPECT_EQ(color.value, "lineart");
    // Text and number are joined to see that both stayed at 3.
    EXPECT_EQ(bright.value + std::to_string(bright.range_val), "33");
    EXPECT_EQ(drx_par_gen_str_fixed(*par, DRX_PAR_FIX_2), "colormode:lineart+bright:3");
    // A change that fixes gets through where a plain one did not, and its bit is added to the
    // earlier one.
    drx_par_merge_par_str(*par, "colormode:truecolor", DRX_PAR_FIX_1); // fixed anew
    EXPECT_EQ(color.value, "truecolor");
    EXPECT_EQ(color.fixed, unsigned{DRX_PAR_FIX_1 | DRX_PAR_FIX_2});
}

TEST_F(drx_par_history_of, a_group_goes_back_and_forward_one_change_at_a_time)
{
    for (auto &entry : par->entries)
        entry->undo_mask = drx_par_get_undo_mask(3);
    // Nothing has been recorded yet, and a group without a history answers 2.
    EXPECT_EQ(drx_par_undo(*par, 3), 2);
    par->undo = true;
    color.set_list = "fileformat+comment";
    drx_par_entry_put_saved_par(color, "lineart", "fileformat:tiff+comment:g4");

    drx_par_set_par(*par, "bright", "1");
    drx_par_set_par(*par, "colormode", "lineart"); // brings two others with it
    drx_par_set_par(*par, "comment", "a+b");
    auto state = [&] { return color.value + " " + format.value + " " + comment.value + " " + bright.value; };
    // The three changes make three steps; lineart is one step together with the tiff and g4 that
    // it brings. Going past either end still answers 0 and changes nothing. Two blanks stand where
    // the comment is empty.
    const struct {
        int (*step)(drx_par &, int);
        const char *state;
    } STEPS[] = {
        {drx_par_undo, "lineart tiff g4 1"},  {drx_par_redo, "lineart tiff a+b 1"},
        {drx_par_undo, "lineart tiff g4 1"},  {drx_par_undo, "truecolor jpeg  1"},
        {drx_par_undo, "truecolor jpeg  9"},  {drx_par_undo, "truecolor jpeg  9"},
        {drx_par_redo, "truecolor jpeg  1"},  {drx_par_redo, "lineart tiff g4 1"},
        {drx_par_redo, "lineart tiff a+b 1"}, {drx_par_redo, "lineart tiff a+b 1"},
        {drx_par_undo, "lineart tiff g4 1"},
    };
    for (const auto &each : STEPS) {
        EXPECT_EQ(each.step(*par, 3), 0);
        EXPECT_EQ(state(), each.state);
    }
    drx_par_set_par(*par, "bright", "5"); // what was undone is gone
    drx_par_redo(*par, 3);
    EXPECT_EQ(state(), "lineart tiff g4 5");
    // The first undo takes 5 back to 1, the second takes back lineart with its two followers.
    drx_par_undo(*par, 3);
    drx_par_undo(*par, 3);
    EXPECT_EQ(state(), "truecolor jpeg  1");
    EXPECT_EQ(drx_par_undo(*par, 0), 2);
    drx_par_reset_undo(*par);
    EXPECT_EQ(drx_par_undo(*par, 3), 2);
}

TEST_F(drx_par_history_of, the_first_page_knows_nothing_of_settings_on_no_page)
{
    // Only bright is put into group 0 here. Undo for that group passes over the later change of
    // colormode, which stays lineart throughout.
    bright.undo_mask = drx_par_get_undo_mask(0);
    par->undo = true;
    drx_par_set_par(*par, "bright", "1");
    drx_par_set_par(*par, "colormode", "lineart");
    drx_par_undo(*par, 0);
    EXPECT_EQ(bright.value, "9");
    drx_par_redo(*par, 0);
    EXPECT_EQ(bright.value, "1");
    EXPECT_EQ(color.value, "lineart");
}

TEST_F(drx_par_updates, call_everyone_in_order)
{
    std::string calls;
    // Only the addresses count, as keys for the functions.
    int widgets[4] = {};
    auto call = [&](const char *what) { return [&calls, what](drx_par &) { calls += what; }; };
    drx_par_set_update_func(*par, &widgets[0], call("a"));
    // Takes itself and c off while the round is running, so c is not called even once, and the
    // round still has to reach d.
    drx_par_set_update_func(*par, &widgets[1], [&](drx_par &set) { // closes a window
        calls += "b";
        drx_par_clr_update_func(set, &widgets[1]);
        drx_par_clr_update_func(set, &widgets[2]);
    });
    drx_par_set_update_func(*par, &widgets[2], call("c"));
    drx_par_set_update_func(*par, &widgets[3], call("d"));
    // Same key and same phase, so A replaces a in its place. The two with a flag stand beside it,
    // and run last and first.
    drx_par_set_update_func(*par, &widgets[0], call("A"));
    drx_par_set_update_func(*par, &widgets[0], call(">"), DRX_PAR_CALL_AFTER);
    drx_par_set_update_func(*par, &widgets[0], call("<"), DRX_PAR_CALL_BEFORE);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    EXPECT_EQ(calls, "<Abd><Ad>");
}

TEST_F(drx_par_updates, tell_every_change)
{
    std::string told;
    par->callback = [&](const std::string &name, const std::string &value) {
        told += name + "=" + value + " ";
    };
    // JPEG is the same choice as the present jpeg, so nothing is told of it. The calls follow the
    // string, not the order of the set.
    drx_par_merge_par_str(*par, "bright:3+fileformat:JPEG+colormode:lineart");
    EXPECT_EQ(told, "bright=3 colormode=lineart ");
}
