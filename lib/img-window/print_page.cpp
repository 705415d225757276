/*
 * Prints one image file on one sheet through GTK's print dialog, at its real size or reduced to
 * fit the paper. print_page loads the picture and starts the operation, draw paints it when GTK
 * asks for the page, and end keeps the chosen printer settings and reports the outcome. A
 * print_order carries what these steps share and lives as long as the operation's "done" handler.
 */
#include "img-window/print_page.h"

#include "config/kvn_env.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "image/clv_img_load.h"
#include "platform/gui_call.h"

#include <algorithm>

namespace
{

cairo_surface_t *surface_of(const clv_img &picture)
{
    cairo_surface_t *const surface =
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, picture.width, picture.height);
    // Cairo wants a flush before its pixels are written directly and mark_dirty afterwards, or it
    // may go on with old contents.
    cairo_surface_flush(surface);
    unsigned char *const pixels = cairo_image_surface_get_data(surface); // null: cairo paints nothing then
    const int stride = cairo_image_surface_get_stride(surface), bytes = picture.bytes_per_pixel();
    for (int y = 0; pixels && y < picture.height; ++y) {
        // Widened before multiplying: a stride of 112000 bytes times row 20000 is 2240000000, too
        // much for an int.
        auto *const to = reinterpret_cast<uint32_t *>(pixels + ptrdiff_t{stride} * y);
        const uint8_t *from = picture.row(y);
        for (int x = 0; x < picture.width; ++x, from += bytes) // one byte stands for all three
            to[x] = uint32_t{from[0]} << 16 | uint32_t{from[bytes / 2]} << 8 | from[bytes - 1];
    }
    cairo_surface_mark_dirty(surface);
    return surface;
}

void draw(GtkPrintContext *paper, const clv_img &picture)
{
    // A resolution below 1 counts as 1, which avoids dividing by 0. The paper is measured in
    // inches, the unit set in print_page: 3000 pixels at 300 dpi are 10 inches, so on a width of 8
    // the scale is 0.8. The limit of 1.0 keeps small pictures from being enlarged.
    const double x_dpi = std::max(picture.x_resolution, 1), y_dpi = std::max(picture.y_resolution, 1),
                 scale = std::min({1.0, gtk_print_context_get_width(paper) / (picture.width / x_dpi),
                                   gtk_print_context_get_height(paper) / (picture.height / y_dpi)});
    cairo_t *const cairo = gtk_print_context_get_cairo_context(paper);
    cairo_surface_t *const surface = surface_of(picture);
    // Turns pixels into inches, for each axis by its own resolution, so scans with unequal ones
    // keep their shape.
    cairo_scale(cairo, scale / x_dpi, scale / y_dpi);
    cairo_set_source_surface(cairo, surface, 0, 0);
    cairo_paint(cairo);
    // Gives up only this reference; the cairo context holds its own while it needs the surface.
    cairo_surface_destroy(surface);
}

// Of one page, until it is printed.
struct print_order {
    std::shared_ptr<const clv_img> picture;
    std::string settings_file;
    std::function<void(const std::string &error)> done;
};

void end(GtkPrintOperation *operation, GtkPrintOperationResult result, print_order *order)
{
    // Only a print that was confirmed changes the stored settings. A cancelled one leaves them,
    // and done gets an empty text as after success.
    if (result == GTK_PRINT_OPERATION_RESULT_APPLY)
        gtk_print_settings_to_file(gtk_print_operation_get_print_settings(operation),
                                   order->settings_file.c_str(), nullptr);
    std::string why;
    if (result == GTK_PRINT_OPERATION_RESULT_ERROR) {
        g_autoptr(GError) error = nullptr;
        gtk_print_operation_get_error(operation, &error);
        why = error ? error->message : lang_get_string("img_mng", "The image cannot be printed.");
    }
    // done is copied, because the unref can free the operation and with it the order, before done
    // is called.
    gui_post([operation, why, done = order->done] { // GTK still uses it
        g_object_unref(operation);
        done(why);
    });
}

} // namespace

void print_page(GtkWidget *parent, const std::string &file, const std::string &name,
                std::function<void(const std::string &error)> done)
{
    const clv_img_load_result loaded = clv_load_image(file.c_str());
    // Here done is called before print_page returns; otherwise it is called later, from the GUI
    // loop.
    if (!loaded.image)
        return done(lang_get_string("img_mng", "The image cannot be read."));
    auto *const order =
        new print_order{loaded.image, gen_path({KVN_ENV.path_user_cfg, "printer-settings"}), std::move(done)};
    GtkPrintOperation *const operation = gtk_print_operation_new();
    // Null when there is no readable settings file, such as before the first print; GTK then
    // starts with its defaults.
    if (GtkPrintSettings *const settings =
            gtk_print_settings_new_from_file(order->settings_file.c_str(), nullptr)) {
        gtk_print_operation_set_print_settings(operation, settings);
        g_object_unref(settings);
    }
    gtk_print_operation_set_job_name(operation, name.c_str());
    gtk_print_operation_set_n_pages(operation, 1);
    gtk_print_operation_set_unit(operation, GTK_UNIT_INCH);
    gtk_print_operation_set_allow_async(operation, TRUE); // else the program could not end before its dialog
    g_signal_connect(operation, "draw-page",
                     G_CALLBACK(+[](GtkPrintOperation *, GtkPrintContext *paper, gint, print_order *its) {
                         draw(paper, *its->picture);
                     }),
                     order);
    // This handler owns the order and deletes it when it is disconnected, at the latest with the
    // operation. The "draw-page" handler only borrows the same pointer.
    g_signal_connect_data(
        operation, "done", G_CALLBACK(end), order,
        [](gpointer its, GClosure *) { delete static_cast<print_order *>(its); }, GConnectFlags(0));
    // A widget outside a window is its own toplevel, hence the check; the dialog then has no
    // parent.
    GtkWidget *const top = gtk_widget_get_toplevel(parent);
    gtk_print_operation_run(operation, GTK_PRINT_OPERATION_ACTION_PRINT_DIALOG,
                            GTK_IS_WINDOW(top) ? GTK_WINDOW(top) : nullptr, nullptr);
}
