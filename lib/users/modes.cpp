/*
 * Decides whether the current user holds a right, by comparing the mask of the right in the modes
 * list with the group bits of the user. The list is opened by the first question, which also sets
 * the login back to nobody, so a login opens it beforehand. Two switches can grant everything
 * without a look at the masks, one for this program and one for the installation. At the end, a
 * table ties command signals to rights, which serves both the check of a single signal and the
 * report to the windows.
 */
#include "users/modes.h"

#include "commands/errand.h"
#include "commands/signal_hook.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <algorithm>
#include <glib.h>
#include <iterator>
#include <mutex>
#include <utility>

namespace
{
// The mutex covers only the mode and the user. The list and the two switches are read and written
// without it, so changing them is no matter for other threads. A null list means that it is not
// open or could not be read.
struct {
    bool user_management = true; // of this program
    bool enable_modes = false;   // users are managed in this installation
    std::shared_ptr<kvn_cfg> list;

    std::mutex mutex; // guards what follows
    uint32_t mode = MODE_NOBODY;
    std::string user = "None";
} modes;

// What every question does first. False: there is no modes list, and nobody has any right.
bool have_list()
{
    // A list that could not be read stays null, so the next question tries again.
    if (!modes.list)
        modes_init();
    return modes.list != nullptr;
}

uint32_t get_mask(const char *right)
{
    const std::string id = clv_strdup_printf("UserMode.%s.mask", right);
    // An unlisted right belongs to the groups of whoever asks for it first. Nobody is no such group: it would
    // be refused to everybody from then on.
    const uint32_t mode = modes_get_mode();
    // Looks without reading, because reading with a default would enter the right. For example, if
    // an operator (4) is the first to ask for an unlisted right, its mask becomes 4, and an
    // officer (2) is refused afterwards, as 4 & 2 is 0.
    if (!mode && !kvn_cfg_search_item(modes.list->root, id))
        return 0;
    return kvn_cfg_id_get_uint(modes.list->root, id, mode);
}
// Asked anew each time: the rights are read before the program opens its settings.
bool may_log_in_for_one_action()
{
    return !is_unattended() && kvn_env_cfg_get_int("KvnProperties.ModesCheckLogin", 0);
}
} // namespace

void modes_enable_user_management(bool on) { modes.user_management = on; }

void modes_reinit()
{
    if (!modes.user_management)
        return;
    const std::string &file = KVN_ENV.file_dst_modes_list;
    // The old list is given up even if the new one cannot be read: rights from before do not live
    // on beside a damaged file.
    modes.list = kvn_cfg_read(file.c_str()); // who may not change the rights has them all the same
    if (!modes.list)
        LogPrint(LOG_TIME, "modes_reinit: ERROR: can't read >%s<: nobody has any right\n", file.c_str());
}

void modes_init()
{
    // An open list is left alone, and so is the login; only a real opening resets it below.
    if (modes.list)
        return;
    modes_reinit();
    if (!modes.user_management)
        return;
    {
        std::lock_guard lock(modes.mutex);
        modes.mode = MODE_NOBODY;
        modes.user = "None";
    }
    modes_init_user_check();
}

// A readable file decides by its switch, which counts as off if it is not there. Without any file
// the value stays as it was, which is off at the start.
void modes_init_user_check()
{
    if (!modes.user_management)
        return;
    const std::string &file = KVN_ENV.file_dst_user_list;
    if (const auto users = kvn_cfg_read(file.c_str())) {
        modes.enable_modes = kvn_cfg_id_get_int(users->root, "UserList.enable", 0);
    } else if (clv_exists(file.c_str())) {
        modes.enable_modes = true; // nobody gains a right by a damaged file
        LogPrint(LOG_TIME, "modes_init_user_check: ERROR: can't read >%s<\n", file.c_str());
    }
}

// The next question opens the list again through modes_init and thereby logs out. Where the login
// has to survive, modes_reinit is the one to call.
void modes_deinit() { modes.list = nullptr; }

// The order of the tests matters. The list is opened before `enable_modes` is looked at, since
// opening it is what reads that switch, and a missing list refuses even where users are not
// managed. After that one common group is enough: a mask of 6 and an operator (4) give 4, which
// grants the right.
uint32_t modes_check(const char *right)
{
    if (!modes.user_management)
        return 1;
    if (!have_list())
        return 0;
    if (!modes.enable_modes)
        return 1;
    if (!right)
        return modes_is_supervisor();
    if (!(get_mask(right) & modes_get_mode())) {
        LogPrint(LOG_TIME, "modes_check: >%s< refused to >%s<\n", right, modes_get_user().c_str());
        return 0;
    }
    const std::string flags = clv_strdup_printf("UserMode.%s.flags", right);
    // At least 1, because flags stored as 0 would look like a refusal to the caller.
    return std::max(1u, kvn_cfg_id_get_uint(modes.list->root, flags, 1));
}

bool modes_check_login(const char *right)
{
    const uint32_t granted = modes_check(right);
    // A login is offered only for a named right that an open list refuses. A null right, a missing
    // list or a setting that is off leaves the first answer standing.
    if (granted || !right || !modes.list || !may_log_in_for_one_action())
        return granted;
    signal_hook_send("signal-kvn-login-temp", "0x00000002", SIGNAL_FROM_PROGRAM); // 2: may be cancelled
    // Asked afresh with whoever is logged in now; after a cancelled login the mode is unchanged
    // and the refusal comes again.
    return modes_check(right);
}

bool modes_mode_exist(const char *right)
{
    if (!modes.user_management)
        return true;
    const std::string id = clv_strdup_printf("UserMode.%s.mask", right);
    // Searched before it is read, since reading an unlisted right with the default 0 would enter
    // it with a mask that nobody matches. A listed mask of 0 counts as not existing.
    return have_list() && kvn_cfg_search_item(modes.list->root, id) &&
           kvn_cfg_id_get_uint(modes.list->root, id, 0);
}

bool modes_is_supervisor()
{
    if (!modes.user_management)
        return true;
    // Called for its effect: opening the list resets the mode, so the mode must be read after it.
    have_list();
    return modes_get_mode() & MODE_SUPERVISOR;
}

uint32_t modes_get_mode()
{
    std::lock_guard lock(modes.mutex);
    return modes.mode;
}

uint32_t modes_set_mode(uint32_t mode)
{
    have_list(); // opening it later would log out
    LogPrint(LOG_TIME, "modes_set_mode: %08x\n", mode);
    std::lock_guard lock(modes.mutex);
    return std::exchange(modes.mode, mode);
}

std::string modes_get_user()
{
    std::lock_guard lock(modes.mutex);
    // The copy is made while the lock is held, so the caller keeps a string that a later login
    // cannot change.
    return modes.user;
}

void modes_set_user(const char *name)
{
    have_list();
    std::lock_guard lock(modes.mutex);
    modes.user = name ? name : g_get_user_name();
}

bool modes_check_enabled() { return modes.enable_modes; }

void modes_set_enable_modes(bool on) { modes.enable_modes = on; }

modes_guard::modes_guard() : mode_(modes_get_mode()), user_(modes_get_user()) {}

modes_guard::~modes_guard()
{
    // Without a login in between there is nothing to put back, and no line is logged.
    if (modes_get_mode() != mode_)
        modes_set_mode(mode_);
    modes_set_user(user_.c_str());
}

namespace
{
// A right may have several signals, but a signal belongs in one row only, as the lookup stops at
// the first match. Set `asks` only where the receiver of the signal calls modes_check_login
// itself, because such a signal may get through without the right.
constexpr struct {
    const char *right, *signal;
    bool asks = false; // for a login, with modes_check_login
} COMMANDS[] = {
    {"SaveAsTemplate", "signal-kvn-job-create-template"},
    {"signal-kvn-job-create", "signal-kvn-job-create"},
    {"signal-kvn-job-create", "signal-kvn-job-create-with-template"},
    {"signal-kvn-job-create", "signal-kvn-job-create-quick"},
    {"signal-kvn-job-edit", "signal-kvn-job-edit"},
    {"DeleteJob", "signal-kvn-job-delete"},
    {"DeleteJob", "signal-kvn-job-browser-delete"},
    {"Scanner", "signal-kvn-scanner-select"},
    {"Scanner", "signal-kvn-setup-scanner"}, // it also changes the list that all have in common
    {"Scanner", "signal-pad-setup-scanner"},
    {"Scanner", "signal-tool-setup-scanner"},
    {"Hotkeys", "signal-hotkey-edit"},
    {"Hotkeys", "signal-tool-edit-hotkey"},
    {"EnableFinalize", "signal-kvn-finalize", true},
    {"EnableFinalize", "signal-kvn-finalize-merge", true},
    {"EnableFinalize", "signal-kvn-finalize-and-delete", true},
    {"EnableFinalize", "signal-kvn-finalize-marked", true},
    {"EnableFinalize", "signal-kvn-finalize-marked-normal", true},
    {"EnableFinalize", "signal-kvn-finalize-without-placeholder", true},
    {"EnableFinalize", "signal-kvn-finalize-without-place-holder", true},
    {"EnableParameterBox", "signal-kvn-settings"},
    {"ChangeTemplate", "signal-kvn-save-template-settings"},
    {"ChangeTemplate", "signal-kvn-load-template-settings"},
    {"ChangeTemplate", "signal-script-set-templ", true},
};
} // namespace

bool modes_may_send(const std::string &signal)
{
    const auto row = std::ranges::find(COMMANDS, signal, [](const auto &each) { return each.signal; });
    if (row != std::end(COMMANDS))
        return modes_check(row->right) || (row->asks && may_log_in_for_one_action());
    // A signal outside the table is free unless the list has a mask for its own name. Existence is
    // asked first, as modes_check would enter an unlisted name for the groups of the current user.
    return !modes_mode_exist(signal.c_str()) || modes_check(signal.c_str());
}

void modes_user_changed(const std::function<void(const char *signal, bool sensitive)> &set_sensitive)
{
    // With management off nothing is reported, and the windows keep their commands as they are.
    if (modes.user_management)
        for (const auto &command : COMMANDS)
            set_sensitive(command.signal, modes_may_send(command.signal));
}
