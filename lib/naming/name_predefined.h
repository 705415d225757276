#pragma once

#include <functional>
#include <string>

struct name_script;

// What a script can know of the program that runs it.
struct name_host {
    std::string vendor_name = "Calvora";
    std::string operating_system{};
    std::string login_name{};                     // of the operating system
    std::string kvn_login_name{};                 // of the program's own users
    std::string dravex_tmp_dir{};                 // for the files of running jobs
    std::string dravex_dir{};                     // the user's home in the system
    std::string finalize_path = "/finalize-path"; // where finished files go, unless the job says so itself
    std::string tesseract_exe = "tesseract";
    std::string tesseract_tessdata{};
    std::string exiftool_exe = "exiftool";
    std::string pdftk_exe = "pdftk";
    std::string global_symbols_file{}; // settings of this machine that scripts see as variables; empty: none
};

// Asked for every new script, on its thread. The program's environment puts its own function here at
// start-up; until then the answer is what the operating system tells.
extern std::function<name_host()> name_get_host;

// Installs the variables that every job's script has, 243 of them. Callers set most of them for each page.
void name_init_predefined(name_script &script, const name_host &host);
