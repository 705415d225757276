#pragma once

#include <cstdint>
#include <string>

// The numbering orders of a job: which page number each scanned image gets. The job's script holds the
// function of its order and the declarations that go with it.

// The body of "__func_numbering_order__", and its declarations. "\n" for an unknown order.
std::string image_name_numbering_order_get_function(const char *order);
std::string image_name_numbering_order_get_fixed(const char *order);

// The page at `position` (from 0) of a folded magazine that is scanned sheet by sheet, one side or both. For
// an even number of images every page comes once.
int img_name_magazine_simplex(int64_t position, int64_t images, int64_t offset);
int img_name_magazine_duplex(int64_t position, int64_t images, int64_t offset);
