#include "users/user_list.h"

#include "config/global_prop.h"
#include "config/kvn_cfg_merge.h"
#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/kvn_crypt.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <random>
#include <unordered_map>

namespace
{

constexpr char GROUP[] = "UserList", ENABLE[] = "enable";

user_record read_user(kvn_cfg_item &group, const user_record &otherwise)
{
    user_record user;
    user.name = group.name();
    user.enabled = kvn_cfg_id_get_int(group, "enabled", otherwise.enabled);
    user.fixed = kvn_cfg_id_get_int(group, "fixed", otherwise.fixed);
    user.mode = kvn_cfg_id_get_uint(group, "mode", otherwise.mode);
    user.passwd = kvn_cfg_id_get_str(group, "passwd", "");
    return user;
}

void write_user(kvn_cfg_item &group, const user_record &user, bool changed)
{
    const auto wanted = [&](const char *item) { return changed || !group.child(item); };
    if (wanted("enabled"))
        kvn_cfg_id_set_int(group, "enabled", user.enabled);
    if (wanted("mode"))
        kvn_cfg_id_set_uint(group, "mode", user.mode);
    if (changed)
        kvn_cfg_id_set_int(group, "fixed", user.fixed);
    if (changed && (!user.passwd.empty() || group.child("passwd")))
        kvn_cfg_id_set_str(group, "passwd", user.passwd.c_str());
}

} // namespace

const user_record *user_list::find(std::string_view name) const
{
    const auto found = std::ranges::find(users, name, &user_record::name);
    return found == users.end() ? nullptr : &*found;
}

bool user_list::locks_out() const
{
    return enable && std::ranges::none_of(users, [](const user_record &user) {
               return user.enabled && user.mode & MODE_SUPERVISOR;
           });
}

std::optional<user_list> user_list_read(const char *path, const user_record &otherwise)
{
    const auto file = kvn_cfg_read(path);
    if (!file)
        return {};
    user_list list;
    list.enable = kvn_cfg_id_get_int(file->root, kvn_cfg_build_name({GROUP, ENABLE}), 0);
    kvn_cfg_group_foreach(file->root, GROUP,
                          [&](kvn_cfg_item &group) { list.users.push_back(read_user(group, otherwise)); });
    return list;
}

int user_list_write(const char *path, const user_list &before, const user_list &now)
{
    if (write_protected(path)) // kvn_cfg_write would replace it
        return CFG_REFUSED;
    const auto file = kvn_cfg_new(path, LOCK_MODE_WRITE);
    if (file->read_error)
        return file->read_error;
    kvn_cfg_item *list = kvn_cfg_get_add_group(file->root, GROUP);
    if (!list)
        return CFG_NOT_READ;
    if (now.enable != before.enable || !list->child(ENABLE))
        kvn_cfg_id_set_int(*list, ENABLE, now.enable);

    std::unordered_map<std::string_view, const user_record *> old;
    for (const user_record &user : before.users)
        old[user.name] = &user;
    // Names are looked up as they are: as an id, "anna.smith" would be a group in a group.
    for (const user_record &user : now.users) {
        const auto known = old.find(user.name);
        const bool is_new = known == old.end();
        kvn_cfg_item *group = list->child(user.name);
        if (!group && is_new)
            group = &list->append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_GROUP, user.name));
        if (group) // else somebody has deleted him meanwhile
            write_user(*group, user, is_new || *known->second != user);
        if (!is_new)
            old.erase(known);
    }
    for (const auto &[name, user] : old)
        if (kvn_cfg_item *group = list->child(name))
            group->unlink();
    return kvn_cfg_write(*file);
}

int user_list_create(const char *path)
{
    const auto file = kvn_cfg_new(path, LOCK_MODE_NONE);
    if (file->read_error)
        return file->read_error;
    const auto first = kvn_cfg_from_mem(R"(group "UserList" {
        group "SuperVisor" { int enabled 1 int fixed 1 int mode 1 string passwd "" }
    })");
    kvn_cfg_merge(first->root, file->root);
    return kvn_cfg_write(*file);
}

bool user_name_is_free(const user_list &list, const std::string &name)
{
    return name != ENABLE && !list.find(name); // the switch lies beside the users
}

bool user_password_fits(const user_record &user, std::string_view password)
{
    return user.passwd.empty() || kvn_crypt(password, user.passwd) == user.passwd;
}

std::string user_password_hash(std::string_view password)
{
    std::string salt = kvn_env_cfg_get_str("KvnProperties.PasswordSalt", "");
    if (salt.empty()) {
        static constexpr std::string_view SALTS =
            "./0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
        std::random_device random;
        salt = {SALTS[random() % SALTS.size()], SALTS[random() % SALTS.size()]};
    }
    return kvn_crypt(password, salt);
}

bool user_login_is_off(const char *path)
{
    return global_prop.debug_flags & DEBUG_NO_LOGIN && clv_access(path) == (CLV_READ | CLV_WRITE);
}
