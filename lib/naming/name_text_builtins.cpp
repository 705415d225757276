#include "naming/name_builtin.h"

namespace
{

constexpr name_builtin TABLE[] = {
    {"time", name_builtin_missing},
    {"printf", name_builtin_missing},
    {"sprintf", name_builtin_missing},
    {"sprintf_escape", name_builtin_missing},
    {"fopen", name_builtin_missing},
    {"fprintf", name_builtin_missing},
    {"fclose", name_builtin_missing},
    {"unlink", name_builtin_missing},
    {"msprintf", name_builtin_missing},
    {"read_file", name_builtin_missing},
    {"magazine_simplex", name_builtin_missing},
    {"magazine_duplex", name_builtin_missing},
    {"build_image_name", name_builtin_missing},
    {"build_trace_entry", name_builtin_missing},
    {"build_date_string", name_builtin_missing},
    {"sprintf_date", name_builtin_missing},
    {"msprintf_date", name_builtin_missing},
    {"strlen", name_builtin_missing},
    {"strcpy", name_builtin_missing},
    {"strcat", name_builtin_missing},
    {"strcmp", name_builtin_missing},
    {"strcmpi", name_builtin_missing},
    {"substr", name_builtin_missing},
    {"create_path", name_builtin_missing},
    {"repl_img_ext", name_builtin_missing},
    {"full_path_without_extension", name_builtin_missing},
    {"remove_extension", name_builtin_missing},
    {"test_func", name_builtin_missing},
    {"printf_file", name_builtin_missing},
    {"setting_value", name_builtin_missing},
    {"atoi", name_builtin_missing},
    {"lang_get", name_builtin_missing},
    {"lang_get_string", name_builtin_missing},
    {"md5sum", name_builtin_missing},
    {"sha256sum", name_builtin_missing},
    {"sha512sum", name_builtin_missing},
    {"tolower", name_builtin_missing},
    {"toupper", name_builtin_missing},
    {"genpath", name_builtin_missing},
};

} // namespace

const std::span<const name_builtin> name_text_builtins = TABLE;
