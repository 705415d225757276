#pragma once

#include "foundation/min_lex.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Value strings carry scanner settings through the system: "fileformat:tiff+tiff_compr:g4". Jobs and
// templates store them, scans send them. A doubled "+" in a value is one that belongs to it, and a text in
// double quotes is taken as it is. Signals have the same pairs with '&' and '='. Names are compared without
// regard to case.

struct drx_par_list_entry {
    std::string name, value;
};
using drx_par_list = std::vector<drx_par_list_entry>;

// Takes the next pair and moves the cursor past it. False at the end.
bool drx_par_str_get_next(const char *&cursor, drx_par_list_entry &pair, char separator = '+',
                          char assign = ':');
std::optional<std::string> drx_par_str_get_par(const char *text, std::string_view name); // the first one's

drx_par_list drx_gen_par_list_from_str(const char *text, char separator = '+', char assign = ':');
msg_list drx_par_str_split_msg(const char *text); // the same pairs, for the functions on messages
// Both write what reads back as the same pairs, whatever their texts.
void drx_par_str_add(std::string &text, const drx_par_list_entry &pair, char separator = '+',
                     char assign = ':');
std::string drx_gen_str_from_par_list(const drx_par_list &list, char separator = '+', char assign = ':');

// The settings with the values that `changes` has for them; what else it names is left out.
std::string drx_par_str_change_settings(const char *settings, const char *changes);
// The same, and what else `changes` names comes after them. The last value of a name counts.
std::string drx_par_str_merge_par_str(const char *settings, const char *changes);
