/*
 * Keeps the hotkeys of the open job, the buttons made from them and the dialog that edits them in
 * step: load and the dialog's callback both redraw the buttons.
 */
#include "mainwin/job_hotkeys.h"

#include "foundation/clv_file.h"
#include "hotkeys/clv_hotkey_box.h"
#include "hotkeys/clv_hotkey_dialog.h"

job_hotkeys::~job_hotkeys()
{
    if (dialog_)
        gtk_widget_destroy(dialog_);
}

bool job_hotkeys::load(const std::string &file)
{
    if (dialog_) // it edits those of the job before
        gtk_widget_destroy(dialog_);
    bool is_read = true;
    if (!clv_exists(file.c_str()))
        table_.set({HOTKEY_APP_KVN, {}});
    else
        is_read = table_.load(file.c_str());
    show_buttons();
    return is_read;
}

void job_hotkeys::edit(const std::string &file, const char *message)
{
    GtkWidget *const dialog = clv_hotkey_dialog_open(
        top_, table_, file, HOTKEY_APP_KVN, [this] { show_buttons(); }, message);
    if (!dialog_) {
        dialog_ = dialog;
        // Clears the pointer when the user closes the dialog, so that load and the destructor do
        // not destroy it twice.
        g_signal_connect(dialog, "destroy", G_CALLBACK(gtk_widget_destroyed), &dialog_);
    }
}

void job_hotkeys::show_buttons() { buttons_ = init_hotkey_box(row_, buttons_, table_); }
