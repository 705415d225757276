/*
 * Runs the dialog in which one field of an index form is made or changed, and turns its widgets
 * into a script item. The constructor builds the rows for all kinds of field; begin() then sets
 * job or page, the offered elements and the names already taken. load() may follow to fill in an
 * existing field. The chosen element governs the rest: follow_element() shows the rows it has, and
 * check_variable() decides whether Ok can be pressed. build() reads the widgets into a new item
 * and leaves it to the caller to put it into a form.
 */
#include "jobs/clv_index_edit.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_int_str_entry.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "editors/clv_function_name.h"
#include "editors/clv_index_combo.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "jobs/index_element.h"
#include "naming/index_misc.h"
#include "naming/name_job.h"
#include "script/button_id.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>

namespace
{

constexpr int MOST_CHARACTERS = 260;       // in a field
constexpr char NO_HELP[] = "No help text"; // as scripts say it
constexpr int PROGRAM_FILE = 1;            // "prg" is the path of a Lua file, not its text
constexpr int LARGEST = std::numeric_limits<int>::max(), SMALLEST = std::numeric_limits<int>::min();

// An attribute can have two rows: "min" and "max" exist once as lengths and once as values. The
// flag tells which of them belongs to the chosen element.
struct number_row {
    const char *attribute;
    GtkWidget *spin;
    unsigned flag; // of the elements that have it
};

// The order of calls is constructor, begin(), perhaps load(), and build() once the user has
// agreed.
struct clv_index_edit {
    explicit clv_index_edit(GtkWidget *self);
    void add_kinds();
    void add_texts();
    void add_numbers();
    void add_buttons();
    void listen();
    void begin(int index_typ, std::shared_ptr<const clv_index_list> variables);
    void load(const kvn_script_item &field, bool used);
    std::unique_ptr<kvn_script_item> build() const;

    GtkWidget *add_number(const char *attribute, const char *caption, unsigned flag, int value, int min,
                          int max);
    static void keep_in_order(GtkWidget *least, GtkWidget *most);
    void offer(const index_element &element) const;
    void follow_element();
    void check_variable() const;
    void take() const;
    void browse();

    const index_element &element() const { return index_element_get(chosen(element_combo)); }
    // Gives the id of the chosen row, or 0 when the combo has no choice.
    static int chosen(GtkWidget *combo)
    {
        const clv_combo_row *row = clv_dialog_combo_get(combo);
        return row ? row->id : 0;
    }
    // An element with a type of its own decides it; 0 there means that the user chooses in the
    // combo.
    int data_typ() const { return element().data_typ ? element().data_typ : chosen(data_combo); }
    int number(const char *attribute) const;
    bool of_pages() const { return index_typ == INDEX_PAGE; }
    std::string text(GtkWidget *entry) const { return clv_str_trim(gtk_entry_get_text(GTK_ENTRY(entry))); }
    void add_text(kvn_script_item &item, const char *name, const std::string &text) const;

    GtkWidget *self;
    GtkWidget *element_combo, *data_combo, *storage_combo;
    GtkWidget *group = nullptr, *label, *variable = clv_function_name_new();
    GtkWidget *default_value = clv_int_str_entry_new(), *function, *help, *editable;
    GtkWidget *choices = clv_index_combo_new(), *choices_button, *program_button, *ok;
    std::vector<number_row> numbers;

    int index_typ = INDEX_JOB;
    // Both are set by load() alone. used locks the element, the data type and the variable, since
    // names refer to the field; loaded keeps the start of an existing job counter from being
    // edited.
    bool loaded = false, used = false;
    // The element that the field had when it was loaded, 0 for a new one. build() compares it with
    // the chosen element to see whether a hidden default value still applies.
    int loaded_element = 0, program_kind = PROGRAM_FILE;
    // own_variable is the name that the loaded field already has. It is exempt from the check for
    // taken names, which would otherwise refuse the field its own name.
    std::string remote_id, language_group, own_variable;
    std::vector<kvn_script_attr> others; // of the loaded field, which this dialog does not know
};

// Acts on the parent, so that the caption goes with the widget; each widget passed must therefore
// sit directly in its row. The no-show-all mark keeps a later gtk_widget_show_all() from bringing
// a hidden row back.
void show_row(GtkWidget *widget, bool on)
{
    GtkWidget *row = gtk_widget_get_parent(widget);
    gtk_widget_set_no_show_all(row, !on);
    gtk_widget_set_visible(row, on);
}

// ---- the dialog ----

clv_index_edit::clv_index_edit(GtkWidget *its_self) : self(its_self)
{
    clv_dialog_set_title(self, lang_get_string("index-edit", "New Index Variable"));
    GtkBox *const area = GTK_BOX(clv_dialog_get_user_area(self));
    add_kinds();
    gtk_box_pack_start(area, gtk_hseparator_new(), FALSE, FALSE, 2);
    add_texts();
    gtk_box_pack_start(area, gtk_hseparator_new(), FALSE, FALSE, 2);
    add_numbers();
    gtk_box_pack_start(area, choices, FALSE, FALSE, 0);
    add_buttons();
    // Comes last, because the handlers use widgets from all the steps before, the Ok button among
    // them.
    listen();
}

void clv_index_edit::add_kinds()
{
    element_combo = clv_dialog_add_combo_box(self, nullptr, lang_get_string("index-edit", "Element"));
    data_combo = clv_dialog_add_combo_box(self, nullptr, lang_get_string("index-edit", "Data type"));
    clv_dialog_combo_add_entry(
        data_combo, {.display = lang_get_string("index-edit", "String"), .string = {}, .id = INDEX_STRING});
    clv_dialog_combo_add_entry(
        data_combo, {.display = lang_get_string("index-edit", "Integer"), .string = {}, .id = INDEX_INT});
    storage_combo = clv_dialog_add_combo_box(self, nullptr, lang_get_string("index-edit", "Storage class"));
    const struct {
        const char *name;
        unsigned bit;
    } storage[] = {{lang_get_string("index-edit", "None"), STORED_NOT},
                   {lang_get_string("index-edit", "Persistent"), STORED_PERSISTENT},
                   {lang_get_string("index-edit", "Evolving"), STORED_EVOLVING},
                   {lang_get_string("index-edit", "Local"), STORED_LOCAL}};
    // The id of a row is the position of its bit and the mask is the bit itself: a bit of value 4
    // gets the id 2. The id is what the field stores, and the mask lets follow_element() filter
    // the rows by the set of classes that an element allows.
    for (const auto &row : storage)
        clv_dialog_combo_add_entry(
            storage_combo,
            {.display = row.name, .string = {}, .id = std::countr_zero(row.bit), .mask = row.bit});
    gtk_widget_set_tooltip_text(
        storage_combo,
        lang_get_string("index-edit",
                        "What a new page has in the field.\nLocal: the default, or nothing.\n"
                        "Persistent: the same as the page before it.\nEvolving: it counts on."));
    for (GtkWidget *combo : {element_combo, data_combo, storage_combo})
        widget_at_least(combo, 240);
}

void clv_index_edit::add_texts()
{
    // Without this debug flag group stays null, and begin(), load() and add_text() fall back on
    // language_group.
    if (global_prop.debug_flags & DEBUG_FUNCTION_EDITOR)
        group = clv_dialog_add_entry(self, nullptr, lang_get_string("index-edit", "Language group"));
    label = clv_dialog_add_entry(self, nullptr, lang_get_string("index-edit", "Label"));
    gtk_widget_set_tooltip_text(label, lang_get_string("index-edit", "What stands beside the field"));
    clv_dialog_add_widget(self, nullptr, variable, lang_get_string("index-edit", "Variable"));
    gtk_widget_set_tooltip_text(
        variable, lang_get_string("index-edit",
                                  "Under this name the value can be put into names of files.\nWhat is "
                                  "read from the page is called barcode_1 to barcode_8, ocr_1 to ocr_8."));
    clv_dialog_add_widget(self, nullptr, default_value, lang_get_string("index-edit", "Default"));
    function = clv_dialog_add_entry(self, nullptr, lang_get_string("index-edit", "Function"));
    gtk_widget_set_tooltip_text(
        function, lang_get_string("index-edit", "The Lua file whose function \"job\" runs after each edit"));
    help = clv_dialog_add_entry(self, nullptr, lang_get_string("index-edit", "Help"));
    gtk_widget_set_tooltip_text(
        help, lang_get_string("index-edit", "Explains the value to who puts it into a name"));
    editable = clv_dialog_add_check_button(self, clv_dialog_get_user_area(self),
                                           lang_get_string("index-edit", "Value editable"));
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(editable), TRUE);
}

void clv_index_edit::add_numbers()
{
    GtkWidget *const shortest = add_number("min", lang_get_string("index-edit", "Minimum length"),
                                           FIELD_LENGTH, 0, 0, MOST_CHARACTERS);
    GtkWidget *const longest = add_number("max", lang_get_string("index-edit", "Maximum length"),
                                          FIELD_LENGTH, MOST_CHARACTERS, 0, MOST_CHARACTERS);
    GtkWidget *const least =
        add_number("min", lang_get_string("index-edit", "Minimum value"), FIELD_LIMITS, 0, SMALLEST, LARGEST);
    GtkWidget *const most = add_number("max", lang_get_string("index-edit", "Maximum value"), FIELD_LIMITS,
                                       1000000, SMALLEST, LARGEST);
    // The length rows and the value rows are tied pair by pair. A pair never mixes the two,
    // although the attributes have the same names.
    keep_in_order(shortest, longest);
    keep_in_order(least, most);
    add_number("start", lang_get_string("index-edit", "Start value"), FIELD_START, 1, SMALLEST, LARGEST);
    add_number("pages", lang_get_string("index-edit", "N images"), FIELD_PAGES, 1, 1, LARGEST);
    add_number("steps", lang_get_string("index-edit", "Step width"), FIELD_STEPS, 1, SMALLEST, LARGEST);
}

void clv_index_edit::add_buttons()
{
    ok = clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Ok"),
                               lang_get_string("common", "Ok"), [this] { take(); });
    clv_dialog_set_default_button(ok);
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Cancel"),
                          lang_get_string("common", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
    choices_button = clv_dialog_add_button(self, nullptr, lang_get_string("index-edit", "_Add/Edit entrys"),
                                           nullptr, [this] {
                                               // The type is handed over just before the list of
                                               // choices opens, so that the entries are edited as
                                               // the type that is chosen now.
                                               clv_index_combo_set_data_typ(choices, data_typ());
                                               clv_index_combo_entrys(choices);
                                           });

    program_button = clv_dialog_add_button(
        self, nullptr, lang_get_string("index-edit", "_Select program file"), nullptr, [this] { browse(); });
}

void clv_index_edit::listen()
{
    for (GtkWidget *entry : {variable, default_value})
        on_signal(entry, "changed", [this] { clv_dialog_set_changed(self, true); });
    // This click does not ask whether the button is sensitive; take() looks at that itself before
    // it closes the dialog.
    on_signal(variable, "activate",
              [this] { gtk_button_clicked(GTK_BUTTON(ok)); }); // after a completion, too
    on_signal(variable, "function-name-changed", [this] { check_variable(); });
    on_signal(element_combo, "changed", [this] { follow_element(); });
    // Whether a name can be used depends on the type as well, so a new type calls for a new check.
    on_signal(data_combo, "changed", [this] {
        clv_index_combo_set_data_typ(choices, data_typ());
        check_variable();
    });
    on_signal(self, "map", [this] { gtk_widget_grab_focus(label); });
}

GtkWidget *clv_index_edit::add_number(const char *attribute, const char *caption, unsigned flag, int value,
                                      int min, int max)
{
    GtkWidget *spin =
        clv_dialog_add_spin_button(self, clv_dialog_get_user_area(self), caption, value, min, max, 0);
    gtk_entry_set_width_chars(GTK_ENTRY(spin), 12);
    gtk_spin_button_set_numeric(GTK_SPIN_BUTTON(spin), TRUE);
    // Entering the spin button here is what makes follow_element(), load() and build() handle it;
    // none of them names a number row by itself.
    numbers.push_back({attribute, spin, flag});
    return spin;
}

// A form could never be completed where the least is more than the most. A most of 0 is no limit.
void clv_index_edit::keep_in_order(GtkWidget *least, GtkWidget *most)
{
    // The value that was just changed wins and drags the other along. With 0 and 10, raising the
    // least to 20 sets the most to 20; lowering the most to 5 then sets the least to 5. Setting
    // the other value reports a change again, but both are equal by then, so it ends there.
    const auto follow = [least, most](bool up) {
        const double from = gtk_spin_button_get_value(GTK_SPIN_BUTTON(least)),
                     to = gtk_spin_button_get_value(GTK_SPIN_BUTTON(most));
        if (from > to && to != 0)
            gtk_spin_button_set_value(GTK_SPIN_BUTTON(up ? most : least), up ? from : to);
    };
    on_signal(least, "value-changed", [follow] { follow(true); });
    on_signal(most, "value-changed", [follow] { follow(false); });
}

void clv_index_edit::offer(const index_element &element) const
{
    clv_dialog_combo_add_entry(
        element_combo, {.display = index_element_get_name(element.id), .string = {}, .id = element.id});
}

void clv_index_edit::begin(int its_typ, std::shared_ptr<const clv_index_list> variables)
{
    index_typ = its_typ;
    // The group under which the texts will be translated, until load() finds another at the label
    // of an existing field.
    language_group = of_pages() ? "default-index-page" : "default-index-job";
    if (group)
        gtk_entry_set_text(GTK_ENTRY(group), language_group.c_str());
    clv_function_name_set_index_list(variable, std::move(variables));
    clv_function_name_set_counter_list(variable, dir_list(KVN_ENV.path_cfg_job_counter.c_str()));
    // Only elements that are flagged for this kind of form are offered. The two below are added
    // for debugging, and load() adds the element of its field if it is missing here.
    for (const index_element &element : index_element_get_all())
        if (element.flags & (of_pages() ? FIELD_OF_PAGE : FIELD_OF_JOB))
            offer(element);
    if (group && of_pages()) // for developers
        offer(index_element_get(ELEMENT_DISPLAY));
    if (global_prop.debug_flags & DEBUG_JOB_EXEC && !of_pages())
        offer(index_element_get(ELEMENT_JOB_EXEC));
    clv_dialog_combo_set_entry_by_id(element_combo, ELEMENT_ENTRY);
    clv_dialog_combo_set_entry_by_id(data_combo, INDEX_STRING);
    // Only a field of a page has a storage class to choose; build() writes 0 for a job.
    show_row(storage_combo, of_pages());
    follow_element();
    // Filling the widgets can mark the dialog as changed, so the mark is taken back at the very
    // end.
    clv_dialog_set_changed(self, false);
}

// Shows the rows that the kind of field has.
void clv_index_edit::follow_element()
{
    const index_element &its = element();
    const bool is_counter = its.id == ELEMENT_JOB_COUNTER;
    // A fixed type is shown in the combo and locked. The type of a field in use is locked, too.
    if (its.data_typ)
        clv_dialog_combo_set_entry_by_id(data_combo, its.data_typ);
    gtk_widget_set_sensitive(data_combo, !its.data_typ && !used);

    // The choice is read before the filter is renewed, because the chosen row may drop out with
    // it.
    const int storage = chosen(storage_combo);
    clv_dialog_combo_box_refilter(storage_combo, its.storage);
    // Keeps the storage class if the element allows it, else takes the lowest one allowed. With
    // the set 12, that is bits 2 and 3, class 1 is not in it and becomes 2, while class 3 stays.
    // The set needs at least one bit, for an empty one would give 32, which no row has.
    clv_dialog_combo_set_entry_by_id(storage_combo,
                                     its.storage >> storage & 1 ? storage : std::countr_zero(its.storage));
    gtk_widget_set_sensitive(storage_combo, !std::has_single_bit(its.storage));

    show_row(default_value, its.flags & FIELD_DEFAULT);
    // For a job counter the default is its starting number: it takes digits only, and it is locked
    // once the counter comes from a loaded field. check_variable() at the end of this method may
    // lock it further.
    gtk_widget_set_sensitive(default_value, !is_counter || !loaded);
    (is_counter ? clv_int_str_entry_set_policy : clv_int_str_entry_clr_policy)(default_value, INT_STR_DIGITS);
    show_row(function, its.flags & FIELD_PROGRAM);
    show_row(editable, !(its.flags & FIELD_LOCKED));
    for (const number_row &row : numbers)
        show_row(row.spin, its.flags & row.flag);

    clv_index_combo_set_element(choices, its.id);
    clv_index_combo_set_data_typ(choices, data_typ());
    clv_index_combo_set_path_browser(choices, its.id == ELEMENT_PATH_COMBO);
    // The two buttons have no row of their own, so show_row() would hide their parent and what
    // else is in it. They are switched directly.
    for (const auto &[button, flag] :
         {std::pair{choices_button, FIELD_CHOICES}, std::pair{program_button, FIELD_PROGRAM}}) {
        gtk_widget_set_no_show_all(button, !(its.flags & flag));
        gtk_widget_set_visible(button, its.flags & flag);
    }

    // Completion is on for a counter only, where the name of an existing one is a valid answer.
    clv_function_name_set_completion(variable, is_counter);
    check_variable();
}

void clv_index_edit::check_variable() const
{
    // The name that the loaded field came with passes without a question. Other names are first
    // judged by the name entry, and what it accepts is then tested once more against the type:
    // integer for INDEX_INT, string for anything else.
    const bool is_own = !own_variable.empty() && text(variable) == own_variable;
    const function_name_error error = is_own ? FUNCTION_NAME_OK : clv_function_name_get_error(variable);
    const bool is_taken =
        error == FUNCTION_NAME_OK && !is_own &&
        !name_can_be_field(text(variable), data_typ() == INDEX_INT ? NAME_INT : NAME_STRING);
    // The name of an existing counter is an error for most kinds of field, but a job counter may
    // take it and go on counting. The user gets an information instead, and Ok stays possible.
    const bool counts_on = error == FUNCTION_NAME_COUNTER && element().id == ELEMENT_JOB_COUNTER;
    const std::string message = is_taken ? lang_get_string("function-name", "ERROR: Variable already defined")
                                : error == FUNCTION_NAME_OK ? ""
                                : counts_on ? lang_get_string("function-name", "INFO: Counter exist")
                                : error == FUNCTION_NAME_COUNTER
                                    ? lang_get_string("function-name", "ERROR: Variable is a job counter")
                                    : clv_function_name_get_error_text(variable);
    clv_dialog_set_status_line(self,
                               message.empty() ? LINE_DEFAULT
                               : counts_on     ? LINE_INFO
                                               : LINE_ERROR,
                               message.c_str());
    gtk_widget_set_sensitive(ok, (error == FUNCTION_NAME_OK && !is_taken) || counts_on);
    // An existing counter has its number already, so a start can be given for a new one only.
    if (element().id == ELEMENT_JOB_COUNTER)
        gtk_widget_set_sensitive(default_value, !loaded && !counts_on);
}

void clv_index_edit::take() const
{
    const auto miss = [this](const char *message, GtkWidget *entry) {
        gtk_widget_grab_focus(entry);
        clv_status_msg(self, icon_get("dlg_info"), message);
    };
    // A missing label or variable puts the focus on its entry and leaves the dialog open.
    if (text(label).empty())
        return miss(lang_get_string("job", "INFO: no label name"), label);
    if (text(variable).empty())
        return miss(lang_get_string("job", "INFO: no variable name"), variable);
    // A new name is rewritten before the sensitivity of Ok is read below, so that the verdict on
    // the rewritten name is the one that counts. The loaded name is left exactly as it was, since
    // other names may refer to it.
    if (text(variable) != own_variable) // as a name of the naming language, which can be taken, too
        gtk_entry_set_text(GTK_ENTRY(variable), clv_index_trim_var(text(variable)).c_str());
    // Enter in the variable's entry gets here even while Ok is greyed, so this test is what holds
    // back a refused name.
    if (gtk_widget_get_sensitive(ok))
        clv_dialog_quit(self, 0);
}

void clv_index_edit::browse()
{
    const auto [directory, file] = clv_split_path_file(text(function));
    const std::string chosen = file_sel_read(self, lang_get_string("index-edit", "Select program file"),
                                             directory.c_str(), file.c_str(), {{"Lua (*.lua)", "*.lua"}});
    if (chosen.empty())
        return;
    // A loaded field can have the text of a program in "prg". Once a file has been picked, the
    // entry holds a path, and the kind must say so.
    program_kind = PROGRAM_FILE;
    gtk_entry_set_text(GTK_ENTRY(function), chosen.c_str());
}

// ---- the field as an item of a layout script ----

constexpr const char *OWN_ATTRIBUTES[] = {
    "data_typ", "element",       "storage_class", "editable", "remote_id", "label", "var",
    "group_on", "help",          "access",        "init",     "body",      "typ",   "min",
    "max",      "start",         "pages",         "steps",    "browse",    "group", "used",
    "declare",  "default_value", "length",        "prg",      "prg_typ"};

// The English text, which is translated when a form shows it.
std::string language_text(const kvn_script_item &item, const char *name)
{
    // A missing attribute gives an empty text, and one that is not marked for translation gives
    // its plain value.
    const kvn_script_attr *attribute = kvn_script_get_attr(item, name);
    return !attribute ? "" : attribute->kind == ATTR_LANG ? attribute->lang_text : attribute->value;
}

void clv_index_edit::load(const kvn_script_item &field, bool its_used)
{
    // These two come before any widget is touched, as follow_element() and check_variable() run
    // while the widgets are filled and read them.
    loaded = true;
    used = its_used;
    // Attributes that are not listed as this dialog's own are kept and put back by build(), so
    // that editing does not lose them. An attribute that build() starts to write must be added to
    // the list, or an edited field would have it twice.
    for (const kvn_script_attr &attribute : field.attributes)
        if (std::ranges::find(OWN_ATTRIBUTES, attribute.name) == std::end(OWN_ATTRIBUTES))
            others.push_back(attribute);
    own_variable = kvn_script_get_str(field, "var", "");
    remote_id = kvn_script_get_str(field, "remote_id", "");
    const kvn_script_attr *const its_label = kvn_script_get_attr(field, "label");
    if (its_label && !its_label->lang_group.empty())
        language_group = its_label->lang_group;
    if (group)
        gtk_entry_set_text(GTK_ENTRY(group), language_group.c_str());

    const int type = kvn_script_get_int(field, "data_typ", INDEX_STRING);
    const int id = kvn_script_get_int(field, "element", 0);
    // An item without an element number gets one by its type: 2 for an integer, 1 for anything
    // else.
    const index_element &its = index_element_get(id ? id : type == INDEX_INT ? 2 : 1);
    loaded_element = its.id;
    clv_dialog_combo_set_entry_by_id(element_combo, its.id);
    // begin() offers just some of the elements. If the field has another, its entry is added now
    // and chosen in the next step; otherwise saving would turn the field into a different kind.
    if (chosen(element_combo) != its.id)
        offer(its);
    clv_dialog_combo_set_entry_by_id(element_combo, its.id);
    clv_dialog_combo_set_entry_by_id(storage_combo, kvn_script_get_int(field, "storage_class", 0));
    clv_dialog_combo_set_entry_by_id(data_combo, its.data_typ ? its.data_typ : type);
    follow_element();
    for (GtkWidget *widget : {element_combo, variable})
        gtk_widget_set_sensitive(widget, !used);

    // The name entry learns the field's own name before the text is set, since setting the text
    // starts the check.
    clv_function_name_set_own_name(variable, own_variable);
    gtk_entry_set_text(GTK_ENTRY(variable), own_variable.c_str());
    gtk_entry_set_text(GTK_ENTRY(label), language_text(field, "label").c_str());
    // The placeholder stands for an empty help text and is not shown. build() puts it in again
    // when the entry is left empty.
    if (const std::string its_help = language_text(field, "help"); its_help != NO_HELP)
        gtk_entry_set_text(GTK_ENTRY(help), its_help.c_str());
    gtk_entry_set_text(GTK_ENTRY(default_value), kvn_script_get_str(field, "default_value", ""));
    gtk_entry_set_text(GTK_ENTRY(function), kvn_script_get_str(field, "prg", ""));
    program_kind = kvn_script_get_int(field, "prg_typ", PROGRAM_FILE);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(editable), kvn_script_get_int(field, "editable", 1) != 0);
    // A number that the field lacks keeps the default of its row; reading it as 0 would, for
    // example, turn a maximum length of 260 into none.
    for (const number_row &row : numbers)
        if (its.flags & row.flag && kvn_script_get_attr(field, row.attribute))
            gtk_spin_button_set_value(GTK_SPIN_BUTTON(row.spin), kvn_script_get_int(field, row.attribute, 0));
    // A fixed "length" becomes both limits: 8 gives a minimum of 8 and a maximum of 8. build()
    // writes these as "min" and "max" and no longer writes "length".
    if (const int length = kvn_script_get_int(field, "length", 0); length > 0) // all it can have
        for (const number_row &row : numbers)
            if (row.flag == FIELD_LENGTH)
                gtk_spin_button_set_value(GTK_SPIN_BUTTON(row.spin), length);
    clv_index_combo_set_script_item(choices, field);

    clv_dialog_set_title(self, lang_get_string("index-edit", "Index Variable Edit"));
    check_variable();
    // The mark is cleared last, so that closing an untouched dialog does not look like a lost
    // change.
    clv_dialog_set_changed(self, false);
}

int clv_index_edit::number(const char *attribute) const
{
    // Name and flag must both fit, for "min" and "max" have two rows each. An element without such
    // a row gets 1: if it has no step width, build() passes 1 as the steps.
    for (const number_row &row : numbers)
        if (element().flags & row.flag && !strcmp(row.attribute, attribute))
            return gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(row.spin));
    return 1;
}

void clv_index_edit::add_text(kvn_script_item &item, const char *name, const std::string &text) const
{
    const std::string its_group = group ? gtk_entry_get_text(GTK_ENTRY(group)) : language_group;
    kvn_script_item_add_lang(item, name, nullptr, its_group.c_str(), text.c_str());
}

// Makes a complete new item at each call and leaves the dialog as it is. What is written depends
// on the flags of the chosen element, so values in hidden rows are mostly left out.
std::unique_ptr<kvn_script_item> clv_index_edit::build() const
{
    const index_element &its = element();
    const int type = data_typ(), storage = of_pages() ? chosen(storage_combo) : 0;
    const std::string name = text(variable);
    auto item = std::make_unique<kvn_script_item>();
    // A null value adds no attribute, which serves the lookups below that may have nothing for an
    // element.
    const auto add = [&item](const char *attribute, const char *value) {
        if (value)
            kvn_script_item_add_attr(*item, ATTR_STRING, attribute, value);
    };
    item->element = its.widget;
    item->id = text(label);
    kvn_script_set_int(*item, "data_typ", type);
    kvn_script_set_int(*item, "element", its.id);
    kvn_script_set_int(*item, "storage_class", storage);
    // A locked element is written as not editable whatever the check button says. The job counter
    // is the exception and keeps the state of the button.
    const bool typed = !(its.flags & FIELD_LOCKED) || its.id == ELEMENT_JOB_COUNTER;
    kvn_script_set_int(*item, "editable", typed && gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(editable)));
    // A loaded field keeps its id, and a new one gets a generated id.
    add("remote_id", remote_id.empty() ? kvn_script_gen_button_id("pi").c_str() : remote_id.c_str());
    add_text(*item, "label", text(label));
    add("var", name.c_str());
    add("group_on", index_misc_get_group_on_str(its.id));
    if (its.flags & FIELD_DEFAULT)
        add("default_value", text(default_value).c_str());
    if (its.flags & FIELD_PROGRAM) {
        add("prg", text(function).c_str());
        kvn_script_set_int(*item, "prg_typ", program_kind);
    }
    const std::string help_text = text(help);
    add_text(*item, "help", help_text.empty() ? NO_HELP : help_text);

    for (const number_row &row : numbers)
        if (its.flags & row.flag)
            kvn_script_set_int(*item, row.attribute, number(row.attribute));
    // Such a counter begins with its start value, so that number is written as its default, too.
    if (its.id == ELEMENT_COUNTER_CONT)
        kvn_script_set_int(*item, "default_value", number("start"));
    if (of_pages()) {
        if (its.id == ELEMENT_ENTRY || its.id == ELEMENT_DISPLAY)
            kvn_script_set_int(*item, "access", its.id == ELEMENT_ENTRY ? 6 : 2);
        index_element_add_code(*item, its.id, name, type,
                               {number("start"), number("pages"), number("steps")});
        add("group", index_misc_get_group_str(index_typ, storage));
    }
    // Holds only as long as the element is the one that was loaded. After a change of element, the
    // hidden default belongs to the former kind and is dropped.
    if (its.id == loaded_element && !text(default_value).empty() &&
        !kvn_script_get_attr(*item, "default_value")) // this dialog shows none for it, but it has one
        add("default_value", text(default_value).c_str());
    add("typ", index_misc_get_typ_str(its.id, type));
    if (its.flags & FIELD_CHOICES)
        clv_index_combo_get_script_item(choices, *item);
    if (its.id == 8)
        add("browse", "directory");
    // The mark of use is carried over from the loaded field. Together with declare 1 it keeps the
    // panel from removing a field that a name still needs.
    kvn_script_set_int(*item, "used", used);
    kvn_script_set_int(*item, "declare", 1);
    item->attributes.insert(item->attributes.end(), others.begin(), others.end());
    return item;
}

clv_index_edit &self_of(GtkWidget *editor) { return members<clv_index_edit>(editor); }

} // namespace

GType clv_index_edit_get_type()
{
    static const GType type = widget_class<clv_index_edit>("ClvIndexEdit", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_index_edit_new(int index_typ, std::shared_ptr<const clv_index_list> variables)
{
    GtkWidget *editor = widget_new(clv_index_edit_get_type());
    self_of(editor).begin(index_typ, std::move(variables));
    return editor;
}

// Meant for one call on a new editor: the attributes kept for build() add up, so a second field
// would get those of the first as well.
void clv_index_edit_set_script_item(GtkWidget *editor, const kvn_script_item &field, bool used)
{
    self_of(editor).load(field, used);
}

std::unique_ptr<kvn_script_item> clv_index_edit_get_script_item(GtkWidget *editor)
{
    return self_of(editor).build();
}
