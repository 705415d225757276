#include "settings/clv_device_finder.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/button_grid.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_show_file.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/tool_path.h"
#include "parameters/drx_info_show.h"
#include "platform/process.h"
#include "platform/worker.h"
#include "scanner/device_finder.h"
#include "script/script_signal.h"
#include "settings/clv_drx_connect.h"
#include "settings/clv_ip_range.h"
#include "settings/clv_parbox_top.h"
#include "settings/clv_scanner_edit.h"
#include "settings/drx_get_par.h"

#include <algorithm>
#include <ctime>

namespace
{

bool standalone = false;
std::function<GtkWidget *(const kvn_scanner_cfg &scanner)> quick_scan; // empty: a program of its own

// When a button can be pressed: by how many scanners are selected.
enum selection : unsigned { NONE = 1, ONE = 2, SEVERAL = 4, ANY = NONE | ONE | SEVERAL, BUSY_TOO = 8 };

struct clv_device_finder {
    explicit clv_device_finder(GtkWidget *its);

    // ---- what it is made of ----
    std::vector<record_column<found_device>> columns();
    void add_buttons();
    void add_search_buttons(button_grid &grid);
    void add_scanner_buttons(button_grid &grid);
    void add(button_grid &grid, const char *label, const char *tooltip, unsigned when,
             std::function<void()> act);
    void fill_menu(GtkMenuShell *menu);

    // ---- what it shows ----
    void show();
    void update_buttons();
    void tell(const char *icon, const char *text) const { clv_status_msg(self, icon_get(icon), text); }
    void beside(GtkWidget *window) const;

    // ---- what the user does ----
    std::vector<std::string> selected_ids() const;
    void select();
    void close();
    void edit(const char *id);
    void remove();
    void undo();
    void start(device_action action);
    void search(bool refresh);
    void stop();
    bool browse_firmware();
    void show_settings();
    void show_info();
    void scan_quickly();
    void open_page(const char *page);
    void each_on(const std::function<void(const kvn_scanner_cfg &)> &act);

    GtkWidget *const self;
    const bool is_extended = standalone || global_prop.debug_flags & DEBUG_EXTENDED_FINDER;
    device_finder finder;
    record_table<found_device> table;
    struct button {
        GtkWidget *widget;
        unsigned when;
    };
    std::vector<button> buttons;
    GtkWidget *undo_button = nullptr, *firmware_label = nullptr, *settings_window = nullptr;
    std::string firmware = kvn_env_cfg_get_str("KvnProperties.ScannerFirmware", "");
    bool was_searching = false;
    kvn_scanner_cfg chosen;
    guint progress_timer = 0;
    worker background;
};

std::string date_of(uint64_t seconds)
{
    const time_t time = static_cast<time_t>(seconds);
    tm parts;
    char text[32] = "";
    if (seconds && localtime_r(&time, &parts))
        strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &parts);
    return text;
}

std::string power_text(const found_device &device)
{
    return device.power == found_device::ON    ? lang_get_string("device-finder", "On")
           : device.power == found_device::OFF ? lang_get_string("device-finder", "Off")
                                               : "";
}

clv_device_finder::clv_device_finder(GtkWidget *its)
    : self(its),
      finder(KVN_ENV.path_cfg_scanner, gen_path({KVN_ENV.path_drx_tmp, "scanner-dialog-undo"}),
             [this] { show(); }),
      table(
          columns(), [](const found_device &each) { return each.scanner.id; },
          [](const found_device &each) {
              return each.scanner.name + "\n" + each.scanner.host + "\n" + each.scanner.id;
          })
{
    gtk_widget_set_name(self, "DeviceFinder");
    clv_dialog_set_title(self, standalone ? lang_get_string("device-finder", "Device Finder")
                                          : lang_get_string("device-finder", "Choose the scanner"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), is_extended ? 1240 : 1120, is_extended ? 640 : 480);
    GtkWidget *area = clv_dialog_get_user_area(self);
    gtk_box_pack_start(GTK_BOX(area), table.scrolled, TRUE, TRUE, 0);
    if (is_extended) {
        firmware_label = gtk_label_new(firmware.c_str());
        gtk_misc_set_alignment(GTK_MISC(firmware_label), 0, 0.5);
        gtk_label_set_ellipsize(GTK_LABEL(firmware_label), PANGO_ELLIPSIZE_START);
        clv_dialog_add_widget(self, nullptr, firmware_label, lang_get_string("device-finder", "Firmware"));
    }
    add_buttons();

    gtk_tree_selection_set_mode(table.selection(), GTK_SELECTION_MULTIPLE);
    on_signal(table.selection(), "changed", [this] { update_buttons(); });
    on_signal(table.view(), "row-activated", [this] { select(); });
    on_event(table.view(), "button-press-event", [this](GdkEvent *event) {
        const GdkEventButton &click = event->button;
        if (click.window == gtk_tree_view_get_bin_window(table.view()) &&
            !gtk_tree_view_get_path_at_pos(table.view(), int(click.x), int(click.y), nullptr, nullptr,
                                           nullptr, nullptr))
            gtk_tree_selection_unselect_all(table.selection());
        return false;
    });
    on_table_menu(table.view(), [this](GtkMenuShell *menu) { fill_menu(menu); });
    // Escape and the window's own button are as good as "Close".
    on_signal(self, "close", [this] { clv_device_finder_save_scanner_list(self); });
    on_event(self, "delete-event", [this](GdkEvent *) {
        clv_device_finder_save_scanner_list(self);
        return false;
    });
    on_signal(self, "destroy", [this] {
        finder.end();
        background.stop();
        if (progress_timer)
            g_source_remove(std::exchange(progress_timer, 0));
        if (settings_window)
            gtk_widget_destroy(settings_window);
    });
    show();
    if (!standalone)
        table.select(kvn_scanner_cfg_get_chosen());
}

// ---- the columns ----

std::vector<record_column<found_device>> clv_device_finder::columns()
{
    using column = record_column<found_device>;
    const auto of = [](const char *title, int width, std::string kvn_scanner_cfg::*text) {
        return column{.title = title, .width = width, .text = [text](const found_device &each) {
                          return each.scanner.*text;
                      }};
    };
    std::vector<column> all = {
        of(lang_get_string("device-finder", "Scanner ID"), 110, &kvn_scanner_cfg::id),
        of(lang_get_string("device-finder", "Scanner name"), 170, &kvn_scanner_cfg::name),
        of(lang_get_string("device-finder", "Address"), 150, &kvn_scanner_cfg::host),
        of(lang_get_string("device-finder", "Proxy"), 50, &kvn_scanner_cfg::proxy),
        of(lang_get_string("device-finder", "Devicename"), 80, &kvn_scanner_cfg::device_name),
        of(lang_get_string("device-finder", "Firmware"), 60, &kvn_scanner_cfg::firmware_version),
        {.title = lang_get_string("device-finder", "On/off"), .width = 50, .text = power_text},
        {.title = lang_get_string("device-finder", "Status"),
         .width = is_extended ? 230 : 150, // "Upload firmware 123456789"
         .text = &found_device::status_text},
        {.title = lang_get_string("device-finder", "Quick select"),
         .width = 60,
         .number = [](const found_device &each) { return double(each.scanner.quick_select_combo); },
         .checked = [](const found_device &each) { return each.scanner.quick_select_combo; },
         .toggled =
             [this](const found_device &each) {
                 finder.set_quick_select(each.scanner.id, !each.scanner.quick_select_combo);
             }},
    };
    for (const size_t long_text : {1, 2}) // never pushes the others out of sight
        all[long_text].expands = true;
    if (!is_extended)
        return all;
    // Behind the others, which stay in sight.
    for (const auto &[title, text] :
         {std::pair{lang_get_string("device-finder", "SMB name"), &kvn_scanner_cfg::smb_name},
          std::pair{lang_get_string("device-finder", "INFO SMB name"), &kvn_scanner_cfg::info_smb_name},
          std::pair{lang_get_string("device-finder", "IP2"), &kvn_scanner_cfg::ip2},
          std::pair{lang_get_string("device-finder", "Gateway"), &kvn_scanner_cfg::gateway},
          std::pair{lang_get_string("device-finder", "Netmask"), &kvn_scanner_cfg::netmask},
          std::pair{lang_get_string("device-finder", "Host name"), &kvn_scanner_cfg::hostname},
          std::pair{lang_get_string("device-finder", "VD_LFPVersion"), &kvn_scanner_cfg::lfp_version},
          std::pair{lang_get_string("device-finder", "VD_HPVersion"), &kvn_scanner_cfg::hp_version},
          std::pair{lang_get_string("device-finder", "VD_SCVersion"), &kvn_scanner_cfg::sc_version},
          std::pair{lang_get_string("device-finder", "Mac"), &kvn_scanner_cfg::mac},
          std::pair{lang_get_string("device-finder", "Mac2"), &kvn_scanner_cfg::mac2}})
        all.push_back(of(title, 50, text));
    all.push_back({.title = lang_get_string("device-finder", "Last on"),
                   .width = 130,
                   .text = [](const found_device &each) { return date_of(each.scanner.last_on_time); },
                   .number = [](const found_device &each) { return double(each.scanner.last_on_time); }});
    return all;
}

// ---- the buttons ----

void clv_device_finder::add(button_grid &grid, const char *label, const char *tooltip, unsigned when,
                            std::function<void()> act)
{
    buttons.push_back({grid.add(label, tooltip, std::move(act)), when});
}

void clv_device_finder::add_buttons()
{
    button_grid grid(self);
    if (is_extended) {
        add_search_buttons(grid);
        grid.begin_row(lang_get_string("device-finder", "List"));
    }
    if (!standalone)
        add(grid, lang_get_string("device-finder", "_Select"),
            lang_get_string("device-finder", "Select scanner"), ONE, [this] { select(); });
    add(grid, lang_get_string("device-finder", "_Add"), lang_get_string("device-finder", "Add new scanner"),
        ANY, [this] { edit(nullptr); });
    add(grid, lang_get_string("device-finder", "_Edit"), lang_get_string("device-finder", "Edit scanner"),
        ONE, [this] { edit(selected_ids()[0].c_str()); });
    add(grid, lang_get_string("device-finder", "_Refresh"),
        lang_get_string("device-finder", "The selected scanners are updated by ip address. The address is "
                                         "not changed."),
        ONE | SEVERAL, [this] { start(DEVICE_REFRESH); });
    add(grid, lang_get_string("device-finder", "_Remove"),
        lang_get_string("device-finder", "Remove selected scanner"), ONE, [this] { remove(); });
    add(grid, lang_get_string("device-finder", "_Undo"),
        lang_get_string("device-finder", "Undo remove scanner"), ANY, [this] { undo(); });
    undo_button = buttons.back().widget;
    if (is_extended) {
        add_scanner_buttons(grid);
        grid.leave_out();
    }
    add(grid, lang_get_string("common", "_Close"), lang_get_string("device-finder", "Close this window"),
        ANY | BUSY_TOO, [this] { close(); });
}

void clv_device_finder::add_search_buttons(button_grid &grid)
{
    grid.begin_row(lang_get_string("device-finder", "Search"));
    add(grid, lang_get_string("device-finder", "_Search Scanner"),
        lang_get_string("device-finder", "Scanners are searched for via /cgi/drxinfo url and those that are "
                                         "not in the list are added."),
        ANY, [this] { search(false); });
    add(grid, lang_get_string("device-finder", "_Refresh all Infos"),
        lang_get_string("device-finder",
                        "Scanners are searched for via /cgi/drxinfo url. The scanners in the list are "
                        "updated. The scanners that are not in the list are added."),
        ANY, [this] { search(true); });
    for (const auto &[label, name] :
         {std::pair{lang_get_string("device-finder", "Copy SMB name to Address"), &kvn_scanner_cfg::smb_name},
          std::pair{lang_get_string("device-finder", "Copy Info name to Address"),
                    &kvn_scanner_cfg::info_smb_name}})
        add(grid, label, label, ONE | SEVERAL,
            [this, name = name] { finder.copy_name(selected_ids(), name); });
    add(grid, lang_get_string("common", "_Stop"), lang_get_string("device-finder", "Stop selected"),
        ANY | BUSY_TOO, [this] { stop(); });
}

void clv_device_finder::add_scanner_buttons(button_grid &grid)
{
    grid.begin_row(lang_get_string("device-finder", "Scanner"));
    add(grid, lang_get_string("device-finder", "_Wakeup"), lang_get_string("device-finder", "Wakeup Scanner"),
        ONE | SEVERAL, [this] { start(DEVICE_WAKE_UP); });
    add(grid, lang_get_string("device-finder", "_Reboot"), lang_get_string("device-finder", "Reboot Scanner"),
        ONE | SEVERAL, [this] { start(DEVICE_REBOOT); });
    add(grid, lang_get_string("device-finder", "_Shutdown"),
        lang_get_string("device-finder", "Shutdown Scanner"), ONE | SEVERAL,
        [this] { start(DEVICE_SHUTDOWN); });
    add(grid, lang_get_string("device-finder", "_Settings"),
        lang_get_string("device-finder", "Get scanner settings"), ONE, [this] { show_settings(); });
    add(grid, lang_get_string("device-finder", "_Info"),
        lang_get_string("device-finder", "Get scanner infos"), ONE, [this] { show_info(); });

    grid.begin_row(lang_get_string("device-finder", "Open"));
    for (const auto &[label, page] :
         {std::pair{lang_get_string("device-finder", "Scanner(Main)"), ""},
          std::pair{lang_get_string("device-finder", "Setup(User)"), "cgi/setupmenu.cgi"},
          std::pair{lang_get_string("device-finder", "Setup(Poweruser)"), "cgi/slogin.cgi?setup+Poweruser"},
          std::pair{lang_get_string("device-finder", "Setup(Admin)"), "cgi/slogin.cgi?setup+Admin"}})
        add(grid, label, nullptr, ONE, [this, page = page] { open_page(page); });
    add(grid, lang_get_string("device-finder", "Quick_scan"),
        lang_get_string("device-finder", "Open QuickScan"), ONE, [this] { scan_quickly(); });

    grid.begin_row(lang_get_string("device-finder", "Firmware"));
    add(grid, lang_get_string("device-finder", "_Browse firmware"),
        lang_get_string("device-finder", "Browse firmware file"), ANY, [this] { browse_firmware(); });
    add(grid, lang_get_string("device-finder", "_Update with reboot"),
        lang_get_string("device-finder", "Update Scanner with reboot"), ONE | SEVERAL,
        [this] { start(DEVICE_UPDATE_REBOOT); });
    add(grid, lang_get_string("device-finder", "_Update with shutdown"),
        lang_get_string("device-finder", "Update Scanner with shutdown"), ONE | SEVERAL,
        [this] { start(DEVICE_UPDATE_SHUTDOWN); });
}

void clv_device_finder::fill_menu(GtkMenuShell *menu)
{
    const auto entry = [&](const char *label, bool possible, std::function<void()> act) {
        GtkWidget *item = gtk_menu_item_new_with_label(label);
        gtk_widget_set_sensitive(item, possible);
        on_signal(item, "activate", std::move(act));
        gtk_menu_shell_append(menu, item);
    };
    const bool has_one = gtk_tree_selection_count_selected_rows(table.selection()) == 1;
    if (!standalone)
        entry(lang_get_string("job-browser", "Select"), has_one, [this] { select(); });
    const bool is_free = !finder.is_searching(); // as for the buttons
    entry(lang_get_string("job-browser", "Add"), is_free, [this] { edit(nullptr); });
    entry(lang_get_string("job-browser", "Edit"), is_free && has_one,
          [this] { edit(selected_ids()[0].c_str()); });
    entry(lang_get_string("job-browser", "Remove"), is_free && has_one, [this] { remove(); });
    entry(lang_get_string("job-browser", "Undo"), is_free && finder.can_undo(), [this] { undo(); });
}

// ---- what it shows ----

void clv_device_finder::show()
{
    table.set(finder.devices());
    if (std::exchange(was_searching, finder.is_searching()) != was_searching)
        clv_dialog_set_status_line(self, was_searching ? LINE_WORK : LINE_DEFAULT,
                                   was_searching ? lang_get_string("device-finder", "Info URL check running")
                                                 : nullptr);
    update_buttons();
    const bool is_busy =
        std::ranges::any_of(finder.devices(), [](const found_device &each) { return each.task != nullptr; });
    if (is_busy && !progress_timer)
        progress_timer = g_timeout_add(
            100,
            [](gpointer view) -> gboolean {
                return gtk_widget_queue_draw(GTK_WIDGET(view)), G_SOURCE_CONTINUE;
            },
            table.view());
    if (!is_busy && progress_timer)
        g_source_remove(std::exchange(progress_timer, 0));
}

void clv_device_finder::update_buttons()
{
    const int count = gtk_tree_selection_count_selected_rows(table.selection());
    const unsigned now = finder.is_searching() ? BUSY_TOO : count == 0 ? NONE : count == 1 ? ONE : SEVERAL;
    for (const button &each : buttons)
        gtk_widget_set_sensitive(each.widget,
                                 each.when & now && (each.widget != undo_button || finder.can_undo()));
    // The keys always go somewhere, also when the button that was pressed cannot be pressed any more.
    if (GtkWidget *focus = gtk_window_get_focus(GTK_WINDOW(self)); !focus || !gtk_widget_is_sensitive(focus))
        gtk_widget_grab_focus(GTK_WIDGET(table.view()));
}

// This window waits for an answer, and so do all others. What it opens can be used beside it.
void clv_device_finder::beside(GtkWidget *window) const
{
    GtkWindowGroup *own = gtk_window_group_new();
    gtk_window_group_add_window(own, GTK_WINDOW(window));
    g_object_unref(own); // the window has it
    gtk_window_set_transient_for(GTK_WINDOW(window), GTK_WINDOW(self));
    gtk_window_present(GTK_WINDOW(window));
}

// ---- choosing ----

std::vector<std::string> clv_device_finder::selected_ids() const
{
    std::vector<std::string> ids;
    for (const found_device &each : table.all_selected())
        ids.push_back(each.scanner.id);
    return ids;
}

void clv_device_finder::select()
{
    if (standalone)
        return;
    if (const found_device *device = table.selected())
        chosen = device->scanner;
    clv_device_finder_save_scanner_list(self);
    clv_dialog_quit(self, 0);
}

void clv_device_finder::close()
{
    if (!clv_dialog_check_discard(self))
        return;
    clv_device_finder_save_scanner_list(self);
    clv_dialog_quit(self, 1);
}

// ---- definitions ----

void clv_device_finder::edit(const char *id)
{
    clv_scanner_edit_set_standalone(standalone);
    GtkWidget *editor = clv_scanner_edit_new();
    clv_scanner_edit_set_standalone(false);
    if (id)
        clv_scanner_edit_set_file(editor, gen_path({KVN_ENV.path_cfg_scanner, id}).c_str());
    clv_scanner_edit_set_mode(editor, id ? SCANNER_EDIT_FILE : SCANNER_EDIT_NEW);
    const bool is_saved = clv_dialog_run_with_toplevel(editor, self, false) == 0;
    const std::string saved = clv_scanner_edit_get_id(editor);
    gtk_widget_destroy(editor);
    if (!is_saved)
        return;
    finder.load();
    show();
    table.select(saved);
    gtk_widget_grab_focus(GTK_WIDGET(table.view())); // Return takes it
}

void clv_device_finder::remove()
{
    const std::vector<std::string> ids = selected_ids();
    if (ids.empty() || !clv_yes_no(self, lang_get_string("device-finder", "Remove scanner definition?")))
        return;
    if (!finder.remove(ids[0]))
        tell("dlg_error", lang_get_string("device-finder", "The scanner definition cannot be removed"));
}

void clv_device_finder::undo()
{
    if (const std::string id = finder.undo(); !id.empty())
        table.select(id);
    else
        tell("dlg_error", lang_get_string("device-finder", "The scanner definition cannot be restored"));
}

// ---- scanners ----

void clv_device_finder::start(device_action action)
{
    const bool is_update = action == DEVICE_UPDATE_REBOOT || action == DEVICE_UPDATE_SHUTDOWN;
    if (is_update && firmware.empty() && !browse_firmware())
        return;
    if (finder.start(selected_ids(), action, firmware) > 0)
        tell("dlg_info", lang_get_string("device-finder", "One or more scanners are off"));
}

void clv_device_finder::stop()
{
    finder.stop_search();
    finder.stop(selected_ids());
}

void clv_device_finder::search(bool refresh)
{
    if (finder.is_searching())
        return tell("dlg_info", lang_get_string("device-finder", "URL Info threads running"));
    const std::string path = gen_path({KVN_ENV.path_cfg_scanner, "ip-range.kvn-cfg"});
    GtkWidget *dialog = clv_ip_range_new();
    clv_ip_range_read_file(dialog, path.c_str());
    if (clv_dialog_run_with_toplevel(dialog, self, false) == 0) {
        clv_ip_range_save_file(dialog, path.c_str());
        if (std::vector<ip_range> ranges = clv_ip_range_get(dialog); !ranges.empty())
            finder.search(std::move(ranges), refresh);
    }
    gtk_widget_destroy(dialog);
}

bool clv_device_finder::browse_firmware()
{
    const path_parts now = clv_split_path_file(firmware);
    const std::string path =
        file_sel_read(self, lang_get_string("device-finder", "Select firmware"),
                      firmware.empty() ? nullptr : now.directory.c_str(), now.file.c_str(),
                      {{lang_get_string("device-finder", "Compressed file (*.zip)"), "*.zip"}});
    if (path.empty())
        return false;
    firmware = path;
    gtk_label_set_text(GTK_LABEL(firmware_label), firmware.c_str());
    kvn_env_cfg_set_str("KvnProperties.ScannerFirmware", firmware.c_str());
    return true;
}

void clv_device_finder::each_on(const std::function<void(const kvn_scanner_cfg &)> &act)
{
    int off = 0;
    for (const found_device &each : table.all_selected())
        if (each.power == found_device::ON)
            act(each.scanner);
        else
            ++off;
    if (off > 0)
        tell("dlg_info", lang_get_string("device-finder", "One or more scanners are off"));
}

void clv_device_finder::show_settings()
{
    each_on([this](const kvn_scanner_cfg &scanner) {
        background.run(
            [scanner](const std::stop_token &stop) {
                return drx_get_par(nullptr, scanner.host.c_str(), scanner.proxy.c_str(), nullptr, stop);
            },
            [this, scanner](const std::shared_ptr<drx_par> &par) {
                if (!par)
                    return;
                if (!settings_window) {
                    settings_window = clv_parbox_top_new(PARBOX_FORCE_ALL);
                    on_signal(settings_window, "destroy", [this] { settings_window = nullptr; });
                    clv_parbox_set_native(clv_parbox_top_get_parbox(settings_window), true);
                }
                clv_parbox_top_set(settings_window, par);
                gtk_window_set_title(GTK_WINDOW(settings_window), scanner.host.c_str());
                beside(settings_window);
            });
    });
}

void clv_device_finder::show_info()
{
    each_on([this](const kvn_scanner_cfg &scanner) {
        const std::string path = gen_path({KVN_ENV.path_log, "settings-tmp-file"});
        background.run(
            [scanner, path](const std::stop_token &stop) {
                return drx_info_show(path.c_str(), scanner.host.c_str(),
                                     scanner.proxy.empty() ? nullptr : scanner.proxy.c_str(), stop);
            },
            [this, path, host = scanner.host](int result) {
                if (result != 0) // the file is about another scanner
                    tell("dlg_error",
                         (lang_get_string("common", "ERROR: write file") + ("\n" + path)).c_str());
                else if (GtkWidget *window = clv_show_file(path.c_str(), host.c_str()))
                    beside(window);
            });
    });
}

void clv_device_finder::scan_quickly()
{
    each_on([this](const kvn_scanner_cfg &scanner) {
        if (quick_scan)
            return beside(quick_scan(scanner));
        std::vector<std::string> program = {tool_path("", "quickscan"), "-host", scanner.host};
        if (!scanner.proxy.empty())
            program.insert(program.end(), {"-proxy", scanner.proxy});
        if (process_start(program))
            tell("dlg_error", lang_get_string("device-finder", "Quick scan does not start"));
    });
}

void clv_device_finder::open_page(const char *page)
{
    if (const found_device *device = table.selected())
        open_document(("http://" + device->scanner.host + "/" + page).c_str());
}

clv_device_finder &self_of(GtkWidget *finder) { return members<clv_device_finder>(finder); }

int setup_scanner(const script_signal_call &call, GtkWidget *window)
{
    GtkWidget *finder = clv_device_finder_new();
    const bool has_changed =
        clv_dialog_run_with_toplevel(finder, call.sender ? call.sender : window, false) == 0 &&
        clv_device_finder_if_changed(finder);
    const std::string id = clv_device_finder_get_id(finder);
    gtk_widget_destroy(finder);
    if (has_changed) {
        kvn_scanner_cfg_choose(id);
        kvn_script_signal_send(
            {.name = "signal-script-scanner-changed", .owner = call.handler_owner, .sender = call.sender});
    }
    return 0;
}

} // namespace

GType clv_device_finder_get_type()
{
    static const GType type = widget_class<clv_device_finder>("ClvDeviceFinder", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_device_finder_new() { return widget_new(clv_device_finder_get_type()); }

void clv_device_finder_set_standalone(bool on) { standalone = on; }

void clv_device_finder_run_standalone()
{
    const auto set = [](bool on) {
        clv_device_finder_set_standalone(on);
        clv_drx_connect_set_standalone(on);
        clv_drx_connect_set_auto_close(on);
    };
    set(true);
    clv_dialog_run_with_toplevel(clv_device_finder_new(), nullptr, true);
    set(false);
    kvn_env_cfg_write();
}

void clv_device_finder_set_quick_scan(std::function<GtkWidget *(const kvn_scanner_cfg &scanner)> open)
{
    quick_scan = std::move(open);
}

bool clv_device_finder_if_changed(GtkWidget *finder) { return !self_of(finder).chosen.id.empty(); }

std::string clv_device_finder_get_id(GtkWidget *finder) { return self_of(finder).chosen.id; }

kvn_scanner_cfg clv_device_finder_get_scanner_cfg(GtkWidget *finder) { return self_of(finder).chosen; }

void clv_device_finder_save_scanner_list(GtkWidget *finder)
{
    if (self_of(finder).finder.save_quick_list())
        kvn_script_signal_send("signal-script-scanner-list-changed");
}

void clv_device_finder_listen(GtkWidget *window)
{
    kvn_script_signal_add(window, nullptr, nullptr, "signal-kvn-setup-scanner",
                          [window](const script_signal_call &call) { return setup_scanner(call, window); });
}
