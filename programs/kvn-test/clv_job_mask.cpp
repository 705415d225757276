/*
 * Joins a view, a status line below it and a scan engine in one widget. The signal
 * "signal-job-mask-scan" leads to scan(), which only starts the engine; what the engine delivers
 * reaches the view and the status line through scan_view_follow(), set up once in the constructor.
 * The setters for directory, host and proxy just store their values, and the next scan() picks
 * them up.
 */
#include "clv_job_mask.h"

#include "config/kvn_env.h"
#include "foundation/log.h"
#include "scan/scan_message.h"
#include "scan/scan_request.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"
#include "view/clv_view.h"
#include "view/scan_view.h"

namespace
{

struct clv_job_mask {
    explicit clv_job_mask(GtkWidget *its_self);
    void build_view();
    void listen(const char *group);
    void scan();

    GtkWidget *const self;
    GtkWidget *view, *status;
    std::string directory = KVN_ENV.path_drx_tmp, host, proxy;
    std::unique_ptr<drx_scan_engine> engine; // ends with the window
};

clv_job_mask::clv_job_mask(GtkWidget *its_self)
    : self(its_self),
      view(clv_view_new("ClvViewJobMask")),
      status(clv_status_new()),
      engine(drx_scan_new(nullptr, nullptr))
{
    gtk_box_pack_start(GTK_BOX(self), view, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), status, FALSE, TRUE, 0);
    clv_status_set_app(status, STATUS_APP_KVN);
    build_view();
    gtk_widget_show(view);
    gtk_widget_show(status);
    // At first the view's own group is heard, until clv_job_mask_set_signal_group() replaces it.
    listen(clv_view_get_signal_group(view));

    scan_view_follow(*engine, view, status);
    // The engine ends on "destroy", before the members do; scan() checks for null because a signal
    // may still come after that.
    on_signal(self, "destroy", [this] { engine = nullptr; });
}

void clv_job_mask::build_view()
{
    clv_view_set_app(view, APP_KVN);
    clv_view_set_policy(view, VIEW_SAYS_IMAGE);
    clv_view_set_display_preview(view, false);
    // The view gives up its own status line, and its messages go to the shared one below through
    // the function set at the end.
    clv_view_status_del(view);
    for (const view_script script :
         {VIEW_SCRIPT_LEFT, VIEW_SCRIPT_TOP, VIEW_SCRIPT_MENU, VIEW_SCRIPT_TOOL_BOX})
        clv_view_set_kvn_script(view, script, view_script_text(script).c_str());
    clv_view_var_box_set_open(view, 3, true);
    clv_view_set_status_func(
        view, [this](const char *text, uint32_t flags) { return clv_status_put(status, text, flags); });
}

void clv_job_mask::listen(const char *group)
{
    // The old listener goes first, so that a change of group leaves one and not two, and a null
    // group leaves none.
    kvn_script_signal_rem(self, "signal-job-mask-scan");
    if (group)
        kvn_script_signal_listen(self, {{"signal-job-mask-scan", ACTIVE_SCAN_TOOL, [this] { scan(); }}},
                                 {.group = group});
}

void clv_job_mask::scan()
{
    if (!engine)
        return;
    const int result = scan_start(*engine, {.host = host,
                                            .proxy = proxy,
                                            .mode = DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_PROGRESS,
                                            .directory = directory,
                                            .prefix = "job-mask-",
                                            .first_number = 0,
                                            .activity = ACTIVE_SCAN_TOOL});
    // A scan that is already running is only logged; any other refusal is put into the status line
    // for the user.
    if (result == DRX_SCAN_RUNNING)
        return LogPrint(LOG_TIME, "clv_job_mask: scan active\n"), void();
    if (result != DRX_SCAN_OK) {
        const scan_message refused = scan_message_refused(result);
        clv_status_put(status, refused.text.c_str(), refused.flags);
    }
}

clv_job_mask &self_of(GtkWidget *mask) { return members<clv_job_mask>(mask); }

} // namespace

GType clv_job_mask_get_type()
{
    static const GType type = widget_class<clv_job_mask>("ClvJobMask", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_job_mask_new() { return widget_new(clv_job_mask_get_type()); }

void clv_job_mask_set_tmp(GtkWidget *mask, const char *directory)
{
    self_of(mask).directory = directory ? directory : KVN_ENV.path_drx_tmp;
}

void clv_job_mask_set_scanner(GtkWidget *mask, const char *host, const char *proxy)
{
    // A std::string must not be assigned a null pointer, so null becomes an empty text.
    self_of(mask).host = host ? host : "";
    self_of(mask).proxy = proxy ? proxy : "";
}

void clv_job_mask_set_signal_group(GtkWidget *mask, const char *group) { self_of(mask).listen(group); }

GtkWidget *clv_job_mask_get_view(GtkWidget *mask) { return self_of(mask).view; }
