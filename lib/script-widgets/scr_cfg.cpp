#include "script-widgets/scr_cfg.h"

#include "config/job_counter.h"
#include "config/kvn_env.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/clv_sym_file.h"
#include "foundation/lang.h"
#include "naming/clv_index_list.h"
#include "naming/index_misc.h"
#include "naming/name_sym_cfg.h"
#include "remote/kvn_remote_ctrl.h"
#include "script-widgets/scr_cfg_box.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <gdk/gdkkeysyms.h>
#include <limits>
#include <optional>
#include <utility>

namespace
{

int number(const std::string &text)
{
    const long long value = strtoll(text.c_str(), nullptr, 10);
    return static_cast<int>(
        std::clamp<long long>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

// The remote control's peer shows the value too.
void tell_remote(const scr_cfg &cfg, const char *value)
{
    if (cfg.remote_event.empty())
        return;
    std::string line = "set event";
    lex_write_strh(line, cfg.remote_event);
    lex_write_strh(line += " ", value);
    remote_send(line + ";");
}

void check_value(scr_cfg &cfg) { cfg.unchanged = cfg.value == cfg.value_loaded; }

void show_value(scr_cfg &cfg)
{
    cfg.showing = true;
    if (cfg.show)
        cfg.show();
    cfg.showing = false;
    check_value(cfg); // a choice without that value has taken another
}

// With the arrow keys the user goes through the choices, and has not made one yet.
bool still_choosing()
{
    GdkEvent *event = gtk_get_current_event();
    const guint key = event && event->type == GDK_KEY_PRESS ? event->key.keyval : 0;
    if (event)
        gdk_event_free(event);
    return (key >= GDK_Home && key <= GDK_End) || (key >= GDK_KP_Home && key <= GDK_KP_End);
}

// Whoever hears of a change may end the form.
void tell_form(const scr_cfg &cfg, GtkWidget *changed)
{
    GtkWidget *box = cfg.box;
    if (!box)
        return;
    scr_cfg_box_check_length(box, changed);
    scr_cfg_box_refresh(box);
}

// ---- the ids of its items ----

struct cfg_keys {
    std::string value, on, start, previous;
};

std::string key(std::initializer_list<std::string_view> parts)
{
    constexpr size_t longest = 254; // longer ones stand cut in the files
    std::string text;
    for (const std::string_view part : parts)
        text += part;
    return text.substr(0, longest);
}

cfg_keys keys_of(const scr_cfg &cfg)
{
    const char *mark = cfg.var.empty() ? "" : "__";
    return {key({cfg.group0, cfg.group, cfg.prefix, cfg.var}),
            key({cfg.group0, cfg.group_on, cfg.prefix, mark, cfg.var, "_on__"}),
            key({cfg.group0, "local.", cfg.prefix, mark, cfg.var, "_start__"}),
            key({cfg.group0, "previous.", cfg.prefix, cfg.var, "_previous"})};
}

// ---- loading ----

void load_from_environment(scr_cfg &cfg)
{
    if (!cfg.default_var.empty())
        cfg.value_default = kvn_env_get(cfg.default_var.c_str());
    if (const std::string stored = kvn_env_get(cfg.var.c_str()); !stored.empty())
        cfg.value = stored;
    else if (cfg.value.empty() || !cfg.default_var.empty())
        cfg.value = cfg.value_default;
    cfg.value_loaded = cfg.value;
    show_value(cfg);
}

// What stands there may be of another type: its field was a text before it became a number, or the other way
// round.
std::string text_of(kvn_cfg_item &root, const std::string &id, const std::string &otherwise)
{
    const kvn_cfg_item *const item = kvn_cfg_search_item(root, id);
    return item && item->type != KVN_CFG_TYP_STRING && name_cfg_value(*item)
               ? name_cfg_text(*item)
               : kvn_cfg_id_get_str(root, id, otherwise.c_str());
}

std::string number_of(kvn_cfg_item &root, const std::string &id, int otherwise)
{
    const kvn_cfg_item *const item = kvn_cfg_search_item(root, id);
    return std::to_string(item && item->type == KVN_CFG_TYP_STRING
                              ? name_cfg_number(*item).value_or(0) // as names have it
                              : kvn_cfg_id_get_int(root, id, otherwise));
}

std::string load_value(scr_cfg &cfg, kvn_cfg_item &root)
{
    const cfg_keys keys = keys_of(cfg);
    const int default_number = number(cfg.value_default);
    cfg.is_stored = cfg.is_index && kvn_cfg_search_item(root, keys.value); // reading makes what is missing
    switch (cfg.typ) {
    case CFG_STR:
    case CFG_ENUM:
    case CFG_EXEC: return text_of(root, keys.value, cfg.value_default);
    case CFG_CRYPT: return kvn_cfg_id_get_crypt(root, keys.value, cfg.value_default.c_str());
    case CFG_COUNTER:
        cfg.value_on = kvn_cfg_id_get_int(root, keys.on, 0) ? "1" : "0";
        cfg.value_start = std::to_string(kvn_cfg_id_get_int(root, keys.start, 0));
        [[fallthrough]];
    case CFG_INT:
    case CFG_RANGE: return number_of(root, keys.value, default_number);
    case CFG_JOB_COUNTER:
        return scr_cfg_box_edit_mode(cfg.box) ? number_of(root, keys.value, 0)
                                              : std::to_string(job_counter_next(keys.value, default_number));
    default: return cfg.value_default;
    }
}

void set_unfitting(scr_cfg &cfg, const std::string &text)
{
    if (cfg.unfitting == text)
        return;
    cfg.unfitting = text;
    if (!cfg.unfitting_hint) {
        cfg.unfitting_hint = gtk_label_new(nullptr);
        gtk_misc_set_alignment(GTK_MISC(cfg.unfitting_hint), 0, 0.5);
        gtk_label_set_ellipsize(GTK_LABEL(cfg.unfitting_hint), PANGO_ELLIPSIZE_END);
        gtk_widget_set_no_show_all(cfg.unfitting_hint, TRUE);
        gtk_box_pack_end(GTK_BOX(cfg.self), cfg.unfitting_hint, TRUE, TRUE, 2);
    }
    const std::string shown = clv_str_valid(lang_get_string("scr_cfg", "Does not fit:") + (" " + text));
    gtk_label_set_text(GTK_LABEL(cfg.unfitting_hint), shown.c_str());
    gtk_widget_set_tooltip_text(
        cfg.unfitting_hint,
        (shown + '\n' +
         lang_get_string("scr_cfg",
                         "The field cannot take this value. It stays as it is until you enter another one."))
            .c_str());
    gtk_widget_set_visible(cfg.unfitting_hint, !text.empty());
}

void show_stored(scr_cfg &cfg, const std::string &value, kvn_cfg_item &root)
{
    const kvn_cfg_item *const item =
        cfg.is_index && cfg.typ != CFG_JOB_COUNTER ? kvn_cfg_search_item(root, keys_of(cfg).value) : nullptr;
    cfg.value = cfg.value_loaded = value;
    show_value(cfg);
    if (!item)
        return set_unfitting(cfg, "");
    const std::string stored = name_cfg_text(*item);
    const auto as_number = name_cfg_number(*item);
    const bool is_none = stored.empty() || (item->type != KVN_CFG_TYP_STRING && as_number == 0),
               is_shown = stored == cfg.value || (as_number && std::to_string(*as_number) == cfg.value);
    set_unfitting(cfg, is_none || is_shown ? "" : stored);
}

// ---- storing ----

// A new job gets its number when it is stored: the one shown, unless another program was faster.
bool take_job_number(scr_cfg &cfg, const std::string &counter)
{
    if (scr_cfg_box_edit_mode(cfg.box) || (cfg.number_taken && cfg.unchanged))
        return true;
    if (!cfg.unchanged) {
        if (!job_counter_set(counter, number(cfg.value)))
            return false;
    } else if (const auto taken = job_counter_take(counter, number(cfg.value))) {
        cfg.value = std::to_string(*taken);
    } else {
        return false;
    }
    cfg.number_taken = true;
    cfg.value_loaded = cfg.value;
    show_value(cfg);
    return true;
}

bool store_value(scr_cfg &cfg, kvn_cfg_item &root)
{
    const cfg_keys keys = keys_of(cfg);
    if (keys.value.empty() || (!cfg.unfitting.empty() && kvn_cfg_search_item(root, keys.value)))
        return true;
    bool stored = cfg.typ != CFG_JOB_COUNTER || take_job_number(cfg, keys.value);
    const auto put = [&](const std::string &id, KVN_CFG_TYP type, const kvn_cfg_item::value_type &value) {
        kvn_cfg_item *const item = kvn_cfg_get_handle(root, id);
        stored = item && kvn_cfg_put(*item, type, value) == KVN_CFG_OK && stored;
    };
    const auto set_int = [&](const std::string &id, const std::string &value) {
        if (cfg.is_index && !value.empty() && !clv_str_get_int(value)) // as it was typed
            put(id, KVN_CFG_TYP_STRING, value);
        else
            put(id, KVN_CFG_TYP_INT, int32_t{number(value)});
    };
    const auto set_str = [&](const std::string &id) { put(id, KVN_CFG_TYP_STRING, cfg.value); };
    switch (cfg.typ) {
    case CFG_CRYPT: stored = kvn_cfg_id_set_crypt(root, keys.value, cfg.value.c_str()) == KVN_CFG_OK; break;
    case CFG_INT:
    case CFG_RANGE:
        set_int(keys.value, cfg.value);
        if (cfg.use_previous)
            set_int(keys.previous, cfg.value);
        break;
    case CFG_JOB_COUNTER: set_int(keys.value, cfg.value); break;
    case CFG_COUNTER:
        if (cfg.page_indexe_init)
            set_int(keys.value, cfg.value);
        set_int(keys.on, cfg.value_on);
        set_int(keys.start, cfg.value_start);
        if (cfg.use_previous)
            set_int(keys.previous, cfg.value);
        break;
    default:
        set_str(keys.value);
        if (cfg.use_previous)
            set_str(keys.previous);
    }
    if (kvn_cfg_item *item = kvn_cfg_search_item(root, keys.value)) {
        item->access = static_cast<int>(cfg.access);
        item->storage_class = cfg.storage_class;
    }
    return stored;
}

void apply_visible(scr_cfg &cfg) { gtk_widget_set_visible(cfg.self, (cfg.visible & cfg.visible_mask) != 0); }

void add_use_check(scr_cfg &cfg)
{
    cfg.use = false;
    const char *text = lang_get_string("common", "Use (Yes/No)");
    const bool alone = scr_cfg_box_vertical(cfg.box); // on a line of its own, it must say what it is
    cfg.use_check = alone ? gtk_check_button_new_with_label(text) : gtk_check_button_new();
    gtk_widget_set_tooltip_text(cfg.use_check, text);
    gtk_box_pack_start(GTK_BOX(cfg.self), cfg.use_check, FALSE, FALSE, 2);
    gtk_widget_show(cfg.use_check);
    on_signal(cfg.use_check, "toggled",
              [&cfg] { cfg.use = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(cfg.use_check)); });
}

// A label that is too long for its place says the rest when the mouse is there.
gboolean show_whole_label(GtkWidget *label, int, int, gboolean, GtkTooltip *tooltip, gpointer)
{
    gtk_tooltip_set_text(tooltip, gtk_label_get_text(GTK_LABEL(label)));
    return pango_layout_is_ellipsized(gtk_label_get_layout(GTK_LABEL(label)));
}

std::string with_point(const char *group) { return group && *group ? std::string(group) + "." : ""; }

} // namespace

scr_cfg::scr_cfg(GtkWidget *widget) : self(widget), label(gtk_label_new(nullptr))
{
    gtk_box_set_spacing(GTK_BOX(self), 4);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    gtk_widget_set_has_tooltip(label, TRUE);
    g_signal_connect(label, "query-tooltip", G_CALLBACK(show_whole_label), nullptr);
    gtk_box_pack_start(GTK_BOX(self), label, FALSE, FALSE, 2);
    gtk_widget_show(label);
    on_signal(self, "show", [this] { apply_visible(*this); });
}

GType scr_cfg_get_type()
{
    static const GType type = widget_class<scr_cfg>("ScrCfg", GTK_TYPE_HBOX);
    return type;
}

bool scr_cfg_script(GtkWidget *row, GtkWidget *parent, kvn_script &script, kvn_script_item &item,
                    const char *element)
{
    if (!parent || !SCR_IS_CFG_BOX(parent)) {
        kvn_script_printf_error(script, "%s: ERROR: parent must be a SCR_CFG_BOX", element);
        g_object_ref_sink(row); // nobody else has it
        gtk_widget_destroy(row);
        g_object_unref(row);
        return false;
    }
    scr_cfg &cfg = scr_cfg_get(row);
    item.set_widget(row);
    cfg.box = parent;
    gtk_orientable_set_orientation(GTK_ORIENTABLE(row), scr_cfg_box_vertical(parent)
                                                            ? GTK_ORIENTATION_VERTICAL
                                                            : GTK_ORIENTATION_HORIZONTAL);
    cfg.element = kvn_script_get_int(item, "element", 0);
    cfg.access = kvn_script_get_uint(item, "access", 0);
    cfg.storage_class = kvn_script_get_int(item, "storage_class", 0);
    if (const char *label = kvn_script_get_str(item, "label"))
        gtk_label_set_text(GTK_LABEL(cfg.label), label);
    cfg.var = kvn_script_get_str(item, "var", "unknown_variable");
    cfg.default_var = kvn_script_get_str(item, "default_var", "");
    cfg.is_index = kvn_script_get_attr(item, "data_typ");
    cfg.group = with_point(kvn_script_get_str(
        item, "group",
        cfg.storage_class ? index_misc_get_group_str(INDEX_PAGE, cfg.storage_class) : nullptr));
    cfg.group_on = with_point(kvn_script_get_str(item, "group_on"));
    cfg.data = kvn_script_get_str(item, "data", "");
    cfg.code = kvn_script_get_str(item, "code", "");

    const scr_cfg_sizes &sizes = scr_cfg_box_sizes(parent);
    cfg.label_x = kvn_script_get_int(item, "label_x", sizes.label_x);
    cfg.label_y = kvn_script_get_int(item, "label_y", sizes.label_y);
    cfg.entry_x = kvn_script_get_int(item, "entry_x", sizes.entry_x);
    cfg.entry_y = kvn_script_get_int(item, "entry_y", sizes.entry_y);
    cfg.button_x = kvn_script_get_int(item, "button_x", sizes.button_x);
    cfg.button_y = kvn_script_get_int(item, "button_y", sizes.button_y);
    scr_cfg_set_size(row);
    if (cfg.label_x < 0 && !scr_cfg_box_vertical(parent))
        gtk_size_group_add_widget(scr_cfg_box_labels(parent), cfg.label);

    cfg.visible_mask = kvn_script_get_uint(item, "visible_mask", ~0u);
    if (kvn_script_get_int(item, "on_off", 0))
        add_use_check(cfg);
    cfg.value_default = kvn_script_get_str(item, "default_value", "");
    if (const char *variable = kvn_script_get_str(item, "default_env"))
        if (const std::string value = kvn_read_env_var(variable, false); !value.empty())
            cfg.value_default = value;
    cfg.use_previous = kvn_script_get_int(item, "use_previous", 1) != 0;
    cfg.env_var = kvn_script_get_int(item, "kvn_env_var", 0) != 0;
    if (const char *typ = kvn_script_get_str(item, "typ"))
        cfg.typ = kvn_script_get_cfg_typ_int(typ);
    cfg.focus = kvn_script_get_int(item, "focus", 0) != 0;
    cfg.restart = kvn_script_get_int(item, "restart", 0) != 0;
    cfg.editable = kvn_script_get_int(item, "editable", cfg.editable) != 0;
    for (GtkWidget *widget : {cfg.entry, cfg.entry2, cfg.button})
        if (widget && !cfg.editable)
            gtk_widget_set_sensitive(widget, FALSE);
    if (const char *init = kvn_script_getenv(script, "page_indexe_init"))
        cfg.page_indexe_init = atoi(init) != 0;

    apply_visible(cfg);
    return kvn_script_add(script, item, parent, row, element, PACK_BOX);
}

int kvn_script_get_cfg_typ_int(const char *name)
{
    static constexpr const char *names[] = {
        "", "int", "str", "enum", "range", "separator", "crypt", "display", "counter", "job_counter", "exec"};
    for (int typ = CFG_INT; name && typ <= CFG_EXEC; ++typ)
        if (strcmp(name, names[typ]) == 0)
            return typ;
    return CFG_STR;
}

void scr_cfg_edited(GtkWidget *row, const char *value)
{
    scr_cfg &cfg = scr_cfg_get(row);
    cfg.value = value;
    check_value(cfg);
    if (!cfg.showing) {
        cfg.unstored = cfg.typed_in = true;
        set_unfitting(cfg, "");
    }
    tell_remote(cfg, value);
    if (!cfg.showing)
        tell_form(cfg, still_choosing() ? nullptr : row);
}

void scr_cfg_set_val(GtkWidget *row, const char *value)
{
    scr_cfg &cfg = scr_cfg_get(row);
    const std::string before = std::exchange(cfg.value, value ? value : "");
    const auto asked = clv_str_get_int(cfg.value);
    show_value(cfg);
    if (cfg.is_index && cfg.typ == CFG_INT && (!asked || asked != clv_str_get_int(cfg.value))) {
        cfg.value = before; // what the field cannot take makes no other number of it
        return show_value(cfg);
    }
    if (value)
        tell_remote(cfg, value);
    if (cfg.value == before)
        return;
    cfg.unstored = true;
    set_unfitting(cfg, "");
    tell_form(cfg, nullptr);
}

const std::string &scr_cfg_get_val(GtkWidget *row)
{
    scr_cfg &cfg = scr_cfg_get(row);
    return cfg.value = clv_str_trim(cfg.value);
}

bool scr_cfg_cfg_get(GtkWidget *row, kvn_cfg *file)
{
    scr_cfg &cfg = scr_cfg_get(row);
    if (cfg.typ == CFG_SEPARATOR)
        return true;
    if (cfg.env_var)
        return load_from_environment(cfg), true;
    if (!file || keys_of(cfg).value.empty())
        return false;
    cfg.number_taken = cfg.number_taken && scr_cfg_box_edit_mode(cfg.box);
    cfg.unstored = cfg.typed_in = false;
    show_stored(cfg, load_value(cfg, file->root), file->root);
    if (cfg.focus)
        scr_cfg_set_focus(row);
    return true;
}

void scr_cfg_cfg_renew(GtkWidget *row, kvn_cfg &file)
{
    scr_cfg &cfg = scr_cfg_get(row);
    const bool has_focus = scr_cfg_has_focus(row);
    cfg.typed_in = cfg.typed_in && has_focus;
    if (cfg.unstored || cfg.typed_in || cfg.env_var || cfg.typ == CFG_SEPARATOR ||
        cfg.typ == CFG_JOB_COUNTER || keys_of(cfg).value.empty())
        return;
    const std::string on = cfg.value_on, start = cfg.value_start, value = load_value(cfg, file.root);
    if (value == cfg.value && on == cfg.value_on && start == cfg.value_start)
        return;
    show_stored(cfg, value, file.root);
    if (has_focus && GTK_IS_EDITABLE(cfg.entry)) // who begins to type now replaces it
        gtk_editable_select_region(GTK_EDITABLE(cfg.entry), 0, -1);
}

bool scr_cfg_cfg_set(GtkWidget *row, kvn_cfg *file)
{
    scr_cfg &cfg = scr_cfg_get(row);
    if (cfg.typ == CFG_SEPARATOR || cfg.typ == CFG_DISPLAY)
        return true;
    if (cfg.env_var)
        return kvn_env_set(SYM_PATH, cfg.var.c_str(), cfg.value.c_str()) == 0;
    return file && store_value(cfg, file->root);
}

bool scr_cfg_take_number(GtkWidget *row, kvn_cfg &file)
{
    scr_cfg &cfg = scr_cfg_get(row);
    if (cfg.typ != CFG_JOB_COUNTER)
        return true;
    const int stored = kvn_cfg_id_get_int(file.root, keys_of(cfg).value, number(cfg.value));
    if (stored != number(cfg.value)) { // the user has changed it in another form
        cfg.value = std::to_string(stored);
        cfg.unchanged = false;
    }
    return store_value(cfg, file.root);
}

void scr_cfg_default(GtkWidget *row)
{
    scr_cfg &cfg = scr_cfg_get(row);
    if (!cfg.value_default.empty())
        scr_cfg_set_val(row, cfg.value_default.c_str());
}

void scr_cfg_set_visible(GtkWidget *row, unsigned bits, bool on)
{
    scr_cfg &cfg = scr_cfg_get(row);
    cfg.visible = on ? cfg.visible | bits : cfg.visible & ~bits;
    apply_visible(cfg);
}

void scr_cfg_set_group0(GtkWidget *row, const char *group) { scr_cfg_get(row).group0 = with_point(group); }

void scr_cfg_set_size(GtkWidget *row)
{
    const scr_cfg &cfg = scr_cfg_get(row);
    if (cfg.typ == CFG_SEPARATOR)
        return;
    gtk_widget_set_size_request(cfg.label, cfg.label_x, cfg.label_y);
    gtk_label_set_ellipsize(GTK_LABEL(cfg.label),
                            cfg.label_x > 0 ? PANGO_ELLIPSIZE_END : PANGO_ELLIPSIZE_NONE);
    if (GtkWidget *area = cfg.entry_area ? cfg.entry_area : cfg.entry)
        gtk_widget_set_size_request(area, cfg.entry_x, cfg.entry_y);
    if (cfg.button)
        gtk_widget_set_size_request(cfg.button, cfg.button_x, cfg.button_y);
}

void scr_cfg_set_use_val(GtkWidget *row, bool on)
{
    if (GtkWidget *check = scr_cfg_get(row).use_check)
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(check), on);
}

bool scr_cfg_has_focus(GtkWidget *row)
{
    const scr_cfg &cfg = scr_cfg_get(row);
    return cfg.entry && gtk_widget_is_focus(cfg.entry);
}

bool scr_cfg_set_focus(GtkWidget *row)
{
    const scr_cfg &cfg = scr_cfg_get(row);
    if (!cfg.entry || cfg.typ == CFG_SEPARATOR)
        return false;
    if (!scr_cfg_has_focus(row))
        gtk_widget_grab_focus(cfg.entry);
    return true;
}

std::string scr_cfg_get_data(GtkWidget *row)
{
    const scr_cfg &cfg = scr_cfg_get(row);
    std::string text = cfg.data;
    if (const size_t place = text.find("%s"); place != std::string::npos)
        text.replace(place, 2, cfg.value);
    return text;
}
