#include "jobs/clv_image_files.h"

#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "dialog/check_tesseract.h"
#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "editors/clv_index_entry.h"
#include "editors/clv_index_select.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "job/custom_format.h"
#include "job/image_files_misc.h"
#include "jobs/clv_custom_format.h"
#include "jobs/clv_meta_data_combo.h"
#include "pages/index_form.h"

#include <algorithm>
#include <set>

namespace
{

constexpr index_form_kind OPTIONS_FORM = {"image_files_parameter_vbox", "image_files_parameter_kvn_cfg",
                                          "signal-image-files-parameter-"};
// Around the fields that a format brings along.
constexpr char OPTIONS_HEAD[] = R"(version 1
no_check
variable "kvn-cfg-t" "image_files_parameter_kvn_cfg";
index_typ = 0;
item vbox "image_files_parameter_vbox" {
  top = 1;
  item cfg_box "image_files_more" {
    padding = 2;
    signal_set_cfg = "signal-image-files-parameter-set-cfg";
    signal_get_cfg = "signal-image-files-parameter-get-cfg";
    signal_changed = "signal-image-files-parameter-changed";
    kvn_cfg        = "image_files_parameter_kvn_cfg";
)";
constexpr char OPTIONS_TAIL[] = "  }\n}\n";

// What the page shows of a format.
struct format_row {
    GtkWidget *toggle = nullptr, *name = nullptr; // null: the format cannot be used
    GtkWidget *more = nullptr;                    // the options below it; null: it has none
    GtkWidget *meta = nullptr;
    std::unique_ptr<index_form> options; // made when they are first looked at
};

struct clv_image_files {
    explicit clv_image_files(GtkWidget *self);
    void build();
    void add_row(GtkWidget *box, size_t number);
    void add_options(GtkWidget *box, size_t number);
    void show_options(size_t number);
    void show_active();
    void find_error();
    void check(); // the same after a change, of which others hear
    void make_known();

    void toggle(size_t number);
    void edit_name(size_t number);
    void edit_format(size_t number);
    void duplicate(size_t number);
    void tell(const char *text, const std::string &file = "") const;

    int load(const std::string &directory);
    int save(const std::string &directory);
    custom_intermediates sources() const;

    image_files_entry &entry(size_t number) { return files.entries[number]; }

    GtkWidget *self, *content = gtk_vbox_new(FALSE, 6);
    image_files files;
    std::vector<format_row> rows; // of the entries
    std::shared_ptr<clv_index_list> variables = std::make_shared<clv_index_list>();
    std::shared_ptr<kvn_cfg> parameters = kvn_cfg_from_mem(""); // the values of all options
    std::set<std::string> known;                                // those of the list that formats here give
    std::string error;
    bool busy = false, told_no_set = false;
};

// ---- the rows ----

clv_image_files::clv_image_files(GtkWidget *its_self) : self(its_self)
{
    files.custom_formats_path = KVN_ENV.path_custom_image_formats;
    files.job_templates_path = KVN_ENV.path_drx_job_templates;
    GtkWidget *const scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(scrolled), content);
    gtk_viewport_set_shadow_type(GTK_VIEWPORT(gtk_bin_get_child(GTK_BIN(scrolled))), GTK_SHADOW_NONE);
    gtk_container_set_focus_vadjustment(GTK_CONTAINER(content),
                                        gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)));
    widget_at_least(scrolled, 0, 400);
    gtk_box_pack_start(GTK_BOX(self), scrolled, TRUE, TRUE, 0);
    GtkWidget *const buttons = gtk_hbox_new(FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), buttons, FALSE, FALSE, 4);
    clv_box_add_button(buttons, lang_get_string("image-files", "_Test"),
                       lang_get_string("image-files", "Test all indexe"),
                       [this] { g_signal_emit_by_name(self, "image-files-index-test"); });
    gtk_widget_show_all(scrolled);
    gtk_widget_show(buttons);
    build();
}

void clv_image_files::build()
{
    gtk_container_foreach(
        GTK_CONTAINER(content), [](GtkWidget *old, gpointer) { gtk_widget_destroy(old); }, nullptr);
    rows.clear();
    rows.resize(files.entries.size());
    const std::pair<int, const char *> frames[] = {
        {FORMAT_PLAIN, nullptr},
        {FORMAT_INTERMEDIATE, lang_get_string("image-files", "Shipyard: Intermediate")},
        {FORMAT_IMAGE, lang_get_string("image-files", "Shipyard: Images")}};
    for (const auto &[kind, title] : frames) {
        if (std::ranges::find(files.entries, kind, &image_files_entry::custom_format) == files.entries.end())
            continue;
        GtkWidget *const box = gtk_vbox_new(FALSE, 2), *const frame = clv_frame_new(title, box);
        for (size_t i = 0; i < rows.size(); ++i)
            if (entry(i).custom_format == kind) {
                add_row(box, i);
                if (i == 1 || i == 3 || i == 5) // copies, TIFF and PDF of the built-in formats
                    gtk_box_pack_start(GTK_BOX(box), gtk_hseparator_new(), FALSE, FALSE, 2);
            }
        gtk_box_pack_start(GTK_BOX(content), frame, FALSE, FALSE, 0);
        gtk_widget_show_all(frame);
    }
    show_active();
}

GtkWidget *add_small_button(GtkWidget *row, const char *label, const char *tooltip,
                            std::function<void()> clicked)
{
    GtkWidget *const button = gtk_button_new_with_mnemonic(label);
    gtk_widget_set_tooltip_text(button, tooltip);
    on_signal(button, "clicked", std::move(clicked));
    gtk_box_pack_start(GTK_BOX(row), button, FALSE, FALSE, 0);
    return button;
}

void clv_image_files::add_row(GtkWidget *box, size_t number)
{
    const image_files_entry &its = entry(number);
    GtkWidget *const row = gtk_hbox_new(FALSE, 4), *const label = gtk_label_new(its.label_text.c_str());
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_END);
    gtk_widget_set_tooltip_text(label, its.label_text.c_str());
    gtk_widget_set_size_request(label, dialog_get_label_x_size(), -1);
    gtk_box_pack_start(GTK_BOX(row), label, FALSE, FALSE, 2);
    gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 0);

    format_row &shown = rows[number];
    if (its.usable()) {
        shown.toggle = gtk_check_button_new();
        gtk_widget_set_tooltip_text(shown.toggle, lang_get_string("image-files", "Fileformat On/Off"));
        gtk_box_pack_start(GTK_BOX(row), shown.toggle, FALSE, FALSE, 0);
        shown.name = clv_index_entry_new();
        clv_index_entry_set_policy(shown.name, INDEX_ENTRY_PATH);
        clv_index_entry_set_text(shown.name, its.name.c_str());
        widget_at_least(shown.name, dialog_get_entry_x_size());
        gtk_widget_set_sensitive(shown.name, its.custom_format != FORMAT_INTERMEDIATE);
        gtk_box_pack_start(GTK_BOX(row), shown.name, TRUE, TRUE, 0);
        on_signal(shown.toggle, "toggled", [this, number] { toggle(number); });
        on_signal(shown.name, "changed", [this, number] {
            entry(number).name = clv_index_entry_get_text(rows[number].name);
            check();
        });
        if (!its.par_scr.empty() || !its.par_file.empty() || its.meta.kind)
            add_options(box, number);
        GtkWidget *const options = add_small_button(row, lang_get_string("image-files", "Options"),
                                                    lang_get_string("image-files", "Image format options"),
                                                    [this, number] { show_options(number); });
        gtk_widget_set_sensitive(options, shown.more != nullptr);
        GtkWidget *const edit = add_small_button(row, lang_get_string("image-files", "_Edit"),
                                                 lang_get_string("image-files", "Edit image name"),
                                                 [this, number] { edit_name(number); });
        gtk_widget_set_sensitive(edit, gtk_widget_get_sensitive(shown.name));
    } else {
        GtkWidget *const warning =
            gtk_label_new(lang_get_string("image-files", "Check image format file version"));
        gtk_box_pack_start(GTK_BOX(row), warning, TRUE, TRUE, 0);
    }
    if (its.custom_format) {
        const char *const place = its.location == FORMAT_JOB ? " (Location:Job)" : " (Location:Custom)";
        add_small_button(row, lang_get_string("image-files", "Edit Format"),
                         (lang_get_string("image-files", "Edit Custom Format") + std::string(place)).c_str(),
                         [this, number] { edit_format(number); });
        add_small_button(row, lang_get_string("common", "Duplicate"), lang_get_string("common", "Duplicate"),
                         [this, number] { duplicate(number); });
    }
}

void clv_image_files::add_options(GtkWidget *box, size_t number)
{
    format_row &shown = rows[number];
    GtkWidget *const options = gtk_vbox_new(FALSE, 2);
    if (entry(number).meta.kind) {
        GtkWidget *const line = gtk_hbox_new(FALSE, 4);
        GtkWidget *const caption = gtk_label_new(lang_get_string("image-files", "Meta data"));
        gtk_misc_set_alignment(GTK_MISC(caption), 0, 0.5);
        gtk_widget_set_size_request(caption, 240, -1);
        shown.meta = clv_meta_data_combo_new(entry(number).meta);
        gtk_widget_set_size_request(shown.meta, 320, -1);
        on_signal(shown.meta, "changed", [this] { check(); });
        gtk_box_pack_start(GTK_BOX(line), caption, FALSE, FALSE, 2);
        gtk_box_pack_start(GTK_BOX(line), shown.meta, FALSE, FALSE, 0);
        gtk_box_pack_start(GTK_BOX(options), line, FALSE, FALSE, 2);
    }
    shown.more = gtk_alignment_new(0, 0, 1, 1);
    gtk_alignment_set_padding(GTK_ALIGNMENT(shown.more), 0, 6, 40, 0);
    gtk_container_add(GTK_CONTAINER(shown.more), clv_frame_new(nullptr, options));
    gtk_box_pack_start(GTK_BOX(box), shown.more, FALSE, FALSE, 0);
    gtk_widget_show_all(shown.more);
    gtk_widget_set_no_show_all(shown.more, TRUE);
    gtk_widget_hide(shown.more);
}

// Or hides them. Those of one format are open at a time.
void clv_image_files::show_options(size_t number)
{
    const bool opens = !gtk_widget_get_visible(rows[number].more);
    for (const format_row &row : rows)
        if (row.more)
            gtk_widget_hide(row.more);
    if (!opens)
        return;
    format_row &shown = rows[number];
    const image_files_entry &its = entry(number);
    busy = true;
    if (shown.meta)
        gtk_widget_set_visible(gtk_widget_get_parent(shown.meta),
                               clv_meta_data_combo_set_index_list(shown.meta, *variables, files.finalize));
    if (!shown.options && !(its.par_scr.empty() && its.par_file.empty())) {
        shown.options = std::make_unique<index_form>(OPTIONS_FORM);
        const index_form_look look{.vertical = false};
        if (its.par_scr.empty())
            shown.options->set_script(its.par_file.c_str(), look);
        else
            shown.options->set_text(OPTIONS_HEAD + its.par_scr + OPTIONS_TAIL, its.prefix.c_str(), look);
        GtkWidget *const frame = gtk_bin_get_child(GTK_BIN(shown.more));
        GtkWidget *const box = gtk_bin_get_child(GTK_BIN(gtk_bin_get_child(GTK_BIN(frame))));
        gtk_box_pack_start(GTK_BOX(box), shown.options->widget, FALSE, FALSE, 0);
        shown.options->show(parameters);
        shown.options->changed = [this](bool) { check(); };
    }
    gtk_widget_show(shown.more);
    busy = false;
    GtkWidget *const around = gtk_widget_get_parent(content);
    gtk_container_check_resize(GTK_CONTAINER(around)); // they have their place now, and are scrolled to
    const GtkAllocation &place = shown.more->allocation;
    gtk_adjustment_clamp_page(gtk_viewport_get_vadjustment(GTK_VIEWPORT(around)), place.y,
                              place.y + place.height);
    gtk_widget_child_focus(shown.more, GTK_DIR_TAB_FORWARD);
}

void clv_image_files::show_active()
{
    busy = true;
    for (size_t i = 0; i < rows.size(); ++i)
        if (rows[i].toggle) {
            gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(rows[i].toggle), entry(i).active);
            gtk_widget_set_sensitive(rows[i].toggle, entry(i).custom_format != FORMAT_INTERMEDIATE);
        }
    busy = false;
}

void clv_image_files::find_error()
{
    files.index_list = *variables;
    const image_files_entry *whose = nullptr;
    error = clv_image_files_check_error(files, &whose);
    for (size_t i = 0; i < rows.size(); ++i)
        if (rows[i].name)
            clv_index_entry_set_error(rows[i].name, &entry(i) == whose ? error : "");
}

void clv_image_files::check()
{
    if (busy)
        return;
    find_error();
    g_signal_emit_by_name(self, "image-files-check-error");
}

// In the list that others use, too.
void clv_image_files::make_known()
{
    clv_index_list own;
    clv_image_files_get_index_list(files, own);
    for (const clv_index_entry &entry : own)
        known.insert(entry.func);
    std::erase_if(*variables, [this](const clv_index_entry &entry) { return known.contains(entry.func); });
    known.clear();
    for (clv_index_entry &entry : own) {
        known.insert(entry.func);
        variables->push_back(std::move(entry));
    }
}

// ---- what the user does ----

void clv_image_files::toggle(size_t number)
{
    if (busy)
        return;
    image_files_entry &its = entry(number);
    its.active = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(rows[number].toggle));
    if (its.active && its.ocr_kind && check_tesseract(self, (its.ocr_kind & 2) != 0) != 0)
        its.active = false; // the user knows what is missing
    if (is_gone(self))
        return;
    image_files_set_sources(files);
    show_active();
    check();
}

void clv_image_files::edit_name(size_t number)
{
    GtkWidget *const editor = clv_index_select_new();
    clv_index_select_set_title(editor, entry(number).label_text.c_str());
    clv_index_select_set_wise(editor, entry(number).multipage ? INDEX_FOR_MPAGE_NAME : INDEX_FOR_IMAGE_NAME);
    clv_index_select_set_flags(editor, INDEX_SPLIT_PATH);
    clv_index_select_run(editor, rows[number].name, variables);
}

custom_intermediates clv_image_files::sources() const
{
    custom_intermediates all;
    for (const image_files_entry &its : files.entries)
        if (its.usable() && its.custom_format == FORMAT_INTERMEDIATE)
            all.push_back({its.prefix, its.label_text});
    return all;
}

void clv_image_files::edit_format(size_t number)
{
    const image_files_entry its = entry(number);
    if (save(files.job_path) != 0)
        return;
    GtkWidget *const editor = clv_custom_format_new(
        {.job_path = files.job_path, .file = its.file, .location = its.location, .sources = sources()});
    clv_custom_format_set_title(editor, its.label_text.c_str());
    clv_custom_format_set_index_list(editor, variables);
    clv_custom_format_set_par(editor, "fileformat_lock", its.fileformat_lock ? "yes" : "no");
    clv_custom_format_set_par(editor, "image_file_name", its.name.c_str());
    clv_dialog_set_changed(editor, false);
    const bool saved = clv_dialog_run_with_toplevel(editor, self, false) == 0;
    const std::string name = saved ? clv_custom_format_get_par(editor, "image_file_name") : "";
    gtk_widget_destroy(editor);
    if (is_gone(self))
        return;
    if (saved && !name.empty())
        entry(number).name = name;
    if (saved && clv_image_files_save(files, files.job_path) != 0)
        return tell(lang_get_string("job", "ERROR: write job file"), "image-names");
    load(files.job_path); // it may have made new formats, too
}

void clv_image_files::duplicate(size_t number)
{
    const image_files_entry its = entry(number);
    if (!clv_yes_no(self, lang_get_string("common", "Duplicate Y/N ?"),
                    {.icon = icon_get("dlg_info"), .title = its.label_text.c_str()}))
        return;
    const std::string prefix = clv_custom_format_new_prefix(files.job_path, files.custom_formats_path);
    const std::string path = create_custom_format_file(files.job_path, files.custom_formats_path,
                                                       prefix + ".image-format", FORMAT_JOB);
    if (prefix.empty() ||
        custom_magick_save_format(
            path.c_str(),
            {.settings = its.source.c_str(), .prefix = prefix, .sources = sources(), .copy = true}) != 0)
        return tell(lang_get_string("common", "ERROR: write file"), prefix);
    if (save(files.job_path) == 0)
        load(files.job_path);
}

void clv_image_files::tell(const char *text, const std::string &file) const
{
    clv_status_msg(self, icon_get("dlg_error"), (text + (file.empty() ? "" : " >" + file + '<')).c_str());
}

// ---- files ----

int clv_image_files::load(const std::string &directory)
{
    const std::string path = gen_path({directory, "image-names-parameter"});
    std::shared_ptr<kvn_cfg> values;
    const int damaged = kvn_cfg_read_whole(path, values) == 2;
    if (damaged || clv_image_files_load(files, directory) != 0) {
        tell(lang_get_string("job", "ERROR: open job file"),
             damaged ? "image-names-parameter" : "image-names");
        return 1;
    }
    parameters = values ? values : kvn_cfg_from_mem("");
    files.job_path = directory;
    told_no_set = false;
    make_known();
    build();
    check();
    return 0;
}

int clv_image_files::save(const std::string &directory)
{
    bool saved = true;
    for (const format_row &row : rows)
        if (row.options)
            saved = row.options->store(parameters) && saved;
    saved = saved && kvn_cfg_write_whole(*parameters, gen_path({directory, "image-names-parameter"})) == 0 &&
            clv_image_files_save(files, directory) == 0;
    if (!saved) {
        tell(lang_get_string("job", "ERROR: write job file"), "image-names");
        return 1;
    }
    const auto lacks_set = [this](const image_files_entry &its) { // searchable PDFs do without
        return its.active && its.meta.kind && !its.ocr_kind &&
               clv_meta_data_combo_get_sets(its.meta, *variables).empty();
    };
    if (!told_no_set && std::ranges::any_of(files.entries, lacks_set)) {
        told_no_set = true;
        clv_status_msg(self, icon_get("dlg_warning"), lang_get_string("job", "WARNING: no meta data set"));
    }
    return 0;
}

void add_signals(GtkWidgetClass *klass)
{
    for (const char *name : {"image-files-index-test", "image-files-check-error"})
        g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                     g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

clv_image_files &self_of(GtkWidget *page) { return members<clv_image_files>(page); }

} // namespace

GType clv_image_files_get_type()
{
    static const GType type = widget_class<clv_image_files>("ClvImageFiles", GTK_TYPE_VBOX, add_signals);
    return type;
}

GtkWidget *clv_image_files_new() { return widget_new(clv_image_files_get_type()); }

void clv_image_files_set_index_list(GtkWidget *page, std::shared_ptr<clv_index_list> variables)
{
    self_of(page).variables = variables ? std::move(variables) : std::make_shared<clv_index_list>();
    self_of(page).make_known();
    self_of(page).check();
}

void clv_image_files_set_paths(GtkWidget *page, const job_paths &paths)
{
    clv_image_files &self = self_of(page);
    const std::string text =
        paths.text_files ? paths.text[JOB_TEXT_PATH] + '/' + paths.text[JOB_TEXT_FILE] : "";
    if (self.files.text_file == text && self.files.image_path == paths.text[JOB_IMAGE_PATH])
        return;
    self.files.text_file = text;
    self.files.image_path = paths.text[JOB_IMAGE_PATH];
    self.find_error();
}

void clv_image_files_set_cfg_finalize(GtkWidget *page, std::shared_ptr<kvn_cfg> finalize)
{
    self_of(page).files.finalize = std::move(finalize);
}

int clv_image_files_load(GtkWidget *page, const std::string &directory)
{
    return self_of(page).load(directory);
}

int clv_image_files_save(GtkWidget *page, const std::string &directory)
{
    return self_of(page).save(directory);
}

std::string clv_image_files_check_error(GtkWidget *page) { return self_of(page).error; }
