#include "naming/name_symtab.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "naming/name_script.h"

#include <cinttypes>

namespace
{

void take(name_sym &sym, const name_new_value &value)
{
    sym.value = {value.type, value.number};
    if (value.type == NAME_STRING) {
        sym.text = value.text;
        // A text value is the address of the symbol's own string. The string is overwritten in
        // place, so values that already refer to this variable see the new text.
        sym.value.number = reinterpret_cast<int64_t>(&sym.text);
    }
}

void complain(const name_symtab &table, const std::string &text)
{
    LogPrint(LOG_TIME, "%s", text.c_str());
    // The receiver is optional; calling an empty std::function would throw.
    if (table.message)
        table.message(text.c_str());
}

int wrong_type(const name_symtab &table, int check, const name_sym &sym, const name_new_value &value)
{
    // The number in brackets tells the place: 1 for a repeated declaration, 2 for setting a value.
    // The pair at the end is the symbol's type and the offered one: 1:3 is a text for an int.
    complain(table, clv_strdup_printf("ERROR symbol(%d): %s \"%s\" %d:%d\n", check,
                                      lang_get_string("name", "wrong symbol typ"), sym.name.c_str(),
                                      sym.value.type, value.type));
    return NAME_ERR_WRONG_SYMBOL_TYPE;
}

name_sym *append(name_symtab &table, std::string_view name, const name_new_value &value, unsigned storage)
{
    name_sym &sym = table.symbols.emplace_back(name, value, storage);
    // The key is a view of the symbol's own constant name, not of the caller's, which may be a
    // temporary. Callers check first that the name is free: emplace would keep the older entry,
    // and the new symbol could not be found.
    table.by_name.emplace(sym.name, &sym);
    return &sym;
}

const char *type_word(const name_sym &sym)
{
    // Being an array is a storage bit, not a type. The words are all padded to eight characters to
    // keep the columns straight.
    bool array = sym.storage & NAME_ARRAY;
    switch (sym.value.type) {
    case NAME_INT: return array ? "int[]   " : "int     ";
    case NAME_STRING: return array ? "string[]" : "string  ";
    case NAME_PTR: return array ? "ptr[]   " : "ptr     ";
    case NAME_BUILTIN: return "builtin ";
    case NAME_FUNCTION: return "func    ";
    default: return "unknown ";
    }
}

} // namespace

name_sym::name_sym(std::string_view its_name, const name_new_value &initial, unsigned its_storage)
    : name(its_name), storage(its_storage)
{
    take(*this, initial);
}

std::string name_sym_shown(const name_sym &sym)
{
    if (sym.value.type == NAME_STRING)
        return sym.text;
    if (sym.value.type == NAME_PTR)
        return clv_strdup_printf("0x%016" PRIx64, sym.value.number);
    // Functions and built-ins end here too and show the lower 32 bits of their number.
    return std::to_string(static_cast<int>(sym.value.number));
}

name_sym *name_symtab_get(const name_symtab &table, std::string_view name)
{
    auto found = table.by_name.find(name);
    return found == table.by_name.end() ? nullptr : found->second;
}

int name_symtab_set(name_symtab &table, name_sym &sym, const name_new_value &value)
{
    if (sym.value.type == NAME_BUILTIN)
        return NAME_ERR_NONE;
    // Nothing is converted here: a caller with the number 5 for a text variable has to make it "5"
    // beforehand.
    if (sym.value.type != value.type)
        return wrong_type(table, 2, sym, value);
    take(sym, value);
    return NAME_ERR_NONE;
}

int name_symtab_put_val(name_symtab &table, std::string_view name, const name_new_value &value)
{
    if (name_sym *sym = name_symtab_get(table, name))
        return name_symtab_set(table, *sym, value);
    complain(table,
             clv_strdup_printf("ERROR symbol: %s \"%.*s\"\n", lang_get_string("name", "unknown symbol"),
                               static_cast<int>(name.size()), name.data()));
    return NAME_ERR_UNKNOWN_SYMBOL;
}

int name_symtab_add(name_symtab &table, std::string_view name, const name_new_value &value, unsigned storage)
{
    name_sym *sym = name_symtab_get(table, name);
    if (!sym) {
        append(table, name, value, storage);
        return NAME_ERR_NONE;
    }
    if ((sym->storage & NAME_PROTOTYPE && value.type != NAME_INT) || sym->storage & NAME_FIELD) {
        take(*sym, value);
        sym->storage = storage;
        return NAME_ERR_NONE;
    }
    if (sym->value.type != value.type)
        return wrong_type(table, 1, *sym, value);
    sym->storage = storage;
    // For a built-in declared again this does nothing, so only its storage has changed.
    name_symtab_set(table, *sym, value);
    return NAME_ERR_DUP_SYMBOL;
}

int name_symtab_add_put_val(name_symtab &table, std::string_view name, const name_new_value &value,
                            unsigned storage)
{
    // An existing variable keeps its storage; the argument counts only for a new one.
    if (name_sym *sym = name_symtab_get(table, name))
        return name_symtab_set(table, *sym, value);
    append(table, name, value, storage);
    return NAME_ERR_NONE;
}

name_sym *name_symtab_install(name_symtab &table, std::string_view name, const name_new_value &value,
                              unsigned storage)
{
    if (!name_symtab_get(table, name))
        return append(table, name, value, storage);
    complain(table,
             clv_strdup_printf("INFO symbol: %s \"%.*s\"\n", lang_get_string("name", "duplicate symbol "),
                               static_cast<int>(name.size()), name.data()));
    return nullptr;
}

int name_symtab_check_unresolved(name_symtab &table)
{
    int count = 0;
    for (const name_sym &sym : table.symbols)
        if (sym.storage & NAME_PROTOTYPE && sym.use_count > 0) {
            complain(table, "Unresolved referenz >" + sym.name + "<\n");
            ++count;
        }
    return count;
}

void name_symtab_print(const name_symtab &table)
{
    for (const name_sym &sym : table.symbols)
        printf("symbol %p %s->%-32s<->%s<\n", static_cast<const void *>(&sym), type_word(sym),
               sym.name.c_str(), name_sym_shown(sym).c_str());
}
