#include "test_row.h"

#include "config/kvn_env.h"
#include "dialog/clv_file_name_select.h"
#include "dialog/clv_global.h"
#include "dialog/clv_select_name.h"
#include "dialog/clv_setup.h"
#include "dialog/clv_show_file.h"
#include "dialog/clv_status.h"
#include "dialog/clv_var_box.h"
#include "dialog/file_sel.h"
#include "dialog/kvn_gtk.h"
#include "foundation/lang.h"

// Single windows and widgets, each until it is closed.

namespace
{

GtkWidget *window_new(GtkWidget *content)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    g_signal_connect(window, "destroy", G_CALLBACK(misc_destroy), nullptr);
    if (content)
        gtk_container_add(GTK_CONTAINER(window), content);
    return window;
}

void run_window(GtkWidget *window)
{
    gtk_widget_show_all(window);
    kvn_gtk_main();
}

int main_simple_window(int, char **)
{
    run_window(window_new(nullptr));
    return 0;
}

int main_display(int, char **)
{
    GdkScreen *screen = gdk_screen_get_default();
    printf("diplay width  (pixel) %d\ndiplay height (pixel) %d\n", gdk_screen_get_width(screen),
           gdk_screen_get_height(screen));
    printf("diplay width  (mm)    %d\ndiplay height (mm)    %d\n", gdk_screen_get_width_mm(screen),
           gdk_screen_get_height_mm(screen));
    return 0;
}

int main_font_select(int, char **)
{
    GtkWidget *dialog = gtk_font_selection_dialog_new("Select Text Font");
    if (gtk_dialog_run(GTK_DIALOG(dialog)) == GTK_RESPONSE_OK) {
        char *font = gtk_font_selection_dialog_get_font_name(GTK_FONT_SELECTION_DIALOG(dialog));
        printf("fontname string  >%s<\n", font);
        g_free(font);
    }
    gtk_widget_destroy(dialog);
    return 0;
}

int main_note_book(int, char **)
{
    static constexpr const char *PAGES[] = {"Page 1", "Page 2"};
    static GtkWidget *entries[std::size(PAGES)];
    GtkWidget *book = gtk_notebook_new();
    g_object_set(book, "homogeneous", TRUE, "scrollable", TRUE, "enable-popup", TRUE, nullptr);
    for (size_t i = 0; i < std::size(PAGES); ++i) {
        GtkWidget *page = gtk_vbox_new(FALSE, 5);
        entries[i] = gtk_entry_new();
        gtk_entry_set_text(GTK_ENTRY(entries[i]), (std::string(PAGES[i]) + " Entry 1").c_str());
        gtk_box_pack_start(GTK_BOX(page), entries[i], FALSE, TRUE, 4);
        gtk_notebook_append_page(GTK_NOTEBOOK(book), page, gtk_label_new(PAGES[i]));
    }
    GtkWidget *window = window_new(book);
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    gtk_widget_show_all(window);
    const auto switch_page = +[](GtkNotebook *, gpointer, guint, gpointer) {
        for (size_t i = 0; i < std::size(PAGES); ++i) {
            gtk_widget_set_sensitive(entries[i], TRUE);
            gtk_entry_set_text(GTK_ENTRY(entries[i]),
                               (std::string("Switch ") + PAGES[i] + " Entry 1").c_str());
        }
    };
    g_signal_connect(book, "switch-page", G_CALLBACK(switch_page), nullptr);
    kvn_gtk_main();
    return 0;
}

int main_file_sel_multiple(int, char **)
{
    const std::vector<file_filter> images = {
        {"All image files", "*.jpg;*.jpeg;*.tif;*.tiff;*.bmp;*.pbm;*.pgm;*.ppm;*.png;*.img.zip"}};
    for (const std::string &path : file_sel_multiple(nullptr, nullptr, nullptr, images))
        printf("file >%s<\n", path.c_str());
    return 0;
}

int main_status_put(int, char **)
{
    GtkWidget *window = window_new(clv_status_new()); // where the text goes, and the pop-up above it
    gtk_widget_show_all(window);
    clv_status_put(nullptr, lang_get_string("scan_status", "Scan active"),
                   CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_INFO);
    gtk_widget_destroy(window);
    return 0;
}

int run_dialog(GtkWidget *dialog)
{
    gtk_widget_show(dialog);
    const int result = clv_dialog_run(dialog);
    gtk_widget_destroy(dialog);
    return result;
}

int main_global_symbols(int, char **) { return run_dialog(clv_global_symbols_new()), 0; }

int main_global_vars(int, char **) { return run_dialog(clv_global_vars_new()), 0; }

int main_setup(int argc, char **) { return run_dialog(clv_setup_new(argc > 1)), 0; }

int main_show_file(int argc, char **argv)
{
    if (argc < 2) {
        puts("kvn-test show-file file");
        return 1;
    }
    on_signal(clv_show_file(argv[1], argv[1], SHOW_FILE_LOG), "destroy", gtk_main_quit);
    kvn_gtk_main();
    return 0;
}

int main_file_name_select(int argc, char **argv)
{
    GtkWidget *dialog = clv_file_name_select_new();
    clv_dialog_set_title(dialog, "Save");
    clv_file_name_select_set_path(dialog, KVN_ENV->path_drx_job_templates.c_str());
    if (argc > 1)
        clv_file_name_select_set_script(dialog, argv[1]);
    gtk_widget_show(dialog);
    if (clv_dialog_run(dialog) == 0)
        printf("Name >%s<\n", clv_file_name_select_get_name(dialog).c_str());
    gtk_widget_destroy(dialog);
    return 0;
}

int main_select_name(int, char **)
{
    GtkWidget *dialog = clv_select_name_new();
    clv_dialog_set_title(dialog, "Save");
    std::vector<clv_combo_row> names;
    for (const char *name : {"Entry-1", "Entry-2", "Entry-3"})
        names.push_back({.display = name, .string = name});
    clv_select_name_set_list(dialog, std::move(names), false);
    gtk_widget_show(dialog);
    clv_dialog_run(dialog);
    printf("Name >%s<\n", clv_select_name_get_name(dialog).c_str());
    gtk_widget_destroy(dialog);
    return 0;
}

int run_side_box(GtkWidget *content, GtkWidget *side_box)
{
    for (const char *label : {"Test 1", "Test 2"})
        clv_var_box_pack_start(side_box, gtk_button_new_with_label(label), false, false, 0);
    gtk_box_pack_start(GTK_BOX(content), side_box, TRUE, TRUE, 0);
    GtkWidget *window = window_new(content);
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    run_window(window);
    return 0;
}

int main_var_hbox(int, char **) { return run_side_box(gtk_hbox_new(FALSE, 0), clv_var_hbox_new()); }

int main_var_vbox(int, char **) { return run_side_box(gtk_vbox_new(FALSE, 0), clv_var_vbox_new()); }

constexpr test_row ROWS[] = {
    {"status-put", WINDOW, main_status_put},
    {"simple-window", WINDOW, main_simple_window},
    {"note-book", WINDOW, main_note_book},
    {"display", WINDOW, main_display},
    {"font-select", WINDOW, main_font_select},
    {"font-sel", WINDOW, main_font_select},
    {"file-sel-multiple-win", WINDOW, main_file_sel_multiple},
    {"file-sel-multiple-unix", WINDOW, main_file_sel_multiple},
    {"job", WINDOW},
    {"job-browser", WINDOW},
    {"custom-format", WINDOW},
    {"shipyard", WINDOW},
    {"dialog-image-files", WINDOW},
    {"dialog-trace-log", WINDOW},
    {"meta-data-pdf", WINDOW},
    {"date-edit", WINDOW},
    {"-mask", WINDOW},
    {"settings", WINDOW},
    {"kvn-properties", WINDOW},
    {"global-symbols", WINDOW, main_global_symbols},
    {"global-vars", WINDOW, main_global_vars},
    {"setup", WINDOW, main_setup},
    {"show-file", WINDOW, main_show_file},
    {"file-name-select", WINDOW, main_file_name_select},
    {"cfg-edit", WINDOW},
    {"parbox-dialog", WINDOW},
    {"device-finder", WINDOW},
    {"scanner-edit", WINDOW},
    {"sim", WINDOW},
    {"-sim", WINDOW},
    {"img-mng", WINDOW},
    {"image-status", WINDOW},
    {"move-images", WINDOW},
    {"-move-images", WINDOW},
    {"draw", WINDOW},
    {"view", WINDOW},
    {"tool-box", WINDOW},
    {"modes", WINDOW},
    {"user", WINDOW},
    {"wise-edit", WINDOW},
    {"script-view", WINDOW},
    {"script-edit", WINDOW},
    {"script-dialog", WINDOW},
    {"sidebar-edit", WINDOW},
    {"ctrlbar-edit", WINDOW},
    {"list-embedded", WINDOW},
    {"-list-embedded", WINDOW},
    {"list-views", WINDOW},
    {"-list-views", WINDOW},
    {"hotkey-edit", WINDOW},
    {"midi-select", WINDOW},
    {"icon-view", WINDOW},
    {"var-hbox", WINDOW, main_var_hbox},
    {"var-vbox", WINDOW, main_var_vbox},
    {"dir-check", WINDOW},
    {"dir-check-neg", WINDOW},
    {"list-path-file", WINDOW},
    {"select-name", WINDOW, main_select_name},
};

} // namespace

const std::span<const test_row> WINDOW_TESTS = ROWS;
