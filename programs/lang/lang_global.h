#pragma once

#include <string>

// What the whole editor knows about its run.
struct lang_global {
    int mode = 0;       // 0 plain; 1 and 2 edit two languages beside each other, import and add languages
    bool posnr = false; // compiled texts begin with their position numbers
    std::string system_dst_dir; // the languages that ship with the programs
    std::string custom_dst_dir; // those of this user, where all programs look first
    std::string unsaved_dir;    // what the end of a session finds unsaved waits there
    std::string doc_dir;
};
inline lang_global LANG_GLOBAL;

void lang_global_init(); // also opens the log
