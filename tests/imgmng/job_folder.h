#pragma once

#include "imgmng/img_files.h"
#include "imgmng/img_store.h"
#include "temp_folder.h"

#include <map>

// Everything that a job holds, as somebody who opens it finds it: the files of each page in list order, by
// what they are; and the page that can be brought back.
inline std::map<std::string, std::string> pages_of(const img_store &store)
{
    std::map<std::string, std::string> all;
    int position = 0;
    file_list_foreach(*store.list, 0, [&](int slot, const std::string &data) {
        const std::string page = std::to_string(++position) + ' ', id = img_mng_gen_file_id(slot);
        const auto entry = img_list_record<img_list_entry>(data);
        all[page] = std::to_string(entry.version) + ' ' + std::to_string(entry.flags) + ' ' +
                    std::to_string(entry.mark);
        for (const img_file_kind &kind : IMG_FILE_KINDS)
            for (int version = -1; version < 4; ++version)
                if (const std::string file = store.paths.file(kind, id, version);
                    std::filesystem::exists(file))
                    all[page + store.paths.folders[kind.folder] + kind.suffix + std::to_string(version)] =
                        read_text(file);
        return 0;
    });
    for (const img_file_kind &kind : IMG_FILE_KINDS)
        if (const std::string file = store.paths.deleted(kind, false); std::filesystem::exists(file))
            all["deleted " + store.paths.folders[kind.folder] + kind.suffix] = read_text(file);
    return all;
}
