#include "settings/clv_set.h"

#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "settings/par_binding.h"
#include "settings/set_editors.h"
#include "settings/set_slider.h"
#include "settings/set_text_editor.h"

#include <utility>

namespace
{

enum editor_kind { NO_EDITOR, SLIDER, COMBO, CHECK, ICON, TEXT, LINE };

struct clv_set {
    explicit clv_set(GtkWidget *widget);

    GtkWidget *const self;
    GtkWidget *hide_parent = nullptr; // null: none, or destroyed
    par_binding binding;
    std::string name = "Unknown setting";
    unsigned set_mask = 0;

    GtkWidget *editor = nullptr; // null: none
    editor_kind kind = NO_EDITOR;
    std::vector<std::string> offered; // the values in the combo
    bool visible = false;

    std::string title, tooltip, icon, icon_on = "on", icon_off = "off";
    settings_translation_ptr labels; // null: the built-in ones
    std::shared_ptr<const clv_index_list> variables;
    bool native = false;

    set_range range;
    GtkUpdateType update_policy = GTK_UPDATE_DELAYED;

    int slot = 0;
};

clv_set &self_of(GtkWidget *set) { return members<clv_set>(set); }

drx_par_entry *entry_of(const clv_set &row)
{
    const auto &par = row.binding.par();
    return par ? drx_par_get_entry(*par, row.name, row.set_mask) : nullptr;
}

settings_label label_of(const clv_set &row, const char *value)
{
    return row.labels ? settings_translation_table_lang_get(row.labels.get(), row.name.c_str(), value)
                      : settings_lang_get_short(row.name.c_str(), value);
}

const char *or_null(const std::string &text) { return text.empty() ? nullptr : text.c_str(); }

// ---- what the user changes ----

// Whoever hears of the change may end the row, bind it to another set, or make it need another editor.
template <class Change>
void put(clv_set &row, Change change)
{
    drx_par_entry *entry = entry_of(row);
    const widget_hold editor = hold_widget(row.editor);
    if (!entry || !row.binding.write([&](drx_par &) { change(*entry); }))
        return;
    g_signal_emit_by_name(row.self, "parameter_changed", nullptr);
    if (row.editor != editor.get())
        gui_post([editor] {}, G_PRIORITY_DEFAULT_IDLE); // GTK goes on with the widget that told of the change
}

std::string shown_value(const clv_set &row)
{
    switch (row.kind) {
    case COMBO: return clv_par_combo_get_active_par(row.editor);
    case ICON:
        return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(row.editor)) ? row.icon_on : row.icon_off;
    default: return set_editor_functions(row.editor).get_text(row.editor);
    }
}

void choice_changed(clv_set &row)
{
    put(row, [&row](drx_par_entry &entry) {
        const std::string value = shown_value(row);
        LogPrint(LOG_TIME, "set_enum_cb: set to ->%s:%s<-\n", row.name.c_str(), value.c_str());
        drx_par_entry_set_par_enum(entry, value);
    });
}

void text_changed(clv_set &row)
{
    put(row, [&row](drx_par_entry &entry) { drx_par_entry_set_par_string(entry, shown_value(row)); });
}

void slider_moved(clv_set &row)
{
    put(row, [&row](drx_par_entry &entry) {
        const int value = row.range.to_value(entry, gtk_range_get_value(GTK_RANGE(row.editor)));
        LogPrint(LOG_TIME, "clv_set_range_cb: set to ->%s:%d<-\n", row.name.c_str(), value);
        drx_par_entry_set_par_range(entry, value);
    });
}

// ---- the editors ----

editor_kind kind_for(const clv_set &row, const drx_par_entry &entry)
{
    switch (entry.typ) {
    case DRX_PAR_RANGE: return SLIDER;
    case DRX_PAR_ENUM:
        return !row.icon.empty() && entry.enum_list.size() == 2 ? ICON
               : drx_par_if_attr(entry, "check_button")         ? CHECK
                                                                : COMBO;
    case DRX_PAR_STRING: return TEXT;
    case DRX_PAR_SEPARATOR: return LINE;
    default: return NO_EDITOR;
    }
}

GtkWidget *new_slider(clv_set &row)
{
    GtkWidget *slider = set_slider_new([&row] { return label_of(row, nullptr); });
    gtk_range_set_update_policy(GTK_RANGE(slider), row.update_policy);
    on_signal(slider, "value-changed", [&row] { slider_moved(row); });
    return slider;
}

GtkWidget *new_check(clv_set &row, const drx_par_entry &entry)
{
    GtkWidget *check = clv_set_check_new();
    for (const drx_par_enum_entry &value : entry.enum_list) {
        for (const char *off : {"0", "off", "no", "false"})
            if (clv_str_same(value.text, off))
                clv_set_check_set_false(check, off);
        for (const char *on : {"1", "on", "yes", "true"})
            if (clv_str_same(value.text, on))
                clv_set_check_set_true(check, on);
    }
    on_signal(check, "changed", [&row] { choice_changed(row); });
    return check;
}

GtkWidget *new_icon_button(clv_set &row)
{
    GtkWidget *button = gtk_toggle_button_new();
    gtk_button_set_focus_on_click(GTK_BUTTON(button), FALSE); // Return must not switch it again
    if (GtkWidget *image = icon_get(row.icon.c_str())) {
        gtk_container_add(GTK_CONTAINER(button), image);
        gtk_widget_show(image);
    }
    on_signal(button, "toggled", [&row] { choice_changed(row); });
    return button;
}

GtkWidget *new_combo(clv_set &row)
{
    row.offered.clear();
    GtkWidget *combo = clv_par_combo_new();
    on_signal(combo, "par-changed", [&row] { choice_changed(row); });
    return combo;
}

GtkWidget *new_text(clv_set &row, const drx_par_entry &entry)
{
    GtkWidget *text = set_text_editor_new(entry, or_null(row.title));
    on_signal(text, "changed", [&row] { text_changed(row); });
    return text;
}

GtkWidget *new_editor(clv_set &row, const drx_par_entry &entry)
{
    switch (row.kind) {
    case SLIDER: return new_slider(row);
    case COMBO: return new_combo(row);
    case CHECK: return new_check(row, entry);
    case ICON: return new_icon_button(row);
    case TEXT: return new_text(row, entry);
    case LINE: return gtk_hseparator_new();
    default: return nullptr;
    }
}

void give_variables(const clv_set &row)
{
    if (row.kind != TEXT)
        return;
    if (const auto set_data = set_editor_functions(row.editor).set_data)
        set_data(row.editor, row.variables);
}

void drop_editor(clv_set &row)
{
    if (row.editor)
        gtk_widget_destroy(std::exchange(row.editor, nullptr));
    row.kind = NO_EDITOR;
}

void need_editor(clv_set &row, const drx_par_entry &entry)
{
    const editor_kind kind = kind_for(row, entry);
    if (kind == row.kind)
        return;
    drop_editor(row);
    row.kind = kind;
    row.editor = new_editor(row, entry);
    if (!row.editor)
        return;
    give_variables(row);
    gtk_widget_set_tooltip_text(row.editor, or_null(row.tooltip));
    const bool fills = kind != ICON;
    gtk_box_pack_start(GTK_BOX(row.self), row.editor, fills, fills, 0);
    gtk_widget_show(row.editor);
}

// ---- what the set holds ----

void show_offered(clv_set &row, const drx_par_entry &entry)
{
    std::vector<std::string> values;
    for (const drx_par_enum_entry &value : entry.enum_list)
        if (value.enabled)
            values.push_back(value.text);
    if (values == row.offered)
        return;
    clv_par_combo_clear(row.editor);
    for (const std::string &value : values)
        clv_par_combo_add(row.editor, row.native ? value.c_str() : label_of(row, value.c_str()).text.c_str(),
                          value.c_str());
    row.offered = std::move(values);
}

void show_value(clv_set &row, const drx_par_entry &entry)
{
    if (row.kind == COMBO)
        show_offered(row, entry);
    // An editor that shows the value keeps its cursor.
    if (const std::string shown = shown_value(row);
        row.kind == TEXT ? shown == entry.value : clv_str_same(shown, entry.value))
        return;
    if (row.kind == COMBO)
        clv_par_combo_set_active_par(row.editor, entry.value.c_str());
    else if (row.kind != ICON)
        set_editor_functions(row.editor).set_text(row.editor, entry.value.c_str());
    else if (clv_str_same(entry.value, row.icon_on) || clv_str_same(entry.value, row.icon_off))
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(row.editor), clv_str_same(entry.value, row.icon_on));
}

// A hidden row stays hidden when its window shows all it holds.
void set_visible(clv_set &row, bool visible)
{
    row.visible = visible;
    for (GtkWidget *widget : {row.hide_parent, row.self}) {
        if (!widget)
            continue;
        gtk_widget_set_no_show_all(widget, !visible);
        if (visible)
            gtk_widget_show_all(widget);
        else
            gtk_widget_hide(widget);
    }
}

void show(clv_set &row)
{
    drx_par_entry *entry = entry_of(row);
    if (!entry)
        return;
    entry->hidden = drx_par_if_attr(*entry, "hidden");
    row.binding.show([&] {
        need_editor(row, *entry);
        row.range.follow_unit(*row.binding.par());
        if (row.kind == SLIDER)
            set_slider_show(row.editor, *entry, row.range);
        else if (row.kind != LINE && row.kind != NO_EDITOR)
            show_value(row, *entry);
        if (row.editor)
            clv_settings_check_sensitive(row.editor, entry);
        if (row.kind == COMBO && row.offered.empty())
            gtk_widget_set_sensitive(row.editor, FALSE);
    });
}

void update(clv_set &row)
{
    show(row);
    if (const bool visible = clv_set_get_visible(row.self); visible != row.visible)
        set_visible(row, visible);
}

clv_set::clv_set(GtkWidget *widget) : self(widget), binding([this] { update(*this); })
{
    gtk_widget_set_size_request(self, 80, -1);
    gtk_widget_set_no_show_all(self, TRUE); // until it has a setting
    on_signal(self, "destroy", [this] {
        binding.hold(nullptr);
        g_clear_weak_pointer(&hide_parent);
        editor = nullptr;
        kind = NO_EDITOR;
    });
}

void add_signal(GtkWidgetClass *klass)
{
    g_signal_new("parameter_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__POINTER, G_TYPE_NONE, 1, G_TYPE_POINTER);
}

} // namespace

GType clv_set_get_type()
{
    static const GType type = widget_class<clv_set>("ClvSet", GTK_TYPE_HBOX, add_signal);
    return type;
}

GtkWidget *clv_set_new() { return widget_new(clv_set_get_type()); }

void clv_set_setting(GtkWidget *set, const char *name)
{
    clv_set &row = self_of(set);
    row.name = name ? name : "Unknown setting";
    if (const std::shared_ptr<drx_par> par = row.binding.par())
        clv_set_drx_par(set, par);
}

void clv_set_drx_par(GtkWidget *set, std::shared_ptr<drx_par> par)
{
    clv_set &row = self_of(set);
    row.binding.hold(nullptr);
    drop_editor(row);
    row.binding.hold(std::move(par));
    clv_set_refresh(set);
}

void clv_set_refresh(GtkWidget *set)
{
    clv_set &row = self_of(set);
    show(row);
    set_visible(row, clv_set_get_visible(set));
}

void clv_set_update(GtkWidget *set) { update(self_of(set)); }

// ---- before it is bound ----

void clv_set_set_title(GtkWidget *set, const char *title) { self_of(set).title = title ? title : ""; }

void clv_set_set_tooltip(GtkWidget *set, const char *text)
{
    clv_set &row = self_of(set);
    row.tooltip = text ? text : "";
    if (row.editor)
        gtk_widget_set_tooltip_text(row.editor, or_null(row.tooltip));
}

void clv_set_set_trans_table(GtkWidget *set, settings_translation_ptr table)
{
    self_of(set).labels = std::move(table);
}

void clv_set_set_hide_parent(GtkWidget *set, GtkWidget *widget)
{
    g_set_weak_pointer(&self_of(set).hide_parent, widget);
}

void clv_set_set_usize(GtkWidget *set, int width, int height)
{
    gtk_widget_set_size_request(set, width, height);
}

void clv_set_set_native(GtkWidget *set, bool native) { self_of(set).native = native; }

void clv_set_set_par_mode(GtkWidget *set, unsigned set_mask) { self_of(set).set_mask = set_mask; }

void clv_set_set_icon(GtkWidget *set, const char *icon, const char *on, const char *off)
{
    clv_set &row = self_of(set);
    row.icon = icon;
    row.icon_on = on;
    row.icon_off = off;
}

void clv_set_signal_settings_init(GtkWidget *set, bool follow, int slot)
{
    constexpr char SIGNAL[] = "signal-script-settings-init";
    self_of(set).slot = slot;
    if (!follow)
        return kvn_script_signal_rem(set, SIGNAL);
    const auto bind = [set] { clv_set_drx_par(set, script_module_get_drx_par(self_of(set).slot)); };
    kvn_script_signal_follow(set, {{SIGNAL, bind}});
    bind(); // a scanner may be connected already
}

// ---- how a range shows its number ----

namespace
{

template <class Member, class Value>
void set_range_member(GtkWidget *set, Member member, Value value)
{
    self_of(set).range.*member = value;
    clv_set_update(set);
}

} // namespace

void clv_set_set_mode(GtkWidget *set, int mode) { set_range_member(set, &set_range::mode, mode); }

void clv_set_set_div(GtkWidget *set, double div) { set_range_member(set, &set_range::div, div); }

void clv_set_set_multi(GtkWidget *set, double multi) { set_range_member(set, &set_range::multi, multi); }

void clv_set_set_offset(GtkWidget *set, double offset) { set_range_member(set, &set_range::offset, offset); }

void clv_set_set_base_unit(GtkWidget *set, int unit) { set_range_member(set, &set_range::base_unit, unit); }

void clv_set_set_dpi(GtkWidget *set, int dpi) { set_range_member(set, &set_range::dpi, dpi); }

void clv_set_set_step(GtkWidget *set, double step) { set_range_member(set, &set_range::step, step); }

void clv_set_set_digits(GtkWidget *set, int digits) { set_range_member(set, &set_range::digits, digits); }

void clv_set_set_update_policy(GtkWidget *set, GtkUpdateType policy)
{
    clv_set &row = self_of(set);
    row.update_policy = policy;
    if (row.kind == SLIDER)
        gtk_range_set_update_policy(GTK_RANGE(row.editor), policy);
}

// ---- what windows with many rows ask ----

void clv_set_set_data(GtkWidget *set, std::shared_ptr<const clv_index_list> variables)
{
    clv_set &row = self_of(set);
    row.variables = std::move(variables);
    give_variables(row);
}

bool clv_set_get_visible(GtkWidget *set)
{
    const drx_par_entry *entry = entry_of(self_of(set));
    return entry && entry->visible && !drx_par_if_attr(*entry, "hidden");
}

bool clv_set_search(GtkWidget *set, const char *text)
{
    const clv_set &row = self_of(set);
    return row.kind == COMBO && text && clv_par_combo_search(row.editor, text);
}

std::string clv_set_get_err_str(GtkWidget *set)
{
    const clv_set &row = self_of(set);
    const auto get_error = row.kind == TEXT ? set_editor_functions(row.editor).get_error : nullptr;
    return get_error ? get_error(row.editor) : "";
}

std::string clv_set_get_translated(GtkWidget *set)
{
    const clv_set &row = self_of(set);
    const drx_par_entry *entry = entry_of(row);
    return entry ? label_of(row, nullptr).text + "=" + label_of(row, entry->value.c_str()).text : "";
}

void clv_settings_check_sensitive(GtkWidget *widget, const drx_par_entry *entry)
{
    if (widget && entry)
        gtk_widget_set_sensitive(widget, drx_par_entry_check_sensitive(*entry, 0));
    else
        LogPrint(LOG_TIME, "clv_settings_check_sensitive: NULL ptr %p:%p\n", static_cast<void *>(widget),
                 static_cast<const void *>(entry));
}
