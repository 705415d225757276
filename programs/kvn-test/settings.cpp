/*
 * Runs a small tool with two windows that work on one shared parameter set: a settings bar, and a
 * parameter box with address fields and buttons. get fetches a set from a file or a scanner, and
 * show hands it to both widgets. set takes the settings of the bar as a string and sends them to
 * the scanner. Scanner traffic goes through the worker, whose results come back to show and tell.
 * The addresses are read from the configuration at the start and stored when the tool is
 * destroyed.
 */
#include "test_row.h"

#include "config/kvn_env.h"
#include "dialog/clv_status.h"
#include "dialog/clv_top.h"
#include "dialog/dialog_rows.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "parameters/drx_par_req.h"
#include "platform/worker.h"
#include "script/script_module.h"
#include "settings/clv_parbox.h"
#include "settings/clv_settings.h"
#include "settings/drx_get_par.h"
#include "view/clv_user_format.h"

#include <gdk/gdkkeysyms.h>

#include <cstring>

// The settings bar and the parameter box on one set, which is read from a scanner or a file and sent back.

namespace
{

// The callbacks of the widgets and of get hold this, so the object must stay in place while the
// main loop runs. The member initializers create both windows with their main widgets; address and
// proxy are set only in the constructor body.
struct settings_tool {
    settings_tool();
    ~settings_tool();
    void get();
    void set();
    void show(const std::shared_ptr<drx_par> &par);

    GtkWidget *bar_window = clv_top_new(1260, 120), *bar = clv_settings_new(0);
    GtkWidget *box_window = clv_top_new(700, 640), *box = clv_parbox_new(PARBOX_FORCE_ALL);
    GtkWidget *address, *proxy;
    worker asking; // the scanner
};

// Empty when it begins with a blank, too: that switches an address off.
std::string text_of(GtkWidget *entry)
{
    const std::string text = gtk_entry_get_text(GTK_ENTRY(entry));
    return text.starts_with(' ') ? "" : text;
}

constexpr char FILE_PREFIX[] = "file:";

settings_tool::settings_tool()
{
    gtk_widget_set_name(bar_window, "ClvSettingsTop");
    gtk_window_set_title(GTK_WINDOW(bar_window), "Settings Tool 0.3");
    gtk_container_add(GTK_CONTAINER(bar_window), bar);
    clv_user_format_listen(bar, SLOT_MAIN);

    GtkWidget *column = gtk_vbox_new(FALSE, 4), *buttons = gtk_hbox_new(FALSE, 4);
    gtk_widget_set_name(box_window, "ClvParBoxTop");
    gtk_window_set_title(GTK_WINDOW(box_window), "Settings Tool 0.3");
    gtk_container_add(GTK_CONTAINER(box_window), column);
    GtkWidget *room = gtk_vbox_new(FALSE, 0); // also while there is no box
    gtk_box_pack_start(GTK_BOX(room), box, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(column), room, TRUE, TRUE, 0);
    address = clv_box_add_widget(column, "Scanner Address", gtk_entry_new());
    proxy = clv_box_add_widget(column, "Proxy Address", gtk_entry_new());
    gtk_box_pack_start(GTK_BOX(column), buttons, FALSE, FALSE, 0);
    clv_box_add_button(buttons, "_get", nullptr, [this] { get(); });
    clv_box_add_button(buttons, "_set", nullptr, [this] { set(); });
    gtk_box_pack_start(GTK_BOX(column), clv_status_new(), FALSE, FALSE, 0);
    gtk_entry_set_text(GTK_ENTRY(address), kvn_env_cfg_get_str("url", "file:../script/test-par").c_str());
    gtk_entry_set_text(GTK_ENTRY(proxy), kvn_env_cfg_get_str("proxy", "").c_str());

    kvn_env_cfg_get_int("ClvSettingsTop.pos_y", 20); // at the first start one stands below the other
    kvn_env_cfg_get_int("ClvParBoxTop.pos_y", 200);
    on_signal(address, "activate", [this] { get(); });
    for (GtkWidget *window : {bar_window, box_window}) {
        // Both windows take F1 and F2 as shortcuts for a paper size. For any other key size is
        // null and the result false, so GTK goes on and typing in the entries still works. The key
        // also counts as unhandled when the merge does not return 0.
        on_event(window, "key-press-event", [this](GdkEvent *event) {
            const char *size = event->key.keyval == GDK_KEY_F1   ? "docsize:a5p"
                               : event->key.keyval == GDK_KEY_F2 ? "docsize:a4p"
                                                                 : nullptr;
            return size && clv_settings_merge_par_str(bar, size, "the user") == 0;
        });
        // Returning true keeps GTK from destroying this one window; the destructor of the tool
        // destroys both after the main loop.
        on_event(window, "delete-event", [](GdkEvent *) {
            misc_destroy();
            return true; // both go together
        });
        gtk_widget_show_all(window);
    }
}

settings_tool::~settings_tool()
{
    // The entries are read directly and not through text_of, so an address that is switched off by
    // a leading blank is stored with the blank and is still there next time. This must come before
    // the windows are destroyed, since the entries go with them.
    kvn_env_cfg_set_str("url", gtk_entry_get_text(GTK_ENTRY(address)));
    kvn_env_cfg_set_str("proxy", gtk_entry_get_text(GTK_ENTRY(proxy)));
    gtk_widget_destroy(bar_window);
    gtk_widget_destroy(box_window);
}

void settings_tool::show(const std::shared_ptr<drx_par> &par)
{
    // Null empties both widgets and hides the box.
    clv_settings_set(bar, par);
    clv_parbox_set_drx_par(box, par);
    gtk_widget_set_visible(box, par != nullptr);
}

void tell(const char *what, int result)
{
    // A result of 0 means success: tell("get", 0) shows "get: OK", and other numbers are turned
    // into their error text.
    const std::string text =
        result ? clv_strdup_printf("%s: ERROR %s", what, drx_err_str(result)) : what + std::string(": OK");
    clv_status_put(nullptr, text.c_str(), CLV_STATUS_DISPLAY | (result ? CLV_STATUS_ERROR : CLV_STATUS_INFO));
}

void settings_tool::get()
{
    const std::string from = text_of(address);
    if (from.empty())
        return LogPrint(LOG_TIME, "par_box_get: no url -> return\n"), void();
    // The old set goes away first, so it is not on display as if it came from the new address
    // while the answer is pending.
    show(nullptr);
    if (from.starts_with(FILE_PREFIX)) {
        // Skipping the five characters of the prefix turns "file:../script/test-par" into
        // "../script/test-par", a path relative to the current directory.
        const auto par = drx_par_parse_file(from.c_str() + strlen(FILE_PREFIX), true, DRX_PAR_SCAN);
        tell("get", par ? 0 : DRX_API_ERR_FILE_OPEN);
        return show(par);
    }
    // The first function asks the scanner away from the main loop, so it gets copies of the texts
    // and does not touch a widget. The second takes its result and does touch widgets, so it
    // belongs in the GTK thread. A null set is shown too, which leaves the box hidden.
    asking.run(
        [host = from, proxy = text_of(proxy)](const std::stop_token &stop) {
            return drx_get_par(nullptr, host.c_str(), proxy.c_str(), nullptr, stop); // tells what goes wrong
        },
        [this](const std::shared_ptr<drx_par> &par) {
            if (par)
                tell("get", 0);
            show(par);
        });
}

void settings_tool::set()
{
    const std::string to = text_of(address), settings = clv_settings_get_par_str(bar);
    // A file address is only for reading: nothing is written back to it.
    if (to.empty() || to.starts_with(FILE_PREFIX) || settings.empty())
        return LogPrint(LOG_TIME, "par_box_set: no scanner -> return\n"), void();
    asking.run(
        [host = to, proxy = text_of(proxy), settings](const std::stop_token &stop) {
            const auto req = drx_new_req();
            // Ties the stop token to the request before the connection is opened, so that a stop
            // can also end a slow open. It is declared after req and therefore goes away before
            // it.
            const drx_stop_with stopped(*req, stop);
            drx_set_host(*req, host.c_str());
            drx_set_proxy(*req, proxy.c_str());
            int result = drx_open(*req);
            // Settings are sent only over an open connection, but drx_close is called either way,
            // and the first error is the one returned.
            if (result == 0)
                result = drx_par_set(*req, settings.c_str());
            drx_close(*req);
            return result;
        },
        [](int result) { tell("set", result); });
}

} // namespace

int main_settings(int, char **)
{
    // The tool lives until this function returns, after the main loop has ended; its destructor
    // then stores the addresses. The first get loads from the stored address without a click.
    settings_tool tool;
    tool.get();
    kvn_gtk_main();
    return 0;
}
