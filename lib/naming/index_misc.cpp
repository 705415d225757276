#include "naming/index_misc.h"

#include "naming/clv_index_list.h"
#include "naming/name_script.h"

#include <iterator>

namespace
{

struct element_words {
    const char *element;
    const char *type; // null: the data type decides
    const char *group_on;
};

constexpr element_words ELEMENTS[] = {
    {"cfg_entry", nullptr, nullptr},          // none
    {"cfg_entry", "str", nullptr},            // entry
    {"cfg_spin", "int", nullptr},             // spin button
    {"cfg_combo", nullptr, nullptr},          // combo box
    {"cfg_radio", nullptr, nullptr},          // radio box
    {"cfg_counter", "counter", "persistent"}, // counter
    {"cfg_counter", "counter", "local"},      // chapter counter
    {"cfg_entry", nullptr, nullptr},          // display
    {"cfg_entry", "str", nullptr},            // path
    {"cfg_check", "int", nullptr},            // check mark
    {"cfg_counter", "counter", "persistent"}, // counter, continuous
    {"cfg_counter", "counter", "persistent"}, // second counter
    {"cfg_counter", "counter", "persistent"}, // second counter, continuous
    {"cfg_counter", "counter", "local"},      // counter of chapter pages
    {"cfg_counter", "counter", "local"},      // chapter count, continuous
    {"cfg_counter", "job_counter", nullptr},  // job counter
    {"cfg_combo", "str", nullptr},            // path combo box
    {"cfg_counter", "int", nullptr},          // page counter
    {"cfg_counter", "int", nullptr},          // count to n
    {"cfg_entry", "exec", nullptr},           // job exec
    {"cfg_entry", "str", nullptr},            // page exec
    {"cfg_counter", "int", nullptr},          // count every n images
};

const element_words &words_of(int element)
{
    static constexpr element_words UNKNOWN = {"", "", nullptr};
    return element >= 0 && element < static_cast<int>(std::size(ELEMENTS)) ? ELEMENTS[element] : UNKNOWN;
}

} // namespace

const char *index_misc_get_element_str(int element) { return words_of(element).element; }

const char *index_misc_get_typ_str(int element, int data_type)
{
    if (const char *type = words_of(element).type)
        return type;
    return data_type == INDEX_INT ? "int" : "str";
}

const char *index_misc_get_group_on_str(int element) { return words_of(element).group_on; }

const char *index_misc_get_group_str(int index_type, int storage_class)
{
    return index_type == INDEX_PAGE ? name_get_storage_class_str(storage_class) : nullptr;
}
