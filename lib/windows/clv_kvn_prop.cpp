/*
 * Builds the dialog for the program's own properties from a form script, wrapped into a scrolled
 * area. It works directly on KVN_ENV.cfg, with no cfg of its own. Ok and Apply share apply(),
 * which stores the form in the cfg, writes it out, reads the properties again and then tells the
 * rest of the program by signals; that order matters, since each step builds on the one before. Ok
 * closes the window only if the form could be stored.
 */
#include "windows/clv_kvn_prop.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/scrolled.h"
#include "foundation/lang.h"
#include "script/clv_dialog_cfg.h"
#include "script/signal_call.h"

namespace
{

// Four entries are marked kvn_env_var: language, icon set, external viewer and additional
// language. Their `var` is a bare name, while the others use "KvnProperties." and a key. All of
// the four but the viewer also carry restart. In the combos the stored number is `value` and not
// the position: KvnStartup lists 1, 2, 6, 3, 4, 5, so entries can be moved freely, but a number
// that users have stored must keep its meaning. AfterFinalizeDialog uses the same numbers for the
// same choices: 1, 4 and 5.
constexpr char SCRIPT[] = R"form(version 1
no_check
variable "kvn-cfg-t" "cfg-kvn-properties";
item vbox "script-kvn-properties" {
  add = "box"; padding = 5;
  item cfg_box "kvn_properties_box" {
    signal_set_cfg = "signal-kvn-properties-set-cfg";
    signal_get_cfg = "signal-kvn-properties-get-cfg";
    signal_default = "signal-kvn-properties-default";
    signal_changed = "signal-kvn-properties-changed";
    kvn_cfg = "cfg-kvn-properties";
    item cfg_check "kvn_properties_display_reverse" {
      label = lang_get_string("kvn-properties", "Display reverse"); remote = "KvnProperties.DisplayReverse";
      var = "KvnProperties.DisplayDirection"; typ = "int"; default_value = "0";
      label_x = 240; entry_x = 60;
    }
    item cfg_combo "kvn_properties_scrollbar_gravity" {
      label = lang_get_string("kvn-properties", "Scrollbar position");
      remote = "KvnProperties.ScrollbarGravity";
      var = "KvnProperties.ScrollbarGravity"; typ = "int"; default_value = "1";
      label_x = 240; entry_x = 240;
      item cfg_combo_entry { label = lang_get_string("kvn-properties", "Top"); value = "0"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Bottom"); value = "1"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Left"); value = "2"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Right"); value = "3"; }
    }
    item cfg_separator { padding = 2; add = "box"; }
    item cfg_combo "kvn_properties_kvn_startup" {
      label = lang_get_string("kvn-properties", "KVN start"); remote = "KvnProperties.KvnStartup";
      var = "KvnProperties.KvnStartup"; typ = "int"; default_value = "1";
      label_x = 240; entry_x = 240;
      item cfg_combo_entry { label = lang_get_string("kvn-properties", "Pre job mode"); value = "1"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Load last job"); value = "2"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Load last job (Viewer Mode)"); value = "6"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Edit last job"); value = "3"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Create job dialog"); value = "4"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Job browser"); value = "5"; }
    }
    item cfg_combo "kvn_properties_after_finalize_dialog" {
      label = lang_get_string("kvn-properties", "Action after finalize dialog");
      remote = "KvnProperties.AfterFinalizeDialog";
      var = "KvnProperties.AfterFinalizeDialog"; typ = "int"; default_value = "1";
      label_x = 240; entry_x = 240;
      item cfg_combo_entry { label = lang_get_string("kvn-properties", "Pre job mode"); value = "1"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Create job dialog"); value = "4"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Job browser"); value = "5"; }
    }
    item cfg_separator { padding = 2; add = "box"; }
    item cfg_share_combo "kvn_setup_language_combo" {
      label = lang_get("tooltip", "setup", "Language");
      share = "languages"; restart = 1; kvn_env_var = 1;
      var = "LANGUAGE_FILE"; typ = "str"; default_value = "english";
      label_x = 240; entry_x = 240;
    }
    item cfg_share_combo "kvn_setup_icon_combo" {
      label = lang_get("tooltip", "kvn-properties", "Select Icon Set");
      share = "icons"; restart = 1; kvn_env_var = 1;
      var = "USER_ICON_SET"; typ = "str"; default_value = "2023";
      label_x = 240; entry_x = 240;
    }
    item cfg_separator { padding = 2; add = "box"; }
    item cfg_color "kvn_properties_error_color" {
      label = lang_get_string("kvn-properties", "Error color"); remote = "KvnProperties.BgErrorColor";
      var = "KvnProperties.BgErrorColor"; default_value = "#ff0000";
      label_x = 240; entry_x = 60;
    }
    item cfg_color "kvn_properties_warning_color" {
      label = lang_get_string("kvn-properties", "Warning color"); remote = "KvnProperties.BgWarningColor";
      var = "KvnProperties.BgWarningColor"; default_value = "#ff7e00";
      label_x = 240; entry_x = 60;
    }
    item cfg_color "kvn_properties_info_color" {
      label = lang_get_string("kvn-properties", "Info color"); remote = "KvnProperties.BgInfoColor";
      var = "KvnProperties.BgInfoColor"; default_value = "#ffd306";
      label_x = 240; entry_x = 60;
    }
    item cfg_color "kvn_properties_question_color" {
      label = lang_get_string("kvn-properties", "Question color"); remote = "KvnProperties.BgQuestionColor";
      var = "KvnProperties.BgQuestionColor"; default_value = "#895eb1";
      label_x = 240; entry_x = 60;
    }
    item cfg_color "kvn_properties_work_color" {
      label = lang_get_string("kvn-properties", "Work color"); remote = "KvnProperties.BgWorkColor";
      var = "KvnProperties.BgWorkColor"; default_value = "#047bcb";
      label_x = 240; entry_x = 60;
    }
    item cfg_color "kvn_properties_ready_color" {
      label = lang_get_string("kvn-properties", "Ready color"); remote = "KvnProperties.BgReadyColor";
      var = "KvnProperties.BgReadyColor"; default_value = "#63b832";
      label_x = 240; entry_x = 60;
    }
    item cfg_separator { padding = 2; add = "box"; }
    item cfg_check "kvn_properties_VarBoxHideOpenClose" {
      label = lang_get_string("kvn-properties", "Hide Open/Close Button");
      remote = "KvnProperties.VarBoxHideOpenClose";
      var = "KvnProperties.VarBoxHideOpenClose"; typ = "int"; default_value = "0";
      label_x = 240; entry_x = 60;
    }
    item cfg_check "kvn_properties_save_workspace_immediately" {
      label = lang_get_string("kvn-properties", "Save Workspace Immediately");
      remote = "KvnProperties.SaveWorkspaceImmediately";
      var = "KvnProperties.SaveWorkspaceImmediately"; typ = "int"; default_value = "1";
      label_x = 240; entry_x = 60;
    }
    item cfg_check "kvn_properties_image_extensions" {
      label = lang_get_string("kvn-properties", "Display image extensions");
      remote = "KvnProperties.DisplayImageExtensions";
      var = "KvnProperties.DisplayImageExtensions"; typ = "int"; default_value = "1";
      label_x = 240; entry_x = 60;
    }
    item cfg_entry_browser "external_viewer" {
      label = lang_get_string("kvn-properties", "External viewer");
      remote = "ExternalViewer"; browse = "file";
      var = "USER_IMAGE_VIEWER"; kvn_env_var = 1; default_var = "SYSTEM_IMAGE_VIEWER"; typ = "str"; default_value = "";
      label_x = 240; entry_x = 240;
    }
    item cfg_check "kvn_properties_check_hotkey_busy" {
      label = lang_get_string("kvn-properties", "Check hotkey busy");
      remote = "KvnProperties.CheckHotkeyBusy";
      var = "KvnProperties.CheckHotkeyBusy"; typ = "int"; default_value = "0";
      label_x = 240; entry_x = 60;
    }
    item cfg_combo "kvn_display_preview_image" {
      label = lang_get_string("disp", "Display Preview or Image");
      remote = "KvnProperties.DisplayPreviewImage";
      var = "KvnProperties.DisplayPreviewImage"; typ = "int"; default_value = "1";
      label_x = 240; entry_x = 240;
      item cfg_combo_entry { label = lang_get_string("disp", "Preview"); value = "1"; }
      item cfg_combo_entry { label = lang_get_string("disp", "Image"); value = "0"; }
    }
    item cfg_check "kvn_properties_check_image_sizes" {
      label = lang_get_string("kvn-properties", "Check Image Sizes After Scan");
      remote = "KvnProperties.CheckImageSizes";
      var = "KvnProperties.CheckImageSizes"; typ = "int"; default_value = "1";
      label_x = 240; entry_x = 60;
    }
    item cfg_combo "kvn_properties_additional_language" {
      label = lang_get_string("disp", "Additional Language"); kvn_env_var = 1; restart = 1;
      var = "ADDITIONAL_LANGUAGE"; typ = "str"; default_value = "none";
      label_x = 240; entry_x = 240;
      item cfg_combo_entry { label = lang_get_string("disp", "Default"); value = "none"; }
      item cfg_combo_entry { label = lang_get_string("disp", "Central Khmer"); value = "khm"; }
    }
  }
}
)form";

// False: the form could not be stored, and has told why.
bool apply(GtkWidget *dialog)
{
    // Comes first because the steps below write and read what this puts into the cfg. On failure
    // nothing has been written and no signal sent.
    if (!clv_dialog_cfg_send(dialog, "-set-cfg"))
        return false;
    // The second write is tried only if the first has succeeded. A failure is reported but does
    // not end the function: the form has already been stored in the cfg, so the properties are
    // still read, the signals sent, and true is returned.
    if (kvn_env_cfg_write() != 0 || kvn_write_env() != 0)
        clv_status_msg(dialog, icon_get("dlg_error"), lang_get_string("setup", "ERROR: open kvn cfg"));
    // Before the signals, so that whoever receives one and looks at the properties finds the new
    // values.
    kvn_env_read_properties();
    // These two name the dialog as their sender. The first is also the form's own signal_changed,
    // so keep the name in step with the script above.
    for (const char *signal : {"signal-kvn-properties-changed", "signal-finalize-properties-changed"})
        kvn_script_signal_send({.name = signal, .sender = dialog});
    // Sent last, when the properties are in force and their change has been announced.
    for (const char *signal : {"signal-kvn-load-user-view", "signal-workspace-load"})
        kvn_script_signal_send(signal);
    // Matters for Apply, which leaves the window open: what has just been stored no longer counts
    // as a change.
    clv_dialog_set_changed(dialog, false);
    return true;
}

// The form is higher than small screens.
void make_scroll(GtkWidget *dialog)
{
    // Moves the form out of the dialog's user area into a scrolled one and puts that in its place.
    // It takes the first child of the area for the form, so it has to be called after
    // clv_dialog_cfg_new and before anything else is packed in front.
    GtkWidget *const area = clv_dialog_get_user_area(dialog);
    // Frees the list at the end of the function, but not the widgets in it. An empty area gives a
    // null list, and there is nothing to wrap.
    g_autoptr(GList) forms = gtk_container_get_children(GTK_CONTAINER(area));
    if (!forms)
        return;
    GtkWidget *const form = GTK_WIDGET(forms->data);
    // Removing a widget drops the container's reference, which may be the last one and would
    // destroy the form. This hold carries it over until the scrolled area has taken it, and ends
    // with the function.
    const widget_hold held = hold_widget(form);
    gtk_container_remove(GTK_CONTAINER(area), form);
    GtkWidget *const scrolled = scrolled_new(form, 560);
    // Expands and fills, so the scrolled area gets the additional height when the window grows.
    gtk_box_pack_start(GTK_BOX(area), scrolled, TRUE, TRUE, 0);
    // Only the new wrapper needs showing; being moved does not change whether the form itself is
    // visible.
    gtk_widget_show(scrolled);
}

} // namespace

GtkWidget *clv_kvn_prop_new()
{
    // The name fits the "signal-kvn-properties-" names in the script, to which apply() and the
    // Default button add "-set-cfg" and "-default".
    GtkWidget *const dialog = clv_dialog_cfg_new(SCRIPT, "kvn-properties");
    gtk_widget_set_name(dialog, "ClvKvnProp");
    make_scroll(dialog);
    clv_dialog_set_title(dialog, lang_get_string("kvn-prop", "KVN Properties"));
    // The cfg shared with the rest of the program, not a copy: what "-set-cfg" stores is seen by
    // its other users at once, even before it is written to disk.
    clv_dialog_set_cfg_var(dialog, KVN_ENV.cfg);
    // The default button of the dialog. If apply() returns false the window stays open, so that
    // the input can be corrected.
    clv_dialog_set_default_button(clv_dialog_add_button(dialog, nullptr, lang_get_string("kvn-prop", "_Ok"),
                                                        lang_get_string("kvn-prop", "Ok"), [dialog] {
                                                            if (apply(dialog))
                                                                clv_dialog_quit(dialog, 0);
                                                        }));
    // Sends the form its default signal and nothing more: apply() is not called, so no file is
    // written and no other part of the program is told.
    clv_dialog_add_button(dialog, nullptr, lang_get_string("kvn-prop", "_Default"),
                          lang_get_string("kvn-prop", "Set default values"),
                          [dialog] { clv_dialog_cfg_send(dialog, "-default"); });
    // Only with every bit of the debug flags set; a single cleared bit hides the button. The
    // result of apply() is not needed here, as the window stays open either way.
    if (global_prop.debug_flags == ~0u)
        clv_dialog_add_button(dialog, nullptr, lang_get_string("kvn-prop", "_Apply"),
                              lang_get_string("kvn-prop", "Apply changes"), [dialog] { apply(dialog); });
    // Does not go through apply(), so the entries are not stored.
    clv_dialog_add_button(dialog, nullptr, lang_get_string("kvn-prop", "_Cancel"),
                          lang_get_string("kvn-prop", "Close this window"),
                          [dialog] { clv_dialog_cancel(dialog); });
    return dialog;
}
