#include "windows/clv_finalize.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_show_file.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/table_menu.h"
#include "finalize/finalize_log.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "platform/gui_call.h"
#include "platform/process.h"
#include "script/clv_script.h"
#include "script/clv_status_signal.h"
#include "script/signal_command.h"
#include "windows/clv_finalize_prop.h"
#include "windows/clv_list_path.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <cstring>
#include <map>

namespace
{

constexpr char SHUT_DOWN[] = "signal-finalize-shutdown-after-finalize",
               HIBERNATE[] = "signal-finalize-hibernation-after-finalize";

enum column {
    ORDER, // of the queue
    JOB_ID,
    RANK,
    RANK_TEXT,
    JOB_NAME,
    CREATE_TIME,
    CREATE_DATE,
    STATUS,
    ICON,
    IMAGE_PATH,
    PROCESS,
    ERRORS,
    IMAGES,
    PROGRESS,
    COLUMNS
};

GdkPixbuf *square(guint32 colour)
{
    GdkPixbuf *pixbuf = gdk_pixbuf_new(GDK_COLORSPACE_RGB, FALSE, 8, 12, 12);
    gdk_pixbuf_fill(pixbuf, colour);
    return pixbuf;
}

std::string date_of(int seconds)
{
    if (seconds <= 0)
        return {};
    const time_t time = seconds;
    tm local = {};
    char text[32];
    strftime(text, sizeof text, "%Y-%m-%d %H:%M", localtime_r(&time, &local));
    return text;
}

const char *process_of(const finalize_row &row)
{
    if (row.status != FINALIZE_STATUS_RUNNING)
        return "";
    return row.phase == PHASE_CREATE    ? lang_get_string("finalize", "Create job")
           : row.phase == PHASE_EXECUTE ? lang_get_string("finalize", "Execute job")
                                        : "";
}

std::string images_of(const finalize_row &row)
{
    if (row.total <= 0)
        return {};
    // While the files are made, the position is that of the page in work, from 0.
    const int image = row.phase == PHASE_EXECUTE ? row.position + 1 : row.position;
    return clv_strdup_printf("%d/%d", std::clamp(image, 0, row.total), row.total);
}

// In the menu, once the choice that led to it has been handled: until then, a menu item keeps what was
// chosen.
void show_power(power_action action)
{
    gui_post(
        [action] {
            kvn_script_signal_update(nullptr, SHUT_DOWN, UPDATE_OFF, action == POWER_SHUT_DOWN ? "1" : "0");
            kvn_script_signal_update(nullptr, HIBERNATE, UPDATE_OFF, action == POWER_HIBERNATE ? "1" : "0");
        },
        G_PRIORITY_DEFAULT_IDLE);
}

// What has no window of its own speaks where the user looks: in the main program that is not this window,
// which is hidden most of the time.
GtkWidget *new_status()
{
    GtkWidget *status =
        global_prop.finalize_standalone ? clv_status_new() : widget_new(clv_status_get_type());
    clv_status_follow_signal(status);
    return status;
}

struct clv_finalize {
    explicit clv_finalize(GtkWidget *widget);
    ~clv_finalize();

    void add_columns();
    void add_column(const char *title, GtkCellRenderer *cell, const char *attribute, int column, int sort_by,
                    int width);
    void add_action(finalize_action action, const char *button, const char *menu,
                    std::function<void(const std::string &job_id)> act);
    void add_actions();
    void clear_status();
    void say(const std::string &text, unsigned kind = CLV_STATUS_INFO);
    void arrange();
    void follow_user();
    void listen(); // to signals

    std::string selected() const; // the job id; empty: none
    void show_row(const finalize_row &row, int order);
    void show_rows();
    void update_actions();
    void started(GtkTreeIter &place);
    void present();

    void show_log(const std::string &job_id);
    void save_log_files(const std::string &job_id);
    void open(const std::string &job_id);

    GtkWidget *const self;
    GtkListStore *const store;
    GtkWidget *const view, *const buttons, *const status;
    GdkPixbuf *const ready_icon = square(0x00ff00ff), *const error_icon = square(0xff0000ff);
    std::vector<std::pair<finalize_action, GtkAction *>> actions; // in the order of the buttons
    GtkWidget *log_window = nullptr;                              // null: none
    int policy = 0;

    struct shown_row {
        GtkTreeIter place;
        int order;
        finalize_row row;
    };
    std::map<std::string, shown_row> shown; // by job id
    std::unique_ptr<finalize_queue> queue;  // null: it is being made, or the widget has gone
};

clv_finalize &self_of(GtkWidget *widget) { return members<clv_finalize>(widget); }

clv_finalize::clv_finalize(GtkWidget *widget)
    : self(widget),
      store(gtk_list_store_new(COLUMNS, G_TYPE_INT, G_TYPE_STRING, G_TYPE_INT, G_TYPE_STRING, G_TYPE_STRING,
                               G_TYPE_INT, G_TYPE_STRING, G_TYPE_STRING, GDK_TYPE_PIXBUF, G_TYPE_STRING,
                               G_TYPE_STRING, G_TYPE_INT, G_TYPE_STRING, G_TYPE_INT)),
      view(gtk_tree_view_new_with_model(GTK_TREE_MODEL(store))),
      buttons(gtk_hbox_new(FALSE, 4)),
      status(new_status())
{
    clv_status_set_app(status, STATUS_APP_FINALIZE);
    clear_status();
    add_columns();
    add_actions();
    arrange();
    follow_user();
    listen();
    on_signal(self, "destroy", [this] {
        queue = nullptr; // a running job ends at its next command
        if (log_window)
            gtk_widget_destroy(log_window);
    });
    queue = std::make_unique<finalize_queue>(finalize_queue_events{
        .changed = [this] { show_rows(); },
        .message = [this](const char *message,
                          bool is_error) { say(message, is_error ? CLV_STATUS_ERROR : CLV_STATUS_INFO); },
        .failed = [this] { present(); },
        .power_changed = show_power,
    });
    show_rows();
    update_actions();
}

clv_finalize::~clv_finalize()
{
    for (auto &[bit, action] : actions)
        g_object_unref(action);
    for (gpointer object : {gpointer(store), gpointer(ready_icon), gpointer(error_icon)})
        g_object_unref(object);
}

void clv_finalize::add_columns()
{
    gtk_tree_sortable_set_sort_column_id(GTK_TREE_SORTABLE(store), ORDER, GTK_SORT_ASCENDING);
    gtk_tree_view_set_grid_lines(GTK_TREE_VIEW(view), GTK_TREE_VIEW_GRID_LINES_BOTH);
    gtk_tree_view_set_search_column(GTK_TREE_VIEW(view), JOB_NAME);
    const auto text = [](PangoEllipsizeMode shorten = PANGO_ELLIPSIZE_NONE) {
        GtkCellRenderer *cell = gtk_cell_renderer_text_new();
        g_object_set(cell, "ellipsize", shorten, nullptr);
        return cell;
    };
    add_column(lang_get_string("finalize", "Rank"), text(), "text", RANK_TEXT, RANK, 40);
    add_column(lang_get_string("finalize", "Job id"), text(), "text", JOB_ID, JOB_ID, 90);
    add_column(lang_get_string("finalize", "Job name"), text(PANGO_ELLIPSIZE_END), "text", JOB_NAME, JOB_NAME,
               160);
    add_column(lang_get_string("finalize", "Create date"), text(), "text", CREATE_DATE, CREATE_TIME, 130);
    add_column(lang_get_string("finalize", "Status"), text(), "text", STATUS, STATUS, 80);
    add_column("", gtk_cell_renderer_pixbuf_new(), "pixbuf", ICON, -1, 24);
    add_column(lang_get_string("finalize", "Image path"), text(PANGO_ELLIPSIZE_START), "text", IMAGE_PATH,
               IMAGE_PATH, 120);
    add_column(lang_get_string("finalize", "Process"), text(), "text", PROCESS, PROCESS, 95);
    if (global_prop.debug_flags & DEBUG_FINALIZE_ERRORS)
        add_column(lang_get_string("finalize", "Errors"), text(), "text", ERRORS, ERRORS, 60);
    add_column(lang_get_string("finalize", "Image/Total"), text(), "text", IMAGES, IMAGES, 95);
    add_column(lang_get_string("finalize", "Progress"), gtk_cell_renderer_progress_new(), "value", PROGRESS,
               PROGRESS, 130);
}

// The menu, the buttons, the list and the status line, one below the other.
void clv_finalize::arrange()
{
    GtkBox *column = GTK_BOX(self);
    const std::string menu = gen_path({KVN_ENV->path_scripte, "finalize-menu.kvn-scr"});
    GtkAccelGroup *keys = gtk_accel_group_new();
    gtk_box_pack_start(column, clv_script_from_file(menu.c_str(), nullptr, "finalize-menu", keys), FALSE,
                       FALSE, 0);
    on_signal(self, "realize", [this, keys] {
        gtk_widget_grab_focus(view); // or the first key press could clear the list
        if (GtkWidget *top = gtk_widget_get_toplevel(self); GTK_IS_WINDOW(top))
            gtk_window_add_accel_group(GTK_WINDOW(top), keys);
    });
    g_object_set_data_full(G_OBJECT(self), "accel-group", keys, g_object_unref);

    gtk_container_set_border_width(GTK_CONTAINER(buttons), 4);
    gtk_box_pack_start(column, buttons, FALSE, FALSE, 0);
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_box_pack_start(column, scrolled, TRUE, TRUE, 0);
    gtk_box_pack_start(column, status, FALSE, FALSE, 0);
    gtk_widget_show_all(self);
    gtk_widget_hide(self);
}

void clv_finalize::follow_user()
{
    on_signal(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), "changed", [this] { update_actions(); });
    on_signal(view, "row-activated", [this] { open(selected()); });
    on_table_menu(GTK_TREE_VIEW(view), [this](GtkMenuShell *menu) {
        constexpr int ORDER[] = {1, 0, -1, 2, 3, 4, 5, 6, -1, 7}; // -1: a separator
        for (int index : ORDER)
            gtk_menu_shell_append(
                menu, index < 0 ? gtk_separator_menu_item_new()
                                : gtk_action_create_menu_item(actions[static_cast<size_t>(index)].second));
    });
}

void clv_finalize::add_column(const char *title, GtkCellRenderer *cell, const char *attribute, int column,
                              int sort_by, int width)
{
    GtkTreeViewColumn *its =
        gtk_tree_view_column_new_with_attributes(title, cell, attribute, column, nullptr);
    gtk_tree_view_column_set_resizable(its, TRUE);
    gtk_tree_view_column_set_min_width(its, width);
    gtk_tree_view_column_set_expand(its, column == JOB_NAME || column == IMAGE_PATH);
    if (sort_by >= 0)
        gtk_tree_view_column_set_sort_column_id(its, sort_by);
    gtk_tree_view_append_column(GTK_TREE_VIEW(view), its);
}

// ---- the rows ----

std::string clv_finalize::selected() const
{
    GtkTreeModel *model;
    GtkTreeIter place;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), &model, &place))
        return {};
    g_autofree char *job_id = nullptr;
    gtk_tree_model_get(model, &place, JOB_ID, &job_id, -1);
    return job_id;
}

void clv_finalize::show_row(const finalize_row &row, int order)
{
    auto [place, is_new] = shown.try_emplace(row.job_id);
    shown_row &its = place->second;
    if (is_new)
        gtk_list_store_append(store, &its.place);
    else if (its.order == order && its.row == row)
        return;
    const bool has_started = row.status == FINALIZE_STATUS_RUNNING && its.row.status != row.status;
    its.order = order;
    its.row = row;
    gtk_list_store_set(store, &its.place, ORDER, order, JOB_ID, row.job_id.c_str(), RANK, row.rank, RANK_TEXT,
                       row.rank ? std::to_string(row.rank).c_str() : "", JOB_NAME, row.job_name.c_str(),
                       CREATE_TIME, row.create_time, CREATE_DATE, date_of(row.create_time).c_str(), STATUS,
                       finalize_get_status_str(row.status), ICON,
                       row.status == FINALIZE_STATUS_READY   ? ready_icon
                       : row.status == FINALIZE_STATUS_ERROR ? error_icon
                                                             : nullptr,
                       IMAGE_PATH, row.image_path.c_str(), PROCESS, process_of(row), ERRORS, row.errors,
                       IMAGES, images_of(row).c_str(), PROGRESS, row.progress, -1);
    if (has_started)
        started(its.place);
}

void clv_finalize::show_rows()
{
    if (!queue)
        return;
    int order = 0;
    for (const finalize_row &row : queue->rows())
        show_row(row, order++);
    for (auto each = shown.begin(); shown.size() > queue->rows().size() && each != shown.end();)
        if (queue->find(each->first)) {
            ++each;
        } else {
            gtk_list_store_remove(store, &each->second.place);
            each = shown.erase(each);
        }
    update_actions();
}

// The running job is in sight, and its window, if it was only hidden, too: without taking the keys from
// whatever the user is typing into.
void clv_finalize::started(GtkTreeIter &place)
{
    if (selected().empty()) { // else the row that the user is about to click would move away
        GtkTreePath *path = gtk_tree_model_get_path(GTK_TREE_MODEL(store), &place);
        gtk_tree_view_scroll_to_cell(GTK_TREE_VIEW(view), path, nullptr, FALSE, 0, 0);
        gtk_tree_path_free(path);
    }
    GtkWidget *top = gtk_widget_get_toplevel(self);
    if (!(policy & FINALIZE_SHOW_WINDOW) || !GTK_IS_WINDOW(top) || gtk_widget_get_visible(top))
        return;
    gtk_window_set_focus_on_map(GTK_WINDOW(top), FALSE);
    gtk_widget_show(top);
}

void clv_finalize::present()
{
    // A job may fail while the window is being destroyed.
    if (GtkWidget *top = gtk_widget_get_toplevel(self); queue && GTK_IS_WINDOW(top))
        gtk_window_present(GTK_WINDOW(top));
}

// ---- what can be done ----

void clv_finalize::add_action(finalize_action bit, const char *button, const char *menu,
                              std::function<void(const std::string &job_id)> act)
{
    GtkAction *action = gtk_action_new(button, menu, nullptr, nullptr);
    gtk_action_set_short_label(action, button);
    on_signal(action, "activate", [this, act = std::move(act)] {
        clear_status(); // of what an earlier action or job said
        act(selected());
    });
    actions.emplace_back(bit, action);

    GtkWidget *widget = gtk_button_new();
    gtk_activatable_set_related_action(GTK_ACTIVATABLE(widget), action);
    widget_at_least(widget, 120, 36);
    gtk_button_set_focus_on_click(GTK_BUTTON(widget), FALSE); // the keys go on working in the list
    gtk_box_pack_start(GTK_BOX(buttons), widget, FALSE, FALSE, 0);
}

void clv_finalize::add_actions()
{
    using id = const std::string &;
    add_action(ACTION_PAUSE, lang_get_string("finalize", "Pause job"), lang_get_string("finalize", "Pause"),
               [this](id job) { queue->pause(job); });
    add_action(ACTION_START, lang_get_string("finalize", "Start job"), lang_get_string("finalize", "Start"),
               [this](id job) { queue->start(job); });
    add_action(ACTION_ABORT, lang_get_string("finalize", "Abort job"), lang_get_string("finalize", "Abort"),
               [this](id job) { queue->abort(job); });
    add_action(ACTION_REMOVE, lang_get_string("finalize", "Remove job"),
               lang_get_string("finalize", "Remove"), [this](id job) { queue->remove(job); });
    add_action(ACTION_CLEAR, lang_get_string("finalize", "Clear list"),
               lang_get_string("finalize", "Clear list"), [this](id) { queue->clear(); });
    add_action(ACTION_SHOW_LOG, lang_get_string("finalize", "Show log"),
               lang_get_string("finalize", "Show log"), [this](id job) { show_log(job); });
    add_action(ACTION_SAVE_LOG, lang_get_string("finalize", "Save log files"),
               lang_get_string("finalize", "Save log files"), [this](id job) { save_log_files(job); });
    add_action(ACTION_OPEN, lang_get_string("finalize", "Open"), lang_get_string("finalize", "Open"),
               [this](id job) { open(job); });
}

void clv_finalize::clear_status()
{
    clv_status_put(status, lang_get_string("status", "Ready"), CLV_STATUS_DISPLAY | CLV_STATUS_IDLE);
}

void clv_finalize::say(const std::string &text, unsigned kind)
{
    clv_status_put(status, text.c_str(), CLV_STATUS_DISPLAY | kind);
}

void clv_finalize::update_actions()
{
    const finalize_row *row = queue ? queue->find(selected()) : nullptr;
    const unsigned possible = finalize_get_actions(row ? row->status : FINALIZE_STATUS_NONE);
    for (auto &[bit, action] : actions)
        gtk_action_set_sensitive(action, (possible & bit) != 0);
}

void clv_finalize::show_log(const std::string &job_id)
{
    const finalize_row *found = queue->find(job_id);
    if (!found)
        return;
    const finalize_row row = *found; // the list may change while the next call tells the user something
    const std::string file = queue->get_log_file(job_id);
    if (file.empty()) {
        const bool is_deleted = row.status & (FINALIZE_STATUS_DELETED | FINALIZE_STATUS_FINALIZED_DELETED);
        if (!row.has_ended())
            say(lang_get_string("finalize", "INFO: The log can be read when the job has ended."));
        else if (is_deleted || clv_exists(row.capture_path.c_str()))
            say(lang_get_string("finalize", "INFO: This job has no log."));
        else // a disk that is not there: most likely the job's own error
            say(lang_get_string("finalize", "ERROR: path does not exist.") + (" " + row.capture_path),
                CLV_STATUS_ERROR);
        return;
    }
    if (log_window)
        gtk_widget_destroy(log_window);
    const finalize_log_range range = finalize_parse_show_logfile(file.c_str());
    const std::string title = row.job_name.empty() ? file : row.job_name + " - " + file;
    log_window = clv_show_file(file.c_str(), title.c_str(), SHOW_FILE_LOG, range.start, range.end);
    on_signal(log_window, "destroy", [this] { log_window = nullptr; });
}

void clv_finalize::save_log_files(const std::string &job_id)
{
    const std::string folder = dir_sel(self, lang_get_string("finalize", "Select Folder"), nullptr);
    if (!folder.empty() && queue)
        queue->save_log_files(job_id, folder);
}

void clv_finalize::open(const std::string &job_id)
{
    const finalize_row *row = queue->find(job_id);
    if (row && row->status == FINALIZE_STATUS_ERROR)
        return show_log(job_id);
    if (!row || !(finalize_get_actions(row->status) & ACTION_OPEN))
        return;
    const std::vector<std::string> paths = queue->get_destinations(job_id);
    if (paths.size() > 1) {
        GtkWidget *dialog = clv_list_path_file_new();
        gtk_widget_set_name(dialog, "FinalizeBrowse");
        clv_dialog_set_title(dialog, lang_get_string("finalize", "Finalize"));
        clv_list_path_file_set_msg(dialog, lang_get_string("finalize", "Open Directory"));
        clv_list_path_file_set_list(dialog, paths);
        clv_list_path_file_set_policy(dialog, LIST_PATH_CLOSE);
        clv_dialog_run_with_toplevel(dialog, self, true);
    } else if (paths.size() == 1) {
        const char *failure = nullptr;
        if (!clv_exists(paths[0].c_str()))
            failure = lang_get_string("finalize", "ERROR: path does not exist.");
        else if (const int error = open_document(paths[0].c_str()))
            failure = strerror(error);
        if (failure)
            say(failure + (" " + paths[0]), CLV_STATUS_ERROR);
    }
}

// ---- signals ----

void clv_finalize::listen()
{
    const auto ready = [this](const auto &) { return queue ? std::nullopt : std::optional(1); };
    const auto set_power = [this](power_action action) {
        return [this, action](const script_signal_call &call) {
            if (!call.message)
                return 1;
            queue->set_power(strcmp(call.message, "1") == 0 ? action : POWER_NONE);
            return 0;
        };
    };
    const auto start = [this] {
        queue->set_start_auto(true);
        queue->update();
    };
    const auto ask_properties = [this] {
        if (clv_finalize_prop(self) == 0 && queue)
            queue->read_properties();
    };
    const auto read_properties = [this] {
        queue->read_properties();
        clear_status();
    };
    kvn_script_signal_listen(self, {{"signal-finalize-present", ready, [this] { present(); }},
                                    {SHUT_DOWN, ready, set_power(POWER_SHUT_DOWN)},
                                    {HIBERNATE, ready, set_power(POWER_HIBERNATE)},
                                    {"signal-finalize-start", ready, start},
                                    {"signal-finalize-properties", ready, ask_properties},
                                    {"signal-finalize-properties-changed", ready, read_properties}});
}

// Delete removes the chosen job.
void add_keys(GtkWidgetClass *klass)
{
    g_signal_new_class_handler("signal-remove", G_TYPE_FROM_CLASS(klass),
                               GSignalFlags(G_SIGNAL_RUN_LAST | G_SIGNAL_ACTION),
                               G_CALLBACK(+[](GtkWidget *widget) {
                                   clv_finalize &self = self_of(widget);
                                   if (const std::string job_id = self.selected(); !job_id.empty()) {
                                       self.clear_status();
                                       self.queue->remove(job_id);
                                   }
                               }),
                               nullptr, nullptr, g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
    gtk_binding_entry_add_signal(gtk_binding_set_by_class(klass), GDK_KEY_Delete, GdkModifierType(0),
                                 "signal-remove", 0);
}

} // namespace

GType clv_finalize_get_type()
{
    static const GType type = widget_class<clv_finalize>("ClvFinalize", GTK_TYPE_VBOX, add_keys);
    return type;
}

GtkWidget *clv_finalize_new() { return widget_new(clv_finalize_get_type()); }

finalize_queue &clv_finalize_get_queue(GtkWidget *widget) { return *self_of(widget).queue; }

void clv_finalize_set_policy(GtkWidget *widget, int bits)
{
    clv_finalize &self = self_of(widget);
    self.policy |= bits;
    self.queue->set_remove_ready(self.policy & FINALIZE_REMOVE_READY);
}

void clv_finalize_clr_policy(GtkWidget *widget, int bits)
{
    clv_finalize &self = self_of(widget);
    self.policy &= ~bits;
    self.queue->set_remove_ready(self.policy & FINALIZE_REMOVE_READY);
}

bool clv_finalize_ask(GtkWidget *widget, const char *question)
{
    return clv_status_put(self_of(widget).status, question,
                          CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_YES_NO | CLV_STATUS_QUESTION) == ANSWER_YES;
}
