#include "naming/name_builtin.h"

namespace
{

constexpr name_builtin TABLE[] = {
    {"__append_display_list__", name_builtin_missing},
    {"__append_mpage_display_list__", name_builtin_missing},
    {"__append_file_check_list__", name_builtin_missing},
    {"__append_path_check_list__", name_builtin_missing},
    {"__append_path_create_list__", name_builtin_missing},
    {"__new_multi_page_list__", name_builtin_missing},
    {"__append_multi_page_list__", name_builtin_missing},
    {"__append_multi_page_list_pos__", name_builtin_missing},
    {"__prepend_multi_page_list__", name_builtin_missing},
    {"__prepend_multi_page_list_pos__", name_builtin_missing},
    {"__write_multi_page_list__", name_builtin_missing},
};

} // namespace

const std::span<const name_builtin> name_list_builtins = TABLE;
