/*
 * Tests of forms that are built from script text: fields are filled, edited as a user would do it
 * and stored, and the tests compare the fields, the settings and what listeners hear. A cfg_form
 * takes its items first; then open() or the signal cfg-box-signal-get-cfg fills them, edits go
 * through the GTK entry or scr_cfg_box_set_val(), and store() gives 0 when it succeeds. Where
 * program variables or job counters matter, an environment is created before the form, because it
 * points the global KVN_ENV at a temporary folder.
 */
#include "cfg_form.h"
#include "commands/user_talk.h"
#include "config/job_counter.h"
#include "config/kvn_sym.h"
#include "foundation/clv_sym_file.h"
#include "script/script_signal.h"

namespace
{

// The whole text is replaced at once and not key by key, so the field judges the final text.
void type(GtkWidget *entry, const char *text) { gtk_entry_set_text(GTK_ENTRY(entry), text); }

struct environment {
    environment()
    {
        // The member folder is built before this body runs, although it is declared below it, so
        // both paths can be used here.
        KVN_ENV.sym = kvn_sym_open((folder / "kvn.cfg").c_str(), LOCK_MODE_NONE);
        KVN_ENV.path_cfg_job_counter = folder.path();
    }
    temp_folder folder;
};

} // namespace

TEST(scr_cfg, values_are_loaded_changed_and_stored_under_their_ids)
{
    cfg_form form(R"(
        item cfg_entry "Name" { var = "Name"; group = "Job"; }
        item cfg_entry "Count" { var = "Job.Count"; typ = "int"; default_value = "7"; use_previous = 0; }
        item cfg_entry "Empty" { var = "Empty"; default_value = "standard"; }
        item cfg_entry "New" { var = "New"; default_value = "standard"; }
        item cfg_entry "Secret" { var = "Secret"; typ = "crypt"; }
        item cfg_entry "NoVar" { }
    )");
    // Job.Count and New are missing here and take their default_value. Empty is present with no
    // text, which counts as a value, so "standard" must not replace it.
    form.open("group \"Job\" { string \"Name\" \"old\" } string \"Empty\" \"\"");
    EXPECT_EQ(scr_cfg_box_get_val(form.box, "Name"), "old");
    EXPECT_EQ(scr_cfg_box_get_val(form.box, "Job.Count"), "7");
    EXPECT_EQ(scr_cfg_box_get_val(form.box, "Empty"), "") << "somebody wants it so";
    EXPECT_EQ(scr_cfg_box_get_val(form.box, "New"), "standard");
    EXPECT_EQ(form.changes, 0); // loading is no edit

    // Blanks and tabs around a text do not count: " new \t" reads back as "new".
    type(form.at("Name").entry, " new \t");
    type(form.at("Secret").entry, "key word");
    type(form.at("NoVar").entry, "x");
    // One change for each of the three fields typed into.
    EXPECT_EQ(form.changes, 3);
    EXPECT_EQ(scr_cfg_box_get_val(form.box, "Name"), "new");
    EXPECT_FALSE(gtk_entry_get_visibility(GTK_ENTRY(form.at("Secret").entry)));

    EXPECT_EQ(form.store(), 0);
    EXPECT_EQ(form.stored("Job.Name"), "new");
    // The value is stored a second time under "previous.", built from var alone: the group Job of
    // this field does not appear, while var "Job.Count" below brings its own dot along.
    EXPECT_EQ(form.stored("previous.Name_previous"), "new");
    EXPECT_EQ(form.stored("Job.Count"), "7");
    // This field has use_previous = 0, so its 7 is not found here.
    EXPECT_EQ(form.stored("previous.Job.Count_previous"), "none");
    // An item without var is not dropped: its text goes to this common id.
    EXPECT_EQ(form.stored("unknown_variable"), "x");
    EXPECT_EQ(form.stored("Secret"), "key word");
    // The file is searched as raw text: stored() gives the words back in clear, but they must not
    // stand in the file like that.
    EXPECT_EQ(read_text(form.path).find("key word"), std::string::npos);
}

TEST(scr_cfg, a_field_may_become_another_kind_of_field_and_loses_no_value)
{
    cfg_form form(R"(
        item cfg_entry "Year" { var = "Year"; typ = "int"; data_typ = 1; }
        item cfg_entry "Box" { var = "Box"; data_typ = 2; }
        item cfg_spin "Place" { var = "Place"; typ = "int"; data_typ = 1; default_value = "7"; }
        item cfg_spin "Page" { var = "Page"; typ = "int"; data_typ = 1; max = 100; }
        item cfg_entry "Code" { var = "Code"; data_typ = 2; max = 3; }
        item cfg_combo "Town" { var = "Town"; data_typ = 2;
            item cfg_combo_entry "a" { label = "Graz"; value = "Graz"; }
            item cfg_combo_entry "b" { label = "Linz"; value = "Linz"; }
        }
        item cfg_counter "Sheet" { var = "Sheet"; typ = "counter"; data_typ = 1; storage_class = 3; }
        item cfg_combo "Paper" { var = "Paper"; data_typ = 2;
            item cfg_combo_entry "a" { label = "White"; value = "white"; }
        }
        item cfg_radio "Side" { var = "Side"; data_typ = 2;
            item cfg_radio_entry "a" { label = "Left"; value = "left"; }
        }
        item cfg_combo "Kind" { var = "Kind"; data_typ = 2;
            item cfg_combo_entry "a" { label = "Letter"; value = "letter"; }
        }
    )");
    // Lists six fields in a fixed order, either as shown or as stored. A "!" marks a field that
    // still holds a text it cannot show, so one string checks value and mark together.
    const auto values = [&form](bool shown) {
        std::string text;
        for (const char *const id : {"Year", "Box", "Place", "Page", "Code", "Town"})
            text +=
                (shown ? form.at(id).value : form.stored(id)) + (form.at(id).unfitting.empty() ? " " : "! ");
        return text;
    };
    // The types are crossed on purpose of the check: Year is an int field but a string in the
    // file, Box has no typ but is an int in the file. Kind is left out, and Paper is there but
    // empty.
    form.open("string Year \"1842\" int Box 17 string Place \"Wien\" int Page 1843 string Code \"A-17\" "
              "string Town \"Steyr\" string Paper \"\" string Side \"top\" group evolving { int Sheet 12 }");
    // Year and Box convert without loss. "Wien" is no number and gives 0, not the default 7; 1843
    // is held at max = 100; "A-17" is cut to three characters; "Steyr" is none of the choices, so
    // nothing is shown. These four carry the mark.
    EXPECT_EQ(values(true), "1842 17 0! 100! A-1! ! ") << "what does not fit is told";
    // The item names no group, yet its number comes from the group evolving; it is the one field
    // here with storage_class = 3.
    EXPECT_EQ(form.at("Sheet").value, "12");
    // The sum is "top" whichever of the two strings holds it. After the click it must be "left"
    // alone, which proves that the old text was dropped and not kept beside the new one.
    EXPECT_EQ(form.at("Side").value + form.at("Side").unfitting, "top");
    gtk_button_clicked(GTK_BUTTON(form.at("Side").entry));
    EXPECT_EQ(form.at("Side").value + form.at("Side").unfitting, "left");
    // Paper is stored as empty and stays so, although it has a choice; Kind is not in the file and
    // takes its first one. The sum is "letter" only if both hold.
    EXPECT_EQ(form.at("Paper").value + form.at("Kind").value, "letter") << "the first choice is for new ones";
    EXPECT_EQ(form.store(), 0);
    // Storing without an edit writes the texts that did not fit, not their substitutes: Place goes
    // back as "Wien" and not as the 0 on display.
    EXPECT_EQ(values(false), "1842 17 Wien! 1843! A-17! Steyr! ") << "and stays";
    type(form.at("Place").entry, "8");
    type(form.at("Code").entry, "B");
    scr_cfg_box_set_val(form.box, "Town", "Linz");
    EXPECT_EQ(form.store(), 0);
    // Place, Code and Town were given new values and lose their marks. Page was not touched, so
    // 1843 survives a second store as well.
    EXPECT_EQ(values(false), "1842 17 8 1843! B Linz ") << "until somebody enters another value";
}

TEST(scr_cfg, a_change_that_wants_a_restart_is_told_until_it_is_taken_back)
{
    cfg_form form(R"(item cfg_entry "L" { var = "L"; restart = 1; } item cfg_entry "M" { var = "M"; })");
    form.open("string \"L\" \"english\"");
    // Types a text, stores the form and reads the flags from the settings in memory. The 9 equals
    // none of the expected results, so it cannot pass for a flag that was really written.
    const auto flags_after = [&](const char *id, const char *text) {
        type(form.at(id).entry, text);
        form.store();
        return kvn_cfg_id_get_uint(form.cfg->root, "KvnProperties.KvnPropFlags", 9);
    };
    EXPECT_EQ(flags_after("M", "x"), 0u);
    // Only L has restart = 1, and its text now differs from the "english" that was loaded. Going
    // back to that text clears the flag again, even though "german" was stored in between.
    EXPECT_EQ(flags_after("L", "german"), 1u);
    EXPECT_EQ(flags_after("L", "english"), 0u);
}

TEST(scr_cfg, variables_of_the_environment_are_kept_there)
{
    // It must exist before the variables are set and the form is built, since these use KVN_ENV.
    const environment env;
    kvn_env_set(SYM_STRING, "SYSTEM_VIEWER", "/bin/view");
    cfg_form form(R"(
        item cfg_entry "V" { var = "USER_VIEWER"; kvn_env_var = 1; default_var = "SYSTEM_VIEWER"; }
        item cfg_entry "T" { var = "THEME"; kvn_env_var = 1; default_value = "plain"; }
    )");
    form.send("cfg-box-signal-get-cfg"); // no settings file is needed for them
    // USER_VIEWER has no value yet, so that of its default_var is shown. THEME names no such
    // variable and falls back to default_value.
    EXPECT_EQ(form.at("V").value, "/bin/view");
    EXPECT_EQ(form.at("T").value, "plain");
    type(form.at("V").entry, "/bin/other");
    EXPECT_EQ(form.store(), 0);
    // The new value has to arrive in two places: in the variables of the running program and in
    // the file kvn.cfg.
    EXPECT_EQ(kvn_env_get("USER_VIEWER"), "/bin/other");
    EXPECT_NE(read_text(env.folder / "kvn.cfg").find("/bin/other"), std::string::npos);
}

TEST(scr_cfg, a_failure_to_store_is_told)
{
    // Being static, it can be used by the handler without a capture, and it outlives this test as
    // the handler may do.
    static std::string told;
    user_talk_set({.message = [](const char *text) { told = text; }, .ask = {}});
    cfg_form form(R"(item cfg_entry "A" { var = "A"; })");
    form.open("string \"A\" \"1\"");
    // With its folder gone the settings file cannot be written, while the form and its loaded
    // values are still there.
    std::filesystem::remove_all(form.folder.path());
    type(form.at("A").entry, "2");
    EXPECT_NE(form.store(), 0);
    // Emptying the text here makes sure that the check at the end sees the message of the second
    // failure and not this one.
    EXPECT_NE(std::exchange(told, ""), "");
    kvn_script_var_set(*form.script, "kvn-cfg-t", "cfg", nullptr); // no file at all
    EXPECT_NE(form.store(), 0);
    EXPECT_NE(told, "");
}

TEST(scr_cfg, rows_are_shown_by_their_bits)
{
    // In bits, A has 100 and B has 110. Clearing 4 takes away the only bit of A, while B still has
    // 2 and stays.
    cfg_form form(R"(item cfg_entry "A" { visible_mask = 4; } item cfg_entry "B" { visible_mask = 6; })",
                  "signal_visible = \"visible\";");
    const auto visible = [&] {
        return std::string(gtk_widget_get_visible(form.row("A")) ? "A" : "") +
               (gtk_widget_get_visible(form.row("B")) ? "B" : "");
    };
    EXPECT_EQ(visible(), "AB");
    EXPECT_EQ(form.send("visible", "clr=4"), 0);
    EXPECT_EQ(visible(), "B");
    // This call shows all children of a container, so a row hidden by its bits has to withstand
    // it.
    gtk_widget_show_all(form.box); // as dialogs do
    EXPECT_EQ(visible(), "B");
    EXPECT_EQ(form.send("visible", "set=4"), 0);
    EXPECT_EQ(visible(), "AB");
    // A message with neither set nor clr is answered with 1, not with 0.
    EXPECT_EQ(form.send("visible"), 1);
}

TEST(scr_cfg_box, the_focus_goes_where_the_next_key_belongs)
{
    // The rows passed over surround those that can take a key: a job counter and a fixed entry
    // stand before First; a separator, a hidden entry and a counter, even with editable = 1, stand
    // before Second.
    cfg_form form(R"(
        item cfg_job_counter "N" { var = "N"; typ = "job_counter"; }
        item cfg_entry "Fixed" { var = "F"; editable = 0; }
        item cfg_entry "First" { var = "A"; length = 4; }
        item cfg_separator "line" { }
        item cfg_entry "Hidden" { var = "H"; visible_mask = 0; }
        item cfg_counter "Counter" { var = "C"; element = 5; editable = 1; }
        item cfg_entry "Second" { var = "B"; }
    )");
    form.open("");
    form.show();
    EXPECT_EQ(form.send("focus"), 0);
    EXPECT_TRUE(scr_cfg_has_focus(form.row("First")));
    EXPECT_FALSE(form.ok);
    // One character short of length = 4, the focus stays. The fourth completes the field: ok
    // becomes true and the focus goes on to Second.
    type(form.at("First").entry, "123");
    EXPECT_TRUE(scr_cfg_has_focus(form.row("First")));
    type(form.at("First").entry, "1234");
    EXPECT_TRUE(form.ok);
    EXPECT_TRUE(scr_cfg_has_focus(form.row("Second")));
    // A row with this flag is preferred: the signal brings the focus back to it, although First
    // has just been given it by hand.
    form.at("Second").focus = true;
    scr_cfg_set_focus(form.row("First"));
    form.send("focus");
    EXPECT_TRUE(scr_cfg_has_focus(form.row("Second")));
}

TEST(scr_cfg_box, a_wrong_length_is_told_once_and_a_right_one_each_time)
{
    cfg_form form(R"(item cfg_entry "A" { var = "A"; min = 2; max = 5; })");
    std::string told;
    kvn_script_signal_add(form.script.get(), &told, nullptr, "length", [&](const script_signal_call &call) {
        told += *call.record.get<int>() ? "+" : "-";
        return 0;
    });
    // With min = 2 and max = 5, "a" is too short and gives "-"; "" and "b" are still wrong and
    // give nothing; "abc" and "abcd" give "+" each; "x" is wrong anew and gives "-".
    for (const char *text : {"a", "", "b", "abc", "abcd", "x"})
        type(form.at("A").entry, text);
    EXPECT_EQ(told, "-++-");
    // The listener refers to told, which is destroyed before form, so it is removed first. The
    // address given when it was added identifies it.
    kvn_script_signal_rem_obj(&told);
}

TEST(scr_cfg_box, a_form_is_edited_or_filled_by_a_signal)
{
    cfg_form form(R"(item cfg_entry "A" { var = "A"; })", "signal_set_value = \"value\";");
    form.open("string \"A\" \"1\"");
    EXPECT_EQ(form.send("value", "mode=edit"), 0);
    EXPECT_TRUE(scr_cfg_box_edit_mode(form.box));
    // A message without a mode is valid and ends the edit mode; a mode with no value, as below, is
    // answered with 1.
    EXPECT_EQ(form.send("value", "other=1"), 0);
    EXPECT_FALSE(scr_cfg_box_edit_mode(form.box));
    EXPECT_EQ(form.send("value", "mode=&a=1"), 1);
}

TEST(scr_cfg_box, pairs_of_the_rows_in_use_read_back_the_same)
{
    cfg_form form(R"(
        item cfg_entry "W" { var = "Width"; on_off = 1; }
        item cfg_entry "T" { var = "Text"; on_off = 1; data = "<%s|%d>"; }
    )");
    // Rows with on_off = 1 start out of use, and such rows add nothing to the pairs.
    EXPECT_EQ(scr_cfg_box_get_var_val_str(form.box), "");
    scr_cfg_box_set_val(form.box, "Text", "a&b=\"c\" %s");
    // Only the %s of the pattern is filled in. Its %d stays as it is, and so does the %s that came
    // with the value.
    EXPECT_EQ(scr_cfg_box_get_data(form.box), "<a&b=\"c\" %s|%d>");
    scr_cfg_set_use_val(form.row("T"), true);
    const std::string pairs = scr_cfg_box_get_var_val_str(form.box);
    scr_cfg_box_set_val(form.box, "Text", "");
    // The name is matched without regard to case, and the pairs decide which rows are in use:
    // Width is switched on, and Text, which is not named, is switched off.
    scr_cfg_box_set_var_val_str(form.box, "width=210");
    EXPECT_EQ(scr_cfg_box_get_var_val_str(form.box), "Width=210");
    // The value contains &, = and quotes, the signs that pairs are built with, and must come back
    // unchanged.
    scr_cfg_box_set_var_val_str(form.box, pairs.c_str());
    EXPECT_EQ(scr_cfg_box_get_val(form.box, "Text"), "a&b=\"c\" %s");
    scr_cfg_box_set_val(form.box, "Text", "");
    // An empty value still makes a pair, so T remains in use and is not taken for a row left out.
    scr_cfg_box_set_var_val_str(form.box, scr_cfg_box_get_var_val_str(form.box).c_str());
    EXPECT_TRUE(scr_cfg_get(form.row("T")).use);
    EXPECT_FALSE(scr_cfg_get(form.row("W")).use);
}

TEST(scr_cfg_box, who_hears_of_a_change_may_end_the_form)
{
    GtkWidget *window;
    {
        cfg_form form(R"(item cfg_combo "C" { var = "C"; item cfg_combo_entry { value = "1"; } }
                         item cfg_entry "A" { var = "A"; })");
        window = form.window;
        // Destroying a window ends its widgets but frees it only with the last reference. This one
        // keeps the pointer valid until the form is gone too.
        g_object_ref(window);
        kvn_script_signal_add(form.script.get(), &window, nullptr, "changed",
                              [&](const script_signal_call &) {
                                  gtk_widget_destroy(window);
                                  return 0;
                              });
        // The listener destroys the window while the entry is still reporting its change, so the
        // code behind the signal must not touch the rows afterwards.
        type(form.at("A").entry, "x");
        EXPECT_EQ(form.row("A"), nullptr);
        kvn_script_signal_rem_obj(&window);
    }
    g_object_unref(window);
}

TEST(scr_cfg, a_new_job_counts_on_and_an_old_one_keeps_its_number)
{
    const environment env;
    cfg_form form(R"(item cfg_job_counter "N" { var = "No"; group = "Job"; typ = "job_counter"; })",
                  "signal_set_value = \"value\";");
    // Sets the mode first and then has the fields filled again, since the mode decides where the
    // number comes from: new takes the next one of the counter, edit the one in the form's file.
    const auto load = [&](const char *mode) {
        form.send("value", mode);
        form.send("cfg-box-signal-get-cfg");
        return form.at("N").value;
    };
    form.open("");
    EXPECT_EQ(form.at("N").value, "0"); // the very first
    EXPECT_EQ(load("mode=new"), "0");
    form.store();
    // Two stores of one job use up one number: the next new job gets 1 and not 2.
    form.store(); // still the same job
    EXPECT_EQ(load("mode=new"), "1");
    job_counter_set("Job.No", 41);
    EXPECT_EQ(load("mode=new"), "42");
    // The last number stored in the file is 0; the 1 and the 42 were shown but not stored.
    EXPECT_EQ(load("mode=edit"), "0"); // that of the form's own file
    form.store();
    // Storing in edit mode must not move the counter: after 41 the next number is still 42.
    EXPECT_EQ(job_counter_next("Job.No"), 42);

    load("mode=new");
    // The form shows 42 but has not reserved it. When it is taken elsewhere, the store has to pick
    // 43 and put that into both the field and the file.
    EXPECT_EQ(job_counter_take("Job.No", 42), 42); // another program is faster
    form.store();
    EXPECT_EQ(form.at("N").value, "43");
    EXPECT_EQ(form.stored("Job.No"), "43");

    load("mode=new");
    // A number typed by hand becomes the new state of the counter, even if it is lower than
    // before: 7 is stored, so 8 follows.
    type(form.at("N").entry, "7"); // the user starts again
    form.store();
    EXPECT_EQ(load("mode=new"), "8");
}
