#include "config/kvn_sym.h"

#include "config/cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_sym_file.h"
#include "foundation/log.h"

std::shared_ptr<kvn_sym> kvn_sym_open(const char *file, lock_mode mode)
{
    if (!file || !*file) {
        LogPrint(LOG_TIME, "kvn_sym_open: WARNING no file name\n");
        return nullptr;
    }
    auto handle = std::make_shared<kvn_sym>();
    handle->file = file;
    if (mode != LOCK_MODE_NONE)
        handle->error = handle->lock.take(file, mode);
    if (!handle->error && !clv_sym_file_read(handle->table, file) && clv_exists(file))
        handle->error = KVN_SYM_NO_READ;
    if (handle->error)
        LogPrint(LOG_TIME, "kvn_sym_open: ERROR %d >%s<\n", handle->error, file);
    return handle;
}

std::string kvn_sym_get(const kvn_sym &handle, const char *name)
{
    const clv_sym *symbol = name ? clv_sym_file_select(handle.table, name) : nullptr;
    return symbol ? clv_path_comp(handle.table, symbol->value.c_str()).value_or("") : "";
}

int kvn_sym_set(kvn_sym &handle, clv_sym_type type, const char *name, const char *value)
{
    return clv_sym_file_update(handle.table, type, name, value);
}

int kvn_sym_volatile_set(kvn_sym &handle, clv_sym_type type, const char *name, const char *value)
{
    return clv_sym_file_volatile_insert(handle.table, type, name, value);
}

int kvn_sym_write(kvn_sym &handle)
{
    const char *file = handle.file.empty() ? nullptr : handle.file.c_str();
    // Opened with a lock before there was a file: it is created now, and locked like any other.
    if (handle.error == KVN_SYM_NO_FILE && cfg_create(file))
        handle.error = handle.lock.take(file, LOCK_MODE_WRITE);
    if (handle.error) {
        LogPrint(LOG_TIME, "kvn_sym_write: ERROR %d >%s< stays as it is\n", handle.error, file);
        return 6;
    }
    return clv_sym_file_write(handle.table, file);
}
