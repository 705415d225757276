#pragma once

#include "config/kvn_cfg.h"
#include "job/job_files.h"
#include "job/job_place.h"
#include "naming/clv_index_list.h"

#include <array>
#include <memory>

// A job while a window works on it, in a copy of its files: what is there changes only when that is saved.
struct job_draft {
    job_files files;
    std::string template_id;
    job_place job; // that was loaded, or has been made of this; without a pointer file: none yet
    // What names and texts can use. The pages that define some keep theirs in it, too.
    const std::shared_ptr<clv_index_list> variables = std::make_shared<clv_index_list>();

    std::string
    begin(const std::string &id);      // from a template. What went wrong, for the user; empty: nothing
    bool load(const job_place &place); // false: it cannot be read, and all is as before
    bool is_new() const { return job.pointer.empty(); }

    std::shared_ptr<kvn_cfg> open(const char *name) const; // one of the files, to be changed
    bool must_confirm_name() const;
    void renew_variables() const; // as the files have them now

    // The fields of the job's form and of its pages', each with its variable. Where that is another one than
    // before, the value that was filled in follows it.
    using form_fields = std::array<std::map<std::string, std::string>, 2>;
    form_fields fields() const;
    void move_values(const form_fields &before) const;
};
