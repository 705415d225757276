#include "test_row.h"

#include "dialog/clv_dialog_cfg_edit.h"
#include "dialog/clv_dialog_script.h"
#include "dialog/clv_icon_view.h"
#include "dialog/clv_list_path.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

// Single dialogs, each until it is closed.

namespace
{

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
    static constexpr name_id RESULTS[] = {
        {"CLV_STATUS_DEL\n", CLV_STATUS_DEL},     {"CLV_STATUS_CANCEL\n", CLV_STATUS_CANCEL},
        {"CLV_STATUS_MERGE\n", CLV_STATUS_MERGE}, {"CLV_STATUS_OVERWRITE\n", CLV_STATUS_OVERWRITE},
        {"CLV_STATUS_EDIT\n", CLV_STATUS_EDIT},   {"CLV_STATUS_CLOSE\n", CLV_STATUS_CLOSE},
    };
    fputs(trans_id_str(RESULTS, result, ""), stdout);
    return 0;
}

constexpr test_row ROWS[] = {
    {"cfg-edit", WINDOW, main_cfg_edit},
    {"script-dialog", WINDOW, main_script_dialog},
    {"icon-view", WINDOW, main_icon_view},
    {"dir-check", WINDOW, main_dir_check},
    {"dir-check-neg", WINDOW, main_dir_check_neg},
    {"list-path-file", WINDOW, main_list_path_file},
    {"parbox-dialog", WINDOW},
};

} // namespace

const std::span<const test_row> DIALOG_TESTS = ROWS;
