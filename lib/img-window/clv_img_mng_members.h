#pragma once

#include "dialog/clv_status_line.h"
#include "foundation/clv_dir.h"
#include "foundation/lang.h"
#include "img-window/clv_img_mng.h"
#include "img-window/zone_reader.h"
#include "imgmng/img_current.h"
#include "imgmng/img_import.h"
#include "imgmng/img_names.h"
#include "imgmng/img_shown.h"
#include "imgmng/img_transaction.h"
#include "parameters/drx_par.h"
#include "platform/calling_script.h"
#include "platform/worker.h"

#include <map>
#include <optional>
#include <set>
#include <vector>

struct signal_command;

// The inside of the image manager, for its own files:
//
//     clv_img_mng.cpp          the widget, and its functions for others
//     clv_img_mng_grid.cpp     the pages side by side, full screen, what the user's own view adds
//     clv_img_mng_job.cpp      a job is opened, grows, and is closed
//     clv_img_mng_show.cpp     what the pages show, and what was typed at them
//     clv_img_mng_edit.cpp     what the operator does with pages
//     clv_img_mng_files.cpp    files that become pages, and pages that become files
//     clv_img_mng_masks.cpp    tools under a name, for later pages
//     clv_img_mng_put.cpp      scripts, and the scanner of a layout, put pages here
//     clv_img_mng_signals.cpp  all commands, as one table
//     embedded_....cpp         what users' scripts can do
//     zone_reader.cpp          bar codes and texts of new pages

constexpr std::chrono::seconds IS_AT_WORK(3); // at a page, since the last key or click
enum img_search_way { GO_FIRST, GO_LAST, GO_NEXT, GO_PREVIOUS };

struct clv_img_mng : status_teller {
    explicit clv_img_mng(GtkWidget *its_self);
    ~clv_img_mng();
    void destroy();

    // ---- the grid ----
    void build();
    void build_index_box();
    void build_navigator();
    bool set_grid(int new_columns, int new_rows);
    void build_pages();
    GtkWidget *build_page(int number);
    GtkWidget *build_scroll_bar(bool is_vertical);
    void page_focused(int image_pos);
    void show_chosen_grid();
    void read_properties();
    void load_user_view();
    void open_fullscreen();
    void close_fullscreen();
    void tell_next(const std::string &text);
    int choose_grid();
    void show_index_box();

    // ---- the job ----
    bool open_job(const std::string &capture);
    bool leave_job();
    void close_job();
    void set_index_forms();
    void load_list();
    void check_files();
    void show_checking(bool on);
    void remind() const; // of missing files and empty zones
    void take_settings(std::shared_ptr<drx_par> next);
    void tell_list(); // to the panels that list its pages
    void tell_place() const { g_signal_emit_by_name(self, "put-place-changed"); }
    void heard(int slot);
    void follow_soon();
    void follow_job();
    void catch_up(unsigned program);

    // ---- what is on show ----
    int count() const { return store ? file_list_used(*store->list) : 0; }
    bool go_to(int new_position, bool works = false); // false: what was typed holds the user back
    bool leaf(int new_position);                      // the same for the user, also while pages come
    bool refresh() { return show_page(where->page()); }
    bool show_page(int slot, const std::function<void()> &turn = {});
    bool leave_pages(const std::vector<img_shown> &next);
    bool leave_current(); // the others stay
    void show_pages(const std::vector<img_shown> &next);
    void show_current(const img_shown &page);
    void move_keyboard(GtkWidget *focus, int cursor, GtkWidget *from, GtkWidget *to);
    bool is_in_text() const;
    void stop_typing(const img_shown &page);
    void tell_missing(const std::vector<img_shown> &shown);
    void tell_unknown_fields(int slot);
    void tell_untold();
    void tell_soon(const std::string &text);                 // once the pages are there
    std::vector<GtkWidget *> index_forms_of(int slot) const; // that are on show
    bool store_page(size_t view);
    bool store_edits();
    void page_edited(GtkWidget *page);
    void key_pressed(GdkWindow *window);
    void store_soon();
    void sync_scroll_bar();
    const img_shown &current() const;
    GtkWidget *current_view() const; // its ClvView; null: there are no pages yet

    // ---- what the operator does ----
    unsigned activity() const { return store ? activities(store->paths.capture) : 0; } // on its pages
    bool refuses(unsigned beside = 0); // because they are being changed, and tells the user
    bool waits_for_turn();             // the same for who can wait a moment, in which the window may go
    // What takes longer than a blink. No other command runs meanwhile, and the window lives on.
    template <class Work, class Show>
    void start(Work work, Show show);
    int search(img_search_kind kind, img_search_way way);
    bool remove(bool ask);
    // Beside the current page; `where` -1: before it, 0: behind it, which is asked at the first one.
    bool bring_back(int side);
    img_place place(int mode = 0) const;
    bool ask_place(img_place &wanted);
    bool ask_side(bool &before); // of the first page
    void mark_page(const img_shown &page, bool on, bool run);
    void mark_pages(int first, int last, bool on);
    int take_back(bool all);
    int purge_versions();
    int apply_tools();
    int end_of(int begun);  // waits for the page that is being made, and gives its error
    bool settles_drawing(); // before the page leaves the job. False: it stays
    int page_error = 0;     // of the last page that was made anew, as virtual_rescan_error, or duplicated
    void begin_rescan();
    void end_rescan();
    // What has started tells whoever asked for it whether all files have become pages.
    using import_end = std::function<void(bool is_whole)>;
    int import_files(std::vector<std::string> files, img_place to, bool move = false, import_end ended = {});
    void import_files(const img_import_job &work, const std::vector<img_import_failure> &failed_before,
                      const import_end &ended);
    bool import_behind(img_import_job work, const img_import_result &result, const import_end &ended);
    void tell_left_out(const std::vector<img_import_failure> &files) const;
    int choose_import();
    void drop_files(GdkDragContext *drag, GtkSelectionData *data, guint time);
    int view_outside();
    void tell_saved(const std::string &file) const;
    bool is_still(const img_store &job, const img_shown &page) const; // else the user is told
    bool still_has_current();                                         // the same
    bool is_changed(size_t view) const;                               // by others, since it is on show
    int save_image();
    int save_package();
    int print();
    int put_place_holder(img_place to);
    int duplicate();
    void move_pages(const std::vector<int> &slots, int beside, bool before);
    void open_move_dialog();
    void list_missing();
    bool set_mode(int mode);
    int toggle_mode(int mode);
    void show_modes() const;
    void take_mask(int slot);
    int begin();
    void await_next_step();
    std::function<void()> give_up_producer();
    int end(bool commit);
    std::vector<signal_command> commands(); // all of these
    std::vector<signal_command> job_commands(), move_commands(), show_commands(), mark_commands(),
        change_commands(), place_commands(), put_commands(), page_mask_commands();

    GtkWidget *const self;
    GtkWidget *main_box, *side_bar, *page_area, *hotkey_bar;
    GtkWidget *index_box, *index_form, *index_label; // of the current page, where pages have no room for it
    GtkWidget *navigator, *navigator_box;            // the names of the pages around the current one
    GtkWidget *side_bar_script = nullptr, *hotkey_script = nullptr, *fullscreen = nullptr;
    GtkWidget *const place_line = clv_status_line_new(); // below the pages on the whole screen
    std::string place_text;
    GtkWidget *grid = nullptr, *move_dialog = nullptr;
    GtkAdjustment *adjustment = nullptr; // of the scroll bar, which goes with the grid
    int columns = 2, rows = 1, direction = 0, gravity = 1;
    std::string settings; // what the names of its settings begin with

    struct view_place {
        GtkWidget *page;       // a ClvImgView
        std::string mask;      // the tools on it, when they were shown or stored last
        std::string in_job;    // what the job had of them then
        bool is_drawn = false; // somebody has changed them since
    };
    std::vector<view_place> views;
    int active = -1; // of the views

    std::shared_ptr<img_store> store;
    std::shared_ptr<img_names> names;
    std::shared_ptr<drx_par> settings_of_scanner;                                // null: there is none
    std::shared_ptr<img_current> where = std::make_shared<img_current>(nullptr); // the user is, and pages go
    int position = 1, shown_count = 0; // of the page on show, and how many there were
    std::set<int> told_missing;
    std::set<std::string> told_fields; // that the numbering script does not know
    std::string untold;                // of those, until who types there has left the field
    int index_changed = 0; // slot: its index values have changed, on which those of later pages depend
    std::string told_current;
    size_t missing = 0; // files of the job, of which the user is reminded until he does something

    bool is_loading = false, is_checking = false;
    bool has_index = false; // the job asks for index values
    bool is_refreshing = false, is_setting = false;
    std::vector<int> mode_stack;
    int found = 0;                                  // where scripts are that go through all images
    std::unique_ptr<img_transaction> producer;      // of scripts that put pages by signals
    bool puts_before = false;                       // its first page goes before the current one
    int produced = 0;                               // how often one has begun
    running producing;                              // as long as they do
    std::unique_ptr<script_watch> producing_script; // that of another program
    guint key_snooper = 0;
    guint store_timer = 0, follow_timer = 0, list_idle = 0;
    int listed = 0; // the position that tell_list has come to

    bool told_given_up = false; // that its job takes nothing more
    std::string told_form;      // what is wrong with the form for index values

    std::stop_source work_stop;
    worker loader, tasks; // the last members: they end before the others
    zone_reader zones{*this};
};

template <class Work, class Show>
void clv_img_mng::start(Work work, Show show)
{
    work_stop = {}; // a stop before it was not meant for it
    missing = 0;
    zones.forget_empty();
    tell_working(lang_get_string("scan_status", "Working"));
    const auto at_work = std::make_shared<running>(ACTIVE_PAGES, store->paths.capture);
    tasks.run([work = std::move(work), job = store, stop = work_stop.get_token(),
               at_work](const std::stop_token &) { return work(job, stop); },
              [this, show = std::move(show), at_work](const auto &result) {
                  *at_work = {}; // what it shows may be a question
                  tell_ready();
                  follow_job();
                  show(result);
              });
}

inline clv_img_mng &manager_of(GtkWidget *widget) { return members<clv_img_mng>(widget); }
