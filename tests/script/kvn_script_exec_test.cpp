/*
 * Builds widgets from parsed scripts and checks the result through GTK itself: parents, packing,
 * sizes, hotkeys and pictures. Each test loads a script, runs its item "r" and finds the inner
 * widgets by their ids through the script, which forgets them when they are destroyed. A failed
 * build gives null and leaves its reasons in the errors of the script. Where a parent is passed,
 * destroying it cleans up; an outermost widget is released by the test.
 */
#include "commands/user_talk.h"
#include "dialog/clv_dialog.h"
#include "dialog/user.h"
#include "script/kvn_script.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;

namespace
{

GtkWidget *build(const kvn_script_ptr &script, GtkWidget *parent)
{
    user_talk_set({}); // errors would wait for somebody to read them
    return kvn_script_exec(*script, "r", parent);
}

} // namespace

TEST(kvn_script_exec, widgets_go_into_their_parents_as_the_script_says)
{
    const kvn_script_ptr script = kvn_script_load_from_mem(R"(item hbox "r" {
        item vbox "v" { add = "box"; expand = 1; padding = 010; }
        item toolbar "t" { item separator "s" { add = "tool_widget"; } }
        item scrolled "w" { item vbox "in" { add = "with_viewport"; } }
    })",
                                                           "test");
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget *box = build(script, window);
    ASSERT_TRUE(box) << testing::PrintToString(script->errors);
    EXPECT_EQ(gtk_widget_get_parent(box), window);

    gboolean expand, fill;
    guint padding;
    GtkPackType type;
    // Packing is asked from the box, which holds it for each child. The script sets expand and
    // leaves out fill, so fill must not follow expand.
    gtk_box_query_child_packing(GTK_BOX(box), kvn_script_search_widget_by_id(*script, "v"), &expand, &fill,
                                &padding, &type);
    EXPECT_TRUE(expand);
    EXPECT_FALSE(fill);
    // A leading zero makes the number octal, so 010 is 8.
    EXPECT_EQ(padding, 8u);
    // The way of adding puts a widget in between: tool_widget wraps the separator in a tool item,
    // and with_viewport sets the box into a viewport instead of straight into the scrolled window.
    EXPECT_TRUE(GTK_IS_TOOL_ITEM(gtk_widget_get_parent(kvn_script_search_widget_by_id(*script, "s"))));
    EXPECT_TRUE(GTK_IS_VIEWPORT(gtk_widget_get_parent(kvn_script_search_widget_by_id(*script, "in"))));

    gtk_widget_destroy(window);
    EXPECT_FALSE(kvn_script_search_widget_by_id(*script, "v")); // the script knows that they are gone
}

TEST(kvn_script_exec, what_cannot_be_built_is_told)
{
    // The first two rows share a text because one failure leaves two messages. Places are line and
    // column, with columns counted from 0: in the line " item nothere" the element name begins at
    // column 6, hence 2:6. An item without an id is told without one.
    const struct {
        const char *text, *error;
    } cases[] = {
        {"item vbox \"r\" { item nothere { } }", "exec: ERROR element >nothere< not found"},
        {"item vbox \"r\" { item nothere { } }", "exec: ERROR exec >nothere<"},
        {"item vbox \"r\" {\n item nothere \"x\" { } }", "see line 2:6: item nothere \"x\""},
        {"item vbox \"r\" {\n item cfg_entry { } }", "see line 2:6: item cfg_entry"},
        {"item vbox \"x\" { }", "no item >r< found"},
        {"item vbox \"r\" { add = \"box\"; }", "parent must be a BOX"},
        {"item vbox \"r\" { add = \"tool_insert\"; }", "parent must be a TOOLBAR"},
        {"item vbox \"r\" { item frame { item vbox { } item vbox { } } }", "holds a widget already"},
    };
    for (const auto &row : cases) {
        const kvn_script_ptr script = kvn_script_load_from_mem(row.text, "test");
        // A window is neither a box nor a toolbar, which is what the rows with add rely on.
        GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        // One child that fails makes the whole build fail, so no half-built widget comes back.
        EXPECT_FALSE(build(script, window)) << row.text;
        EXPECT_THAT(script->errors, Contains(HasSubstr(row.error))) << row.text;
        gtk_widget_destroy(window);
    }
}

TEST(kvn_script_exec, a_window_can_be_built_again)
{
    const kvn_script_ptr script = kvn_script_load_from_mem(
        "item top \"r\" { init_accel_group = 1; item button { hotkey_enable = 0; key = 65; } }", "test");
    // The second round shows that destroying the first window has left nothing behind in the
    // script: its accel group is gone and a new one is made.
    for (int i = 0; i < 2; ++i) {
        GtkWidget *window = build(script, nullptr);
        ASSERT_TRUE(window);
        EXPECT_TRUE(script->accel_group);
        gtk_widget_destroy(window);
        EXPECT_FALSE(script->accel_group);
    }
}

TEST(kvn_script_exec, an_outermost_widget_is_placed_by_the_caller)
{
    const kvn_script_ptr script = kvn_script_load_from_mem("item vbox \"r\" { top = 3; }", "test");
    GtkWidget *box = build(script, nullptr);
    ASSERT_TRUE(box);
    EXPECT_FALSE(gtk_widget_get_parent(box));
    // The value of top is handed on in the script, where the caller can read it when placing the
    // widget.
    EXPECT_EQ(script->top, 3);
    g_object_unref(g_object_ref_sink(box));
}

TEST(kvn_script_exec, a_dialog_holds_what_stands_in_it)
{
    const kvn_script_ptr script = kvn_script_load_from_mem(
        "item dialog \"r\" { title = \"Scan\"; allow_grow = 0; allow_shrink = 0; item vbox \"in\" { } }",
        "test");
    GtkWidget *dialog = build(script, nullptr);
    ASSERT_TRUE(dialog) << testing::PrintToString(script->errors);
    // The child belongs in the user area, not directly in the dialog.
    EXPECT_EQ(gtk_widget_get_parent(kvn_script_search_widget_by_id(*script, "in")),
              clv_dialog_get_user_area(dialog));
    EXPECT_FALSE(gtk_window_get_resizable(GTK_WINDOW(dialog)));
    EXPECT_TRUE(script->own_window);
    gtk_widget_destroy(dialog);
}

// X has a name of its own for Ctrl+Alt with the plus of the number pad, and may keep it.
TEST(kvn_script_exec, hotkeys_work_with_all_modifiers)
{
    // The first two buttons share the key q (0x71), so the modifier alone decides between them.
    // The third is bound to the plus of the number pad.
    const kvn_script_ptr script = kvn_script_load_from_mem(R"(item hbox "r" {
        item button "plain" { hotkey_enable = 0; key = 0x71; }
        item button "alt-gr" { hotkey_enable = 0; key = 0x71; modifier = MOD_TYP_ALT_GR; }
        item button "ctrl-alt" { hotkey_enable = 0; key = 0xffab; modifier = MOD_TYP_CTRL_ALT; }
    })",
                                                           "test");
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    // The script does not ask for an accel group, so the test supplies one. It has to be there
    // before the build, where the buttons get their hotkeys.
    script->accel_group = gtk_accel_group_new();
    gtk_window_add_accel_group(GTK_WINDOW(window), script->accel_group);
    ASSERT_TRUE(build(script, window));
    gtk_widget_show_all(window);
    std::string pressed;
    // The id is captured by value because the loop variable changes, while the handlers share one
    // string for the answer.
    for (const char *id : {"plain", "alt-gr", "ctrl-alt"})
        on_signal(kvn_script_search_widget_by_id(*script, id), "clicked", [&, id] { pressed = id; });
    // AltGr arrives as MOD5. The last two rows must reach the same button: one has the name that X
    // puts in place of the number pad's plus, the other the plus of the main keys, which needs
    // Shift.
    constexpr struct {
        guint key, modifiers;
        const char *wanted;
    } KEYS[] = {{GDK_KEY_q, 0, "plain"},
                {GDK_KEY_q, GDK_MOD5_MASK, "alt-gr"},
                {GDK_KEY_Next_VMode, GDK_CONTROL_MASK | GDK_MOD1_MASK, "ctrl-alt"},
                {GDK_KEY_plus, GDK_CONTROL_MASK | GDK_MOD1_MASK | GDK_SHIFT_MASK, "ctrl-alt"}};
    for (const auto &[key, modifiers, wanted] : KEYS) {
        press(window, key, modifiers | GDK_MOD2_MASK); // Num Lock is on
        // GTK lets an activated button look pressed for a moment before it emits clicked. Clearing
        // after the key press therefore loses nothing, and the main loop has to run until the
        // handler has answered.
        for (pressed.clear(); pressed.empty();)
            gtk_main_iteration();
        EXPECT_EQ(pressed, wanted);
    }
    gtk_widget_destroy(window);
}

TEST(kvn_script_exec, absurd_sizes_do_no_harm)
{
    // Packing takes its padding as an unsigned number, so -1 passed on as it stands would become
    // about four thousand million pixels. The width of the image is close to the lowest int, where
    // further arithmetic could overflow.
    const kvn_script_ptr script = kvn_script_load_from_mem(R"(item hbox "r" { spacing = -5;
        item label { add = "box"; padding = -1; text = "a"; }
        item button { image = "red"; image_w = -2147483647; } })",
                                                           "test");
    const temp_folder folder;
    // The picture must exist, or the build would not get as far as scaling it.
    folder.file("red.svg", "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"8\" height=\"8\"/>");
    script->image_directory = folder.path();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    ASSERT_TRUE(build(script, window));
    GtkRequisition size;
    gtk_widget_size_request(window, &size);
    EXPECT_LT(size.width, 1000);
    gtk_widget_destroy(window);
}

TEST(kvn_script_exec, a_picture_comes_from_the_folder_of_the_script)
{
    const temp_folder folder;
    // Twice as wide as high, so that a height worked out from the width can be told from one that
    // is merely copied.
    GdkPixbuf *made = gdk_pixbuf_new(GDK_COLORSPACE_RGB, TRUE, 8, 40, 20);
    gdk_pixbuf_fill(made, 0xff0000ff);
    gdk_pixbuf_save(made, (folder / "red.png").c_str(), "png", nullptr, nullptr);
    g_object_unref(made);
    folder.file("broken.png", "no picture");

    const kvn_script_ptr script = kvn_script_new();
    script->image_directory = folder.path();
    // Both values leave the height open, and it follows from the proportions: 20 wide out of 40
    // halves the height of 20 to 10.
    for (int height : {-1, 0}) {
        GtkWidget *image = kvn_script_image_new_from_file(script.get(), "red", 20, height);
        ASSERT_TRUE(image) << height;
        EXPECT_EQ(gdk_pixbuf_get_height(gtk_image_get_pixbuf(GTK_IMAGE(image))), 10);
        g_object_unref(g_object_ref_sink(image));
    }
    // A file that is no picture, a name without a file and an empty name all give null instead of
    // a placeholder.
    for (const char *none : {"broken", "blue", ""})
        EXPECT_FALSE(kvn_script_image_new_from_file(script.get(), none, 20, -1)) << none;
}
