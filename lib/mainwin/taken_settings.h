#pragma once

#include "settings/par_binding.h"

#include <string>
#include <utility>
#include <vector>

// A job without settings of its own goes on with those of the job before. Its user is told of those that
// would cost him sheets, such as another paper size, unless he has scanned with them last, and knows of them
// from the job before.
class taken_settings
{
public:
    explicit taken_settings(std::function<void()> changed) : par_(std::move(changed)) {}

    void begin(const std::shared_ptr<drx_par> &par); // of such a job; null: of any other one
    static void scans(const drx_par &par);
    std::string text() const; // while they are as they were taken; empty: nothing to tell

private:
    par_binding par_;
    std::vector<std::pair<const char *, std::string>> told_; // names and values
};
