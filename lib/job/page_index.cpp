#include "job/page_index.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_cfg_whole.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "naming/name_image_info.h"
#include "naming/name_job.h"
#include "naming/name_sym_cfg.h"
#include "scan/file_list.h"
#include "scan/img_list.h"

namespace
{

std::string image_of(file_list &list, int slot) // empty: none
{
    const std::string id =
        img_list_text(img_list_record<img_list_entry>(file_list_get_data(list, slot)).image);
    return img_list_is_id(id) ? id : "";
}

// A value of the page before would look as if it had been read here.
void clear_unread(name_script &script, file_list &list, int slot, const std::string &image)
{
    if (!(img_list_record<img_list_entry>(file_list_get_data(list, slot)).flags & ZONES_UNREAD))
        return;
    const auto head = img_list_record<img_list_head>(file_list_get_head_data(list));
    const std::string file = gen_path({script.capture_path, img_list_text(head.info_dir), image + ".vr"});
    const auto cfg = clv_exists(file.c_str()) ? kvn_cfg_read(file.c_str()) : nullptr;
    if (cfg)
        kvn_cfg_var_foreach(cfg->root, PAGE_INDEX_UNREAD, [&script](const kvn_cfg_item &field) {
            if (name_sym *const sym = name_symtab_get(script.symtab, field.name());
                sym && sym->value.type == NAME_STRING)
                name_symtab_set(script.symtab, *sym, "");
            else if (sym && sym->value.type == NAME_INT)
                name_symtab_set(script.symtab, *sym, 0);
        });
}

// Empty settings when there is no such file. Null: it is damaged.
std::shared_ptr<kvn_cfg> read(const std::string &path)
{
    std::shared_ptr<kvn_cfg> cfg;
    const int error = kvn_cfg_read_whole(path, cfg);
    return error == 1 ? kvn_cfg_from_mem("") : error ? nullptr : cfg;
}

} // namespace

void page_index_unknown(kvn_cfg &values, const name_script &script,
                        const std::function<void(const std::string &id, const kvn_cfg_item &value)> &visit)
{
    const std::string &group = script.caller_text;
    kvn_cfg_group_foreach(values.root, group, [&](kvn_cfg_item &storage) {
        if (storage.name() == "previous") // what stood there before: forms note it by themselves
            return;
        kvn_cfg_var_foreach(storage, "", [&](const kvn_cfg_item &value) {
            const std::string *const text = std::get_if<std::string>(&value.value);
            if (text && !text->empty() && !name_symtab_get(script.symtab, value.name()))
                visit((group.empty() ? "" : group + '.') + storage.name() + '.' + value.name(), value);
        });
    });
}

int img_mng_file_list_nth_func(name_script &script, kvn_cfg &declared, const std::string &job_id,
                               file_list &list, int previous, int slot, int position)
{
    const std::string image = image_of(list, slot);
    if (previous < 0 || image.empty() || script.cmd_path.empty() || script.job_files_path.empty())
        return 0;
    const char *group = script.caller_text.empty() ? nullptr : script.caller_text.c_str();
    const std::string path = gen_path({script.cmd_path, image});
    const std::string defaults = gen_path({script.job_files_path, "page-index"});
    const bool is_new = !clv_exists(path.c_str());
    auto own = read(path), first = read(defaults),
         before = previous ? read(gen_path({script.cmd_path, image_of(list, previous)})) : first;
    if (!own || !first || !before) {
        LogPrint(LOG_TIME, "file_list_nth_func: ERROR open >%s<\n", path.c_str());
        return 1;
    }
    name_symtab_put_val(script.symtab, "images", file_list_used(list));
    name_symtab_put_val(script.symtab, "image_pos", position - 1);
    name_get_image_info(script, image.c_str(), job_id.c_str());

    // The first page goes on from no other, and the local values of none.
    kvn_cfg_values_to_symtab(declared, nullptr, script,
                             previous ? unsigned{NAME_LOCAL}
                                      : NAME_PERSISTENT | NAME_LOCAL | NAME_EVOLVING | NAME_PREVIOUS);
    auto load = [&](kvn_cfg &from, unsigned storage) {
        kvn_cfg_values_to_symtab(from, group, script, storage);
    };
    if (is_new) {
        load(*first, NAME_LOCAL | NAME_PREVIOUS);
        load(*before, NAME_PERSISTENT);
        clear_unread(script, list, slot, image);
    } else {
        load(*own, NAME_PERSISTENT | NAME_LOCAL);
        load(*before, NAME_PREVIOUS);
    }
    load(*before, NAME_EVOLVING);
    for (const char *function : {"__func_page_indexe__", "__func_user_page_indexe__"})
        if (const name_sym *sym = name_symtab_get(script.symtab, function);
            sym && sym->value.type == NAME_FUNCTION)
            name_exec(script, function);
    load(*own, NAME_PREVIOUS);

    auto values = kvn_cfg_from_mem("");
    kvn_cfg_values_from_symtab_all(*values, group, script);
    page_index_unknown(*own, script, [&values](const std::string &id, const kvn_cfg_item &value) {
        kvn_cfg_set(*kvn_cfg_get_handle(values->root, id), value.type, value.value);
    });
    if (clv_same_text(path.c_str(), kvn_cfg_write_text(*values)))
        return 0;
    cre_dir(nullptr, clv_split_path_file(path).directory.c_str());
    if (kvn_cfg_write_whole(*values, path) == 0)
        return 0;
    LogPrint(LOG_TIME, "file_list_nth_func: ERROR write >%s<\n", path.c_str());
    return 1;
}
