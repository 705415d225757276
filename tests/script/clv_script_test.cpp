/*
 * Checks the widget that shows a script: what it displays for good and bad input, how long it
 * keeps the script, and how parameters show or hide its parts. Scripts come from memory or from
 * files in a temporary folder, and the tests judge them by the label texts, the visibility of a
 * button or the life of the script object. A widget that is put into a window goes with that
 * window; one without a parent has to be released by the test itself.
 */
#include "script/clv_script.h"

#include "commands/user_talk.h"
#include "config/kvn_env.h"
#include "dialog/user.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{

// All that labels say in the widget.
std::string texts(GtkWidget *widget)
{
    // Descends through all containers; gtk_container_forall also visits internal children, which
    // gtk_container_foreach would leave out. Each child adds a newline even when it has no text,
    // so an empty result means that there is no child at all.
    std::string out;
    if (GTK_IS_LABEL(widget))
        out += gtk_label_get_text(GTK_LABEL(widget));
    else if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(
            GTK_CONTAINER(widget),
            [](GtkWidget *child, gpointer all) { *static_cast<std::string *>(all) += texts(child) + "\n"; },
            &out);
    return out;
}

} // namespace

TEST(clv_script, shows_the_script_or_why_it_cannot)
{
    user_talk_set({}); // errors would wait for somebody to read them
    const temp_folder folder;
    const std::string good = folder.file("good", "item vbox \"r\" { item label { text = \"Hello\"; } }"),
                      bad = folder.file("bad", "item vbox \"r\" {\n a = 1;\n)\n}"),
                      unknown = folder.file("unknown", "item nothere \"r\" { }");
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget *script = clv_script_from_file(good.c_str(), nullptr, "r", nullptr);
    gtk_container_add(GTK_CONTAINER(window), script);
    EXPECT_THAT(texts(script), HasSubstr("Hello"));

    clv_script_set_file(script, nullptr, bad.c_str(), "r");
    EXPECT_THAT(texts(script), HasSubstr("ERROR parse script file >" + bad + "<"));
    // After a failed parse the widget holds no script, not even the good one it showed before.
    EXPECT_FALSE(clv_script_get_script(script));
    // This text parses well and fails when its element is built, so the message comes from a later
    // step than the one before.
    clv_script_set_file(script, nullptr, unknown.c_str(), "r");
    EXPECT_THAT(texts(script), HasSubstr("element >nothere< not found"));
    // Without a file the widget becomes empty: even a blank label would leave a newline in the
    // text.
    clv_script_set_file(script, nullptr, nullptr, nullptr);
    EXPECT_EQ(texts(script), "");
    gtk_widget_destroy(window);
}

TEST(clv_script, an_item_that_leaves_its_place_to_the_caller_is_placed)
{
    // The widget gets no parent here, so the test takes over the floating reference and drops it
    // after the destroy at the end.
    GtkWidget *shown = GTK_WIDGET(g_object_ref_sink(clv_script_from_mem(
        "item vbox \"r\" { top = 1; item label \"l\" { text = \"Hello\"; } }", nullptr, "r", nullptr)));
    // The attribute top leaves the placing to the caller, which here is the script widget; one
    // child shows that it has put the box into itself.
    GList *children = gtk_container_get_children(GTK_CONTAINER(shown));
    EXPECT_EQ(g_list_length(children), 1u);
    g_list_free(children);
    gtk_widget_destroy(shown);
    g_object_unref(shown);
}

TEST(clv_script, the_script_goes_with_its_widgets)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget *widget = clv_script_from_mem(R"(
variable "gtk-widget-t" "box";
item vbox "r" {
  item radio_button { group = "g"; label = "One"; signal = "signal-one"; }
  item radio_button { group = "g"; label = "Two"; signal = "signal-two"; }
  item cfg_box { cfg_box = "box"; }
})",
                                            nullptr, "r", nullptr);
    gtk_container_add(GTK_CONTAINER(window), widget);
    // A weak pointer, so that the test does not keep the script alive itself. Each lock() below
    // gives a reference that ends with its statement.
    const std::weak_ptr<kvn_script> script = clv_script_get_script(widget);
    ASSERT_TRUE(script.lock());
    EXPECT_TRUE(script.lock()->errors.empty()) << testing::PrintToString(script.lock()->errors);
    gtk_widget_destroy(window);
    // The last reference may go later than the destroy call, so this waits for it instead of
    // looking once.
    EXPECT_TRUE(wait_until([&script] { return script.expired(); }));
}

TEST(clv_script, widgets_follow_the_rules_between_its_parameters)
{
    // The parameter format starts as jpeg, and the rule shows compression for tiff alone, so the
    // button tied to it by update_list_id starts hidden. Setting format:tiff must show it and
    // format:jpeg hide it again, without building the widget anew.
    GtkWidget *widget = clv_script_from_mem(R"(item vbox "r" {
  item check_update_list {
    check_par = "format: jpeg [enum] tiff jpeg\n" "compression: g4 [enum] g4 lzw\n";
    check_prg = "version 2 if (format == tiff) { show compression } else { hide compression }";
  }
  item button "b" { label = "Compression"; update_list_id = "compression"; }
})",
                                            nullptr, "r", nullptr);
    GtkWidget *button = kvn_script_search_widget_by_id(*clv_script_get_script(widget), "b");
    EXPECT_FALSE(gtk_widget_get_visible(button));
    clv_script_set_drx_par(widget, "format:tiff");
    EXPECT_TRUE(gtk_widget_get_visible(button));
    clv_script_set_drx_par(widget, "format:jpeg");
    EXPECT_FALSE(gtk_widget_get_visible(button));
    // Nobody has taken the floating reference, so it is sunk and dropped here to free the widget.
    g_object_unref(g_object_ref_sink(widget));
}

TEST(clv_script, a_script_may_hold_others_but_not_itself)
{
    user_talk_set({}); // errors would wait for somebody to read them
    const temp_folder folder;
    folder.file("outer.kvn-scr",
                "item vbox \"outer\" { item script_container { script = \"inner\"; root = \"here\"; } }");
    // This script contains itself, so building it would never end if the nesting were not stopped.
    // The outer script must still show the text of the first inner level.
    folder.file("inner.kvn-scr", "item vbox \"here\" { item label { text = \"Inside\"; }"
                                 " item script_container { script = \"inner\"; root = \"here\"; } }");
    // The containers name their script without folder or ending, and it is looked for in the
    // active view, which must be set before the build.
    KVN_ENV.view.active = folder.path();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget *script = clv_script_from_file((folder / "outer.kvn-scr").c_str(), nullptr, "outer", nullptr);
    gtk_container_add(GTK_CONTAINER(window), script);
    EXPECT_THAT(texts(script), HasSubstr("Inside"));
    gtk_widget_destroy(window);
}
