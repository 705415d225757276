/*
 * Supplies the script statements that turn the position of a scanned image into a page number. A
 * table row holds the statements of an order; one function joins them into a body, another gives
 * the declarations they rely on. The magazine rows only call a function by name, with the same
 * three arguments as the two functions at the end, which work out the page by arithmetic.
 */
#include "naming/name_numbering.h"

#include <algorithm>
#include <string_view>

namespace
{

// Mirrors the page: with 10 images and offset 1, page 1 gives 10 and page 10 gives 1.
constexpr char REVERSE[] =
    "  page_number_reverse = (images-(page_number-numbering_offset)) + numbering_offset - 1;\n";

struct numbering_order {
    std::string_view name;
    const char *page_number;         // the statements that set it
    const char *page_number_reverse; // and those for counting from the end
    const char *settings;            // that the scanner must have; null: any
};

// With 8 images and offset 1, positions 0 to 7 give: backward 8 down to 1; two_step 1, 3, 5 up to
// 15; newspaper 1, 3, 5, 7, 2, 4, 6, 8; newspaper_duplex 2, 1, 4, 3 and so on; bookcradle_odd 1,
// 3, 5, 7, 8, 6, 4, 2.
constexpr numbering_order ORDERS[] = {
    {"__numbering_order_normal__", "  page_number         = image_pos + numbering_offset;\n", REVERSE,
     nullptr},
    {"__numbering_order_backward__", "  page_number         = (images - image_pos) + numbering_offset - 1;\n",
     REVERSE, nullptr},
    {"__numbering_order_two_step__", "  page_number         =  (image_pos  * 2) + numbering_offset;\n",
     "  page_number_reverse = ((images * 2) - (page_number - numbering_offset)) + numbering_offset - 2;\n",
     nullptr},
    {"__numbering_order_magazine__",
     "  page_number = magazine_simplex(image_pos, images, numbering_offset);\n", REVERSE,
     "splitting:auto+duplex:off"},
    {"__numbering_order_magazine_duplex__",
     "  page_number = magazine_duplex(image_pos, images, numbering_offset);\n", REVERSE,
     "splitting:auto+duplex:on"},
    {"__numbering_order_newspaper__",
     "  __iTmp__ = images/2;\n"
     "  if(image_pos < __iTmp__) {\n"
     "    page_number = (image_pos * 2) + 1;\n"
     "  }\n"
     "  else {\n"
     "    page_number = (image_pos + 1 - __iTmp__) * 2;\n"
     "  }\n",
     REVERSE, "splitting:off+duplex:off"},
    {"__numbering_order_newspaper_duplex__",
     "  if(image_pos & 0x01) page_number = image_pos;\n"
     "  else                 page_number = image_pos + 2;\n",
     REVERSE, "splitting:off+duplex:on"},
    {"__numbering_order_bookcradle_odd__",
     "  __iTmp__ = images/2;\n"
     "  if(image_pos < __iTmp__) {\n"
     "    page_number = (image_pos * 2) + 1;\n"
     "  }\n"
     "  else {\n"
     "    page_number = images - ((image_pos - __iTmp__) * 2);\n"
     "  }\n",
     REVERSE, "splitting:off"},
};

const numbering_order *find(const char *name)
{
    // A null name has to be caught before the comparison, which would read it as a string.
    auto row = std::find_if(std::begin(ORDERS), std::end(ORDERS),
                            [&](const numbering_order &order) { return name && order.name == name; });
    return row == std::end(ORDERS) ? nullptr : row;
}

} // namespace

std::string image_name_numbering_order_get_function(const char *name)
{
    const numbering_order *order = find(name);
    // page_number comes first, because the reverse statement reads it.
    return order ? std::string(order->page_number) + order->page_number_reverse : "\n";
}

std::string image_name_numbering_order_get_fixed(const char *name)
{
    const numbering_order *order = find(name);
    if (!order)
        return "\n";
    std::string first =
        order->settings ? std::string("  string settings_fixed = \"") + order->settings + "\";\n" : "\n";
    // Some orders assign __iTmp__ without declaring it, so it is declared for every known one.
    return first + "  int __iTmp__ = 0;\n";
}

// With 8 images and offset 1 the positions give 4, 5, 2, 7, then 6, 3, 8, 1: the pairs in each
// half add up to 9.
int img_name_magazine_simplex(int64_t position, int64_t images, int64_t offset)
{
    int64_t half = images / 2;
    bool is_odd = position % 2 != 0;
    if (position >= half)
        return is_odd ? images - position + offset - 1 : position + offset + 1;
    if (images % 4 == 0)
        return (is_odd ? half + position : half - position) + offset - 1;
    // With 6 images and offset 1 the formula below would give 3, which position 3 already has;
    // page 4 belongs here.
    if (position <= 0)
        return half + offset;
    return (is_odd ? half - position : half + position) + offset - 1;
}

int img_name_magazine_duplex(int64_t position, int64_t images, int64_t offset)
{
    int64_t in_group = position & 3;
    if (images % 4 != 0) {
        // The first two positions take the middle pages, and the groups of four start at position
        // 2: 6 images and offset 1 give 4, 3, 6, 2, 1, 5.
        if (position <= 1)
            return (position < 0 ? -1 : images / 2 - position) + offset;
        in_group = (position - 2) & 3;
    }
    // 8 images and offset 1 give 6, 4, 3, 5, 8, 2, 1, 7. In the second and last case the position
    // is odd and the division drops the half: (8 - 1) / 2 is 3.
    switch (in_group) {
    case 0: return (images + position) / 2 + offset + 1;
    case 1: return (images - position) / 2 + offset;
    case 2: return (images - position) / 2 + offset - 1;
    default: return (images + position) / 2 + offset - 1;
    }
}
