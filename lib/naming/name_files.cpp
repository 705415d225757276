#include "naming/name_files.h"

#include <algorithm>

int64_t name_files::own(FILE *file) { return add(file, fclose); }

int64_t name_files::lend(FILE *file)
{
    return add(file, [](FILE *) { return 0; });
}

int64_t name_files::add(FILE *file, int (*closer)(FILE *))
{
    if (!file)
        return 0;
    open_.push_back({++last_, {file, closer}});
    return last_;
}

FILE *name_files::get(int64_t handle) const
{
    for (const entry &open : open_)
        if (open.handle == handle)
            return open.file.get();
    return nullptr;
}

int name_files::close(int64_t handle)
{
    auto open = std::find_if(open_.begin(), open_.end(), [&](const entry &e) { return e.handle == handle; });
    if (open == open_.end())
        return EOF;
    int result = open->file.get_deleter()(open->file.release());
    open_.erase(open);
    return result;
}
