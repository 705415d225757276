/*
 * Turns the user list file into records and back, and answers the questions about names, passwords
 * and lockout that go with it. Writing takes the list as it was read and as it is now, and carries
 * only the difference into a freshly read file. All checks work on that copy in memory, so each
 * early return leaves the file untouched.
 */
#include "users/user_list.h"

#include "config/cfg.h"
#include "config/global_prop.h"
#include "config/kvn_cfg_merge.h"
#include "foundation/clv_file.h"
#include "foundation/kvn_crypt.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace
{

constexpr char GROUP[] = "UserList", ENABLE[] = "enable";

// `otherwise` fills in what the group does not say, except for the password: a missing one is read
// as empty and never borrowed.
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

// Only what was changed: the rest may be newer in the file. `before` is null for a new user.
void write_user(kvn_cfg_item &group, const user_record *before, const user_record &now)
{
    // Takes a pointer to a member, so one test serves every field. Without `before` each field
    // counts as changed, and a new user is written with all of them.
    const auto changed = [&](auto member) { return !before || before->*member != now.*member; };
    if (changed(&user_record::enabled))
        kvn_cfg_id_set_int(group, "enabled", now.enabled);
    if (changed(&user_record::fixed))
        kvn_cfg_id_set_int(group, "fixed", now.fixed);
    if (changed(&user_record::mode))
        kvn_cfg_id_set_uint(group, "mode", now.mode);
    // For a known user, removing the password is a change and writes an empty string; a new user
    // without one gets no item at all.
    if (before ? changed(&user_record::passwd) : !now.passwd.empty())
        kvn_cfg_id_set_str(group, "passwd", now.passwd.c_str());
}

// Of the "UserList" group. What it reads and does not find is in the file from the next write on.
bool locks_out(kvn_cfg_item &group)
{
    // Only the two fields that user_list::locks_out looks at are filled. A user without a mode in
    // the file counts as an operator, hence not as a supervisor who could get in.
    user_list list{.enable = kvn_cfg_id_get_int(group, ENABLE, 0) != 0};
    kvn_cfg_group_foreach(group, "", [&](kvn_cfg_item &user) {
        list.users.push_back({.enabled = kvn_cfg_id_get_int(user, "enabled", 0) != 0,
                              .mode = kvn_cfg_id_get_uint(user, "mode", MODE_OPERATOR)});
    });
    return list.locks_out();
}

} // namespace

// Names must match exactly. The pointer leads into `users` and is no longer valid once that vector
// is changed.
const user_record *user_list::find(std::string_view name) const
{
    const auto found = std::ranges::find(users, name, &user_record::name);
    return found == users.end() ? nullptr : &*found;
}

bool user_list::locks_out() const
{
    // An empty list with the switch on locks out as well. The mode is tested by its bit, so a
    // supervisor who is also an officer (3) counts.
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
        return now == before ? CFG_OK : CFG_REFUSED;
    const auto file = kvn_cfg_new(path, LOCK_MODE_WRITE);
    if (file->read_error)
        return file->read_error;
    kvn_cfg_item *list = kvn_cfg_get_add_group(file->root, GROUP);
    if (!list)
        return CFG_NOT_READ;
    // Noted before anything is changed, so that a list which locks everybody out already can still
    // be edited and saved.
    const bool locked_out = locks_out(*list);
    if (now.enable != before.enable)
        kvn_cfg_id_set_int(*list, ENABLE, now.enable);

    // The keys are views of the names in `before`, and those in `stay` of the names in `now`; both
    // lists outlive them, as neither is changed here.
    std::unordered_map<std::string_view, const user_record *> old;
    for (const user_record &user : before.users)
        old[user.name] = &user;
    std::unordered_set<std::string_view> stay;
    // Names are looked up as they are: as an id, "anna.smith" would be a group in a group.
    for (const user_record &user : now.users) {
        stay.insert(user.name);
        const auto known = old.find(user.name);
        kvn_cfg_item *group = list->child(user.name);
        if (known != old.end()) {
            if (group) // else somebody has deleted him meanwhile
                write_user(*group, known->second, user);
        } else if (group) {
            return USER_LIST_NAME_TAKEN;
        } else {
            group = &list->append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_GROUP, user.name));
            write_user(*group, nullptr, user);
        }
    }
    // Removes who was there when the list was read and is gone now. A user whom others have added
    // since is in neither list and stays. A renamed user is removed here under the old name, after
    // the new one was appended above.
    for (const user_record &user : before.users)
        if (kvn_cfg_item *group = stay.contains(user.name) ? nullptr : list->child(user.name))
            group->unlink();
    // Checked on the merged result, since two harmless edits can add up: one disables a supervisor
    // here while somebody else has deleted the other one.
    if (!locked_out && locks_out(*list))
        return USER_LIST_LOCKS_OUT;
    return kvn_cfg_write(*file);
}

int user_list_create(const char *path)
{
    const auto file = kvn_cfg_new(path, LOCK_MODE_NONE);
    if (file->read_error)
        return file->read_error;
    // The switch is not among these items, so in a new file users are not managed until somebody
    // turns it on. Mode 1 is MODE_SUPERVISOR, which gives that step a user who can log in.
    const auto first = kvn_cfg_from_mem(R"(group "UserList" {
        group "SuperVisor" { int enabled 1 int fixed 1 int mode 1 string passwd "" }
    })");
    kvn_cfg_merge(first->root, file->root);
    return kvn_cfg_write(*file);
}

bool user_name_is_free(const user_list &list, const std::string &name)
{
    // A user called "enable" would share its name with the switch in the same group, and a lookup
    // by name could not tell them apart.
    return name != ENABLE && !list.find(name); // the switch lies beside the users
}

bool user_password_fits(const user_record &user, std::string_view password)
{
    return user.passwd.empty() || password_fits(std::string(password), user.passwd);
}

bool user_login_is_off(const char *path)
{
    // Needs the debug flag and both kinds of access at once; being able to read the list is not
    // enough.
    return global_prop.debug_flags & DEBUG_NO_LOGIN && clv_access(path) == (CLV_READ | CLV_WRITE);
}
