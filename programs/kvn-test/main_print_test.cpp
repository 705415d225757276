/*
 * Prints one image on one page through the print dialog of GTK. main_print_test loads the saved
 * printer settings, runs the print operation and saves what the user chose. During that run GTK
 * calls draw_page, which fits the image into the printable area. The two functions share only the
 * operation, from which draw_page takes the settings as the dialog left them.
 */
#include "test_row.h"

#include "config/kvn_env.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"

#include <gtk/gtk.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace
{

constexpr char IMAGE[] = "/tmp/image.jpg";

// The print quality in the settings picks the filter for shrinking the image. Normal quality has
// no case of its own and falls to the default.
GdkInterpType interpolation(GtkPrintSettings *settings)
{
    switch (gtk_print_settings_get_quality(settings)) {
    case GTK_PRINT_QUALITY_HIGH: puts("scale quality high"); return GDK_INTERP_HYPER;
    case GTK_PRINT_QUALITY_LOW: puts("scale quality low"); return GDK_INTERP_NEAREST;
    case GTK_PRINT_QUALITY_DRAFT: puts("scale quality draft"); return GDK_INTERP_BILINEAR;
    default: puts("scale quality normal"); return GDK_INTERP_BILINEAR;
    }
}

// The image as large as the page allows, but never enlarged.
void draw_page(GtkPrintOperation *operation, GtkPrintContext *context, gint)
{
    cairo_t *const cairo = gtk_print_context_get_cairo_context(context);
    GtkPageSetup *const page = gtk_print_context_get_page_setup(context);
    GtkPrintSettings *const settings = gtk_print_operation_get_print_settings(operation);
    // The paper can only be asked for when there is a page setup; otherwise it stays null and the
    // check below stops.
    GtkPaperSize *const paper = page ? gtk_page_setup_get_paper_size(page) : nullptr;
    // Names the first thing that is missing and returns, which leaves the page blank.
    const std::pair<const void *, const char *> needed[] = {
        {cairo, "cairo context"}, {page, "page_setup"}, {settings, "settings"}, {paper, "paper_size"}};
    for (const auto &[what, name] : needed)
        if (!what) {
            printf("ERROR: %s\n", name);
            return;
        }
    // The space between the default margins of the paper, in inches. The resolution then turns it
    // into dots, to be compared with the pixels of the image: 8 inches at 300 dpi are 2400.
    double width = gtk_paper_size_get_width(paper, GTK_UNIT_INCH) -
                   gtk_paper_size_get_default_left_margin(paper, GTK_UNIT_INCH) -
                   gtk_paper_size_get_default_right_margin(paper, GTK_UNIT_INCH);
    double height = gtk_paper_size_get_height(paper, GTK_UNIT_INCH) -
                    gtk_paper_size_get_default_top_margin(paper, GTK_UNIT_INCH) -
                    gtk_paper_size_get_default_bottom_margin(paper, GTK_UNIT_INCH);
    dbg_printf("paper_width     %f\npaper_height    %f\n", width, height);
    width *= std::floor(gtk_print_context_get_dpi_x(context));
    height *= std::floor(gtk_print_context_get_dpi_y(context));

    GdkPixbuf *image = gdk_pixbuf_new_from_file(IMAGE, nullptr);
    if (!image) {
        puts("ERROR: open image");
        return;
    }
    switch (gtk_page_setup_get_orientation(page)) {
    case GTK_PAGE_ORIENTATION_PORTRAIT:
    case GTK_PAGE_ORIENTATION_REVERSE_PORTRAIT: puts("orientation portrait"); break;
    case GTK_PAGE_ORIENTATION_LANDSCAPE:
    case GTK_PAGE_ORIENTATION_REVERSE_LANDSCAPE:
        puts("orientation landscape");
        // The paper size is that of the upright sheet whatever the orientation, so the sides are
        // exchanged before the scale is worked out: 2400 x 3300 becomes 3300 x 2400.
        std::swap(width, height);
        break;
    default: puts("orientation unknown");
    }
    const int image_width = gdk_pixbuf_get_width(image), image_height = gdk_pixbuf_get_height(image);
    // The smaller ratio lets both sides fit. An image of 4800 x 3300 on 2400 x 3300 dots gives 0.5
    // and 1; with 0.5 it comes out as 2400 x 1650.
    const double scale = std::min(width / image_width, height / image_height);
    dbg_printf("prt_x           %d\nprt_y           %d\nimg_x           %d\nimg_y           %d\n"
               "scale           %f\n",
               static_cast<int>(width), static_cast<int>(height), image_width, image_height, scale);
    if (scale >= 1) {
        puts("scale none");
    } else {
        // Scaling makes a new pixbuf, so the loaded one is released here. After either branch
        // image holds one reference, which the last line gives back.
        GdkPixbuf *const whole = image;
        // A side of 1 pixel times 0.5 would be cut to 0, and GdkPixbuf needs sizes above 0.
        image = gdk_pixbuf_scale_simple(whole, std::max(1, static_cast<int>(image_width * scale)),
                                        std::max(1, static_cast<int>(image_height * scale)),
                                        interpolation(settings));
        g_object_unref(whole);
    }
    gdk_cairo_set_source_pixbuf(cairo, image, 0, 0);
    cairo_paint(cairo);
    g_object_unref(image);
}

} // namespace

// Gives 0 after printing and also after Cancel, 1 when the operation or the saving of the settings
// failed.
int main_print_test()
{
    const std::string file = gen_path({KVN_ENV.path_user_cfg, "printer-settings"});
    GtkPrintSettings *settings = gtk_print_settings_new_from_file(file.c_str(), nullptr);
    // Without a file that can be read, the dialog starts from empty settings.
    if (!settings) {
        puts("settings new from file");
        settings = gtk_print_settings_new();
    }
    GtkPrintOperation *const operation = gtk_print_operation_new();
    gtk_print_operation_set_print_settings(operation, settings);
    // The operation holds its own reference, so this one can go at once.
    g_object_unref(settings);
    gtk_print_operation_set_n_pages(operation, 1);
    g_signal_connect(operation, "draw-page", G_CALLBACK(draw_page), nullptr);
    GError *error = nullptr;
    const GtkPrintOperationResult result =
        gtk_print_operation_run(operation, GTK_PRINT_OPERATION_ACTION_PRINT_DIALOG, nullptr, &error);
    // Cancel is no error, but only APPLY writes the settings back for the next run. error is still
    // null in that case and can be passed on to the saving.
    bool is_right = result != GTK_PRINT_OPERATION_RESULT_ERROR;
    if (result == GTK_PRINT_OPERATION_RESULT_APPLY)
        is_right = gtk_print_settings_to_file(gtk_print_operation_get_print_settings(operation), file.c_str(),
                                              &error);
    if (!is_right)
        printf("ERROR: %s\n", error ? error->message : "print");
    g_clear_error(&error);
    g_object_unref(operation);
    return !is_right;
}
