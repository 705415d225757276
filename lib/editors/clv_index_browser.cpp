#include "editors/clv_index_browser.h"

#include "dialog/dialog_rows.h"
#include "editors/clv_index_list_panel.h"
#include "foundation/lang.h"
#include "naming/index_misc.h"

namespace
{

struct clv_index_browser {
    explicit clv_index_browser(GtkWidget *self);
    GtkWidget *panel = clv_index_list_new();
    int declare = 0;
};

clv_index_browser::clv_index_browser(GtkWidget *self)
{
    clv_dialog_set_title(self, lang_get_string("index-browser", "Index Variable Browser"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 860, 640);
    clv_index_list_set_policy(panel, INDEX_LIST_SELECT | INDEX_LIST_CANCEL);
    clv_index_list_set_wise(panel, INDEX_FOR_ALL);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), panel, TRUE, TRUE, 0);
    gtk_widget_show(panel);

    GtkTreeSelection *selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(clv_index_list_get_view(panel)));
    const auto is_chosen = [selection] { return gtk_tree_selection_count_selected_rows(selection) > 0; };
    const auto choose = [self, is_chosen] {
        if (is_chosen()) // the menu also opens without a row
            clv_dialog_quit(self, 0);
    };
    const auto cancel = [self] { clv_dialog_quit(self, 1); };
    GtkWidget *select = clv_dialog_add_button(self, nullptr, lang_get_string("index-browser", "_Select"),
                                              lang_get_string("index-browser", "Select index"), choose);
    clv_dialog_add_button(self, nullptr, lang_get_string("index-browser", "_Cancel"),
                          lang_get_string("index-browser", "Close dialog box"), cancel);
    on_signal(panel, "index-list-select", choose);
    on_signal(panel, "index-list-cancel", cancel);

    const auto show_button = [select, is_chosen] { gtk_widget_set_sensitive(select, is_chosen()); };
    on_signal(selection, "changed", show_button);
    show_button();
    on_signal(self, "show", [this] { clv_index_list_grab_focus(panel); });
}

clv_index_browser &self_of(GtkWidget *browser) { return members<clv_index_browser>(browser); }

} // namespace

GType clv_index_browser_get_type()
{
    static const GType type = widget_class<clv_index_browser>("ClvIndexBrowser", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_index_browser_new() { return widget_new(clv_index_browser_get_type()); }

void clv_index_browser_set_wise(GtkWidget *browser, unsigned mask)
{
    clv_index_list_set_wise(self_of(browser).panel, mask);
}

void clv_index_browser_set_list(GtkWidget *browser, std::shared_ptr<const clv_index_list> list, int declare)
{
    self_of(browser).declare = declare;
    clv_index_list_set_list(self_of(browser).panel, std::move(list));
    clv_index_list_grab_focus(self_of(browser).panel);
}

void clv_index_browser_set_index_edit(GtkWidget *browser, bool edit)
{
    constexpr int ENTRIES = INDEX_LIST_ADD | INDEX_LIST_EDIT | INDEX_LIST_DELETE;
    (edit ? clv_index_list_set_policy : clv_index_list_clr_policy)(self_of(browser).panel, ENTRIES);
}

std::unique_ptr<kvn_script_item> clv_index_browser_get_script_item(GtkWidget *browser)
{
    const auto entry = clv_index_list_get_entry(self_of(browser).panel);
    if (!entry)
        return nullptr;
    auto item = std::make_unique<kvn_script_item>();
    const auto add_text = [&item](const char *name, const char *value) {
        if (value)
            kvn_script_item_add_attr(*item, ATTR_STRING, name, value);
    };
    add_text("label", entry->prompt.c_str());
    add_text("var", entry->var.c_str());
    add_text("help", entry->help.c_str());
    kvn_script_set_int(*item, "element", entry->element);
    item->element = index_misc_get_element_str(entry->element);
    add_text("typ", index_misc_get_typ_str(entry->element, entry->data_typ));
    add_text("group_on", index_misc_get_group_on_str(entry->element));
    add_text("group", index_misc_get_group_str(entry->index_typ, entry->storage_class));
    kvn_script_set_int(*item, "data_typ", entry->data_typ);
    kvn_script_set_int(*item, "access", entry->access);
    kvn_script_set_int(*item, "storage_class", entry->storage_class);
    kvn_script_set_int(*item, "declare", self_of(browser).declare);
    item->id = entry->prompt;
    return item;
}
