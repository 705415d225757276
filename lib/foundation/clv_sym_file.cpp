#include "foundation/clv_sym_file.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <algorithm>

namespace
{

// The entry of that name, or null; as constant as its table.
auto *find(auto &table, std::string_view name)
{
    auto found = std::ranges::find_if(
        table.entries, [name](const clv_sym &symbol) { return clv_str_same(symbol.name, name); });
    return found == table.entries.end() ? nullptr : &*found;
}

int insert(clv_sym_file &table, clv_sym symbol)
{
    if (find(table, symbol.name))
        return 1;
    if (!symbol.name.empty())
        table.entries.push_back(std::move(symbol));
    return 0;
}

std::string text(const char *given) { return given ? given : ""; }

} // namespace

int clv_sym_file_update(clv_sym_file &table, clv_sym_type type, const char *name, const char *value)
{
    clv_sym *symbol = find(table, text(name));
    if (!symbol)
        return insert(table, {type, text(name), text(value)});
    if (symbol->type != type) {
        LogPrint(LOG_TIME, "clv_sym_file_update: ERROR %s Wrong type %d:%d\n", name, symbol->type, type);
        return 4;
    }
    symbol->value = text(value);
    return 0;
}

int clv_sym_file_insert(clv_sym_file &table, clv_sym_type type, const char *name, const char *value)
{
    return insert(table, {type, text(name), text(value)});
}

int clv_sym_file_volatile_insert(clv_sym_file &table, clv_sym_type type, const char *name, const char *value)
{
    return insert(table, {type, text(name), text(value), false});
}

const clv_sym *clv_sym_file_select(const clv_sym_file &table, std::string_view name)
{
    return find(table, name);
}

void clv_sym_file_update_symtab(clv_sym_file &table, const clv_sym_file &source)
{
    for (const clv_sym &symbol : source.entries)
        clv_sym_file_update(table, symbol.type, symbol.name.c_str(), symbol.value.c_str());
}

clv_sym_file clv_sym_file_merge_dup(const clv_sym_file &base, const clv_sym_file *overlay)
{
    clv_sym_file merged;
    for (const clv_sym &symbol : base.entries)
        insert(merged, {symbol.type, symbol.name, symbol.value});
    if (overlay)
        clv_sym_file_update_symtab(merged, *overlay);
    return merged;
}
