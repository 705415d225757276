#pragma once

#include <optional>
#include <string>
#include <vector>

// Texts that users keep under names in a settings file of a job: masks, scanner settings, formats. Each name
// has a group of its own, below the one of its kind.

struct named_texts {
    std::string path;  // of the file, made when the first is saved; empty: there is no job
    std::string group; // the id of the kind's group
    const char *item;  // what a text is called in its group
};

int named_text_save(const named_texts &texts, const char *name, const char *text);      // 0, or 1: not stored
int named_text_remove(const named_texts &texts, const char *name); // 0, or 1: it is still there
std::optional<std::string> named_text_load(const named_texts &texts, const char *name); // nothing: none
std::vector<std::string> named_text_names(const named_texts &texts); // in the order they were first saved
