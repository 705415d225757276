/*
 * Builds the rows of the combo box for the numbering order: eight fixed ones first, then one for
 * each suitable function among the variables. The list is made anew at each call, so it follows
 * the variables passed in.
 */
#include "jobs/numbering_orders.h"

#include "foundation/lang.h"

std::vector<clv_combo_row> numbering_orders_get(const clv_index_list &variables)
{
    // The middle text of each row is the id that jobs keep, so it must not be translated or
    // changed, or jobs that hold it would no longer match a row. Caption and help may differ by
    // language.
    std::vector<clv_combo_row> orders{
        {lang_get_string("job", "Normal"), "__numbering_order_normal__",
         lang_get_string("job", "As the pages were scanned: the first one is the first.")},
        {lang_get_string("job", "Backward"), "__numbering_order_backward__",
         lang_get_string("job", "The page scanned last is the first.")},
        {lang_get_string("job", "Two step"), "__numbering_order_two_step__",
         lang_get_string("job", "Every other number: 1, 3, 5. For one side of each sheet.")},
        {lang_get_string("job", "Magazine simplex"), "__numbering_order_magazine__",
         lang_get_string("job",
                         "The sheets of a magazine that was taken apart: first one side of all, from the "
                         "middle outwards, then the other. The scanner splits each into two pages.")},
        {lang_get_string("job", "Magazine duplex"), "__numbering_order_magazine_duplex__",
         lang_get_string("job", "The sheets of a magazine that was taken apart, both sides at once, from the "
                                "middle outwards. The scanner splits each side into two pages.")},
        {lang_get_string("job", "Newspaper simplex"), "__numbering_order_newspaper__",
         lang_get_string("job",
                         "First the front sides of all sheets, then their back sides in the same order.")},
        {lang_get_string("job", "Newspaper duplex"), "__numbering_order_newspaper_duplex__",
         lang_get_string("job", "Both sides of a sheet at once, the back side first.")},
        {lang_get_string("job", "Bookcradle odd"), "__numbering_order_bookcradle_odd__",
         lang_get_string("job",
                         "First all right-hand pages of a book from its front, then all left-hand pages "
                         "from its back.")}};
    for (const clv_index_entry &entry : variables)
        if ((entry.wise & INDEX_COMBO_NUMBERING_ORDER) && !entry.prompt.empty() && !entry.func.empty())
            orders.push_back({entry.prompt, entry.func, entry.help});
    return orders;
}
