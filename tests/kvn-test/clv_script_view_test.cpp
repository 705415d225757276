/*
 * Tests the script editor the way a user works with it: rows are selected, fields filled, menus
 * opened and elements dragged, then the layout is saved and read back from its file. A shared
 * fixture holds the window with the editor, its tree of items and its list of elements, and finds
 * fields by the name of their attribute. The last tests need no editor: they check the shipped
 * prototypes against the known elements and layouts, and the names of key modifiers.
 */
#include "clv_script_view.h"

#include "clv_script_attr.h"
#include "dialog/user.h"
#include "platform/data_path.h"
#include "platform/gui_call.h"
#include "script/elements.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

#include <cstdlib>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// Holds an attribute and an element that are made up, a hexadecimal number, escaped quotes and
// both kinds of call, all of which must survive editing. In the tree, row 0 stands for the script
// itself, 0:0 for the top item, 0:0:0 for the vbox, 0:0:0:0 for the button and 0:0:0:1 for the
// strange item.
constexpr char LAYOUT[] = R"(version 1
variable "kvn-cfg-t" "settings";
group = "main";
item top "main" {
  default_destroy = 1;
  title = lang_get("source", "main", "A title");
  item vbox "all" {
    spacing = 0x10;
    unheard_of = 1.5;
    item button "one" { label = "Plain"; tooltip = get_env("HOME"); key = 65; msg = "a\"b\\c"; }
    item strange "two" { anything = "x"; }
  }
}
)";

// Gives the script as the program prints it, so that two files compare by content and not by
// spacing. A file that does not load gives an empty string.
std::string printed(const std::string &path)
{
    const kvn_script_ptr script = kvn_script_load_from_file(path.c_str());
    char *text = nullptr;
    size_t size = 0;
    FILE *out = open_memstream(&text, &size);
    if (script)
        kvn_script_print_script(*script, out);
    // The stream sets text and size for good only when it is closed, so this comes before they are
    // used. The buffer is then ours to free.
    fclose(out);
    const std::string result(text, size);
    free(text);
    return result;
}

class script_view : public testing::Test
{
protected:
    script_view()
    {
        gtk_container_add(GTK_CONTAINER(window), view);
        gtk_window_set_default_size(GTK_WINDOW(window), 1200, 700);
        clv_script_view_set_prototype_file(view, data_path("scripte/prototypes.scr-inc").c_str());
        gtk_widget_show(window);
        // The editor has two tables, and the order in which they are found tells them apart: first
        // the tree of items, then the list of elements.
        const auto tables = find_all(view, GTK_TYPE_TREE_VIEW);
        tree = GTK_TREE_VIEW(tables.at(0));
        list = GTK_TREE_VIEW(tables.at(1));
    }
    ~script_view() override { gtk_widget_destroy(window); }

    void select(GtkTreeView *table, const char *path)
    {
        GtkTreePath *row = gtk_tree_path_new_from_string(path);
        gtk_tree_view_set_cursor(table, row, nullptr, FALSE);
        gtk_tree_path_free(row);
    }
    void select_element(const char *name)
    {
        const auto names = table_column(list, 0);
        // The index in the name column is also the path of the row. An unknown name gives the
        // index after the last row.
        const auto place = std::ranges::find(names, name) - names.begin();
        select(list, std::to_string(place).c_str());
    }
    GtkWidget *row_of(const char *attribute)
    {
        // The label of an attribute and its fields share a parent, so the tests look for the
        // fields below that parent. It is null if the selected item does not show the attribute.
        GtkWidget *label = find_label(view, attribute);
        return label ? gtk_widget_get_parent(label) : nullptr;
    }
    void press_button(const char *label) { gtk_button_clicked(GTK_BUTTON(find_button(view, label))); }
    void choose_from_menu(const char *label)
    {
        gboolean done;
        g_signal_emit_by_name(tree, "popup-menu", &done);
        GtkWidget *entry = nullptr;
        // A popup menu lives in a toplevel window of its own and not below the editor, so all
        // toplevels are searched. The label needs to match only in part.
        GList *windows = gtk_window_list_toplevels();
        for (GList *one = windows; one && !entry; one = one->next)
            entry = find_widget(GTK_WIDGET(one->data), [&](GtkWidget *item) {
                return GTK_IS_MENU_ITEM(item) && strstr(gtk_menu_item_get_label(GTK_MENU_ITEM(item)), label);
            });
        g_list_free(windows);
        ASSERT_TRUE(entry) << label;
        gtk_menu_item_activate(GTK_MENU_ITEM(entry));
        // Activating the entry directly runs its action but leaves the menu open, so it is closed
        // by hand.
        gtk_menu_shell_deactivate(GTK_MENU_SHELL(gtk_widget_get_parent(entry)));
    }

    // Drags the element that is selected in the list onto the middle of a row.
    void drop_element(const char *path)
    {
        GtkTreePath *row = gtk_tree_path_new_from_string(path);
        GdkRectangle area;
        int x, y;
        gtk_tree_view_get_background_area(tree, row, gtk_tree_view_get_column(tree, 0), &area);
        // The area is relative to the part of the table that holds the rows, while the drop signal
        // counts from the corner of the widget, which includes the header.
        gtk_tree_view_convert_bin_window_to_widget_coords(tree, area.x + area.width / 2,
                                                          area.y + area.height / 2, &x, &y);
        gtk_tree_path_free(row);
        GdkDragContext *const drag = gdk_drag_context_new();
        drag->protocol = GDK_DRAG_PROTO_LOCAL;
        // This runs before the tree view's default handler and stops the signal there, as that
        // handler would want to set an icon on a drag that GTK did not start.
        g_signal_connect(list, "drag-begin", G_CALLBACK(+[](GtkWidget *from) {
                             g_signal_stop_emission_by_name(from, "drag-begin");
                         }),
                         nullptr);
        g_signal_emit_by_name(list, "drag-begin", drag);
        gboolean done;
        g_signal_emit_by_name(tree, "drag-drop", drag, x, y, 0, &done);
        g_object_unref(drag);
    }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *view = clv_script_view_new();
    GtkTreeView *tree, *list;
    // Destroyed after the destructor's body has run, so the window is gone before the folder.
    temp_folder folder;
};

} // namespace

TEST_F(script_view, looking_at_a_script_changes_nothing)
{
    const std::string path = folder.file("a.kvn-scr", LAYOUT), before = printed(path);
    ASSERT_TRUE(clv_script_view_set_file(view, path.c_str()));
    // The walk ends with a step back, so that the last item is left as well as looked at.
    for (const char *row : {"0", "0:0", "0:0:0", "0:0:0:0", "0:0:0:1", "0:0"})
        select(tree, row);
    EXPECT_TRUE(clv_script_view_may_close(view));
    press_button("Save");
    EXPECT_EQ(printed(path), before);
    // The text is checked too, because calls have to be saved as calls and not as the values they
    // give.
    EXPECT_THAT(read_text(path), testing::AllOf(HasSubstr("get_env(\"HOME\")"), HasSubstr("variable"),
                                                HasSubstr("lang_get(\"source\", \"main\", \"A title\")")));
}

TEST_F(script_view, edits_attributes_of_all_kinds)
{
    const std::string path = folder.file("a.kvn-scr", LAYOUT);
    clv_script_view_set_file(view, path.c_str());
    const auto type = [&](const char *attribute, const char *text, size_t entry = 0) {
        gtk_entry_set_text(GTK_ENTRY(find_all(row_of(attribute), GTK_TYPE_ENTRY).at(entry)), text);
    };
    select(tree, "0:0:0:0");
    // A text that can be translated has three entries: source, name and the text itself. With only
    // the third one filled it is saved as a plain string.
    type("label", "Other", 2);
    type("tooltip", "USER");
    type("msg", "");
    type("signal", "signal-stop");
    press(window, GDK_KEY_Tab);
    GtkWidget *key = find_all(row_of("key"), GTK_TYPE_ENTRY).at(0);
    gtk_widget_grab_focus(key);
    // The field takes the key itself: it shows the name F5 but saves the key value, 65474.
    press(window, GDK_KEY_F5);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(key)), "F5");
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(find_all(row_of("expand"), GTK_TYPE_CHECK_BUTTON).at(0)),
                                 TRUE);
    select(tree, "0:0:0");
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(find_all(row_of("unheard_of"), GTK_TYPE_SPIN_BUTTON).at(0)),
                              2.25);
    select(tree, "0:0");
    type("title", ""); // the file stands for a source that is not named
    press_button("Save");
    const std::string text = read_text(path);
    for (const char *line :
         {"title = lang_get(\"a.kvn-scr\", \"main\"", "label = \"Other\"", "tooltip = get_env(\"USER\")",
          "signal = \"signal-stop\"", "key = 65474", "expand = 1", "unheard_of = 2.2500"})
        EXPECT_THAT(text, HasSubstr(line));
    // An attribute whose text was emptied is left out of the file.
    EXPECT_THAT(text, testing::Not(HasSubstr("msg")));
}

TEST_F(script_view, the_wheel_scrolls_past_numbers)
{
    // The window is made so low that the attributes no longer fit and their panel gets a scroll
    // bar.
    gtk_window_resize(GTK_WINDOW(window), 1200, 340);
    clv_script_view_set_file(view, folder.file("a.kvn-scr", LAYOUT).c_str());
    select(tree, "0:0:0:0");
    GtkWidget *number = find_all(row_of("padding"), GTK_TYPE_SPIN_BUTTON).at(0),
              *panel = gtk_widget_get_ancestor(number, GTK_TYPE_SCROLLED_WINDOW);
    ASSERT_TRUE(wait_until([bar = gtk_scrolled_window_get_vscrollbar(GTK_SCROLLED_WINDOW(panel))] {
        return gtk_widget_get_visible(bar) && gtk_widget_get_mapped(bar);
    }));
    GdkEvent *event = gdk_event_new(GDK_SCROLL);
    // Freeing the event drops a reference to its window, so it needs one of its own.
    event->scroll.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(number)));
    event->scroll.direction = GDK_SCROLL_DOWN;
    // Propagation starts at the number and goes up through its parents until one of them handles
    // the event. One step down and two up do not cancel out, so a number that took them would not
    // end at 0.
    gtk_propagate_event(number, event);
    event->scroll.direction = GDK_SCROLL_UP;
    gtk_propagate_event(number, event);
    gtk_propagate_event(number, event);
    gdk_event_free(event);
    EXPECT_EQ(gtk_spin_button_get_value(GTK_SPIN_BUTTON(number)), 0);
    EXPECT_TRUE(clv_script_view_may_close(view));
}

TEST_F(script_view, items_come_and_go)
{
    const std::string path = folder / "new.kvn-scr";
    EXPECT_TRUE(clv_script_view_set_file(view, path.c_str()));
    // A file that does not exist yet opens with a top item, at 0:0.
    select(tree, "0:0");
    select_element("hbox");
    // These steps rely on a new item becoming the selected one: the button goes into the hbox, the
    // label before the button, and Remove takes the vbox away again. That leaves label and button.
    choose_from_menu("Append child");
    select_element("button");
    choose_from_menu("Append child");
    select_element("label");
    choose_from_menu("Prepend sibling");
    select_element("vbox");
    choose_from_menu("Append sibling");
    choose_from_menu("Remove");
    press_button("Save");
    const kvn_script_ptr script = kvn_script_load_from_file(path.c_str());
    ASSERT_TRUE(script);
    const auto &row = *script->root.children.at(0)->children.at(0);
    EXPECT_EQ(row.element, "hbox");
    ASSERT_EQ(row.children.size(), 2U);
    EXPECT_EQ(row.children[0]->element + row.children[1]->element, "labelbutton");
}

TEST_F(script_view, a_new_item_is_dropped_before_another_one)
{
    const std::string path = folder.file("a.kvn-scr", LAYOUT);
    clv_script_view_set_file(view, path.c_str());
    select_element("label");
    drop_element("0:0:0:0");
    // Has to be in place before the drop, which brings up the message.
    const user reads([](GtkWidget *box) {
        EXPECT_TRUE(find_label(box, "INFO: new item can't be root"));
        press(box, GDK_KEY_Return);
    });
    drop_element("0");
    press_button("Save");
    const kvn_script_ptr script = kvn_script_load_from_file(path.c_str());
    ASSERT_TRUE(script);
    // The refused drop on row 0 has added nothing beside the top item.
    EXPECT_EQ(script->root.children.size(), 1U);
    const auto &items = script->root.children.at(0)->children.at(0)->children;
    EXPECT_EQ(items.at(0)->element + items.at(1)->element, "labelbutton");
}

TEST_F(script_view, what_did_not_load_or_was_not_saved_is_not_lost)
{
    const std::string bad = folder.file("bad.kvn-scr", "item top { title = ; }"),
                      path = folder.file("a.kvn-scr", LAYOUT);
    const auto reads = [](GtkWidget *box) { press(box, GDK_KEY_Return); };
    {
        const user told(reads);
        EXPECT_FALSE(clv_script_view_set_file(view, bad.c_str()));
    }
    {
        const user told(reads);
        // After a failed load there is nothing to save, so this brings a message and the damaged
        // file keeps its text.
        press_button("Save");
    }
    EXPECT_EQ(read_text(bad), "item top { title = ; }");

    clv_script_view_set_file(view, path.c_str());
    select(tree, "0:0:0");
    choose_from_menu("Remove");
    // Answering No to the question about unsaved changes keeps the editor open.
    const user keeps([](GtkWidget *box) { gtk_button_clicked(GTK_BUTTON(find_button(box, "No"))); });
    EXPECT_FALSE(clv_script_view_may_close(view));
}

TEST_F(script_view, a_tried_layout_leaves_the_program_running)
{
    clv_script_view_set_file(view, (folder / "new.kvn-scr").c_str()); // it ends the program with its window
    bool over = false;
    // Runs once the main loop below has started, so the layout is tried from inside a running
    // program.
    gui_post([this] {
        const user closes([](GtkWidget *tried) {
            EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(tried)), "Kvn Script Test");
            gtk_widget_destroy(tried);
        });
        press_button("Run script");
    });
    // If closing the tried window ended the outer loop as well, gtk_main would return before this
    // timer fires and over would still be false.
    g_timeout_add(
        500,
        [](gpointer data) -> gboolean {
            *static_cast<bool *>(data) = true;
            gtk_main_quit();
            return FALSE;
        },
        &over);
    gtk_main();
    EXPECT_TRUE(over);
}

TEST(prototypes, know_every_element_and_every_layout_that_ships)
{
    const std::string path = data_path("scripte/prototypes.scr-inc");
    const kvn_script_ptr prototypes = kvn_script_load_from_file(path.c_str());
    ASSERT_TRUE(prototypes);
    for (const std::string_view name : kvn_script_element_names())
        EXPECT_TRUE(kvn_script_search_prototype(prototypes->prototypes, std::string(name).c_str())) << name;
    // The other direction: a prototype must belong to an element that exists, and must explain it.
    for (const auto &element : prototypes->prototypes.children) {
        EXPECT_TRUE(kvn_script_search_element(element->id)) << element->id;
        EXPECT_TRUE(kvn_script_get_str(*element, "help")) << element->id;
    }
    for (const auto &file : std::filesystem::recursive_directory_iterator(data_path("scripte"))) {
        if (file.path().extension() != ".kvn-scr")
            continue;
        std::vector<std::string> errors;
        // The layout is loaded into the prototypes, so each file gets a freshly loaded set and
        // finds nothing of the layout before it.
        kvn_script_load_from_file(file.path().c_str(),
                                  {.check = true, .into = kvn_script_load_from_file(path.c_str())}, &errors);
        EXPECT_THAT(errors, ElementsAre()) << file.path();
    }
}

TEST(script_attr, names_of_modifiers)
{
    EXPECT_EQ(script_modifier_gen_modifier(0), "");
    // 0x0d is 8 + 4 + 1, which GDK uses for Alt, Control and Shift. The names come in a fixed
    // order, not in that of the bits.
    EXPECT_EQ(script_modifier_gen_modifier(0x0d), "Ctrl+Alt+Shift+");
}
