/*
 * Opens single windows, dialogs and widgets by name, to be tried by hand; some print the answers.
 * Plain widgets go through window_new and run_window, where closing the window ends the main loop.
 * Dialogs run in clv_dialog_run mostly stay alive afterwards, so that their values can be read,
 * and are then destroyed by the test. GTK has to be started before a test is called. The two tests
 * that use MIDI devices start the monitor, then load the device file, and stop the monitor last.
 */
#include "clv_file_list.h"
#include "clv_job_mask.h"
#include "clv_modes_dialog.h"
#include "clv_signal_edit.h"
#include "clv_sim_dlg.h"
#include "clv_wise_edit.h"
#include "script/script_state.h"
#include "test_row.h"

#include "config/kvn_env.h"
#include "dialog/clv_select.h"
#include "dialog/clv_status.h"
#include "dialog/clv_top.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/kvn_gtk.h"
#include "embedded/embedded_scripts.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "hotkeys/clv_hotkey_edit.h"
#include "hotkeys/clv_midi_select.h"
#include "hotkeys/clv_signal_hotkey.h"
#include "hotkeys/hotkey_bindings.h"
#include "hotkeys/midi_devices.h"
#include "pages/clv_img_status.h"
#include "script/script_signal.h"
#include "settings/clv_device_finder.h"
#include "settings/clv_scanner_edit.h"
#include "user-windows/clv_login.h"
#include "user-windows/clv_user_list_dialog.h"
#include "users/modes.h"
#include "windows/clv_dlg_img_move.h"
#include "windows/clv_kvn_prop.h"

// Single windows and widgets, each until it is closed.

namespace
{

// content may be null for an empty window; otherwise the window holds it and destroys it along
// with itself.
GtkWidget *window_new(GtkWidget *content)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    g_signal_connect(window, "destroy", G_CALLBACK(misc_destroy), nullptr);
    if (content)
        gtk_container_add(GTK_CONTAINER(window), content);
    return window;
}

// Nothing may be read from the window after this returns, since closing it has destroyed it and
// its children.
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
    // No window is needed. Both sizes together give the resolution: 1920 pixels on 508 mm are 96
    // dpi.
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
    // The plus turns the lambda into a plain function pointer, which G_CALLBACK can cast; a lambda
    // object cannot be cast so. This works only without captures.
    const auto answer = +[](GtkFontSelectionDialog *shown, int response) {
        // Cancelling or closing the dialog is a response as well, so those answers also lead to
        // the destroy below, which ends the loop.
        if (response == GTK_RESPONSE_OK) {
            // The name is a new string that the caller has to free.
            char *font = gtk_font_selection_dialog_get_font_name(shown);
            printf("fontname string  >%s<\n", font);
            g_free(font);
        }
        gtk_widget_destroy(GTK_WIDGET(shown));
    };
    g_signal_connect(dialog, "response", G_CALLBACK(answer), nullptr);
    g_signal_connect(dialog, "destroy", G_CALLBACK(misc_destroy), nullptr);
    gtk_widget_show(dialog);
    kvn_gtk_main();
    return 0;
}

int main_note_book(int, char **)
{
    static constexpr const char *PAGES[] = {"Page 1", "Page 2"};
    // Static, because switch_page has no captures and reaches the entries by name; the widgets
    // themselves belong to the notebook.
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
    // Connected last: adding the first page already emits "switch-page", which would replace "Page
    // 1 Entry 1" before it is seen. From then on a switch sets both entries anew, and typed text
    // is lost.
    g_signal_connect(book, "switch-page", G_CALLBACK(switch_page), nullptr);
    kvn_gtk_main();
    return 0;
}

int main_file_sel_multiple(int, char **)
{
    // One filter with several patterns, parted by ';'. Nothing is printed if no path comes back.
    const std::vector<file_filter> images = {
        {"All image files", "*.jpg;*.jpeg;*.tif;*.tiff;*.bmp;*.pbm;*.pgm;*.ppm;*.png;*.img.zip"}};
    for (const std::string &path : file_sel_multiple(nullptr, nullptr, nullptr, images))
        printf("file >%s<\n", path.c_str());
    return 0;
}

int main_status_put(int, char **)
{
    GtkWidget *line_below = gtk_alignment_new(0, 1, 1, 0); // where the text goes, and the pop-up above it
    gtk_container_add(GTK_CONTAINER(line_below), clv_status_new());
    GtkWidget *window = window_new(line_below);
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    gtk_widget_show_all(window);
    // No main loop is started here: the window is destroyed as soon as this call returns.
    clv_status_put(nullptr, lang_get_string("scan_status", "Scan active"), CLV_STATUS_TELL_INFO);
    gtk_widget_destroy(window);
    return 0;
}

int main_dialog_combo_test(int, char **)
{
    // Two rows for each of the masks 1, 2 and 4. Filter 0x02 shares a bit with rows 03 and 04
    // only, 0xff shares one with all six. The display texts name the mask, so the rows on show can
    // be checked by eye.
    static constexpr struct {
        const char *display, *string, *help;
        int id;
        unsigned mask;
        const char *data;
    } COMBO_ROWS[] = {
        {"test  01 wise 0x01", "value 01", "help  01", 1, 1, "data 01"},
        {"test  02 wise 0x01", "value 02", "help  02", 2, 1, "data 02"},
        {"test  03 wise 0x02", "value 03", "help  03", 3, 2, "data 03"},
        {"test  04 wise 0x02", "value 04", "help  04", 4, 2, "data 04"},
        {"test  05 wise 0x04", "value 05", "help  05", 5, 4, "data 05"},
        {"test  06 wise 0x04", "value 06", "help  06", 6, 4, "data 06"},
    };
    static constexpr struct {
        const char *label, *tooltip;
        unsigned mask;
    } FILTERS[] = {{"Filter 0x01", "Filter 0x01 Tip", 1},
                   {"Filter 0x02", "Filter 0x02 Tip", 2},
                   {"Filter 0x04", "Filter 0x04 Tip", 4},
                   {"Filter 0xff", "Filter 0xff Tip", 255}};

    GtkWidget *dialog = clv_dialog_new();
    clv_dialog_set_title(dialog, "Test Combo");
    GtkWidget *combo = clv_dialog_add_combo_box(dialog, nullptr, "Test Combo");
    // data is stored without its type. "Get" casts it back to std::string, so that is what must be
    // put in here.
    for (const auto &row : COMBO_ROWS)
        clv_dialog_combo_add_entry(combo, {row.display, row.string, row.help, row.id, row.mask,
                                           std::make_shared<std::string>(row.data)});
    // filter can be captured by reference because FILTERS is static; the buttons are pressed after
    // this loop has ended.
    for (const auto &filter : FILTERS)
        clv_dialog_add_button(dialog, nullptr, filter.label, filter.tooltip, [combo, &filter] {
            printf("%s\n", filter.label);
            clv_dialog_combo_box_refilter(combo, filter.mask);
        });
    clv_dialog_add_button(dialog, nullptr, "Get", "Get Tip", [combo] {
        if (const clv_combo_row *row = clv_dialog_combo_get(combo))
            printf("data >%s< display >%s< string >%s< id %d\n",
                   static_cast<const std::string *>(row->data.get())->c_str(), row->display.c_str(),
                   row->string.c_str(), row->id);
    });
    // Ids 3 and 5 have the masks 2 and 4, so after filter 0x01 these two buttons ask for a row
    // that shares no bit with the filter.
    clv_dialog_add_button(dialog, nullptr, "Set 03", "Set Tip 03",
                          [combo] { clv_dialog_combo_set_entry_by_id(combo, 3); });
    clv_dialog_add_button(dialog, nullptr, "Set 05", "Set Tip 05",
                          [combo] { clv_dialog_combo_set_entry_by_id(combo, 5); });
    clv_dialog_run(dialog);
    gtk_widget_destroy(dialog);
    return 0;
}

int main_sim(int, char **)
{
    // The state is set before the dialog is made, and the script signals are shut down only after
    // it has been destroyed.
    kvn_script_change_state_by_id(nullptr, STATE_NONE);
    GtkWidget *dialog = clv_sim_dlg_new();
    gtk_widget_set_name(dialog, "DrxSimDlg");
    clv_dialog_run(dialog);
    gtk_widget_destroy(dialog);
    kvn_script_signal_deinit();
    return 0;
}

int main_modes(int, char **)
{
    GtkWidget *dialog = clv_modes_dialog_new();
    clv_modes_dialog_set_modes_file(dialog, "./test-modes-list");
    clv_dialog_run(dialog);
    gtk_widget_destroy(dialog);
    return 0;
}

int main_user(int, char **)
{
    GtkWidget *dialog = clv_user_list_dialog_new();
    // All four names are relative to the working folder, and source and destination are different
    // files for users and for modes.
    clv_user_list_dialog_set_user_files(dialog, "./test-src-user-list", "./test-dst-user-list");
    clv_user_list_dialog_set_modes_files(dialog, "./test-src-modes-list", "./test-dst-modes-list");
    clv_dialog_run(dialog);
    gtk_widget_destroy(dialog);
    return 0;
}

int main_login(int, char **)
{
    // User and mode are asked for and printed whatever the answer was; they are kept outside the
    // dialog.
    const int result = clv_login(nullptr, LOGIN_MAY_EXIT | LOGIN_MAY_CANCEL);
    printf("login %d >%s< %u\n", result, modes_get_user().c_str(), modes_get_mode());
    return 0;
}

int main_wise_edit(int, char **)
{
    run_window(window_new(clv_wise_edit_new()));
    return 0;
}

int main_job_mask(int, char **)
{
    GtkWidget *mask = clv_job_mask_new(), *window = window_new(mask);
    clv_job_mask_set_scanner(mask, kvn_env_get("DEFAULT_SCANNER").c_str(), nullptr);
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    run_window(window);
    return 0;
}

// The footers of two pages; the first is the active one. Edits are printed.
int main_image_status(int, char **)
{
    GtkWidget *row = gtk_hbox_new(TRUE, 8);
    gtk_container_set_border_width(GTK_CONTAINER(row), 8);
    // Position 147 gets the page numbers 151 and 1, 148 gets 152 and 0. Sign, mark and user name
    // are set for 147 and left off for 148, so both looks stand side by side.
    for (const int position : {147, 148}) {
        GtkWidget *footer = clv_img_status_new();
        clv_img_status_set_n_m(footer, position, 148);
        clv_img_status_set_page_numbers(footer, true, position + 4, 148 - position);
        clv_img_status_set_name(footer, clv_strdup_printf("Council-1893/Council-1893-%04d.jpg", position));
        clv_img_status_set_display_list(footer, {"Council-1893.pdf", clv_strdup_printf("page %d", position)});
        clv_img_status_set_sign(footer, position == 147 ? 3 : 0);
        clv_img_status_set_mark(footer, position == 147);
        clv_img_status_set_user_name(footer, position == 147 ? "Register of ships" : "");
        // Connected after the setters, so filling in the footer prints nothing. footer and
        // position are captured by value, as both loop variables are gone when the user edits.
        on_signal(footer, "user-name-changed", [footer, position] {
            printf("page %d: 0x%x >%s< >%s< %d\n", position, clv_img_status_get_changed_mask(footer),
                   clv_img_status_get_user_name(footer).c_str(),
                   clv_img_status_get_masking_name(footer).c_str(), clv_img_status_get_mark(footer));
        });
        gtk_container_add(GTK_CONTAINER(row), footer);
    }
    run_window(window_new(row));
    return 0;
}

int main_img_list_view(int argc, char **argv)
{
    // The window comes from clv_top_new and not from window_new, so "destroy" has to be connected
    // here for closing to end the loop.
    GtkWidget *window = clv_top_new(1024, 600), *list = clv_file_list_new();
    gtk_widget_set_name(window, "ClvFileListTop");
    g_signal_connect(window, "destroy", G_CALLBACK(misc_destroy), nullptr);
    gtk_container_add(GTK_CONTAINER(window), list);
    if (argc > 1)
        clv_file_list_set_list(list, argv[1]);
    run_window(window);
    return 0;
}

int main_move_images(int, char **)
{
    dbg_printf("entry\n");
    clv_dialog_run_with_toplevel(clv_dlg_img_move_new(), nullptr, true);
    dbg_printf("exit\n");
    return 0;
}

int main_kvn_device_finder(int, char **)
{
    clv_device_finder_run_standalone();
    return 0;
}

int main_scanner_edit(int, char **)
{
    GtkWidget *editor = clv_scanner_edit_new();
    clv_scanner_edit_set_mode(editor, SCANNER_EDIT_NEW);
    clv_dialog_run_with_toplevel(editor, nullptr, true);
    return 0;
}

constexpr char PEDALS[] = "midi-monitor.kvn-cfg"; // in the working folder

int main_midi_select(int, char **)
{
    // Null stands in place of an event handler, where main_sidebar_edit gives one. The result is
    // kept while the monitor is stopped, and then becomes the exit status.
    midi_monitor_init(nullptr);
    midi_devices_load_file(PEDALS);
    const int result = clv_midi_select_run(nullptr, PEDALS);
    midi_monitor_deinit();
    return result;
}

// A null title keeps the dialog's own. clv_dialog_run returns 0 if the choice was taken; only then
// is the text printed, and it is read before the dialog is destroyed. The exit status is 0 either
// way.
int edit_program(const char *title)
{
    GtkWidget *dialog = clv_hotkey_edit_new();
    if (title)
        clv_dialog_set_title(dialog, title);
    const bool taken = clv_dialog_run(dialog) == 0;
    if (taken)
        printf("%s", clv_hotkey_edit_get_hotkey_str(dialog).c_str());
    gtk_widget_destroy(dialog);
    return 0;
}

int main_hotkey_edit(int, char **) { return edit_program(nullptr); }
int main_ctrlbar_edit(int, char **) { return edit_program("Select Ctrlbar Commands"); }

int main_sidebar_edit(int, char **)
{
    GtkWidget *editor = clv_signal_hotkey_new();
    clv_dialog_set_title(editor, "Select Sidebar Commands");
    clv_signal_hotkey_set_standalone(editor, true);
    // The hotkeys are set up before the monitor starts, because hotkey_db_midi_event can be called
    // from then on.
    hotkey_db_init(editor);
    midi_monitor_init(hotkey_db_midi_event);
    midi_devices_load_file(PEDALS);
    g_signal_connect(editor, "destroy", G_CALLBACK(misc_destroy), nullptr);
    gtk_widget_show(editor);
    kvn_gtk_main();
    // Written back to the file that was loaded, with no question asked, and while the monitor is
    // still up.
    midi_devices_save_file(PEDALS);
    midi_monitor_deinit();
    return 0;
}

int main_list_embedded(int, char **)
{
    GtkWidget *dialog = clv_list_embedded_new();
    // Both buttons are offered, but only SELECT_DONE prints a file; other answers end without
    // output.
    clv_select_set_policy(dialog, SELECT_EXECUTE_BUTTON | SELECT_SELECT_BUTTON);
    clv_select_set_path(dialog, "./", "../test-scripte/lua", nullptr, ".lua");
    if (clv_dialog_run(dialog) == SELECT_DONE)
        debug_printf(__func__, __LINE__, "---->%s<\n", clv_select_get_file(dialog).c_str());
    gtk_widget_destroy(dialog);
    return 0;
}

int main_kvn_properties(int, char **)
{
    clv_dialog_run_with_toplevel(clv_kvn_prop_new(), nullptr, true);
    return 0;
}

// Some functions have two names, such as "font-select" and "font-sel" or "sim" and "-sim". "tools"
// is the one row that is SHARED and works without GTK; the others count on GTK having been
// started.
constexpr test_row ROWS[] = {
    {"dialog-combo", WINDOW, main_dialog_combo_test},
    {"status-put", WINDOW, main_status_put},
    {"simple-window", WINDOW, main_simple_window},
    {"note-book", WINDOW, main_note_book},
    {"display", WINDOW, main_display},
    {"font-select", WINDOW, main_font_select},
    {"font-sel", WINDOW, main_font_select},
    {"file-sel-multiple-win", WINDOW, main_file_sel_multiple},
    {"file-sel-multiple-unix", WINDOW, main_file_sel_multiple},
    {"job", WINDOW, main_kvn_job},
    {"job-browser", WINDOW, main_kvn_job_browser},
    {"custom-format", WINDOW, main_custom_format},
    {"shipyard", WINDOW, main_custom_format},
    {"dialog-image-files", WINDOW, main_dialog_image_files},
    {"dialog-trace-log", WINDOW, main_dialog_trace_log},
    {"meta-data-pdf", WINDOW, main_meta_data_pdf_test},
    {"date-edit", WINDOW, main_date_edit},
    {"-mask", WINDOW, main_job_mask},
    {"settings", WINDOW, main_settings},
    {"kvn-properties", WINDOW, main_kvn_properties},
    {"device-finder", WINDOW, main_kvn_device_finder},
    {"scanner-edit", WINDOW, main_scanner_edit},
    {"sim", WINDOW, main_sim},
    {"-sim", WINDOW, main_sim},
    {"img-mng", WINDOW, main_img_mng},
    {"img-list-view", WINDOW, main_img_list_view},
    {"image-status", WINDOW, main_image_status},
    {"move-images", WINDOW, main_move_images},
    {"-move-images", WINDOW, main_move_images},
    {"tools", SHARED, main_tools},
    {"draw", WINDOW, main_draw},
    {"view", WINDOW, main_view},
    {"tool-box", WINDOW, main_tool_box},
    {"modes", WINDOW, main_modes},
    {"user", WINDOW, main_user},
    {"login", WINDOW, main_login},
    {"wise-edit", WINDOW, main_wise_edit},
    {"sidebar-edit", WINDOW, main_sidebar_edit},
    {"ctrlbar-edit", WINDOW, main_ctrlbar_edit},
    {"list-embedded", WINDOW, main_list_embedded},
    {"-list-embedded", WINDOW, main_list_embedded},
    {"hotkey-edit", WINDOW, main_hotkey_edit},
    {"signal-edit", WINDOW, main_signal_edit},
    {"midi-select", WINDOW, main_midi_select},
};

} // namespace

// Filled in before any code runs, since ROWS is a constant; the extern in test_row.h makes the
// name visible to the driver.
const std::span<const test_row> WINDOW_TESTS = ROWS;
