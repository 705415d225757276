/*
 * Opens the index browser on a list of one variable, lets a user act in it, and checks what it
 * hands back: a script item that describes a field for the variable, or nothing. Both tests go
 * through picked(), which runs the dialog and compares its result, 0 after a choice and 1 after
 * "Cancel".
 */
#include "editors/clv_index_browser.h"

#include "dialog/user.h"
#include "editors/clv_index_list_panel.h"

#include <gtest/gtest.h>

namespace
{

clv_index_entry entry(const char *name, int index_typ, int element, int storage_class)
{
    clv_index_entry made;
    made.func = made.var = name;
    made.prompt = std::string("The ") + name;
    made.help = "About it";
    made.wise = INDEX_FOR_ALL;
    made.index_typ = index_typ;
    made.data_typ = INDEX_INT;
    made.element = element;
    made.storage_class = storage_class;
    made.access = 6;
    return made;
}

// What a user gets who opens the browser and does this.
std::unique_ptr<kvn_script_item> picked(const clv_index_entry &variable, int result,
                                        const std::function<void(GtkWidget *window)> &act)
{
    GtkWidget *browser = clv_index_browser_new();
    clv_index_browser_set_list(browser, std::make_shared<clv_index_list>(clv_index_list{variable}), 1);
    // clv_dialog_run returns only when the dialog has ended, so the user has to be there before.
    // The item is fetched while the browser still exists, and the caller owns it.
    const user user(act);
    EXPECT_EQ(clv_dialog_run(browser), result);
    auto item = clv_index_browser_get_script_item(browser);
    gtk_widget_destroy(browser);
    return item;
}

void double_click(GtkWidget *window) // on the first row
{
    GtkTreeView *view =
        GTK_TREE_VIEW(find_widget(window, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); }));
    GtkTreePath *first = gtk_tree_path_new_first();
    // The cursor selects the row; the activation then emits the signal that a double click does.
    gtk_tree_view_set_cursor(view, first, nullptr, FALSE);
    gtk_tree_view_row_activated(view, first, gtk_tree_view_get_column(view, 0));
    gtk_tree_path_free(first);
}

} // namespace

TEST(clv_index_browser, gives_the_field_of_the_variable_picked)
{
    // The page variable becomes a counter with a group, the job variable a combo box of type int
    // without one. nullptr stands for an attribute that the item must not have, so that reading it
    // gives the fallback "-".
    static constexpr struct {
        int index_typ, element, storage_class;
        const char *kind, *typ, *group_on, *group;
    } CASES[] = {
        {INDEX_PAGE, 6, 3, "cfg_counter", "counter", "local", "evolving"},
        {INDEX_JOB, 3, 1, "cfg_combo", "int", nullptr, nullptr},
    };
    for (const auto &one : CASES) {
        const auto item =
            picked(entry("chapter", one.index_typ, one.element, one.storage_class), 0, double_click);
        ASSERT_TRUE(item);
        EXPECT_EQ(item->id, "The chapter");
        EXPECT_EQ(item->element, one.kind);
        const auto text = [&](const char *name) { return kvn_script_get_str(*item, name, "-"); };
        EXPECT_STREQ(text("label"), "The chapter");
        EXPECT_STREQ(text("var"), "chapter");
        EXPECT_STREQ(text("help"), "About it");
        EXPECT_STREQ(text("typ"), one.typ);
        EXPECT_STREQ(text("group_on"), one.group_on ? one.group_on : "-");
        EXPECT_STREQ(text("group"), one.group ? one.group : "-");
        // No case expects -1, so an attribute that is absent cannot pass.
        EXPECT_EQ(kvn_script_get_int(*item, "element", -1), one.element);
        EXPECT_EQ(kvn_script_get_int(*item, "data_typ", -1), INDEX_INT);
        EXPECT_EQ(kvn_script_get_int(*item, "access", -1), 6);
        EXPECT_EQ(kvn_script_get_int(*item, "storage_class", -1), one.storage_class);
        EXPECT_EQ(kvn_script_get_int(*item, "declare", -1), 1);
    }
}

TEST(clv_index_browser, gives_nothing_when_nothing_is_picked)
{
    EXPECT_FALSE(picked(entry("a", INDEX_JOB, 1, 1), 1, [](GtkWidget *window) {
        EXPECT_FALSE(gtk_widget_is_sensitive(find_button(window, "Select")));
        // The signal can come although no row is selected and "Select" is disabled. It must not
        // count as a choice: the dialog still ends with 1, and there is no item.
        g_signal_emit_by_name( // from the menu
            find_widget(window, [](GtkWidget *one) { return CLV_IS_INDEX_LIST(one); }), "index-list-select");
        gtk_button_clicked(GTK_BUTTON(find_button(window, "Cancel")));
    }));
}
