#pragma once

#include "parameters/drx_par.h"

#include <optional>

// Changes of one entry, and of the entry of a name. Each marks in `dirty` what the next update pass has to
// show. Those that return an int return 0, or 1 when there is no such entry or it cannot have the value;
// the log says which. Texts of enums are compared without regard to case. A set mask of 0 is the active mode.

// ---- the value ----

enum drx_par_merge_flags : unsigned {
    DRX_PAR_FIX_1 = 1,        // fixes what it sets, for one of two reasons: a job's
    DRX_PAR_FIX_2 = 2,        // or the user's
    DRX_PAR_IGNORE_SAVED = 8, // the settings of its set-list stay as they are
};

// Whatever the text is, except that a range keeps to its bounds and also takes "plus", "plus5" and "minus5",
// and a fixed entry stays as it is.
void drx_par_entry_set_par(drx_par_entry &entry, const std::string &text, unsigned flags = 0);
int drx_par_entry_set_par_enum(drx_par_entry &entry, const std::string &value); // one that is listed
int drx_par_entry_set_par_range(drx_par_entry &entry, int number);
int drx_par_entry_set_par_string(drx_par_entry &entry, const std::string &text);
bool drx_par_entry_is_valid_par_set(const drx_par_entry &entry); // within the bounds, offered

int drx_par_set_par(drx_par &par, std::string_view name, const std::string &text);
int drx_par_set_par_enum(drx_par &par, std::string_view name, const std::string &value,
                         unsigned set_mask = 0);
int drx_par_set_par_range(drx_par &par, std::string_view name, int number, unsigned set_mask = 0);
int drx_par_set_par_string(drx_par &par, std::string_view name, const std::string &text,
                           unsigned set_mask = 0);

// A window that needs another value while it is open puts it there, and releases the entry in the end.
// Wherever settings are stored, they have the entry's own value.
enum drx_par_hold {
    DRX_PAR_LENT, // until somebody changes it, who has the last word
    DRX_PAR_HELD, // whatever comes, also from a job that fixes another one: that counts in the end
};
void drx_par_entry_hold(drx_par_entry &entry, const std::string &value, drx_par_hold how);
void drx_par_entry_release(drx_par_entry &entry);
const std::string &drx_par_entry_get_own(const drx_par_entry &entry);

// What the settings of the set-list become when this entry takes the value.
void drx_par_entry_put_saved_par(drx_par_entry &entry, const std::string &value, const std::string &settings);

// The number at the start of the text: "12", "-5", "0x10". Numbers beyond an int become the nearest.
std::optional<int> drx_par_to_int(const std::string &text);

// ---- how it shows ----

void drx_par_entry_set_visible(drx_par_entry &entry, bool visible);
void drx_par_entry_set_sensitive(drx_par_entry &entry, bool sensitive);
int drx_par_set_visible(drx_par &par, std::string_view name, bool visible);
int drx_par_set_sensitive(drx_par &par, std::string_view name, bool sensitive);
// Sensitive, and fixed at most for the allowed reasons.
bool drx_par_entry_check_sensitive(const drx_par_entry &entry, unsigned allowed_fixed);
bool drx_par_if_attr(const drx_par_entry &entry, std::string_view attribute); // "hidden", "spin"

// Changes to another type that it was described with; each keeps its value meanwhile. False: it did not.
bool drx_par_entry_set_typ_active(drx_par_entry &entry, drx_par_typ typ);

// A new upper bound; the value moves with it.
int drx_par_range_set_max(drx_par &par, std::string_view name, int maximum);

// ---- the values of an enum ----

bool drx_par_entry_enum_exist(const drx_par_entry &entry, std::string_view text); // offered or not
// Null when it is not offered, or nothing is.
const drx_par_enum_entry *drx_par_entry_get_enum(const drx_par_entry &entry, std::string_view text);
const drx_par_enum_entry *drx_par_entry_get_first_visible_enum(const drx_par_entry &entry);
bool drx_par_entry_enum_is_set(const drx_par_entry &entry, std::string_view text);
bool drx_par_is_set(const drx_par &par, std::string_view name, std::string_view text);

void drx_par_entry_enable_enum(drx_par_entry &entry, std::string_view text); // offers it
void drx_par_entry_disable_enum(drx_par_entry &entry, std::string_view text);
void drx_par_entry_enable_all_enum(drx_par_entry &entry);
void drx_par_entry_disable_all_enum(drx_par_entry &entry);

// When it was the entry's value, the first that is offered takes its place.
int drx_par_entry_remove_enum(drx_par_entry &entry, std::string_view text);
int drx_par_entry_remove_enums_except(drx_par_entry &entry, std::string_view kept); // "jpeg+tiff"

// What nothing fixes any more can be changed again, within the scanner's rules: those of the next update.
void drx_par_entry_clr_fixed(drx_par_entry &entry, unsigned bits);
void drx_par_entry_clr_fixed_all(drx_par &par, unsigned bits); // of every entry
