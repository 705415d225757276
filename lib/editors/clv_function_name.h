#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_list.h"

#include <memory>
#include <string>
#include <vector>

// The entry for the name of a function or an index variable. It knows at every key whether the name can be
// had, and then emits "function-name-changed".

enum function_name_error {
    FUNCTION_NAME_OK = 0, // also while there is none
    FUNCTION_NAME_DEFINED = 1,
    FUNCTION_NAME_RESERVED = 2, // a word of the naming language
    FUNCTION_NAME_ILLEGAL = 3,  // has a character that no name has
    FUNCTION_NAME_COUNTER = 4,  // a job counter has it
};

GType clv_function_name_get_type();

GtkWidget *clv_function_name_new();
void clv_function_name_set_index_list(GtkWidget *entry, std::shared_ptr<const clv_index_list> variables);
void clv_function_name_set_counter_list(GtkWidget *entry, std::vector<std::string> counters);
void clv_function_name_set_completion(GtkWidget *entry, bool on); // typing offers the counters given before
// The name under which it is defined itself, and which it may keep.
void clv_function_name_set_own_name(GtkWidget *entry, std::string name);

function_name_error clv_function_name_get_error(GtkWidget *entry);
std::string clv_function_name_get_error_text(GtkWidget *entry); // the sentence for the user; empty: none
