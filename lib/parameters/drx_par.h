#pragma once

#include "foundation/min_lex.h"
#include "parameters/drx_par_str.h"

#include <array>
#include <cstdio>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The settings that a scanner offers, or a window of the suite: each an entry with its type, its value and
// the values it may have. A set is read from the lines in which scanners describe themselves,
//     dpi: 300 [range, spin] 50 600
//     fileformat: jpeg [enum] jpeg tiff pdf
// and shared by all that show or change it, on one thread.

struct drx_par;
struct drx_par_check_prog;
struct drx_req;

enum drx_par_typ : unsigned {
    DRX_PAR_RANGE = 1,
    DRX_PAR_ENUM = 2,
    DRX_PAR_STRING = 4,
    DRX_PAR_SEPARATOR = 8, // a line between settings
    DRX_PAR_UPDATE = 16,   // a button
};

// Sets that an entry can belong to; callers may add bits of their own.
enum drx_par_set_mask : unsigned {
    DRX_PAR_SCAN = 1,
    DRX_PAR_IMAGE = 2, // of a rescan
    DRX_PAR_DEBUG = 3,
    DRX_PAR_ALL = ~0u,
};

// What has changed in an entry since the last update pass.
enum drx_par_dirty : unsigned {
    DRX_PAR_DIRTY_TYP = 1,
    DRX_PAR_DIRTY_VALUE = 2,
    DRX_PAR_DIRTY_ENUM = 4,
    DRX_PAR_DIRTY_STATE = 8, // visible or sensitive
};

enum drx_par_flags : unsigned {
    DRX_PAR_FLAG_STANDARD = 1, // goes to the scanner
    DRX_PAR_FLAG_PROGRAM = 8,  // the program's own
};

struct drx_par_enum_entry {
    std::string text;
    bool enabled = true; // else not offered at present
    unsigned set_mask = 0;
};

struct drx_par_entry {
    drx_par *par = nullptr; // whose entry it is
    std::string name, value;
    unsigned typ = 0;      // drx_par_typ
    unsigned typ_mask = 0; // all that it was described with: drx_par_entry_set_typ_active
    unsigned set_mask = 0; // 0: disabled
    unsigned flags = DRX_PAR_FLAG_STANDARD;
    unsigned fixed = 0; // not 0: ordinary changes leave its value alone
    unsigned dirty = 0; // drx_par_dirty
    unsigned undo_mask = 0;
    // While a window has put another value in its place (drx_par_entry_hold): the entry's own.
    std::optional<std::string> kept;
    bool is_held = false; // changes mean that one
    bool visible = true, sensitive = true;
    std::vector<std::string> attr_list;

    int range_val = 0, range_min = 0, range_max = 0;
    std::vector<drx_par_enum_entry> enum_list;
    std::string enum_value; // while it is a range

    // Other settings that belong to this one's value, joined by "+": they are saved when it changes, and
    // come back with the value.
    std::string set_list;
    drx_par_list saved_list; // for each value of this entry a value string of those settings

    // Kept by the widgets that show it.
    bool hidden = false, impl = false;
};

struct drx_par_callback {
    const void *owner; // null: removed
    std::function<void(drx_par &)> call;
};

// The values of an undo group, as value strings.
struct drx_par_history {
    static constexpr size_t NEWEST = ~size_t{0};

    std::vector<std::string> states; // before each change
    std::string last_state;          // after the newest
    size_t position = NEWEST;        // of the state that undo or redo has brought back
};

struct drx_par_scanner {
    std::string host, proxy;
    std::string firmware = "Firmware Version Unknown";
    int firmware_major = 0, firmware_minor = 0;
    int device_type = 0, device_class = 0;
};

struct drx_par : std::enable_shared_from_this<drx_par> {
    std::vector<std::unique_ptr<drx_par_entry>> entries;
    unsigned set_mask = 0;              // of the description it was read from
    unsigned active_mode = DRX_PAR_ALL; // the sets that lookups by name see
    bool check = false;                 // an update pass runs the parameter check
    bool check_debug = false;           // it shows on standard output what it does
    std::function<void(const std::string &name, const std::string &value)> callback; // of every change

    std::shared_ptr<drx_req> req; // to the scanner; only in sets of drx_par_get_all_ext
    drx_par_scanner scanner;

    // The rest is for the functions on it.
    std::shared_ptr<const drx_par_check_prog> check_prog; // null: the built-in rules apply
    std::vector<drx_par_entry *> check_entries;           // those it names; null: there is none
    std::array<std::vector<std::shared_ptr<drx_par_callback>>, 3> update_lists;
    std::array<drx_par_history, 32> history;
    bool undo = false;
    bool check_running = false, set_running = false; // no history is kept meanwhile
    bool is_checking = false, is_check_wanted = false;
};

// A new set with an entry for each line. The check flag is kept; the file's set is also checked at once.
// Null: the file cannot be read.
std::shared_ptr<drx_par> drx_par_parse_mem(const char *text, bool check, unsigned set_mask);
std::shared_ptr<drx_par> drx_par_parse_file(const char *path, bool check, unsigned set_mask);

// A line that describes nothing adds nothing; one with a fault leaves what was read before it.
void drx_par_add_entry_from_str(drx_par &par, std::string_view line, unsigned set_mask);
// Reads a line into an entry, which gains the type if it is a new one. False when the line describes nothing,
// or has a fault: then the entry holds what stood before that.
bool drx_par_parse(drx_par_entry &entry, std::string_view line, unsigned set_mask);
// Only the setting's name, and its value when the scanner has one. Nothing: the line has neither.
std::optional<msg_entry> drx_par_parse_setting(std::string_view line);

// The first entry of that name, if it belongs to one of the sets; 0 stands for those of the active mode.
// Null: there is none, or it is disabled.
drx_par_entry *drx_par_get_entry(const drx_par &par, std::string_view name, unsigned set_mask = 0);
std::unique_ptr<drx_par_entry> drx_par_list_remove_setting(drx_par &par, std::string_view name);

// A copy that can be changed on its own, with the same checks, but without the connection, callbacks,
// history, fixed bits and undo groups.
std::shared_ptr<drx_par> drx_par_dup(const drx_par &par);
// Adds the other set's entries. Where the active mode has the name, that entry joins the other's sets and
// takes its values too.
void drx_par_merge(drx_par &par, const drx_par &other);

// The entries of these sets as the lines they can be read from; `with_masks` adds their sets and set-lists.
void drx_par_print_file(const drx_par &par, FILE *file, unsigned set_mask = DRX_PAR_ALL,
                        bool with_masks = false);

// ---- value strings of a set ----

std::string drx_par_gen_str(const drx_par &par); // for the scanner, as it has to scan now
// The same; texts without blanks at their ends.
std::string drx_par_gen_str_trim(const drx_par &par, char separator = '+', char assign = ':');
// To be stored: all entries that have one of the flags and are not disabled.
std::string drx_par_gen_str_ext(const drx_par &par, unsigned flags);
std::string drx_par_gen_str_fixed(const drx_par &par, unsigned fixed); // entries with one of these fixed bits
// The entries that the list names: "fileformat+tiff_compr".
drx_par_list drx_par_gen_list_from_set_list(const drx_par &par, std::string_view set_list);
// The same to look at: a "+" in a text is not doubled.
std::string drx_par_gen_str_from_set_list(const drx_par &par, std::string_view set_list);
msg_list drx_par_gen_split_msg_list(const drx_par &par); // all entries
