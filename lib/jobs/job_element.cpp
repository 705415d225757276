#include "dialog/clv_dialog.h"
#include "jobs/clv_job.h"
#include "platform/gui_call.h"
#include "script/elements.h"

// The job window as an element of layout scripts.

namespace
{

GtkWidget *clv_job_script(kvn_script &script, kvn_script_item &item, GtkWidget *)
{
    if (!kvn_script_get_str(item, "signal_setup")) {
        kvn_script_printf_error(script, "ERROR: clv_job_script: signal_setup not defined");
        return nullptr;
    }
    if (!kvn_script_var_check(script, "kvn-job-t", kvn_script_get_str(item, "var_kvn_job", "")) ||
        !kvn_script_var_check(script, "drx-par-t", kvn_script_get_str(item, "var_drx_par", ""))) {
        kvn_script_printf_error(script, "ERROR: clv_job_script: near line %s", item.position.c_str());
        return nullptr;
    }
    GtkWidget *const window = clv_job_new();
    item.set_widget(window);
    script.own_window = true;
    // Whoever shows the layout shows this window too. Its buttons end a run of the dialog, so it needs one.
    on_signal(window, "show", [window] {
        gui_post(unless_gone(window, [window] {
            clv_dialog_run(window);
            gtk_widget_destroy(window);
        }));
    });
    return window;
}

} // namespace

std::span<const kvn_script_element> scr_job_elements()
{
    static constexpr kvn_script_element rows[] = {{"job", clv_job_script}};
    return rows;
}
