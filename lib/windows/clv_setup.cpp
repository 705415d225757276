/*
 * Shows the installation's defaults in one dialog and stores them. clv_setup_new builds the
 * fields, locks those the user has no right to change and fills them with show_stored;
 * show_defaults fills them again on request. save reads the fields once and stores them in three
 * places: the environment variables, the scanner file of NO_SCANNER and the settings file of the
 * main program. The language goes its own way, through a script that loads, resets and stores it
 * on signals. A null `cancel` marks the first start, when every right is granted.
 */
#include "windows/clv_setup.h"

#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "editors/clv_index_entry.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/clv_sym_file.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "scanner/kvn_scanner_cfg.h"
#include "script/clv_script.h"
#include "script/signal_command.h"
#include "settings/clv_drx_connect.h"
#include "users/modes.h"

namespace
{

// The four signal names link this script to the code: show_stored sends the one for reading,
// show_defaults the one for the default, store_variables the one for storing, and the constructor
// listens for the one that reports a change. The constructor also asks for the script by its name.
// Renaming one here needs the same change there.
constexpr char LANGUAGE[] = R"(version 1
no_check
variable "kvn-cfg-t" "cfg-kvn-setup";
item vbox "script-kvn-setup" {
    add = "box"; padding = 0;
    item cfg_box "kvn_setup_box" {
        signal_set_cfg = "signal-kvn-setup-set-cfg";
        signal_get_cfg = "signal-kvn-setup-get-cfg";
        signal_default = "signal-kvn-setup-default";
        signal_changed = "signal-kvn-setup-changed";
        kvn_cfg = "cfg-kvn-setup";
        item cfg_share_combo "kvn_setup_icon_combo" {
            label = lang_get("tooltip", "setup", "Language");
            add = "box"; typ = "str"; kvn_env_var = 1; var = "LANGUAGE_FILE"; default_value = "english";
            share = "languages"; padding = 2; sensitive = 1; label_x = 239; entry_x = 378;
        }
    }
}
)";

constexpr char DEFAULT_SCANNER_ADDRESS[] = "127.0.0.1:8080";
constexpr char SCANNER[] = "Scanner", FOLDERS[] = "Directorys"; // rights

struct clv_setup {
    explicit clv_setup(GtkWidget *self);
    GtkWidget *language, *scanner_name, *scanner, *proxy, *capture_path, *finalize_path, *viewer,
        *workstation;
    GtkWidget *cancel = nullptr; // null: the first start
    kvn_scanner_cfg in_use;      // the scanner, when the window opened
    bool may(const char *right) const { return !cancel || modes_check(right); } // nobody has one yet
};

clv_setup &self_of(GtkWidget *dialog) { return members<clv_setup>(dialog); }

// ---- what it shows ----

std::string settings_file() { return gen_path({KVN_ENV.path_user_cfg, "kvn.kvn-cfg"}); }

// What was chosen in the main program counts more than the variables.
std::string chosen_there(const char *property, const std::string &otherwise)
{
    // No file, no such property and an empty one all lead to `otherwise`. The file is read anew at
    // each call.
    const auto cfg = kvn_cfg_read(settings_file().c_str());
    const std::string value =
        cfg ? kvn_cfg_id_get_str(cfg->root, kvn_cfg_build_name({"KvnProperties", property}), "") : "";
    return value.empty() ? otherwise : value;
}

kvn_scanner_cfg scanner_in_use()
{
    // ScannerIdLast wins over ScannerId, and NO_SCANNER stands in when both are empty. An id whose
    // file gives no host falls back to NO_SCANNER as well.
    const std::string id = chosen_there("ScannerIdLast", chosen_there("ScannerId", NO_SCANNER));
    kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(nullptr, id.c_str());
    return scanner.host.empty() ? kvn_scanner_cfg_read_file(nullptr, NO_SCANNER) : scanner;
}

std::string text_of(GtkWidget *entry) { return clv_str_trim(gtk_entry_get_text(GTK_ENTRY(entry))); }

void show(GtkWidget *entry, const std::string &text) { gtk_entry_set_text(GTK_ENTRY(entry), text.c_str()); }
void show_path(GtkWidget *entry, const std::string &path) { clv_index_entry_set_text(entry, path.c_str()); }

// A removable drive has its own folder for pages.
void show_folders(const clv_setup &self, const char *capture, const char *finalized)
{
    show_path(self.capture_path,
              global_prop.portable ? kvn_env_get_global_capture_path() : kvn_env_get(capture));
    show_path(self.finalize_path, kvn_env_get(finalized));
}

void show_stored(clv_setup &self)
{
    kvn_script_signal_send("signal-kvn-setup-get-cfg");
    kvn_scanner_cfg &scanner = self.in_use = scanner_in_use();
    if (scanner.name.empty())
        scanner.name = "default";
    if (scanner.host.empty())
        scanner.host = DEFAULT_SCANNER_ADDRESS;
    show(self.scanner_name, scanner.name);
    show(self.scanner, scanner.host);
    show(self.proxy, scanner.proxy);
    show_folders(self, "DEFAULT_IMAGE_PATH", "DEFAULT_FINALIZED_IMAGES_PATH");
    if (global_prop.portable) { // its variables are made anew at each start
        show_path(self.finalize_path, kvn_env_get_global_finalize_path());
    } else {
        // The field already holds the variable's value from show_folders, which stays if the
        // settings file names no path.
        show_path(self.capture_path,
                  chosen_there("CapturePath", clv_index_entry_get_text(self.capture_path)));
        show_path(self.finalize_path,
                  chosen_there("FinalizePath", clv_index_entry_get_text(self.finalize_path)));
    }
    show_path(self.viewer, kvn_env_get("USER_IMAGE_VIEWER"));
    const std::string workstation = kvn_env_get("WORKSTATION_ID");
    show(self.workstation, workstation.empty() ? kvn_env_get("DEFAULT_WORKSTATION_ID") : workstation);
}

// Only fills the fields; nothing is stored before Save. Scanner and folders are left alone for a
// user without the right, as save would read whatever stands in them.
void show_defaults(const clv_setup &self)
{
    kvn_script_signal_send("signal-kvn-setup-default");
    if (self.may(SCANNER)) {
        show(self.scanner_name, "default");
        show(self.scanner, DEFAULT_SCANNER_ADDRESS);
        show(self.proxy, "");
    }
    if (self.may(FOLDERS))
        show_folders(self, "KVN_PATH_IMAGE", "KVN_PATH_FINALIZED_IMAGES");
    show_path(self.viewer, kvn_env_get("SYSTEM_IMAGE_VIEWER"));
    show(self.workstation, kvn_env_get("DEFAULT_WORKSTATION_ID"));
}

// ---- saving ----

struct wanted {
    std::string scanner_name, scanner, proxy, capture_path, finalize_path, viewer, workstation;
};

wanted read(const clv_setup &self)
{
    // The order must be that of the members of `wanted`: all are strings, so the compiler would
    // accept two swapped ones.
    return {text_of(self.scanner_name),
            text_of(self.scanner),
            text_of(self.proxy),
            clv_index_entry_get_text(self.capture_path),
            clv_index_entry_get_text(self.finalize_path),
            clv_index_entry_get_text(self.viewer),
            text_of(self.workstation)};
}

// Who has typed no address keeps the scanner that he uses.
bool has_new_scanner(const clv_setup &self, const wanted &chosen)
{
    // True at the first start, so that the scanner file gets written even with the default
    // address. Later the address or the proxy must differ from what was shown at opening; the name
    // does not count.
    return self.may(SCANNER) &&
           (!self.cancel || chosen.scanner != self.in_use.host || chosen.proxy != self.in_use.proxy);
}

bool store_variables(const wanted &chosen)
{
    const struct {
        clv_sym_type type;
        const char *name;
        const std::string &value;
    } ROWS[] = {
        {SYM_IP, "DEFAULT_SCANNER_NAME", chosen.scanner_name},
        {SYM_IP, "DEFAULT_SCANNER", chosen.scanner},
        {SYM_IP, "DEFAULT_PROXY", chosen.proxy},
        {SYM_PATH, "DEFAULT_IMAGE_PATH", chosen.capture_path},
        {SYM_PATH, "DEFAULT_FINALIZED_IMAGES_PATH", chosen.finalize_path},
        {SYM_PATH, "USER_IMAGE_VIEWER", chosen.viewer},
        {SYM_STRING, "WORKSTATION_ID", chosen.workstation},
    };
    // All are set whatever the user's rights. A field locked for lack of a right still has the
    // text from show_stored.
    for (const auto &row : ROWS)
        kvn_env_set(row.type, row.name, row.value.c_str());
    kvn_script_signal_send("signal-kvn-setup-set-cfg"); // the language
    kvn_env_find_look();
    kvn_env_cfg_write();
    return kvn_write_env() == 0;
}

bool store_scanner(const wanted &chosen, const std::string &mac)
{
    kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(nullptr, NO_SCANNER);
    scanner.id = NO_SCANNER;
    // Has to be compared before the new host is put in below. Same address and no answer: the
    // stored hardware address stays. New address and no answer: it is emptied.
    if (!mac.empty() || scanner.host != chosen.scanner) // the old one belongs to another scanner
        kvn_scanner_cfg_set_mac(scanner, mac);
    if (scanner.name.empty())
        scanner.name = "default";
    scanner.host = chosen.scanner;
    scanner.proxy = chosen.proxy;
    return kvn_scanner_cfg_write_file(scanner, nullptr) == SCANNER_CFG_OK;
}

// What the main program starts with. The scanner and the folders chosen there stay for whoever may not change
// them.
bool store_properties(const clv_setup &self, const wanted &chosen)
{
    // A file that could not be read properly is not written, as that could lose the settings in
    // it.
    const auto cfg = kvn_cfg_new(settings_file().c_str(), LOCK_MODE_WRITE);
    if (!cfg || cfg->read_error)
        return false;
    // Both ids are set, as scanner_in_use asks for ScannerIdLast first. The next opening then
    // finds the scanner that store_scanner has written.
    if (has_new_scanner(self, chosen))
        for (const char *id : {"KvnProperties.ScannerId", "KvnProperties.ScannerIdLast"})
            kvn_cfg_id_set_str(cfg->root, id, NO_SCANNER);
    if (self.may(FOLDERS)) {
        kvn_cfg_id_set_str(cfg->root, "KvnProperties.CapturePath", chosen.capture_path.c_str());
        kvn_cfg_id_set_str(cfg->root, "KvnProperties.FinalizePath", chosen.finalize_path.c_str());
    }
    return kvn_cfg_write(*cfg) == 0;
}

// The scanner's hardware address. Empty: it does not answer, and the user knows; or there is none yet, for
// which the default address stands.
std::string ask_for_mac(GtkWidget *dialog, const wanted &chosen)
{
    return chosen.scanner == DEFAULT_SCANNER_ADDRESS
               ? ""
               : clv_try_drx_connect(dialog, chosen.scanner.c_str(), chosen.proxy.c_str(), nullptr).mac;
}

// Reads the fields once, so that all steps store the same values, in the order variables, scanner,
// settings. A step that fails shows its message, and the next ones still run.
void save(GtkWidget *dialog)
{
    const wanted chosen = read(self_of(dialog));
    const auto fail = [dialog](const char *text, const std::string &where) {
        // disk_trouble gives the reason if it finds one; otherwise the message names the
        // directory.
        const std::string why = disk_trouble(where);
        clv_status_msg(dialog, icon_get("dlg_error"), (text + ("\n" + (why.empty() ? where : why))).c_str());
    };

    // Files written below lie in these folders, which may not exist yet at the first start.
    for (const std::string &directory : {KVN_ENV.path_user_cfg, KVN_ENV.path_cfg_scanner})
        cre_dir(nullptr, directory.c_str());
    if (!store_variables(chosen))
        fail(lang_get_string("setup", "ERROR: write environment file"), KVN_ENV.path_user_cfg);
    clv_dialog_set_changed(dialog, false); // Escape has nothing to discard from now on
    // The && skips ask_for_mac unless the scanner counts as new, so saving other fields makes no
    // connection. At the first start with the default address, the file is written without asking
    // the scanner.
    if (has_new_scanner(self_of(dialog), chosen) && !store_scanner(chosen, ask_for_mac(dialog, chosen)))
        fail(lang_get_string("scanner-edit", "ERROR: open scanner definition file"),
             KVN_ENV.path_cfg_scanner);
    if (!store_properties(self_of(dialog), chosen))
        fail(lang_get_string("setup", "ERROR: open kvn cfg"), KVN_ENV.path_user_cfg);
    clv_dialog_quit(dialog, 0);
}

// ---- the window ----

void add_separator(GtkWidget *box)
{
    GtkWidget *separator = gtk_hseparator_new();
    gtk_box_pack_start(GTK_BOX(box), separator, FALSE, TRUE, 0);
    gtk_widget_show(separator);
}

void add_browse(GtkWidget *entry, const char *tooltip, std::function<std::string(GtkWidget *entry)> choose)
{
    // The entry's parent is the row that holds it, so the button lands beside the entry.
    clv_box_add_button(gtk_widget_get_parent(entry), lang_get_string("setup", "Browse"), tooltip,
                       [entry, choose = std::move(choose)] {
                           // An empty path means that nothing was chosen; the entry then keeps its
                           // text.
                           if (const std::string path = choose(entry); !path.empty())
                               show_path(entry, path);
                       });
}

clv_setup::clv_setup(GtkWidget *self)
{
    clv_dialog_set_title(self, lang_get_string("setup", "Default Settings"));
    GtkWidget *area = clv_dialog_get_user_area(self);
    language = clv_script_from_mem(LANGUAGE, nullptr, "script-kvn-setup", nullptr);
    gtk_box_pack_start(GTK_BOX(area), language, FALSE, FALSE, 0);
    gtk_widget_show(language);
    // The language row is made by a script and not by the dialog, so its changes arrive as a
    // signal. The script has to exist by now, as it is named as the owner.
    kvn_script_signal_follow(self,
                             {{"signal-kvn-setup-changed", [self] { clv_dialog_set_changed(self, true); }}},
                             {.owner = clv_script_get_script(language).get()});

    scanner_name = clv_dialog_add_entry(self, nullptr, lang_get_string("setup", "Scanner name"));
    // Stays insensitive whatever the rights, since clv_setup_new unlocks only the address and the
    // proxy. save still reads it.
    gtk_widget_set_sensitive(scanner_name, FALSE);
    scanner = clv_dialog_add_entry(self, nullptr, lang_get_string("setup", "Scanner address"));
    proxy = clv_dialog_add_entry(self, nullptr, lang_get_string("setup", "Proxy address"));
    add_separator(area);
    capture_path = clv_dialog_add_index_entry(
        self, nullptr, lang_get_string("setup", "Capture directory top"), INDEX_ENTRY_PATH);
    add_browse(capture_path, lang_get_string("setup", "Browse capture directory"), [](GtkWidget *entry) {
        return dir_sel(entry, lang_get_string("setup", "Select image directory"),
                       clv_index_entry_get_text(entry).c_str());
    });
    finalize_path = clv_dialog_add_index_entry(self, nullptr, lang_get_string("setup", "Finalize path"),
                                               INDEX_ENTRY_PATH);
    add_browse(finalize_path, lang_get_string("setup", "Browse finalized images path"), [](GtkWidget *entry) {
        return dir_sel(entry, lang_get_string("setup", "Select finalized images directory"),
                       clv_index_entry_get_text(entry).c_str());
    });
    add_separator(area);
    viewer =
        clv_dialog_add_index_entry(self, nullptr, lang_get_string("setup", "Image viewer"), INDEX_ENTRY_PATH);
    add_browse(viewer, lang_get_string("setup", "Select image viewer"), [](GtkWidget *entry) {
        return file_sel_read(entry, lang_get_string("setup", "Select image Viewer"), "/usr/bin", nullptr);
    });
    add_separator(area);
    workstation = clv_dialog_add_entry(self, nullptr, lang_get_string("setup", "Workstation id"));
}

} // namespace

GtkWidget *clv_setup_new(bool first_start)
{
    // Static, because a GType name can be registered only once in a process.
    static const GType type = widget_class<clv_setup>("ClvSetup", clv_dialog_get_type());
    GtkWidget *dialog = widget_new(type);
    clv_setup &self = self_of(dialog);
    GtkWidget *save_button =
        clv_dialog_add_button(dialog, nullptr, lang_get_string("setup", "Save"),
                              lang_get_string("setup", "Save"), [dialog] { save(dialog); });
    clv_dialog_set_default_button(save_button);
    clv_dialog_add_button(dialog, nullptr, lang_get_string("setup", "Default"),
                          lang_get_string("setup", "Set all entrys to default"),
                          [dialog] { show_defaults(self_of(dialog)); });
    if (first_start) {
        gtk_window_set_deletable(GTK_WINDOW(dialog), FALSE);
        // Some window managers show the button all the same.
        on_event(dialog, "event", [](GdkEvent *event) { return event->type == GDK_DELETE; });
        // Together with the missing Cancel button and the blocked closing, this leaves Save as the
        // way out of the first start.
        clv_dialog_set_policy(dialog, DIALOG_NO_ESCAPE);
    } else {
        clv_dialog_set_policy(dialog, DIALOG_ASK_ON_DELETE);
        // Must be set before may() is used below: while it is null, every right is granted.
        self.cancel = clv_dialog_add_button(dialog, nullptr, lang_get_string("setup", "Cancel"),
                                            lang_get_string("setup", "Close this window"),
                                            [dialog] { clv_dialog_cancel(dialog); });
    }
    for (GtkWidget *const entry : {self.scanner, self.proxy})
        gtk_widget_set_sensitive(entry, self.may(SCANNER));
    // The parent row is locked, so that the Browse button goes with its entry. A portable
    // installation locks the capture path even for users with the right.
    for (GtkWidget *const entry : {self.capture_path, self.finalize_path})
        gtk_widget_set_sensitive(gtk_widget_get_parent(entry),
                                 self.may(FOLDERS) && !(global_prop.portable && entry == self.capture_path));
    show_stored(self);
    // Filling the fields can mark the dialog as changed. The mark is cleared afterwards, so that
    // closing without an edit has nothing to ask about.
    clv_dialog_set_changed(dialog, false);
    // Else nothing needs to be changed.
    gtk_widget_grab_focus(first_start && self.may(SCANNER) ? self.scanner : save_button);
    return dialog;
}

void dialog_setup()
{
    // The result of the run is not needed, as the first start offers no Cancel to tell apart from
    // Save.
    GtkWidget *dialog = clv_setup_new(true);
    clv_dialog_run(dialog);
    gtk_widget_destroy(dialog);
}
