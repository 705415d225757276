#include "work_folder.h"

#include "foundation/clv_dir.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <stdexcept>

const std::string &work_folder::path()
{
    if (path_.empty()) {
        cre_dir(nullptr, parent_.c_str());
        std::string name = std::filesystem::absolute(parent_) / "pdfassemble-XXXXXX";
        if (!mkdtemp(name.data()))
            throw std::runtime_error("ERROR: create folder in >" + parent_ + "<: " + strerror(errno));
        path_ = name;
    }
    return path_;
}

work_folder::~work_folder()
{
    std::error_code ignored;
    if (!path_.empty())
        std::filesystem::remove_all(path_, ignored);
}
