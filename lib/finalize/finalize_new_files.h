#pragma once

#include "finalize/finalize_command.h"
#include "finalize/finalize_hidden.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

// The finished files that a program makes. It is told other names for them, in a hidden folder, and the
// journal gives them their own once they are whole and on the disk.
class finalize_new_files
{
public:
    finalize_new_files(finalize_hidden &hidden, int at) : hidden_(hidden), below_(std::to_string(at)) {}
    ~finalize_new_files();
    finalize_new_files(const finalize_new_files &) = delete;
    finalize_new_files &operator=(const finalize_new_files &) = delete;

    // Puts the hidden names into the program's arguments, and into the texts in these folders that they name.
    // False: the program knows its files in another way, and writes them where they are.
    bool tell(finalize_call &call, const std::function<bool(const std::string &)> &is_finished,
              const std::vector<std::string> &folders);
    bool open(); // the hidden folders; or errno tells the reason
    // For the journal: each file that the program has made, also beside those that were asked for, and its
    // name.
    std::map<std::string, std::string> made() const;
    std::string with_names(std::string said) const; // what the program has said

private:
    finalize_hidden &hidden_;
    const std::string below_;
    std::vector<std::string> files_; // by their own names
    std::vector<std::string> texts_; // for the program alone
};
