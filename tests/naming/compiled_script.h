/*
 * Compiles a script from a text on construction and gathers its messages in `said`, so that a test
 * can check the error, run the script and read its variables by name.
 */
#pragma once

#include "foundation/clv_lex.h"
#include "naming/name_builtin.h"
#include "naming/name_compile.h"

// A script compiled from a text, with everything that it said.
struct compiled_script {
    explicit compiled_script(std::string_view source, std::span<const name_builtin> builtins = {})
    {
        script->writes = true; // as in finalize
        script->message = [this](const char *text) { said += text; };
        // Must come before parsing, as the parser looks names up while it reads.
        for (const name_builtin &row : builtins)
            name_symtab_install(script->symtab, row.name, name_new_value::builtin(row.run));
        error = name_new_parse_and_finish(*script, clv_lex_buf_mem_new(source));
    }

    compiled_script(const compiled_script &) = delete; // `message` knows where this is

    int64_t run(const char *function = nullptr)
    {
        // Drops the messages of compiling, too; look at them before the first run.
        said.clear();
        return name_exec(*script, function);
    }
    int number(const char *name) const { return static_cast<int>(sym(name).value.number); }
    const std::string &text(const char *name) const { return sym(name).text; }
    // The name must be in the table.
    name_sym &sym(const char *name) const { return *name_symtab_get(script->symtab, name); }

    std::string said;
    // Declared after `said`, so it is destroyed first.
    std::shared_ptr<name_script> script = name_comp_new();
    int error;
};
