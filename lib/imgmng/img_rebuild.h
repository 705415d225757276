#pragma once

#include <string>
#include <vector>

// A job's page list made anew: from its trace, if there is one, and from the pages that lie in the folder of
// images. What was there of the old list stays beside it as a backup.
struct img_rebuild_result {
    const char *error = nullptr; // for the user; null: the list is there
    int pages = 0;               // of the new list
};
// Waits for whoever changes pages. `if_missing`: a list that is there by then stays as it is.
img_rebuild_result img_list_rebuild(const std::string &capture_directory, bool if_missing = false);

// The pages that lie in a folder of images, by their ids in their order: "0000/0001".
std::vector<std::string> dir_list_image_top(const std::string &directory);
