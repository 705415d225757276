#pragma once

#include <string>
#include <vector>

// The functions of the open job that make the picture of a zone for scripts: "Deskew" is `ViewToolDeskew` of
// a file in the job's folder "embedded/view-tools". The files run when somebody first asks for a function,
// never because the job is opened.

void view_tools_init();   // the image views and the virtual rescan use them from now on
void view_tools_forget(); // another job is open

std::vector<std::string> view_tools_get_list();
