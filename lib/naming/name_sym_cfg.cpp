/*
 * Moves the values of script variables between settings trees and a script's symbol table. Loading
 * walks the items of a group and hands each to take, which fits the value to the type that the
 * variable already has; saving walks the symbols and writes ints and texts below the group of
 * their storage class. The readers at the end open a settings file and then use either add_group,
 * which also creates variables, or kvn_cfg_values_to_symtab, which fills only existing ones. A
 * group loaded later overwrites an earlier one, so the order of the loops matters.
 */
#include "naming/name_sym_cfg.h"

#include "config/cfg.h"
#include "config/global_symbols.h"
#include "config/kvn_cfg_whole.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/name_table.h"

namespace
{

// The order is also the loading order when a mask names several classes: previous comes last and
// overrides the others.
constexpr name_id GROUPS[] = {{"transient", NAME_TRANSIENT},
                              {"persistent", NAME_PERSISTENT},
                              {"local", NAME_LOCAL},
                              {"evolving", NAME_EVOLVING},
                              {"previous", NAME_PREVIOUS}};

// A variable of several classes is kept under the first of these.
constexpr name_storage WRITTEN_AS[] = {NAME_PREVIOUS, NAME_EVOLVING, NAME_PERSISTENT, NAME_TRANSIENT,
                                       NAME_LOCAL};

// A symbol with the bits 0x12, persistent and evolving, belongs to "evolving", since 0x10 is
// tested before 2. A literal, with storage 0, has no group.
const char *group_of(const name_sym &sym) // null: its values are not kept
{
    for (name_storage bit : WRITTEN_AS)
        if (sym.storage & bit)
            return trans_id_str(GROUPS, bit, nullptr);
    return nullptr;
}

// Only null means that there is no group above; an empty prefix would still put a dot in front of
// the id.
std::string under(const char *prefix, const std::string &id) { return prefix ? prefix + ('.' + id) : id; }

// The variable decides: it may have got another type since the value was written.
void take(name_script &script, name_sym &variable, const kvn_cfg_item &item)
{
    const auto value = name_cfg_value(item);
    if (value && variable.value.type == NAME_STRING)
        name_symtab_set(script.symtab, variable, name_cfg_text(item));
    // An open file or a function is never overwritten from a settings item.
    if (!value || variable.value.type != NAME_INT)
        return;
    // An int variable also accepts a text that is a number. An empty text counts as 0; any other
    // text is reported, noted in unfitting, and the variable then becomes 0 as well, so that no
    // older value stays.
    const auto number = name_cfg_number(item);
    if (!number && !name_cfg_text(item).empty()) {
        name_symtab_set(script.symtab, variable, *value); // which says what is wrong
        script.unfitting[item.name()] = name_cfg_text(item);
    }
    name_symtab_set(script.symtab, variable, number.value_or(0));
}

void add_group(name_script &script, kvn_cfg &cfg, const char *group)
{
    // A new variable gets the type of its item and the default storage, transient. When a later
    // group has the same name, the variable exists already and the item has to fit that type.
    kvn_cfg_var_foreach(cfg.root, group, [&](const kvn_cfg_item &item) {
        if (name_sym *const known = name_symtab_get(script.symtab, item.name()))
            take(script, *known, item);
        else if (const auto value = name_cfg_value(item))
            name_symtab_add_put_val(script.symtab, item.name(), *value);
    });
}

} // namespace

std::optional<name_new_value> name_cfg_value(const kvn_cfg_item &item)
{
    switch (item.type) {
    case KVN_CFG_TYP_INT:
    case KVN_CFG_TYP_UINT:
    case KVN_CFG_TYP_INT64:
    case KVN_CFG_TYP_UINT64:
        // The cast keeps the lower half of a 64-bit number: 4294967297 becomes 1. An item marked
        // as a number whose variant holds none gives nothing.
        return std::visit(
            [](const auto &value) -> std::optional<name_new_value> {
                if constexpr (std::is_integral_v<std::decay_t<decltype(value)>>)
                    return static_cast<int32_t>(value);
                return {};
            },
            item.value);
    case KVN_CFG_TYP_STRING:
        if (auto *text = std::get_if<std::string>(&item.value))
            return *text;
        // A text item that holds no string counts as an empty text, not as nothing, so loading it
        // clears a text variable.
        return "";
    default: return {};
    }
}

std::string name_cfg_text(const kvn_cfg_item &item)
{
    // An unusable item and an empty text look the same here. Who must tell them apart asks
    // name_cfg_value first, as take does.
    const auto value = name_cfg_value(item);
    return !value ? "" : value->type == NAME_INT ? std::to_string(value->number) : std::string(value->text);
}

std::optional<int32_t> name_cfg_number(const kvn_cfg_item &item)
{
    return clv_str_get_int(clv_str_trim(name_cfg_text(item)));
}

int kvn_cfg_values_to_symtab(kvn_cfg &cfg, const char *prefix, name_script &script, unsigned mask)
{
    // A variable that has one of the bits in passed_over keeps its value, although the group has
    // an item for it.
    const auto load = [&](const std::string &group, unsigned passed_over = 0) {
        return kvn_cfg_var_foreach(cfg.root, group, [&](const kvn_cfg_item &item) {
            if (name_sym *const sym = name_symtab_get(script.symtab, item.name());
                sym && !(sym->storage & passed_over))
                take(script, *sym, item);
        });
    };
    if (mask == 0)
        return load(prefix ? prefix : "");
    int result = 0;
    for (const name_id &group : GROUPS) {
        // A variable with the bits 0x12 is skipped in the group persistent and takes its value
        // from evolving, which is also where group_of has it saved.
        const auto storage = static_cast<unsigned>(group.id);
        if (mask & storage) // what counts by itself now may have been a field that somebody has filled in
            result += load(under(prefix, group.name),
                           storage & (NAME_LOCAL | NAME_PERSISTENT) ? unsigned{NAME_EVOLVING} : 0);
    }
    // The results of the groups are added up: a nonzero sum tells that a group failed, but not
    // which one.
    return result;
}

void kvn_cfg_values_from_symtab(kvn_cfg &cfg, const char *prefix, const name_script &script, unsigned mask)
{
    for (const name_sym &sym : script.symtab.symbols) {
        const char *group = group_of(sym);
        // One common bit with the mask is enough, but the group still comes from group_of: with
        // mask 2, a symbol of 0x12 is written below evolving.
        if (!(sym.storage & mask) || !group || (sym.value.type != NAME_INT && sym.value.type != NAME_STRING))
            continue;
        std::string id = under(prefix, group + ('.' + sym.name));
        if (sym.value.type == NAME_STRING)
            kvn_cfg_id_set_str(cfg.root, id, sym.text.c_str());
        else
            kvn_cfg_id_set_int(cfg.root, id, static_cast<int32_t>(sym.value.number));
        // The item is marked with the mask of this call, not with the symbol's own bits.
        if (kvn_cfg_item *item = kvn_cfg_search_item(cfg.root, id))
            item->storage_class = static_cast<int>(mask);
    }
}

void kvn_cfg_values_from_symtab_all(kvn_cfg &cfg, const char *prefix, const name_script &script)
{
    // One class at a time, so that each item is marked with a single bit. A symbol of 0x12 is
    // written twice under the same id, and the later mark, 2, stays.
    for (unsigned mask : {NAME_EVOLVING, NAME_PERSISTENT, NAME_LOCAL, NAME_PREVIOUS})
        kvn_cfg_values_from_symtab(cfg, prefix, script, mask);
}

void name_var_list_cleanup_symtab(name_symtab &table, const char *symbol_prefix,
                                  std::span<const name_cfg_var> variables)
{
    for (const name_cfg_var &variable : variables) {
        std::string name = symbol_prefix + ('_' + std::string(variable.name));
        // This sets but does not add: the variables have to exist already, else each one is
        // reported.
        name_symtab_put_val(table, name,
                            variable.type == NAME_STRING ? name_new_value("") : name_new_value(0));
    }
}

void kvn_cfg_var_list_to_symtab(kvn_cfg &cfg, const char *group, name_script &script, const char *key_prefix,
                                const char *symbol_prefix, std::span<const name_cfg_var> variables)
{
    // Comes first, so that an item that is missing or unfit does not leave the value of an earlier
    // call behind.
    name_var_list_cleanup_symtab(script.symtab, symbol_prefix, variables);
    for (const name_cfg_var &variable : variables) {
        std::string name = '_' + std::string(variable.name);
        const kvn_cfg_item *item = kvn_cfg_search_item(cfg.root, under(group, key_prefix + name));
        auto value = item ? name_cfg_value(*item) : std::nullopt;
        // Stricter than take: the types must be equal, so a number does not fill a text variable
        // here.
        if (value && value->type == variable.type)
            name_symtab_put_val(script.symtab, symbol_prefix + name, *value);
    }
}

int name_get_vars(name_script &script, const std::string &path, const char *group)
{
    std::shared_ptr<kvn_cfg> cfg;
    int error = kvn_cfg_read_whole(path, cfg);
    // The symbols copy the texts, so the tree may go away at the end of the call. After a failed
    // read the variables are unchanged.
    if (!error)
        add_group(script, *cfg, group);
    return error;
}

int name_get_job_indexe(name_script &script, const std::string &path)
{
    std::shared_ptr<kvn_cfg> cfg;
    int error = kvn_cfg_read_whole(path, cfg);
    if (!error)
        for (const char *group : {"NameVariables", ""})
            add_group(script, *cfg, group);
    return error;
}

int name_read_var_file(name_script &script, const std::string &path, const char *group, const char *variable)
{
    if (!clv_exists(path.c_str()))
        cfg_create(path.c_str());
    int error = name_get_vars(script, path, group);
    // The path is set only after a successful read, and after the group, so it wins over an item
    // of the same name.
    if (!error)
        name_symtab_put_val(script.symtab, variable, path);
    return error;
}

int name_page_indexe_read_result(name_script &script, const std::string &image)
{
    // Cleared before anything can fail, so that a page without a file does not show the entries of
    // the page before.
    script.unfitting.clear();
    std::shared_ptr<kvn_cfg> cfg;
    // Without a cmd_path there is nowhere to look, which counts as a missing file.
    int error = script.cmd_path.empty() ? 1 : kvn_cfg_read_whole(gen_path({script.cmd_path, image}), cfg);
    if (error)
        return error;
    const char *group = script.caller_text.empty() ? nullptr : script.caller_text.c_str();
    // Of a variable in several classes, the last one's value stays.
    for (name_storage storage : {NAME_LOCAL, NAME_PERSISTENT, NAME_EVOLVING, NAME_PREVIOUS})
        kvn_cfg_values_to_symtab(*cfg, group, script, storage);
    return 0;
}

int name_get_global_symbols(name_script &script, const std::string &path)
{
    const auto cfg = global_symbols_read(path).cfg;
    if (!cfg)
        return 1;
    // Taken out of the tree before loading, so that variables of these names keep the values they
    // have.
    for (const char *tool :
         {"image_magick_exe", "tesseract_exe", "tesseract_tessdata", "exiftool_exe", "pdftk_exe"})
        kvn_cfg_unlink_item_by_id(cfg->root, kvn_cfg_build_name({"GlobalSymbols", tool}));
    kvn_cfg_values_to_symtab(*cfg, "GlobalSymbols", script, 0);
    return 0;
}
