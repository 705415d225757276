#include "naming/name_builtin.h"

namespace
{

constexpr name_builtin TABLE[] = {
    {"__pdftk_mpage_prefix__", name_builtin_missing},
    {"__pdftk_mpage_entry__", name_builtin_missing},
    {"__pdftk_mpage_postfix__", name_builtin_missing},
    {"__pdftk_mpage_list_prefix__", name_builtin_missing},
    {"__pdftk_mpage_list_entry__", name_builtin_missing},
    {"__pdftk_mpage_list_postfix__", name_builtin_missing},
    {"__pdftk_mpage_list_print__", name_builtin_missing},
    {"__mpage_list_prefix__", name_builtin_missing},
    {"__mpage_list_entry__", name_builtin_missing},
    {"__mpage_list_postfix__", name_builtin_missing},
    {"__mpage_list_print__", name_builtin_missing},
};

} // namespace

const std::span<const name_builtin> name_join_builtins = TABLE;
