#include "view/tool_kind.h"

#include <algorithm>
#include <iterator>

namespace
{

constexpr unsigned IMAGE = TOOL_PARLIST_FLAG_IMAGE, LIST = TOOL_PARLIST_FLAG_LIST;
constexpr const char *MASKING = "Masking name";
constexpr bool ONE = true, MANY = false, CHOSEN = true, TYPED = false, BACK = true, GONE = false;

// clang-format off
constexpr tool_kind_info kinds[] = {
    {TOOL_VSPLIT, "vsplit", "verticalsplit", "Vertical split", "Vertical split", SELECT_VSPLIT, IMAGE, ONE, MASKING, TYPED, BACK},
    {TOOL_HSPLIT, "hsplit", "horizontalsplit", "Horizontal split", "Horizontal split", SELECT_HSPLIT, IMAGE, ONE, MASKING, TYPED, BACK},
    {TOOL_ASPLIT, "asplit", "asplit", "Multiple splitting (Rectangles)", "Multiple splitting (Rectangles)", SELECT_ASPLIT, IMAGE, ONE, nullptr, TYPED, GONE},
    {TOOL_EXT_VSPLIT, "ext_vsplit", "verticalextsplit", "Vertical ext. split", "Vertical ext. split", SELECT_EXT_VSPLIT, IMAGE, ONE, MASKING, TYPED, BACK},
    {TOOL_RECT, "rect", "rectangle", "Rectangle", "Rectangle", SELECT_RECT, IMAGE, MANY, MASKING, TYPED, BACK},
    {TOOL_ENTIRE_IMAGE, "entire_image", "entire_image", "Entire image", "Entire image", SELECT_ENTIRE_IMAGE, IMAGE, ONE, MASKING, TYPED, BACK},
    {TOOL_FILL, "fill", "fillrectangle", "Fill rectangle", "Fill Rectangle", SELECT_FILL, LIST, MANY, nullptr, TYPED, BACK},
    {TOOL_FILL_BORDER, "fill_border", "fillborder", "Fill border", "Fill Border", SELECT_FILL_BORDER, LIST, ONE, nullptr, TYPED, BACK},
    {TOOL_DEGREE_LINE, "degree_line", "rotdegree", "Degree line", "Degree line", SELECT_DEGREE_LINE, IMAGE, ONE, nullptr, TYPED, BACK},
    {TOOL_RECTIFY, "rectify", "rectify", "Rectify", "Rectify", SELECT_RECTIFY, IMAGE, MANY, MASKING, TYPED, BACK},
    {TOOL_MSPLIT, "msplit", "msplit", "Multiple splitting (Rectify)", "Multiple splitting (Rectify)", SELECT_MSPLIT, IMAGE, ONE, nullptr, TYPED, GONE},
    {TOOL_BARCODE, "barcode", "barcode", "Barcode", "Barcode", SELECT_BARCODE, TOOL_PARLIST_FLAG_AFTER_SCAN, MANY, "Variable", CHOSEN, BACK},
    {TOOL_OCR, "ocr", "ocr", "OCR", "OCR", SELECT_OCR, TOOL_PARLIST_FLAG_AFTER_SCAN, MANY, "Variable", CHOSEN, BACK},
    {TOOL_USER_FORMAT, "user_format", "user_format", "Rectangle", "User Format", SELECT_USER_FORMAT, TOOL_PARLIST_FLAG_USER_FORMAT, ONE, nullptr, TYPED, GONE},
    {TOOL_EMBEDDED, "embedded", "none", "Embedded", "Embedded", SELECT_EMBEDDED, TOOL_PARLIST_FLAG_SCRIPT, MANY, "Function", CHOSEN, BACK},
};

constexpr tool_mode_info modes[] = {
    {SELECT_MAGNIFIER, 1, "tool", "Magnifier glas"},
    {SELECT_VSPLIT, 8, "tool", "Vertical split"},
    {SELECT_HSPLIT, 7, "tool", "Horizontal split"},
    {SELECT_EXT_VSPLIT, 10, "tool", "Vertical ext. split"},
    {SELECT_RECT, 11, "tool", "Rectangle"},
    {SELECT_MOVE, 19, "tool", "Move"},
    {SELECT_REMOVE, 18, "tool", "Remove"},
    {SELECT_CHANGE, 0, "common", "Edit"},
    {SELECT_FILL, 15, "tool", "Fill rectangle"},
    {SELECT_DEGREE_LINE, 21, "tool", "Degree line"},
    {SELECT_FILL_BORDER, 16, "tool", "Fill border"},
    {SELECT_BUSY, 22, "tool", "Busy"},
    {SELECT_RECTIFY, 14, "tool", "Rectify"},
    {SELECT_BARCODE, 12, "tool", "Barcode"},
    {SELECT_OCR, 13, "tool", "OCR"},
    {SELECT_EMBEDDED, 11, "tool", "Embedded"},
};
// clang-format on

} // namespace

const tool_kind_info *tool_get_kind_info(tool_kind kind)
{
    const auto *const found = std::ranges::find(kinds, kind, &tool_kind_info::kind);
    return found == std::end(kinds) ? nullptr : found;
}

const tool_kind_info *tool_kind_by_select(unsigned bit)
{
    const auto *const found = std::ranges::find(kinds, bit, &tool_kind_info::select);
    return found == std::end(kinds) ? nullptr : found;
}

const tool_kind_info *tool_kind_by_word(std::string_view word)
{
    const auto *const found =
        std::ranges::find(kinds, word, [](const tool_kind_info &row) { return std::string_view(row.word); });
    return found == std::end(kinds) ? nullptr : found;
}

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
    return found == std::end(modes) ? tool_mode_info{select, 0, nullptr, nullptr} : *found;
}
