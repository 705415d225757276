#pragma once

#include "script/kvn_script.h"

#include <span>
#include <string>

// The kinds of fields that the index forms of a job and of its pages are made of. What an editor has to know
// of each is a row of one table.

enum index_element_id { // scripts keep the numbers
    ELEMENT_NONE = 0,   // of a kind that is not known
    ELEMENT_ENTRY = 1,
    ELEMENT_SPIN = 2,
    ELEMENT_COMBO = 3,
    ELEMENT_RADIO = 4,
    ELEMENT_COUNTER = 5,
    ELEMENT_CHAPTER_COUNTER = 6,
    ELEMENT_DISPLAY = 7,
    ELEMENT_PATH = 8,
    ELEMENT_CHECK = 9,
    ELEMENT_COUNTER_CONT = 10,
    ELEMENT_START_COUNTER = 11,
    ELEMENT_START_COUNTER_CONT = 12,
    ELEMENT_CHAPTER_PAGES = 13,
    ELEMENT_CHAPTER_CONT = 14,
    ELEMENT_JOB_COUNTER = 15,
    ELEMENT_PATH_COMBO = 16,
    ELEMENT_PAGE_COUNTER = 17,
    ELEMENT_COUNT_TO_N = 18,
    ELEMENT_JOB_EXEC = 19,
    ELEMENT_EVERY_N_IMAGES = 21,
};

// How long a page keeps its value: a bit for each storage class, in the order of their numbers.
enum index_storage : unsigned {
    STORED_NOT = 1,
    STORED_PERSISTENT = 2,
    STORED_LOCAL = 4,
    STORED_EVOLVING = 8,
};

enum index_element_flags : unsigned {
    FIELD_OF_JOB = 0x10, // it is offered for new fields there
    FIELD_OF_PAGE = 0x20,

    FIELD_LENGTH = 0x100, // "min" and "max" of a text's length,
    FIELD_LIMITS = 0x200, // or of a number
    FIELD_START = 0x400,  // "start", "pages" and "steps" of a counter
    FIELD_PAGES = 0x800,
    FIELD_STEPS = 0x1000,

    FIELD_DEFAULT = 0x10000, // a text that new jobs and pages start with
    FIELD_CHOICES = 0x20000,
    FIELD_LOCKED = 0x40000,  // never typed into
    FIELD_PROGRAM = 0x80000, // that runs after each edit
};

struct index_element {
    index_element_id id;
    const char *label;  // empty: never offered
    const char *widget; // in layout scripts
    int data_typ;       // 0: the user chooses between numbers and texts
    unsigned storage;   // the classes a page's field can have; the first is the usual one
    unsigned flags;     // index_element_flags
    const char *init{}; // what the naming script declares for it, and how it works out a page's value:
    const char *body{}; // "@" stands for the variable, "#start" and so on for the numbers
};

std::span<const index_element> index_element_get_all(); // in the order in which they are offered
const index_element &index_element_get(int id);         // an unknown one is a text
std::string index_element_get_name(int id);             // for lists; empty: unknown

struct index_count {
    int start = 1, pages = 1, steps = 1;
};
// Adds what the naming script of a page field has to do: the item's "init" and "body".
void index_element_add_code(kvn_script_item &item, int id, const std::string &variable, int data_typ,
                            const index_count &count);
