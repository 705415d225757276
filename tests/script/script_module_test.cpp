/*
 * Checks what layout scripts lean on: pressing a button through its remote id, keeping parameter
 * sets in numbered slots, telling widgets about changes to the scanner's parameters, and printing
 * hotkey commands so that a layout can read them back. Results show up in plain local state, such
 * as a click counter, a use count or a string that callbacks append to. Registrations are expected
 * to end with their widgets, so destroying a widget is part of the checks.
 */
#include "script/script_module.h"

#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "script/button_id.h"
#include "script/hotkey_cmd_list.h"
#include "script/kvn_script.h"
#include "script/signal_widgets.h"

#include <gmock/gmock.h>
#include <thread>

TEST(kvn_script_remote_id_call, presses_the_button_of_that_id)
{
    int pressed = 0;
    const auto button = [&] {
        GtkWidget *widget = gtk_button_new();
        g_signal_connect_swapped(widget, "clicked", G_CALLBACK(+[](int *count) { ++*count; }), &pressed);
        return widget;
    };
    GtkWidget *first = button(), *second = button();
    kvn_script_remote_id_add("id", first);
    EXPECT_TRUE(kvn_script_remote_id_call("id"));
    EXPECT_EQ(pressed, 1);

    gui_call_begin();
    // The second press comes from another thread, whose gui_caller names the same widget that
    // gui_call_while was given. The count going from 1 to 2 shows that the click has happened by
    // the time the thread is joined.
    gui_call_while(first, [first] {
        std::thread([first] {
            const gui_caller its(first);
            EXPECT_TRUE(kvn_script_remote_id_call("id"));
        }).join();
    });
    EXPECT_EQ(pressed, 2);

    gtk_widget_set_sensitive(first, FALSE); // the user could not press it either
    EXPECT_FALSE(kvn_script_remote_id_call("id"));
    gtk_widget_destroy(first);
    EXPECT_FALSE(kvn_script_remote_id_call("id"));
    EXPECT_EQ(pressed, 2);

    kvn_script_remote_id_add("id", first = button());
    kvn_script_remote_id_add("id", second); // the same bar beside another page
    // Two buttons now share the id. The grey first one must not hide the second, so the count goes
    // to 3; with the first destroyed the second still answers, which makes 4.
    gtk_widget_set_sensitive(first, FALSE);
    EXPECT_TRUE(kvn_script_remote_id_call("id"));
    gtk_widget_destroy(first);
    EXPECT_TRUE(kvn_script_remote_id_call("id"));
    EXPECT_EQ(pressed, 4);
    EXPECT_NE(kvn_script_gen_button_id("x"), kvn_script_gen_button_id("x"));
}

TEST(script_module, keeps_what_is_open)
{
    const auto par = std::make_shared<drx_par>();
    script_module_set_drx_par(par, SLOT_SCAN_TOOL);
    script_module_set_drx_par(par, SLOT_COUNT);
    // One owner is this variable, the other the slot; a value kept under SLOT_COUNT as well would
    // make it 3.
    EXPECT_EQ(par.use_count(), 2);
    EXPECT_EQ(script_module_get_drx_par(SLOT_SCAN_TOOL), par);
    EXPECT_FALSE(script_module_get_drx_par(SLOT_MAIN));
    EXPECT_FALSE(script_module_get_drx_par(-1));
    kvn_script_deinit_module();
    EXPECT_EQ(par.use_count(), 1);
}

TEST(update_list, follows_the_scanner_parameters)
{
    const kvn_script_ptr script = kvn_script_new();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *widget = gtk_label_new(nullptr);
    gtk_container_add(GTK_CONTAINER(window), widget);
    std::string told;
    const auto add = [&](const char *group, const char *id) {
        kvn_script_update_id_add(*script, group, id, widget, [&told, id](int kinds, const char *value) {
            // One word for each update: the id, the kinds as a number, and the value if there is
            // one. So dpi16600 is dpi, kinds 16, value 600.
            told += id + std::to_string(kinds) + (value ? value : "") + ' ';
        });
    };
    const auto heard = [&] { return std::exchange(told, {}); };
    add(nullptr, "dpi");
    add("g", "duplex");
    add(nullptr, "unknown");

    script->par =
        drx_par_parse_mem("dpi: 300 [enum] 300 600\nduplex: off [enum] on off\n", false, DRX_PAR_SCAN);
    ASSERT_TRUE(drx_par_get_entry(*script->par, "duplex"));
    kvn_script_update_list_prepare_drx_par(*script);
    EXPECT_EQ(heard(), "dpi10 duplex10 ");
    drx_par_set_visible(*script->par, "dpi", false);
    drx_par_set_sensitive(*script->par, "duplex", false);
    kvn_script_update_list_drx_par_update(*script);
    // The kinds add up as bits: hiding dpi turns its 8 into 4, so 10 becomes 6, and making duplex
    // insensitive turns its 2 into 1, so 10 becomes 9.
    EXPECT_EQ(heard(), "dpi6 duplex9 ");

    kvn_script_update_list_set_drx_par(*script, "dpi:600+duplex:on");
    EXPECT_EQ(drx_par_get_entry(*script->par, "dpi")->value, "600");
    heard();
    kvn_script_update_list_set_drx_val(*script, 0, "dpi", "600");
    kvn_script_update_list_set_drx_val(*script, UPDATE_VALUE, "duplex", "on");
    kvn_script_update_list_set_drx_val(*script, 0, "unknown", "x");
    EXPECT_EQ(heard(), "dpi16600 duplex32on ");
    // Duplex was added under g, and of the two calls for it just one is heard: here a null group
    // does not stand for every group.
    kvn_script_update_id_list_do(*script, nullptr, "dpi", UPDATE_OFF);
    kvn_script_update_id_list_do(*script, nullptr, "duplex", UPDATE_OFF);
    kvn_script_update_id_list_do(*script, "g", "duplex", UPDATE_OFF);
    EXPECT_EQ(heard(), "dpi1 duplex1 ");

    const auto old = std::exchange(script->par, nullptr); // the scanner has gone
    drx_par_do_update(*old, DRX_PAR_CHECK_ALL);
    kvn_script_update_list_set_drx_val(*script, 0, "dpi", "600");
    gtk_widget_destroy(window);
    kvn_script_update_id_list_do(*script, nullptr, "dpi", UPDATE_OFF);
    EXPECT_EQ(heard(), "");
}

TEST(hotkey_cmd_list_print, reads_back_as_a_layout_script)
{
    const auto attributes = [](const std::vector<hotkey_cmd> &commands) {
        const std::string text =
            "version 1 no_check item button \"b\" {\n" + hotkey_cmd_list_print(commands) + "}";
        const kvn_script_ptr script = kvn_script_load_from_mem(text, "test");
        // Not ASSERT, which cannot be used in a function that returns a value; hence the check of
        // the pointer below.
        EXPECT_TRUE(script) << text;
        std::string all;
        if (script)
            for (const kvn_script_attr &attribute : script->root.children.at(0)->attributes)
                all += attribute.name + "=" + attribute.value + "|";
        return all;
    };
    EXPECT_EQ(attributes({}), "");
    EXPECT_EQ(attributes({{CMD_SIGNAL, "signal-stop", ""}}), "signal=signal-stop|");
    EXPECT_EQ(attributes({{CMD_SIGNAL, "signal-x", "a=\"1\""}}), "signal=signal-x|msg=a=\"1\"|");
    EXPECT_EQ(attributes({{CMD_SIGNAL, "signal-x", "a=\"1\""}, {CMD_OTHER, "wait", "scan_ready"}}),
              "signal=signal-state-job-ready-viewer|"
              "signal_prg=signal \"signal-x\" \"a=\\\"1\\\"\";wait scan_ready;|");
}
