/*
 * Runs the bar of scanner settings in a real window: which buttons a set offers, what a click
 * writes, how the bar changes from one set to another, and how scripts and files bring values in.
 * The fixture finds buttons by their tooltips and reads results from the set that the bar holds at
 * that moment. Buttons count just when they are mapped, so a test that presses or looks at them
 * gives the bar a set and then calls update_windows. Script tests send signals instead and read
 * the values directly.
 */
#include "settings/clv_settings.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "parameters/drx_par_update.h"
#include "script-widgets/layout.h"
#include "script/script_module.h"
#include "script/script_record.h"
#include "script/signal_call.h"
#include "settings/clv_parbox_top.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// What is left out matters as well: there is no rotation by 270, for example, so the bar must not
// offer it. The skew starts at 7 so that a test can tell whether a button has written 0.
constexpr char SETTINGS[] = R"(
colormode: truecolor [enum] truecolor grayscale lineart
dpi_mode: fixed [enum] fixed flexible
dpi: 300 [range] 50 600
docsize: a4p [enum] auto crop_deskew a4p
docmode: 0 [enum] 0 1 5
splitting: off [enum] off auto
splitting_startpage: left [enum] left right
rotation: 0 [enum] 0 90 180
autoformat_maxskew: 7 [range] 0 45
fileformat: jpeg [enum] jpeg tiff
bright: 50 [range] 0 100
imprint: none [string]
)";

std::shared_ptr<drx_par> new_par(const char *text = SETTINGS)
{
    return drx_par_parse_mem(text, false, DRX_PAR_SCAN);
}

// Handles events until none is waiting. Before that, buttons may not be mapped yet and would seem
// to be missing.
void update_windows()
{
    while (gtk_events_pending())
        gtk_main_iteration();
}

// The bar in a window, as an operator has it.
struct clv_settings : testing::Test {
    explicit clv_settings(unsigned flags = 0) : bar(clv_settings_new(flags))
    {
        gtk_container_add(GTK_CONTAINER(window), bar);
        gtk_window_set_default_size(GTK_WINDOW(window), 1280, 120);
        gtk_widget_show_all(window);
    }
    // Destroys the bar with it if it is still there. Some tests have destroyed the bar before,
    // which leaves the window valid.
    ~clv_settings() override { gtk_widget_destroy(window); }

    // The button with this tooltip. Null: it cannot be seen.
    GtkWidget *button(const char *tooltip)
    {
        GtkWidget *found = find_widget(bar, [tooltip](GtkWidget *one) {
            g_autofree char *text = GTK_IS_BUTTON(one) ? gtk_widget_get_tooltip_text(one) : nullptr;
            return text && !strcmp(text, tooltip);
        });
        return found && gtk_widget_get_mapped(found) ? found : nullptr;
    }
    // A failed assertion leaves this helper and not the test that called it, so the tooltip in the
    // message tells which step went wrong. The name hides the global press for keys, which has to
    // be called as ::press within a test.
    void press(const char *tooltip)
    {
        ASSERT_TRUE(button(tooltip) && gtk_widget_is_sensitive(button(tooltip))) << tooltip;
        click(button(tooltip));
    }
    // What is pressed, in the order of the bar.
    std::vector<std::string> pressed()
    {
        std::vector<std::string> all;
        // The function never accepts a widget, so the search goes through the whole bar and serves
        // as a walk over it.
        find_widget(bar, [&](GtkWidget *one) {
            g_autofree char *text = GTK_IS_TOGGLE_BUTTON(one) ? gtk_widget_get_tooltip_text(one) : nullptr;
            if (text && gtk_widget_get_mapped(one) && is_active(one))
                all.push_back(text);
            return false;
        });
        return all;
    }
    // Asks the bar for its set each time, so it follows a change of set. The bar has to hold one,
    // and the name has to be in it.
    std::string value(const char *name) { return drx_par_get_entry(*clv_settings_get(bar), name)->value; }
    // The small window that a button has opened. Null: none.
    GtkWidget *popup()
    {
        GtkWidget *found = nullptr;
        // The list has to be freed, but the windows in it are not owned by the caller.
        GList *windows = gtk_window_list_toplevels();
        for (GList *each = windows; each; each = each->next)
            if (CLV_IS_PARBOX_TOP(each->data) && gtk_widget_get_visible(GTK_WIDGET(each->data)))
                found = GTK_WIDGET(each->data);
        g_list_free(windows);
        return found;
    }
    std::string popup_title() { return popup() ? gtk_window_get_title(GTK_WINDOW(popup())) : ""; }

    // The bar has no value here because the constructor makes it from the flags.
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *bar;
};

} // namespace

// ---- the buttons ----

TEST_F(clv_settings, shows_what_the_scanner_offers_and_what_is_on)
{
    EXPECT_FALSE(gtk_widget_get_mapped(bar)); // without a scanner there is nothing to set
    const auto par = new_par();
    clv_settings_set(bar, par);
    update_windows();
    // These follow from truecolor, docmode 0 and splitting off. The size a4p belongs to neither of
    // the two buttons for size, so both are up.
    EXPECT_THAT(pressed(), ElementsAre("True color mode", "Flat mode", "Single page"));
    for (const char *other : {"Photo mode", "Scan 270 rotated", "V Mode", "Bidirectional scan"})
        EXPECT_FALSE(button(other)) << other;
    // A fresh set from the same text is the measure. A bar that wrote values while it filled its
    // buttons would differ from it, for instance in the skew.
    EXPECT_EQ(drx_par_gen_str(*par), drx_par_gen_str(*new_par())); // showing changes nothing

    drx_par_merge_par_str(*par, "colormode:lineart+docmode:5+rotation:90");
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    // Auto format is down although docsize is still a4p, because docmode 5 counts as automatic
    // format by itself.
    EXPECT_THAT(pressed(),
                ElementsAre("Binary mode", "Scan 90 rotated", "Auto mode", "Auto format", "Single page"));
    EXPECT_FALSE(gtk_widget_is_sensitive(button("Crop & deskew"))); // not in this document mode
    EXPECT_FALSE(popup());                                          // nobody has pressed anything
}

TEST_F(clv_settings, a_click_sets_the_value_and_opens_what_belongs_to_it)
{
    // The rows build on each other, since the bar and its set stay the same. A second click on 180
    // degrees goes back to 0, while a second click on a colour mode leaves it on. Auto mode keeps
    // the skew of 7, and Flat mode then sets it to 0.
    const struct {
        const char *button, *settings, *window;
    } cases[] = {
        {"Gray scale mode", "colormode:grayscale", "File Format Parameters"},
        {"Gray scale mode", "colormode:grayscale", "File Format Parameters"}, // it stays on
        {"Dpi mode flexible", "dpi_mode:flexible", ""},
        {"Dpi mode flexible", "dpi_mode:fixed", ""},
        {"Scan 90 rotated", "rotation:90", ""},
        {"Scan 180 rotated", "rotation:180", ""},
        {"Scan 180 rotated", "rotation:0", ""},
        {"Auto mode", "docmode:5+autoformat_maxskew:7", ""},
        {"Flat mode", "docmode:0+autoformat_maxskew:0", ""},
        {"Crop & deskew", "docsize:crop_deskew", "Crop&Deskey/Autoformat Parameter"},
        {"Auto format", "docsize:auto", "Crop&Deskey/Autoformat Parameter"},
        {"Split page automatically", "splitting:auto", "Splitting Parameters"},
        {"Book fold correction", "docmode:1", ""}, // this scanner has no settings for it
    };
    clv_settings_set(bar, new_par());
    update_windows();
    for (const auto &[name, settings, title] : cases) {
        press(name);
        // The text may name several settings joined by a plus sign, and each of them is compared.
        for (const auto &[setting, expected] : drx_gen_par_list_from_str(settings))
            EXPECT_EQ(value(setting.c_str()), expected) << name;
        EXPECT_EQ(popup_title(), title) << name;
        // Closed before the next row, or its window would be taken for one that the next button
        // has opened.
        if (popup())
            gtk_widget_destroy(popup());
    }
}

TEST_F(clv_settings, older_scanners_straighten_by_the_skew_that_is_allowed)
{
    // This set has no crop_deskew among its sizes, so the button has to express it in another way.
    const auto par = new_par("docsize: a4p [enum] auto a4p\ndocmode: 0 [enum] 0 1\n"
                             "autoformat_maxskew: 0 [range] 0 45\n");
    clv_settings_set(bar, par);
    clv_settings_merge_par_str(bar, "docmode:1",
                               "test"); // a book has no size to choose. These buttons end that
    update_windows();
    EXPECT_THAT(pressed(), ElementsAre("Book fold correction"));
    press("Crop & deskew");
    // Straightening is written as size auto with a skew of 40, and docmode 1 goes back to 0 with
    // the same click.
    EXPECT_EQ(drx_par_gen_str(*par), "docsize:auto+docmode:0+autoformat_maxskew:40");
    EXPECT_THAT(pressed(), ElementsAre("Flat mode", "Crop & deskew"));
    press("Auto format");
    EXPECT_EQ(drx_par_gen_str(*par), "docsize:auto+docmode:0+autoformat_maxskew:0");
    // Both buttons mean size auto in this set. The skew alone tells them apart: 40 puts Crop &
    // deskew down, 0 puts Auto format down.
    EXPECT_THAT(pressed(), ElementsAre("Flat mode", "Auto format"));
}

TEST_F(clv_settings, a_group_without_any_button_takes_no_place)
{
    // Neither size is automatic and there is one rotation, so two groups have nothing to show.
    // Splitting offers just off, but that has a button of its own, Single page.
    clv_settings_set(
        bar, new_par("docsize: a4p [enum] a4p a3p\nrotation: 0 [enum] 0\nsplitting: off [enum] off\n"));
    update_windows();
    // The groups are found by the name of their GObject type.
    const auto shows = [this](const char *type) {
        return gtk_widget_get_mapped(
            find_widget(bar, [type](GtkWidget *one) { return !strcmp(G_OBJECT_TYPE_NAME(one), type); }));
    };
    EXPECT_FALSE(shows("ClvCrop"));
    EXPECT_FALSE(shows("ClvRotate"));
    EXPECT_TRUE(shows("ClvSplit"));
}

TEST_F(clv_settings, a_locked_setting_cannot_be_clicked)
{
    const auto par = new_par();
    // The lock comes with the merged value and holds for this one setting, so the buttons of the
    // document mode stay usable.
    drx_par_merge_par_str(*par, "colormode:lineart", DRX_PAR_FIX_2);
    clv_settings_set(bar, par);
    update_windows();
    EXPECT_FALSE(gtk_widget_is_sensitive(button("Gray scale mode")));
    EXPECT_TRUE(gtk_widget_is_sensitive(button("Flat mode")));
}

// ---- another set, or none ----

TEST_F(clv_settings, lets_go_of_a_set_with_all_that_shows_it)
{
    const auto par = new_par(), other = new_par();
    clv_settings_set(bar, par);
    // Giving the same set twice must not register the bar twice, or an entry would be left in the
    // list that is checked below.
    clv_settings_set(bar, par);
    update_windows();
    press("Gray scale mode");
    clv_settings_set(bar, other);
    // The window that the button has opened shows values of the old set, so it has to go with it.
    EXPECT_FALSE(popup());
    // A function left in this list would be called for a bar that no longer shows the set.
    EXPECT_THAT(par->update_lists[DRX_PAR_CALL], IsEmpty());
    // The variable of this test is the last owner, so neither the bar nor the closed window holds
    // on to the set.
    EXPECT_EQ(par.use_count(), 1);

    clv_settings_parbox(bar, nullptr, true);
    EXPECT_EQ(popup_title(), "Scanner Settings");
    clv_settings_set(bar, nullptr);
    EXPECT_FALSE(gtk_widget_get_visible(bar));
    // Without a set this window stays open but cannot be used. It closes when the bar is
    // destroyed.
    EXPECT_FALSE(gtk_widget_is_sensitive(popup()));
    gtk_widget_destroy(bar);
    EXPECT_FALSE(popup());
    EXPECT_EQ(other.use_count(), 1);
}

// ---- what scripts and hotkeys send ----

TEST_F(clv_settings, remembers_values_and_brings_them_back)
{
    clv_settings_set(bar, new_par());
    // Nothing has been pushed, so this must leave the values alone.
    kvn_script_signal_send("signal-script-settings-pop"); // there are none yet
    kvn_script_signal_send("signal-script-settings-push");
    kvn_script_signal_send("signal-script-settings-set", "dpi:600+colormode:grayscale");
    kvn_script_signal_send("signal-script-settings-push");
    kvn_script_signal_send("signal-script-settings-set", "dpi:75");
    // The stack holds the 300 of the start and then the 600, so the two pops give 600 and then
    // 300. The colour mode comes back with them.
    kvn_script_signal_send("signal-script-settings-pop");
    EXPECT_EQ(value("dpi"), "600");
    kvn_script_signal_send("signal-script-settings-pop");
    EXPECT_EQ(value("dpi"), "300");
    EXPECT_EQ(value("colormode"), "truecolor");

    kvn_script_signal_send("signal-script-settings-push");
    kvn_script_signal_send("signal-script-settings-set", "dpi:75");
    // This empties the stack without bringing values back: dpi stays at 75, and the pop that
    // follows finds nothing.
    kvn_script_signal_send("signal-script-settings-pop-all");
    kvn_script_signal_send("signal-script-settings-pop");
    EXPECT_EQ(value("dpi"), "75");
}

// A list has other resolutions than a slider. Which one there is, the mode decides, which comes along.
TEST_F(clv_settings, a_resolution_comes_back_with_its_mode)
{
    const auto par = new_par();
    // Replaces the slider of the fixture's text by a list, to which 123 and 456 do not belong.
    drx_par_parse(*drx_par_get_entry(*par, "dpi"), "dpi: 300 [enum] 75 300 600", DRX_PAR_SCAN);
    clv_settings_set(bar, par);
    // The mode stands before the resolution in two cases and after it in the others. Applied
    // strictly from left to right, 456 would meet the list before the flexible mode has replaced
    // it.
    for (const char *kept : {"dpi_mode:flexible+dpi:123", "dpi_mode:fixed+dpi:600",
                             "dpi:456+dpi_mode:flexible", "dpi:75+dpi_mode:fixed"}) {
        clv_settings_merge_par_str(bar, kept, "test");
        EXPECT_EQ(value("dpi"), drx_par_str_get_par(kept, "dpi")) << kept;
    }
}

TEST_F(clv_settings, puts_its_values_into_a_recording)
{
    clv_settings_set(bar, new_par("dpi: 300 [enum] 300 600"));
    kvn_script_signal_set_record(true);
    kvn_script_signal_send("signal-script-settings-set", "dpi:600");
    kvn_script_signal_send("signal-script-settings-record");
    kvn_script_signal_send("signal-script-settings-record-restore"); // those that the scanner came with
    const std::vector<std::string> &lines = kvn_script_signal_record_list();
    ASSERT_GE(lines.size(), 2u);
    // Looks at the last two lines, so whatever was recorded before them does not matter.
    EXPECT_EQ(lines[lines.size() - 2], "signal \"signal-script-settings-set\" \"dpi:600\";\n");
    EXPECT_EQ(lines.back(), "signal \"signal-script-settings-set\" \"dpi:300\";\n");
}

TEST_F(clv_settings, follows_the_slot_of_its_window)
{
    clv_settings_set_slot(bar, SLOT_QUICK_SCAN);
    // Putting the set into the slot is not enough, the bar fetches it when the init signal comes.
    // It has to be the same set and not a copy.
    const auto par = new_par();
    script_module_set_drx_par(par, SLOT_QUICK_SCAN);
    kvn_script_signal_send("signal-script-settings-init");
    EXPECT_EQ(clv_settings_get(bar), par);
}

// ---- files ----

TEST_F(clv_settings, saves_to_a_file_and_loads_it_again)
{
    const settings program;
    // The ending is part of this name but not of the one typed when saving, so saving has to add
    // it.
    const std::string file = program.folder / "mine.drx-set-templ";
    clv_settings_set(bar, new_par());
    update_windows();
    // The quotes keep the plus sign from starting another setting, and the inner quotes are
    // escaped. The value is the plain text a "b" + $(HOME), with the variable left as it is.
    kvn_script_signal_send("signal-script-settings-set", "imprint:\"a \\\"b\\\" + $(HOME)\"");
    const std::string text = value("imprint");
    const auto press_and_choose = [this](const char *tooltip, const std::filesystem::path &path) {
        // Has to be there before the button is pressed, because the chooser is answered during the
        // press.
        const user chooses([&](GtkWidget *chooser) { choose_file(chooser, path); });
        press(tooltip);
    };
    press_and_choose("Save settings as ...", program.folder / "mine");
    // Both values are changed, so finding the old ones again proves that they came from the file.
    kvn_script_signal_send("signal-script-settings-set", "dpi:75+imprint:x");
    press_and_choose("Load settings file", file);
    EXPECT_EQ(value("dpi"), "300");
    EXPECT_EQ(value("imprint"), text);
    EXPECT_EQ(text, "a \"b\" + $(HOME)");

    kvn_script_signal_send("signal-script-settings-set", "imprint:x");
    // The same file without a chooser, as a script loads it.
    kvn_script_signal_send("signal-script-settings-file", file.c_str());
    EXPECT_EQ(value("imprint"), text);
}

TEST_F(clv_settings, its_window_may_close_while_a_file_is_chosen)
{
    const settings program;
    clv_settings_set(bar, new_par());
    update_windows();
    const std::string file = program.folder.file("a.drx-set-templ", "string SETTINGS = \"dpi:75\"\n");
    // The bar is gone before the file is chosen, so the loading that started in it has to finish
    // without it. There is no value to compare, the test is that the press returns.
    const user chooses([&](GtkWidget *chooser) {
        gtk_widget_destroy(bar);
        choose_file(chooser, file);
    });
    press("Load settings file");
}

TEST_F(clv_settings, what_could_not_be_saved_is_told_though_its_window_has_closed)
{
    const settings program;
    clv_settings_set(bar, new_par());
    update_windows();
    bool is_told = false;
    // Declared before the user of the chooser, so it outlives that one. It is filled while the
    // chooser is open, because the message comes after the choice and needs an answer then.
    std::optional<user> reads;
    const user chooses([&](GtkWidget *chooser) {
        gtk_widget_destroy(bar);
        reads.emplace([&](GtkWidget *message) {
            is_told = true;
            ::press(message, GDK_KEY_Return);
        });
        choose_file(chooser, program.folder / std::string(300, 'x')); // no file can have such a name
    });
    press("Save settings as ...");
    EXPECT_TRUE(is_told);
}
