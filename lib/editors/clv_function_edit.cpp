#include "editors/clv_function_edit.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/kvn_gtk.h"
#include "editors/clv_function_name.h"
#include "editors/clv_index_list_panel.h"
#include "editors/clv_index_text.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "naming/clv_index_string.h"
#include "naming/function_file.h"
#include "naming/name_job.h"

#include <gdk/gdkkeysyms.h>

#include <vector>

namespace
{

enum function_type : unsigned { TEXT = 1, SCRIPT = 2 };

// What a function is for: the choosers that offer it, and the variables that only this use has.
struct function_use {
    const char *label;
    unsigned types;     // function_type bits
    unsigned wise;      // where it may be used
    unsigned variables; // the field whose variables it may use, too
};
std::vector<function_use> function_uses()
{
    return {
        {lang_get_string("function-edit", "Standard"), TEXT | SCRIPT, INDEX_FOR_ALL, 0},
        {lang_get_string("function-edit", "Numbering order"), SCRIPT, INDEX_COMBO_NUMBERING_ORDER,
         INDEX_FOR_NUMBERING_ORDER},
        {lang_get_string("function-edit", "Meta data"), TEXT | SCRIPT, INDEX_COMBO_PDF_META_DATA_SET,
         INDEX_FOR_META_DATA_SET},
        {lang_get_string("function-edit", "TIFF Meta data"), TEXT | SCRIPT, INDEX_COMBO_TIF_META_DATA_SET,
         INDEX_FOR_META_DATA_SET},
        {lang_get_string("function-edit", "Tesseract Single Page Meta data"), SCRIPT,
         INDEX_COMBO_TESS_META_DATA_SET, INDEX_FOR_META_DATA_SET},
        {lang_get_string("function-edit", "Tesseract Multi Page Meta data"), SCRIPT,
         INDEX_COMBO_TESS_MPAGE_META_DATA_SET, INDEX_FOR_META_DATA_SET},
    };
}
constexpr int STANDARD = 0;

constexpr unsigned IN_CHOOSERS = INDEX_COMBO_NUMBERING_ORDER | INDEX_COMBO_PDF_META_DATA_SET |
                                 INDEX_COMBO_TIF_META_DATA_SET | INDEX_COMBO_TESS_META_DATA_SET |
                                 INDEX_COMBO_TESS_MPAGE_META_DATA_SET;
constexpr unsigned IN_FILE_NAMES =
    INDEX_FOR_IMAGE_NAME | INDEX_FOR_TRACE_FILE | INDEX_FOR_TEXT_FILE | INDEX_FOR_MPAGE_NAME;
constexpr unsigned ANY_FIELD = 0x80000000; // variables that every text may use

struct function_edit {
    explicit function_edit(GtkWidget *self);
    void add_form(GtkWidget *column);
    GtkWidget *add_actions();
    void add_buttons();

    bool is_text() const { return function.call_typ != INDEX_CALL_NONE; }
    bool is_editable() const
    {
        return global_prop.debug_flags || function_get_locked_flags(function, false).edit;
    }
    int its_use() const;
    unsigned variables_wise() const { return function.wise | uses[its_use()].variables; }

    void set_type(int type);
    void set_use(int use);
    void show();
    void list_variables() const;
    void changed();
    void check();
    std::string error() const;
    void insert() const;
    void write_on() const { gtk_widget_child_focus(body, GTK_DIR_TAB_FORWARD); }
    bool save();

    GtkWidget *self;
    GtkWidget *type, *file_names, *use; // the first row is for those who also write scripts
    GtkWidget *name = clv_function_name_new(), *prompt = gtk_entry_new(), *help = clv_index_text_new(),
              *init = clv_index_text_new(), *body = clv_index_text_new();
    GtkWidget *prompt_frame, *init_frame;
    GtkWidget *variables = clv_index_list_new();
    GtkWidget *insert_button, *save_button, *save_close_button;

    const std::vector<function_use> uses = function_uses();
    clv_index_entry function = function_new(""); // what no widget holds counts
    std::shared_ptr<const clv_index_list> list;
    function_edit_mode mode = FUNCTION_NEW;
    bool showing = false; // the widgets change because the function did
    const bool writes_scripts = global_prop.debug_flags & DEBUG_FUNCTION_EDITOR ||
                                kvn_env_cfg_get_int("KvnProperties.NameFunctionEditTest", 0);
};

// ---- the window ----

GtkWidget *row_of(GtkWidget *value) { return gtk_widget_get_parent(value); }

// Also when all is shown.
void set_shown(GtkWidget *widget, bool shown)
{
    gtk_widget_set_no_show_all(widget, !shown);
    gtk_widget_set_visible(widget, shown);
}

function_edit::function_edit(GtkWidget *self_) : self(self_)
{
    clv_dialog_set_title(self, lang_get_string("function-edit", "Function Editor"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 1240, 880);
    clv_dialog_set_policy(self, DIALOG_ASK_ON_DELETE);

    GtkWidget *paned = gtk_hpaned_new(), *editing = gtk_hbox_new(FALSE, 10), *column = gtk_vbox_new(FALSE, 6);
    gtk_box_pack_start(GTK_BOX(editing), column, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(editing), add_actions(), FALSE, FALSE, 0);
    gtk_paned_pack1(GTK_PANED(paned), editing, TRUE, FALSE);
    gtk_paned_pack2(GTK_PANED(paned), variables, FALSE, FALSE);
    gtk_widget_set_size_request(variables, 460, -1);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), paned, TRUE, TRUE, 0);
    add_form(column);
    gtk_widget_show_all(paned);
    add_buttons();
    show();
    check();
    clv_dialog_set_changed(self, false);
}

void function_edit::add_form(GtkWidget *column)
{
    type = clv_dialog_add_combo_box(self, column, lang_get_string("function-edit", "Function typ"));
    clv_dialog_combo_add_entry(type,
                               {.display = lang_get_string("function-edit", "Text"), .string = "", .id = 0});
    clv_dialog_combo_add_entry(
        type, {.display = lang_get_string("function-edit", "Function"), .string = "", .id = 1});
    file_names =
        clv_dialog_add_check_button(self, column, lang_get_string("function-edit", "Use for File names"));
    use = clv_dialog_add_combo_box(self, column, lang_get_string("function-edit", "Function for"));
    for (int id = 0; const function_use &row : uses)
        clv_dialog_combo_add_entry(use, {.display = row.label, .string = "", .id = id++, .mask = row.types});

    PangoFontDescription *font = kvn_pango_font_description_from_string("Monospace 10");
    for (GtkWidget *entry : {name, prompt})
        gtk_widget_modify_font(entry, font);
    pango_font_description_free(font);
    for (GtkWidget *few_lines : {help, init})
        gtk_widget_set_size_request(few_lines, -1, 120);

    GtkWidget *name_frame = clv_frame_new(lang_get_string("function-edit", "Function name"), name),
              *help_frame = clv_frame_new(lang_get_string("function-edit", "Help text"), help),
              *body_frame = clv_frame_new(lang_get_string("function-edit", "Function"), body);
    prompt_frame = clv_frame_new(lang_get_string("function-edit", "Function prompt"), prompt);
    init_frame = clv_frame_new(lang_get_string("function-edit", "Init section"), init);
    for (GtkWidget *frame : {name_frame, prompt_frame, help_frame, init_frame})
        gtk_box_pack_start(GTK_BOX(column), frame, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(column), body_frame, TRUE, TRUE, 0);

    // From the name to the text; what most functions do without comes last.
    GList *order = nullptr;
    for (GtkWidget *part : {row_of(use), row_of(file_names), row_of(type), help_frame, init_frame, body_frame,
                            prompt_frame, name_frame})
        order = g_list_prepend(order, part);
    gtk_container_set_focus_chain(GTK_CONTAINER(column), order);
    g_list_free(order);

    const auto on_user = [this](GtkWidget *widget, const char *signal, std::function<void()> act) {
        on_signal(widget, signal, [this, act = std::move(act)] {
            if (!showing)
                act();
        });
    };
    on_user(type, "changed", [this] { set_type(clv_dialog_combo_get(type)->id); });
    on_user(use, "changed", [this] {
        if (const clv_combo_row *row = clv_dialog_combo_get(use))
            set_use(row->id);
    });
    on_user(file_names, "toggled", [this] {
        function.wise &= ~IN_FILE_NAMES;
        if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(file_names)))
            function.wise |= IN_FILE_NAMES;
        list_variables();
        changed();
    });
    on_user(name, "function-name-changed", [this] { changed(); });
    for (GtkWidget *text : {prompt, help, init, body})
        on_user(text, "changed", [this] { changed(); });
}

GtkWidget *function_edit::add_actions()
{
    clv_index_list_set_policy(variables, INDEX_LIST_ESCAPES | INDEX_LIST_INSERT);
    GtkWidget *box = gtk_vbox_new(FALSE, 8);
    insert_button = gtk_button_new_with_label(lang_get_string("function-edit", "Insert"));
    gtk_box_pack_start(GTK_BOX(box), insert_button, FALSE, FALSE, 4);
    on_signal(insert_button, "clicked", [this] { insert(); });
    for (const char *signal : {"index-list-insert", "index-list-select"})
        on_signal(variables, signal, [this] { insert(); });
    return clv_frame_new(lang_get_string("function-edit", "Action"), box);
}

void function_edit::add_buttons()
{
    const auto save_and_close = [this] {
        if (save())
            clv_dialog_quit(self, 0);
    };
    save_button =
        clv_dialog_add_button(self, nullptr, lang_get_string("function-edit", "_Save"),
                              lang_get_string("function-edit", "Save the function"), [this] { save(); });
    save_close_button = clv_dialog_add_button(
        self, nullptr, lang_get_string("function-edit", "Save _and close"),
        lang_get_string("function-edit", "Save and close this windows"), save_and_close);
    clv_dialog_set_default_button(save_close_button);
    clv_dialog_add_button(self, nullptr, lang_get_string("function-edit", "_Close"),
                          lang_get_string("function-edit", "Close this windows"),
                          [this] { clv_dialog_cancel(self); });
    on_signal(self, "accel-save-function", [this] { save(); });
    on_signal(self, "accel-save-close-function", save_and_close);
    on_signal(self, "show", [this] {
        if (mode != FUNCTION_NEW)
            write_on();
    });
}

// ---- what the function is for ----

// The numbering order comes before all others.
int function_edit::its_use() const
{
    if (function.wise & INDEX_COMBO_NUMBERING_ORDER)
        return 1;
    for (int id = static_cast<int>(uses.size()) - 1; id > STANDARD; --id)
        if (function.wise & uses[id].wise)
            return id;
    return STANDARD;
}

void function_edit::set_type(int chosen)
{
    function.call_typ = chosen ? INDEX_CALL_NONE : INDEX_CALL_MSPRINTF;
    if (!(uses[its_use()].types & (chosen ? SCRIPT : TEXT)))
        return set_use(STANDARD);
    show();
    changed();
}

void function_edit::set_use(int chosen)
{
    function.wise = (function.wise & ~(INDEX_FOR_ALL | IN_CHOOSERS)) | uses[chosen].wise;
    show();
    list_variables();
    changed();
}

// What the form offers for such a function.
void function_edit::show()
{
    showing = true;
    const bool was_changed = clv_dialog_get_changed(self); // the rows mark it
    const bool editable = is_editable(), numbers = function.wise & INDEX_COMBO_NUMBERING_ORDER;
    clv_dialog_combo_set_entry_by_id(type, is_text() ? 0 : 1);
    clv_dialog_combo_box_refilter(use, is_text() ? TEXT : SCRIPT);
    clv_dialog_combo_set_entry_by_id(use, its_use());
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(file_names), (function.wise & IN_FILE_NAMES) != 0);
    set_shown(row_of(type), writes_scripts);
    set_shown(prompt_frame, (function.wise & IN_CHOOSERS) != 0); // they show it
    set_shown(init_frame, !is_text());
    for (GtkWidget *part : {row_of(type), row_of(use), init, body, insert_button})
        gtk_widget_set_sensitive(part, editable);
    gtk_widget_set_sensitive(row_of(file_names),
                             editable && mode != FUNCTION_IN_USE && (is_text() || numbers));
    gtk_editable_set_editable(GTK_EDITABLE(name), mode == FUNCTION_NEW);
    clv_dialog_set_changed(self, was_changed);
    showing = false;
}

void function_edit::list_variables() const
{
    clv_index_list_set_wise(variables, variables_wise());
    clv_index_list_set_list(variables, list);
}

// ---- the text ----

void function_edit::changed()
{
    clv_dialog_set_changed(self, true);
    check();
}

std::string function_edit::error() const
{
    if (is_text()) {
        const std::string text = clv_index_text_get_text(body);
        clv_index_split split =
            clv_index_string_split(list.get(), text.c_str(), variables_wise() | ANY_FIELD, 0);
        for (clv_index_part &part : split.parts) // one that calls itself never ends
            if (part.data_typ != INDEX_TEXT && clv_str_same(part.var, gtk_entry_get_text(GTK_ENTRY(name))))
                part.error = INDEX_UNKNOWN_VARIABLE;
        if (const std::string wrong = index_select_first_error(split); !wrong.empty())
            return wrong;
    }
    if (mode != FUNCTION_NEW)
        return "";
    if (name_check_predefined(gtk_entry_get_text(GTK_ENTRY(name))))
        return lang_get_string("function-name", "ERROR: Variable already defined");
    return clv_function_name_get_error_text(name);
}

void function_edit::check()
{
    const std::string wrong = error();
    clv_dialog_set_status_line(self, wrong.empty() ? LINE_DEFAULT : LINE_ERROR, wrong.c_str());
    const bool complete =
        gtk_entry_get_text_length(GTK_ENTRY(name)) && !clv_index_text_get_text(body).empty();
    for (GtkWidget *button : {save_button, save_close_button})
        gtk_widget_set_sensitive(button, wrong.empty() && complete && clv_dialog_get_changed(self));
}

void function_edit::insert() const
{
    if (!is_editable())
        return; // before the panel gives away the escape that was chosen
    const auto variable = clv_index_list_get_entry(variables);
    if (!variable)
        return;
    clv_index_text_insert_at_cursor(body, is_text() ? clv_index_gen_string(*variable) : variable->var);
    write_on();
}

// False: it cannot be saved as it is.
bool function_edit::save()
{
    if (!gtk_widget_get_sensitive(save_button)) // the keys come here, too
        return false;
    const std::string saved = clv_index_trim_var(gtk_entry_get_text(GTK_ENTRY(name)));
    if (saved != gtk_entry_get_text(GTK_ENTRY(name)))
        gtk_entry_set_text(GTK_ENTRY(name), saved.c_str());
    if (!gtk_widget_get_sensitive(save_button)) // another one has this name
        return false;
    clv_function_name_set_own_name(name, saved);
    clv_index_list_set_ignore_id(variables, saved.c_str());
    clv_dialog_set_changed(self, false);
    g_signal_emit_by_name(self, "save-function", self);
    check();
    return true;
}

void add_signals(GtkWidgetClass *klass)
{
    g_signal_new("save-function", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__OBJECT, G_TYPE_NONE, 1, GTK_TYPE_WIDGET);
    widget_class_add_key(klass, "accel-save-function", GDK_KEY_s, GDK_CONTROL_MASK, nullptr);
    widget_class_add_key(klass, "accel-save-close-function", GDK_KEY_s, GDK_CONTROL_MASK | GDK_MOD1_MASK,
                         nullptr);
}

function_edit &self_of(GtkWidget *editor) { return members<function_edit>(editor); }

} // namespace

GType clv_function_edit_get_type()
{
    static const GType type =
        widget_class<function_edit>("ClvFunctionEdit", clv_dialog_get_type(), add_signals);
    return type;
}

GtkWidget *clv_function_edit_new() { return widget_new(clv_function_edit_get_type()); }

void clv_function_edit_set_mode(GtkWidget *editor, function_edit_mode mode)
{
    self_of(editor).mode = mode;
    self_of(editor).show();
    self_of(editor).check();
}

void clv_function_edit_set_index_list(GtkWidget *editor, std::shared_ptr<const clv_index_list> variables)
{
    function_edit &self = self_of(editor);
    self.list = std::move(variables);
    clv_function_name_set_index_list(self.name, self.list);
    self.list_variables();
}

void clv_function_edit_set_wise(GtkWidget *editor, unsigned wise)
{
    function_edit &self = self_of(editor);
    self.function.wise = wise;
    self.show();
    self.list_variables();
    self.check();
}

void clv_function_edit_set_entry(GtkWidget *editor, const clv_index_entry &function)
{
    function_edit &self = self_of(editor);
    self.function = function;
    self.showing = true;
    gtk_entry_set_text(GTK_ENTRY(self.prompt), clv_str_valid(function.prompt).c_str());
    gtk_entry_set_text(GTK_ENTRY(self.name), clv_str_valid(function.func).c_str());
    clv_index_text_set_text(self.help, function.help.c_str());
    clv_index_text_set_text(self.init, function.init.c_str());
    clv_index_text_set_text(self.body, function.body.c_str());
    self.showing = false;
    clv_index_list_set_ignore_id(self.variables, function.func.c_str());
    self.show();
    self.list_variables();
    clv_function_edit_set_changed(editor, false);
}

clv_index_entry clv_function_edit_get_entry(GtkWidget *editor)
{
    const function_edit &self = self_of(editor);
    clv_index_entry function = function_new(gtk_entry_get_text(GTK_ENTRY(self.name)));
    function.call_typ = self.function.call_typ;
    function.wise = self.function.wise;
    function.locked = self.function.locked;
    function.locked_flags = self.function.locked_flags;
    function.prompt = gtk_entry_get_text(GTK_ENTRY(self.prompt));
    function.help = clv_index_text_get_text(self.help);
    function.init = clv_index_text_get_text(self.init);
    function.body = clv_index_text_get_text(self.body);
    return function;
}

void clv_function_edit_set_changed(GtkWidget *editor, bool changed)
{
    clv_dialog_set_changed(editor, changed);
    self_of(editor).check();
}
