#pragma once

#include "platform/process.h"
#include "temp_folder.h"

#include <clocale>

// Lets the test go on as on a machine set to "de_DE" or "tr_TR": a comma in numbers, another "i". False when
// the locale cannot be made.
inline bool use_locale(const temp_folder &folder, const std::string &name)
{
    std::string compiled = name + ".UTF-8";
    process_run({"localedef", "-i", name, "-f", "UTF-8", folder / compiled});
    setenv("LOCPATH", folder.path().c_str(), 1);
    return setlocale(LC_ALL, compiled.c_str()) != nullptr;
}
