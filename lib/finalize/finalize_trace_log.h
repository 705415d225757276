#pragma once

#include <string>

// The commands that write a job's trace log. Its pieces are made page by page, while the naming script knows
// the page, and joined at the end.
class finalize_trace_log
{
public:
    // One entry for every `schema` pages, and `entry_schema` of them in a group; 0: no groups.
    finalize_trace_log(std::string file, std::string directory, int schema, int entry_schema, int pages);

    std::string page(const std::string &image); // after the page's own commands
    std::string end();

    const std::string &file() const { return file_; }
    // The arguments for joining the pieces, and the file that they belong into.
    const std::string &list() const { return list_; }
    std::string list_file() const { return directory_ + "/pieces"; }

private:
    std::string piece(int kind, const std::string &name);

    const std::string file_, directory_;
    const int schema_, entry_schema_, pages_;
    int page_ = 0;
    std::string list_;
};
