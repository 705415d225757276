#pragma once

#include "finalize/finalize_control.h"
#include "finalize/finalize_job_request.h"
#include "scan/img_list.h"

#include <memory>
#include <stop_token>
#include <string>
#include <vector>

struct file_list;
struct name_script;

// The pages of a job, and what its naming script gets to know of each.

// "file-list-dup": the page list that a request asks for, made anew from the job's own. While the job is
// finalized, the own one may change. Null: it cannot be read or written.
inline constexpr char FINALIZE_LIST[] = "file-list-dup";
struct finalize_pages {
    std::shared_ptr<file_list> list;
    int entries = 0; // placeholders too
    int present = 0; // that have an image
};
finalize_pages finalize_select_pages(const std::string &capture_path, int images);
// Whether there is anything to make files of. True, too, when the list cannot be read.
bool finalize_has_pages(const std::string &capture_path, int images);
// Of these, by their slots and positions, those on which something is drawn that changes the picture and was
// never applied to it: the finished files would lack it.
struct finalize_drawn {
    std::vector<int> slots, positions;
    std::vector<int> unknown; // the positions of those on which it cannot be loaded
};
finalize_drawn finalize_drawn_pages(const std::string &capture_path, int images,
                                    const std::stop_token &stop = {});

// Others may change the job while it is finalized. True, and explained: a page of such a list has been
// deleted since, or has another picture, or something was drawn on more of them than `without_drawing`. Waits
// until nobody is at the job's pages, or for a stop.
bool finalize_pages_changed(file_list &pages, const std::string &capture_path, int without_drawing,
                            const finalize_control &control);

// Sets the variables for one page: its files, info, index fields and messages. 0, or FINALIZE_ERR_INFO_FILE.
struct finalize_page_place {
    std::string capture_path, job_id;
    std::string work_dir; // of the job: copies, pieces
    bool ignore_special = false;
};
int finalize_set_page(name_script &script, const finalize_page_place &place, const img_list_entry &entry);
// The folder that the page's image is taken from: "images" or "special".
const char *finalize_image_folder(const finalize_page_place &place, const img_list_entry &entry);
