/*
 * Turns the tools of a root into mask text and mask text back into tools. For writing, each tool
 * gives a statement behind the settings and the picture size, and what is not empty is joined. For
 * reading, a lexer cuts the text into statements; each is gathered as numbers, texts and point
 * groups before a tool is made of it, its pixels scaled to the full image. A size statement sets
 * that scale for what follows, so the order counts. Turning a page uses both ways, with two
 * temporary roots between them.
 */
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "parameters/drx_par_str.h"
#include "view/tool_texts.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

// Masks: the tools of a view as a text, a statement for each, between the settings they were drawn with and
// the size of the picture that they were drawn on.
//     settings "dpi:300+preview_scale:4";size fit=2 w=620 h=877;tool rect masking_name="page" x=10 y=20 w=100
//     h=200;

namespace
{

// Empty if the root has no parameters or none of the four names; statements() then drops the
// entry.
std::string settings_statement(const tool_root &root)
{
    std::string values;
    if (root.par)
        for (const char *name : {"docsize", "dpi_mode", "dpi", "preview_scale"})
            if (const drx_par_entry *entry = drx_par_get_entry(*root.par, name, DRX_PAR_ALL))
                drx_par_str_add(values, {entry->name, entry->value});
    // Escaped, so that a quote within a value does not end the string early.
    return values.empty() ? "" : "settings \"" + lex_esc_str(values) + "\";";
}

// ---- reading ----

using mask_points = std::vector<full_point>;

struct mask_statement {
    std::string word;
    bool after_scan = false;
    std::map<std::string, double, std::less<>> numbers;
    std::map<std::string, std::string, std::less<>> texts;
    std::vector<mask_points> groups; // "x=1 y=2, x=3 y=4"; each in parentheses, or the only one
};

// A colour's digits can look like a number and a word: "#00ff00". All that stands together belongs to it.
std::string read_color(clv_lex &lex)
{
    std::string color = "#";
    // `end` is the offset at which the next piece must begin. In "#00ff00 x=1" the piece "ff00"
    // begins where "00" ends and is taken; the blank before "x" leaves a gap, which ends the
    // colour.
    int64_t end = clv_token_look_ahead(lex).at.offset;
    for (;;) {
        const clv_token &next = clv_token_look_ahead(lex);
        if ((next.id != LEX_ID && next.id != LEX_NUMBER) || next.at.offset != end)
            return color;
        color += next.text;
        end += static_cast<int64_t>(next.text.size());
        clv_next_token(lex);
    }
}

// The kind of the token decides whether the value goes to numbers or texts. A key given twice
// keeps its last value of that kind.
void read_value(clv_lex &lex, mask_statement &statement, const std::string &key, bool may_be_negative)
{
    if (lex_take(lex, '#')) {
        statement.texts[key] = read_color(lex);
        return;
    }
    const bool is_negative = lex_take(lex, '-');
    const clv_token &next = clv_token_look_ahead(lex);
    if (next.id == LEX_NUMBER) {
        // The limits apply before the sign is put back, so a corner beside the page is bounded in
        // both directions.
        const double number = std::clamp(clv_atof(next.text.c_str()), 0.0, double{CLV_IMG_LONGEST});
        statement.numbers[key] = is_negative && may_be_negative ? -number : number;
    } else if (next.id == LEX_ID || next.id == LEX_STRING) {
        statement.texts[key] = next.text;
    } else {
        // The token is left in place. In "w=;" read_statement must still meet the ";" itself, or
        // it would run on into the next statement.
        return; // the end of the statement, most likely
    }
    clv_next_token(lex);
}

// The rest of a statement, up to its ";".
mask_statement read_statement(clv_lex &lex, const std::string &word)
{
    mask_statement statement;
    statement.word = word;
    // Only these two repeat x and y for a list of corners. Elsewhere a second x replaces the
    // first.
    const bool has_points = word == "rectify" || word == "msplit";
    mask_points points;
    // Half a point, with x or y alone, is dropped.
    const auto end_point = [&] {
        const auto x = statement.numbers.find("x"), y = statement.numbers.find("y");
        if (x != statement.numbers.end() && y != statement.numbers.end())
            points.push_back({x->second, y->second});
    };
    // Closes the last point first, since no comma follows it. The exchange leaves `points` empty
    // for the next group.
    const auto end_group = [&] {
        end_point();
        if (!points.empty())
            statement.groups.push_back(std::exchange(points, {}));
    };
    for (;;) {
        const clv_token token = clv_next_token(lex);
        // The end of the text closes a statement too, so the last ";" may be absent.
        if (token.id == ';' || token.id < 0) {
            // Corners without parentheses have no ")" to close them, so the ";" does it. Once
            // there are groups, loose points behind them are not made into another.
            if (has_points && statement.groups.empty())
                end_group();
            return statement;
        }
        if (token.id == LEX_ID && lex_take(lex, '='))
            read_value(lex, statement, token.text, has_points); // only corners lie beside the page
        else if (token.text == "after_scan")
            statement.after_scan = true;
        else if (token.id == ',' && has_points) {
            end_point();
            // Both go, or the next x could pair with an old y. Other numbers stay, so a crop=0
            // among bare corners still reaches make(). Between ")" and "(" the numbers are already
            // cleared, and the comma adds no point.
            statement.numbers.erase("x");
            statement.numbers.erase("y");
        } else if (token.id == ')' && has_points) {
            end_group();
            statement.numbers.clear();
        }
    }
}

// Pixels of the mask's picture become those of the page's full image.
struct mask_scale {
    double x = 1, y = 1;
};

class mask_reader
{
public:
    // The root's own ratios hold until a size statement replaces them.
    explicit mask_reader(tool_root &owner)
        : root_(owner), scale_{owner.space.ratio_x(), owner.space.ratio_y()}
    {
    }

    std::string settings; // that it was drawn with

    void read(const char *text)
    {
        const auto lex = clv_lex_new({}, LEX_ONE_NUMBER | LEX_ESCAPES | LEX_KEEP_ESCAPES | LEX_NEWLINE_BLANK |
                                             LEX_NO_COMMENTS);
        clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
        for (;;) {
            const clv_token token = clv_next_token(*lex);
            if (token.id < 0)
                return;
            // With "tool" passed over, the word behind it names the statement: "tool rect x=10" is
            // read as "rect". Tokens that are no words, such as a left-over ";", are skipped here
            // as well.
            if (token.id != LEX_ID || token.text == "tool")
                continue;
            if (token.text == "settings" || token.text == "set") {
                // The last settings statement wins. Anything but a string counts as no settings.
                settings = lex_get_str(*lex).value_or("");
                continue;
            }
            const mask_statement statement = read_statement(*lex, token.text);
            // A statement that fails is logged and left out; reading goes on with the next one.
            if (!make(statement))
                LogPrint(LOG_TIME, "tool_parse_save_str: %s ERROR no paramter\n", statement.word.c_str());
        }
    }

private:
    // The statement has these numbers and no others.
    static bool has(const mask_statement &statement, const std::set<std::string_view> &keys)
    {
        // Map and set are both sorted, so walking them side by side compares the keys in whatever
        // order the text gave them. An extra number fails just like a missing one, while texts
        // such as masking_name are not looked at. make() relies on this check before numbers.at(),
        // which throws for a missing key.
        return std::ranges::equal(statement.numbers, keys, {},
                                  [](const auto &row) { return std::string_view(row.first); });
    }
    static std::string text(const mask_statement &statement, const char *key)
    {
        const auto found = statement.texts.find(key);
        return found == statement.texts.end() ? "" : found->second;
    }
    // The key names can be replaced because an ext vsplit holds two rectangles in one statement.
    full_rect rect(const mask_statement &from, const char *x = "x", const char *y = "y", const char *w = "w",
                   const char *h = "h") const
    {
        return {from.numbers.at(x) * scale_.x, from.numbers.at(y) * scale_.y, from.numbers.at(w) * scale_.x,
                from.numbers.at(h) * scale_.y};
    }
    std::vector<tool_quad> quads(const mask_statement &from) const
    {
        std::vector<tool_quad> list;
        for (const mask_points &points : from.groups) {
            // A region needs four corners: a group with fewer is left out, and points after the
            // fourth are ignored.
            if (points.size() < 4)
                continue;
            const auto at = [&](size_t i) {
                return full_point{points[i].x * scale_.x, points[i].y * scale_.y};
            };
            list.push_back({at(0), at(1), at(2), at(3)});
        }
        return list;
    }

    bool make(const mask_statement &from) // false: it lacks something
    {
        const std::string name = text(from, "masking_name");
        if (from.word == "size")
            return set_size(from);
        if (from.word == "destroy")
            return clv_tool_remove_all(root_), true;
        const tool_kind_info *info = tool_kind_by_word(from.word);
        if (!info)
            return true; // "nop", and what later versions may add
        switch (info->kind) {
        case TOOL_VSPLIT:
            // The comma operator discards what tool_split_new returns: with the right numbers the
            // statement counts as done.
            return has(from, {"x"}) &&
                   (tool_split_new(root_, info->kind, from.numbers.at("x") * scale_.x, name), true);
        case TOOL_HSPLIT:
            return has(from, {"y"}) &&
                   (tool_split_new(root_, info->kind, from.numbers.at("y") * scale_.y, name), true);
        case TOOL_EXT_VSPLIT:
            if (!has(from, {"h1", "h2", "w1", "w2", "x", "x1", "x2", "y1", "y2"}))
                return false;
            tool_ext_vsplit_new(root_, from.numbers.at("x") * scale_.x, rect(from, "x1", "y1", "w1", "h1"),
                                rect(from, "x2", "y2", "w2", "h2"), name);
            return true;
        case TOOL_DEGREE_LINE:
            if (!has(from, {"x1", "x2", "y1", "y2"}))
                return false;
            tool_degree_line_new(root_, {from.numbers.at("x1") * scale_.x, from.numbers.at("y1") * scale_.y},
                                 {from.numbers.at("x2") * scale_.x, from.numbers.at("y2") * scale_.y});
            return true;
        case TOOL_ENTIRE_IMAGE: tool_entire_image_new(root_, name); return true;
        case TOOL_ASPLIT: tool_asplit_new(root_, from.after_scan); return true;
        // An empty list is no error here: tool_msplit_new then searches the picture for its
        // regions.
        case TOOL_MSPLIT: tool_msplit_new(root_, quads(from)); return true;
        case TOOL_RECTIFY: {
            const auto regions = quads(from);
            const auto crop = from.numbers.find("crop");
            if (regions.empty())
                return false;
            // Only the first region is used. Cropping is on unless the statement says crop=0.
            tool_rectify_new(root_, regions.front(), crop == from.numbers.end() || crop->second != 0, name);
            return true;
        }
        default: break;
        }
        // Where the name is chosen from a list, it stands under its own key instead of
        // masking_name, and the tool is refused without it.
        const std::string chosen =
            info->name_is_chosen ? text(from, info->kind == TOOL_EMBEDDED ? "function" : "variable") : name;
        if (!has(from, {"h", "w", "x", "y"}) || (info->name_is_chosen && chosen.empty()))
            return false;
        tool_rect_new(root_, info->kind, {rect(from), chosen, text(from, "color")});
        return true;
    }

    // All that follows was drawn on a picture of this size.
    bool set_size(const mask_statement &from)
    {
        if (!has(from, {"fit", "h", "w"}))
            return false;
        const double width = from.numbers.at("w"), height = from.numbers.at("h");
        // Nothing to divide by: the statement is passed over and the scale stays as it was.
        if (width < 1 || height < 1)
            return true;
        if (!root_.has_picture) { // until there is one, that picture stands for the page
            view_space space = root_.space;
            space.full = space.shown = {static_cast<int>(width), static_cast<int>(height)};
            root_.fit = static_cast<int>(from.numbers.at("fit"));
            tool_root_set_space(root_, space, false);
        }
        // Worked out after the space may have changed above. For a full image of 2480 by 3508,
        // "size fit=2 w=620 h=877" gives 4 in both directions, so x=10 becomes 40. If the space
        // has just taken over that size, both are 1.
        scale_ = {root_.space.full.width / width, root_.space.full.height / height};
        return true;
    }

    tool_root &root_;
    mask_scale scale_;
};

// `of_tool` selects which text each tool gives, save_list or page_list; what stands around it is
// the same.
std::vector<std::string> statements(const tool_root &root, std::string (tool::*of_tool)() const)
{
    // Without tools the mask is empty, rather than a size with nothing behind it.
    if (root.tools.empty())
        return {};
    std::vector<std::string> list = {settings_statement(root), tool_size_statement(root)};
    for (const auto &which : root.tools)
        list.push_back(((*which).*of_tool)());
    std::erase(list, "");
    return list;
}

std::string joined(const std::vector<std::string> &list)
{
    std::string text;
    for (const std::string &statement : list)
        text += statement;
    return text;
}

} // namespace

std::vector<std::string> tool_get_save_list(const tool_root &root)
{
    return statements(root, &tool::save_list);
}

std::string tool_gen_save_str(const tool_root &root) { return joined(tool_get_save_list(root)); }

std::string tool_gen_page_str(tool_root &root)
{
    // The caller's root is changed for a moment: while `shown` equals `full`, the text is made in
    // pixels of the full image. The old size has to be back before the return.
    const view_size shown = std::exchange(root.space.shown, root.space.full);
    std::string text = joined(statements(root, &tool::page_list));
    root.space.shown = shown;
    return text;
}

std::string tool_turn_page_str(const std::string &mask, const page_turn &turn, view_size before,
                               view_size now)
{
    tool_root from, to;
    for (const auto &[root, size] : {std::pair(&from, before), {&to, now}}) {
        tool_root_set_space(*root, {.full = size, .shown = size}, true);
        // Set before the mask is read, so that its size statement gives a scale towards `before`
        // and does not replace the space.
        root->has_picture = true;
    }
    tool_set_save_str(from, mask.c_str(), true);
    to.fit = from.fit;
    // Each tool adds its turned counterpart to `to` by itself.
    for (const auto &which : from.tools)
        which->turn(to, {turn, before, now});
    return tool_gen_save_str(to);
}

// With `replace`, a null text just clears the root; without it, the tools of the text join those
// already there. The mask's settings are not applied here but returned, for the caller to deal
// with.
std::string tool_set_save_str(tool_root &root, const char *text, bool replace)
{
    if (replace)
        clv_tool_remove_all(root);
    mask_reader reader(root);
    if (text)
        reader.read(text);
    return reader.settings;
}

tool_parlist tool_gen_parlist(const tool_root &root, const tool_parlist_request &request)
{
    tool_parlist list;
    // A tool takes part if its kind shares at least one bit with request.flags.
    for (const auto &which : root.tools)
        if (which->info.parlist & request.flags)
            for (std::string &text : which->parlist(request)) {
                // Logged first, because the move takes the text away.
                LogPrint(LOG_TIME, "tool_gen_parlist: >%s<\n", text.c_str());
                list.push_back(std::move(text));
            }
    return list;
}
