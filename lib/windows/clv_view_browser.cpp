#include "windows/clv_view_browser.h"

#include "config/share_list.h"
#include "dialog/dialog_rows.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "foundation/lang.h"

namespace
{

struct clv_view_browser {
    explicit clv_view_browser(GtkWidget *self);
    void choose();

    GtkWidget *const self;
    std::string wanted;
    share_entry chosen;
    record_table<share_entry> table{
        {{lang_get_string("view-browser", "Short"), 120, &share_entry::id},
         {lang_get_string("view-browser", "KVN View name"), 180, &share_entry::name},
         {.title = lang_get_string("view-browser", "Info"),
          .width = 260,
          .text = &share_entry::info,
          .expands = true}},
        &share_entry::id,
        &share_entry::name};
    GtkWidget *select = nullptr;
};

clv_view_browser::clv_view_browser(GtkWidget *its_self) : self(its_self)
{
    clv_dialog_set_title(self, lang_get_string("view-browser", "Select User View"));
    GtkWidget *const area = clv_dialog_get_user_area(self);
    widget_at_least(table.scrolled, 620, 260);
    gtk_box_pack_start(GTK_BOX(area), table.scrolled, TRUE, TRUE, 2);
    gtk_widget_show_all(area);
    select = clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Select"),
                                   lang_get_string("view-browser", "Select User View"), [this] { choose(); });
    clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Cancel"),
                          lang_get_string("job-browser", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
    const auto update = [this] { gtk_widget_set_sensitive(select, table.selected() != nullptr); };
    on_signal(table.selection(), "changed", update);
    on_signal(table.view(), "row-activated", [this] { choose(); });
    on_table_menu(table.view(), [this](GtkMenuShell *menu) {
        GtkWidget *const item = gtk_menu_item_new_with_label(lang_get_string("job-templ-browser", "Select"));
        on_signal(item, "activate", [this] { choose(); });
        gtk_menu_shell_append(menu, item);
    });
    on_signal(self, "show", [this] {
        table.set(share_list(KVN_ENV.view));
        table.select(wanted.empty() ? kvn_env_get_view() : wanted);
        gtk_widget_grab_focus(GTK_WIDGET(table.view()));
    });
    update();
}

void clv_view_browser::choose()
{
    if (const share_entry *row = table.selected()) {
        chosen = *row;
        clv_dialog_quit(self, 0);
    }
}

clv_view_browser &get(GtkWidget *browser) { return members<clv_view_browser>(browser); }

} // namespace

GType clv_view_browser_get_type()
{
    static const GType type = widget_class<clv_view_browser>("ClvViewBrowser", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_view_browser_new() { return widget_new(clv_view_browser_get_type()); }

void clv_view_browser_set_view_name(GtkWidget *browser, const char *name)
{
    get(browser).wanted = name ? name : "";
}

std::string clv_view_browser_get_view_name(GtkWidget *browser) { return get(browser).chosen.id; }
