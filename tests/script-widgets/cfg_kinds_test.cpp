/*
 * Builds small forms with cfg_form and follows a value on its way: open() brings it from the file
 * to the row's widget, an edit changes the row's value, and store() writes it back for stored() to
 * read. Other cases feed rows from a command file, the clock or a remote peer, and wait for the
 * change with wait_until(). The case of installed folders changes KVN_ENV, which the whole process
 * shares, and the remote one starts a server that it must also end.
 */
#include "cfg_form.h"
#include "commands/user_talk.h"
#include "dialog/user.h"
#include "net/clv_inet.h"
#include "own_port.h"
#include "remote/kvn_remote_ctrl.h"

#include <atomic>
#include <thread>

// What the kinds of rows do with a value, and what they make of the user's edits.

namespace
{

// Looks at the widget itself, then depth first through its children, and gives the first match or
// null. The cast is unchecked, so Type has to belong to the given GType. The list is freed here,
// while the widgets still belong to their containers.
template <class Type>
Type *find(GtkWidget *widget, GType type)
{
    if (G_TYPE_CHECK_INSTANCE_TYPE(widget, type))
        return reinterpret_cast<Type *>(widget);
    Type *found = nullptr;
    if (GTK_IS_CONTAINER(widget)) {
        GList *children = gtk_container_get_children(GTK_CONTAINER(widget));
        for (GList *child = children; child && !found; child = child->next)
            found = find<Type>(GTK_WIDGET(child->data), type);
        g_list_free(children);
    }
    return found;
}

std::string shown(GtkWidget *combo)
{
    // GTK gives a new string that the caller frees, or null when no entry is active; null becomes
    // an empty string here.
    gchar *text = gtk_combo_box_get_active_text(GTK_COMBO_BOX(combo));
    const std::string copy = text ? text : "";
    g_free(text);
    return copy;
}

} // namespace

TEST(cfg_entry, keeps_a_name_in_latin_1_that_nobody_changes)
{
    cfg_form form(R"(item cfg_entry "A" { var = "A"; }
                     item cfg_entry_browser "B" { var = "B"; browse = "directory"; })");
    form.open("string A \"M\xfcller\" string B \"/old/M\xfcller\"");
    form.show();
    // The byte 0xfc alone is not valid UTF-8, so the entry can only show a replacement character.
    // Storing must still write the old byte, not the character shown, until somebody edits the
    // text.
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(form.at("A").entry)), "M\uFFFDller");
    EXPECT_EQ(form.store(), 0);
    EXPECT_EQ(form.stored("A"), "M\xfcller");
    EXPECT_EQ(form.stored("B"), "/old/M\xfcller");
    gtk_entry_set_text(GTK_ENTRY(form.at("A").entry), "Maier");
    EXPECT_EQ(form.store(), 0);
    EXPECT_EQ(form.stored("A"), "Maier");
}

TEST(cfg_entry, the_length_is_limited_and_told_and_lines_become_one)
{
    cfg_form form(R"(item cfg_entry "A" { var = "A"; min = 2; max = 5; }
                     item cfg_entry "N" { var = "N"; typ = "int"; length = 2; }
                     item cfg_entry "L" { var = "L"; })");
    GtkWidget *entry = form.at("A").entry;
    form.show();
    const struct {
        const char *typed, *value;
        bool ok;
    } cases[] = {{"a", "a", false}, {"äö", "äö", true}, {"abcdef", "abcde", true}, {"", "", false}};
    for (const auto &row : cases) {
        gtk_entry_set_text(GTK_ENTRY(entry), row.typed);
        EXPECT_EQ(form.at("A").value, row.value);
        EXPECT_EQ(form.at("A").length_ok, row.ok) << row.typed;
    }
    EXPECT_FALSE(form.at("N").length_ok); // numbers have one, too
    gtk_entry_set_text(GTK_ENTRY(form.at("N").entry), "12");
    EXPECT_TRUE(form.at("N").length_ok);

    // Both characters of the line break vanish and no space takes their place.
    gtk_entry_set_text(GTK_ENTRY(form.at("L").entry), "one\r\ntwo");
    EXPECT_EQ(form.at("L").value, "onetwo");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(form.at("L").entry)), "onetwo");
}

TEST(cfg_entry, a_number_takes_only_what_can_be_stored)
{
    cfg_form form(R"(item cfg_entry "A" { var = "A"; typ = "int"; })");
    form.open("int \"A\" 42");
    const struct {
        const char *typed, *kept;
    } cases[] = {{"12a", "42"}, {"-", "-"}, {"-7", "-7"}, {"4711000000", "-7"}, {"", ""}, {"08", "08"}};
    for (const auto &row : cases) {
        gtk_entry_set_text(GTK_ENTRY(form.at("A").entry), row.typed);
        EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(form.at("A").entry)), row.kept) << row.typed;
    }
    EXPECT_EQ(form.store(), 0);
    // "08" stays in the entry as typed but is stored as the decimal number 8.
    EXPECT_EQ(form.stored("A"), "8");
}

TEST(cfg_entry, a_row_that_does_not_fit_is_left_out)
{
    user_talk_set({}); // the message about it goes to standard error
    cfg_form form("item cfg_entry \"E\" { var = \"E\"; add = \"with_viewport\"; }");
    EXPECT_FALSE(form.script->errors.empty());
}

TEST(cfg_check, shows_and_gives_one_and_zero)
{
    cfg_form form(R"(item cfg_check "A" { var = "A"; typ = "int"; })");
    form.open("int \"A\" 1");
    auto *check = GTK_TOGGLE_BUTTON(form.at("A").entry);
    EXPECT_TRUE(gtk_toggle_button_get_active(check));
    gtk_toggle_button_set_active(check, FALSE);
    EXPECT_EQ(form.at("A").value, "0");
    // The check is off by now, and the word "TRUE" must not switch it on as the 1 from the file
    // did.
    scr_cfg_set_val(form.row("A"), "TRUE");
    EXPECT_FALSE(gtk_toggle_button_get_active(check));
}

TEST(cfg_spin, a_number_counts_as_soon_as_it_is_typed)
{
    cfg_form form(R"(item cfg_spin "A" { var = "A"; typ = "int"; min = 1; max = 500; })");
    form.open("int \"A\" 20");
    GtkWidget *spin = form.at("A").entry;
    EXPECT_EQ(gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(spin)), 20);
    gtk_entry_set_text(GTK_ENTRY(spin), "300");
    EXPECT_EQ(form.at("A").value, "300");
    // 3000 is above the limit of 500. The value goes back to the 20 that was opened, not to the
    // 300 typed in between, and length_ok tells of the misfit.
    gtk_entry_set_text(GTK_ENTRY(spin), "3000");
    EXPECT_EQ(form.at("A").value, "20") << "and what cannot stand changes nothing";
    EXPECT_FALSE(form.at("A").length_ok);
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(spin), 42);
    EXPECT_TRUE(form.at("A").length_ok);
    form.store();
    EXPECT_EQ(form.stored("A"), "42");
}

// Such as a signature that is longer than whoever made the form has thought.
TEST(cfg_spin, a_field_has_the_number_that_was_typed_though_it_is_beyond_its_limits)
{
    cfg_form form(R"(item cfg_spin "A" { var = "A"; typ = "int"; data_typ = 1; max = 1000000; })");
    form.open("int \"A\" 1890");
    GtkWidget *spin = form.at("A").entry;
    // Both numbers are beyond the limit of 1000000. The second does not even fit into 32 bits, so
    // it can come back from the file unchanged only if it was stored as a string.
    for (const char *const typed : {"18901234", "4006381333931"}) {
        // Types digit by digit, so the row goes from fitting to unfitting on the way: 189012 is
        // still within the limit, 1890123 is not.
        for (size_t length = 1; length <= strlen(typed); ++length)
            gtk_entry_set_text(GTK_ENTRY(spin), std::string(typed, length).c_str());
        EXPECT_FALSE(form.at("A").length_ok);
        // By itself a spin button would pull the text back into its limits here, and the typed
        // digits would be lost.
        gtk_spin_button_update(GTK_SPIN_BUTTON(spin)); // the keyboard leaves it
        EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(spin)), typed);
        form.store();
        EXPECT_EQ(form.stored("A"), typed);
        // Once read back from the file, the same number counts as fitting, though it is still
        // beyond the limit; unfitting holds its text.
        form.send("cfg-box-signal-get-cfg");
        EXPECT_TRUE(form.at("A").length_ok);
        EXPECT_EQ(form.at("A").unfitting, typed) << "it stays until another one is typed";
    }
    // A step does not count on from the unfitting number: it gives 1, not 4006381333932.
    gtk_spin_button_spin(GTK_SPIN_BUTTON(spin), GTK_SPIN_STEP_FORWARD, 1);
    form.store();
    EXPECT_EQ(form.stored("A"), "1");
}

TEST(cfg_color, what_is_no_colour_is_black)
{
    cfg_form form(R"(item cfg_color "A" { var = "A"; })");
    GdkColor color;
    // Channels have 16 bits. With six digits each pair is doubled, so ff becomes 0xffff; with
    // twelve digits the first four are red as they stand, 0x1234.
    for (const auto &[text, red] :
         {std::pair("#ff0000", 0xffff), {"nothing", 0}, {"#123400000000", 0x1234}}) {
        scr_cfg_set_val(form.row("A"), text);
        gtk_color_button_get_color(GTK_COLOR_BUTTON(form.at("A").entry), &color);
        EXPECT_EQ(color.red, red) << text;
    }
    // GTK emits "color-set" only for a choice by the user, not for a colour set by code, so the
    // test emits it itself. The value is then written with four digits for each channel.
    g_signal_emit_by_name(form.at("A").entry, "color-set");
    EXPECT_EQ(form.at("A").value, "#123400000000");
}

TEST(cfg_combo, an_unknown_value_gives_way_to_the_default)
{
    cfg_form form(R"(item cfg_combo "A" { var = "A"; default_value = "2";
        item cfg_combo_entry { label = "One"; value = "1"; data = "first %s;"; code = "c1"; }
        item cfg_combo_entry { label = "Two"; value = "2"; }
        item cfg_combo_entry { label = "Three"; value = "3"; }
        item cfg_combo_entry { label = "Four"; value = "4.lang"; } })");
    GtkWidget *combo = form.at("A").entry;
    // No entry has the value 9, and the last file has no "A" at all; both show "Two", whose value
    // 2 is the default.
    for (const auto &[text, label] : {std::pair("string \"A\" \"3\"", "Three"),
                                      {"string \"A\" \"9\"", "Two"},
                                      {"string \"A\" \"4.lang\"", "Four"},
                                      {"string \"A\" \"1\"", "One"},
                                      {"", "Two"}}) {
        form.open(text);
        EXPECT_EQ(shown(combo), label) << text;
    }
    // Opening a file is not an edit: the choice has moved several times by now, yet no change was
    // signalled. Setting the active entry below counts as one.
    EXPECT_EQ(form.changes, 0);
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), 0);
    EXPECT_EQ(form.changes, 1);
    // The value of the chosen entry, 1, takes the place of %s in its data.
    EXPECT_EQ(scr_cfg_box_get_data(form.box) + scr_cfg_box_get_code(form.box), "first 1;c1");
}

TEST(scr_cfg_box, what_is_shown_is_stored)
{
    cfg_form form(R"(item cfg_spin "S" { var = "S"; typ = "int"; min = 1; max = 9; }
        item cfg_combo "C" { var = "C"; item cfg_combo_entry { label = "One"; value = "1"; }
                                        item cfg_combo_entry { label = "Two"; value = "2"; } })");
    // "S" goes from 1 to 9, so 0 and -5 are both shown as 1, and a missing or empty "C" shows its
    // first entry. Both must reach the file though nobody touched them, which gives "1" and "1",
    // joined to "11".
    for (const char *text :
         {"int \"S\" 0", "int \"S\" -5 string \"C\" \"\""}) { // the second shows nothing new
        form.open(text);
        EXPECT_EQ(form.store(), 0);
        EXPECT_EQ(form.stored("S") + form.stored("C"), "11") << text;
    }
}

TEST(cfg_radio, an_unknown_value_gives_way_to_the_first)
{
    cfg_form form(R"(item cfg_radio "A" { var = "A";
        item cfg_radio_entry "a" { label = "file_name"; value = "a"; }
        item cfg_radio_entry "b" { label = "B"; value = "b"; data = "d"; } } item cfg_entry "E" { })");
    form.open("string \"A\" \"b\"");
    EXPECT_TRUE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(form.row("b"))));
    EXPECT_EQ(form.at("A").data, "d");
    EXPECT_STREQ(gtk_button_get_label(GTK_BUTTON(form.row("a"))), "file_name");
    form.open("string \"A\" \"x\"");
    EXPECT_EQ(form.at("A").value, "a");
    form.show();
    // "focus" is the name that cfg_form gives as signal_focus. The chosen entry takes the focus,
    // and that is "a" since the unknown "x" was opened.
    form.send("focus");
    EXPECT_TRUE(gtk_widget_is_focus(form.row("a")));
    // A click does more than choose: it also passes the focus on to the next row, "E".
    gtk_button_clicked(GTK_BUTTON(form.row("b")));
    EXPECT_EQ(form.at("A").value, "b");
    EXPECT_TRUE(scr_cfg_has_focus(form.row("E")));
}

// ---- choices of what is installed ----

TEST(cfg_share_combo, installed_folders_are_offered_by_their_names_for_users)
{
    const temp_folder own, shipped;
    // Pointers to members let one loop set all three shares. Each gets the test's own folder first
    // and the shipped one second, and entries from both are expected below.
    for (auto share : {&kvn_env::icon, &kvn_env::theme, &kvn_env::view})
        KVN_ENV.*share = {own.path(), shipped.path(), ""};
    for (const char *folder : {"zebra", "CVS", ".git"})
        std::filesystem::create_directory(own / folder);
    std::filesystem::create_directory(shipped / "middle");
    own.file("plain", "");
    own.file("zebra/info.kvn-cfg", "version=1 group \"Info\" { string \"Name\" \"Animals\" }");

    cfg_form form(R"(item cfg_icon_combo "I" { var = "I"; default_value = "middle"; }
                     item cfg_view_combo "V" { var = "V"; }
                     item cfg_share_combo "T" { var = "T"; share = "themes"; }
                     item cfg_share_combo "X" { var = "X"; share = "else"; })");
    // "X" asks for a share that is none of the three set above; the form has to be built all the
    // same.
    ASSERT_TRUE(form.box) << testing::PrintToString(form.script->errors);
    GtkTreeModel *rows = gtk_combo_box_get_model(GTK_COMBO_BOX(form.at("I").entry));
    // Only "zebra" and "middle" are left: "CVS", ".git" and the plain file are not offered.
    EXPECT_EQ(gtk_tree_model_iter_n_children(rows, nullptr), 2);
    // The file names the folder "zebra", while the combo shows "Animals", the name from its info
    // file.
    form.open("string \"I\" \"zebra\" string \"V\" \"zebra\" string \"T\" \"zebra\"");
    EXPECT_EQ(shown(form.at("I").entry), "Animals");

    // Gives the flags of the whole box after one choice, so the calls build on each other. "V"
    // raises none. "I" raises 1 when it leaves the opened "zebra" and drops it on return, so the
    // flag compares with the opened value and does not record that a row was touched.
    const auto flags_after = [&](const char *id, int choice) {
        gtk_combo_box_set_active(GTK_COMBO_BOX(form.at(id).entry), choice);
        return scr_cfg_box_get_flags(form.box);
    };
    EXPECT_EQ(flags_after("V", 1), 0u);
    EXPECT_EQ(flags_after("I", 1), 1u);
    EXPECT_EQ(form.at("I").value, "middle");
    EXPECT_EQ(flags_after("I", 0), 0u);
    EXPECT_EQ(flags_after("T", 1), 1u);
}

// ---- rows that do more ----

TEST(cfg_cmd_file, waits_for_the_file_fills_the_form_and_removes_it)
{
    const temp_folder folder;
    const std::string path = folder / "cmd.cfg";
    cfg_form form("item cfg_cmd_file { var = \"F\"; timer = 1; file = \"" + path +
                      "\"; } item cfg_entry \"A\" { var = \"A\"; }",
                  "signal_confirm = \"confirm\";");
    form.show();
    EXPECT_EQ(form.at("A").value, "");
    // The file appears only after the form is shown, so the row has to notice it later by its
    // timer. Its item "A" then fills the row with that variable.
    folder.file("cmd.cfg", "version=1 string \"A\" \"from outside\"");
    EXPECT_TRUE(wait_until([&] { return form.at("A").value == "from outside"; }));
    // "confirm" is the name given as signal_confirm above; the file must survive until then and be
    // gone afterwards.
    EXPECT_EQ(form.send("confirm"), 0);
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST(cfg_date, follows_the_clock_and_leaves_the_focus_alone)
{
    cfg_form form(R"(item cfg_date "D" { var = "D"; format = "%H:%M:%S"; timer = 1; }
                     item cfg_entry "A" { } item cfg_entry "B" { })");
    form.show();
    scr_cfg_set_focus(form.row("B"));
    // The format gives eight characters, as in 09:05:07, and the text changes with the next
    // second.
    const std::string first = form.at("D").value;
    EXPECT_EQ(first.size(), 8u);
    EXPECT_TRUE(wait_until([&] { return form.at("D").value != first; }));
    // The clock has written to its row in the meantime, which must not pull the focus away from
    // where the user types.
    EXPECT_TRUE(scr_cfg_has_focus(form.row("B")));
}

TEST(cfg_counter, keeps_its_switch_and_its_start)
{
    cfg_form form(
        R"(item cfg_counter "C" { var = "C"; group = "P"; group_on = "P"; typ = "counter"; element = 13; }
                     item cfg_counter "D" { var = "D"; typ = "counter"; })");
    // "D" has no group_on and no element, and gets no second entry; "C" has one for its start.
    EXPECT_FALSE(form.at("D").entry2);
    // The switch is an item of its own, "__C_on__", in the group named by group_on. With 1 the
    // start can be edited.
    form.open("group \"P\" { int \"C\" 5 int \"__C_on__\" 1 }");
    scr_cfg &counter = form.at("C");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(counter.entry)), "5");
    ASSERT_TRUE(gtk_widget_get_sensitive(counter.entry2));
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(counter.entry2), -3);
    form.store();
    // The start is stored in the group "local", apart from the count and the switch, which stay in
    // "P".
    EXPECT_EQ(form.stored("local.__C_start__"), "-3");
    gtk_toggle_button_set_active(find<GtkToggleButton>(form.row("C"), GTK_TYPE_CHECK_BUTTON), FALSE);
    EXPECT_FALSE(gtk_widget_get_sensitive(counter.entry2));
    form.store();
    EXPECT_EQ(form.stored("P.__C_on__"), "0");
    // Neither the new start nor the switch may touch the count itself, so it is still 5.
    EXPECT_EQ(form.stored("P.C"), "5");
}

TEST(cfg_job_counter, is_locked_until_the_user_wants_to_change_it)
{
    cfg_form form(R"(item cfg_job_counter "N" { var = "N"; typ = "job_counter"; default_value = "12"; })");
    form.open("");
    form.show();
    const scr_cfg &counter = form.at("N");
    EXPECT_FALSE(gtk_editable_get_editable(GTK_EDITABLE(counter.entry)));
    gtk_button_clicked(GTK_BUTTON(counter.button));
    EXPECT_TRUE(gtk_editable_get_editable(GTK_EDITABLE(counter.entry)));
    EXPECT_TRUE(scr_cfg_has_focus(form.row("N")));
    gint end = -1;
    gtk_editable_insert_text(GTK_EDITABLE(counter.entry), "x", -1, &end);
    // The "x" before was refused, so the text is still "12" and position 2 is its end, which gives
    // "123". The position is set anew because GTK writes the new one back through the pointer.
    gtk_editable_insert_text(GTK_EDITABLE(counter.entry), "3", -1, &(end = 2));
    EXPECT_EQ(counter.value, "123");
    gtk_button_clicked(GTK_BUTTON(counter.button));
    EXPECT_FALSE(gtk_editable_get_editable(GTK_EDITABLE(counter.entry)));
}

// ---- the remote control ----

TEST(cfg_remote, a_peer_sets_values_and_hears_of_choices)
{
    clv_inet peer("127.0.0.1", own_port());
    kvn_remote_ctrl_server_init(peer.port, {});
    ASSERT_EQ(kvn_remote_ctrl_start(), 0);

    cfg_form form(R"(item cfg_entry "E" { var = "E"; remote = "e"; }
                     item cfg_check "C" { var = "C"; remote = "c"; }
                     item cfg_radio "R" { var = "R"; remote = "r"; item cfg_radio_entry "a" { value = "a"; }
                         item cfg_radio_entry "b" { value = "say \"b\"; stop;"; } })");
    // Until join() only the thread touches heard, so it needs no lock. done is read by the main
    // thread while the other still runs, and so is atomic.
    std::string heard;
    std::atomic<bool> done = false;
    std::thread talk([&] {
        peer.receive_timeout = std::chrono::seconds(60);
        while (clv_inet_connect(peer) != CLV_INET_OK)
            g_usleep(1000);
        clv_inet_snd(peer, "set entry \"e\" \"from outside\"; set toggle \"c\" on;");
        // An answer can arrive in several blocks, so they are collected until the text of the
        // chosen entry is in. An empty block ends the loop too, so that join() does not wait for
        // ever.
        while (heard.find("stop;") == std::string::npos) {
            const std::string_view block = clv_inet_rec(peer);
            if (block.empty())
                break;
            heard += block;
        }
        done = true;
    });
    // The toggle is the second command of the message, so once it is seen, the entry before it
    // must have its text as well.
    EXPECT_TRUE(wait_until([&] { return form.at("C").value == "1"; }));
    EXPECT_EQ(form.at("E").value, "from outside");
    gtk_button_clicked(GTK_BUTTON(form.row("b")));
    wait_until([&] { return done.load(); });
    talk.join();
    // The quotes in the value are escaped with backslashes, so that neither they nor the
    // semicolons between them end the message early.
    EXPECT_NE(heard.find(R"(set event "r"  "say \"b\"; stop;";)"), std::string::npos) << heard;
    kvn_remote_ctrl_deinit();
}
