#pragma once

#include "image/clv_img.h"
#include "parameters/drx_par.h"
#include "view/page_turn.h"
#include "view/tool_element.h"
#include "view/tool_kind.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// The tools of one view: what the operator draws over a page to crop, split, straighten, fill or read it.
// They need no window. A drawing area hands its mouse events over and paints their elements; the tool box
// lists them and shows their values; a mask is their text.

struct tool_root;

// A value of a tool that can be typed, in pixels of the full image, from 0 to `upper`.
struct tool_number {
    const char *label; // in English
    double value, upper;
};

// Another scan of the sheet on show, with a resolution and a rotation of its own.
struct sheet_scan {
    double scale = 1;        // its pixels for one of the page on show
    int quarter_turns = 0;   // clockwise, from how that lies
    bool is_on_side = false; // that page: its left edge is the sheet's upper or lower one

    full_point place(full_point at, view_size page) const;
};

// Asks for parameters. Each tool answers whose kind has one of the flags.
struct tool_parlist_request {
    unsigned flags = 0;     // tool_parlist_flag
    bool mirror = false;    // the regions of a front side, for its back
    int side = 0;           // 1: the back
    sheet_scan scan = {};   // in which the regions are meant
    std::string text = " "; // goes with every region
};
using tool_parlist = std::vector<std::string>;

class tool
{
public:
    tool(tool_root &owner, tool_kind kind);
    virtual ~tool() = default;

    // As masks hold it, in pixels of the picture on show. Empty: there is nothing to keep.
    virtual std::string save_list() const = 0;
    // As the page keeps it that it lies on. Where a mask searches other pages anew, this one keeps what
    // somebody has corrected.
    virtual std::string page_list() const { return save_list(); }
    virtual tool_parlist parlist(const tool_parlist_request &request) const = 0;
    virtual std::vector<full_rect> covered() const { return {}; } // with its colour, in whole pixels
    // The same on the page that was turned: `to` is that of its tools.
    virtual void turn(tool_root &to, const turned_page &page) const = 0;

    virtual std::vector<tool_number> numbers() const { return {}; }
    virtual void set_number(size_t, double) {}

    // The drag that drew it has ended. False: it is too small to stay.
    virtual bool confirm() const { return true; }
    virtual void move(tool_element &element, tool_hit part, full_point from, full_point to);
    virtual void remove(const tool_element &element); // one of several
    // Another page is on show, or another version of it.
    virtual void page_changed() {}
    virtual void page_refined() {}      // it is the same, with more pixels than the tool has seen
    virtual void settings_changed() {}  // of the scanner
    virtual void settings_replaced() {} // by those of another one

    tool_root &root;
    const tool_kind_info &info;
    bool after_scan = false;
    std::string name;         // the masking name, or the variable or function that was chosen
    std::string color;        // "#000000", of those that fill
    std::optional<bool> crop; // of those that can
    std::vector<std::unique_ptr<tool_element>> elements;
};

enum tool_event {
    TOOL_ADDED,
    TOOL_REMOVED,  // it still exists while this is told
    TOOL_CHANGED,  // its place, its values, or a tool's name. Null: of all
    TOOL_SELECTED, // null: none is
    TOOL_ORDER,    // of the list
    TOOL_UNDO,     // something can be brought back, or no longer
    TOOL_ROOT_ENDS,
};
using tool_listener = std::function<void(tool_event event, tool *which)>;

struct tool_root {
    tool_root();
    ~tool_root();
    tool_root(const tool_root &) = delete;
    tool_root &operator=(const tool_root &) = delete;

    // Changed only by the functions below.
    std::vector<std::unique_ptr<tool>> tools; // in the order of masks and parameters
    tool *selected = nullptr;
    std::vector<std::string> undo; // the removed ones, the newest last; each a text for tool_set_save_str

    // ---- kept by whoever shows the page ----
    view_space space;
    bool has_picture = false; // or it is on its way, and the space is that of its page
    std::function<std::shared_ptr<clv_img>()> picture; // a small one of the page will do; may give null
    int fit = 2;                                       // of the drawing area: masks keep it
    int direction = 0;                                 // not 0: pages are read from right to left

    // ---- from the scanner's settings ----
    std::shared_ptr<drx_par> par; // may be null
    int unit = 4;                 // unit_id of the lengths on show
    int dpi = 300;                // of the page on show, where it does not say its own

    struct {
        tool *which = nullptr; // null: no drag
        tool_element *element = nullptr;
        tool_hit part = HIT_NONE;
        full_point last;
        bool drawing = false; // the drag that makes it
    } drag;
    tool_hit hit = HIT_NONE; // under the pointer, while a press would drag it

    std::vector<std::pair<const void *, tool_listener>> listeners;
};

// ---- who hears of changes ----
void tool_root_listen(tool_root &root, const void *owner, tool_listener listener);
void tool_root_unlisten(tool_root &root, const void *owner);
void tool_changed(tool &which); // something of it was set from outside

// ---- the page on show ----
// Tools keep their place on a page of another size. `is_new`: another page, or another version of it.
void tool_root_set_space(tool_root &root, const view_space &space, bool is_new);
int tool_root_get_dpi(const tool_root &root); // with which lengths on the page are measured
// The unit follows the settings.
void tool_root_set_drx_par(tool_root &root, std::shared_ptr<drx_par> par);
void tool_update(tool_root &root); // reads both again
// "width=210 height=297", in the unit.
std::string tool_root_display_image_size(const tool_root &root);

// ---- the mouse: `mode` is one of tool_select_bits ----
// True: a tool was hit, and takes the press.
bool tool_button_press(tool_root &root, screen_point at, int button, unsigned mode);
bool tool_motion(tool_root &root, screen_point at, unsigned mode); // true: it drags something
void tool_button_release(tool_root &root);
// One that the drag which begins here draws. Null: outside of the image, or the only one is there already.
tool *tool_draw_new(tool_root &root, tool_kind kind, screen_point at);
int tool_get_cursor(const tool_root &root, unsigned mode); // dialog/icon.h

// ---- the list ----
// Null: the view has the only one of that kind already.
tool *tool_add(tool_root &root, std::unique_ptr<tool> which);
void tool_destroy(tool &which);
tool *tool_search_by_type(const tool_root &root, tool_kind kind); // null: none
void tool_root_set_selected(tool_root &root, tool *which);
void tool_root_select_next_tool(tool_root &root);
void tool_root_set_order(tool_root &root, const std::vector<tool *> &order);
int tool_root_tools_present(const tool_root &root, unsigned flags); // how many answer these
void clv_tool_dup_horizontal(tool_root &root); // the selected rectangle, mirrored to the other half
void clv_tool_dup_vertical(tool_root &root);
void clv_tool_remove_selected(tool_root &root);
void clv_tool_remove_all(tool_root &root);
bool clv_tool_undo(tool_root &root); // brings the last removed one back. False: there is none

// ---- tools by their place. Null: as tool_add ----
struct tool_place {
    full_rect rect;
    std::string name = {}, color = {};
    bool after_scan = false;
};
tool *tool_rect_new(tool_root &root, tool_kind kind, const tool_place &place); // all that are a rectangle
tool *tool_split_new(tool_root &root, tool_kind kind, double position, const std::string &name = {});
tool *tool_ext_vsplit_new(tool_root &root, double position, const full_rect &left, const full_rect &right,
                          const std::string &name = {});
tool *tool_rectify_new(tool_root &root, const tool_quad &quad, bool crop, const std::string &name = {});
tool *tool_degree_line_new(tool_root &root, full_point first, full_point second);
tool *tool_entire_image_new(tool_root &root, const std::string &name = {});
tool *tool_asplit_new(tool_root &root, bool after_scan = false);
// Without regions it finds them.
tool *tool_msplit_new(tool_root &root, const std::vector<tool_quad> &regions = {});

// ---- masks and parameters ----

// The tools as a text: `tool rect x=100 y=200 w=300 h=400;`. Empty: there are none.
std::string tool_gen_save_str(const tool_root &root);
std::vector<std::string> tool_get_save_list(const tool_root &root); // its statements
// In pixels of the full image, whatever is on show: for the page that they lie on, where nothing may move.
std::string tool_gen_page_str(tool_root &root);
// Such a text when its page is turned.
std::string tool_turn_page_str(const std::string &mask, const page_turn &turn, view_size before,
                               view_size now);
// Makes the tools of a mask, scaled to the page on show. What it cannot read is logged and passed over. Gives
// the scanner's settings that they were drawn with, for a user who chooses the mask; empty: it has none.
std::string tool_set_save_str(tool_root &root, const char *text, bool replace);
// What a rescan has to do, a text for each region; of all tools whose kind has one of the flags.
tool_parlist tool_gen_parlist(const tool_root &root, const tool_parlist_request &request);
// A paper format of the scanner, in mil.
std::string tool_misc_gen_user_format_par(int x, int y, int width, int height);

// What the name of a zone can be: variables, or functions of scripts. Empty for all others.
std::vector<std::string> tool_get_names(const tool &which);
// The functions that a zone for scripts offers. Whoever runs scripts sets it.
extern std::function<std::vector<std::string>()> tool_embedded_functions;
