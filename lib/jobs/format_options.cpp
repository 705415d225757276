/*
 * Collects the naming-script code that belongs to a format's chosen options. The layout script is
 * loaded and walked from its root, joining the code of the items in their order; for a combo, the
 * job's saved value picks the entry whose code counts.
 */
#include "jobs/format_options.h"

#include "config/kvn_cfg_whole.h"
#include "foundation/clv_path.h"
#include "script/kvn_script.h"

#include <algorithm>

namespace
{

std::string get(const kvn_script_item &item, const char *name) { return kvn_script_get_str(item, name, ""); }

std::string chosen_value(const kvn_script_item &row, kvn_cfg &values) // empty: nothing was chosen
{
    const std::string variable = get(row, "var");
    const kvn_cfg_item *const kept = kvn_cfg_search_item(values.root, variable);
    // Numbers become text, since they are compared with the "value" texts of the entries.
    return kept && kept->type == KVN_CFG_TYP_INT
               ? std::to_string(kvn_cfg_id_get_int(values.root, variable, 0))
               : kvn_cfg_id_get_str(values.root, variable, "");
}

// As the combo shows it: what was chosen, else the default, else the first.
std::string code_of_choice(const kvn_script_item &combo, kvn_cfg &values)
{
    // The default is tried after no entry has matched the chosen value: with "7" kept, a default
    // of "2" and entries "1" and "2", the second entry's code is returned.
    for (const std::string &value : {chosen_value(combo, values), get(combo, "default_value")})
        for (const auto &entry : combo.children)
            if (!value.empty() && get(*entry, "value") == value)
                return get(*entry, "code");
    return combo.children.empty() ? "" : get(*combo.children.front(), "code");
}

std::string code_of(const kvn_script_item &item, kvn_cfg &values)
{
    // A combo's children are alternatives, of which one counts; those of other items add up.
    if (item.element == "cfg_combo")
        return code_of_choice(item, values);
    std::string code = get(item, "code");
    for (const auto &child : item.children)
        code += code_of(*child, values);
    return code;
}

} // namespace

std::string format_options_get_code(const image_files_entry &format, const std::string &job_path)
{
    if (format.par_scr.empty() && format.par_file.empty())
        return "";
    const kvn_script_ptr script =
        format.par_scr.empty()
            ? kvn_script_load_from_file(format.par_file.c_str())
            : kvn_script_load_from_mem("item cfg_box {\n" + format.par_scr + "}\n", format.prefix.c_str());
    std::shared_ptr<kvn_cfg> values;
    // Without a readable file there are no choices, and the combos fall back to their defaults.
    if (kvn_cfg_read_whole(gen_path({job_path, "image-names-parameter"}), values) != 0)
        values = kvn_cfg_from_mem("");
    return script ? code_of(script->root, *values) : "";
}
