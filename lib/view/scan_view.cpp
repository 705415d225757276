#include "view/scan_view.h"

#include "dialog/clv_status.h"
#include "scan/scan_message.h"
#include "view/clv_view.h"

void scan_view_follow(drx_scan_engine &engine, GtkWidget *view, GtkWidget *status)
{
    scan_message_follow(engine, [status](const scan_message &message) {
        clv_status_put(status, message.text.c_str(), message.flags, message.stop);
    });
    // The next run may give its files the same names.
    drx_scan_set_callback(engine, DRX_AFTER_PREVIEW_FUNC, [view](drx_scan_engine &now) {
        clv_view_put_preview(view, {.file = now.preview.path, .force = true});
        return 0;
    });
    drx_scan_set_callback(engine, DRX_AFTER_IMAGE_FUNC, [view](drx_scan_engine &now) {
        clv_view_put_image(view, {.file = now.image.path, .force = true});
        return 0;
    });
}
