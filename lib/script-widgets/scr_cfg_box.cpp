#include "script-widgets/scr_cfg_box.h"

#include "commands/user_talk.h"
#include "config/cfg.h"
#include "config/kvn_env.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "script/signal_command.h"

#include <algorithm>
#include <cstdlib>
#include <strings.h>
#include <utility>

namespace
{

struct scr_cfg_box {
    explicit scr_cfg_box(GtkWidget *self) { gtk_box_set_spacing(GTK_BOX(self), 4); }
    ~scr_cfg_box() { g_object_unref(labels); }
    GtkSizeGroup *labels = gtk_size_group_new(GTK_SIZE_GROUP_HORIZONTAL);
    kvn_script_ptr script;                                        // null: made by code
    std::string signal_length_ok, signal_changed, signal_refresh; // that it sends; empty: none
    std::string signal_get_cfg;                                   // on which it loads
    std::string cfg_var;                                          // the variable with its settings file
    int length_ok_last = -1;
    bool vertical = false, edit_mode = false;
    scr_cfg_sizes sizes;
};

scr_cfg_box &self_of(GtkWidget *box) { return members<scr_cfg_box>(box); }

std::vector<GtkWidget *> rows_of(GtkWidget *box)
{
    std::vector<GtkWidget *> rows;
    GList *children = gtk_container_get_children(GTK_CONTAINER(box));
    for (GList *child = children; child; child = child->next)
        if (SCR_IS_CFG(child->data))
            rows.push_back(GTK_WIDGET(child->data));
    g_list_free(children);
    return rows;
}

template <class Value>
std::string joined(GtkWidget *box, Value value)
{
    std::string all;
    for (GtkWidget *row : rows_of(box))
        all += value(row);
    return all;
}

std::shared_ptr<kvn_cfg> file_of(const scr_cfg_box &self)
{
    if (!self.script || self.cfg_var.empty())
        return nullptr;
    return kvn_script_var_as<kvn_cfg>(*self.script, "kvn-cfg-t", self.cfg_var.c_str());
}

// Texts of pairs go as signal messages, too: what would end a value stands there as "%26".
std::string encoded(const std::string &value)
{
    std::string text;
    for (const char c : value)
        text += c == '&' ? "%26" : c == '%' ? "%25" : std::string(1, c);
    return text;
}

std::string decoded(std::string text)
{
    for (size_t at = 0; (at = text.find("%2", at)) != std::string::npos; ++at)
        if (const char *end = text.c_str() + at + 2; *end == '5' || *end == '6')
            text.replace(at, 3, *end == '5' ? "%" : "&");
    return text;
}

void send(GtkWidget *box, const std::string &signal, signal_record record = {})
{
    if (const kvn_script_ptr script = self_of(box).script; script && !signal.empty())
        kvn_script_signal_send({.name = signal.c_str(),
                                .owner = script.get(),
                                .sender = box,
                                .record = record,
                                .is_frequent = true});
}

bool takes_focus(GtkWidget *row)
{
    GtkWidget *const entry = scr_cfg_get(row).entry;
    return entry && gtk_widget_get_sensitive(entry) && gtk_widget_get_visible(row);
}

// The first row to type into: one that asks for the focus, else the first that can be edited.
void place_focus(GtkWidget *box)
{
    GtkWidget *first = nullptr, *wanted = nullptr, *counter = nullptr;
    for (GtkWidget *row : rows_of(box)) {
        const scr_cfg &cfg = scr_cfg_get(row);
        if (cfg.typ == CFG_JOB_COUNTER)
            counter = counter ? counter : row;
        else if (takes_focus(row)) {
            first = first ? first : row;
            wanted = wanted || !cfg.focus ? wanted : row;
        }
    }
    if (GtkWidget *row = wanted ? wanted : first ? first : counter)
        scr_cfg_set_focus(row);
    self_of(box).length_ok_last = -1;
    scr_cfg_box_check_length(box, nullptr);
}

// ---- the signals that work the form ----

int store(GtkWidget *box)
{
    const auto cfg = file_of(self_of(box));
    const bool stored = scr_cfg_box_cfg_set(box, cfg.get());
    if (cfg)
        kvn_cfg_id_set_uint(cfg->root, "KvnProperties.KvnPropFlags", scr_cfg_box_get_flags(box));
    if (!stored)
        user_message(lang_get_string("scr_cfg", "Not all settings could be saved."));
    return stored ? 0 : 1;
}

int set_value(GtkWidget *box, const char *message)
{
    if (!message)
        return 1;
    bool &edit_mode = self_of(box).edit_mode;
    edit_mode = false;
    for (const msg_entry &pair : min_lex_split_msg(message, '&', '=')) {
        if (!clv_str_same(pair.key, "mode"))
            continue;
        if (!pair.value || pair.value->empty())
            return 1;
        edit_mode = edit_mode || *pair.value == "edit";
    }
    return 0;
}

int set_visible(GtkWidget *box, const char *message)
{
    const msg_list pairs = min_lex_split_msg(message, '&', '=');
    if (pairs.empty() || !pairs.front().value)
        return 1;
    const unsigned bits = static_cast<unsigned>(strtoul(pairs.front().value->c_str(), nullptr, 10));
    scr_cfg_box_visible(box, bits, !clv_str_same(pairs.front().key, "clr"));
    return 0;
}

void confirm_all(GtkWidget *box)
{
    for (GtkWidget *row : rows_of(box))
        if (const auto &confirm = scr_cfg_get(row).confirm)
            confirm();
}

int set_group0(GtkWidget *box, const char *message)
{
    if (!message || !*message)
        return 1;
    for (GtkWidget *row : rows_of(box))
        scr_cfg_set_group0(row, message);
    return 0;
}

// The item names the signals; one without a name and a usual one is not heard.
void listen(GtkWidget *box, const kvn_script_item &item)
{
    const auto named = [&item](const char *attribute, const char *otherwise = "") {
        return kvn_script_get_str(item, attribute, otherwise);
    };
    const auto load = [box](const auto &call) {
        const auto cfg = file_of(self_of(box));
        if (cfg && call.message && clv_str_same(call.message, "renew"))
            scr_cfg_box_cfg_renew(box, *cfg);
        else
            scr_cfg_box_cfg_get(box, cfg.get());
    };
    kvn_script_signal_follow(
        box,
        {{named("signal_confirm"), [box] { confirm_all(box); }},
         {named("signal_set_cfg", "cfg-box-signal-set-cfg"), [box] { return store(box); }},
         {named("signal_get_cfg", "cfg-box-signal-get-cfg"), load},
         {named("signal_set_value"), [box](const auto &call) { return set_value(box, call.message); }},
         {named("signal_default"), [box] { scr_cfg_box_default(box); }},
         {named("signal_focus"), [box] { place_focus(box); }},
         {named("signal_visible"), [box](const auto &call) { return set_visible(box, call.message); }},
         {named("signal_set_group0"), [box](const auto &call) { return set_group0(box, call.message); }}},
        {.owner = self_of(box).script.get()});
}

int size_of(const kvn_script &script, const kvn_script_item &item, const char *name)
{
    // Whoever shows the form may want other sizes than its author.
    const char *wanted = kvn_script_getenv(script, ("cfg_box_" + std::string(name)).c_str());
    return wanted && g_ascii_isdigit(*wanted) ? atoi(wanted) : kvn_script_get_int(item, name, -1);
}

} // namespace

GtkWidget *clv_cfg_box_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!parent || !GTK_IS_CONTAINER(parent)) {
        kvn_script_printf_error(script, "clv_cfg_box_script: ERROR: parent must be a container");
        return nullptr;
    }
    GtkWidget *box = scr_cfg_box_new();
    item.set_widget(box);
    scr_cfg_box &self = self_of(box);
    self.script = script.shared_from_this();
    self.vertical = size_of(script, item, "orientation") == 2;
    self.sizes = {size_of(script, item, "label_x"),  size_of(script, item, "label_y"),
                  size_of(script, item, "entry_x"),  size_of(script, item, "entry_y"),
                  size_of(script, item, "button_x"), size_of(script, item, "button_y")};
    self.signal_length_ok = kvn_script_get_str(item, "signal_length_ok", "");
    self.signal_changed = kvn_script_get_str(item, "signal_changed", "");
    self.signal_refresh = kvn_script_get_str(item, "signal_refresh", "");
    self.signal_get_cfg = kvn_script_get_str(item, "signal_get_cfg", "cfg-box-signal-get-cfg");
    self.cfg_var = kvn_script_get_str(item, "kvn_cfg", "");

    listen(box, item);
    if (const char *variable = kvn_script_get_str(item, "cfg_box"))
        kvn_script_var_set_widget(script, "gtk-widget-t", variable, box);
    gtk_widget_show(box);
    return kvn_script_add(script, item, parent, box, "cfg_box", PACK_CONTAINER) ? box : nullptr;
}

GType scr_cfg_box_get_type()
{
    static const GType type = widget_class<scr_cfg_box>("ScrCfgBox", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *scr_cfg_box_new() { return widget_new(scr_cfg_box_get_type()); }

void scr_cfg_box_cfg_get(GtkWidget *box, kvn_cfg *cfg)
{
    for (GtkWidget *row : rows_of(box))
        scr_cfg_cfg_get(row, cfg);
}

void scr_cfg_box_cfg_renew(GtkWidget *box, kvn_cfg &cfg)
{
    for (GtkWidget *row : rows_of(box))
        scr_cfg_cfg_renew(row, cfg);
}

bool scr_cfg_box_cfg_set(GtkWidget *box, kvn_cfg *cfg)
{
    bool stored = true, has_variables = false;
    for (GtkWidget *row : rows_of(box)) {
        if (!scr_cfg_cfg_set(row, cfg)) {
            LogPrint(LOG_TIME, "cfg_box: ERROR >%s< not stored\n", scr_cfg_get(row).var.c_str());
            stored = false;
        }
        has_variables = has_variables || scr_cfg_get(row).env_var;
    }
    if (has_variables)
        stored = kvn_write_env() == 0 && stored;
    if (cfg && cfg->file) // else they live in memory only
        stored = kvn_cfg_write(*cfg) == CFG_OK && stored;
    if (stored)
        for (GtkWidget *row : rows_of(box))
            scr_cfg_get(row).unstored = false;
    return stored;
}

bool scr_cfg_box_take_numbers(GtkWidget *box, kvn_cfg &cfg)
{
    return std::ranges::all_of(rows_of(box), [&](GtkWidget *row) { return scr_cfg_take_number(row, cfg); }) &&
           kvn_cfg_write(cfg) == CFG_OK;
}

void scr_cfg_box_read(GtkWidget *box, std::shared_ptr<kvn_cfg> cfg)
{
    const scr_cfg_box &self = self_of(box);
    if (self.script && !self.cfg_var.empty())
        kvn_script_var_set(*self.script, "kvn-cfg-t", self.cfg_var.c_str(), std::move(cfg));
    send(box, self.signal_get_cfg);
}

void scr_cfg_box_default(GtkWidget *box)
{
    for (GtkWidget *row : rows_of(box))
        scr_cfg_default(row);
}

void scr_cfg_box_visible(GtkWidget *box, unsigned bits, bool on)
{
    for (GtkWidget *row : rows_of(box))
        scr_cfg_set_visible(row, bits, on);
}

bool scr_cfg_box_is_complete(GtkWidget *box)
{
    return std::ranges::all_of(rows_of(box), [](GtkWidget *row) { return scr_cfg_get(row).length_ok; });
}

bool scr_cfg_box_check_length(GtkWidget *box, GtkWidget *changed)
{
    int ok = scr_cfg_box_is_complete(box);
    bool next_gets_focus = false;
    for (GtkWidget *row : rows_of(box)) {
        const scr_cfg &cfg = scr_cfg_get(row);
        if (next_gets_focus && takes_focus(row) && cfg.typ != CFG_JOB_COUNTER) {
            scr_cfg_set_focus(row);
            next_gets_focus = false;
        }
        if (row == changed && cfg.length_ok && cfg.length > 0) // it is full
            next_gets_focus = true;
    }
    scr_cfg_box &self = self_of(box);
    const bool tell_length = std::exchange(self.length_ok_last, ok) != ok || ok;
    send(box, self.signal_changed, &ok);
    if (tell_length)
        send(box, self.signal_length_ok, &ok);
    return ok;
}

void scr_cfg_box_refresh(GtkWidget *box) { send(box, self_of(box).signal_refresh); }

GtkSizeGroup *scr_cfg_box_labels(GtkWidget *box) { return self_of(box).labels; }

bool scr_cfg_box_vertical(GtkWidget *box) { return self_of(box).vertical; }

bool scr_cfg_box_edit_mode(GtkWidget *box) { return self_of(box).edit_mode; }

const scr_cfg_sizes &scr_cfg_box_sizes(GtkWidget *box) { return self_of(box).sizes; }

unsigned scr_cfg_box_get_flags(GtkWidget *box)
{
    for (GtkWidget *row : rows_of(box))
        if (const scr_cfg &cfg = scr_cfg_get(row); cfg.restart && !cfg.unchanged)
            return 1;
    return 0;
}

std::string scr_cfg_box_get_values(GtkWidget *box) { return joined(box, scr_cfg_get_val); }

std::string scr_cfg_box_get_data(GtkWidget *box) { return joined(box, scr_cfg_get_data); }

std::string scr_cfg_box_get_code(GtkWidget *box)
{
    return joined(box, [](GtkWidget *row) { return scr_cfg_get(row).code; });
}

std::string scr_cfg_box_get_var_val_str(GtkWidget *box)
{
    std::string text;
    for (GtkWidget *row : rows_of(box))
        if (const scr_cfg &cfg = scr_cfg_get(row); cfg.use && !cfg.var.empty() && cfg.typ != CFG_SEPARATOR)
            text += (text.empty() ? "" : "&") + cfg.var + "=" + encoded(scr_cfg_get_val(row));
    return text.ends_with('=') ? text + "&" : text; // a text cut after "=" would tell no value
}

void scr_cfg_box_set_var_val_str(GtkWidget *box, const char *text)
{
    if (!text)
        return;
    const msg_list pairs = min_lex_split_msg(text, '&', '=');
    for (GtkWidget *row : rows_of(box)) {
        const std::string &var = scr_cfg_get(row).var;
        const msg_entry *found = var.empty() ? nullptr : min_lex_split_msg_find(pairs, var);
        if (found)
            scr_cfg_set_val(row, decoded(found->value.value_or("")).c_str());
        scr_cfg_set_use_val(row, found);
    }
}

std::optional<std::string> scr_cfg_box_get_val(GtkWidget *box, const char *var)
{
    for (GtkWidget *row : rows_of(box))
        if (scr_cfg_get(row).var == var)
            return scr_cfg_get_val(row);
    return {};
}

void scr_cfg_box_set_val(GtkWidget *box, const char *var, const char *value)
{
    for (GtkWidget *row : rows_of(box))
        if (scr_cfg_get(row).var == var)
            scr_cfg_set_val(row, value);
}
