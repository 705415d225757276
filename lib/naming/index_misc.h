#pragma once

// The words by which a layout script describes the input element of an index field.

// The element's name, such as "cfg_entry"; "" for an unknown kind of element.
const char *index_misc_get_element_str(int element);
// The type of its value: "int", "str", "counter", "job_counter" or "exec"; "" for an unknown kind.
const char *index_misc_get_typ_str(int element, int data_type);
// Where a counter keeps its count: "persistent" or "local"; null for all other elements.
const char *index_misc_get_group_on_str(int element);
// How long a page index keeps its value; null for the other types of index.
const char *index_misc_get_group_str(int index_type, int storage_class);
