#include "config/kvn_env.h"
#include "dialog/user.h"
#include "layout.h"
#include "net/clv_inet.h"
#include "own_port.h"
#include "remote/kvn_remote_ctrl.h"
#include "script-widgets/scr_button.h"
#include "script/clv_script.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/signal_program.h"
#include "script/signal_properties.h"
#include "script/signal_widgets.h"
#include "temp_folder.h"
#include "users/modes.h"

#include <atomic>
#include <cstring>
#include <thread>

using namespace std::chrono_literals;

TEST(scr_binding, a_button_sends_its_message_to_its_group_or_runs_its_program)
{
    layout window(R"(
        item button "plain" { signal = "do"; msg = "page=1"; }
        item button "other" { signal = "do"; signal_group = "g2"; }
        item button "runs" { signal = "do"; signal_prg = "wait scan_ready;"; }
        item button "none" { }
        item menu_bar { item menu_item "menu" { signal = "do"; } })",
                  "g1");
    std::string program;
    signal_program_set({.run = [&](const char *text) { return program = text, 0; }, .stop = {}});
    window.listen("do", "g1");
    for (const char *id : {"plain", "other", "runs", "none", "menu"})
        click(window.at(id));
    EXPECT_EQ(window.take(), "page=1 -");
    EXPECT_EQ(program, "wait scan_ready;");
}

// As one of the user's own in a closed side bar.
TEST(scr_binding, a_button_that_nobody_sees_leaves_its_key_to_the_others)
{
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkAccelGroup *const keys = gtk_accel_group_new();
    gtk_window_add_accel_group(GTK_WINDOW(window), keys);
    GtkWidget *const bar = clv_script_from_mem(R"(item vbox "r" {
        item vbox "side" { item button "own" { signal = "do"; hotkey_enable = 0; key = 0xffc2; } }
        item menu_bar { item menu_item { label = "M"; item menu {
            item menu_item { label = "Do"; signal = "do"; hotkey_enable = 0; key = 0xffc2; } } } } })",
                                               nullptr, "r", keys);
    gtk_container_add(GTK_CONTAINER(window), bar);
    int heard = 0;
    kvn_script_signal_add(nullptr, &heard, nullptr, "do", [&heard](const auto &) { return ++heard, 0; });
    gtk_widget_show_all(window);
    GtkWidget *const button = find_all(bar, GTK_TYPE_BUTTON).at(0);
    gtk_widget_hide(gtk_widget_get_parent(button));
    gtk_widget_unrealize(button);
    EXPECT_TRUE(gtk_accel_groups_activate(G_OBJECT(window), GDK_KEY_F5, GdkModifierType(0)));
    EXPECT_EQ(heard, 1);
    kvn_script_signal_rem_obj(&heard);
    gtk_widget_destroy(window);
}

TEST(scr_binding, what_is_on_or_off_sends_that_and_shows_the_value_of_its_signal)
{
    layout window(R"(
        item toggle_button "toggle" { signal = "a"; }
        item menu_bar { item menu_check_item "check" { signal = "a"; } }
        item toolbar { item tool_toggle_button "tool" { signal = "a"; } })",
                  "a group for buttons only");
    window.listen("a");
    for (const char *id : {"toggle", "check", "tool"}) {
        GtkWidget *widget = window.at(id);
        click(widget);
        click(widget);
        EXPECT_EQ(window.take(), "1 0") << id;
        window.result = 1;
        click(widget);
        EXPECT_FALSE(is_active(widget)) << id << ": it was refused";
        EXPECT_EQ(window.take(), "1") << id;
        window.result = 0;
        kvn_script_signal_update(nullptr, "a", UPDATE_OFF, "1");
        EXPECT_TRUE(is_active(widget)) << id;
        kvn_script_signal_update(nullptr, "a", UPDATE_OFF, nullptr);
        EXPECT_FALSE(is_active(widget)) << id;
        EXPECT_EQ(window.take(), "") << id;
    }
}

TEST(scr_binding, one_that_only_another_switches_off_stays_on_and_says_so_each_time)
{
    signal_properties row = script_signal_get_properties("any");
    row.typ = 3;
    script_signal_add_properties("a", &row);
    layout window(R"(
        item toggle_button "toggle" { signal = "a"; }
        item toggle_button "radio" { signal = "b"; radio = 1; }
        item menu_bar { item menu_check_item "check" { signal = "a"; } })");
    window.listen("a");
    window.listen("b");
    for (const char *id : {"toggle", "radio", "check"}) {
        click(window.at(id));
        click(window.at(id));
        EXPECT_TRUE(is_active(window.at(id))) << id;
        EXPECT_EQ(window.take(), "1 1") << id;
    }
}

TEST(scr_binding, a_refused_choice_springs_back)
{
    layout window(R"(
        item radio_button "a1" { signal = "s"; group = "a"; }
        item radio_button "a2" { signal = "s"; group = "a"; active = 1; }
        item radio_button "a3" { signal = "s"; group = "a"; }
        item radio_button "b1" { signal = "s"; group = "b"; }
        item toolbar {
            item tool_radio_button "t1" { signal = "s"; radio_group = "t"; msg = "one"; }
            item tool_radio_button "t2" { signal = "s"; radio_group = "t"; msg = "two"; }
            item tool_radio_button "t3" { signal = "s"; radio_group = "t"; msg = "three"; active = 1; }
            item tool_radio_button "u1" { signal = "s"; radio_group = "u"; }
            item tool_radio_button "u2" { signal = "s"; radio_group = "u"; }
        })");
    window.listen("s");
    const auto active = [&] {
        std::string ids;
        for (const char *id : {"a1", "a2", "a3", "b1", "t1", "t2", "t3", "u1", "u2"})
            ids += is_active(window.at(id)) ? std::string(id) + " " : "";
        return ids;
    };
    EXPECT_EQ(active(), "a2 b1 t3 u1 ");
    EXPECT_EQ(window.take(), "");

    const struct {
        const char *click;
        int result;
        const char *active, *sent;
    } steps[] = {
        {"a3", 1, "a2 b1 t3 u1 ", "0"},   {"a1", 0, "a1 b1 t3 u1 ", "0 1"}, {"t1", 1, "a1 b1 t3 u1 ", "one"},
        {"t1", 0, "a1 b1 t1 u1 ", "one"}, {"t1", 0, "a1 b1 t1 u1 ", "one"}, // chosen again
        {"u2", 0, "a1 b1 t1 u2 ", "0 1"}, {"u1", 1, "a1 b1 t1 u2 ", "0"},   {"t2", 0, "a1 b1 t2 u2 ", "two"},
    };
    for (const auto &step : steps) {
        window.result = step.result;
        click(window.at(step.click));
        EXPECT_EQ(active(), step.active) << step.click;
        EXPECT_EQ(window.take(), step.sent) << step.click;
    }
}

TEST(scr_binding, widgets_follow_the_parameter_that_they_are_named_after)
{
    layout window(R"(
        item button "button" { signal = "s"; update_list_id = "p"; label = "old"; }
        item label "label" { text = "old"; label = "older"; update_list_id = "p"; }
        item widget_template "frame" { signal = "s"; update_list_id = "p"; }
        item menu_bar { item menu_item "item" { signal = "s"; update_list_id = "p"; label = "old"; } }
        item toolbar { item tool_button "tool" { signal = "s"; update_list_id = "p"; label = "old"; }
                       item tool_radio_button "radio" { signal = "s"; update_list_id = "p"; radio_group = "r"; } })");
    window.listen("s");
    gtk_widget_show_all(window.window);
    const auto update = [&](int kinds) { kvn_script_update_id_list_do(*window.script, "", "p", kinds); };
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(window.at("label"))), "old");
    for (const char *id : {"tool", "radio"}) // they wait for the parameter
        EXPECT_FALSE(gtk_widget_get_sensitive(window.at(id))) << id;

    const struct {
        int kinds;
        bool visible, sensitive;
    } steps[] = {{UPDATE_SHOW | UPDATE_ON, true, true},
                 {UPDATE_SHOW | UPDATE_HIDE, false, true},
                 {UPDATE_ON | UPDATE_OFF, false, false},
                 {UPDATE_SHOW, true, false},
                 {UPDATE_ON, true, true}};
    for (const auto &step : steps) {
        update(step.kinds);
        gtk_widget_show_all(window.window); // its owner shows the window again
        kvn_script_signal_update_sensitive();
        for (const char *id : {"button", "label", "frame", "item", "tool", "radio"}) {
            EXPECT_EQ(gtk_widget_get_visible(window.at(id)), step.visible) << id << step.kinds;
            EXPECT_EQ(gtk_widget_get_sensitive(window.at(id)), step.sensitive) << id << step.kinds;
        }
    }
    EXPECT_EQ(window.take(), "");
    update(UPDATE_VALUE); // only the radio button has one
    EXPECT_EQ(window.take(), "1");
}

TEST(scr_binding, a_label_shows_the_value_of_its_parameter)
{
    layout window(
        R"(item check_update_list { check_par = "format: tiff [enum] tiff jpeg\n"; check_prg = "version 2"; }
                     item label "label" { update_list_id = "format"; }
                     item button "button" { label = "_Format"; update_list_id = "format"; })");
    kvn_script_update_list_set_drx_val(*window.script, 0, "format", "a_b");
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(window.at("label"))), "a_b");
    EXPECT_STREQ(gtk_button_get_label(GTK_BUTTON(window.at("button"))), "a_b");
    EXPECT_FALSE(gtk_button_get_use_underline(GTK_BUTTON(window.at("button")))); // it is no mnemonic
}

TEST(scr_binding, widgets_of_a_signal_that_is_switched_off_stay_hidden)
{
    kvn_script_signal_enable("s", false);
    layout window(R"(
        item button "button" { signal = "s"; }
        item toggle_button "toggle" { signal = "s"; }
        item radio_button "radio" { signal = "s"; }
        item widget_template "frame" { signal = "s"; }
        item menu_bar { item menu_item "item" { signal = "s"; } item menu_check_item "check" { signal = "s"; } }
        item toolbar { item tool_button "tool" { signal = "s"; }
                       item tool_radio_button "choice" { signal = "s"; radio_group = "r"; } })");
    for (const bool on : {false, true}) {
        kvn_script_signal_enable("s", on);
        gtk_widget_show_all(window.window);
        for (const char *id : {"button", "toggle", "radio", "frame", "item", "check", "tool", "choice"})
            EXPECT_EQ(gtk_widget_get_visible(window.at(id)), on) << id;
    }
}

TEST(scr_binding, what_a_widget_sends_may_close_its_window)
{
    for (const char *id :
         {"button", "toggle", "radio", "item", "check", "tool", "switch", "choice", "again"}) {
        layout window(R"(
            item button "button" { signal = "s"; }
            item toggle_button "toggle" { signal = "s"; remote = "t"; }
            item radio_button { group = "r"; } item radio_button "radio" { signal = "s"; group = "r"; }
            item menu_bar { item menu_item "item" { signal = "s"; } item menu_check_item "check" { signal = "s"; } }
            item toolbar { item tool_button "tool" { signal = "s"; } item tool_toggle_button "switch" { signal = "s"; }
                           item tool_radio_button { signal = "s"; msg = "a"; radio_group = "r"; }
                           item tool_radio_button "choice" { signal = "s"; msg = "b"; radio_group = "r"; }
                           item tool_radio_button "again" { signal = "s"; radio_group = "q"; update_list_id = "p"; } })");
        kvn_script_signal_add(&window, &window, nullptr, "s", [&](const script_signal_call &) {
            gtk_widget_destroy(window.at("r"));
            return 1;
        });
        if (strcmp(id, "again") == 0)
            kvn_script_update_id_list_do(*window.script, "", "p", UPDATE_VALUE);
        else
            click(window.at(id));
        kvn_script_signal_rem_obj(&window);
        EXPECT_FALSE(window.at("r")) << id;
    }
}

TEST(scr_binding, menu_items_are_for_users_with_the_right)
{
    const temp_folder folder;
    KVN_ENV.file_dst_modes_list =
        folder.file("modes-list", "version=1 group \"UserMode\" { group \"kvn-delete\" { uint mask 1 } }");
    KVN_ENV.file_dst_user_list = folder.file("user-list", "version=1 group \"UserList\" { int enable 1 }");
    modes_init();
    modes_set_mode(MODE_OPERATOR);
    layout window(R"(item menu_bar { item menu_item "delete" { signal = "kvn-delete"; }
                                     item menu_image_item "too" { signal = "kvn-delete"; }
                                     item menu_item "scan" { signal = "kvn-scan"; } })");
    window.listen("kvn-delete");
    window.listen("kvn-scan");
    const auto allowed = [&] {
        kvn_script_signal_update_sensitive(); // what the program does must not lift it
        return gtk_widget_get_sensitive(window.at("delete")) && gtk_widget_get_sensitive(window.at("too"));
    };
    EXPECT_FALSE(allowed());
    EXPECT_TRUE(gtk_widget_get_sensitive(window.at("scan")));
    modes_set_mode(MODE_SUPERVISOR);
    kvn_script_signal_send("signal-script-user-changed");
    EXPECT_TRUE(allowed());
}

TEST(scr_binding, a_peer_works_the_buttons_and_hears_of_toggles)
{
    const uint16_t port = own_port();
    kvn_remote_ctrl_server_init(port, {});
    layout window(R"(item toggle_button "t" { signal = "s"; remote = "both \"sides\""; }
                     item button "b" { signal = "s"; remote = "scan"; msg = "scan"; }
                     item button "off" { signal = "nobody"; remote = "off"; })");
    window.listen("s");
    ASSERT_EQ(kvn_remote_ctrl_start(), 0);

    std::string answers;
    std::atomic<int> step = 0;
    std::jthread peer([&] {
        clv_inet line("127.0.0.1", port);
        while (clv_inet_connect(line) != CLV_INET_OK)
            std::this_thread::sleep_for(1ms);
        line.receive_timeout = 60s;
        const auto hear = [&](std::string_view end) {
            while (!answers.ends_with(end)) {
                const std::string_view block = clv_inet_rec(line);
                if (block.empty())
                    return;
                answers += block;
            }
        };
        clv_inet_snd(line, R"(set toggle "both \"sides\"" on; set button "scan"; set button "off";)");
        hear("1;");
        step = 1;
        hear("off;");
        step = 2;
    });
    while (step < 1)
        g_main_context_iteration(nullptr, FALSE);
    EXPECT_TRUE(is_active(window.at("t")));
    EXPECT_EQ(window.take(), "1 scan");
    click(window.at("t"));
    while (step < 2)
        g_main_context_iteration(nullptr, FALSE);
    peer.join();
    EXPECT_EQ(answers, "both \"sides\"RET default OK;scanRET default OK;offERROR \"not active\" 1;"
                       "set toggle \"both \\\"sides\\\"\" off;");
    kvn_remote_ctrl_deinit();
}

TEST(scr_binding, code_makes_bound_buttons_too)
{
    layout window("");
    window.listen("one");
    window.listen("two");
    GtkWidget *button = scr_button_new(), *toggle = scr_toggle_button_new();
    scr_bind_signal(button, "one", "old", BIND_PRESS);
    scr_bind_signal(button, "two", "new", BIND_PRESS);
    scr_bind_signal(toggle, "one", nullptr, BIND_SWITCH);
    for (GtkWidget *widget : {button, toggle}) {
        gtk_container_add(GTK_CONTAINER(window.at("r")), widget);
        click(widget);
    }
    EXPECT_EQ(window.take(), "new 1");
    kvn_script_signal_set_sensitive(nullptr, "one", false); // no longer its signal
    EXPECT_TRUE(gtk_widget_get_sensitive(button));
    EXPECT_FALSE(gtk_widget_get_sensitive(toggle));

    scr_bind_visible(button, false);
    gtk_widget_show_all(window.window);
    EXPECT_FALSE(gtk_widget_get_visible(button));
    scr_bind_visible(button, true);
    gtk_widget_show_all(window.window);
    EXPECT_TRUE(gtk_widget_get_visible(button));
}
