/*
 * Builds a dialog with two pages for developers: one with a switch for global_prop.korva_test and
 * buttons that send script signals, the other filled from a script file if there is one.
 * Everything takes effect at once, so there is no Save and no result to ask for. kvn_debug_dialog
 * shows the window without waiting for it to be closed.
 */
#include "windows/clv_kvn_debug.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_dialog.h"
#include "dialog/dialog_rows.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "script/clv_script.h"
#include "script/signal_call.h"

namespace
{

struct clv_kvn_debug {
    explicit clv_kvn_debug(GtkWidget *self);
};

GtkWidget *add_page(GtkWidget *book, const char *title)
{
    GtkWidget *page = gtk_vbox_new(FALSE, 2);
    gtk_container_set_border_width(GTK_CONTAINER(page), 10);
    gtk_notebook_append_page(GTK_NOTEBOOK(book), page, gtk_label_new(title));
    return page;
}

clv_kvn_debug::clv_kvn_debug(GtkWidget *self)
{
    gtk_widget_set_name(self, "KvnDebug");
    clv_dialog_set_title(self, "Kvn Debug");
    GtkWidget *book = gtk_notebook_new();
    widget_at_least(book, 320);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), book, TRUE, TRUE, 0);

    GtkWidget *page = add_page(book, "Page 1");
    GtkWidget *test = gtk_check_button_new_with_label("Enable korva test");
    // Set before the handler is connected, so that showing the present state does not count as a
    // click.
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(test), global_prop.korva_test);
    on_signal(test, "toggled",
              [test] { global_prop.korva_test = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(test)); });
    gtk_box_pack_start(GTK_BOX(page), test, FALSE, FALSE, 2);
    // Static because the button handlers below keep references to these rows, and are called after
    // the constructor has returned.
    static constexpr struct {
        const char *label, *signal;
    } BUTTONS[] = {
        {"Sidebar edit", "signal-sidebar-edit"},
        {"User view select", "signal-kvn-select-user-view"},
        {"Browse embedded script", "signal-kvn-embedded-select"},
    };
    for (const auto &row : BUTTONS)
        clv_box_add_button(page, row.label, nullptr, [&row] { kvn_script_signal_send(row.signal); });

    page = add_page(book, "Page 2");
    // Without this file the second page stays empty.
    const std::string script = gen_path({KVN_ENV.path_scripte, "kvn-debug.kvn-scr"});
    if (clv_exists(script.c_str()))
        gtk_container_add(GTK_CONTAINER(page),
                          clv_script_from_file(script.c_str(), nullptr, "kvn-debug-script", nullptr));
    gtk_widget_show_all(book);
    // Destroyed rather than quit, as the window is shown and not run.
    clv_dialog_add_button(self, nullptr, "Close", nullptr, [self] { gtk_widget_destroy(self); });
}

} // namespace

GType clv_kvn_debug_get_type()
{
    static const GType type = widget_class<clv_kvn_debug>("ClvKvnDebug", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_kvn_debug_new() { return widget_new(clv_kvn_debug_get_type()); }

void kvn_debug_dialog(GtkWidget *parent)
{
    // Never reset: once the window has been closed, further calls do nothing until the program is
    // started again.
    static bool shown;
    if (shown)
        return;
    shown = true;
    GtkWidget *dialog = clv_kvn_debug_new();
    clv_dialog_set_transient_parent(dialog, parent, false);
    gtk_widget_show(dialog);
}

void kvn_signal_entry_load() { kvn_script_signal_send("signal-debug-cmd", "cmd=load-signal-script"); }
