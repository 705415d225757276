/*
 * Splits the path so that "/a/job/info/0000/0012" gives cre_dir the base "/a/job" and the folders
 * "info/0000".
 */
#include "scan/page_folder.h"

#include "foundation/clv_dir.h"

#include <filesystem>

int make_page_folder(const std::string &file)
{
    const auto block = std::filesystem::path(file).parent_path(), kind = block.parent_path();
    return cre_dir(kind.parent_path().c_str(), (kind.filename() / block.filename()).c_str());
}
