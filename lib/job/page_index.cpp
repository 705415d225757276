#include "job/page_index.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_text.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "naming/name_code.h"
#include "naming/name_image_info.h"
#include "naming/name_sym_cfg.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"
#include "scan/file_list.h"
#include "scan/img_list.h"
#include "scan/page_folder.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <utility>

namespace
{

constexpr const char *FUNCTIONS[] = {"__func_page_indexe__", "__func_user_page_indexe__"};

std::string image_of(file_list &list, int slot) // empty: none
{
    const std::string id =
        img_list_text(img_list_record<img_list_entry>(file_list_get_data(list, slot)).image);
    return img_list_is_id(id) ? id : "";
}

// The fields of a page that wait for what is read from it.
std::set<std::string> unread_fields(const name_script &script, file_list &list, int slot)
{
    std::set<std::string> fields;
    if (!(img_list_record<img_list_entry>(file_list_get_data(list, slot)).flags & ZONES_UNREAD))
        return fields;
    const auto head = img_list_record<img_list_head>(file_list_get_head_data(list));
    const std::string file =
        gen_path({script.capture_path, img_list_text(head.info_dir), image_of(list, slot) + ".vr"});
    if (const auto cfg = clv_exists(file.c_str()) ? kvn_cfg_read(file.c_str()) : nullptr)
        kvn_cfg_var_foreach(cfg->root, PAGE_INDEX_UNREAD,
                            [&fields](const kvn_cfg_item &field) { fields.insert(field.name()); });
    return fields;
}

// A value of the page before would look as if it had been read here.
void clear(name_script &script, const std::set<std::string> &fields)
{
    for (const std::string &field : fields)
        if (name_sym *const sym = name_symtab_get(script.symtab, field);
            sym && sym->value.type == NAME_STRING)
            name_symtab_set(script.symtab, *sym, "");
        else if (sym && sym->value.type == NAME_INT)
            name_symtab_set(script.symtab, *sym, 0);
}

// ---- what a page took over from the one before it ----

// For each such field "<slot of that page> <text>", and the page behind which this one came into the job.
constexpr char TAKEN[] = "taken", CAME_BEHIND[] = "taken.__came_behind__";

struct taken_value {
    int from = 0; // 0: it is the page's own
    std::string text;
};

// `item`: of the group above; null: it has none. Without a `from`, too, when somebody has changed the value
// since.
taken_value taken(const kvn_cfg_item *item, const kvn_cfg_item *now)
{
    if (!item || !now)
        return {};
    const std::string text = name_cfg_text(*item);
    const size_t blank = text.find(' ');
    if (blank == text.npos || text.compare(blank + 1, text.npos, name_cfg_text(*now)) != 0)
        return {};
    return {atoi(text.c_str()), text.substr(blank + 1)};
}

void set_taken(kvn_cfg_item &values, const std::string &field, int from)
{
    const kvn_cfg_item *const group = values.child("persistent"), *const now =
                                                                      group ? group->child(field) : nullptr;
    if (now)
        kvn_cfg_put(*kvn_cfg_get_handle(*kvn_cfg_get_add_group(values, TAKEN), field), KVN_CFG_TYP_STRING,
                    std::to_string(from) + ' ' + name_cfg_text(*now));
}

int came_behind(kvn_cfg_item &values)
{
    const kvn_cfg_item *const item = kvn_cfg_search_item(values, CAME_BEHIND);
    return item ? name_cfg_number(*item).value_or(0) : 0;
}

// Whether a counter is on is a matter of each page: who stops it there does not stop it on all others.
bool is_switch(const std::string &field) { return field.starts_with("__"); }

// What somebody has typed stays with its page, though its field has gone, counts by itself now, or takes only
// numbers: whoever builds the form may change his mind.
void keep_unused(kvn_cfg_item &own, kvn_cfg_item &now, const name_script &script)
{
    constexpr const char *TYPED[] = {"local", "persistent"};
    for (const std::string storage : TYPED)
        kvn_cfg_var_foreach(own, storage, [&](const kvn_cfg_item &item) {
            const std::string text = name_cfg_text(item), &field = item.name();
            if (text.empty() || text == "0" || is_switch(field))
                return;
            const name_sym *const variable = name_symtab_get(script.symtab, field);
            if (!variable || variable->storage & NAME_EVOLVING)
                kvn_cfg_put(*kvn_cfg_get_handle(now, storage + '.' + field), item.type, item.value);
            else if (variable->value.type == NAME_INT && !name_cfg_number(item))
                for (const std::string place : TYPED)
                    if (kvn_cfg_item *const number = kvn_cfg_search_item(now, place + '.' + field);
                        number && name_cfg_text(*number) == "0")
                        kvn_cfg_put(*number, item.type, item.value);
        });
}

// The variables of the script go on from the page before where this page does. Each such field, with the page
// from which it has its value. A page that has gone, or stands elsewhere now, changes no value. Without
// `previous`, none does.
std::map<std::string, int> go_on(name_script &script, kvn_cfg_item &own, kvn_cfg_item &before, int previous,
                                 const std::function<std::set<std::string>()> &unread)
{
    std::map<std::string, int> fields;
    const kvn_cfg_item *const mine = own.child("persistent"), *const theirs = before.child("persistent");
    if (!mine)
        return fields;
    const int came = came_behind(before);
    const auto now = kvn_cfg_from_mem("");
    kvn_cfg_var_foreach(own, TAKEN, [&](const kvn_cfg_item &item) {
        const std::string &field = item.name();
        auto [from, text] = taken(&item, mine->child(field));
        const kvn_cfg_item *const source = theirs && previous ? theirs->child(field) : nullptr;
        if (!from)
            return;
        const bool is_same = source && name_cfg_text(*source) == text;
        if (source && (is_same || from == previous || from == came)) {
            from = previous;
            if (!is_same && !unread().contains(field))
                kvn_cfg_put(*kvn_cfg_get_handle(now->root, field), source->type, source->value);
        }
        fields.emplace(field, from);
    });
    kvn_cfg_values_to_symtab(*now, nullptr, script, 0);
    return fields;
}

// Empty: there is none. A power failure may leave a file without its text, too.
std::string read(const std::string &path)
{
    std::string text = clv_exists(path.c_str()) ? clv_read_file(path.c_str()).value_or("") : "";
    return text.starts_with('\0') ? "" : text;
}

} // namespace

void page_index_unknown(kvn_cfg &values, const name_script &script,
                        const std::function<void(const std::string &id, const kvn_cfg_item &value)> &visit)
{
    const std::string &group = script.caller_text;
    kvn_cfg_group_foreach(values.root, group, [&](kvn_cfg_item &storage) {
        if (storage.name() == "previous" || storage.name() == TAKEN) // what stood there before
            return;
        kvn_cfg_var_foreach(storage, "", [&](const kvn_cfg_item &value) {
            const std::string *const text = std::get_if<std::string>(&value.value);
            if (text && !text->empty() && !name_symtab_get(script.symtab, value.name()))
                visit((group.empty() ? "" : group + '.') + storage.name() + '.' + value.name(), value);
        });
    });
}

void page_index_rename(kvn_cfg_item &values, const index_renamed &renamed)
{
    struct value_of_field {
        kvn_cfg_item *group, *item;
    };
    std::vector<value_of_field> old;
    std::set<std::string> new_names; // what stands there is of fields that have gone
    for (const auto &[before, now] : renamed)
        new_names.insert(now);
    const auto collect = [&](kvn_cfg_item &group) {
        kvn_cfg_var_foreach(group, "", [&](kvn_cfg_item &item) {
            if (renamed.contains(item.name()) || new_names.contains(item.name()))
                old.push_back({&group, &item});
        });
    };
    collect(values);
    kvn_cfg_foreach(values, [&](kvn_cfg_item &item) {
        if (item.type == KVN_CFG_TYP_GROUP)
            collect(item);
    });
    for (const auto &[group, item] : old)
        item->unlink();
    for (const auto &[group, item] : old) // two may have changed their names with each other
        if (const auto now = renamed.find(item->name()); now != renamed.end())
            kvn_cfg_put(*kvn_cfg_get_handle(*group, now->second), item->type, item->value);
}

void page_index_take_over(kvn_cfg_item &values, const std::string &field, int previous)
{
    set_taken(values, field, previous);
}

void page_index_keep(kvn_cfg_item &values, const std::string &field)
{
    kvn_cfg_unlink_item_by_id(values, std::string(TAKEN) + '.' + field);
}

bool page_index_is_taken(kvn_cfg_item &values, const std::string &field)
{
    return taken(kvn_cfg_search_item(values, std::string(TAKEN) + '.' + field),
                 kvn_cfg_search_item(values, "persistent." + field))
               .from != 0;
}

bool page_index::is_used(const name_script &script)
{
    const auto job =
        script.has_page_indexe ? nullptr : kvn_cfg_read(gen_path({script.job_files_path, "job"}).c_str());
    return script.has_page_indexe || (job && kvn_cfg_id_get_int(job->root, "Job.PageIndexePresent", 0) != 0);
}

page_index::page_index(const name_script &script, bool of_some)
    : declared_(kvn_cfg_from_mem("")),
      of_some_(of_some),
      counts_pages_(std::ranges::any_of(FUNCTIONS, [&script](const char *function) {
          return name_code_reads(script, function, {"image_pos", "images"});
      }))
{
    kvn_cfg_values_from_symtab_all(*declared_, nullptr, script);
}

std::string page_index::text_of(const std::string &path)
{
    {
        std::lock_guard lock(mutex_);
        if (const auto found = changes_.find(path); found != changes_.end())
            return found->second.now;
    }
    return read(path);
}

std::shared_ptr<kvn_cfg> page_index::values_at(int slot, const std::function<std::string()> &path)
{
    {
        std::lock_guard lock(mutex_);
        if (last_.slot == slot)
            return last_.values;
    }
    return kvn_cfg_from_mem(text_of(path()));
}

std::shared_ptr<kvn_cfg> page_index::values_of_new_pages(const std::string &path)
{
    std::lock_guard lock(mutex_);
    if (!first_)
        first_ = kvn_cfg_from_mem(read(path));
    return first_;
}

bool page_index::img_mng_file_list_nth_func(name_script &script, const std::string &job_id, file_list &list,
                                            int previous, int slot, int position)
{
    const std::string image = image_of(list, slot);
    if (previous < 0 || image.empty() || script.cmd_path.empty() || script.job_files_path.empty())
        return false;
    const char *group = script.caller_text.empty() ? nullptr : script.caller_text.c_str();
    const std::string path = gen_path({script.cmd_path, image}), text = text_of(path);
    const bool is_new = text.empty();
    const auto own = kvn_cfg_from_mem(text),
               first = values_of_new_pages(gen_path({script.job_files_path, "page-index"})),
               before = !previous ? first : values_at(previous, [&] {
                   return gen_path({script.cmd_path, image_of(list, previous)});
               });
    if (!own || !before || (is_new && !first)) {
        LogPrint(LOG_TIME, "file_list_nth_func: ERROR open >%s<\n", path.c_str());
        return true;
    }
    name_symtab_put_val(script.symtab, "images", file_list_used(list));
    name_symtab_put_val(script.symtab, "image_pos", position - 1);
    name_get_image_info(script, image.c_str(), job_id.c_str());

    // The first page goes on from no other, the local values of none, and a page that was there before a
    // field has what its form shows.
    kvn_cfg_values_to_symtab(*declared_, nullptr, script,
                             !previous ? NAME_PERSISTENT | NAME_LOCAL | NAME_EVOLVING | NAME_PREVIOUS
                             : is_new  ? unsigned{NAME_LOCAL}
                                       : NAME_PERSISTENT | NAME_LOCAL);
    auto load = [&](kvn_cfg &from, unsigned storage) {
        kvn_cfg_values_to_symtab(from, group, script, storage);
    };
    const auto values_of = [&script](kvn_cfg &page) -> kvn_cfg_item & {
        return script.caller_text.empty() ? page.root : *kvn_cfg_get_add_group(page.root, script.caller_text);
    };
    std::map<std::string, int> going_on; // fields, each with the page from which it has its value
    std::set<std::string> unread;
    if (is_new) {
        load(*first, NAME_LOCAL | NAME_PREVIOUS);
        load(*before, NAME_PERSISTENT);
        clear(script, unread = unread_fields(script, list, slot));
    } else {
        if (first) // else it is damaged: what the page has itself does not need it
            load(*first, NAME_PERSISTENT | NAME_LOCAL);
        load(*own, NAME_PERSISTENT | NAME_LOCAL);
        load(*before, NAME_PREVIOUS);
        if (previous || of_some_)
            going_on = go_on(script, values_of(*own), values_of(*before), of_some_ ? 0 : previous,
                             [&] { return unread_fields(script, list, previous); });
    }
    load(*before, NAME_EVOLVING);
    for (const char *function : FUNCTIONS)
        if (const name_sym *sym = name_symtab_get(script.symtab, function);
            sym && sym->value.type == NAME_FUNCTION)
            name_exec(script, function);
    load(*own, NAME_PREVIOUS);

    const auto values = kvn_cfg_from_mem("");
    kvn_cfg_values_from_symtab_all(*values, group, script);
    page_index_unknown(*own, script, [&values](const std::string &id, const kvn_cfg_item &value) {
        kvn_cfg_set(*kvn_cfg_get_handle(values->root, id), value.type, value.value);
    });
    kvn_cfg_item &mine = values_of(*values);
    keep_unused(values_of(*own), mine, script);
    bool has_fields = false;
    kvn_cfg_var_foreach(mine, "persistent", [&](const kvn_cfg_item &item) {
        has_fields = has_fields || !is_switch(item.name());
        if (is_new && previous && !is_switch(item.name()) && !unread.contains(item.name()))
            going_on.emplace(item.name(), previous);
    });
    if (const int behind = is_new ? previous : came_behind(values_of(*own)); has_fields && behind)
        kvn_cfg_id_set_int(mine, CAME_BEHIND, behind);
    for (const auto &[field, from] : going_on)
        set_taken(mine, field, from);
    {
        std::lock_guard lock(mutex_);
        last_ = {slot, values};
    }
    std::string now = kvn_cfg_write_text(*values);
    if (now == text)
        return counts_pages_;
    keep(path, text, std::move(now));
    return true;
}

// A new page gets its file at once; those that are there change together, in store().
void page_index::keep(const std::string &path, const std::string &before, std::string now)
{
    if (!before.empty()) {
        std::lock_guard lock(mutex_);
        changes_.try_emplace(path, changed_text{before, ""}).first->second.now = std::move(now);
        return;
    }
    const replace_unsynced together; // with those of the next pages, see store()
    make_page_folder(path);
    if (replace_file(path.c_str(), now, 0666, REPLACE_PROTECTED) != REPLACE_OK)
        LogPrint(LOG_TIME, "file_list_nth_func: ERROR write >%s<\n", path.c_str());
    std::lock_guard lock(mutex_);
    new_.push_back(path);
}

// What comes while others are synced goes together: no scan waits for it.
void page_index::sync_new()
{
    for (;;) {
        std::vector<std::string> files;
        {
            std::lock_guard lock(mutex_);
            files.swap(new_);
            syncs_ = !files.empty();
        }
        if (files.empty())
            return;
        if (!sync_files(files))
            LogPrint(LOG_TIME, "file_list_nth_func: ERROR sync >%s<\n", files.front().c_str());
    }
}

void page_index::store()
{
    std::map<std::string, std::string> texts;
    {
        std::lock_guard lock(mutex_);
        last_ = {}; // others may change these from now on
        first_ = nullptr;
        for (const auto &[path, text] : changes_)
            if (read(path) == text.before)
                texts.emplace(path, text.now);
    }
    if (replace_files(texts) != REPLACE_OK)
        LogPrint(LOG_TIME, "file_list_nth_func: ERROR write >%s<\n", texts.begin()->first.c_str());
    for (const auto &[path, text] : texts)
        clv_unlink(replaced_text(path).c_str());
    std::lock_guard lock(mutex_);
    std::erase_if(changes_, [&texts](const auto &change) {
        const auto written = texts.find(change.first);
        return written == texts.end() || written->second == change.second.now;
    });
    if (!new_.empty() && !std::exchange(syncs_, true))
        syncing_ = std::async(std::launch::async, [this] { sync_new(); });
}
