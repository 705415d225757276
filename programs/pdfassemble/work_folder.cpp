/*
 * Makes a folder with a name of its own on the first request, remembers its path for later calls,
 * and removes it with all it holds at the end.
 */
#include "work_folder.h"

#include "foundation/clv_dir.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <stdexcept>

const std::string &work_folder::path()
{
    using namespace std::filesystem;
    if (path_.empty())
        cre_dir(nullptr, parent_.c_str());
    // An absolute parent replaces the current path, a relative one is added to it. Once path_ is
    // set, the second round makes nothing.
    for (const auto &parent : {std::filesystem::path(parent_), temp_directory_path()})
        if (std::string name = current_path() / parent / "pdfassemble-XXXXXX";
            path_.empty() && mkdtemp(name.data()))
            path_ = name;
    if (path_.empty())
        throw std::runtime_error("ERROR: create folder in >" + parent_ + "<: " + strerror(errno));
    return path_;
}

work_folder::~work_folder()
{
    // With an error code remove_all reports failures there, and a destructor must not throw.
    std::error_code ignored;
    if (!path_.empty())
        std::filesystem::remove_all(path_, ignored);
}
