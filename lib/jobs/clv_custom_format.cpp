#include "jobs/clv_custom_format.h"

#include "config/global_prop.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "job/custom_format.h"
#include "job/image_files_misc.h"
#include "parameters/drx_par_str.h"
#include "settings/clv_parbox.h"

#include <gdk/gdkkeysyms.h>

namespace
{

struct clv_custom_format {
    explicit clv_custom_format(GtkWidget *self);
    void open(edited_format its_format);
    void build(const std::string &values);
    std::string values() const;
    std::string path_of(const std::string &file) const;
    std::string read(const std::string &file, const char *key, const char *otherwise) const;

    void show_error() const;
    bool store(const std::string &file, const std::string &its_prefix) const;
    void tell_not_written(const std::string &file) const;
    void save() const;
    void duplicate();
    void import(const char *title, const file_filter &filter, const std::string &folder);

    GtkWidget *self, *parbox, *save_button = nullptr;
    edited_format format;
    std::string prefix;
    std::string kept; // the values that the form began with, also those that it does not show
};

clv_custom_format::clv_custom_format(GtkWidget *its_self)
    : self(its_self),
      parbox(clv_parbox_new(PARBOX_HIDE_ALL | PARBOX_HIDE_SEARCH | PARBOX_HIDE_CLOSE | PARBOX_HIDE_INFO))
{
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 900, 700);
    clv_dialog_set_policy(self, DIALOG_ASK_ON_DELETE);
    clv_parbox_set_ignore_modes(parbox, true);
    clv_parbox_set_sizes(parbox, {.label = 250, .setting = 380});
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), parbox, TRUE, TRUE, 0);
    gtk_widget_show(parbox);

    on_signal(self, "show", [this] { // what is typed belongs to the first setting, not to the tab of its page
        if (GTK_IS_NOTEBOOK(gtk_window_get_focus(GTK_WINDOW(self))))
            gtk_widget_child_focus(self, GTK_DIR_TAB_FORWARD);
    });

    const auto add = [this](const char *label, const char *tooltip, std::function<void()> clicked) {
        return clv_dialog_add_button(self, nullptr, label, tooltip, std::move(clicked));
    };
    if (global_prop.debug_flags) {
        static constexpr char TEST[] = "example-custom-format.image-format";
        add("Load test", nullptr, [this] { build(read(TEST, "source", "")); });
        add("Save test", nullptr, [this] {
            if (!store(TEST, "shipyard_test"))
                tell_not_written(TEST);
        });
    }
    save_button = add(lang_get_string("common", "_Save"),
                      lang_get_string("common", "Save custom image format"), [this] { save(); });
    clv_dialog_set_default_button(save_button);
    add(lang_get_string("common", "_Watermark"), lang_get_string("common", "Import Watermark"), [this] {
        import(lang_get_string("custom-format", "Import Watermark"),
               {lang_get_string("custom-format", "All image files"),
                "*.jpg;*.png;*.tif;*.bmp;*.jp2;*.pbm;*.pgm;*.ppm"},
               KVN_ENV.path_custom_watermarks);
    });
    add(lang_get_string("common", "_Profile"), lang_get_string("common", "Import Profile"), [this] {
        import(lang_get_string("custom-format", "Import Profile"),
               {lang_get_string("custom-format", "ICC Profile (*.icc)"), "*.icc"},
               KVN_ENV.path_custom_profiles);
    });
    add(lang_get_string("common", "_Duplicate"), lang_get_string("common", "Duplicate Custom Format"),
        [this] { duplicate(); });
    add(lang_get_string("common", "_Cancel"), lang_get_string("common", "Close this window"),
        [this] { clv_dialog_cancel(self); });
}

std::string clv_custom_format::path_of(const std::string &file) const
{
    return create_custom_format_file(format.job_path, KVN_ENV.path_custom_image_formats, file,
                                     format.location);
}

std::string clv_custom_format::read(const std::string &file, const char *key, const char *otherwise) const
{
    std::shared_ptr<kvn_cfg> cfg;
    return kvn_cfg_read_whole(path_of(file), cfg) != 0
               ? otherwise
               : kvn_cfg_id_get_str(cfg->root, kvn_cfg_build_name({"ImageFormats", "NewFormat", key}),
                                    otherwise);
}

void clv_custom_format::open(edited_format its_format)
{
    format = std::move(its_format);
    prefix = read(format.file, "prefix", "custom_format_prefix");
    build(read(format.file, "source", ""));
    clv_dialog_set_changed(self, false);
}

// The job's profiles and watermarks are among the choices.
void clv_custom_format::build(const std::string &values)
{
    kept = values;
    const auto labels = settings_translation_table_new("");
    for (const custom_label &row : custom_magick_get_trans_table(format.sources))
        settings_translation_table_add(*labels, 0, row.key, row.label);
    clv_parbox_set_trans_table(parbox, labels);
    clv_parbox_set(parbox, custom_magick_get_par(format.sources, format.job_path, values.c_str()).c_str(),
                   custom_magick_get_layout().c_str(), custom_magick_get_check().c_str());
    clv_parbox_set_par_str(parbox, values.c_str());
    clv_parbox_set_undo(parbox, true);
    clv_parbox_reset_undo(parbox);
    clv_parbox_set_update_func(parbox, this, [this](drx_par &) {
        clv_dialog_set_changed(self, true);
        show_error();
    });
    show_error();
}

std::string clv_custom_format::values() const
{
    return drx_par_str_merge_par_str(kept.c_str(), clv_parbox_get_par_str_trim(parbox).c_str());
}

// A text with an error would be left out of all pictures.
void clv_custom_format::show_error() const
{
    const std::string error = clv_parbox_get_error(parbox);
    gtk_widget_set_sensitive(save_button, error.empty());
    clv_dialog_set_status_line(self, error.empty() ? LINE_DEFAULT : LINE_ERROR, error.c_str());
}

bool clv_custom_format::store(const std::string &file, const std::string &its_prefix) const
{
    return custom_magick_save_format(
               path_of(file).c_str(),
               {.settings = values().c_str(), .prefix = its_prefix, .sources = format.sources}) == 0;
}

void clv_custom_format::tell_not_written(const std::string &file) const
{
    clv_status_msg(self, icon_get("dlg_error"),
                   (lang_get_string("common", "ERROR: write file") + (" >" + file + '<')).c_str());
}

void clv_custom_format::save() const
{
    if (store(format.file, prefix))
        clv_dialog_quit(self, 0);
    else
        tell_not_written(format.file);
}

// From then on the copy is edited.
void clv_custom_format::duplicate()
{
    const std::string label = clv_parbox_get_par(parbox, "custom_format_label");
    if (!clv_yes_no(self, lang_get_string("common", "Duplicate Y/N ?"),
                    {.icon = icon_get("dlg_info"), .title = label.c_str()}))
        return;
    const std::string copy = clv_custom_format_new_prefix(format.job_path, KVN_ENV.path_custom_image_formats);
    const std::string file = copy + ".image-format";
    clv_parbox_set_par(parbox, "custom_format_label",
                       (lang_get_string("label;", "Copy of") + (" " + label)).c_str());
    if (!store(file, copy)) {
        clv_parbox_set_par(parbox, "custom_format_label", label.c_str());
        return tell_not_written(file);
    }
    prefix = copy;
    format.file = file;
    clv_dialog_set_changed(self, false);
}

void clv_custom_format::import(const char *title, const file_filter &filter, const std::string &folder)
{
    const std::vector<std::string> chosen = file_sel_multiple(self, title, folder.c_str(), {filter});
    if (chosen.empty())
        return;
    std::string failed;
    for (const std::string &file : chosen) {
        const std::string name = clv_split_path_file(file).file, own = gen_path({format.job_path, name});
        const auto other = clv_exists(own.c_str()) ? clv_read_file(file.c_str()) : std::nullopt;
        if (other && !clv_same_text(own.c_str(), *other) && // other formats of the job may use it
            !clv_yes_no(self,
                        (name + "\n" + lang_get_string("common", "File exists, overwrite it?")).c_str()))
            continue;
        if (clv_copy_file(file.c_str(), own.c_str()) != 0)
            failed += (failed.empty() ? "" : ", ") + name;
    }
    const bool changed = clv_dialog_get_changed(self);
    build(values());
    clv_dialog_set_changed(self, changed);
    if (!failed.empty())
        tell_not_written(failed);
}

clv_custom_format &self_of(GtkWidget *dialog) { return members<clv_custom_format>(dialog); }

void add_keys(GtkWidgetClass *klass)
{
    widget_class_add_key(klass, "undo", GDK_KEY_z, GDK_CONTROL_MASK,
                         [](GtkWidget *dialog) { clv_parbox_undo(self_of(dialog).parbox); });
    widget_class_add_key(klass, "redo", GDK_KEY_y, GDK_CONTROL_MASK,
                         [](GtkWidget *dialog) { clv_parbox_redo(self_of(dialog).parbox); });
}

} // namespace

GType clv_custom_format_get_type()
{
    static const GType type =
        widget_class<clv_custom_format>("ClvCustomFormat", clv_dialog_get_type(), add_keys);
    return type;
}

GtkWidget *clv_custom_format_new(edited_format file)
{
    GtkWidget *dialog = widget_new(clv_custom_format_get_type());
    clv_custom_format_set_title(dialog, "");
    self_of(dialog).open(std::move(file));
    return dialog;
}

void clv_custom_format_set_title(GtkWidget *dialog, const char *title)
{
    const std::string name = lang_get_string("custom-format", "Custom Image Format");
    clv_dialog_set_title(dialog, (*title ? name + " - " + title : name).c_str());
}

void clv_custom_format_set_index_list(GtkWidget *dialog, std::shared_ptr<const clv_index_list> variables)
{
    clv_parbox_set_index_list(self_of(dialog).parbox, std::move(variables));
    self_of(dialog).show_error();
}

void clv_custom_format_set_par(GtkWidget *dialog, const char *name, const char *value)
{
    clv_parbox_set_par(self_of(dialog).parbox, name, value);
}

std::string clv_custom_format_get_par(GtkWidget *dialog, const char *name)
{
    return clv_parbox_get_par(self_of(dialog).parbox, name);
}
