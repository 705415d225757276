#pragma once

#include "script/kvn_script.h"
#include "view/clv_view.h"

#include <atomic>
#include <span>

struct script_signal_call;

// What the files of the view share.

enum zoom_step { ZOOM_IN, ZOOM_OUT, ZOOM_ORIGINAL, ZOOM_WINDOW, ZOOM_WIDTH, ZOOM_HEIGHT };

// What the next press does, or every press from now on, by the word of its command.
struct view_tool {
    const char *word;
    unsigned select; // tool_select_bits
    enum { ONCE, ONCE_OR_ON, ON } how;
};
std::span<const view_tool> view_tools(); // clv_view_command.cpp

struct clv_view {
    explicit clv_view(GtkWidget *its_self);

    GtkWidget *const self;
    std::string cfg_name, group;
    int app = 0;
    unsigned policy = 0;

    // ---- widgets, from the outside in. Null: not there, or no longer ----
    GtkWidget *content; // all that is in the view; in fullscreen mode it lies in that window
    GtkWidget *top_place, *top = nullptr;
    GtkWidget *top_row = nullptr; // of its window, where the bar at the top lies; null: in the view
    GtkWidget *main_row;
    GtkWidget *sidebar_box, *sidebar = nullptr;
    GtkWidget *left_box, *left = nullptr;
    GtkWidget *color_frame, *inside, *layer, *draw;
    const widget_hold held_draw; // a view that has gone can still be asked for its tools
    GtkWidget *tool_box_side = nullptr, *tool_box = nullptr, *mask_combo = nullptr;
    GtkWidget *status, *name_row, *counter, *name_label, *edit;
    GtkWidget *hotkey_row, *hotkeys = nullptr;
    GtkWidget *fullscreen = nullptr;
    GtkAccelGroup *fullscreen_keys = nullptr; // the view's own, in that window
    int fit_before = 0;                       // without it, and the scale
    double scale_before = 1;
    kvn_script_ptr menu_script;
    GtkWidget *menu = nullptr;

    // ---- its window (clv_view.cpp) ----
    int columns = 1, rows = 1, image_pos = -1;
    bool is_active = false;
    bool only_active_has_tools = false; // a setting
    bool preview_is_fixed = false;      // its window has said whether previews show, not the settings
    std::function<void(int)> focus;

    void build();
    void build_status();
    void destroy();
    void read_settings();
    void set_display_preview(bool on);
    void load_user_view();
    void show_side_boxes(); // or hide them
    void name_side_boxes();
    void show_active();
    void place_top();

    // ---- scripts and what they follow (clv_view_script.cpp) ----
    bool has_image = false;
    int image_version = 0;
    bool is_showing = false; // controls are being set: what they send is not by the user

    void listen_to_group();
    void set_top(GtkWidget *script);
    void set_left(GtkWidget *script);
    void set_menu(kvn_script_ptr script);
    void show_states();
    void show_mode(unsigned mode);
    void show_drawn();
    void show_control(const char *id, int kinds, const char *value); // of the bar at the top
    void open_menu(const GdkEventButton &event);

    // ---- the page (clv_view_page.cpp) ----
    view_page page;
    std::atomic<int> puts_on_the_way = 0;
    std::string name;
    bool classic = false, scan_active = false;
    clv_status_func tell_status;
    guint busy_timer = 0;       // of a load that may take the user's time; 0: none
    bool is_busy = false;       // it does
    bool is_other_page = false; // that is being loaded, not the other picture of this one

    void put(void (view_page::*how)(const view_put_struct &), const view_put_struct &what);
    void page_changed(view_page_event event);
    void set_busy(bool on);
    void show_kind();
    void show_name();
    void show_label(const std::string &name_or_message, bool highlight);

    // ---- commands (clv_view_command.cpp) ----
    page_turn turn; // that was asked for, until somebody takes it

    int command(const char *message);
    int file_command(const script_signal_call &call);
    int ask_for_turn(const page_turn &its);
    void confirm();

    // ---- zoom, keys, wheel, fullscreen (clv_view_zoom.cpp) ----
    // False: it may not now. Without a point the middle stays where it is.
    bool zoom(zoom_step step, const screen_point *at = nullptr);
    bool may_zoom();
    void show_zoom();
    bool scroll(const GdkEventScroll &event);
    void open_fullscreen();
    void enter_fullscreen(GtkWidget *window);
    void leave_fullscreen();
    void close_fullscreen();

    // ---- the tool box and the magnifier (clv_view_tool_box.cpp) ----
    void build_tool_box();
    void set_tool_box_script(bool is_text, const char *script);
    void show_tool_box_states();
    void open_magnifier(screen_point at);
};

inline clv_view &view_of(GtkWidget *view) { return members<clv_view>(view); }
