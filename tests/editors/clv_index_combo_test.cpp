#include "editors/clv_index_combo.h"

#include "dialog/user.h"

#include <gtest/gtest.h>

namespace
{

constexpr int INTEGER = 1, TEXT = 2, COMBO = 3, RADIO = 4;

struct clv_index_combo : testing::Test {
    clv_index_combo()
    {
        g_object_ref(window);
        gtk_container_add(GTK_CONTAINER(window), page);
        gtk_widget_show_all(window);
    }
    ~clv_index_combo() override
    {
        gtk_widget_destroy(window);
        g_object_unref(window);
    }

    void load(int type, int element, const char *choices) const
    {
        clv_index_combo_set_data_typ(page, type);
        clv_index_combo_set_element(page, element);
        const auto script = kvn_script_load_from_mem(
            std::string("version 1\nno_check\nitem cfg_combo \"a\" {") + choices + "}", "test");
        clv_index_combo_set_script_item(page, *script->root.children.at(0));
    }
    std::string choices() const // as "label=value " each
    {
        kvn_script_item item;
        clv_index_combo_get_script_item(page, item);
        std::string all;
        for (const auto &child : item.children)
            all += std::string(kvn_script_get_str(*child, "label", "")) + '=' +
                   kvn_script_get_str(*child, "value", "") + ' ';
        return all;
    }
    void edit(const std::function<void(GtkWidget *dialog)> &act) const
    {
        const user user(act);
        clv_index_combo_entrys(page);
    }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *page = clv_index_combo_new();
};

void click(GtkWidget *dialog, const char *button)
{
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, button)));
}

// The entries of the dialog, label and value by turns. A table gives the last one first.
GtkEntry *field(GtkWidget *dialog, size_t number)
{
    std::vector<GtkWidget *> fields;
    find_widget(dialog, [&fields](GtkWidget *one) {
        if (GTK_IS_ENTRY(one))
            fields.insert(fields.begin(), one);
        return false;
    });
    return GTK_ENTRY(fields.at(number));
}

} // namespace

TEST_F(clv_index_combo, keeps_the_choices_of_an_item)
{
    load(TEXT, COMBO, R"(item cfg_combo_entry "1" { label = "A4"; value = "a4"; }
                         item cfg_radio_entry "2" { label = "other"; }
                         item cfg_combo_entry "3" { label = "A3"; })");
    EXPECT_EQ(choices(), "A4=a4 A3= ");

    load(INTEGER, RADIO, R"(item cfg_radio_entry "1" { label = "One"; value = 1; }
                            item cfg_radio_entry "2" { label = "None"; value = 0; })");
    kvn_script_item item;
    clv_index_combo_get_script_item(page, item);
    EXPECT_EQ(item.element, "cfg_radio");
    EXPECT_STREQ(kvn_script_get_str(item, "typ"), "int");
    EXPECT_EQ(kvn_script_get_int(item, "data_typ", 0), INTEGER);
    ASSERT_EQ(item.children.size(), 2u);
    EXPECT_EQ(item.children[0]->element, "cfg_radio_entry");
    EXPECT_EQ(kvn_script_get_int(*item.children[0], "value", -1), 1);

    load(TEXT, COMBO, "");
    EXPECT_EQ(choices(), "") << "those of the item before are gone";
}

TEST_F(clv_index_combo, lets_the_user_edit_them)
{
    load(TEXT, COMBO, R"(item cfg_combo_entry "1" { label = "A4"; value = "a4"; }
                         item cfg_combo_entry "2" { label = "A3"; value = "a3"; }
                         item cfg_combo_entry "3" { label = "A2"; value = "a2"; })");
    edit([](GtkWidget *dialog) {
        click(dialog, "Remove");
        click(dialog, "Undo");
        click(dialog, "Remove");
        gtk_entry_set_text(field(dialog, 0), "");
        gtk_entry_set_text(field(dialog, 3), " ");
        click(dialog, "Add");
        click(dialog, "Ok");
    });
    EXPECT_EQ(choices(), "a4=a4 A3=A3 ") << "one removed, two half empty, one without content";

    load(INTEGER, COMBO, "");
    edit([](GtkWidget *dialog) {
        click(dialog, "Add");
        gtk_entry_set_text(field(dialog, 0), "Dozen");
        gtk_entry_set_text(field(dialog, 1), "12"); // typed, and Return at once
        click(dialog, "Ok");
    });
    EXPECT_EQ(choices(), "Dozen=12 ");
}

TEST_F(clv_index_combo, asks_before_changes_are_dropped)
{
    load(TEXT, COMBO, R"(item cfg_combo_entry "1" { label = "A4"; value = "a4"; })");
    edit([](GtkWidget *dialog) {
        click(dialog, "Remove");
        click(dialog, "Cancel"); // no question
    });
    EXPECT_EQ(choices(), "A4=a4 ");

    edit([](GtkWidget *dialog) {
        gtk_entry_set_text(field(dialog, 0), "Letter");
        {
            const user stays([](GtkWidget *question) { click(question, "No"); });
            click(dialog, "Cancel");
        }
        EXPECT_TRUE(gtk_widget_get_visible(dialog));
        const user leaves([](GtkWidget *question) { click(question, "Yes"); });
        click(dialog, "Cancel");
    });
    EXPECT_EQ(choices(), "A4=a4 ");
}

TEST_F(clv_index_combo, shows_the_row_that_was_added)
{
    edit([](GtkWidget *dialog) {
        for (int i = 0; i < 40; ++i)
            click(dialog, "Add");
        while (gtk_events_pending())
            gtk_main_iteration();
        GtkWidget *added = gtk_window_get_focus(GTK_WINDOW(dialog)),
                  *viewport = gtk_widget_get_ancestor(added, GTK_TYPE_VIEWPORT);
        int y = -1;
        gtk_widget_translate_coordinates(added, viewport, 0, 0, nullptr, &y);
        EXPECT_GE(y, 0);
        EXPECT_LT(y, viewport->allocation.height);
        click(dialog, "Cancel");
    });
}

TEST_F(clv_index_combo, goes_with_its_window)
{
    edit([this](GtkWidget *) { gtk_widget_destroy(window); });
}

TEST_F(clv_index_combo, texts_that_become_numbers_still_tell_apart)
{
    load(TEXT, COMBO,
         "item cfg_combo_entry a { label = \"Deed\"; value = \"deed\"; }"
         "item cfg_combo_entry b { label = \"Map\"; value = \"7\"; }"
         "item cfg_combo_entry c { label = \"Plan\"; value = \"1e\"; }");
    clv_index_combo_set_data_typ(page, INTEGER);
    EXPECT_EQ(choices(), "Deed=1 Map=7 Plan=3 ");
    clv_index_combo_set_data_typ(page, TEXT); // that was a mistake
    EXPECT_EQ(choices(), "Deed=deed Map=7 Plan=1e ");
}
