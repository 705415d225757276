#pragma once

#include "foundation/lock_mode.h"

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

class cfg;

// A settings file in memory: typed items under named groups, addressed by dotted ids such as
// "Finalize.MaxThreads". Reading a missing item creates it with the caller's default, so that the file
// comes to document every setting in use. Changes reach the disk only with kvn_cfg_write. A handle
// belongs to one thread at a time.

enum KVN_CFG_TYP {
    KVN_CFG_TYP_VOID = 0, // known by name only; takes the type of the first get or set
    KVN_CFG_TYP_CHAR = 1,
    KVN_CFG_TYP_INT = 2,
    KVN_CFG_TYP_UINT = 3,
    KVN_CFG_TYP_INT64 = 4,
    KVN_CFG_TYP_UINT64 = 5,
    KVN_CFG_TYP_STRING = 6,
    KVN_CFG_TYP_DOUBLE = 7,
    KVN_CFG_TYP_GROUP = 8,
    KVN_CFG_TYP_CRYPT = 9, // clear in memory, enciphered in the file
    KVN_CFG_TYP_LANG = 10, // a text that is translated when it is read
    KVN_CFG_TYP_ENABLE = 11,
    KVN_CFG_TYP_DISABLE = 12,
};

enum kvn_cfg_result : int {
    KVN_CFG_OK = 0,
    KVN_CFG_SYNTAX = 101,
    KVN_CFG_WRONG_TYPE = 103,
    KVN_CFG_NO_ITEM = 104, // not there, or its id leads through an item that is no group
    KVN_CFG_NO_VALUE = 105,
    KVN_CFG_NO_GROUP_ITEM = 106, // the item given as a group is none
    KVN_CFG_GROUP_MISSING = 107,
};

struct kvn_cfg_lang_text {
    std::string context, group, text; // the context plays no part in translating
};

class kvn_cfg_item
{
public:
    using value_type = std::variant<std::monostate, char, int32_t, uint32_t, int64_t, uint64_t, double,
                                    std::string, kvn_cfg_lang_text>;

    explicit kvn_cfg_item(KVN_CFG_TYP item_type = KVN_CFG_TYP_VOID, std::string item_name = {})
        : type(item_type), name_(std::move(item_name))
    {
    }
    kvn_cfg_item(const kvn_cfg_item &) = delete; // its children know where it is
    kvn_cfg_item &operator=(const kvn_cfg_item &) = delete;

    KVN_CFG_TYP type;
    value_type value;      // monostate: none yet
    int storage_class = 0; // 1 persistent, 2 local, 3 evolving, 4 previous; kept for the callers,
    int access = 0;        // as is the access: 6 read and write, 4 read, 2 write
    unsigned mask = 0;     // bits of the callers; 2 is set for a declaration marked editable

    const std::string &name() const { return name_; }
    bool unlinked() const { return unlinked_; } // invisible to everything, and not written
    // Every child in the order of the file, unlinked ones too; kvn_cfg_foreach and its kin skip those.
    const std::vector<std::unique_ptr<kvn_cfg_item>> &children() const { return children_; }

    kvn_cfg_item *child(std::string_view name) const; // the first live one; null: none
    kvn_cfg_item &append(std::unique_ptr<kvn_cfg_item> item);
    void rename(std::string name);
    void unlink() { unlinked_ = true; }
    std::vector<std::unique_ptr<kvn_cfg_item>> clear(); // removes all children, and hands them over

private:
    // A hash table of all children of a large group. Those of one name keep their order; unlinked items stay
    // in it and are passed over.
    struct name_index {
        struct slot {
            size_t hash;
            kvn_cfg_item *item; // null: free
        };
        std::vector<slot> slots;
        size_t used = 0;

        void add(kvn_cfg_item &item);
    };
    const name_index &index() const;

    std::string name_;
    bool unlinked_ = false;
    kvn_cfg_item *parent_ = nullptr;
    std::vector<std::unique_ptr<kvn_cfg_item>> children_;
    mutable std::unique_ptr<name_index> index_; // made when needed
};

class kvn_cfg
{
public:
    kvn_cfg();
    ~kvn_cfg();

    int version = 0;         // of the format, as read
    int content_version = 0; // of the content, as read; 0: none
    int read_error = 0;      // what went wrong when opening, a cfg_error; cleared by a write
    unsigned groups = 0;     // written last
    unsigned elements = 0;   // written last, groups included
    kvn_cfg_item root{KVN_CFG_TYP_GROUP};
    std::unique_ptr<cfg> file; // none: made from memory

    // Writes the words for access, storage class and the editable mark, too, as people write them.
    bool keeps_words = false;
};

// Opens the settings file, creating it empty when there is none. The handle also comes back when the
// file could not be read: look at read_error. Null only without a path. The lock is held as long as
// the handle lives.
std::shared_ptr<kvn_cfg> kvn_cfg_new(const char *path, lock_mode lock);
// The same, but null unless the file is there and may be read and written.
std::shared_ptr<kvn_cfg> kvn_cfg_open(const char *path, lock_mode lock);
// From a text in memory; null when it does not parse.
std::shared_ptr<kvn_cfg> kvn_cfg_from_mem(std::string_view text);
// From a file that is only looked at, and may be write-protected. Null when it cannot be read or does not
// parse.
std::shared_ptr<kvn_cfg> kvn_cfg_read(const char *path);

// 0, or the cfg_error of what went wrong; the old file stays whole until the new one is on disk.
int kvn_cfg_write(kvn_cfg &cfg);
int kvn_cfg_write_as(kvn_cfg &cfg, const char *path);
std::string kvn_cfg_get_file(const kvn_cfg &cfg); // its name without the directory

// ---- reading by id: a missing item is created with the default; a failure gives the default too ----
// `result`, when given, tells a kvn_cfg_result.

int32_t kvn_cfg_id_get_int(kvn_cfg_item &group, std::string_view id, int32_t otherwise,
                           int *result = nullptr);
uint32_t kvn_cfg_id_get_uint(kvn_cfg_item &group, std::string_view id, uint32_t otherwise,
                             int *result = nullptr);
int64_t kvn_cfg_id_get_int64(kvn_cfg_item &group, std::string_view id, int64_t otherwise,
                             int *result = nullptr);
uint64_t kvn_cfg_id_get_uint64(kvn_cfg_item &group, std::string_view id, uint64_t otherwise,
                               int *result = nullptr);
double kvn_cfg_id_get_double(kvn_cfg_item &group, std::string_view id, double otherwise,
                             int *result = nullptr);
// Also reads a translated text. No default: an item without a value, and KVN_CFG_NO_VALUE.
std::string kvn_cfg_id_get_str(kvn_cfg_item &group, std::string_view id, const char *otherwise,
                               int *result = nullptr);
// A plain string read this way is enciphered from the next write on.
std::string kvn_cfg_id_get_crypt(kvn_cfg_item &group, std::string_view id, const char *otherwise,
                                 int *result = nullptr);
// True for an "enable" item, false for a "disable" one.
bool kvn_cfg_id_get_enabled(kvn_cfg_item &group, std::string_view id, bool otherwise, int *result = nullptr);
// The untranslated parts; null when the item is no translated text or has no value.
const kvn_cfg_lang_text *kvn_cfg_id_get_lang(kvn_cfg_item &group, std::string_view id);

// ---- writing by id: creates what is missing, groups included. A kvn_cfg_result. ----

int kvn_cfg_id_set_int(kvn_cfg_item &group, std::string_view id, int32_t value);
int kvn_cfg_id_set_uint(kvn_cfg_item &group, std::string_view id, uint32_t value);
int kvn_cfg_id_set_int64(kvn_cfg_item &group, std::string_view id, int64_t value);
int kvn_cfg_id_set_uint64(kvn_cfg_item &group, std::string_view id, uint64_t value);
int kvn_cfg_id_set_double(kvn_cfg_item &group, std::string_view id, double value);
int kvn_cfg_id_set_str(kvn_cfg_item &group, std::string_view id, const char *text); // null: no value
int kvn_cfg_id_set_crypt(kvn_cfg_item &group, std::string_view id, const char *text);
int kvn_cfg_id_set_lang(kvn_cfg_item &group, std::string_view id, kvn_cfg_lang_text text);

// ---- items ----

std::string kvn_cfg_build_name(std::initializer_list<std::string_view> parts); // an id: joined by points
kvn_cfg_item *kvn_cfg_search_item(kvn_cfg_item &group, std::string_view id);   // null: none; never creates
kvn_cfg_item *kvn_cfg_get_handle(kvn_cfg_item &group, std::string_view id);    // created as void
// Null: there is one already.
kvn_cfg_item *kvn_cfg_add_handle(kvn_cfg_item &group, std::string_view id, KVN_CFG_TYP type);
kvn_cfg_item *kvn_cfg_get_add_group(kvn_cfg_item &group, std::string_view id); // created as a group
kvn_cfg_item *kvn_cfg_get_first_group(kvn_cfg_item &group);                    // null: none in it
int kvn_cfg_unlink_item_by_id(kvn_cfg_item &group, std::string_view id);
std::unique_ptr<kvn_cfg_item> kvn_cfg_dup_item(const kvn_cfg_item &item); // a group without its children

// An item whose type is known only at run time. Setting follows the type rules of the typed setters.
int kvn_cfg_set(kvn_cfg_item &item, KVN_CFG_TYP type, const kvn_cfg_item::value_type &value);
int kvn_cfg_get(kvn_cfg_item &item, KVN_CFG_TYP type, kvn_cfg_item::value_type &out,
                const kvn_cfg_item::value_type &otherwise);
// For values whose type their users change: a text takes the place of a number, and the other way round.
int kvn_cfg_put(kvn_cfg_item &item, KVN_CFG_TYP type, const kvn_cfg_item::value_type &value);

// ---- walking: live items only ----

using kvn_cfg_visit = std::function<void(kvn_cfg_item &)>;
void kvn_cfg_foreach(kvn_cfg_item &group, const kvn_cfg_visit &visit); // the whole tree, parents first
// The items, or the groups, directly in the group of that id (empty: in this one).
int kvn_cfg_var_foreach(kvn_cfg_item &group, std::string_view id, const kvn_cfg_visit &visit);
int kvn_cfg_group_foreach(kvn_cfg_item &group, std::string_view id, const kvn_cfg_visit &visit);
size_t kvn_cfg_group_count(kvn_cfg_item &group, std::string_view id);
