#include "windows/clv_view_browser.h"

#include "config/kvn_env.h"
#include "dialog/dialog_rows.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"

#include <optional>

namespace
{

struct user_view {
    std::string id, name, info; // its folder's name; and as its info file calls it
    std::string path;
};

std::vector<user_view> list_views()
{
    std::vector<user_view> views;
    if (!KVN_ENV)
        return views;
    for (const std::string &directory : {KVN_ENV->view.custom, KVN_ENV->view.system})
        for (const std::string &id : dir_list(directory.c_str())) {
            const std::string path = gen_path({directory, id});
            if (id.starts_with("CVS") || id.starts_with(".") || !clv_is_dir(path.c_str()))
                continue;
            const auto info = kvn_cfg_read(gen_path({path, "info.kvn-cfg"}).c_str());
            views.push_back({id, info ? kvn_cfg_id_get_str(info->root, "Info.Name", "") : id,
                             info ? kvn_cfg_id_get_str(info->root, "Info.ShortInfo", "") : "", path});
        }
    return views;
}

struct clv_view_browser {
    explicit clv_view_browser(GtkWidget *self);
    void choose()
    {
        if (const user_view *const row = views.selected()) {
            chosen = *row;
            clv_dialog_quit(self, 0);
        }
    }

    GtkWidget *self, *select;
    record_table<user_view> views{{{lang_get_string("view-browser", "Short"), 120, &user_view::id},
                                   {lang_get_string("view-browser", "KVN View name"), 200, &user_view::name},
                                   {.title = lang_get_string("view-browser", "Info"),
                                    .width = 300,
                                    .text = &user_view::info,
                                    .expands = true}},
                                  &user_view::path, // two may have one name
                                  &user_view::name};
    std::string wanted;
    std::optional<user_view> chosen;
};

clv_view_browser::clv_view_browser(GtkWidget *its_self) : self(its_self)
{
    clv_dialog_set_title(self, lang_get_string("view-browser", "Select User View"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    widget_at_least(views.scrolled, 660, 300);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), views.scrolled, TRUE, TRUE, 0);
    gtk_widget_show_all(views.scrolled);
    select = clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Select"),
                                   lang_get_string("view-browser", "Select User View"), [this] { choose(); });
    clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Cancel"),
                          lang_get_string("job-browser", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
    gtk_widget_set_sensitive(select, FALSE);
    on_signal(views.selection(), "changed",
              [this] { gtk_widget_set_sensitive(select, views.selected() != nullptr); });
    on_signal(views.view(), "row-activated", [this] { choose(); });
    on_table_menu(views.view(), [this](GtkMenuShell *menu) {
        GtkWidget *const item = gtk_menu_item_new_with_label(lang_get_string("job-templ-browser", "Select"));
        on_signal(item, "activate", [this] { choose(); });
        gtk_menu_shell_append(menu, item);
    });
    on_signal(self, "show", [this] {
        std::vector<user_view> found = list_views();
        std::string first;
        for (const user_view &view : found)
            if (first.empty() && view.id == wanted)
                first = view.path;
        views.set(std::move(found));
        views.select(first);
        gtk_widget_grab_focus(GTK_WIDGET(views.view()));
    });
}

clv_view_browser &self_of(GtkWidget *dialog) { return members<clv_view_browser>(dialog); }

} // namespace

GType clv_view_browser_get_type()
{
    static const GType type = widget_class<clv_view_browser>("ClvViewBrowser", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_view_browser_new() { return widget_new(clv_view_browser_get_type()); }

void clv_view_browser_set_view_name(GtkWidget *dialog, const std::string &name)
{
    self_of(dialog).wanted = name;
}

std::string clv_view_browser_get_view_name(GtkWidget *dialog)
{
    return self_of(dialog).chosen ? self_of(dialog).chosen->id : "";
}

std::string clv_view_browser_get_view_path(GtkWidget *dialog)
{
    return self_of(dialog).chosen ? self_of(dialog).chosen->path : "";
}
