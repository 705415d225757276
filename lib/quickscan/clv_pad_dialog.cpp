/*
 * Builds two dialogs from one form, whose rows are tied to variables in the session's file. The
 * one for saving hides some rows through a signal that carries a mask; the one for the setup
 * leaves them and adds the scanner's rows, which only the device finder can fill. The chosen
 * scanner goes into a copy, and the caller gets it only when the dialog ended with "Ok".
 */
#include "quickscan/clv_pad_dialog.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "quickscan/pad_session.h"
#include "script/clv_dialog_cfg.h"
#include "script/signal_call.h"
#include "settings/clv_device_finder.h"

namespace
{

// The rows that a dialog may leave out.
enum pad_dialog_row : unsigned { IMAGE_1 = 0x1, DIRECTION = 0x10, VIEWER = 0x20, CAPTURE = 0x40 };

// Each visible_mask is a bit of pad_dialog_row written as a decimal number: 1, 2, 4 and 8 are the
// images from IMAGE_1 up, 16 is DIRECTION, 32 VIEWER and 64 CAPTURE. The two must change together.
// The destination directory has no mask, so no bit stands for it.
constexpr char FORM[] = R"form(version 1
no_check
variable "kvn-cfg-t" "cfg-pad-dialog";
item vbox "script-pad-dialog" {
  add = "box"; padding = 5;
  item cfg_box "pad_dialog_box" {
    kvn_cfg = "cfg-pad-dialog";
    signal_set_cfg = "signal-pad-dialog-set-cfg";
    signal_get_cfg = "signal-pad-dialog-get-cfg";
    signal_changed = "signal-pad-dialog-changed";
    signal_visible = "signal-pad-dialog-visible";
    label_x = 240; entry_x = 380; button_x = 160;
    item cfg_entry_browser "image_viewer" {
      label = lang_get_string("pad-dialog", "External image viewer directory");
      var = "pad.image_viewer"; typ = "str"; browse = "file"; visible_mask = 32;
    }
    item cfg_entry_browser "capture_path" {
      label = lang_get_string("pad-dialog", "Destination directory");
      var = "pad.image_path"; typ = "str"; browse = "directory"; default_env = "MY_PICTURES_PATH";
    }
    item cfg_check "capture_to_image_path" {
      label = lang_get_string("pad-dialog", "Copy with tmp file");
      var = "pad.capture_to_image_path"; typ = "int"; default_value = "0"; entry_x = 60; visible_mask = 64;
    }
    item cfg_combo "display_direction" {
      label = lang_get_string("pad-dialog", "Display direction");
      var = "pad.display_direction"; typ = "int"; default_value = "0"; entry_x = 160; visible_mask = 16;
      item cfg_combo_entry { label = lang_get_string("pad-dialog", "Standard"); value = "0"; }
      item cfg_combo_entry { label = lang_get_string("pad-dialog", "Reverse"); value = "1"; }
    }
    item cfg_separator { padding = 2; add = "box"; }
    item cfg_entry "image_01" {
      label = lang_get_string("pad-dialog", "Image 1");
      var = "ImageNames.image_01.name"; typ = "str"; default_value = "Image01"; visible_mask = 1; focus = 1;
    }
    item cfg_entry "image_02" {
      label = lang_get_string("pad-dialog", "Image 2");
      var = "ImageNames.image_02.name"; typ = "str"; default_value = "Image02"; visible_mask = 2;
    }
    item cfg_entry "image_03" {
      label = lang_get_string("pad-dialog", "Image 3");
      var = "ImageNames.image_03.name"; typ = "str"; default_value = "Image03"; visible_mask = 4;
    }
    item cfg_entry "image_04" {
      label = lang_get_string("pad-dialog", "Image 4");
      var = "ImageNames.image_04.name"; typ = "str"; default_value = "Image04"; visible_mask = 8;
    }
  }
}
)form";

// Both dialogs start here and use the session file of the same `directory`, so they work on the
// same stored values.
GtkWidget *dialog_new(const char *title, const std::string &directory)
{
    GtkWidget *const dialog = clv_dialog_new_from_cfg_script_data(FORM, "pad-dialog");
    clv_dialog_set_title(dialog, title);
    clv_dialog_set_cfg_file(dialog, pad_session_file(directory).c_str());
    return dialog;
}

// The scanner's rows, which the finder fills.
struct scanner_rows {
    // `chosen` is kept as a reference and written by choose(), so it has to live as long as the
    // dialog runs.
    scanner_rows(GtkWidget *dialog, kvn_scanner_cfg &chosen) : scanner(chosen)
    {
        GtkWidget *const area = clv_dialog_get_user_area(dialog), *const box = gtk_vbox_new(FALSE, 2);
        // The entries only display: insensitive, they take no typing, so name, host and proxy can
        // change only together, by way of the finder.
        const auto add = [dialog, box](const char *caption) {
            GtkWidget *const entry = clv_dialog_add_entry(dialog, box, caption);
            gtk_widget_set_sensitive(entry, FALSE);
            return entry;
        };
        name = add(lang_get_string("job", "Scanner name"));
        clv_box_add_button(gtk_widget_get_parent(name), lang_get_string("job", "S_elect/Add"),
                           lang_get_string("job", "Select/Add scanner"), [this, dialog] { choose(dialog); });
        host = add(lang_get_string("job", "Scanner address"));
        proxy = add(lang_get_string("job", "Proxy address"));
        gtk_box_pack_start(GTK_BOX(box), gtk_hseparator_new(), FALSE, TRUE, 4);
        gtk_box_pack_start(GTK_BOX(area), box, FALSE, TRUE, 0);
        // Packing puts the box at the end of the area; place 0 then moves it above what is there
        // already.
        gtk_box_reorder_child(GTK_BOX(area), box, 0);
        gtk_widget_show_all(box);
        show();
    }

    void show() const
    {
        gtk_entry_set_text(GTK_ENTRY(name), scanner.name.c_str());
        gtk_entry_set_text(GTK_ENTRY(host), scanner.host.c_str());
        gtk_entry_set_text(GTK_ENTRY(proxy), scanner.proxy.c_str());
    }

    // It can be const although it replaces the scanner: the member is a reference, and what it
    // refers to is the caller's.
    void choose(GtkWidget *dialog) const
    {
        GtkWidget *const finder = clv_device_finder_new();
        // 0 is the answer for "Ok". A finder that was closed with "Ok" but without a change is
        // treated like a cancelled one, so this dialog is not marked as changed for nothing.
        if (clv_dialog_run_with_toplevel(finder, dialog, true) != 0 || !clv_device_finder_if_changed(finder))
            return;
        scanner = clv_device_finder_get_scanner_cfg(finder);
        show();
        clv_dialog_set_changed(dialog, true);
    }

    GtkWidget *name, *host, *proxy;
    kvn_scanner_cfg &scanner;
};

} // namespace

bool clv_pad_dialog_save(GtkWidget *parent, const std::string &directory, const std::vector<bool> &views)
{
    GtkWidget *const dialog = dialog_new(lang_get_string("pad-dialog", "Quick Scan Save"), directory);
    // A save needs only the directory and the names. With views {true, false, true, false} the
    // mask starts as 0x70, gets 0x2 and 0x8, and "clr=122" is sent: Image 1 and Image 3 stay. The
    // bits from 0x10 up belong to other rows, so there is room for four views.
    unsigned hidden = DIRECTION | VIEWER | CAPTURE;
    for (size_t i = 0; i < views.size(); ++i)
        if (!views[i])
            hidden |= IMAGE_1 << i;
    // The form names this signal as its signal_visible, so it can be sent only once the dialog is
    // made, and it comes before the dialog runs so that the user does not see the rows go.
    kvn_script_signal_send("signal-pad-dialog-visible", ("clr=" + std::to_string(hidden)).c_str());
    return clv_dialog_run_with_toplevel(dialog, parent, true) == 0;
}

std::optional<kvn_scanner_cfg> clv_pad_dialog_setup(GtkWidget *parent, const std::string &directory,
                                                    const kvn_scanner_cfg &scanner)
{
    // The finder's choice goes into this copy, so that cancelling leaves the caller's scanner as
    // it was.
    kvn_scanner_cfg chosen = scanner;
    GtkWidget *const dialog = dialog_new(lang_get_string("pad-dialog", "Quick Scan Setup"), directory);
    // The handler of the select button holds the address of `rows`, which therefore must stay
    // until the dialog has run, though nothing here reads it.
    const scanner_rows rows(dialog, chosen);
    return clv_dialog_run_with_toplevel(dialog, parent, true) == 0 ? std::optional(chosen) : std::nullopt;
}
