/*
 * Opens dialogs and side boxes one at a time, so that they can be tried by hand from the command
 * line. Each main_ function gets its command word in argv[0] and its parameters behind it, builds
 * one widget, runs it until it is closed and, where there is a result, prints it. Dialogs run
 * either through run_dialog or, when something is read from them afterwards, through
 * clv_dialog_run followed by gtk_widget_destroy. Plain windows need the GTK main loop and a
 * "destroy" handler that ends it. The table at the end ties the command words to the functions.
 */
#include "clv_dialog_cfg_edit.h"
#include "clv_dialog_script.h"
#include "test_row.h"

#include "config/kvn_env.h"
#include "dialog/clv_select.h"
#include "dialog/clv_select_name.h"
#include "dialog/clv_show_file.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_args.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "script/clv_var_box.h"
#include "windows/clv_dialog_parbox.h"
#include "windows/clv_file_name_select.h"
#include "windows/clv_global.h"
#include "windows/clv_icon_view.h"
#include "windows/clv_kvn_debug.h"
#include "windows/clv_list_path.h"
#include "windows/clv_setup.h"

// Single dialogs and side boxes, each until it is closed.

namespace
{

// Callers here do not touch the dialog once this has returned. A test that still wants a name or a
// file from it calls clv_dialog_run and destroys the dialog itself.
int run_dialog(GtkWidget *dialog) { return clv_dialog_run_with_toplevel(dialog, nullptr, true); }

int main_cfg_edit(int, char **)
{
    GtkWidget *dialog = clv_dialog_cfg_edit_new();
    clv_dialog_set_title(dialog, "KVN Cfg Edit");
    run_dialog(dialog);
    return 0;
}

int main_script_dialog(int argc, char **argv)
{
    GtkWidget *dialog = clv_dialog_script_new();
    // Only exactly two words behind the command set a file; with any other number the dialog opens
    // without one.
    if (argc == 3) {
        dbg_printf("%s %s %s\n", argv[0], argv[1], argv[2]);
        clv_dialog_script_set_file(dialog, argv[1], argv[2]);
    }
    dbg_printf("Return %d\n", run_dialog(dialog));
    return 0;
}

int main_icon_view(int, char **)
{
    run_dialog(clv_icon_view_new());
    return 0;
}

// With an empty list no dialog opens, and only the Start and End lines appear. Otherwise the list
// is printed after the dialog has closed.
void show_rights(const char *name, std::vector<dir_check_entry> list, bool inverted)
{
    printf("%s: Start\n", name);
    if (!list.empty()) {
        GtkWidget *dialog = clv_list_perm_new();
        clv_list_perm_set_list(dialog, list, inverted);
        run_dialog(dialog);
        dir_check_print(stdout, list);
    }
    printf("%s: End\n", name);
}

int main_dir_check(int argc, char **argv)
{
    std::vector<dir_check_entry> list;
    // Without a parameter the current folder is checked, here and in the negated test below.
    dir_check(list, argc > 1 ? argv[1] : ".", CLV_READ | CLV_WRITE, true);
    show_rights(__func__, std::move(list), false);
    return 0;
}

int main_dir_check_neg(int argc, char **argv)
{
    std::vector<dir_check_entry> list;
    dir_check_neg(list, argc > 1 ? argv[1] : ".", CLV_READ | CLV_WRITE, true);
    show_rights(__func__, std::move(list), true);
    return 0;
}

int main_list_path_file(int, char **)
{
    std::vector<std::string> paths;
    std::string path = "C:";
    // Each round makes the path one level deeper: "C:\Path1", then "C:\Path1\Path2". Rounds 6 and
    // 9 insert theirs twice, so the 17 rounds give 19 rows, two of them duplicates.
    for (int i = 1; i <= 17; ++i) {
        path += "\\Path" + std::to_string(i);
        paths.insert(paths.end(), i == 6 || i == 9 ? 2 : 1, path);
    }
    GtkWidget *dialog = clv_list_path_file_new();
    clv_list_path_file_set_msg(dialog, "Hier koennte deine Message stehen");
    clv_list_path_file_set_policy(dialog, 63);
    clv_list_path_file_set_list(dialog, paths);
    const int result = run_dialog(dialog);
    printf("status ret: %d\n", result);
    // The names carry their own newline, so a status that is not in the table prints nothing at
    // all, not even an empty line.
    static constexpr name_id RESULTS[] = {
        {"CLV_STATUS_DEL\n", CLV_STATUS_DEL},     {"CLV_STATUS_CANCEL\n", CLV_STATUS_CANCEL},
        {"CLV_STATUS_MERGE\n", CLV_STATUS_MERGE}, {"CLV_STATUS_OVERWRITE\n", CLV_STATUS_OVERWRITE},
        {"CLV_STATUS_EDIT\n", CLV_STATUS_EDIT},   {"CLV_STATUS_CLOSE\n", CLV_STATUS_CLOSE},
    };
    fputs(trans_id_str(RESULTS, result, ""), stdout);
    return 0;
}

// The comma drops the status of the dialog, and the command gives 0 however the dialog was closed.
// The next three functions do the same.
int main_global_symbols(int, char **) { return run_dialog(clv_global_symbols_new()), 0; }

int main_global_vars(int, char **) { return run_dialog(clv_global_vars_new()), 0; }

// It only matters whether there is another word behind the command, not what it says.
int main_setup(int argc, char **) { return run_dialog(clv_setup_new(argc > 1)), 0; }

int main_kvn_debug(int, char **) { return run_dialog(clv_kvn_debug_new()), 0; }

int main_show_file(int argc, char **argv)
{
    if (argc < 2) {
        puts("kvn-test show-file file");
        return 1;
    }
    // Nothing else here ends the main loop, so without this handler the command would go on after
    // its window is gone.
    on_signal(clv_show_file(argv[1], argv[1], SHOW_FILE_LOG), "destroy", gtk_main_quit);
    kvn_gtk_main();
    return 0;
}

int main_file_name_select(int argc, char **argv)
{
    GtkWidget *dialog = clv_file_name_select_new();
    clv_dialog_set_title(dialog, "Save");
    clv_file_name_select_set_path(dialog, KVN_ENV.path_drx_job_templates.c_str());
    if (argc > 1)
        clv_file_name_select_set_script(dialog, argv[1]);
    // The name has to be read while the dialog still exists, hence the explicit destroy behind it.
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
    // The status is not looked at, so the name is printed whichever way the dialog was closed.
    printf("Name >%s<\n", clv_select_name_get_name(dialog).c_str());
    gtk_widget_destroy(dialog);
    return 0;
}

// `content` is the box that lies in the window and takes the side box as its only child; `closed`
// is the state the side box starts in. It returns when the window is destroyed.
int run_side_box(GtkWidget *content, GtkWidget *side_box, bool closed)
{
    for (const char *label : {"Test 1", "Test 2"})
        clv_var_box_pack_start(side_box, gtk_button_new_with_label(label), false, false, 0);
    gtk_box_pack_start(GTK_BOX(content), side_box, TRUE, TRUE, 0);
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    gtk_container_add(GTK_CONTAINER(window), content);
    on_signal(window, "destroy", gtk_main_quit);
    gtk_widget_show_all(window);
    // gtk_widget_show_all shows everything inside the window, so the open or closed state is set
    // after it and not before.
    clv_var_box_set_close(side_box, closed);
    kvn_gtk_main();
    return 0;
}

int main_var_hbox(int, char **)
{
    printf("%s:%d\n", __func__, __LINE__);
    // The horizontal box starts open and the vertical one below starts closed, so the two commands
    // show both states.
    return run_side_box(gtk_hbox_new(FALSE, 0), clv_var_hbox_new(), false);
}

int main_var_vbox(int, char **)
{
    printf("%s:%d\n", __func__, __LINE__);
    return run_side_box(gtk_vbox_new(FALSE, 0), clv_var_vbox_new(), true);
}

int main_list_views(int, char **)
{
    GtkWidget *dialog = clv_select_new();
    gtk_widget_set_name(dialog, "list-select");
    clv_select_set_signal(dialog, "signal-kvn-select-user-view");
    clv_select_set_policy(dialog, SELECT_SELECT_BUTTON);
    // The path is relative, so what the list shows depends on the folder the command is started
    // in.
    clv_select_set_path(dialog, nullptr, "../share/views", nullptr, nullptr);
    if (clv_dialog_run(dialog) == SELECT_DONE)
        dbg_printf("---->%s<\n", clv_select_get_file(dialog).c_str());
    gtk_widget_destroy(dialog);
    return 0;
}

int main_dialog_parbox(int argc, char **argv)
{
    // The numbers must follow each other without a gap, in the order of OPTIONS, because an option
    // minus PAR_FILE is the index in `files`: LAYOUT_FILE is 130 and takes place 1.
    enum { PAR_FILE = 129, LAYOUT_FILE, CHECK_FILE, TRANSLATE_FILE };
    static constexpr name_id OPTIONS[] = {{"-par-file", PAR_FILE},
                                          {"-layout-file", LAYOUT_FILE},
                                          {"-check-file", CHECK_FILE},
                                          {"-translate-file", TRANSLATE_FILE}};
    std::string files[std::size(OPTIONS)];
    arg_cursor words(argc, argv);
    // The default names apply only if no word was given at all. As soon as one option is there,
    // the others stay empty.
    if (!words.left())
        for (const name_id &option : OPTIONS) { // "./parbox-dialog-par"
            // The part up to the last dash is kept with its leading dash, so "-translate-file"
            // gives "./parbox-dialog-translate".
            const std::string_view name = option.name;
            files[option.id - PAR_FILE] = "./parbox-dialog" + std::string(name.substr(0, name.rfind('-')));
        }
    while (words.left()) {
        const int option = check_argv_str_to_num(words, OPTIONS, 0);
        // The test for 0 has to come first: 0 stands for an unknown word, and 0 - PAR_FILE would
        // index far outside `files`.
        if (option == 0 || argv_get_str(words, files[option - PAR_FILE]) != ARGV_OK)
            return usage();
    }

    GtkWidget *dialog = clv_dialog_parbox_new();
    // A file that was not named goes to the dialog as a null pointer instead of an empty name. The
    // other pointers lead into `files`, which lives until the dialog has been destroyed.
    const auto file = [&files](int option) {
        const std::string &name = files[option - PAR_FILE];
        return name.empty() ? nullptr : name.c_str();
    };
    clv_dialog_parbox_set_files(dialog, file(PAR_FILE), file(LAYOUT_FILE), file(CHECK_FILE),
                                file(TRANSLATE_FILE));
    clv_dialog_parbox_set_msg_par_str(dialog, "set2=3&set1=par2");
    // The strings and the split list are fetched from the dialog, so this has to happen before it
    // is destroyed.
    if (clv_dialog_run(dialog) == 0) {
        dbg_printf("msg_str >%s<\n", clv_dialog_parbox_get_msg_str(dialog).c_str());
        dbg_printf("par_str >%s<\n", clv_dialog_parbox_get_par_str(dialog).c_str());
        min_lex_split_msg_print(stdout, clv_dialog_parbox_get_split_msg_list(dialog));
    } else {
        dbg_printf("CANCEL\n");
    }
    gtk_widget_destroy(dialog);
    return 0;
}

// Several words may lead to one function, as "list-views" does with and without a dash.
constexpr test_row ROWS[] = {
    {"cfg-edit", WINDOW, main_cfg_edit},
    {"script-dialog", WINDOW, main_script_dialog},
    {"icon-view", WINDOW, main_icon_view},
    {"dir-check", WINDOW, main_dir_check},
    {"dir-check-neg", WINDOW, main_dir_check_neg},
    {"list-path-file", WINDOW, main_list_path_file},
    {"global-symbols", WINDOW, main_global_symbols},
    {"global-vars", WINDOW, main_global_vars},
    {"setup", WINDOW, main_setup},
    {"kvn-debug", WINDOW, main_kvn_debug},
    {"show-file", WINDOW, main_show_file},
    {"file-name-select", WINDOW, main_file_name_select},
    {"select-name", WINDOW, main_select_name},
    {"list-views", WINDOW, main_list_views},
    {"-list-views", WINDOW, main_list_views},
    {"var-hbox", WINDOW, main_var_hbox},
    {"var-vbox", WINDOW, main_var_vbox},
    {"parbox-dialog", WINDOW, main_dialog_parbox},
};

} // namespace

// The span refers to the static table and carries its length, so a new test needs only its row
// above.
const std::span<const test_row> DIALOG_TESTS = ROWS;
