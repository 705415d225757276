/*
 * Turns a script item into a "cfg_counter": its numbers as attributes, and two pieces of script in
 * "init" and "body". The public functions write the script with "@" for the variable and the
 * numbers as digits, and set_counter() puts in the name. `start` stands in the attributes and in
 * the script, so both must come from the same value.
 */
#include "editors/index_misc_element.h"

#include <algorithm>

namespace
{

struct attribute {
    const char *name;
    int value;
};

// Every "@" in the texts stands for the variable.
std::string with_name(std::string text, const std::string &name)
{
    // The search goes on behind the inserted name, so an "@" within the name is not replaced
    // again. With "ab", "__@_on__" becomes "__ab_on__" and the search continues at 4.
    for (size_t at = text.find('@'); at != text.npos; at = text.find('@', at + name.size()))
        text.replace(at, 1, name);
    return text;
}

void set_counter(kvn_script_item &item, const std::string &name, std::initializer_list<attribute> numbers,
                 const std::string &init, const char *body)
{
    item.element = "cfg_counter";
    for (const auto &[attribute, value] : numbers)
        kvn_script_set_int(item, attribute, value);
    kvn_script_item_add_attr(item, ATTR_STRING, "init", with_name(init, name).c_str());
    kvn_script_item_add_attr(item, ATTR_STRING, "body", with_name(body, name).c_str());
}

} // namespace

// The first image sets the variable to one less than `start`, and each image with the "on"
// variable at 1 adds `steps`. With start 5 and steps 1, the first image gives 5 if it is on, else
// 4. `pages` goes into the attribute only.
void index_misc_element_chapter_counter(kvn_script_item &item, const std::string &name, int start, int pages,
                                        int steps)
{
    set_counter(item, name, {{"default_value", start}, {"start", start}, {"pages", pages}, {"steps", steps}},
                "previous   int   @_previous      = 0;\n"
                "local      int __@_on__          = 0;\n"
                "           int __@_start_value__ = " +
                    std::to_string(start) +
                    ";\n"
                    "           int __@_step_rate__   = " +
                    std::to_string(steps) + ";\n",
                "  if(image_pos == 0) {    @ = __@_start_value__ - 1;\n"
                "  }\n"
                "  if(__@_on__ == 1) {\n"
                "     @ = @ + __@_step_rate__;\n"
                "  }\n");
}

// The whole-number division keeps the value for `pages` images: with start 5 and pages 3, the
// positions 0 to 2 give 5 and 3 to 5 give 6.
void index_misc_element_count_every_n_image(kvn_script_item &item, const std::string &name, int start,
                                            int pages)
{
    pages = std::max(pages, 1); // the script divides by it
    set_counter(item, name, {{"default_value", start}, {"start", start}, {"pages", pages}},
                "previous   int   @_previous      = 0;\n"
                "           int __@_start_value__ = " +
                    std::to_string(start) +
                    ";\n"
                    "           int __@_page_count__  = " +
                    std::to_string(pages) + ";\n",
                "  @ = image_pos / __@_page_count__ + __@_start_value__;\n");
}
