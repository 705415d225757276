#pragma once

#include "finalize/finalize_command.h"
#include "scan/file_list.h"

#include <memory>
#include <string>

// Where a command has the path of a file: in its texts, by themselves or below a directory of the job, or in
// the entry of a page.
enum finalize_place { NOWHERE, TEXT_0, TEXT_1, CAPTURE_0, IMAGE_0, IMAGE_1, PAGE };

// What stands behind the word of a command.
struct finalize_form {
    const char *arguments; // see finalize_read_arguments
    finalize_place source = NOWHERE, target = NOWHERE;
};

// Reads the command file of a job, "finalize.job" in its capture directory, from its head to its end.
class finalize_command_reader
{
public:
    explicit finalize_command_reader(std::string capture_path);

    // These return 0 or a finalize_err, with the reason in `message`.
    int open(std::string &message); // comes first; again: from the beginning
    int read(const finalize_form &form, finalize_command &command, std::string &message); // behind its word
    finalize_command next();

    const std::string &path() const { return path_; }
    const std::string &word() const { return word_; } // the last one read
    const finalize_head &head() const { return head_; }

    std::shared_ptr<file_list> images; // where commands name a page by its place; whoever reads on opens it

private:
    std::string path_of(finalize_place where, const finalize_command &command) const;

    const std::string capture_path_, path_;
    std::unique_ptr<clv_lex> lex_;
    finalize_head head_;
    std::string word_;
};
