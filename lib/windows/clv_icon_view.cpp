/*
 * Shows the icons of the program in columns, each row with the file name, the built-in picture and
 * the one from the active icon set, or a sign that the latter is missing or cannot be loaded. The
 * constructor builds what stays: labels, scrolled area and buttons. refresh() builds the table of
 * rows anew inside the frame `place`, and is called once at the start, by the size buttons after
 * they have set `size`, and by the Refresh button.
 */
#include "windows/clv_icon_view.h"

#include "config/kvn_env.h"
#include "dialog/clv_dialog.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"

namespace
{

constexpr int ROWS = 20; // in a column

// What the buttons share. `table` is null until the first refresh and is replaced by each later
// one. `directory` is taken once, when the window is made, so an open window keeps to its icon
// set. `size` is the side in pixels of the square into which the pictures are fitted.
struct clv_icon_view {
    explicit clv_icon_view(GtkWidget *self);
    void refresh();

    GtkWidget *place, *table = nullptr;
    std::string directory; // of the active icon set
    int size = 48;
};

GtkWidget *add_image(GtkWidget *row, GtkWidget *image, const char *tooltip)
{
    gtk_widget_set_tooltip_text(image, tooltip);
    gtk_box_pack_start(GTK_BOX(row), image, FALSE, FALSE, 2);
    return image;
}

// Each time from the file: it may have been drawn anew.
GtkWidget *load(const std::string &file, int size)
{
    // Null if the file cannot be read as a picture. The proportions are kept: at size 48 a picture
    // of 100 x 50 becomes 48 x 24.
    GError *error = nullptr;
    GdkPixbuf *picture = gdk_pixbuf_new_from_file_at_size(file.c_str(), size, size, &error);
    // GError is set exactly when no picture comes back, so the message can be read here, and the
    // error has to be freed.
    if (!picture) {
        LogPrint(LOG_TIME, "icon_view %s\n", error->message);
        g_error_free(error);
        return nullptr;
    }
    GtkWidget *image = gtk_image_new_from_pixbuf(picture);
    // The image widget holds a reference of its own. Keeping ours would leak a picture per icon on
    // every refresh.
    g_object_unref(picture);
    return image;
}

void clv_icon_view::refresh()
{
    // Destroying the old table also takes it out of the frame. A frame holds a single child, so
    // this has to happen before the new one is added.
    if (table)
        gtk_widget_destroy(table);
    table = gtk_hbox_new(FALSE, 12);
    gtk_container_set_border_width(GTK_CONTAINER(table), 6);
    const std::string built_in = icon_dir_built_in();
    GtkWidget *column = nullptr;
    int count = 0;
    // icon_next is not told where the walk stands, so that place is kept outside this loop; do not
    // start a second walk inside it.
    for (const icon_row *icon = icon_first(); icon; icon = icon_next(true), ++count) {
        // True for 0, 20, 40 and so on, the first icon included, so `column` is set before it is
        // used. 45 icons give columns of 20, 20 and 5.
        if (count % ROWS == 0) {
            column = gtk_vbox_new(FALSE, 0);
            gtk_box_pack_start(GTK_BOX(table), column, FALSE, FALSE, 2);
        }
        GtkWidget *row = gtk_hbox_new(FALSE, 4), *name = gtk_entry_new();
        gtk_entry_set_text(GTK_ENTRY(name), icon->file_base);
        gtk_editable_set_editable(GTK_EDITABLE(name), FALSE);
        gtk_widget_set_size_request(name, 210, size); // of the longest name
        gtk_widget_set_tooltip_text(name, lang_get_string("icon-view", "Filename"));
        gtk_box_pack_start(GTK_BOX(row), name, FALSE, FALSE, 0);
        gtk_box_pack_start(GTK_BOX(column), row, FALSE, FALSE, 2);

        // A built-in picture that cannot be loaded just leaves its place out.
        if (GtkWidget *original = load(icon_file(built_in, icon->file_base), size))
            add_image(row, original, lang_get_string("icon-view", "Original icon"));
        // An empty path stands for no such icon in the set, and a path that fails to load for a
        // damaged file; each gets its own sign.
        const std::string file = icon_file(directory, icon->file_base);
        if (file.empty())
            add_image(row, gtk_image_new_from_stock("gtk-media-stop", GTK_ICON_SIZE_SMALL_TOOLBAR),
                      lang_get_string("icon-view", "Missing icon"));
        else if (GtkWidget *image = load(file, size))
            add_image(row, image, lang_get_string("icon-view", "New icon"));
        else
            add_image(row, gtk_image_new_from_stock("gtk-no", GTK_ICON_SIZE_SMALL_TOOLBAR),
                      lang_get_string("icon-view", "Error load icon"));
    }
    gtk_container_add(GTK_CONTAINER(place), table);
    // New GTK widgets start hidden, and a later refresh happens when the window is already on
    // screen.
    gtk_widget_show_all(table);
}

clv_icon_view::clv_icon_view(GtkWidget *self) : place(gtk_frame_new(nullptr)), directory(KVN_ENV.icon.active)
{
    clv_dialog_set_title(self, lang_get_string("icon-view", "Icon View"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 1100, 720);
    GtkBox *area = GTK_BOX(clv_dialog_get_user_area(self));
    const std::string location =
        std::string(lang_get_string("icon-view", "User Icon Location:")) + " \"" + directory + "\"";
    for (const char *text :
         {lang_get_string("icon-view", "Possible Icon Formats: PNG, SVG"), location.c_str()}) {
        GtkWidget *label = gtk_label_new(text);
        gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
        gtk_box_pack_start(area, label, FALSE, FALSE, 2);
        gtk_widget_show(label);
    }
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_ALWAYS);
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(scrolled), place);
    // Lets the view follow the keyboard: tabbing to a name outside the visible part scrolls it
    // into sight.
    gtk_container_set_focus_hadjustment(GTK_CONTAINER(place),
                                        gtk_scrolled_window_get_hadjustment(GTK_SCROLLED_WINDOW(scrolled)));
    gtk_container_set_focus_vadjustment(GTK_CONTAINER(place),
                                        gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)));
    gtk_box_pack_start(area, scrolled, TRUE, TRUE, 0);
    gtk_widget_show_all(scrolled);

    for (const int one : {24, 32, 48, 64})
        clv_dialog_add_button(self, nullptr, clv_strdup_printf("%dx%d", one, one).c_str(), nullptr,
                              [this, one] { size = one, refresh(); });
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "Refresh"),
                          clv_strdup_printf("Lock for new icons:  %s", directory.c_str()).c_str(),
                          [this] { refresh(); });
    gtk_widget_grab_focus(clv_dialog_add_button(self, nullptr, lang_get_string("common", "Close"), nullptr,
                                                [self] { clv_dialog_cancel(self, 2); }));
    refresh();
}

} // namespace

// The static makes the registration happen once. GObject does not allow a second type of the same
// name in a process.
GType clv_icon_view_get_type()
{
    static const GType type = widget_class<clv_icon_view>("ClvIconView", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_icon_view_new() { return widget_new(clv_icon_view_get_type()); }
