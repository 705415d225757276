/*
 * Connects a scan engine to the widgets that show its run: messages go to the status widget, and
 * finished files go to a view. The callbacks keep plain widget pointers, so both widgets have to
 * outlive the engine's last call.
 */
#include "view/scan_view.h"

#include "dialog/clv_status.h"
#include "scan/scan_message.h"
#include "view/clv_view.h"

void scan_view_follow(drx_scan_engine &engine, GtkWidget *view, GtkWidget *status)
{
    scan_message_follow(engine, [status](const scan_message &message) {
        clv_status_put(status, message.text.c_str(), message.flags, message.stop);
    });
    scan_pictures_follow(engine, [view](const drx_scan_engine &) { return view; });
}

void scan_pictures_follow(drx_scan_engine &engine,
                          std::function<GtkWidget *(const drx_scan_engine &now)> view)
{
    const struct {
        int type;
        void (*put)(GtkWidget *view, view_put_struct put);
        drx_scan_file drx_scan_engine::*file;
    } PICTURES[] = {{DRX_AFTER_PREVIEW_FUNC, clv_view_put_preview, &drx_scan_engine::preview},
                    {DRX_AFTER_IMAGE_FUNC, clv_view_put_image, &drx_scan_engine::image}};
    // Each callback gets its own copy of `view`, and `put` and `file` are copied too, because the
    // table ends when this function returns.
    for (const auto &[type, put, file] : PICTURES)
        drx_scan_set_callback(engine, type, [view, put = put, file = file](drx_scan_engine &now) {
            if (GtkWidget *const place = view(now)) // the next run may give its files the same names
                put(place, {.file = (now.*file).path, .force = true});
            return 0;
        });
}
