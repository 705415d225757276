/*
 * Draws one page of an invented chronicle with cairo, laid out from its number. draw_page() seeds
 * a dice with the number, paints the paper, sets up coordinates in A4 millimetres and draws the
 * head; then one of three layout functions fills the space down to the foot. The helpers use
 * whatever colour and font the context holds, so ink() and font() have to come before the text or
 * line they are meant for. One dice goes through the whole page: a number drawn more or less, or
 * in another order, changes the random parts that follow.
 */
#include "page.h"

#include "bar_code.h"

#include "foundation/clv_str.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <sstream>
#include <string>

namespace
{

// sentences() walks this list in steps of 7. The 24 entries share no factor with 7, so all of them
// pass before one comes again; with a length of 21 the same three would repeat.
constexpr const char *SENTENCES[] = {
    "The harbour master counted forty-one sails before noon, the most since the spring gales.",
    "Salt was dear that winter, and the curing houses stood cold until the first barges came through the "
    "ice.",
    "A new lamp was set in the north tower; it can be seen from the fishing banks on a clear night.",
    "The council voted eleven to four for a stone quay in place of the old timber one.",
    "Letters from the islands arrived nine days late, the packet having lost her foremast off the point.",
    "Widow Tarrant keeps the ferry, and has not missed a tide in twenty-two years.",
    "The schoolroom was given a globe, two maps and a stove that smokes only when the wind is easterly.",
    "Of the herring landed, a third went to the inland markets and the rest was packed in brine.",
    "The river froze on the ninth and carried carts by the fourteenth.",
    "Three masons and a boy repaired the sea wall where the surge had opened it.",
    "The bell was cast anew after the fire; it speaks a little lower than the old one.",
    "Timber for the new slipway was floated down from the upper valley in nineteen rafts.",
    "The surveyor walked the parish bounds in two days and found four stones missing.",
    "At midsummer the whole town rowed to the island, and the band played until the tide turned.",
    "A whale came ashore below the rope walk and was gone again with the morning flood.",
    "The apothecary reports fewer fevers since the wells were covered.",
    "Wool fetched a good price, and the mill took on six more hands before Michaelmas.",
    "The library lends two books to a household, and one more to those who read to the blind.",
    "Captain Orrell brought orange trees from the south; two of them lived.",
    "The tide tables were printed for the first time and sold out within the week.",
    "Rain fell on twenty-six days of October, and the lower street was crossed on planks.",
    "The clock on the customs house was stopped by a gull's nest and set going by the sexton.",
    "Every boat now carries her number on the bow, in white, a foot high.",
    "The archive was moved to the upper floor, where it is dry, and put in order by years.",
};
// article() picks with number % 8, so this list must keep at least eight entries.
constexpr const char *TITLES[] = {"The Stone Quay",    "A Hard Winter",      "Lamps and Bells",
                                  "The Herring Years", "Of Wells and Walls", "The Island Packet",
                                  "Market Days",       "Tides and Tables"};
constexpr const char *CAPTIONS[] = {"The bay from the north tower", "Evening over the fishing banks",
                                    "The upper valley in June", "First light, seen from the quay"};
constexpr const char *SHIPS[] = {"Anna Maria",   "Kittiwake",    "Good Intent", "Morning Star",
                                 "Perseverance", "Two Brothers", "Halcyon",     "Swift",
                                 "Providence",   "Black Swan",   "Amity"};
constexpr const char *MASTERS[] = {"J. Orrell", "T. Penrose", "W. Lund", "E. Tarrant",
                                   "H. Voss",   "S. Aldous",  "M. Kerr"};
constexpr const char *CARGOES[] = {"salt",  "oak timber", "herring", "wool", "coal",
                                   "slate", "barley",     "rope",    "tar",  "glass"};

// Numbers that look random and are the same whenever the page is drawn.
class dice
{
public:
    // The factor spreads neighbouring page numbers far apart, in unsigned arithmetic where
    // overflow wraps. The engine's sequence is laid down by the C++ standard while that of the
    // library's distributions is not; number() takes the remainder itself and does not depend on
    // them.
    explicit dice(int seed) : engine_(static_cast<unsigned>(seed) * 2654435761u + 1) { engine_.discard(3); }
    // From 0 to below - 1; `below` must be greater than 0.
    int number(int below) { return static_cast<int>(engine_() % static_cast<unsigned>(below)); }
    double real() { return number(10000) / 10000.0; }
    template <size_t SIZE>
    const char *one_of(const char *const (&texts)[SIZE])
    {
        return texts[number(SIZE)];
    }
    std::string sentences(int count)
    {
        std::string text;
        for (; count > 0; --count)
            text += std::string(SENTENCES[(sentence_ += 7) % std::size(SENTENCES)]) + " ";
        return text;
    }

private:
    std::mt19937 engine_;
    // Initialised before the constructor's body runs, thus from the engine's first number, with
    // the discard coming after it. engine_ has to stay declared above.
    size_t sentence_ = engine_() % std::size(SENTENCES);
};

void ink(cairo_t *cairo, double red = 0.10, double green = 0.10, double blue = 0.13)
{
    cairo_set_source_rgb(cairo, red, green, blue);
}

void font(cairo_t *cairo, double size, const char *family = "DejaVu Serif", bool bold = false,
          bool slanted = false)
{
    cairo_select_font_face(cairo, family, slanted ? CAIRO_FONT_SLANT_ITALIC : CAIRO_FONT_SLANT_NORMAL,
                           bold ? CAIRO_FONT_WEIGHT_BOLD : CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, size);
}

double text_width(cairo_t *cairo, const std::string &text)
{
    cairo_text_extents_t extents;
    cairo_text_extents(cairo, text.c_str(), &extents);
    // The advance and not the inked width, which is zero for the single space that column()
    // measures.
    return extents.x_advance;
}

// `y` is the baseline. `align` is the share of the text's width that lies left of `x`: with x at
// 188 and a text 20 wide, 0 starts it at 188, 0.5 at 178 and 1 at 168.
void text_at(cairo_t *cairo, double x, double y, const std::string &text, double align = 0)
{
    cairo_move_to(cairo, align > 0 ? x - align * text_width(cairo, text) : x, y);
    cairo_show_text(cairo, text.c_str());
}

void line(cairo_t *cairo, double x, double y, double x2, double y2, double thickness = 0.2)
{
    cairo_set_line_width(cairo, thickness);
    cairo_move_to(cairo, x, y);
    cairo_line_to(cairo, x2, y2);
    cairo_stroke(cairo);
}

// A running text in lines of full width, from `y` on and no further than `bottom`. The next free line.
double column(cairo_t *cairo, const std::string &text, double x, double y, double width, double bottom,
              double leading)
{
    std::istringstream stream(text);
    std::vector<std::string> words;
    double space = text_width(cairo, " "), used = 0;
    auto put_line = [&](bool last) {
        // The gap stretches until the line is full: four words of 70 together in a width of 79
        // stand 3 apart. The last line and a single word keep the normal space, which also avoids
        // a division by zero.
        double gap =
            last || words.size() < 2 ? space : (width - used) / static_cast<double>(words.size() - 1);
        double at = x;
        for (const std::string &word : words) {
            text_at(cairo, at, y, word);
            at += text_width(cairo, word) + gap;
        }
        words.clear();
        used = 0;
        y += leading;
    };
    for (std::string word; y <= bottom && stream >> word;) {
        double length = text_width(cairo, word);
        // With n words collected, one more needs n spaces. A word wider than the column gets a
        // line of its own, and the test for an empty line keeps a blank one from being put before
        // it.
        if (!words.empty() && used + length + space * static_cast<double>(words.size()) > width)
            put_line(false);
        words.push_back(word);
        used += length;
    }
    // Once `y` has passed the bottom, the words still collected are dropped.
    if (y <= bottom)
        put_line(true);
    return y;
}

void bars(cairo_t *cairo, const std::string &text, double right, double y, double module, double height)
{
    // Read as digits, each the width of a bar or a gap in modules, beginning with a bar. They are
    // summed first because the caller gives the right edge: "212" at a module of 0.38 takes 1.9
    // and starts that far left of `right`.
    std::string widths = bar_code(text);
    double x = right;
    for (char width : widths)
        x -= (width - '0') * module;
    double left = x;
    bool bar = true;
    for (char width : widths) {
        double size = (width - '0') * module;
        if (bar)
            cairo_rectangle(cairo, x, y, size, height);
        x += size;
        bar = !bar;
    }
    ink(cairo, 0, 0, 0);
    cairo_fill(cairo);
    font(cairo, height * 0.32, "DejaVu Sans");
    text_at(cairo, (left + right) / 2, y + height * 1.36, text, 0.5);
}

// A bay with hills, the sun low over the water and a boat.
void picture(cairo_t *cairo, dice &random, double x, double y, double width, double height)
{
    cairo_save(cairo);
    cairo_rectangle(cairo, x, y, width, height);
    cairo_clip(cairo);
    cairo_translate(cairo, x, y);
    cairo_scale(cairo, width, height); // from here on the picture is 1 by 1

    double warm = random.real(), shore = 0.62, sun = 0.2 + 0.6 * random.real();
    // The context holds its own reference to the pattern, so the one from its creation can be
    // given up before the fill.
    auto paint = [cairo](cairo_pattern_t *pattern) {
        cairo_set_source(cairo, pattern);
        cairo_pattern_destroy(pattern);
        cairo_fill(cairo);
    };
    cairo_pattern_t *sky = cairo_pattern_create_linear(0, 0, 0, shore);
    cairo_pattern_add_color_stop_rgb(sky, 0, 0.16 + 0.3 * warm, 0.36 + 0.05 * warm, 0.66 - 0.12 * warm);
    cairo_pattern_add_color_stop_rgb(sky, 1, 0.99, 0.84 - 0.12 * warm, 0.62 - 0.15 * warm);
    cairo_rectangle(cairo, 0, 0, 1, shore);
    paint(sky);
    cairo_pattern_t *glow = cairo_pattern_create_radial(sun, 0.42, 0.02, sun, 0.42, 0.3);
    cairo_pattern_add_color_stop_rgba(glow, 0, 1, 0.97, 0.84, 1);
    cairo_pattern_add_color_stop_rgba(glow, 0.08, 1, 0.93, 0.7, 0.65);
    cairo_pattern_add_color_stop_rgba(glow, 1, 1, 0.85, 0.5, 0);
    cairo_rectangle(cairo, 0, 0, 1, shore);
    paint(glow);

    // From the farthest range to the nearest, each painted over those before it: the ridges sink
    // from 0.40 to 0.58, the largest wave halves and the colour darkens. The nearest ridge can dip
    // below the shore at 0.62, and the water painted afterwards covers that.
    for (int range = 0; range < 4; ++range) {
        double phase = random.real() * 6, near = range / 3.0, top = 0.40 + 0.06 * range;
        cairo_move_to(cairo, 0, shore);
        for (int step = 0; step <= 80; ++step) {
            double at = step / 80.0;
            cairo_line_to(cairo, at,
                          top + 0.07 * std::sin(at * 5 + phase) * (1 - near / 2) +
                              0.025 * std::sin(at * 17 + phase * 3) + 0.008 * std::sin(at * 53 + phase * 7));
        }
        cairo_line_to(cairo, 1, shore);
        ink(cairo, 0.55 - 0.42 * near, 0.55 - 0.28 * near, 0.62 - 0.42 * near);
        cairo_fill(cairo);
    }

    cairo_pattern_t *water = cairo_pattern_create_linear(0, shore, 0, 1);
    cairo_pattern_add_color_stop_rgb(water, 0, 0.86, 0.74 - 0.1 * warm, 0.6 - 0.1 * warm);
    cairo_pattern_add_color_stop_rgb(water, 0.35, 0.32, 0.45, 0.55);
    cairo_pattern_add_color_stop_rgb(water, 1, 0.07, 0.19, 0.3);
    cairo_rectangle(cairo, 0, shore, 1, 1 - shore);
    paint(water);
    // `depth` runs from the horizon to the lower edge, and the glints grow and scatter with it.
    // They are one path with one fill, so the translucent colour is not laid on twice where they
    // overlap.
    for (int glint = 0; glint < 90; ++glint) {
        double depth = random.real(), spread = 0.03 + 0.16 * depth;
        cairo_rectangle(cairo, sun + (random.real() - 0.5) * spread * 2, shore + depth * (1 - shore),
                        0.01 + 0.04 * depth * random.real(), 0.002 + 0.003 * depth);
    }
    cairo_set_source_rgba(cairo, 1, 0.93, 0.74, 0.6);
    cairo_fill(cairo);

    cairo_translate(cairo, 0.15 + 0.7 * random.real(), 0.78);
    // The factor width / height undoes the stretching of the 1 by 1 picture: in 166 by 82
    // millimetres a unit of the boat is 14.94 both ways.
    cairo_scale(cairo, 0.09, 0.09 * width / height);
    for (double side : {-1.0, 1.0}) { // her sails
        cairo_move_to(cairo, 0.05 * side, -1.9);
        cairo_curve_to(cairo, 0.5 * side, -1.2, 0.65 * side, -0.6, (side > 0 ? 0.8 : 0.6) * side, -0.2);
        cairo_line_to(cairo, 0.05 * side, -0.2);
        // The left sail is the lighter one; its red comes to 1.05 and its green to 1.01, which
        // cairo clamps to 1.
        ink(cairo, 0.97 - 0.08 * side, 0.93 - 0.08 * side, 0.84 - 0.08 * side);
        cairo_fill(cairo);
    }
    cairo_move_to(cairo, -0.9, -0.12);
    cairo_curve_to(cairo, -0.6, 0.25, 0.6, 0.25, 1, -0.16);
    ink(cairo, 0.35, 0.12, 0.08);
    cairo_fill(cairo);
    cairo_restore(cairo);

    // The frame waits for the restore: in the scaled space its line would be thicker one way than
    // the other, and the clip would cut off its outer half.
    ink(cairo);
    cairo_set_line_width(cairo, 0.25);
    cairo_rectangle(cairo, x, y, width, height);
    cairo_stroke(cairo);
}

// The page kinds. Each draws into 210 by 297 millimetres between the head and the foot.
constexpr double LEFT = 22, RIGHT = 188, TOP = 46, BOTTOM = 268;

void article(cairo_t *cairo, dice &random, int number)
{
    ink(cairo);
    font(cairo, 9, "DejaVu Serif", true);
    text_at(cairo, LEFT, TOP + 4, TITLES[number % 8]);
    // Two columns of 79 with a gutter of 8: they start at 22 and 109, and the second ends at
    // RIGHT.
    double middle = (LEFT + RIGHT) / 2, width = middle - 4 - LEFT, top = TOP + 16;
    picture(cairo, random, LEFT, top, RIGHT - LEFT, 82);
    font(cairo, 3.2, "DejaVu Serif", false, true);
    text_at(cairo, LEFT, top + 87, clv_strdup_printf("Plate %d. %s", number, random.one_of(CAPTIONS)));
    font(cairo, 3.6);
    // Paragraphs of three to five sentences until the column is full; one that does not fit is cut
    // off and does not run on into the next column. column() moves at least one line down when it
    // starts above the bottom, so the loop ends.
    for (double x : {LEFT, middle + 4})
        for (double y = top + 98; y < BOTTOM;)
            y = column(cairo, random.sentences(3 + random.number(3)), x, y, width, BOTTOM, 5.4) + 1.6;
}

void ships_register(cairo_t *cairo, dice &random, int number)
{
    constexpr struct {
        const char *title;
        double x;
    } COLUMNS[] = {{"Day", LEFT}, {"Vessel", 42}, {"Master", 84}, {"Cargo", 122}, {"Tons", 160}};
    ink(cairo);
    font(cairo, 7.5, "DejaVu Serif", true);
    text_at(cairo, LEFT, TOP + 4, clv_strdup_printf("Register of Ships, %d", 1840 + number));
    font(cairo, 3.6, "DejaVu Sans", true);
    for (const auto &each : COLUMNS)
        text_at(cairo, each.x + 2, TOP + 17, each.title);
    line(cairo, LEFT, TOP + 20, RIGHT, TOP + 20, 0.6);
    double y = TOP + 20;
    int total = 0;
    // The day goes on by 0, 1 or 2, so several ships can share one. The last row begins above 246
    // and ends above 253.4, which leaves room for the total and the rule 10 below it.
    for (int day = 2 + random.number(3); day <= 29 && y < BOTTOM - 22;
         y += 7.4, day += random.number(2) + random.number(2)) {
        int tons = 18 + random.number(320);
        total += tons;
        font(cairo, 3.6, "DejaVu Serif");
        text_at(cairo, COLUMNS[0].x + 10, y + 5.2, std::to_string(day), 1);
        text_at(cairo, COLUMNS[1].x + 2, y + 5.2, random.one_of(SHIPS));
        text_at(cairo, COLUMNS[2].x + 2, y + 5.2, random.one_of(MASTERS));
        text_at(cairo, COLUMNS[3].x + 2, y + 5.2, random.one_of(CARGOES));
        text_at(cairo, RIGHT - 4, y + 5.2, std::to_string(tons), 1);
        line(cairo, LEFT, y + 7.4, RIGHT, y + 7.4, 0.12);
    }
    // The upright rules come after the rows, when `y` tells how far down they reach.
    for (const auto &each : COLUMNS)
        line(cairo, each.x, TOP + 11, each.x, y, 0.12);
    line(cairo, RIGHT, TOP + 11, RIGHT, y, 0.12);
    font(cairo, 3.6, "DejaVu Serif", true);
    text_at(cairo, COLUMNS[3].x + 2, y + 7, "Together");
    text_at(cairo, RIGHT - 4, y + 7, std::to_string(total), 1);
    line(cairo, COLUMNS[3].x, y + 10, RIGHT, y + 10, 0.6);
}

void letter(cairo_t *cairo, dice &random, int number)
{
    ink(cairo);
    font(cairo, 3.8);
    text_at(cairo, RIGHT, TOP + 4, clv_strdup_printf("%d March %d", 1 + random.number(30), 1840 + number), 1);
    double y = TOP + 12;
    for (const char *each : {"To the Council", "Customs House", "Upper Quay"})
        text_at(cairo, LEFT, y += 5.8, each);
    text_at(cairo, LEFT, y += 16, "Gentlemen,");
    y += 9;
    // No line of the text begins below BOTTOM - 50, which keeps room for the signature and the
    // stamp.
    for (int part = 0; part < 4; ++part)
        y = column(cairo, random.sentences(4), LEFT, y, RIGHT - LEFT, BOTTOM - 50, 6.2) + 3;
    text_at(cairo, 120, y + 6, "Your obedient servant,");
    ink(cairo, 0.12, 0.18, 0.52); // signed in blue
    cairo_set_line_width(cairo, 0.5);
    cairo_move_to(cairo, 120, y + 22);
    // Each curve is relative to where the last one ended and moves on by 5, so nine of them make a
    // signature 45 wide whatever the dice give; the control points swing up to 14 above and 12
    // below.
    for (int stroke = 0; stroke < 9; ++stroke)
        cairo_rel_curve_to(cairo, 2 + 2 * random.real(), -14 * random.real(), 3, 12 * random.real(), 5,
                           random.real() - 0.5);
    cairo_stroke(cairo);
    ink(cairo);
    text_at(cairo, 120, y + 32, random.one_of(MASTERS));

    cairo_save(cairo); // and stamped in red when it arrived
    cairo_translate(cairo, 52, y + 18);
    // Turned about the stamp's own centre, since the origin was moved there first and the
    // rectangle lies evenly round it.
    cairo_rotate(cairo, -0.2 + 0.3 * random.real());
    ink(cairo, 0.72, 0.12, 0.14);
    cairo_set_line_width(cairo, 0.8);
    cairo_rectangle(cairo, -24, -9, 48, 18);
    cairo_stroke(cairo);
    font(cairo, 5.4, "DejaVu Sans", true);
    text_at(cairo, 0, -0.6, "RECEIVED", 0.5);
    font(cairo, 3.4, "DejaVu Sans");
    text_at(cairo, 0, 5.2, clv_strdup_printf("No. %d / %d", 100 + number, 1840 + number), 0.5);
    cairo_restore(cairo);
}

} // namespace

void draw_page(cairo_t *cairo, int number, double x, double y, double width, double height,
               const char *imprint)
{
    dice random(number);
    cairo_save(cairo);
    cairo_translate(cairo, x, y);
    cairo_rectangle(cairo, 0, 0, width, height);
    cairo_set_source_rgb(cairo, 0.985, 0.975, 0.945);
    cairo_fill(cairo);
    // Everything is laid out for A4 and fitted into the page that there is.
    double scale = std::min(width / 210, height / 297);
    cairo_translate(cairo, (width - 210 * scale) / 2, (height - 297 * scale) / 2);
    cairo_scale(cairo, scale, scale);
    cairo_font_options_t *options = cairo_font_options_create();
    // Lines break at the same words whatever the resolution.
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_set_font_options(cairo, options);
    cairo_font_options_destroy(options);

    ink(cairo);
    font(cairo, 3.6, "DejaVu Serif", false, true);
    text_at(cairo, LEFT, 28, "Chronicle of the Harbour Town");
    line(cairo, LEFT, 32, 120, 32);
    bars(cairo, clv_strdup_printf("CHR-%04d", number), RIGHT, 18, 0.38, 11);

    // Page 1 takes the first entry, as (1 + 4) % 5 is 0; page 2 is a register, page 4 a letter,
    // and page 6 begins anew. The 5 is the table's length and has to change with it.
    constexpr void (*KINDS[])(cairo_t *, dice &, int) = {article, ships_register, article, letter, article};
    KINDS[(number + 4) % 5](cairo, random, number);

    // The page kind leaves its own colour and font behind.
    ink(cairo);
    font(cairo, 4.4);
    text_at(cairo, 105, 282, clv_strdup_printf("– %d –", number), 0.5);
    font(cairo, 2.8, "DejaVu Sans Mono");
    // `imprint` becomes a std::string here, so it may be empty but not null.
    text_at(cairo, RIGHT, 290, imprint, 1);
    cairo_restore(cairo);
}
