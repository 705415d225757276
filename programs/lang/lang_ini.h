#pragma once

#include "foundation/ini_file.h"

// What the editor remembers between its runs, in "lang.lang-ini" of the folder that it is started in.
class lang_ini
{
public:
    lang_ini(); // what was kept, or the defaults
    bool write();

    std::string language_file = "english.lang";
    std::string dst_dir; // the user's own languages at each start
    std::string unsaved; // the source whose changes wait for the next start; empty: none
    std::string lang_src_path = ".", lang_import_path = ".";
    int x = -1, y = -1, width = 800, height = 600; // written back as they were
    int define_x = -1, define_y = -1;              // where the settings dialog was last

private:
    ini_file file_;
};
