#pragma once

#include <cstdint>
#include <span>

// What an image format's info file says of a picture, under "<prefix>_<name>": the keys that the convert
// command writes, and the naming variables that a job makes of them.

enum convert_image_var_type { CONVERT_IMAGE_INTEGER = 1, CONVERT_IMAGE_STRING = 2 };

struct convert_image_var {
    const char *name;
    convert_image_var_type type;
    uint32_t wise; // where the naming variable is offered
};

std::span<const convert_image_var> convert_image_get_var_list();
