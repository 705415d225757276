#include "editors/clv_index_list_panel.h"

#include "dialog/user.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

clv_index_entry variable(const char *name, const char *prompt, unsigned wise, int data_typ = INDEX_STRING)
{
    clv_index_entry entry;
    entry.func = entry.var = name;
    entry.prompt = prompt;
    entry.help = std::string("About ") + name;
    entry.wise = wise;
    entry.data_typ = data_typ;
    entry.index_typ = INDEX_JOB;
    return entry;
}

struct clv_index_list_panel : testing::Test {
    clv_index_list_panel()
    {
        g_object_ref(window);
        gtk_container_add(GTK_CONTAINER(window), panel);
        gtk_widget_show_all(window);
    }
    ~clv_index_list_panel() override
    {
        gtk_widget_destroy(window);
        g_object_unref(window);
    }

    void show(clv_index_list list, unsigned wise = INDEX_FOR_ALL)
    {
        clv_index_list_set_wise(panel, wise);
        clv_index_list_set_list(panel, std::make_shared<clv_index_list>(std::move(list)));
    }
    std::vector<std::string> variables() const { return table_column(view(), 2); }
    void select(int place) const
    {
        GtkTreePath *path = gtk_tree_path_new_from_indices(place, -1);
        gtk_tree_view_set_cursor(view(), path, nullptr, FALSE);
        gtk_tree_path_free(path);
    }
    // What the keyboard's menu key brings; '|' is a separator.
    std::string menu() const
    {
        gboolean handled;
        g_signal_emit_by_name(view(), "popup-menu", &handled);
        std::string texts;
        GList *menus = gtk_menu_get_for_attach_widget(GTK_WIDGET(view()));
        if (!menus)
            return texts;
        gtk_container_foreach(
            GTK_CONTAINER(menus->data),
            [](GtkWidget *item, gpointer all) {
                const char *label =
                    GTK_IS_SEPARATOR_MENU_ITEM(item) ? "|" : gtk_menu_item_get_label(GTK_MENU_ITEM(item));
                *static_cast<std::string *>(all) += std::string(label) + ' ';
            },
            &texts);
        gtk_menu_shell_cancel(GTK_MENU_SHELL(menus->data));
        return texts;
    }
    GtkTreeView *view() const { return GTK_TREE_VIEW(clv_index_list_get_view(panel)); }
    GtkEntry *entry(int number) const // 0: the search, 1: what is typed in place of a variable
    {
        return GTK_ENTRY(
            find_widget(window, [&number](GtkWidget *one) { return GTK_IS_ENTRY(one) && number-- == 0; }));
    }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *panel = clv_index_list_new();
};

} // namespace

TEST_F(clv_index_list_panel, shows_what_its_field_may_use)
{
    const clv_index_list list = {variable("title", "", 1), variable("page", "", 3),
                                 variable("upper", "", 1, INDEX_STRING_FUNCTION), variable("Date", "", 1),
                                 variable("other", "", 4)};
    show(list, 0);
    EXPECT_THAT(variables(), IsEmpty());
    show(list, 1);
    EXPECT_THAT(variables(), ElementsAre("Date", "page", "title", "upper"));

    clv_index_list_set_wise_rem(panel, 2);
    clv_index_list_set_policy(panel, INDEX_LIST_NO_FUNCTIONS);
    clv_index_list_set_ignore_id(panel, "date");
    show(list, 1);
    EXPECT_THAT(variables(), ElementsAre("Date", "title"));
    clv_index_list_set_ignore_id(panel, "Date");
    show(list, 1);
    EXPECT_THAT(variables(), ElementsAre("title"));
}

TEST_F(clv_index_list_panel, finds_by_label_and_name)
{
    show({variable("title", "Job name", 1), variable("job_id", "", 1), variable("page", "Page", 1)});
    gtk_entry_set_text(entry(0), "JOB");
    EXPECT_THAT(variables(), ElementsAre("job_id", "title"));
    gtk_widget_activate(GTK_WIDGET(entry(0)));
    EXPECT_EQ(clv_index_list_get_entry(panel)->var, "job_id") << "Return goes to the first one found";
    gtk_widget_grab_focus(GTK_WIDGET(entry(0)));
    gtk_entry_set_text(entry(0), "jobs");
    gtk_widget_activate(GTK_WIDGET(entry(0)));
    EXPECT_TRUE(gtk_widget_is_focus(GTK_WIDGET(entry(0)))) << "there is none to go to";
}

TEST_F(clv_index_list_panel, gives_the_escape_once)
{
    clv_index_list_set_policy(panel, INDEX_LIST_ESCAPES);
    show({variable("a", "", 1), variable("b", "B", 1), variable("c", "", 1, INDEX_INT)});
    gtk_tree_view_column_clicked(gtk_tree_view_get_column(view(), 2));
    EXPECT_THAT(variables(), ElementsAre("c", "b", "a"));
    GtkTreeViewColumn *escapes = gtk_tree_view_get_column(view(), 3);
    g_autoptr(GList) cells = gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(escapes));
    g_signal_emit_by_name(cells->data, "edited", "1", "xml");

    const auto first = clv_index_list_get_entry(panel), second = clv_index_list_get_entry(panel);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(first->var, "b");
    EXPECT_EQ(first->prompt, "B");
    EXPECT_EQ(first->help, "About b");
    EXPECT_EQ(first->wise, INDEX_FOR_ALL);
    EXPECT_EQ(first->esc, "xml");
    EXPECT_EQ(second->esc, "");
}

TEST_F(clv_index_list_panel, takes_a_text_in_place_of_a_variable)
{
    EXPECT_FALSE(clv_index_list_get_entry(panel)) << "without a list";
    clv_index_list_set_policy(panel, INDEX_LIST_CHARS | INDEX_LIST_DIRECTORY);
    show({variable("a", "", 1)});
    select(0);
    gtk_widget_grab_focus(GTK_WIDGET(entry(1)));
    EXPECT_EQ(clv_index_list_get_entry(panel)->var, "a") << "Tab comes by on its way to the buttons";
    gtk_entry_set_text(entry(1), "scans\\2026");
    const auto typed = clv_index_list_get_entry(panel);
    ASSERT_TRUE(typed);
    EXPECT_EQ(typed->var, "scans/2026");
    EXPECT_EQ(typed->data_typ, INDEX_TEXT);
    EXPECT_FALSE(clv_index_list_get_entry(panel)) << "it has been given";
}

TEST_F(clv_index_list_panel, takes_a_folder_that_is_named_in_latin_1)
{
    const temp_folder disk;
    const std::filesystem::path old = disk / "M\xfcller";
    std::filesystem::create_directory(old);
    clv_index_list_set_policy(panel, INDEX_LIST_DIRECTORY);
    show({});
    const user chooses([&](GtkWidget *chooser) { choose_file(chooser, old); });
    gtk_button_clicked(GTK_BUTTON(find_button(panel, "Browse")));
    const auto chosen = clv_index_list_get_entry(panel);
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->var, old.string());
}

TEST_F(clv_index_list_panel, offers_in_its_menu_what_the_owner_does)
{
    show({variable("a", "", 1)});
    static constexpr struct {
        int policy;
        const char *menu;
    } CASES[] = {
        {INDEX_LIST_ADD, ""},
        {INDEX_LIST_SELECT | INDEX_LIST_ADD, "Select | Add | "},
        {INDEX_LIST_INSERT | INDEX_LIST_APPEND | INDEX_LIST_PREPEND | INDEX_LIST_REPLACE,
         "Prepend Insert Append Replace "},
        {INDEX_LIST_SELECT | INDEX_LIST_CANCEL, "Select Cancel "},
    };
    for (const auto &one : CASES) {
        clv_index_list_clr_policy(panel, ~0);
        clv_index_list_set_policy(panel, one.policy);
        EXPECT_EQ(menu(), one.menu);
    }
}

TEST_F(clv_index_list_panel, closes_its_menu_with_its_window)
{
    clv_index_list_set_policy(panel, INDEX_LIST_SELECT);
    gboolean handled;
    g_signal_emit_by_name(view(), "popup-menu", &handled);
    auto *menu = static_cast<GtkWidget *>(gtk_menu_get_for_attach_widget(GTK_WIDGET(view()))->data);
    g_object_ref(menu);
    gtk_widget_destroy(window);
    EXPECT_FALSE(gtk_widget_get_visible(menu)) << "its entries would act on the panel";
    g_object_unref(menu);
}
