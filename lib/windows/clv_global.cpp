/*
 * Builds two settings dialogs from form scripts held as text, one for the paths of outside tools
 * and one for company, person, address and station. The dialog's cfg variable is the hinge:
 * "-get-cfg" fills the entries from the cfg set there and "-set-cfg" stores the entries into it,
 * so the right cfg has to be set before a signal is sent. Save does not store into the cfg the
 * window was opened with but reads the file anew first, so that the work of others survives. The
 * variables dialog can also lend its form to a file of the user's choice, for export and import,
 * and takes its own cfg back afterwards.
 */
#include "windows/clv_global.h"

#include "config/cfg.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "platform/file_turn.h"
#include "platform/replace_file.h"
#include "script/clv_dialog_cfg.h"

#include <string>

namespace
{

// The signal names and "cfg-global-symbols" fit the name "global-symbols" given to
// clv_dialog_cfg_new and the suffixes given to clv_dialog_cfg_send: "-get-cfg" goes with
// "signal-global-symbols-get-cfg". Change them only together, or the buttons no longer reach the
// form.
constexpr char GLOBAL_SYMBOLS[] = R"(version 1
no_check
variable "kvn-cfg-t" "cfg-global-symbols";
item vbox "script-global-symbols" {
    add = "box"; padding = 5;
    item cfg_box "global_symbols_box" {
        signal_set_cfg = "signal-global-symbols-set-cfg";
        signal_get_cfg = "signal-global-symbols-get-cfg";
        signal_default = "signal-global-symbols-default";
        signal_changed = "signal-global-symbols-changed";
        kvn_cfg = "cfg-global-symbols";
        label_x = 240; entry_x = 420;
        item cfg_entry_browser "tesseract" {
            label = lang_get_string("global-symbols", "Path to Tesseract");
            entry_tooltip = lang_get_string("global-symbols", "Path to Tesserac. Variable: tesseract_exe");
            var = "GlobalSymbols.tesseract_exe"; remote = "tesseract_exe";
            default_value = "tesseract"; use_previous = 0; browse = "file";
        }
        item cfg_entry_browser "tesseract_data" {
            label = lang_get_string("global-symbols", "Path to Tessdata");
            entry_tooltip = lang_get_string("global-symbols", "Path to Tessdata. Variable: tesseract_exe");
            var = "GlobalSymbols.tesseract_tessdata"; remote = "tesseract_tessdata";
            default_value = "/usr/share/tesseract-ocr/5/tessdata"; use_previous = 0;
            browse = "directory";
        }
        item cfg_entry_browser "pdftk" {
            label = lang_get_string("global-symbols", "Path to PDFtk");
            entry_tooltip = lang_get_string("global-symbols", "Path to PDFtk. Variable: tesseract_exe");
            var = "GlobalSymbols.pdftk_exe"; remote = "pdftk_exe";
            default_value = "pdftk"; use_previous = 0; browse = "file";
        }
        item cfg_entry_browser "exiftool" {
            label = lang_get_string("global-symbols", "Path to exiftool");
            entry_tooltip = lang_get_string("global-symbols", "Path to exiftool. Variable: exiftool_exe");
            var = "GlobalSymbols.exiftool_exe"; remote = "exiftool_exe";
            default_value = "exiftool"; use_previous = 0; browse = "file";
        }
        item cfg_separator "global_symbols_separator" { padding = 2; add = "box"; }
        item cfg_entry_browser "python" {
            label = lang_get_string("global-symbols", "Python home path");
            var = "GlobalSymbols.python_home"; remote = "python_home";
            default_value = ""; use_previous = 0; browse = "directory";
        }
        item cfg_entry_browser "python" {
            label = lang_get_string("global-symbols", "Python libraray path");
            var = "GlobalSymbols.python_lib"; remote = "python_lib";
            default_value = ""; use_previous = 0; browse = "directory";
        }
    }
}
)";

// The same pattern of names as above, with "global-vars". The entries carry no default_value, and
// this dialog has no Default button. All are plain text except the station number, a spin button
// of type "int".
constexpr char GLOBAL_VARS[] = R"(version 1
no_check
variable "kvn-cfg-t" "cfg-global-vars";
item vbox "script-global-vars" {
    add = "box"; padding = 5;
    item cfg_box "global_vars" {
        signal_set_cfg = "signal-global-vars-set-cfg";
        signal_get_cfg = "signal-global-vars-get-cfg";
        signal_default = "signal-global-vars-default";
        signal_changed = "signal-global-vars-changed";
        kvn_cfg = "cfg-global-vars";
        label_x = 240; entry_x = 380;
        item cfg_entry "company" {
            label = lang_get_string("common", "Company"); entry_tooltip = "Variable: global_company";
            var = "GlobalVars.global_company"; remote = "global_vars_company";
            use_previous = 0;
        }
        item cfg_separator "global_vars_separator" { padding = 2; add = "box"; }
        item cfg_entry "first_name" {
            label = lang_get_string("common", "First Name"); entry_tooltip = "Variable: global_first_name";
            var = "GlobalVars.global_first_name"; remote = "global_vars_first_name";
            use_previous = 0;
        }
        item cfg_entry "last_name" {
            label = lang_get_string("common", "Last Name"); entry_tooltip = "Variable: global_last_name";
            var = "GlobalVars.global_last_name"; remote = "global_vars_last_name";
            use_previous = 0;
        }
        item cfg_separator "global_vars_separator" { padding = 2; add = "box"; }
        item cfg_entry "state" {
            label = lang_get_string("common", "State"); entry_tooltip = "Variable: global_state";
            var = "GlobalVars.global_state"; remote = "global_vars_state";
            use_previous = 0;
        }
        item cfg_entry "city" {
            label = lang_get_string("common", "City"); entry_tooltip = "Variable: global_city";
            var = "GlobalVars.global_city"; remote = "global_vars_city";
            use_previous = 0;
        }
        item cfg_entry "postal_code" {
            label = lang_get_string("common", "Postal Code"); entry_tooltip = "Variable: global_postal_code";
            var = "GlobalVars.global_postal_code"; remote = "global_vars_postal_code";
            use_previous = 0;
        }
        item cfg_entry "street_address" {
            label = lang_get_string("common", "Street Address");
            entry_tooltip = "Variable: global_street_address";
            var = "GlobalVars.global_street_address"; remote = "global_vars_street_address";
            use_previous = 0;
        }
        item cfg_entry "email_address" {
            label = lang_get_string("common", "E-Mail Address");
            entry_tooltip = "Variable: global_email_address";
            var = "GlobalVars.global_email_address"; remote = "global_vars_email_address";
            use_previous = 0;
        }
        item cfg_entry "province" {
            label = lang_get_string("common", "Province"); entry_tooltip = "Variable: global_province";
            var = "GlobalVars.global_province"; remote = "global_vars_province";
            use_previous = 0;
        }
        item cfg_separator "global_vars_separator" { padding = 2; add = "box"; }
        item cfg_entry "scan_station_id" {
            label = lang_get_string("common", "Scan Station ID"); entry_tooltip = "Variable: global_scan_station_id";
            var = "GlobalVars.global_scan_station_id"; remote = "global_vars_scan_station_id";
            use_previous = 0;
        }
        item cfg_spin "scan_station_number" {
            label = lang_get_string("common", "Scan Station Number");
            entry_tooltip = "Variable: global_scan_station_number";
            var = "GlobalVars.global_scan_station_number"; remote = "global_vars_scan_station_number";
            typ = "int"; entry_x = 100; use_previous = 0;
        }
    }
}
)";

// The parentheses make a std::string of the second half first. Without them two char pointers
// would be added, which does not compile.
std::string cannot_open(const std::string &path)
{
    return lang_get_string("dialog", "ERROR: open cfg file") + (": " + clv_str_valid(path));
}

// Fills the form from `cfg`. The variable comes first because "-get-cfg" reads from it, and the
// changed flag is cleared last because filling the entries may set it.
void show(GtkWidget *dialog, std::shared_ptr<kvn_cfg> cfg)
{
    clv_dialog_set_cfg_var(dialog, std::move(cfg));
    clv_dialog_cfg_send(dialog, "-get-cfg");
    clv_dialog_set_changed(dialog, false);
}

// Tells why; saving would put another file in its place.
bool is_protected(GtkWidget *dialog, const std::shared_ptr<kvn_cfg> &cfg)
{
    // A null cfg is asked about with an empty path. The test is made when the window is built, to
    // grey out Save, and again on each click, as the rights of the file can change while the
    // window is open.
    const std::string path = cfg ? cfg->file->path() : "";
    if (!write_protected(path.c_str()))
        return false;
    clv_dialog_set_status_line(
        dialog, LINE_WARNING,
        lang_get_string("dialog", "These settings are write-protected: only their owner can change them"));
    return true;
}

// What others have saved since the window was opened stays, where nothing was changed here.
bool save_changes(GtkWidget *dialog, const std::string &path, bool all)
{
    // Held until the function returns, so that reading the file and storing into it fall into one
    // turn. Otherwise somebody could save between the two, and those values would be overwritten
    // with older ones.
    const file_turn turn(path);
    const auto now = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    // Tested before the new cfg is handed to the dialog: after a failure the dialog keeps its
    // former cfg and the user's input, and the window stays open for another try.
    if (!turn.is_ours() || now->read_error)
        return clv_status_msg(dialog, icon_get("dlg_error"), cannot_open(path).c_str()), false;
    clv_dialog_set_cfg_var(dialog, now);
    // Example: the window was opened with city A and state X, the user types city B, and meanwhile
    // somebody saves state Y. "renew" brings Y into the untouched entry and leaves B, so B and Y
    // are stored. With `all` this step is left out, because after an import the entries have to
    // win over the file even where the user typed nothing. If the renewal fails, nothing is
    // stored.
    return (all || clv_dialog_cfg_send(dialog, "-get-cfg", "renew")) &&
           clv_dialog_cfg_send(dialog, "-set-cfg");
}

// When the file cannot be read the form stays empty, and nothing is saved. `has_imported`: all of the form is
// to be saved.
void add_save_button(GtkWidget *dialog, const std::shared_ptr<kvn_cfg> &cfg, const char *label,
                     const char *tooltip, void (*saved)(), const std::shared_ptr<bool> &has_imported = {})
{
    // The handler copies the shared pointers and so keeps the cfg and the import flag alive after
    // this function has returned. It uses cfg->file without a null test, which holds because the
    // button is insensitive whenever cfg is null or could not be read.
    GtkWidget *save = clv_dialog_add_button(dialog, nullptr, label, tooltip, [=] {
        if (is_protected(dialog, cfg) ||
            !save_changes(dialog, cfg->file->path(), has_imported && *has_imported))
            return;
        // Reached only once the form is stored. `saved` is called last, after the properties have
        // been read again, and may be null. Any failure before this point leaves the window open
        // with its input.
        kvn_env_cfg_write();
        kvn_env_read_properties();
        if (saved)
            saved();
        clv_dialog_quit(dialog, 0);
    });
    clv_dialog_set_default_button(save);
    // A write-protected file is still shown, so that the values can be looked up. Only Save is
    // insensitive then, and is_protected has put the reason into the status line.
    if (cfg && !cfg->read_error) {
        show(dialog, cfg);
        return gtk_widget_set_sensitive(save, !is_protected(dialog, cfg));
    }
    gtk_widget_set_sensitive(save, FALSE);
    clv_dialog_set_status_line(dialog, LINE_ERROR, cannot_open(cfg ? cfg->file->path() : "").c_str());
}

// Ends the run with 1, which the caller can tell from the 0 of Save.
void add_cancel_button(GtkWidget *dialog, const char *label, const char *tooltip)
{
    clv_dialog_add_button(dialog, nullptr, label, tooltip, [dialog] { clv_dialog_quit(dialog, 1); });
}

// ---- global variables in files of their own ----

std::vector<file_filter> filters()
{
    return {{lang_get_string("common", "KVN global variables (*.kvn-global-vars)"), "*.kvn-global-vars"}};
}

// Stores the form as it stands, unsaved input included, into a file chosen by the user. For this
// the dialog is lent a cfg for that file. An empty path means that no file was chosen, and nothing
// happens.
void export_vars(GtkWidget *dialog, const std::shared_ptr<kvn_cfg> &own)
{
    const std::string path = file_sel_write(dialog, lang_get_string("common", "Export"),
                                            KVN_ENV.path_custom_misc.c_str(), nullptr, filters());
    if (path.empty())
        return;
    // Remembered because storing may alter the flag. An export does not save the dialog's own
    // file, so input that was unsaved before has to count as unsaved afterwards.
    const bool changed = clv_dialog_get_changed(dialog);
    clv_dialog_set_cfg_var(dialog, kvn_cfg_new(path.c_str(), LOCK_MODE_NONE));
    clv_dialog_cfg_send(dialog, "-set-cfg");
    // Without this the dialog would stay bound to the exported file.
    clv_dialog_set_cfg_var(dialog, own);
    clv_dialog_set_changed(dialog, changed);
}

// Fills the form from a file chosen by the user and stores nothing: that is left to Save. True
// only if the entries have been filled; the caller then has Save store all of them.
bool import_vars(GtkWidget *dialog, const std::shared_ptr<kvn_cfg> &own)
{
    const std::string path = file_sel_read(dialog, lang_get_string("common", "Import"),
                                           KVN_ENV.path_custom_misc.c_str(), nullptr, filters());
    if (path.empty())
        return false;
    // A null cfg and a read error are treated alike, and both leave the form as it was.
    const auto imported = kvn_cfg_open(path.c_str(), LOCK_MODE_NONE);
    if (!imported || imported->read_error)
        return clv_status_msg(dialog, icon_get("dlg_error"), cannot_open(path).c_str()), false;
    show(dialog, imported);
    // The imported file is only a source, so the dialog's own cfg goes back at once. The flag has
    // to be set after show(), which clears it: the form now holds values that its own file may not
    // have.
    clv_dialog_set_cfg_var(dialog, own);
    clv_dialog_set_changed(dialog, true);
    return true;
}

} // namespace

GtkWidget *clv_global_symbols_new()
{
    GtkWidget *dialog = clv_dialog_cfg_new(GLOBAL_SYMBOLS, "global-symbols");
    gtk_widget_set_name(dialog, "ClvGlobalSymbols");
    clv_dialog_set_title(dialog, lang_get_string("global-symbols", "Global Symbols"));
    // The file is opened without a lock, and save_changes takes its turn only for the moment of
    // storing. The lambda captures nothing and can therefore be passed as the plain function
    // pointer `saved`; it makes the program read the tool paths again after Save.
    add_save_button(dialog, kvn_cfg_new(KVN_ENV.file_global_symbols.c_str(), LOCK_MODE_NONE),
                    lang_get_string("global-symbols", "_Save"), lang_get_string("global-symbols", "Save"),
                    [] { kvn_env_read_global_symbols(); });
    // Only sends the form its default signal; this handler writes no file.
    clv_dialog_add_button(dialog, nullptr, lang_get_string("global-symbols", "_Default"),
                          lang_get_string("global-symbols", "Set default values"),
                          [dialog] { clv_dialog_cfg_send(dialog, "-default"); });
    add_cancel_button(dialog, lang_get_string("global-symbols", "_Cancel"),
                      lang_get_string("global-symbols", "Close this window without changes"));
    return dialog;
}

GtkWidget *clv_global_vars_new()
{
    GtkWidget *dialog = clv_dialog_cfg_new(GLOBAL_VARS, "global-vars");
    gtk_widget_set_name(dialog, "ClvGlobalVars");
    clv_dialog_set_title(dialog, lang_get_string("global-vars", "Global Variables"));
    // Kept in a variable because Save, Export and Import need the same cfg: the latter two put it
    // back into the dialog when they are done with the other file.
    const std::shared_ptr<kvn_cfg> cfg = kvn_cfg_new(KVN_ENV.file_global_vars.c_str(), LOCK_MODE_NONE);
    // Starts as false. It is shared because the handlers of Save and Import both use it long after
    // this function has returned.
    const auto has_imported = std::make_shared<bool>();
    add_save_button(dialog, cfg, lang_get_string("common", "_Save"), lang_get_string("common", "Save"),
                    nullptr, has_imported);
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Export"), nullptr,
                          [dialog, cfg] { export_vars(dialog, cfg); });
    // With |= an import that is cancelled or fails does not take back an earlier one: true, then
    // false, stays true. A plain assignment would make Save renew the entries from the file and so
    // lose imported values.
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Import"), nullptr,
                          [=] { *has_imported |= import_vars(dialog, cfg); });
    add_cancel_button(dialog, lang_get_string("common", "_Cancel"),
                      lang_get_string("common", "Close this window without changes"));
    return dialog;
}
