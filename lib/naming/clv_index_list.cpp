/*
 * Moves lists of naming entries between memory and settings files and finds entries by name. One
 * table, STORED, drives both directions: writing makes each entry a group named by its func, and
 * reading makes each group an entry again, which passes through clv_index_list_append to have its
 * name filled in or be refused. Reading appends, so what is loaded first stands first, and that
 * order matters because the search lets the first match decide.
 */
#include "naming/clv_index_list.h"

#include "config/kvn_cfg_whole.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <algorithm>
#include <variant>

namespace
{

constexpr int FILE_VERSION = 1; // older files call index_typ "typ"

using text_field = std::string clv_index_entry::*;
using int_field = int clv_index_entry::*;
using uint_field = unsigned clv_index_entry::*;

// Reading and writing both walk this table, so a row added here is stored and loaded at once. The
// member's type in the variant picks the read_field and write_field overloads.
struct stored_field {
    const char *key;
    std::variant<text_field, int_field, uint_field> field;
};
constexpr stored_field STORED[] = {
    {"func", &clv_index_entry::func},
    {"var", &clv_index_entry::var},
    {"def", &clv_index_entry::def},
    {"prompt", &clv_index_entry::prompt},
    {"help", &clv_index_entry::help},
    {"init", &clv_index_entry::init},
    {"body_pre", &clv_index_entry::body_pre},
    {"body", &clv_index_entry::body},
    {"body_post", &clv_index_entry::body_post},
    {"wise", &clv_index_entry::wise},
    {"hide", &clv_index_entry::hide},
    {"locked", &clv_index_entry::locked},
    {"locked_flags", &clv_index_entry::locked_flags},
    {"index_typ", &clv_index_entry::index_typ},
    {"data_typ", &clv_index_entry::data_typ},
    {"storage_class", &clv_index_entry::storage_class},
    {"access", &clv_index_entry::access},
    {"element", &clv_index_entry::element},
    {"declare", &clv_index_entry::declare},
    {"call_typ", &clv_index_entry::call_typ},
    {"len", &clv_index_entry::len},
    {"min", &clv_index_entry::min},
    {"max", &clv_index_entry::max},
};

constexpr int READABLE = 4;

void complete_name(clv_index_entry &entry)
{
    if (entry.func.empty())
        entry.func = entry.var;
}

void write_field(kvn_cfg_item &group, const char *key, const std::string &text)
{
    if (!text.empty())
        kvn_cfg_id_set_str(group, key, text.c_str());
}
void write_field(kvn_cfg_item &group, const char *key, int number) { kvn_cfg_id_set_int(group, key, number); }
void write_field(kvn_cfg_item &group, const char *key, unsigned number)
{
    kvn_cfg_id_set_uint(group, key, number);
}

void read_field(kvn_cfg_item &group, const char *key, std::string &text)
{
    text = kvn_cfg_id_get_str(group, key, nullptr);
}
// The present value goes in as the fallback, so a missing key leaves the member as read_entry or
// the entry's own defaults set it.
void read_field(kvn_cfg_item &group, const char *key, int &number)
{
    number = kvn_cfg_id_get_int(group, key, number);
}
void read_field(kvn_cfg_item &group, const char *key, unsigned &number)
{
    number = kvn_cfg_id_get_uint(group, key, number);
}

// The group of that very name, which may hold points, and empty.
kvn_cfg_item &fresh_group(kvn_cfg_item &parent, const std::string &name)
{
    // A second entry with the same func lands here. Without the clear, keys of the first would
    // survive wherever the second has empty text, since write_field skips that.
    if (kvn_cfg_item *there = parent.child(name)) {
        there->clear();
        return *there;
    }
    return parent.append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_GROUP, name));
}

clv_index_entry read_entry(kvn_cfg_item &group, int version)
{
    clv_index_entry entry;
    entry.access = READABLE;
    for (const stored_field &row : STORED) {
        // Every version but FILE_VERSION counts as old, also the 0 that stands for a missing
        // number. Were FILE_VERSION raised to 2, files of version 1 would be searched for "typ" as
        // well.
        bool renamed = version != FILE_VERSION && std::string_view(row.key) == "index_typ";
        std::visit([&](auto field) { read_field(group, renamed ? "typ" : row.key, entry.*field); },
                   row.field);
    }
    read_field(group, "source", entry.source);
    return entry;
}

} // namespace

void clv_index_list_append(clv_index_list &list, clv_index_entry entry)
{
    complete_name(entry);
    if (entry.func.empty())
        LogPrint(LOG_TIME, "%s: WARNING entry without a name\n", __func__);
    else
        list.push_back(std::move(entry));
}

const clv_index_entry *index_list_search_entry_by_id(const clv_index_list &list, std::string_view id,
                                                     unsigned mask)
{
    // The mask is tested after the search: with a first match of wise 0x1 and a mask of 0x2 the
    // result is null, even if a later namesake has 0x2. The pointer leads into the vector, so it
    // may dangle once the list grows.
    auto found = std::find_if(list.begin(), list.end(),
                              [&](const clv_index_entry &entry) { return clv_str_same(entry.func, id); });
    return found != list.end() && found->wise & mask ? &*found : nullptr;
}

std::string clv_index_trim_var(std::string_view text)
{
    std::string name = clv_str_trim(text);
    // " 2nd " becomes "_2nd"; blanks alone give an empty name.
    if (!name.empty() && name[0] >= '0' && name[0] <= '9')
        name.insert(0, 1, '_');
    return name;
}

int clv_index_list_write_file(clv_index_list &list, const std::string &path, const char *group)
{
    auto cfg = kvn_cfg_from_mem("");
    kvn_cfg_id_set_int(cfg->root, "index_list_version", FILE_VERSION);
    kvn_cfg_item &entries = *kvn_cfg_get_add_group(cfg->root, group);
    // By reference: the caller's own entries keep the completed func and the access of 4 in place
    // of 0, even when the file can't be written.
    for (clv_index_entry &entry : list) {
        complete_name(entry);
        if (!entry.access)
            entry.access = READABLE;
        kvn_cfg_item &item = fresh_group(entries, entry.func);
        for (const stored_field &row : STORED)
            std::visit([&](auto field) { write_field(item, row.key, entry.*field); }, row.field);
    }
    return kvn_cfg_write_whole(*cfg, path);
}

void clv_index_list_read(clv_index_list &list, kvn_cfg &from, const char *group)
{
    const int version = kvn_cfg_id_get_int(from.root, "index_list_version", 0);
    kvn_cfg_group_foreach(from.root, group, [&](kvn_cfg_item &item) {
        clv_index_list_append(list, read_entry(item, version));
    });
}

int clv_index_list_read_file(clv_index_list &list, const std::string &path, const char *group)
{
    std::shared_ptr<kvn_cfg> cfg;
    if (kvn_cfg_read_whole(path, cfg)) {
        LogPrint(LOG_TIME, "%s: ERROR open >%s<\n", __func__, path.c_str());
        return 1;
    }
    clv_index_list_read(list, *cfg, group);
    return 0;
}

void clv_index_get_predefined_index_list(clv_index_list &list, const std::string &directory)
{
    clv_index_list_read_file(list, gen_path({directory, "predefined-index-list"}), "IndexList");
}

void clv_index_get_predefined_list(clv_index_list &list, const std::string &directory)
{
    // Variables go in before functions, so a variable wins the search over a function of the same
    // name. A file that can't be read is logged and adds nothing; the other is still tried.
    clv_index_get_predefined_index_list(list, directory);
    clv_index_list_read_file(list, gen_path({directory, "predefined-functions"}), "FunctionList");
}
