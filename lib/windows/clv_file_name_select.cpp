/*
 * Asks for the name, the info text and the job index of a template. A change of the name runs
 * check_name, which sets the status line and the save button; save then asks before an overwrite
 * and ends the run with 0 to go ahead or 1 to stop. The run itself writes no file:
 * clv_file_name_select_save_job_file does that, as a separate call that still needs the dialog for
 * the info text. The directory should be set before the name, because setting it does not repeat
 * the check.
 */
#include "windows/clv_file_name_select.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/scrolled.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "pages/index_form.h"

#include <ctime>

namespace
{

struct clv_file_name_select {
    explicit clv_file_name_select(GtkWidget *self);
    GtkWidget *name, *info, *save;
    // Null is also what tells clv_file_name_select_save_job_file to go by its own argument.
    GtkWidget *default_template = nullptr; // null: not offered
    GtkWidget *index;                      // the frame of the job index
    index_form values{JOB_INDEX_FORM};
    std::string directory;
};

clv_file_name_select &self_of(GtkWidget *dialog) { return members<clv_file_name_select>(dialog); }

// It becomes the name of a folder, and must not lead to another one.
bool is_plain(const std::string &name)
{
    // ".." is refused anywhere, so "a..b" fails while "a.b" passes this test; a lone "." would be
    // the directory itself. The searches find nothing in an empty name, so check_name tests for
    // that separately.
    return name.find_first_of("/\\") == name.npos && name.find("..") == name.npos && name != "." &&
           clv_path_invalid_at(name) == 0;
}

bool is_taken(const std::string &directory, const std::string &name)
{
    // Without a directory no name counts as taken, and save then asks nothing. With one, a file
    // counts as much as a folder.
    return !directory.empty() && clv_exists(gen_path({directory, name}).c_str());
}

void check_name(GtkWidget *dialog)
{
    const clv_file_name_select &self = self_of(dialog);
    const std::string name = clv_file_name_select_get_name(dialog);
    // `plain` comes first, so a name with a slash or ".." is never made into a path and looked up
    // on disk.
    const bool plain = is_plain(name), taken = plain && !name.empty() && is_taken(self.directory, name);
    // Looked up in the shared folder whatever directory the dialog was given, so a builtin name is
    // recognised when saving elsewhere too.
    const bool shipped =
        plain && !name.empty() && is_taken(gen_path({KVN_ENV.path_share, "job-templates"}), name);

    gtk_button_set_label(GTK_BUTTON(self.save), taken ? lang_get_string("file-name-select", "_Overwrite")
                                                      : lang_get_string("file-name-select", "_Save"));
    // & binds tighter than ||: a builtin name is open to saving only with the
    // DEBUG_SHIPPED_TEMPLATES flag. An empty name disables the button without any message.
    gtk_widget_set_sensitive(self.save, plain && !name.empty() &&
                                            (!shipped || global_prop.debug_flags & DEBUG_SHIPPED_TEMPLATES));
    // There is one line for one message, so the order ranks them. A name that is both builtin and
    // taken shows the builtin text, while the button already reads "Overwrite".
    if (!plain)
        clv_dialog_set_status_line(dialog, LINE_ERROR,
                                   lang_get_string("file-name-select", "ERROR: Invalid character in name!"));
    else if (shipped)
        clv_dialog_set_status_line(dialog, LINE_ERROR,
                                   lang_get_string("file-name-select", "INFO: Builtin template!"));
    else if (taken)
        clv_dialog_set_status_line(dialog, LINE_WARNING,
                                   lang_get_string("file-name-select", "WARNING: File exist!"));
    else
        clv_dialog_set_status_line(dialog, LINE_DEFAULT, nullptr);
}

void save(GtkWidget *dialog)
{
    enum { CANCEL = 6, OVERWRITE = 8, BACK = 10 };
    // A name that is still free raises no question and counts as agreed.
    int answer = OVERWRITE;
    if (is_taken(self_of(dialog).directory, clv_file_name_select_get_name(dialog)))
        answer = clv_status_ask(dialog, icon_get("dlg_question"), lang_get_string("common", "File exist!"),
                                {{lang_get_string("common", "Back"), BACK},
                                 {lang_get_string("common", "Overwrite"), OVERWRITE},
                                 {lang_get_string("common", "Cancel"), CANCEL}});
    // Back leaves the dialog open for another name. Any answer other than Back and Overwrite ends
    // the run with 1.
    if (answer != BACK)
        clv_dialog_quit(dialog, answer == OVERWRITE ? 0 : 1);
}

GtkWidget *add_frame(GtkWidget *box, const char *title)
{
    GtkWidget *frame = gtk_frame_new(title);
    gtk_box_pack_start(GTK_BOX(box), frame, FALSE, FALSE, 1);
    return frame;
}

clv_file_name_select::clv_file_name_select(GtkWidget *self)
{
    GtkWidget *frame =
        add_frame(clv_dialog_get_user_area(self), lang_get_string("file-name-select", "Template"));
    GtkWidget *box = gtk_vbox_new(FALSE, 5);
    gtk_container_set_border_width(GTK_CONTAINER(box), 5);
    gtk_container_add(GTK_CONTAINER(frame), box);
    gtk_widget_show_all(frame);
    name = clv_dialog_add_entry(self, box, lang_get_string("file-name-select", "Name:"));
    info = clv_dialog_add_entry(self, box, lang_get_string("file-name-select", "Info:"));
    // Offered only when every bit of the debug flags is set; a single flag such as
    // DEBUG_SHIPPED_TEMPLATES is not enough.
    if (global_prop.debug_flags == ~0u)
        default_template =
            clv_dialog_add_check_button(self, box, lang_get_string("job", "Save as default template"));
    index = add_frame(box, lang_get_string("job", "Job index"));
    gtk_alignment_set_padding(GTK_ALIGNMENT(values.widget), 5, 5, 0, 0);
    gtk_container_add(GTK_CONTAINER(index),
                      scrolled_new(values.widget, 400)); // some jobs have many variables
    gtk_widget_set_no_show_all(index, TRUE);             // until it has a form

    // Inside the constructor `save` is the button, so the function of that name needs the leading
    // colons.
    save = clv_dialog_add_button(self, nullptr, lang_get_string("file-name-select", "_Save"),
                                 lang_get_string("file-name-select", "Save file"), [self] { ::save(self); });
    clv_dialog_set_default_button(save);
    // The name starts empty and check_name has not run yet, so the button has to be switched off
    // by hand.
    gtk_widget_set_sensitive(save, FALSE);
    clv_dialog_add_button(self, nullptr, lang_get_string("file-name-select", "_Cancel"),
                          lang_get_string("file-name-select", "Close this window"),
                          [self] { clv_dialog_cancel(self); });
    // Connected after the buttons are made, because check_name writes to the save button.
    on_signal(name, "changed", [self] { check_name(self); });
    on_signal(self, "show", [self] { gtk_widget_grab_focus(self_of(self).name); });
}

} // namespace

GtkWidget *clv_file_name_select_new()
{
    static const GType type = widget_class<clv_file_name_select>("ClvFileNameSelect", clv_dialog_get_type());
    return widget_new(type);
}

void clv_file_name_select_set_path(GtkWidget *dialog, const char *directory)
{
    // Null becomes an empty directory, in which is_taken finds nothing. A name already entered is
    // checked against the new directory only when it next changes.
    self_of(dialog).directory = directory ? directory : "";
}

void clv_file_name_select_set_name(GtkWidget *dialog, const char *name)
{
    // Changing the text emits "changed", so a name set by the program goes through check_name like
    // a typed one.
    gtk_entry_set_text(GTK_ENTRY(self_of(dialog).name), name ? name : "");
}

std::string clv_file_name_select_get_name(GtkWidget *dialog)
{
    // check_name, save and the caller all get the name from here, so what was checked is exactly
    // what is used, without surrounding blanks.
    return clv_str_trim(gtk_entry_get_text(GTK_ENTRY(self_of(dialog).name)));
}

void clv_file_name_select_set_short_comment(GtkWidget *dialog, const char *comment)
{
    gtk_entry_set_text(GTK_ENTRY(self_of(dialog).info), comment ? comment : "");
}

std::string clv_file_name_select_get_short_comment(GtkWidget *dialog)
{
    return gtk_entry_get_text(GTK_ENTRY(self_of(dialog).info));
}

void clv_file_name_select_set_script(GtkWidget *dialog, const char *file)
{
    clv_file_name_select &self = self_of(dialog);
    self.values.set_script(file, {.vertical = false});
    // The frame follows the form: after set_script the form's widget tells whether there is
    // anything to show, and an empty frame would only take up room.
    gtk_widget_set_visible(self.index, gtk_widget_get_visible(self.values.widget));
    gtk_widget_grab_focus(self.name);
}

void clv_file_name_select_set_cfg(GtkWidget *dialog, std::shared_ptr<kvn_cfg> cfg)
{
    self_of(dialog).values.send("set-value", "mode=edit"); // the number that it shows is the next job's
    self_of(dialog).values.store(std::move(cfg));
}

void clv_file_name_select_get_cfg(GtkWidget *dialog, std::shared_ptr<kvn_cfg> cfg)
{
    self_of(dialog).values.show(std::move(cfg));
}

int clv_file_name_select_save_job_file(GtkWidget *dialog, const char *directory, const char *name,
                                       bool default_template)
{
    const clv_file_name_select &self = self_of(dialog);
    // Where the check button exists, its state replaces the caller's argument.
    if (self.default_template)
        default_template = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(self.default_template));
    const std::string path = gen_path({directory, "job"});
    const auto job = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    // A job file that was not read properly is not written either; it falls through to the message
    // below.
    if (job && !job->read_error) {
        kvn_cfg_item &root = job->root;
        kvn_cfg_id_set_int(root, "Job.CreateTime", static_cast<int32_t>(time(nullptr)));
        kvn_cfg_id_set_str(root, "Job.ShortInfo", clv_file_name_select_get_short_comment(dialog).c_str());
        // The three entries get the same name, and it is the caller's `name`, not the text in the
        // entry. The info text, in contrast, comes from the dialog.
        for (const char *id : {"Job.JobTemplateName", "Job.JobName", "Job.JobTemplateId"})
            kvn_cfg_id_set_str(root, id, name);
        kvn_cfg_id_set_int(root, "Job.DefaultTemplate", default_template);
        if (kvn_cfg_write(*job) == 0)
            return 0;
    }
    // Reached after a failed read as well as a failed write, with the same text for both; the path
    // shows which file it was.
    clv_status_msg(dialog, icon_get("dlg_error"),
                   (lang_get_string("file-name-select", "ERROR: open job file") + ("\n" + path)).c_str());
    return 1;
}
