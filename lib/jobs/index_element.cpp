/*
 * Holds the table of field kinds and turns a row of it into naming-script code for a page field.
 * Editors list the rows or look them up by number; index_element_add_code joins a declaration of
 * the previous value with the row's own declarations, fills in the variable and the numbers, and
 * stores the result in the item. The names declared in the templates must stay in step with VALUES
 * in index_script.cpp, which renames them along with a field.
 */
#include "jobs/index_element.h"

#include "editors/index_misc_element.h"
#include "foundation/lang.h"
#include "naming/clv_index_list.h"

#include <algorithm>

namespace
{

// Rows combine these sets: KEPT | COUNTED is 2 + 4 + 8 = 14, every class but STORED_NOT.
constexpr unsigned KEPT = STORED_PERSISTENT | STORED_LOCAL, COUNTED = STORED_EVOLVING;
constexpr unsigned ALL = FIELD_OF_JOB | FIELD_OF_PAGE, JOB = FIELD_OF_JOB, PAGE = FIELD_OF_PAGE;
constexpr unsigned COUNT = FIELD_START | FIELD_STEPS;

// The value of the page before.
constexpr char PREVIOUS_INT[] = "previous   int @_previous = 0;\n";
constexpr char PREVIOUS_STRING[] = "previous   string @_previous;\n";

// ---- what counters declare ----

constexpr char COUNTS[] = "persistent int __@_on__          = 0;\n"
                          "           int __@_start_value__ = #start;\n"
                          "           int __@_step_rate__   = #steps;\n";
// Adds __@_start__, which the START_COUNTER bodies read. An init must declare each such name that
// its body uses, so the inits of two rows can't be exchanged freely.
constexpr char COUNTS_ON[] = "persistent int __@_on__          = 0;\n"
                             "local      int __@_start__       = 0;\n"
                             "           int __@_start_value__ = #start;\n"
                             "           int __@_step_rate__   = #steps;\n";
// Here __@_on__ is local, not persistent as in COUNTS: it marks a page where a chapter begins, and
// the bodies count on where it is 0.
constexpr char COUNTS_CHAPTER[] = "local      int __@_on__          = 0;\n"
                                  "local      int __@_start__       = 0;\n"
                                  "           int __@_start_value__ = #start;\n"
                                  "           int __@_step_rate__   = #steps;\n";
constexpr char COUNTS_PAGES[] = "           int __@_start_value__  = #start;\n"
                                "           int __@_page_count__   = #pages;\n"
                                "           int __@_step_rate__    = #steps;\n";

// ---- and how they count ----

constexpr char COUNTER[] = "  if(image_pos == 0) {\n"
                           "    @ = __@_start_value__;\n"
                           "  }\n"
                           "  else {\n"
                           "    if(__@_on__ == 1) {\n"
                           "      @ = @ + __@_step_rate__;\n"
                           "    }\n"
                           "    else {\n"
                           "      @ = __@_start_value__;\n"
                           "    }\n"
                           "  }\n";
// Unlike in COUNTER, an __@_on__ of 0 leaves the value as it was. With start 5 and steps 2, the
// page after a 7 gets 9 when on; when off it keeps 7, where COUNTER goes back to 5.
constexpr char COUNTER_CONT[] = "  if(image_pos == 0) {\n"
                                "    @ = __@_start_value__;\n"
                                "  }\n"
                                "  else {\n"
                                "    if(__@_on__ == 1) {\n"
                                "      @ = @ + __@_step_rate__;\n"
                                "    }\n"
                                "  }\n";
// A __@_start__ of 1 is neutral: after 10 with steps 1 it gives 11, while 4 gives 10 + 1 + 3 = 14.
// When off, the counter returns to its start value.
constexpr char START_COUNTER[] = "  if(__@_on__ == 1) {\n"
                                 "    @ = @ + __@_step_rate__ + (__@_start__ - 1);\n"
                                 "  }\n"
                                 " else {\n"
                                 "    @ = __@_start_value__;\n"
                                 "  }\n";
constexpr char START_COUNTER_CONT[] = "  if(__@_on__ == 1) {\n"
                                      "    @ = @ + __@_step_rate__ + (__@_start__ - 1);\n"
                                      "  }\n";
// Here on means that a chapter begins: the page takes __@_start__, or the start value if that is
// 0. Other pages add the step. With start 1 and steps 1, a chapter page and two more give 1, 2, 3;
// a chapter page with __@_start__ 20 then gives 20, and the next one 21.
constexpr char CHAPTER_PAGES[] = "  if(__@_on__ == 1) {\n"
                                 "    if(__@_start__ == 0) {      @ = __@_start_value__;\n"
                                 "    }\n"
                                 "    else {\n"
                                 "      @ = __@_start__;\n"
                                 "    }\n"
                                 "  }\n"
                                 " else {\n"
                                 "    @ = @ + __@_step_rate__;\n"
                                 "  }\n";
constexpr char CHAPTER_CONT[] = "  if(__@_on__ == 1) {\n"
                                "    if(__@_start__ == 0) {      @ = __@_start_value__;\n"
                                "    }\n"
                                "  }\n"
                                "  else {\n"
                                "    @ = @ + __@_step_rate__;\n"
                                "  }\n";
// Whole-number division gives a run of pages the same value: with start 1, pages 4 and steps 1,
// positions 0 to 3 give 1, and 4 to 7 give 2.
constexpr char PAGE_COUNTER[] = "  @ = (image_pos / __@_page_count__) * __@_step_rate__;\n"
                                "  @ = @ + __@_start_value__;\n";
// The first line is the remainder of image_pos by the page count, so counting starts over after
// each run: with start 10, pages 3 and steps 2, positions 0 to 3 give 10, 12, 14 and 10.
constexpr char COUNT_TO_N[] = "  @ = (image_pos - (image_pos / __@_page_count__ *  __@_page_count__));\n"
                              "  @ = (@ * __@_step_rate__) + __@_start_value__;\n";

// In the order in which they are offered. The first one stands for all that are not known.
constexpr index_element ELEMENTS[] = {
    {ELEMENT_NONE, "", "cfg_entry", 0, KEPT | COUNTED, FIELD_LENGTH | FIELD_DEFAULT},
    {ELEMENT_ENTRY, lang_dummy("", "index-edit", "Text entry"), "cfg_entry", INDEX_STRING, KEPT,
     ALL | FIELD_LENGTH | FIELD_DEFAULT},
    {ELEMENT_SPIN, lang_dummy("", "index-edit", "Spin button"), "cfg_spin", INDEX_INT, KEPT,
     ALL | FIELD_LIMITS},
    {ELEMENT_JOB_COUNTER, lang_dummy("", "index-edit", "Job Counter"), "cfg_job_counter", INDEX_INT,
     STORED_NOT, JOB | FIELD_DEFAULT | FIELD_LOCKED},
    {ELEMENT_PATH, lang_dummy("", "index-edit", "Path browser"), "cfg_entry_browser", INDEX_STRING,
     STORED_NOT, JOB},
    {ELEMENT_COUNTER, lang_dummy("", "index-edit", "Counter"), "cfg_counter", INDEX_INT, COUNTED,
     PAGE | COUNT, COUNTS, COUNTER},
    {ELEMENT_CHAPTER_PAGES, lang_dummy("", "index-edit", "Counter (Chapter Pages)"), "cfg_counter", INDEX_INT,
     COUNTED, PAGE, COUNTS_CHAPTER, CHAPTER_PAGES},
    {ELEMENT_COUNTER_CONT, lang_dummy("", "index-edit", "Counter (Cont.)"), "cfg_counter", INDEX_INT, COUNTED,
     PAGE | COUNT, COUNTS, COUNTER_CONT},
    {ELEMENT_PAGE_COUNTER, lang_dummy("", "index-edit", "Page Counter"), "cfg_entry", INDEX_INT, COUNTED,
     PAGE | COUNT | FIELD_PAGES | FIELD_LOCKED, COUNTS_PAGES, PAGE_COUNTER},
    {ELEMENT_COUNT_TO_N, lang_dummy("", "index-edit", "Counter to N"), "cfg_entry", INDEX_INT, COUNTED,
     PAGE | COUNT | FIELD_PAGES | FIELD_LOCKED, COUNTS_PAGES, COUNT_TO_N},
    {ELEMENT_CHECK, lang_dummy("", "index-edit", "Check mark"), "cfg_check", INDEX_INT, KEPT, ALL},
    {ELEMENT_COMBO, lang_dummy("", "index-edit", "Combo Box"), "cfg_combo", 0, KEPT, ALL | FIELD_CHOICES},
    {ELEMENT_PATH_COMBO, lang_dummy("", "index-edit", "Path Combo Box"), "cfg_combo", INDEX_STRING, KEPT,
     JOB | FIELD_CHOICES},
    {ELEMENT_RADIO, lang_dummy("", "index-edit", "Radio Box"), "cfg_radio", 0, KEPT, ALL | FIELD_CHOICES},

    // Of older jobs, and of variables that the program knows.
    {ELEMENT_CHAPTER_COUNTER, lang_dummy("", "index-edit", "Chapter counter"), "cfg_counter", INDEX_INT,
     COUNTED, COUNT},
    {ELEMENT_DISPLAY, lang_dummy("", "index-edit", "Display"), "cfg_entry", 0, KEPT | COUNTED,
     FIELD_LENGTH | FIELD_DEFAULT | FIELD_LOCKED},
    {ELEMENT_START_COUNTER, lang_dummy("", "index-edit", "Counter with start value"), "cfg_counter",
     INDEX_INT, COUNTED, COUNT, COUNTS_ON, START_COUNTER},
    {ELEMENT_START_COUNTER_CONT, lang_dummy("", "index-edit", "Counter with start value (Cont.)"),
     "cfg_counter", INDEX_INT, COUNTED, COUNT, COUNTS_ON, START_COUNTER_CONT},
    {ELEMENT_CHAPTER_CONT, lang_dummy("", "index-edit", "Counter (Chapter) (Cont.)"), "cfg_counter",
     INDEX_INT, COUNTED, 0, COUNTS_CHAPTER, CHAPTER_CONT},
    {ELEMENT_JOB_EXEC, lang_dummy("", "index-edit", "Job exec"), "cfg_entry", INDEX_STRING, KEPT,
     FIELD_LENGTH | FIELD_DEFAULT | FIELD_PROGRAM},
    {ELEMENT_EVERY_N_IMAGES, lang_dummy("", "index-edit", "Count every n images"), "cfg_counter", INDEX_INT,
     COUNTED, FIELD_START | FIELD_PAGES},
};

// Turns a template into code for one variable: with "sheet" and a start of 5, "__@_start_value__ =
// #start;" becomes "__sheet_start_value__ = 5;". The "@" within the names keeps the counters of
// different fields apart.
std::string filled(std::string text, const std::string &variable, const index_count &count)
{
    const std::pair<std::string, std::string> parts[] = {{"@", variable},
                                                         {"#start", std::to_string(count.start)},
                                                         {"#pages", std::to_string(count.pages)},
                                                         {"#steps", std::to_string(count.steps)}};
    // The search goes on behind the inserted value; otherwise a value that contains the
    // placeholder itself would be replaced again without end.
    for (const auto &[name, value] : parts)
        for (size_t at = text.find(name); at != text.npos; at = text.find(name, at + value.size()))
            text.replace(at, name.size(), value);
    return text;
}

} // namespace

std::span<const index_element> index_element_get_all() { return ELEMENTS; }

const index_element &index_element_get(int id)
{
    const auto found = std::ranges::find(ELEMENTS, id, &index_element::id);
    // The caller gets a usable row even for an unknown number, and can tell by its id, which is
    // ELEMENT_NONE and not the one asked for.
    return found == std::end(ELEMENTS) ? ELEMENTS[0] : *found;
}

std::string index_element_get_name(int id)
{
    const index_element &element = index_element_get(id);
    // Number 20 has no row and yields the first one, whose id differs; for 0 itself the id fits,
    // but the label is empty. Both give an empty name.
    return element.id == id && *element.label ? lang_get_string("index-edit", element.label) : "";
}

// The type is passed in because a row with data_typ 0, such as that of a combo, leaves it to the
// field.
void index_element_add_code(kvn_script_item &item, int id, const std::string &variable, int data_typ,
                            const index_count &count)
{
    // This kind and the next have neither init nor body in their rows, so they must be handled
    // before the table is used.
    if (id == ELEMENT_CHAPTER_COUNTER)
        return index_misc_element_chapter_counter(item, variable, count.start, count.pages, count.steps);
    if (id == ELEMENT_EVERY_N_IMAGES)
        return index_misc_element_count_every_n_image(item, variable, count.start, count.pages);
    const index_element &element = index_element_get(id);
    std::string init = element.flags & FIELD_PAGES ? "" // the position alone gives its value
                       : data_typ == INDEX_INT     ? PREVIOUS_INT
                                                   : PREVIOUS_STRING;
    if (element.init)
        init += element.init;
    kvn_script_item_add_attr(item, ATTR_STRING, "init", filled(init, variable, count).c_str());
    if (element.body)
        kvn_script_item_add_attr(item, ATTR_STRING, "body", filled(element.body, variable, count).c_str());
}
