/*
 * Builds the paths of a job's page files from the capture directory, the folder names in the
 * list's head and the page's file id. The id comes from the list entry or else from the slot;
 * img_paths then adds folder, version and suffix. The paths are put together without a look at the
 * disk, which just the creation of a marked folder touches.
 */
#include "imgmng/img_files.h"

#include "config/global_prop.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "platform/replace_file.h"

#include <algorithm>

std::string img_mng_gen_file_id(int slot)
{
    // The names repeat after 256 slots here: slot 300 gives 0000/0044, as slot 44 does.
    if (global_prop.test_scan) // for days, in the room of a few hundred pages
        return clv_strdup_printf("%04d/%04d", 0, slot & 255);
    return clv_strdup_printf("%04d/%04d", slot / 1000, slot % 1000);
}

std::string img_page_id(int slot, const img_list_entry &entry)
{
    const std::string id = img_list_text(entry.image);
    return img_list_is_id(id) ? id : img_mng_gen_file_id(slot);
}

std::string img_paths::folder_name(const char (&field)[128], const char *usual)
{
    const std::string name = img_list_text(field);
    return name.empty() || name[0] == '.' || name.find('/') != name.npos ? usual : name;
}

// The names must stand in the order of img_folder, whose values index the array.
img_paths::img_paths(std::string capture_directory, const img_list_head &head)
    : capture(std::move(capture_directory)),
      folders{folder_name(head.thumbnail_dir, "thumbnails"),
              folder_name(head.preview_dir, "previews"),
              folder_name(head.image_dir, "images"),
              folder_name(head.special_dir, "special"),
              folder_name(head.info_dir, "info"),
              "cmd"}
{
}

std::string img_paths::folder(img_folder which) const { return gen_path({capture, folders[which]}); }

std::string img_paths::file(const img_file_kind &kind, const std::string &id, int version) const
{
    // Numbers above 99 become 99, which keeps them at two digits. Version 3 of 0001/0234 is
    // 0001/0234-03.
    const std::string number =
        version < 0 ? "" : clv_strdup_printf("-%02d", std::min(version, IMG_VERSIONS - 1));
    return gen_path({capture, folders[kind.folder], id + number + kind.suffix});
}

std::string img_paths::deleted(const img_file_kind &kind, bool original) const
{
    // The suffix keeps apart the kinds that share a folder: info-0000.deleted and
    // info.vr-0000.deleted.
    return gen_path(
        {capture, "tmp", folders[kind.folder] + (original ? "-00" : "") + kind.suffix + "-0000.deleted"});
}

std::string img_paths::deleted_entry() const { return gen_path({capture, "tmp", "entry-0000.deleted"}); }

std::vector<std::string> img_paths::all(const std::string &id, bool versions) const
{
    // Version -1 stands for the present file. With versions, five kinds give 101 paths and five
    // give one, 510 together; without, there are 10.
    std::vector<std::string> places;
    for (const img_file_kind &kind : IMG_FILE_KINDS)
        for (int version = -1; version < (versions && kind.has_versions ? IMG_VERSIONS : 0); ++version)
            places.push_back(file(kind, id, version));
    return places;
}

int img_mng_cre_dir_and_warn(const std::string &directory, bool pages)
{
    static constexpr char NAME[] = "capture__do_not_touch_anything_here",
                          TEXT[] = "!!!!! do not delete anything here !!!!!!";
    if (const int failed = cre_dir(nullptr, directory.c_str()))
        return failed;
    for (const char *first : pages ? std::vector{"0000_", "9999_"} : std::vector{""})
        if (const std::string marker = gen_path({directory, std::string(first) + NAME});
            !clv_exists(marker.c_str()))
            replace_file(marker.c_str(), TEXT); // a folder without one serves as well
    return 0;
}
