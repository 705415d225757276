/*
 * Opens one window and shows an image in it, with a toolbar, a view and a status line. main reads
 * the first argument, sets up GTK, the environment and drx, builds the window and hands control to
 * the GTK loop; when that returns it takes everything down again. The command line, the Load
 * dialog and the Reload button all end in viewer::show, so the remembered name, the title and the
 * view change together. build has to run before show, because it creates the view that show fills.
 */
#include "config/kvn_env.h"
#include "dialog/clv_status.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_args.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "scanner/drx_req.h"
#include "script/signal_properties.h"
#include "start/kvn_start.h"
#include "view/clv_view.h"
#include "view/view_page.h"
#include "windows/clv_setup.h"

// Shows an image. Any number may run side by side.

namespace
{

constexpr char USAGE[] = R"(KvnView - shows an image

KvnView [file]
  -file file   the same
  -version     print the version
)";
constexpr char VERSION[] = "0.5", DATE[] = "Aug 24 2026";

// IMAGE has no row in OPTIONS: main hands it to the lookup as an extra value and then takes
// argv[1] itself as the name. END doubles as the result for a command line without arguments.
enum option { END, IMAGE, HELP, SHOW_VERSION, FILE_NAME, DEBUG, DRAW, LOG };
constexpr name_id OPTIONS[] = {
    {"-?", HELP},    {"-h", HELP},         {"-help", HELP},       {"/?", HELP},    {"/h", HELP},
    {"/help", HELP}, {"-file", FILE_NAME}, {"-image", FILE_NAME}, {"-clv", DEBUG}, {"-version", SHOW_VERSION},
    {"-draw", DRAW}, {"-log", LOG},
};

struct viewer {
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const column = gtk_vbox_new(FALSE, 0);
    GtkWidget *view = nullptr;
    std::string file; // on show; empty: none yet

    viewer()
    {
        gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
        gtk_window_set_position(GTK_WINDOW(window), GTK_WIN_POS_CENTER);
        gtk_window_set_title(GTK_WINDOW(window), (std::string("KvnView ") + VERSION + " " + DATE).c_str());
        gtk_container_add(GTK_CONTAINER(window), column);
        // True keeps GTK from destroying the window on its own; main still holds it after the loop
        // and destroys it there.
        on_event(window, "delete-event", [](GdkEvent *) { return misc_destroy(), true; });
    }

    void build()
    {
        GtkWidget *const bar = gtk_toolbar_new();
        gtk_toolbar_set_style(GTK_TOOLBAR(bar), GTK_TOOLBAR_BOTH);
        // The click handlers keep a pointer to this viewer, so it must stay in place as long as
        // the buttons exist. main keeps it as a local variable until after the window is
        // destroyed.
        const auto add = [bar](const char *label, const char *tooltip, const char *icon,
                               std::function<void()> clicked) {
            GtkToolItem *const button = clv_toolbar_append_element(
                GTK_TOOLBAR(bar), TOOLBAR_BUTTON, nullptr, label, tooltip, icon_get(icon), nullptr, nullptr);
            on_signal(button, "clicked", std::move(clicked));
        };
        add(lang_get_string("viewer", "Load"), lang_get_string("viewer", "Load image"), "file_open",
            [this] { load(); });
        add(lang_get_string("viewer", "Reload"), lang_get_string("viewer", "Reload image"), "rescan", [this] {
            if (file.empty())
                load();
            else
                show(file);
        });
        gtk_box_pack_start(GTK_BOX(column), bar, FALSE, TRUE, 0);

        GtkAccelGroup *const keys = gtk_accel_group_new();
        gtk_window_add_accel_group(GTK_WINDOW(window), keys);
        g_object_unref(keys); // the window has it
        view = clv_view_new("view00");
        clv_view_set_app(view, APP_KVN_VIEW);
        clv_view_set_display_preview(view, false);
        clv_view_set_kvn_script_common(view);
        clv_view_set_vr_buttons_sensitive(view, true);
        clv_view_set_active_tool(view, SELECT_MOVE);
        clv_view_set_kvn_classic(view, true);
        clv_view_set_policy(view, VIEW_SAYS_IMAGE);
        clv_view_edit_del(view);
        clv_view_set_accel_keys(view, keys);
        gtk_box_pack_start(GTK_BOX(column), view, TRUE, TRUE, 0);

        GtkWidget *const status = clv_status_new();
        clv_view_set_status_func(
            view, [status](const char *text, uint32_t flags) { return clv_status_put(status, text, flags); });
        gtk_box_pack_start(GTK_BOX(column), status, FALSE, TRUE, 0);
    }

    void show(const std::string &path)
    {
        // Reload passes file itself as path, and assigning a std::string to itself leaves it
        // unchanged.
        file = path;
        gtk_window_set_title(GTK_WINDOW(window), clv_str_valid(clv_split_path_file(path).file).c_str());
        clv_view_set_image_file(view, path.c_str());
    }

    void load()
    {
        // Kept in a variable because the dialog gets pointers into its strings. An empty answer
        // leaves the image on show as it is.
        const path_parts last = clv_split_path_file(file);
        const std::string path =
            file_sel_read(window, lang_get_string("viewer", "Load image"),
                          file.empty() ? nullptr : last.directory.c_str(), last.file.c_str());
        if (!path.empty())
            show(path);
    }
};

} // namespace

int main(int argc, char **argv)
{
    // Only the first argument counts, with the name that may follow it.
    arg_cursor arguments(argc, argv);
    // Without this test of left(), argv[1] could be read below when there is no argument.
    const int first = arguments.left() ? check_argv_str_to_num(arguments, OPTIONS, IMAGE) : int{END};
    std::string image;
    if (first == IMAGE)
        image = argv[1];
    // The comparison becomes the exit code: 0 when the text was written, 1 when fputs failed.
    if (first == HELP)
        return fputs(USAGE, stdout) < 0;
    if (first == SHOW_VERSION) {
        printf("kvn-view version %s date %s\n", VERSION, DATE);
        return 0;
    }
    if (first == FILE_NAME)
        argv_get_str(arguments, image);
    if (first == DEBUG)
        dbg_printf_on(true);
    if (!image.empty())
        view_page_prepare(image);

    // Help and version have returned by now, so they work without a display. The image name was
    // copied before argc and argv are handed over by address.
    if (!kvn_gtk_init(&argc, &argv)) {
        fputs("KvnView needs a display\n", stderr);
        return 1;
    }
    if (!kvn_read_env(
            {.log_variable = "VIEW_LOG_FILE", .log_to_stdout = first == LOG, .setup = dialog_setup}))
        return 1;
    kvn_env_cfg_open("VIEW_CFG_FILE", LOCK_MODE_NONE);
    drx_init("view_test_prg");
    viewer window;
    // With -draw no view is built, but image is then empty too, so show is not called on the null
    // view.
    if (first == DRAW)
        gtk_box_pack_start(GTK_BOX(window.column), clv_draw_new(), TRUE, TRUE, 0);
    else
        window.build();
    gtk_widget_show_all(window.window);
    if (!image.empty())
        window.show(image);
    kvn_gtk_main();
    gtk_widget_destroy(window.window);
    widgets_end();
    kvn_env_deinit();
    drx_de_init();
    kvn_env_free();
    return 0;
}
