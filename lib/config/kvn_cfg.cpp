/*
 * Finds the items of a settings tree by dotted ids such as "a.b", and reads, converts and stores
 * their values. The functions for numbers and texts look up the item first and leave the rules on
 * types to kvn_cfg_get and kvn_cfg_set. Reading can change the tree: a missing item is created,
 * and those functions give it the default. A tree from kvn_cfg_new has a cfg that it is written
 * through; one from memory has none, and writing it returns CFG_NO_FILE. Nothing here guards a
 * tree against use by several threads.
 */
#include "config/kvn_cfg.h"

#include "config/cfg.h"
#include "config/kvn_cfg_text.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "foundation/log.h"

#include <algorithm>
#include <exception>
#include <type_traits>

namespace
{

using value_type = kvn_cfg_item::value_type;

// ---- ids ----

// The item of a dotted id, or null. What is missing on the way is created when asked for: groups, and
// the item itself as void. An item that is no group is never turned into one.
kvn_cfg_item *find(kvn_cfg_item &group, std::string_view id, bool create)
{
    // Goes down one name at a time. In an empty group, "a.b" with `create` appends "a" as void,
    // makes it a group because a name follows, and returns "b" as void. If "a" is a number, the
    // loop ends there and the result is null, as it is for an empty id.
    kvn_cfg_item *at = id.empty() ? nullptr : &group;
    while (at && at->type == KVN_CFG_TYP_GROUP) {
        size_t point = id.find('.');
        std::string_view name = id.substr(0, point);
        kvn_cfg_item *next = at->child(name);
        if (!next && create)
            next = &at->append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_VOID, std::string(name)));
        if (!next || point == id.npos)
            return next;
        // Only a void item on the way becomes a group; the last one was returned above and stays
        // void for the caller to give it a type.
        if (create && next->type == KVN_CFG_TYP_VOID)
            next->type = KVN_CFG_TYP_GROUP;
        at = next;
        id.remove_prefix(point + 1);
    }
    return nullptr;
}

// The group of that id, or this one without an id. Null with the reason in `result`.
kvn_cfg_item *find_group(kvn_cfg_item &group, std::string_view id, int &result)
{
    // Without an id the given item is still checked, as it may be no group itself.
    kvn_cfg_item *found = id.empty() ? &group : find(group, id, false);
    result = !found                             ? KVN_CFG_GROUP_MISSING
             : found->type != KVN_CFG_TYP_GROUP ? KVN_CFG_NO_GROUP_ITEM
                                                : KVN_CFG_OK;
    return result ? nullptr : found;
}

int visit_children(kvn_cfg_item &group, std::string_view id, bool groups, const kvn_cfg_visit &visit)
{
    int result = 0;
    kvn_cfg_item *found = find_group(group, id, result);
    // The size is asked anew each round, so that items which the visitor appends are visited too.
    for (size_t i = 0; found && i < found->children().size(); ++i) {
        kvn_cfg_item &item = *found->children()[i];
        if (!item.unlinked() && (item.type == KVN_CFG_TYP_GROUP) == groups)
            visit(item);
    }
    return result;
}

// ---- types ----

bool is_text(KVN_CFG_TYP type) { return type == KVN_CFG_TYP_STRING || type == KVN_CFG_TYP_CRYPT; }

// Integers of one width stand for each other when read; those of 32 bits also when set.
bool both_int(KVN_CFG_TYP a, KVN_CFG_TYP b)
{
    auto is = [](KVN_CFG_TYP type) { return type == KVN_CFG_TYP_INT || type == KVN_CFG_TYP_UINT; };
    return is(a) && is(b);
}

bool both_int64(KVN_CFG_TYP a, KVN_CFG_TYP b)
{
    auto is = [](KVN_CFG_TYP type) { return type == KVN_CFG_TYP_INT64 || type == KVN_CFG_TYP_UINT64; };
    return is(a) && is(b);
}

template <class T>
T number(const value_type &value)
{
    return std::visit(
        [](const auto &held) {
            // Numbers are cast, without a check of the range: 4294967295 held as uint32_t becomes
            // -1 as int32_t. No value or a text gives 0.
            if constexpr (std::is_arithmetic_v<std::decay_t<decltype(held)>>)
                return static_cast<T>(held);
            else
                return T();
        },
        value);
}

// The value in the form that an item of the type holds. No value stays none.
value_type as_type(KVN_CFG_TYP type, const value_type &value)
{
    if (value.index() == 0)
        return {};
    switch (type) {
    case KVN_CFG_TYP_CHAR: return number<char>(value);
    case KVN_CFG_TYP_INT: return number<int32_t>(value);
    case KVN_CFG_TYP_UINT: return number<uint32_t>(value);
    case KVN_CFG_TYP_INT64: return number<int64_t>(value);
    case KVN_CFG_TYP_UINT64: return number<uint64_t>(value);
    case KVN_CFG_TYP_DOUBLE: return number<double>(value);
    case KVN_CFG_TYP_STRING:
    // Texts are not converted: any other kind of value becomes none.
    case KVN_CFG_TYP_CRYPT: return std::holds_alternative<std::string>(value) ? value : value_type();
    case KVN_CFG_TYP_LANG: return std::holds_alternative<kvn_cfg_lang_text>(value) ? value : value_type();
    // Void, group, enabled and disabled items say all by their type, and hold no value.
    default: return {};
    }
}

int wrong_type(const kvn_cfg_item &item, KVN_CFG_TYP type)
{
    LogPrint(LOG_TIME, "kvn_cfg: WARNING >%s< wrong typ %d:%d\n", item.name().c_str(), item.type, type);
    return KVN_CFG_WRONG_TYPE;
}

// ---- reading and writing one item by its id ----

int no_item(const kvn_cfg_item &group, std::string_view id)
{
    // Called when find gave null although it may create: the start was no group, the id was empty,
    // or an item on the way is no group.
    int result = group.type == KVN_CFG_TYP_GROUP ? KVN_CFG_NO_ITEM : KVN_CFG_NO_GROUP_ITEM;
    LogPrint(LOG_TIME, "kvn_cfg: WARNING %d no item >%s<\n", result, std::string(id).c_str());
    return result;
}

int id_set(kvn_cfg_item &group, std::string_view id, KVN_CFG_TYP type, const value_type &value)
{
    // A new item is void and takes any type, so kvn_cfg_set can refuse only an item that was there
    // before.
    kvn_cfg_item *item = find(group, id, true);
    return item ? kvn_cfg_set(*item, type, value) : no_item(group, id);
}

template <class T>
T id_get(kvn_cfg_item &group, std::string_view id, KVN_CFG_TYP type, const value_type &otherwise, int *result)
{
    // Holds the default from the start, for the case that there is no item to ask.
    value_type value = otherwise;
    // Created even for reading: kvn_cfg_get then stores the default in it, and the tree shows
    // which settings were asked for.
    kvn_cfg_item *item = find(group, id, true);
    int code = item ? kvn_cfg_get(*item, type, value, otherwise) : no_item(group, id);
    if (result)
        *result = code;
    // No value, as with a null default for a text, is returned as an empty one.
    return value.index() == 0 ? T() : std::get<T>(std::move(value));
}

// Null is not the empty text but no value: set, it leaves the item without one; as a default, it
// lets a reader report KVN_CFG_NO_VALUE.
value_type text(const char *given) { return given ? value_type(std::string(given)) : value_type(); }

} // namespace

// Defined here, where `cfg` is a complete type, as its owner needs to delete it.
kvn_cfg::kvn_cfg() = default;
kvn_cfg::~kvn_cfg() = default;

// Null only without a path. When the file cannot be locked or read, the handle comes all the same,
// with the reason in read_error, and the caller has to look there.
std::shared_ptr<kvn_cfg> kvn_cfg_new(const char *path, lock_mode lock)
{
    if (!path) {
        LogPrint(LOG_TIME, "kvn_cfg_new: ERROR file null ptr\n");
        return nullptr;
    }
    auto handle = std::make_shared<kvn_cfg>();
    handle->file = std::make_unique<cfg>(path, lock);
    handle->read_error = handle->file->open(
        [&](FILE *in) { return kvn_cfg_read_text(*handle, clv_lex_buf_file_set_fp(in, path)); });
    return handle;
}

std::shared_ptr<kvn_cfg> kvn_cfg_open(const char *path, lock_mode lock)
{
    // Unlike kvn_cfg_new, this one never creates the file by way of a wrong path.
    if (clv_access(path) == (CLV_READ | CLV_WRITE))
        return kvn_cfg_new(path, lock);
    LogPrint(LOG_TIME, "kvn_cfg_open: ERROR open >%s< %s\n", path ? path : "",
             clv_exists(path) ? "no read or write access" : "file does not exist");
    return nullptr;
}

// A damaged text gives null, never the part of the tree that was read until then.
std::shared_ptr<kvn_cfg> kvn_cfg_from_mem(std::string_view text)
{
    auto handle = std::make_shared<kvn_cfg>();
    return kvn_cfg_read_text(*handle, clv_lex_buf_mem_new(text)) == KVN_CFG_OK ? handle : nullptr;
}

// Takes no lock and keeps no path: a look at the file as it is now, which cannot be written back.
std::shared_ptr<kvn_cfg> kvn_cfg_read(const char *path)
{
    const auto text = clv_read_file(path);
    return text ? kvn_cfg_from_mem(*text) : nullptr;
}

int kvn_cfg_write(kvn_cfg &cfg)
{
    return kvn_cfg_write_as(cfg, cfg.file ? cfg.file->path().c_str() : nullptr);
}

int kvn_cfg_write_as(kvn_cfg &cfg, const char *path)
{
    // Clears only the number in the handle. The cfg keeps its own error, and still refuses to
    // write after a failed open.
    cfg.read_error = 0;
    if (!cfg.file || !path)
        return CFG_NO_FILE;
    return cfg.file->write_as(path, [&](std::string &out) {
        // An exception becomes a failed writer, which cfg::write_as answers with CFG_NOT_WRITTEN
        // before it touches the file.
        try {
            out = kvn_cfg_write_text(cfg);
            return 0;
        } catch (const std::exception &error) {
            LogPrint(LOG_TIME, "kvn_cfg_write: ERROR >%s< %s\n", path, error.what());
            return 1;
        }
    });
}

std::string kvn_cfg_get_file(const kvn_cfg &cfg) { return cfg.file ? cfg.file->file() : ""; }

int32_t kvn_cfg_id_get_int(kvn_cfg_item &group, std::string_view id, int32_t otherwise, int *result)
{
    return id_get<int32_t>(group, id, KVN_CFG_TYP_INT, otherwise, result);
}

uint32_t kvn_cfg_id_get_uint(kvn_cfg_item &group, std::string_view id, uint32_t otherwise, int *result)
{
    return id_get<uint32_t>(group, id, KVN_CFG_TYP_UINT, otherwise, result);
}

int64_t kvn_cfg_id_get_int64(kvn_cfg_item &group, std::string_view id, int64_t otherwise, int *result)
{
    return id_get<int64_t>(group, id, KVN_CFG_TYP_INT64, otherwise, result);
}

uint64_t kvn_cfg_id_get_uint64(kvn_cfg_item &group, std::string_view id, uint64_t otherwise, int *result)
{
    return id_get<uint64_t>(group, id, KVN_CFG_TYP_UINT64, otherwise, result);
}

double kvn_cfg_id_get_double(kvn_cfg_item &group, std::string_view id, double otherwise, int *result)
{
    return id_get<double>(group, id, KVN_CFG_TYP_DOUBLE, otherwise, result);
}

std::string kvn_cfg_id_get_str(kvn_cfg_item &group, std::string_view id, const char *otherwise, int *result)
{
    return id_get<std::string>(group, id, KVN_CFG_TYP_STRING, text(otherwise), result);
}

std::string kvn_cfg_id_get_crypt(kvn_cfg_item &group, std::string_view id, const char *otherwise, int *result)
{
    return id_get<std::string>(group, id, KVN_CFG_TYP_CRYPT, text(otherwise), result);
}

// The answer is in the type of the item, not in a value. An item of another type gives `otherwise`
// with KVN_CFG_OK, and a missing one is created but stays void: the default is not stored.
bool kvn_cfg_id_get_enabled(kvn_cfg_item &group, std::string_view id, bool otherwise, int *result)
{
    const kvn_cfg_item *item = find(group, id, true);
    int code = item ? KVN_CFG_OK : no_item(group, id);
    if (result)
        *result = code;
    if (item && (item->type == KVN_CFG_TYP_ENABLE || item->type == KVN_CFG_TYP_DISABLE))
        return item->type == KVN_CFG_TYP_ENABLE;
    return otherwise;
}

// Points into the item, so it holds only until the item changes or goes. Null for an item of
// another type.
const kvn_cfg_lang_text *kvn_cfg_id_get_lang(kvn_cfg_item &group, std::string_view id)
{
    const kvn_cfg_item *item = find(group, id, true);
    return item ? std::get_if<kvn_cfg_lang_text>(&item->value) : nullptr;
}

int kvn_cfg_id_set_int(kvn_cfg_item &group, std::string_view id, int32_t value)
{
    return id_set(group, id, KVN_CFG_TYP_INT, value);
}

int kvn_cfg_id_set_uint(kvn_cfg_item &group, std::string_view id, uint32_t value)
{
    return id_set(group, id, KVN_CFG_TYP_UINT, value);
}

int kvn_cfg_id_set_int64(kvn_cfg_item &group, std::string_view id, int64_t value)
{
    return id_set(group, id, KVN_CFG_TYP_INT64, value);
}

int kvn_cfg_id_set_uint64(kvn_cfg_item &group, std::string_view id, uint64_t value)
{
    return id_set(group, id, KVN_CFG_TYP_UINT64, value);
}

int kvn_cfg_id_set_double(kvn_cfg_item &group, std::string_view id, double value)
{
    return id_set(group, id, KVN_CFG_TYP_DOUBLE, value);
}

int kvn_cfg_id_set_str(kvn_cfg_item &group, std::string_view id, const char *value)
{
    return id_set(group, id, KVN_CFG_TYP_STRING, text(value));
}

int kvn_cfg_id_set_crypt(kvn_cfg_item &group, std::string_view id, const char *value)
{
    return id_set(group, id, KVN_CFG_TYP_CRYPT, text(value));
}

int kvn_cfg_id_set_lang(kvn_cfg_item &group, std::string_view id, kvn_cfg_lang_text value)
{
    kvn_cfg_item *item = find(group, id, true);
    if (!item)
        return no_item(group, id);
    // No check of the type as in kvn_cfg_set: whatever the item was, it becomes a language text.
    item->clear();
    item->type = KVN_CFG_TYP_LANG;
    item->value = std::move(value);
    return KVN_CFG_OK;
}

std::string kvn_cfg_build_name(std::initializer_list<std::string_view> parts)
{
    std::string id;
    // `part` has to be a reference, because its address tells the first one, which gets no point
    // before it: "a" and "b" give "a.b".
    for (const std::string_view &part : parts)
        id.append(&part == parts.begin() ? "" : ".").append(part);
    return id;
}

kvn_cfg_item *kvn_cfg_search_item(kvn_cfg_item &group, std::string_view id) { return find(group, id, false); }
kvn_cfg_item *kvn_cfg_get_handle(kvn_cfg_item &group, std::string_view id) { return find(group, id, true); }

kvn_cfg_item *kvn_cfg_add_handle(kvn_cfg_item &group, std::string_view id, KVN_CFG_TYP type)
{
    // Looked up without creating first: an id that exists gives null, and its item is left as it
    // was.
    kvn_cfg_item *item = find(group, id, false) ? nullptr : find(group, id, true);
    if (item)
        item->type = type;
    return item;
}

kvn_cfg_item *kvn_cfg_get_add_group(kvn_cfg_item &group, std::string_view id)
{
    // An existing item is returned with the type it has, which need not be a group.
    kvn_cfg_item *item = find(group, id, false);
    return item ? item : kvn_cfg_add_handle(group, id, KVN_CFG_TYP_GROUP);
}

kvn_cfg_item *kvn_cfg_get_first_group(kvn_cfg_item &group)
{
    auto found = std::ranges::find_if(group.children(), [](const auto &item) {
        return !item->unlinked() && item->type == KVN_CFG_TYP_GROUP;
    });
    return found == group.children().end() ? nullptr : found->get();
}

int kvn_cfg_unlink_item_by_id(kvn_cfg_item &group, std::string_view id)
{
    kvn_cfg_item *item = find(group, id, false);
    if (!item)
        return KVN_CFG_NO_ITEM;
    // Unlinked items can still be among the children, which is why the walks in this file skip
    // them.
    item->unlink();
    return KVN_CFG_OK;
}

// Children are not copied: from a group comes an empty group of that name.
std::unique_ptr<kvn_cfg_item> kvn_cfg_dup_item(const kvn_cfg_item &item)
{
    auto copy = std::make_unique<kvn_cfg_item>(item.type, item.name());
    copy->value = item.value;
    copy->storage_class = item.storage_class;
    copy->access = item.access;
    return copy;
}

int kvn_cfg_set(kvn_cfg_item &item, KVN_CFG_TYP type, const value_type &value)
{
    // One way only: a crypt item refuses to be set as a plain string.
    bool becomes_crypt = item.type == KVN_CFG_TYP_STRING && type == KVN_CFG_TYP_CRYPT;
    if (item.type != type && item.type != KVN_CFG_TYP_VOID && !becomes_crypt && !both_int(item.type, type))
        return wrong_type(item, type);
    // The item follows the new type: an UINT set as INT with -1 is an INT from then on. INT and
    // INT64 do not mix.
    item.type = type;
    item.value = as_type(type, value);
    return KVN_CFG_OK;
}

int kvn_cfg_put(kvn_cfg_item &item, KVN_CFG_TYP type, const value_type &value)
{
    // As void, the item passes the check in kvn_cfg_set, so an INT can become a STRING here. A
    // group or crypt item keeps its type and refuses others.
    if (item.type != KVN_CFG_TYP_GROUP && item.type != KVN_CFG_TYP_CRYPT) // these are no such values
        item.type = KVN_CFG_TYP_VOID;
    return kvn_cfg_set(item, type, value);
}

int kvn_cfg_get(kvn_cfg_item &item, KVN_CFG_TYP type, value_type &out, const value_type &otherwise)
{
    // First of all, so that each early return, the one for a wrong type too, leaves the default in
    // `out`.
    out = otherwise;
    if (item.type == KVN_CFG_TYP_VOID)
        kvn_cfg_set(item, type, otherwise);
    // Comes before the check of types: an item without a value gives the default, whatever type is
    // asked for.
    if (item.value.index() == 0)
        return is_text(type) && otherwise.index() == 0 ? KVN_CFG_NO_VALUE : KVN_CFG_OK;
    if (item.type == KVN_CFG_TYP_LANG && (type == KVN_CFG_TYP_STRING || type == KVN_CFG_TYP_LANG)) {
        const auto &parts = std::get<kvn_cfg_lang_text>(item.value);
        // The text is looked up at each read, by its group and key. `out` gets a std::string even
        // when KVN_CFG_TYP_LANG was asked for.
        out = std::string(lang_get_string(parts.group.c_str(), parts.text.c_str()));
        return KVN_CFG_OK;
    }
    // Reading can thus change the item for good: once read as crypt, it gives a wrong type when
    // read as a string.
    if (item.type == KVN_CFG_TYP_STRING && type == KVN_CFG_TYP_CRYPT)
        item.type = KVN_CFG_TYP_CRYPT;
    if (item.type != type && !both_int(item.type, type) && !both_int64(item.type, type))
        return wrong_type(item, type);
    out = as_type(type, item.value);
    return KVN_CFG_OK;
}

void kvn_cfg_foreach(kvn_cfg_item &group, const kvn_cfg_visit &visit)
{
    // By number: the visitor may add items.
    for (size_t i = 0; i < group.children().size(); ++i) {
        kvn_cfg_item &item = *group.children()[i];
        if (item.unlinked())
            continue;
        // An item comes before its children, so those that the visitor adds to it are visited as
        // well.
        visit(item);
        kvn_cfg_foreach(item, visit);
    }
}

// Visits the direct children that are no groups. KVN_CFG_OK says that the group was found, not
// that it had any.
int kvn_cfg_var_foreach(kvn_cfg_item &group, std::string_view id, const kvn_cfg_visit &visit)
{
    return visit_children(group, id, false, visit);
}

int kvn_cfg_group_foreach(kvn_cfg_item &group, std::string_view id, const kvn_cfg_visit &visit)
{
    return visit_children(group, id, true, visit);
}

size_t kvn_cfg_group_count(kvn_cfg_item &group, std::string_view id)
{
    int result = 0;
    const kvn_cfg_item *found = find_group(group, id, result);
    // Counts values as well as groups, but not what lies deeper. A missing group counts 0, like an
    // empty one.
    return found ? static_cast<size_t>(std::ranges::count_if(
                       found->children(), [](const auto &item) { return !item->unlinked(); }))
                 : 0;
}
