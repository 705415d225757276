#pragma once

#include "scan/img_list.h"

#include <array>
#include <string>
#include <vector>

// Where the files of a job's pages lie. A page has one relative name in all folders of the capture directory,
// its file id: "images/0001/0234" is the picture of the page in slot 1234 of the list. Nothing else builds
// such paths.

std::string img_mng_gen_file_id(int slot);
// Of a page that the list has. A list that an older version made anew may have given it another slot.
std::string img_page_id(int slot, const img_list_entry &entry);

enum img_folder {
    FOLDER_THUMBNAILS,
    FOLDER_PREVIEWS,
    FOLDER_IMAGES,
    FOLDER_SPECIAL,
    FOLDER_INFO,
    FOLDER_CMD,
    IMG_FOLDERS
};

struct img_file_kind {
    img_folder folder;
    const char *suffix;
    uint32_t flag;     // of the entry whose page has such a file; 0: none tells
    bool has_versions; // a rescan keeps the earlier ones, numbered 00 to 99; 00 is the page as it was scanned
};
inline constexpr img_file_kind IMG_FILE_KINDS[] = {
    {FOLDER_THUMBNAILS, "", THUMBNAIL_PRESENT, true},
    {FOLDER_PREVIEWS, "", PREVIEW_PRESENT, true},
    {FOLDER_IMAGES, "", IMAGE_PRESENT, true},
    {FOLDER_SPECIAL, "", SPECIAL_PRESENT, true},
    {FOLDER_INFO, "", INFO_PRESENT, true},
    {FOLDER_INFO, ".vr", VIRTUAL_RESCAN_PRESENT, false}, // what was drawn on each version
    {FOLDER_INFO, ".rec", 0, false},
    {FOLDER_INFO, ".kvn-msg", MESSAGE_PRESENT, false}, // what programs have to say about it
    {FOLDER_INFO, ".img-msg", 0, false},               // and what operators do
    {FOLDER_CMD, "", CMD_FILE_PRESENT, false},         // index values
};
inline constexpr const img_file_kind &PREVIEW_FILE = IMG_FILE_KINDS[1], &IMAGE_FILE = IMG_FILE_KINDS[2],
                                     &INFO_FILE = IMG_FILE_KINDS[4], &INDEX_FILE = IMG_FILE_KINDS[9];
static_assert(PREVIEW_FILE.flag == PREVIEW_PRESENT && IMAGE_FILE.flag == IMAGE_PRESENT &&
              INFO_FILE.flag == INFO_PRESENT && INDEX_FILE.flag == CMD_FILE_PRESENT);
inline constexpr int IMG_VERSIONS = 100;

struct img_paths {
    std::string capture;
    std::array<std::string, IMG_FOLDERS>
        folders; // their names in the capture directory, as the list has them

    img_paths(std::string capture_directory, const img_list_head &head);
    // A folder's name from the list's head, and the usual one in place of what leads out of the job.
    static std::string folder_name(const char (&field)[128], const char *usual);

    std::string folder(img_folder which) const;
    // Of the page as it is; `version`: of an earlier one.
    std::string file(const img_file_kind &kind, const std::string &id, int version = -1) const;
    // In the place for the one page that was deleted last; `original`: of its version 00.
    std::string deleted(const img_file_kind &kind, bool original) const;
    // The record of that page in the list, which goes there with its files.
    std::string deleted_entry() const;
    // Every place that a page of this id may have a file in; `versions`: also those of earlier versions.
    std::vector<std::string> all(const std::string &id, bool versions) const;
};

// Creates a folder that nobody may tidy up, and says so in it: in one that lists `pages`, before the first
// and after the last. 0, or what cre_dir says.
int img_mng_cre_dir_and_warn(const std::string &directory, bool pages);
