#include "windows/embedded_dialog.h"

#include "dialog/clv_ask.h"
#include "dialog/destroy_from_thread.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "parameters/drx_par_str.h"
#include "platform/errand.h"
#include "platform/gui_call.h"
#include "windows/clv_dialog_parbox.h"

#include <condition_variable>
#include <cstdlib>
#include <mutex>

namespace
{

GtkWidget *parent; // null: none

// One dialog at a time. A second one would cover the first while somebody fills that in, and its script would
// then wait for both.
class turn
{
public:
    explicit turn(const std::stop_token &stop)
    {
        std::unique_lock lock(mutex);
        has_it_ = changed.wait(lock, stop, [] { return !taken; });
        taken |= has_it_;
    }
    ~turn()
    {
        if (!has_it_)
            return;
        std::lock_guard lock(mutex);
        taken = false;
        changed.notify_one();
    }
    turn(const turn &) = delete;
    turn &operator=(const turn &) = delete;
    explicit operator bool() const { return has_it_; }

private:
    static inline std::mutex mutex;
    static inline std::condition_variable_any changed;
    static inline bool taken = false;
    bool has_it_;
};

// In its turn and on the GUI thread, where `work` finds the window. False: there is none, or a stop came
// first.
bool run_in_turn(const std::function<void()> &work, const std::stop_token &stop)
{
    if (g_main_context_is_owner(nullptr)) {
        work();
        return true;
    }
    const turn mine(stop);
    bool done = false;
    const auto run = [&] {
        if (parent)
            work();
        else
            LogPrint(LOG_TIME, "ERROR: there is no window for a script's dialog\n");
        done = parent;
    };
    return mine && gui_call(run, stop) && done;
}

} // namespace

int embedded_dialog_init(GtkWidget *window)
{
    if (parent)
        return 1;
    parent = window;
    return 0;
}

void embedded_dialog_deinit() { parent = nullptr; }

GtkWidget *embedded_dialog_window() { return parent; }

std::optional<std::string> DialogRun(const char *message, const char *defaults, const char *definition,
                                     const char *check, const char *layout, const char *translation,
                                     const std::stop_token &stop)
{
    std::optional<std::string> result;
    const auto run = [&] {
        GtkWidget *dialog = clv_dialog_parbox_new();
        clv_dialog_parbox_set(dialog, definition, layout, check, translation);
        clv_dialog_parbox_set_msg_par_str(dialog, message);
        clv_dialog_parbox_set_msg_def_str(dialog, defaults);
        {
            const std::stop_callback at_stop(stop, [dialog] { destroy_from_thread(dialog); });
            if (clv_dialog_run_with_toplevel(dialog, parent, false) == 0)
                result = clv_dialog_parbox_get_msg_str(dialog);
        }
        gtk_widget_destroy(dialog);
    };
    run_in_turn(run, stop);
    return result;
}

int KvnMsgBox(const char *text, const std::stop_token &stop)
{
    const auto show = [&] {
        const errand_turn somebody(nullptr); // such as "Put the paper in": the next step counts on it
        clv_status_msg(parent, nullptr, text, {.stop = stop});
    };
    return !run_in_turn(show, stop);
}

std::optional<std::string> DialogRetGetStr(const char *result, const char *key)
{
    drx_par_list_entry pair;
    while (result && drx_par_str_get_next(result, pair, '&', '='))
        if (clv_str_same(pair.name, key))
            return pair.value;
    return {};
}

int DialogRetGetInt(const char *result, const char *key)
{
    return atoi(DialogRetGetStr(result, key).value_or("").c_str());
}

std::string DialogSet(const char *settings, const char *changes)
{
    return drx_par_str_merge_par_str(settings, changes);
}
