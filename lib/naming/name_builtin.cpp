#include "naming/name_builtin.h"

void name_init_builtin_functions(name_script &script)
{
    for (std::span<const name_builtin> table :
         {name_text_builtins, name_list_builtins, name_join_builtins, name_output_builtins})
        for (const name_builtin &row : table)
            name_symtab_install(script.symtab, row.name, name_new_value::builtin(row.run));
}

void name_builtin_missing(name_script &script)
{
    name_error_printf(script, "ERROR: this function is not built yet\n");
    name_ret_set_int(script, -1);
}
