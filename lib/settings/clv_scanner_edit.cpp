#include "settings/clv_scanner_edit.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/wait_for.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "net/wake_on_lan.h"
#include "scanner/ask_scanner.h"
#include "scanner/kvn_scanner_cfg.h"
#include "settings/clv_device_finder.h"
#include "settings/clv_drx_connect.h"

namespace
{

bool standalone = false;

struct clv_scanner_edit {
    explicit clv_scanner_edit(GtkWidget *its);
    void name_changed();
    void select();
    void save();
    void tell_error() const
    {
        clv_status_msg(self, icon_get("dlg_error"),
                       lang_get_string("scanner-edit", "ERROR: open scanner definition file"));
    }

    GtkWidget *const self;
    GtkWidget *name, *host, *proxy, *mac = nullptr; // no row for it: null
    GtkWidget *select_button, *save_button;
    std::string path, known_mac; // of the definition
    std::string saved;           // its id
    clv_scanner_edit_mode mode = SCANNER_EDIT_NEW;
};

std::string text_of(GtkWidget *entry) { return clv_str_trim(gtk_entry_get_text(GTK_ENTRY(entry))); }

void show(GtkWidget *entry, const std::string &text)
{
    if (entry)
        gtk_entry_set_text(GTK_ENTRY(entry), clv_str_valid(text).c_str());
}

clv_scanner_edit::clv_scanner_edit(GtkWidget *its) : self(its)
{
    clv_dialog_set_title(self, lang_get_string("scanner-edit", "Scanner Edit"));
    name = clv_dialog_add_entry(self, nullptr, lang_get_string("scanner-edit", "Name"));
    host = clv_dialog_add_entry(self, nullptr, lang_get_string("scanner-edit", "Scanner address"));
    proxy = clv_dialog_add_entry(self, nullptr, lang_get_string("scanner-edit", "Proxy address"));
    if (standalone || global_prop.debug_flags & DEBUG_NATIVE_SETTINGS)
        mac = clv_dialog_add_entry(self, nullptr, lang_get_string("scanner-edit", "Mac address (Optional)"));
    on_signal(name, "changed", [this] { name_changed(); });

    select_button = clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Select"), nullptr,
                                          [this] { select(); });
    gtk_widget_set_no_show_all(select_button, TRUE);
    gtk_widget_hide(select_button);
    save_button =
        clv_dialog_add_button(self, nullptr, lang_get_string("Common", "S_ave"), nullptr, [this] { save(); });
    clv_dialog_set_default_button(save_button);
    gtk_widget_set_sensitive(save_button, FALSE);
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Cancel"),
                          lang_get_string("common", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
    clv_dialog_set_changed(self, false);
}

void clv_scanner_edit::name_changed()
{
    if (mode != SCANNER_EDIT_NEW)
        return;
    const std::string text = text_of(name);
    const bool exists =
        !text.empty() && clv_exists(gen_path({KVN_ENV.path_cfg_scanner, text + ".drx-scanner"}).c_str());
    clv_dialog_set_status_line(self, exists ? LINE_ERROR : LINE_DEFAULT,
                               exists ? lang_get_string("scanner-edit", "Scanner exist") : nullptr);
    gtk_widget_set_sensitive(save_button, !text.empty() && !exists);
}

void clv_scanner_edit::select()
{
    GtkWidget *finder = clv_device_finder_new();
    if (clv_dialog_run_with_toplevel(finder, self, false) == 0 && clv_device_finder_if_changed(finder))
        kvn_scanner_cfg_fprint(clv_device_finder_get_scanner_cfg(finder), stdout);
    gtk_widget_destroy(finder);
}

void clv_scanner_edit::save()
{
    const std::string its_name = text_of(name), its_host = text_of(host), its_proxy = text_of(proxy),
                      typed_mac = mac ? wake_on_lan_mac_of(text_of(mac)) : "";
    const drx_connect_result connected =
        clv_try_drx_connect(self, its_host.c_str(), its_proxy.c_str(), known_mac.c_str());
    const std::string id = connected.mac.empty() ? typed_mac : connected.mac;

    scanner_answer answer;
    const bool is_connected = connected.status == DRX_CONNECT_STATUS_CONNECTED;
    if (is_connected) {
        clv_dialog_set_status_line(self, LINE_WORK, lang_get_string("drx_connect", "Connecting to scanner."));
        wait_for([&](const std::stop_token &stop) { answer = ask_scanner_all(its_host, its_proxy, stop); });
        clv_dialog_set_status_line(self, LINE_DEFAULT, nullptr);
    }

    // Now, and not before: others may have changed the rest meanwhile.
    const path_parts given = clv_split_path_file(path);
    const std::string folder = mode == SCANNER_EDIT_FILE ? given.directory : KVN_ENV.path_cfg_scanner;
    const std::string file =
        mode == SCANNER_EDIT_FILE ? given.file : kvn_scanner_cfg_id_for(folder.c_str(), id);
    kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(folder.c_str(), file.c_str());
    scanner.id = file;
    scanner.name = its_name;
    scanner.host = its_host;
    scanner.proxy = its_proxy;
    if (!id.empty())
        kvn_scanner_cfg_set_mac(scanner, id);
    if (is_connected) {
        kvn_scanner_cfg_take_info(scanner, answer.info);
        if (!answer.mac2.empty())
            scanner.mac2 = answer.mac2;
    }
    if (kvn_scanner_cfg_write_file(scanner, folder.c_str()) != SCANNER_CFG_OK)
        return tell_error();
    saved = scanner.id;
    clv_dialog_set_changed(self, false);
    clv_dialog_quit(self, 0);
}

clv_scanner_edit &self_of(GtkWidget *editor) { return members<clv_scanner_edit>(editor); }

} // namespace

GType clv_scanner_edit_get_type()
{
    static const GType type = widget_class<clv_scanner_edit>("ClvScannerEdit", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_scanner_edit_new() { return widget_new(clv_scanner_edit_get_type()); }

void clv_scanner_edit_set_mode(GtkWidget *editor, clv_scanner_edit_mode mode)
{
    clv_scanner_edit &self = self_of(editor);
    self.mode = mode;
    gtk_widget_set_visible(self.select_button, mode == SCANNER_EDIT_SELECT);
    if (mode == SCANNER_EDIT_NEW)
        self.name_changed();
    else
        gtk_widget_set_sensitive(self.save_button, TRUE);
}

void clv_scanner_edit_set_file(GtkWidget *editor, const char *path)
{
    clv_scanner_edit &self = self_of(editor);
    self.path = path ? path : "";
    kvn_scanner_cfg scanner;
    if (clv_exists(self.path.c_str())) {
        const path_parts parts = clv_split_path_file(self.path);
        scanner = kvn_scanner_cfg_read_file(parts.directory.c_str(), parts.file.c_str());
        if (scanner.id.empty())
            self.tell_error();
    }
    self.known_mac = scanner.mac;
    show(self.name, scanner.name);
    show(self.host, scanner.host);
    show(self.proxy, scanner.proxy);
    show(self.mac, scanner.mac);
    clv_dialog_set_changed(editor, false);
}

void clv_scanner_edit_set_name(GtkWidget *editor, const char *name)
{
    show(self_of(editor).name, name ? name : "");
}

std::string clv_scanner_edit_get_id(GtkWidget *editor) { return self_of(editor).saved; }

void clv_scanner_edit_set_standalone(bool on) { standalone = on; }
