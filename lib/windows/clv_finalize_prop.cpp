/*
 * Lets the user edit the finalize settings in a dialog that is built from a layout script held as
 * text. The script ties each entry to a setting by its `var`, the settings object is attached
 * before the dialog runs, and the result goes back to the caller, for whom 0 means that the
 * settings should be read again.
 */
#include "windows/clv_finalize_prop.h"

#include "dialog/dialog_rows.h"
#include "finalize/finalize_queue.h"
#include "foundation/lang.h"
#include "script/clv_dialog_cfg.h"

namespace
{

// The labels are translated, while `var` and `value` are what the settings hold and must stay as
// they are. The default "none" has to match the value of an entry, here "Default". The text ends
// at the first closing parenthesis followed by a quote, so the script must not contain that pair.
constexpr char SCRIPT[] = R"(
variable "kvn-cfg-t" "cfg-finalize-properties";
item vbox "script-finalize-properties" {
  item cfg_box "finalize_properties_box" {
    kvn_cfg = "cfg-finalize-properties";
    signal_set_cfg = "signal-finalize-properties-set-cfg";
    signal_get_cfg = "signal-finalize-properties-get-cfg";
    signal_default = "signal-finalize-properties-default";
    signal_changed = "signal-finalize-properties-changed";
    item cfg_check "finalize_properties_finalize_auto_start" {
      label = lang_get_string("finalize", "Finalize auto start");
      var = "FinalizeProperties.FinalizeAutoStart"; typ = "int"; default_value = "1";
      label_x = 240; entry_x = 60;
    }
    item cfg_separator "kvn_properties_separator" { padding = 2; }
    item cfg_combo "kvn_properties_additional_language" {
      label = lang_get_string("finalize", "Additional Language");
      var = "ADDITIONAL_LANGUAGE"; kvn_env_var = 1; restart = 1; default_value = "none";
      label_x = 240; entry_x = 180;
      item cfg_combo_entry "default" { label = lang_get_string("finalize", "Default"); value = "none"; }
      item cfg_combo_entry "khmer" { label = lang_get_string("finalize", "Central Khmer"); value = "khm"; }
    }
  }
})";

} // namespace

int clv_finalize_prop(GtkWidget *parent)
{
    GtkWidget *dialog = clv_dialog_new_from_cfg_script_data(SCRIPT, "finalize-properties");
    gtk_widget_set_name(dialog, "ClvFinalizeProp");
    clv_dialog_set_title(dialog, lang_get_string("finalize", "FINALIZE Properties"));
    // The text sent here is the ending of signal_default in the script, so the two have to change
    // together.
    GtkWidget *button = clv_dialog_add_button(dialog, nullptr, lang_get_string("finalize", "_Default"),
                                              lang_get_string("finalize", "Set default values"),
                                              [dialog] { clv_dialog_cfg_send(dialog, "-default"); });
    gtk_box_reorder_child(GTK_BOX(gtk_widget_get_parent(button)), button, 1); // beside Ok
    clv_dialog_set_cfg_var(dialog, finalize_properties());
    return clv_dialog_run_with_toplevel(dialog, parent, true);
}
