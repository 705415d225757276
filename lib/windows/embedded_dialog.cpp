#include "windows/embedded_dialog.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "scanner/drx_par_str.h"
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

// Destroys the dialog on the GUI thread, if it is still there.
void close_later(GtkWidget *dialog)
{
    gui_post([held = hold_widget(dialog)] { gtk_widget_destroy(held.get()); });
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

std::optional<std::string> DialogRun(const char *message, const char *defaults, const char *definition,
                                     const char *check, const char *layout, const char *translation,
                                     const std::stop_token &stop)
{
    std::optional<std::string> result;
    const auto run = [&] {
        GtkWidget *dialog = clv_dialog_parbox_new();
        const widget_hold held = hold_widget(dialog);
        clv_dialog_parbox_set(dialog, definition, layout, check, translation);
        clv_dialog_parbox_set_msg_par_str(dialog, message);
        clv_dialog_parbox_set_msg_def_str(dialog, defaults);
        {
            const std::stop_callback at_stop(stop, [dialog] { close_later(dialog); });
            if (clv_dialog_run_with_toplevel(dialog, parent, false) == 0)
                result = clv_dialog_parbox_get_msg_str(dialog);
        }
        gtk_widget_destroy(dialog);
    };
    if (g_main_context_is_owner(nullptr)) {
        run();
    } else if (const turn mine(stop); mine) {
        gui_call(
            [&] {
                if (parent)
                    run();
                else
                    LogPrint(LOG_TIME, "DialogRun: ERROR: there is no window for a script's dialog\n");
            },
            stop);
    }
    return result;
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
