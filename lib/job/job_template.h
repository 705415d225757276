#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The templates that jobs are made from: folders in the job templates directory, each with the files of a
// job.

struct job_template {
    std::string id;           // its folder's name
    std::string name, info;   // as the user called it; info says when it cannot be read
    int64_t created = 0;      // seconds since 1970; 0: it does not say
    bool quick_select = true; // the main window offers it
    bool ships = false;       // it comes with the programs
    std::string path() const;
    bool may_go() const { return id != "default"; } // every new job window begins with that one
};

std::vector<job_template> job_template_list();                          // by their names
bool job_template_set_quick_select(const job_template &which, bool on); // false: not stored

// It lies hidden beside the others until it comes back, or is forgotten. False: nothing has changed.
bool job_template_remove(const job_template &which);
bool job_template_bring_back(const job_template &which);
void job_template_forget(const job_template &which);
