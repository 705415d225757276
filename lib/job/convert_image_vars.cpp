/*
 * Holds the constant table of picture properties, each with its type and a mask of the places
 * where its naming variable is offered, and hands it out as a read-only view. Nothing is computed
 * or changed at run time.
 */
#include "job/convert_image_vars.h"

namespace
{

constexpr uint32_t VALUE = 0x0021b870;
// Adds one bit to those of VALUE, which gives 0x4021b870: a name is offered wherever a value is,
// and in one place more.
constexpr uint32_t NAME = VALUE | 0x40000000; // of a file or a folder
constexpr auto INTEGER = CONVERT_IMAGE_INTEGER;
constexpr auto STRING = CONVERT_IMAGE_STRING;

// The resolutions are strings although they look like numbers, whereas sizes and counts are
// integers.
constexpr convert_image_var VARS[] = {
    {"prefix", STRING, VALUE},
    {"format", STRING, VALUE},
    {"mpage_name", STRING, NAME}, // these two come from whoever joins the pages
    {"mpage_full_path", STRING, NAME},
    {"name", STRING, NAME},
    {"full_path", STRING, NAME},
    {"ext", STRING, NAME},
    {"dpi_unit", STRING, VALUE},
    {"dpi", STRING, VALUE},
    {"dpi_x", STRING, VALUE},
    {"dpi_y", STRING, VALUE},
    {"image_height", INTEGER, VALUE},
    {"image_width", INTEGER, VALUE},
    {"image_size", INTEGER, VALUE},
    {"colorspace", STRING, VALUE},
    {"compression", STRING, VALUE},
    {"compr_quality", INTEGER, VALUE},
    {"bits_per_sample", INTEGER, VALUE},
    {"bits_per_channels", STRING, VALUE},
    {"endian", STRING, VALUE},
    {"checksum", STRING, VALUE},
    {"checksum_algorithm", STRING, VALUE},
    {"samples_per_pixel", INTEGER, VALUE},
    {"orientation", INTEGER, VALUE},
    {"photometric_interpretation", INTEGER, VALUE},
    {"profile_description", STRING, VALUE},
    {"profile_manufacturer", STRING, VALUE},
    {"profile_model", STRING, VALUE},
    {"profile_copyright", STRING, VALUE},
    {"profile_version", STRING, VALUE},
};

} // namespace

// The span points into a static array, so it stays valid for the whole run and nobody has to free
// it.
std::span<const convert_image_var> convert_image_get_var_list() { return VARS; }
