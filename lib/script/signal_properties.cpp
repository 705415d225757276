#include "script/signal_properties.h"

#include "config/kvn_cfg.h"
#include "foundation/log.h"
#include "script/signal_widgets.h"

#include <deque>
#include <string_view>
#include <unordered_map>
#include <utility>

std::vector<signal_properties> signal_table();

namespace
{

std::vector<signal_properties> table = signal_table();

// Signals that the table does not know have a row of their own from their first use on. Everybody may send
// them.
struct own_row {
    std::string name;
    signal_properties properties;
    bool described; // by who registered the signal; a widget may have asked before
};
std::deque<own_row> own_rows;

std::unordered_map<std::string_view, signal_properties *> &rows_by_name()
{
    static std::unordered_map<std::string_view, signal_properties *> rows = [] {
        std::unordered_map<std::string_view, signal_properties *> all;
        for (signal_properties &row : table)
            all.emplace(row.name, &row); // the first of a name counts
        return all;
    }();
    return rows;
}

signal_properties *find(std::string_view name)
{
    const auto found = rows_by_name().find(name);
    return found == rows_by_name().end() ? nullptr : found->second;
}

} // namespace

const signal_properties &script_signal_add_properties(const char *name, const signal_properties *properties)
{
    const std::string_view wanted = name ? name : "";
    signal_properties *known = find(wanted);
    if (!known) {
        own_row &added = own_rows.emplace_back(own_row{std::string(wanted), {}, false});
        known = &added.properties;
        known->name = added.name.c_str();
        rows_by_name().emplace(added.name, known);
    }
    if (properties)
        for (own_row &own : own_rows)
            if (&own.properties == known && !std::exchange(own.described, true)) {
                own.properties = *properties;
                own.properties.name = own.name.c_str();
            }
    return *known;
}

const signal_properties &script_signal_get_properties(const char *name)
{
    return script_signal_add_properties(name, nullptr);
}

const std::vector<signal_properties> &script_signal_get_properties_table() { return table; }

int kvn_script_signal_enable(const char *name, bool on)
{
    script_signal_get_properties(name);
    find(name)->active = on;
    kvn_script_signal_update_active(name);
    return on;
}

void kvn_script_signal_check_config_file(const char *path)
{
    if (!path) {
        for (const auto &[name, row] : rows_by_name())
            row->active = row->default_active;
    } else if (const auto cfg = kvn_cfg_read(path)) {
        kvn_cfg_var_foreach(cfg->root, "signal-check", [](kvn_cfg_item &item) {
            signal_properties *row = find(item.name().c_str());
            if (row && (item.type == KVN_CFG_TYP_ENABLE || item.type == KVN_CFG_TYP_DISABLE))
                row->active = item.type == KVN_CFG_TYP_ENABLE;
        });
    }
    kvn_script_signal_update_active();
}

const char *kvn_script_app_id_to_str(int app)
{
    static constexpr struct {
        int app;
        const char *name;
    } names[] = {{APP_INTERN, "Intern"},    {APP_ALL, "All"},           {APP_COMMON, "Common"},
                 {APP_FOCUS, "Focus"},      {APP_KVN, "KVN"},           {APP_PAD, "PAD"},
                 {APP_TOOL, "TOOL"},        {APP_FINALIZE, "Finalize"}, {APP_KVN_CLASSIC, "KVN Classic"},
                 {APP_KVN_VIEW, "KvnView"}, {APP_COMMAND, "Command"}};
    for (const auto &row : names)
        if (row.app == app)
            return row.name;
    return "Unknown";
}

int script_signal_cfg_write(const char *path)
{
    const auto refuse = [path](const char *why) {
        LogPrint(LOG_TIME | LOG_STDERR, "Signals cannot be written to >%s<: %s\n", path, why);
        return 1;
    };
    const auto cfg = kvn_cfg_open(path, LOCK_MODE_NONE);
    if (!cfg || cfg->read_error)
        return refuse("no settings file that can be read and written, see the log");
    for (const signal_properties &row : table) {
        kvn_cfg_item *group = kvn_cfg_get_add_group(cfg->root, row.name);
        if (!group)
            return refuse(row.name);
        // What users may choose, the file says.
        const unsigned offered = kvn_cfg_id_get_uint(*group, "flags", row.flags) & SIGNAL_RECORD;
        for (int result : {
                 kvn_cfg_id_set_int(*group, "app", row.app),
                 kvn_cfg_id_set_int(*group, "since_version", row.since_version),
                 kvn_cfg_id_set_str(*group, "icon", row.icon),
                 kvn_cfg_id_set_uint(*group, "default_active", static_cast<unsigned>(row.default_active)),
                 kvn_cfg_id_set_uint(*group, "active", static_cast<unsigned>(row.active)),
                 kvn_cfg_id_set_int(*group, "default_sensitive", row.default_sensitive),
                 kvn_cfg_id_set_uint(*group, "typ", static_cast<unsigned>(row.typ)),
                 kvn_cfg_id_set_uint(*group, "states", row.states),
                 kvn_cfg_id_set_int(*group, "key", static_cast<int>(row.key)),
                 kvn_cfg_id_set_int(*group, "modifier", static_cast<int>(row.modifier)),
                 kvn_cfg_id_set_uint(*group, "flags", (row.flags & ~SIGNAL_RECORD) | offered),
             })
            if (result != KVN_CFG_OK)
                return refuse(row.name);
    }
    return kvn_cfg_write(*cfg) ? refuse("disk") : 0;
}

void kvn_script_print_signal_list(FILE *file)
{
    for (const signal_properties &row : table) {
        std::string key;
        if (row.key) {
            key += row.modifier & 1 ? "Shift " : "";
            key += row.modifier & 4 ? "Ctrl " : "";
            key += row.modifier & 8 ? "Alt " : "";
            key += row.modifier & 16 ? "Alt GR" : "";
            key += gdk_keyval_name(row.key);
        }
        fprintf(file, "%-48s  ;%s;\n", row.name, key.empty() ? " " : key.c_str());
    }
}
