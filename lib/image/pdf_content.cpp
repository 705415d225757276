/*
 * Finds the one picture that makes up a PDF page and throws where something else would alter or
 * hide it. pdf_picture_of() maps the page to an upright square of 1 x 1 and has a page_reader
 * follow the content operator by operator. A picture is judged by the drawing state in force when
 * it is drawn; what is painted later is refused, what came before is only remembered. Last, its
 * place is matched with the eight TIFF orientations.
 */
#include "image/pdf_content.h"

#include "image/pdfassemble.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <optional>
#include <qpdf/QPDF.hh>
#include <stdexcept>

namespace
{

using object = QPDFObjectHandle;

[[noreturn]] void refuse(const std::string &reason) { throw std::runtime_error(reason); }

// Scanners round the sizes of pages. No reader sees so small a part of one, or point.
constexpr double SMALL_PART = 0.01, SMALL_POINT = 1;

pdf_place place(double a, double b, double c, double d, double e, double f) { return {a, b, c, d, e, f}; }

// Through `first`, and from there through `then`.
pdf_place operator*(const pdf_place &first, const pdf_place &then)
{
    // The order counts: doubling and then moving by 3 gives e = 0 * 1 + 0 * 0 + 3 = 3, moving
    // first gives e = 3 * 2 = 6.
    return {first.a * then.a + first.b * then.c,          first.a * then.b + first.b * then.d,
            first.c * then.a + first.d * then.c,          first.c * then.b + first.d * then.d,
            first.e * then.a + first.f * then.c + then.e, first.e * then.b + first.f * then.d + then.f};
}

struct point {
    double x, y;
};
point operator*(const point &from, const pdf_place &to)
{
    return {from.x * to.a + from.y * to.c + to.e, from.x * to.b + from.y * to.d + to.f};
}

enum ink { BLACK, WHITE, COLOURED };

// What a page can do to the pixels that it draws, and the settings that do nothing.
constexpr const char *EFFECTS[] = {"/ca", "/BM", "/SMask", "/TR", "/TR2"};
constexpr const char *PLAIN[] = {"/Normal", "/Compatible", "/None", "/Identity", "/Default"};

// What q saves and Q brings back. The picture and has_ground_ stay outside it, since paint remains
// on the page after Q.
struct drawing_state {
    pdf_place place; // what is drawn comes through it to an upright page of 1 x 1
    ink colour = BLACK;
    bool cut_off = false, writes_unseen = false;
    std::bitset<std::size(EFFECTS)> effects = {};
};

// Follows all that a page draws.
class page_reader : public object::ParserCallbacks
{
public:
    page_reader(object resources, const pdf_place &page, double x_slack, double y_slack)
        : resources_(resources), state_{page}, x_slack_(x_slack), y_slack_(y_slack)
    {
    }

    object picture, colours;
    pdf_place picture_place = {};
    bool has_text = false; // that the picture covers, or that nobody sees

    void handleObject(object next, size_t, size_t) override
    {
        if (!next.isOperator())
            return operands_.push_back(next);
        const std::string name = next.getOperatorValue();
        // Taken out before drawing, because the content of a form comes through this same function
        // and fills operands_ anew.
        const std::vector<object> operands = std::move(operands_);
        operands_.clear();
        draw(name, operands);
    }
    void handleEOF() override {}

private:
    object resources_;
    drawing_state state_;
    std::vector<drawing_state> saved_;
    std::vector<object> operands_;
    std::vector<point> path_; // its corners, on the page
    bool path_clips_ = false, has_ground_ = false;
    int depth_ = 0;
    static constexpr int UNSEEN = 3, CUTS_OUT = 4; // ways of writing: text recognition adds unseen words
    double x_slack_, y_slack_;

    static double number(const std::vector<object> &operands, size_t at)
    {
        object value = at < operands.size() ? operands[at] : object::newNull();
        return value.isNumber() ? value.getNumericValue() : 0;
    }
    static pdf_place matrix(const std::vector<object> &of)
    {
        return place(number(of, 0), number(of, 1), number(of, 2), number(of, 3), number(of, 4),
                     number(of, 5));
    }
    // What the page calls by the last operand.
    object resource(const char *kind, const std::vector<object> &operands)
    {
        object name = operands.empty() ? object::newNull() : operands.back();
        return name.isName() ? resources_.getKeyIfDict(kind).getKeyIfDict(name.getName()) : object::newNull();
    }

    void draw(const std::string &name, const std::vector<object> &operands)
    {
        const auto is = [&](std::initializer_list<const char *> names) {
            return std::ranges::find(names, name) != names.end();
        };
        if (name == "q") {
            saved_.push_back(state_);
        } else if (name == "Q" && !saved_.empty()) {
            state_ = saved_.back();
            saved_.pop_back();
        } else if (name == "cm") {
            state_.place = matrix(operands) * state_.place;
        } else if (name == "Do") {
            draw_object(resource("/XObject", operands));
        } else if (name == "gs") {
            set_effects(resource("/ExtGState", operands));
        } else if (name == "BDC" && operands.size() == 2 && object(operands[0]).isNameAndEquals("/OC")) {
            enter_layer(resource("/Properties", operands));
        } else if (is({"g", "rg", "k", "sc", "scn"})) {
            set_colour(operands);
        } else if (name == "cs") {
            state_.colour = BLACK;
        } else if (is({"m", "l"})) {
            path_.push_back(point{number(operands, 0), number(operands, 1)} * state_.place);
        } else if (is({"c", "v", "y"})) {
            // After an m this makes 1 + 5 = 6 points, more than MOST_CORNERS, so end_path() takes
            // a clip with a curve for a cut.
            path_.resize(path_.size() + MOST_CORNERS); // no rectangle
        } else if (name == "re") {
            add_rectangle(operands);
        } else if (is({"W", "W*"})) {
            // In PDF the clip takes hold only once the path ends, so W is noted here and judged in
            // end_path().
            path_clips_ = true;
        } else if (name == "n") {
            end_path();
        } else if (is({"f", "F", "f*", "B", "B*", "b", "b*", "S", "s", "sh"})) {
            // White counts only for f and f*: B and S draw lines too, whose colour is not
            // followed, and sh brings its own colours.
            paint(name.starts_with('f') && state_.colour == WHITE);
            end_path();
        } else if (name == "Tr") {
            state_.writes_unseen = number(operands, 0) == UNSEEN;
            // Ways 4 to 7 add the letters to the clip. That counts as a cut at once, even if no
            // text follows.
            state_.cut_off = state_.cut_off || number(operands, 0) >= CUTS_OUT;
        } else if (is({"Tj", "TJ", "'", "\""})) {
            has_text = true;
            if (!state_.writes_unseen)
                paint(false);
        } else if (name == "BI") {
            paint(false);
        }
    }
    void paint(bool white)
    {
        // Even white would cover the picture. Paint from before it lies underneath, and matters
        // only to a stencil, which lets it show through.
        if (picture.isStream())
            refuse("something is drawn or written over its picture");
        has_ground_ = has_ground_ || !white;
    }

    // ---- what can hide a part of a picture ----

    static constexpr size_t MOST_CORNERS = 5; // of a rectangle that ends where it began

    void add_rectangle(const std::vector<object> &operands)
    {
        const double x = number(operands, 0), y = number(operands, 1), right = x + number(operands, 2),
                     top = y + number(operands, 3);
        // Each corner goes through the matrix by itself, as a cm may have turned or slanted the
        // rectangle.
        for (const point corner : {point{x, y}, {right, y}, {right, top}, {x, top}})
            path_.push_back(corner * state_.place);
    }

    // A rectangle around the whole page hides nothing.
    void end_path()
    {
        // True if a point lies at that corner of the page or beyond it. With a slack of 0.01,
        // (0.995, -0.2) counts as bottom right.
        const auto has_corner = [&](bool right, bool top) {
            return std::ranges::any_of(path_, [&](const point &at) {
                return (right ? at.x >= 1 - x_slack_ : at.x <= x_slack_) &&
                       (top ? at.y >= 1 - y_slack_ : at.y <= y_slack_);
            });
        };
        // Two rectangles make 8 points and count as a cut, and so does an empty path, which has no
        // corners.
        if (path_clips_ && !(path_.size() <= MOST_CORNERS && has_corner(false, false) &&
                             has_corner(true, false) && has_corner(true, true) && has_corner(false, true)))
            state_.cut_off = true;
        path_.clear();
        path_clips_ = false;
    }

    // A setting that is absent keeps its earlier value. /ca 0.5 sets its bit and /ca 1 clears it;
    // /BM /Multiply sets, /BM /Normal clears. A dictionary, such as a soft mask, sets it too.
    void set_effects(object settings)
    {
        for (size_t i = 0; i < std::size(EFFECTS); ++i)
            if (object value = settings.getKeyIfDict(EFFECTS[i]); value.isNumber())
                state_.effects[i] = value.getNumericValue() < 1;
            else if (!value.isNull())
                state_.effects[i] =
                    !value.isName() || std::ranges::find(PLAIN, value.getName()) == std::end(PLAIN);
    }

    // Some layers show only when somebody switches them on, or in print.
    static void enter_layer(object layer)
    {
        if (layer.isNull())
            return;
        object settings = layer.getQPDF().getRoot().getKeyIfDict("/OCProperties").getKeyIfDict("/D");
        const auto lists = [&](const char *key) {
            object list = settings.getKeyIfDict(key);
            return list.isArray() && list.getArrayNItems() > 0;
        };
        // One layer that is off anywhere in the document is enough; whether it is this one is not
        // compared.
        if (!layer.isDictionaryOfType("/OCG") || lists("/OFF") || lists("/AS") ||
            settings.getKeyIfDict("/BaseState").isNameAndEquals("/OFF"))
            refuse("it has layers that do not always show");
    }

    void set_colour(const std::vector<object> &operands)
    {
        std::vector<double> values;
        // NAN equals nothing, so the name of a pattern makes the colour COLOURED.
        for (object operand : operands)
            values.push_back(operand.isNumber() ? operand.getNumericValue() : NAN);
        const auto all = [&](double value) {
            return std::ranges::all_of(values, [=](double each) { return each == value; });
        };
        // Four values are inks, where 0 0 0 1 is black and 0 0 0 0 white. Otherwise 0 is black and
        // 1 white: 1 1 1 rg gives WHITE, 0.5 g COLOURED.
        const std::vector<double> black_ink = {0, 0, 0, 1};
        const bool inks = values.size() == black_ink.size();
        state_.colour = (inks ? values == black_ink : all(0)) ? BLACK : all(inks ? 0 : 1) ? WHITE : COLOURED;
    }

    // ---- pictures, and drawings that are called like one ----

    void draw_object(object drawn)
    {
        constexpr int DEEPEST = 20;
        if (!drawn.isStream())
            return;
        enter_layer(drawn.getDict().getKey("/OC"));
        object kind = drawn.getDict().getKey("/Subtype");
        if (kind.isNameAndEquals("/Image"))
            return draw_picture(drawn);
        if (!kind.isNameAndEquals("/Form"))
            return;
        if (++depth_ > DEEPEST)
            refuse("its drawings call each other");
        const drawing_state before = state_;
        const std::vector<drawing_state> saved = std::move(saved_);
        const object resources = resources_;
        // The form starts with an empty stack, so a Q too many in it cannot take a state of its
        // caller.
        saved_.clear();
        if (drawn.getDict().hasKey("/Resources"))
            resources_ = drawn.getDict().getKey("/Resources");
        // Must come before the box, whose corners are in the form's own coordinates.
        if (object own = drawn.getDict().getKey("/Matrix"); own.isArray())
            state_.place = matrix(own.getArrayAsVector()) * state_.place;
        if (object box = drawn.getDict().getKey("/BBox"); box.isRectangle()) {
            const auto sides = box.getArrayAsRectangle();
            path_clips_ = true;
            for (const point corner : {point{sides.llx, sides.lly},
                                       {sides.urx, sides.lly},
                                       {sides.urx, sides.ury},
                                       {sides.llx, sides.ury}})
                path_.push_back(corner * state_.place);
            end_path();
        }
        QPDFPageObjectHelper(drawn).parseContents(this);
        // Puts back what the form changed for its caller. has_ground_, has_text and the picture
        // stay as the form left them.
        resources_ = resources;
        saved_ = saved;
        state_ = before;
        --depth_;
    }

    void draw_picture(object drawn)
    {
        object dictionary = drawn.getDict(), stencil = dictionary.getKey("/ImageMask");
        if (picture.isStream())
            refuse("it holds more than one picture");
        if (state_.cut_off)
            refuse("a part of its picture is cut off");
        if (state_.effects.any() || !dictionary.getKey("/SMask").isNull() ||
            !dictionary.getKey("/Mask").isNull())
            refuse("its picture is transparent, or the page changes its colours");
        // A stencil puts the current colour on the page and leaves the rest as it was. Only black
        // on a ground that is bare or white looks like the picture alone.
        if (stencil.isBool() && stencil.getBoolValue() && (state_.colour != BLACK || has_ground_))
            refuse("its picture has colours of the page");
        picture = drawn;
        colours = meant_by_page(dictionary.getKey("/ColorSpace"));
        // PDF draws a picture into the square from 0 to 1, so the matrix alone tells where it
        // lies.
        picture_place = state_.place;
    }

    // A page can say what plain grey, red, green and blue, and inks look like on it.
    object meant_by_page(object space)
    {
        constexpr std::string_view PLAIN_COLOURS = "/Device";
        if (space.isArray() && space.getArrayNItems() > 1 &&
            space.getArrayItem(0).isNameAndEquals("/Indexed")) {
            // Copied first, so that the document keeps its own array.
            space = space.shallowCopy();
            space.setArrayItem(1, meant_by_page(space.getArrayItem(1)));
        }
        if (!space.isName() || !space.getName().starts_with(PLAIN_COLOURS))
            return space;
        // /DeviceRGB less its first 7 characters gives RGB, hence /DefaultRGB, looked up in the
        // resources in force, which may be those of a form.
        const std::string name = "/Default" + space.getName().substr(PLAIN_COLOURS.size());
        object own = resource("/ColorSpace", {object::newName(name)});
        return own.isNull() ? space : own;
    }
};

// Notes, stamps and black bars that lie on the page.
bool has_marks(QPDFPageObjectHelper page)
{
    constexpr int HIDDEN = 2, NOT_ON_SCREENS = 32;
    object marks = page.getObjectHandle().getKey("/Annots");
    const std::vector<object> all = marks.isArray() ? marks.getArrayAsVector() : std::vector<object>();
    return std::ranges::any_of(all, [](object mark) {
        if (!mark.isDictionary())
            return false;
        object flags = mark.getKey("/F"), kind = mark.getKey("/Subtype"), area = mark.getKey("/Rect");
        if ((flags.isInteger() && (flags.getIntValue() & (HIDDEN | NOT_ON_SCREENS))) ||
            kind.isNameAndEquals("/Link") || kind.isNameAndEquals("/Popup") || !area.isRectangle())
            return false;
        const auto sides = area.getArrayAsRectangle();
        return sides.llx != sides.urx && sides.lly != sides.ury; // else a signature that nobody sees
    });
}

} // namespace

pdf_picture pdf_picture_of(QPDFPageObjectHelper page)
{
    constexpr int TURNS[] = {1, 6, 3, 8}; // as TIFF counts them, for each quarter to the right
    object box = page.getCropBox(), turn = page.getAttribute("/Rotate", false);
    if (!box.isRectangle())
        refuse("it has no size");
    const auto sides = box.getArrayAsRectangle();
    const double width = sides.urx - sides.llx, height = sides.ury - sides.lly;
    // Put as a negation so that NAN, which fails each comparison, is refused as well. The code
    // below divides by both.
    if (!(width >= 1 && height >= 1 && width < 1e6 && height < 1e6))
        refuse("it has no size");
    const double degrees = turn.isNumber() ? std::fmod(turn.getNumericValue(), 360) : 0;
    // -90 gives (-90 + 360) % 360 / 90 = 3, and 450 gives 1. An angle between quarters goes down
    // to the lower one: 135 counts as 90.
    const int quarters = std::isfinite(degrees) ? (static_cast<int>(degrees) + 360) % 360 / 90 : 0;
    const bool on_side = quarters % 2 == 1;
    const double shown_width = on_side ? height : width, shown_height = on_side ? width : height;
    // A page 595 points wide has a slack of 0.01, as 1 / 595 is less; one of 50 points has 1 / 50
    // = 0.02.
    const double x_slack = std::max(SMALL_PART, SMALL_POINT / shown_width),
                 y_slack = std::max(SMALL_PART, SMALL_POINT / shown_height);

    // Moves the corner of the box to 0, 0, scales the box to 1 x 1 and then turns it. Before the
    // turn, (612, 396) on a page of 612 x 792 becomes (1, 0.5).
    const pdf_place upright = place(1 / width, 0, 0, 1 / height, -sides.llx / width, -sides.lly / height) *
                              pdf_place_of(TURNS[quarters]);
    page_reader reader(page.getAttribute("/Resources", false), upright, x_slack, y_slack);
    page.parseContents(&reader);
    if (!reader.picture.isStream())
        refuse("it holds no picture");
    // Annotations are no part of the content, so the reader has not seen them.
    if (has_marks(page))
        refuse("there are notes or marks on its picture");

    const pdf_place &at = reader.picture_place;
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const pdf_place wanted = pdf_place_of(orientation);
        // a, c and e move a point sideways, b, d and f up or down, so each three are held against
        // the slack of their own direction.
        const double across = std::max({std::fabs(at.a - wanted.a), std::fabs(at.c - wanted.c),
                                        std::fabs(at.e - wanted.e)}),
                     down = std::max({std::fabs(at.b - wanted.b), std::fabs(at.d - wanted.d),
                                      std::fabs(at.f - wanted.f)});
        // One of a and c is about 0 here, and one of b and d, so the sums give the picture's share
        // of the page: 0.995 of 612 points is 608.94.
        if (across <= x_slack && down <= y_slack)
            return {reader.picture,
                    reader.colours,
                    orientation,
                    std::fabs(at.a + at.c) * shown_width,
                    std::fabs(at.b + at.d) * shown_height,
                    reader.has_text};
    }
    // Reached by pictures that are smaller, larger, shifted or slanted by more than the slack.
    refuse("its picture does not fill it");
}
