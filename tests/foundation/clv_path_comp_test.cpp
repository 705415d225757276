/*
 * Checks how clv_path_comp replaces $(NAME) by values from a symbol table, again within those
 * values, and turns backslashes into slashes.
 */
#include "foundation/clv_sym_file.h"

#include <gtest/gtest.h>

TEST(clv_path_comp, expands_references_and_those_in_their_values)
{
    clv_sym_file symbols;
    clv_sym_file_insert(symbols, SYM_PATH, "HOME", "/srv/kvn");
    clv_sym_file_insert(symbols, SYM_PATH, "JOBS", "$(HOME)\\jobs");
    // SELF, and A with B, form circles. A gives a$(B), B gives b$(A), and there A is still open,
    // so its reference stays as text: ab$(A). JOBS twice in a row is no circle and is expanded
    // both times.
    clv_sym_file_insert(symbols, SYM_PATH, "SELF", "$(SELF)/x");
    clv_sym_file_insert(symbols, SYM_PATH, "A", "a$(B)");
    clv_sym_file_insert(symbols, SYM_PATH, "B", "b$(A)");
    clv_sym_file_insert(symbols, SYM_PATH, "SHARE", "/net/scans$");
    clv_sym_file_insert(symbols, SYM_PATH, "BROKEN", "/srv/$(");
    const struct {
        const char *text, *path;
    } cases[] = {
        {"$(HOME)/x", "/srv/kvn/x"},
        {"$(JOBS)/$(JOBS)", "/srv/kvn/jobs//srv/kvn/jobs"},
        {"$(OTHER)/x", "$(OTHER)/x"},
        {"a (copy)\\b\r\n", "a (copy)/b"},
        {"$(SELF)", "$(SELF)/x"}, // what leads back to itself ends there
        {"$(A)", "ab$(A)"},
        {"$(SHARE)/a$b$$(HOME)$", "/net/scans$/a$b$/srv/kvn$"}, // a '$' in a name is no reference
    };
    for (const auto &[text, path] : cases)
        EXPECT_EQ(clv_path_comp(symbols, text), path);
    // An unknown name is kept, but a malformed reference fails the whole path, even when it comes
    // from a value.
    for (const char *malformed : {"$()", "$(HOME", "$(HOME/x)", "$(BROKEN)/jobs"})
        EXPECT_FALSE(clv_path_comp(symbols, malformed)) << malformed;
}
