#include "test_row.h"

#include "config/kvn_env.h"
#include "dialog/clv_file_name_select.h"
#include "dialog/clv_global.h"
#include "dialog/clv_select_name.h"
#include "dialog/clv_setup.h"
#include "dialog/clv_show_file.h"
#include "dialog/clv_var_box.h"
#include "dialog/kvn_gtk.h"

// The common dialogs, each until it is closed.

namespace
{

int run_dialog(GtkWidget *dialog)
{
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
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    gtk_container_add(GTK_CONTAINER(window), content);
    on_signal(window, "destroy", gtk_main_quit);
    gtk_widget_show_all(window);
    kvn_gtk_main();
    return 0;
}

int main_var_hbox(int, char **) { return run_side_box(gtk_hbox_new(FALSE, 0), clv_var_hbox_new()); }

int main_var_vbox(int, char **) { return run_side_box(gtk_vbox_new(FALSE, 0), clv_var_vbox_new()); }

constexpr test_row ROWS[] = {
    {"global-symbols", WINDOW, main_global_symbols},
    {"global-vars", WINDOW, main_global_vars},
    {"setup", WINDOW, main_setup},
    {"show-file", WINDOW, main_show_file},
    {"file-name-select", WINDOW, main_file_name_select},
    {"select-name", WINDOW, main_select_name},
    {"list-views", WINDOW},
    {"-list-views", WINDOW},
    {"var-hbox", WINDOW, main_var_hbox},
    {"var-vbox", WINDOW, main_var_vbox},
};

} // namespace

const std::span<const test_row> DIALOG_TESTS = ROWS;
