/*
 * Asks the user for file names, numbers and texts in small dialogs. The two file functions start
 * from the folder and name stored in the configuration for that kind of file, and remember()
 * stores the new choice for the next time. The integer and string questions both go through ask(),
 * which builds the dialog, runs it and reads the answer. A cancelled file choice gives an empty
 * path, a cancelled question gives nullopt.
 */
#include "hotkeys/hotkey_misc.h"

#include "config/kvn_env.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"

#include <algorithm>

namespace
{

// `folder` and `name` are configuration keys, not paths. `filter` is translated when a dialog
// opens, and `extension` goes to the write dialog alone.
struct kind_row {
    const char *folder, *name, *filter, *extension;
};

const kind_row &row_of(hotkey_file_kind kind)
{
    static constexpr kind_row SCRIPT = {"TestProperties.SignalFilePath", "TestProperties.SignalFileName",
                                        lang_dummy("", "hotkey",
                                                   "Korvane signal script (*.kvn-signal-script)"),
                                        "kvn-signal-script"},
                              SOURCE = {"TestProperties.HotkeySrcPath", "TestProperties.HotkeySrcName",
                                        lang_dummy("", "hotkey", "Korvane hotkey src file (*.hotkey-src)"),
                                        "hotkey-src"};
    return kind == HOTKEY_FILE_SOURCE ? SOURCE : SCRIPT;
}

std::string remember(const kind_row &row, std::string path)
{
    // An empty path is a cancelled choice: storing it would wipe the folder and name that the next
    // dialog starts with.
    if (!path.empty()) {
        const auto parts = clv_split_path_file(path);
        kvn_env_cfg_set_str(row.folder, parts.directory.c_str());
        kvn_env_cfg_set_str(row.name, parts.file.c_str());
    }
    return path;
}

// The widget that asks, in a dialog with nothing else.
template <class Read>
auto ask(GtkWidget *parent, const char *prompt, const std::function<GtkWidget *(GtkWidget *dialog)> &add,
         Read read) -> std::optional<decltype(read(parent))>
{
    GtkWidget *dialog = clv_dialog_new();
    clv_dialog_set_title(dialog, prompt);
    GtkWidget *value = add(dialog);
    clv_dialog_add_ok_cancel(dialog);
    gtk_widget_grab_focus(value);
    const bool done = clv_dialog_run_with_toplevel(dialog, parent, false) == 0;
    // Read before the dialog is destroyed, as the widget goes with it. The readers return an int
    // or a std::string, so the answer does not point into the widget.
    auto answer = done ? std::optional(read(value)) : std::nullopt;
    gtk_widget_destroy(dialog);
    return answer;
}

} // namespace

std::string hotkey_get_read_file_name(GtkWidget *parent, hotkey_file_kind kind, const char *title)
{
    const kind_row &row = row_of(kind);
    return remember(row, file_sel_read(parent, title, kvn_env_cfg_get_str(row.folder, "").c_str(),
                                       kvn_env_cfg_get_str(row.name, "").c_str(),
                                       {file_filter_of(lang_get_string("hotkey", row.filter))}));
}

std::string hotkey_get_write_file_name(GtkWidget *parent, hotkey_file_kind kind, const char *title)
{
    const kind_row &row = row_of(kind);
    return remember(row,
                    file_sel_write(parent, title, kvn_env_cfg_get_str(row.folder, "").c_str(),
                                   kvn_env_cfg_get_str(row.name, "").c_str(),
                                   {file_filter_of(lang_get_string("hotkey", row.filter))}, row.extension));
}

std::optional<int> clv_hotkey_misc_get_integer(GtkWidget *parent, const char *prompt, int minimum,
                                               int maximum, int present)
{
    const auto add = [&](GtkWidget *dialog) {
        // A present value below the minimum is raised: present 0 with minimum 1 shows 1. A
        // negative maximum means 1,000,000, while a maximum of 0 is kept as a limit.
        return clv_dialog_add_spin_button(dialog, clv_dialog_get_user_area(dialog), prompt,
                                          std::max(present, minimum), minimum,
                                          maximum < 0 ? 1'000'000 : maximum, 0);
    };
    return ask(parent, prompt, add,
               [](GtkWidget *spin) { return gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(spin)); });
}

std::optional<std::string> clv_hotkey_misc_get_string(GtkWidget *parent, const char *prompt,
                                                      const std::string &present)
{
    const auto add = [&](GtkWidget *dialog) {
        GtkWidget *entry = clv_dialog_add_entry(dialog, nullptr, prompt);
        gtk_entry_set_text(GTK_ENTRY(entry), present.c_str());
        // Cleared after the text is filled in, so that the preset does not count as an edit.
        clv_dialog_set_changed(dialog, false);
        return entry;
    };
    // OK on an empty entry gives an empty string, which callers can tell from the nullopt of a
    // cancel.
    return ask(parent, prompt, add,
               [](GtkWidget *entry) { return std::string(gtk_entry_get_text(GTK_ENTRY(entry))); });
}
