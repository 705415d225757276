#pragma once

#include "bin_path.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using words = std::vector<std::string>;

// Runs one of our programs in a folder of the test's own.
class program_test : public testing::Test
{
protected:
    program_test() { std::filesystem::current_path(folder.path()); }
    ~program_test() override { std::filesystem::current_path("/"); }

    int run(const char *program, words arguments)
    {
        std::filesystem::remove("log");
        arguments.insert(arguments.begin(), bin_path(program));
        const process_result result = process_run(arguments, {"", "log"});
        said = read_text("log");
        return result.end == process_end::exited ? result.status : -1;
    }

    temp_folder folder;
    std::string said; // by the last run
};
