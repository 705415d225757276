/*
 * Describes the kinds of tools and the modes of the mouse in two constant tables, and finds their
 * rows by kind, select bit or word. Searches for a kind give a pointer into the table, valid for
 * the whole run and not to be freed, or null where no row matches. A search for a mode gives a
 * copy instead, so it has a result even for an unknown bit. The functions change nothing and need
 * no order of calls.
 */
#include "view/tool_kind.h"

#include "foundation/lang.h"

#include <algorithm>
#include <iterator>

namespace
{

constexpr unsigned IMAGE = TOOL_PARLIST_FLAG_IMAGE, LIST = TOOL_PARLIST_FLAG_LIST;
// These texts are settled at compile time, so they cannot depend on the language chosen at run
// time.
constexpr const char *MASKING = lang_dummy("", "tool", "Masking name");
constexpr const char *VARIABLE = lang_dummy("", "tool", "Variable");
// Names for the three bool columns of the kinds, a pair for each. The compiler does not notice a
// name in the wrong column, because all of them are plain bools.
constexpr bool ONE = true, MANY = false, CHOSEN = true, TYPED = false, BACK = true, GONE = false;

// clang-format off
constexpr tool_kind_info kinds[] = {
    {TOOL_VSPLIT, "vsplit", "verticalsplit", lang_dummy("", "tool", "Vertical split"), "Vertical split", SELECT_VSPLIT, IMAGE, ONE, MASKING, TYPED, BACK},
    {TOOL_HSPLIT, "hsplit", "horizontalsplit", lang_dummy("", "tool", "Horizontal split"), "Horizontal split", SELECT_HSPLIT, IMAGE, ONE, MASKING, TYPED, BACK},
    {TOOL_ASPLIT, "asplit", "asplit", lang_dummy("", "tool", "Multiple splitting (Rectangles)"), "Multiple splitting (Rectangles)", SELECT_ASPLIT, IMAGE, ONE, nullptr, TYPED, GONE},
    {TOOL_EXT_VSPLIT, "ext_vsplit", "verticalextsplit", lang_dummy("", "tool", "Vertical ext. split"), "Vertical ext. split", SELECT_EXT_VSPLIT, IMAGE, ONE, MASKING, TYPED, BACK},
    {TOOL_RECT, "rect", "rectangle", lang_dummy("", "tool", "Rectangle"), "Rectangle", SELECT_RECT, IMAGE, MANY, MASKING, TYPED, BACK},
    {TOOL_ENTIRE_IMAGE, "entire_image", "entire_image", lang_dummy("", "tool", "Entire image"), "Entire image", SELECT_ENTIRE_IMAGE, IMAGE, ONE, MASKING, TYPED, BACK},
    {TOOL_FILL, "fill", "fillrectangle", lang_dummy("", "tool", "Fill rectangle"), lang_dummy("", "tool", "Fill Rectangle"), SELECT_FILL, LIST, MANY, nullptr, TYPED, BACK},
    {TOOL_FILL_BORDER, "fill_border", "fillborder", lang_dummy("", "tool", "Fill border"), lang_dummy("", "tool", "Fill Border"), SELECT_FILL_BORDER, LIST, ONE, nullptr, TYPED, BACK},
    {TOOL_DEGREE_LINE, "degree_line", "rotdegree", lang_dummy("", "tool", "Degree line"), "Degree line", SELECT_DEGREE_LINE, LIST, ONE, nullptr, TYPED, BACK},
    {TOOL_RECTIFY, "rectify", "rectify", lang_dummy("", "tool", "Rectify"), "Rectify", SELECT_RECTIFY, IMAGE, MANY, MASKING, TYPED, BACK},
    {TOOL_MSPLIT, "msplit", "msplit", lang_dummy("", "tool", "Multiple splitting (Rectify)"), "Multiple splitting (Rectify)", SELECT_MSPLIT, IMAGE, ONE, nullptr, TYPED, GONE},
    {TOOL_BARCODE, "barcode", "barcode", lang_dummy("", "tool", "Barcode"), "Barcode", SELECT_BARCODE, TOOL_PARLIST_FLAG_AFTER_SCAN, MANY, VARIABLE, CHOSEN, BACK},
    {TOOL_OCR, "ocr", "ocr", lang_dummy("", "tool", "OCR"), "OCR", SELECT_OCR, TOOL_PARLIST_FLAG_AFTER_SCAN, MANY, VARIABLE, CHOSEN, BACK},
    {TOOL_USER_FORMAT, "user_format", "user_format", lang_dummy("", "tool", "Rectangle"), lang_dummy("", "tool", "User Format"), SELECT_USER_FORMAT, TOOL_PARLIST_FLAG_USER_FORMAT, ONE, nullptr, TYPED, GONE},
    {TOOL_EMBEDDED, "embedded", "none", lang_dummy("", "tool", "Embedded"), "Embedded", SELECT_EMBEDDED, TOOL_PARLIST_FLAG_SCRIPT, MANY, lang_dummy("", "tool", "Function"), CHOSEN, BACK},
};

// SELECT_ASPLIT, SELECT_ENTIRE_IMAGE, SELECT_MSPLIT and SELECT_USER_FORMAT belong to kinds but
// have no row here, so tool_get_mode_info() answers them with its fallback. The numbers in the
// second column are not unique: Rectangle and Embedded share 11, so a mode cannot be found by
// them.
constexpr tool_mode_info modes[] = {
    {SELECT_MAGNIFIER, 1, "tool", lang_dummy("", "tool", "Magnifier glas")},
    {SELECT_VSPLIT, 8, "tool", lang_dummy("", "tool", "Vertical split")},
    {SELECT_HSPLIT, 7, "tool", lang_dummy("", "tool", "Horizontal split")},
    {SELECT_EXT_VSPLIT, 10, "tool", lang_dummy("", "tool", "Vertical ext. split")},
    {SELECT_RECT, 11, "tool", lang_dummy("", "tool", "Rectangle")},
    {SELECT_MOVE, 19, "tool", lang_dummy("", "tool", "Move")},
    {SELECT_REMOVE, 18, "tool", lang_dummy("", "tool", "Remove")},
    {SELECT_CHANGE, 0, "common", lang_dummy("", "common", "Edit")},
    {SELECT_FILL, 15, "tool", lang_dummy("", "tool", "Fill rectangle")},
    {SELECT_DEGREE_LINE, 21, "tool", lang_dummy("", "tool", "Degree line")},
    {SELECT_FILL_BORDER, 16, "tool", lang_dummy("", "tool", "Fill border")},
    {SELECT_BUSY, 22, "tool", lang_dummy("", "tool", "Busy")},
    {SELECT_RECTIFY, 14, "tool", lang_dummy("", "tool", "Rectify")},
    {SELECT_BARCODE, 12, "tool", lang_dummy("", "tool", "Barcode")},
    {SELECT_OCR, 13, "tool", lang_dummy("", "tool", "OCR")},
    {SELECT_EMBEDDED, 11, "tool", lang_dummy("", "tool", "Embedded")},
};
// clang-format on

} // namespace

const tool_kind_info *tool_get_kind_info(tool_kind kind)
{
    // The search goes by the value in the row and not by its index, so rows may stand in another
    // order than the enumeration.
    const auto *const found = std::ranges::find(kinds, kind, &tool_kind_info::kind);
    return found == std::end(kinds) ? nullptr : found;
}

// Compares the whole value and does not test single bits, so the caller has to pass one mode and
// not a combination. Modes that draw no tool, such as SELECT_MOVE, give null.
const tool_kind_info *tool_kind_by_select(unsigned bit)
{
    const auto *const found = std::ranges::find(kinds, bit, &tool_kind_info::select);
    return found == std::end(kinds) ? nullptr : found;
}

const tool_kind_info *tool_kind_by_word(std::string_view word)
{
    // The word has to match in full and in case: "rect" finds TOOL_RECT, while "Rect" and
    // "rectangle" find nothing. The latter is the text for the active tool, which stands in a
    // column of its own.
    const auto *const found =
        std::ranges::find(kinds, word, [](const tool_kind_info &row) { return std::string_view(row.word); });
    return found == std::end(kinds) ? nullptr : found;
}

// Takes an int, since it also answers for four values that have no row among the kinds; these are
// dealt with before the search. TOOL_RECT gives "rectangle" from its row. The answer "none" does
// not prove that a kind is unknown, because the row of TOOL_EMBEDDED holds the same text.
const char *tool_get_active_tool_str(int kind)
{
    switch (kind) {
    case TOOL_MAGNIFIER: return "magnifyingglass";
    case TOOL_MOVE: return "moveimage";
    case TOOL_CHANGE: return "change";
    case TOOL_DESTROY: return "deletetool";
    default: break;
    }
    const tool_kind_info *info = tool_get_kind_info(static_cast<tool_kind>(kind));
    return info ? info->active : "none";
}

tool_mode_info tool_get_mode_info(unsigned select)
{
    const auto *const found = std::ranges::find(modes, select, &tool_mode_info::select);
    // The fallback keeps the bit that was asked for, but both of its texts are null, so a caller
    // has to check them before use.
    return found == std::end(modes) ? tool_mode_info{select, 0, nullptr, nullptr} : *found;
}
