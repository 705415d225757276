#include "naming/name_builtin.h"

namespace
{

constexpr name_builtin TABLE[] = {
    {"__func_printf_meta_data_file__", name_builtin_missing},
    {"__func_printf_tag_data_file__", name_builtin_missing},
    {"__func_printf_info_data_file__", name_builtin_missing},
    {"__func_printf_data_file__", name_builtin_missing},
    {"__func_image_msg__", name_builtin_missing},
    {"__func_image_msg_clear_group__", name_builtin_missing},
    {"__func_info_file_set_var__", name_builtin_missing},
    {"__func_info_file_write_vars__", name_builtin_missing},
    {"__func_generate_trace_cmds__", name_builtin_missing},
    {"execute", name_builtin_missing},
};

} // namespace

const std::span<const name_builtin> name_output_builtins = TABLE;
