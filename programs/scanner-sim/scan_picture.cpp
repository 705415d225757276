/*
 * Makes the picture that a scan with the given settings would yield, by drawing a sheet on a glass
 * measured in millimetres and sampling it. scan_picture works out the skew, the window on the
 * glass and the matrix from there to pixels, and returns a picture whose next_line does the
 * drawing on demand. Each line then passes from line_source, which renders in bands, to convert,
 * which applies the tone curve and packs the pixels. Window and drawing must be given the same
 * angle and settings, or the crop would miss the sheet.
 */
#include "scan_picture.h"

#include "page.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

constexpr double PI = 3.14159265358979323846;
// The height of a band bounds the memory for pixels: four bytes for each pixel of at most this
// many lines, however tall the picture is.
constexpr int BAND = 256; // lines drawn at once

// Millimetres on the glass, which is A2.
struct area {
    double x, y, width, height;
};
constexpr area GLASS{0, 0, 594, 420};

struct paper {
    const char *name; // with "p" or "l" for its long side: upright or across
    double short_side, long_side;
};
constexpr paper PAPERS[] = {{"a2", 420, 594}, {"a3", 297, 420},    {"a4", 210, 297},
                            {"a5", 148, 210}, {"a6", 105, 148},    {"b4", 250, 353},
                            {"b5", 176, 250}, {"let", 216, 279.4}, {"leg", 216, 355.6}};

// A size larger than the glass gets a negative offset: A2 upright, 420 by 594, starts at y = -87.
area centred(double width, double height)
{
    return {(GLASS.width - width) / 2, (GLASS.height - height) / 2, width, height};
}

// What lies on the glass: a sheet of the size that was set, else A4; an open book is twice as wide.
area document(const parameter_set &settings)
{
    std::string size = settings["docsize"];
    for (const paper &each : PAPERS)
        if (size == std::string(each.name) + "p")
            return centred(each.short_side, each.long_side);
        else if (size == std::string(each.name) + "l")
            return centred(each.long_side, each.short_side);
    return settings["splitting"] == "off" ? centred(210, 297) : centred(420, 297);
}

// No sheet lies quite straight: up to 0.7 degrees, another angle for every page.
double skew(const parameter_set &settings, int page)
{
    bool straightened = settings["docsize"] == "crop_deskew" ||
                        (settings["docsize"] == "auto" && settings.number("autoformat_maxskew") > 0);
    // As 5 and 13 have no common factor, thirteen pages in a row get thirteen different angles
    // from -0.7 to 0.7 degrees, and then they repeat. Page 5 gives 25 % 13 = 12, so 6 / 6 and the
    // full 0.7; page 1 gives -1 / 6 of it. The result is in radians.
    return straightened ? 0 : (page * 5 % 13 - 6) / 6.0 * 0.7 * PI / 180;
}

// The part of the glass that the picture shows.
area window(const parameter_set &settings, const scanned_sheet &sheet, double angle)
{
    std::string size = settings["docsize"];
    area shown = document(settings);
    if (size == "maxl") {
        shown = GLASS;
    } else if (size == "maxp") {
        shown = centred(297, 420);
    } else if (size == "user") {
        // Any unit but mm counts in thousandths of an inch, which are 0.0254 mm.
        double unit = settings["user_unit"] == "mm" ? 1 : 0.0254;
        const double height = settings.number("user_h") * unit;
        // y is turned into a distance from the top: with user_y 20 and user_h 100 the window
        // starts at 420 - 20 - 100 = 300.
        shown = {settings.number("user_x") * unit,
                 GLASS.height - settings.number("user_y") * unit -
                     height, // which runs upwards from the lower edge
                 settings.number("user_w") * unit, height};
        // A side below 1 mm, as when no size is set, would leave nothing to show.
        if (shown.width < 1 || shown.height < 1)
            shown = GLASS;
    } else if (size == "auto" || size == "crop_deskew") {
        // The box around the turned sheet, taking the cosine as 1 for such small angles. A4 at 0.7
        // degrees needs about 213.6 by 299.6 mm. A straightened sheet has angle 0 and gets only
        // the extra margin, on both sides.
        double extra = settings.number("autoformat_extra"), turn = std::sin(std::abs(angle));
        shown = centred(shown.width + shown.height * turn + 2 * extra,
                        shown.height + shown.width * turn + 2 * extra);
    }
    // The halves are cut from whatever window was chosen above. The width is halved first, so the
    // right half moves by the new width.
    std::string half = scanned_pages(settings, sheet);
    if (half != "both")
        shown.width /= 2;
    if (half == "right")
        shown.x += shown.width;
    return shown;
}

// Draws the glass with the document on it, in millimetres.
void draw_glass(cairo_t *cairo, const parameter_set &settings, int first_page, double angle)
{
    cairo_set_source_rgb(cairo, 0.16, 0.16, 0.17);
    cairo_paint(cairo);
    area sheet = document(settings);
    int pages = pages_of_a_side(settings);
    double width = sheet.width / pages;
    // The origin goes to the middle of the glass, where the sheet is centred too, so that the
    // sheet turns about its own centre. From here on, x = 0 is the fold of a two-page sheet.
    cairo_translate(cairo, GLASS.width / 2, GLASS.height / 2);
    cairo_rotate(cairo, angle);
    // Two pages of an A4 book start at x = -210 and x = 0. The imprint's temporary string lives
    // until draw_page returns, so its pointer holds for the call.
    for (int page = 0; page < pages; ++page)
        draw_page(cairo, first_page + page, -sheet.width / 2 + page * width, -sheet.height / 2, width,
                  sheet.height, settings["imprint"] == "none" ? "" : settings["imprint"].c_str());
    if (pages == 1 || settings["docmode"] == "1") // the book fold correction takes the shadow away
        return;
    // A shadow 44 mm wide, darkest at the fold and fading to nothing at both edges.
    cairo_pattern_t *fold = cairo_pattern_create_linear(-22, 0, 22, 0);
    for (double at : {0.0, 0.3, 0.5, 0.7, 1.0})
        cairo_pattern_add_color_stop_rgba(fold, at, 0.1, 0.08, 0.06,
                                          at == 0.5                ? 0.55
                                          : at == 0.3 || at == 0.7 ? 0.12
                                                                   : 0);
    cairo_rectangle(cairo, -22, -sheet.height / 2, 44, sheet.height);
    cairo_set_source(cairo, fold);
    cairo_fill(cairo);
    cairo_pattern_destroy(fold);
}

// Brightness, contrast, gamma and inversion of one value.
std::array<uint8_t, 256> tone_curve(const parameter_set &settings)
{
    std::array<uint8_t, 256> curve;
    // 128 is neutral contrast and 100 is neutral gamma. gamma divides, so it must not be 0.
    double contrast = settings.number("contr") / 128.0, gamma = 100.0 / settings.number("gamma");
    for (int i = 0; i < 256; ++i) {
        // Contrast pivots on 128, which always becomes the brightness itself, so brightness 128
        // changes nothing. With contrast 256, brightness 128 and gamma 200, the value 100 becomes
        // 72 and then 255 * sqrt(72 / 255), stored as 135.
        double value = (i - 128) * contrast + settings.number("bright");
        // Clamping comes first: a negative base would give no number with a fractional power, and
        // the result has to fit a byte.
        value = 255 * std::pow(std::clamp(value, 0.0, 255.0) / 255, gamma);
        curve[static_cast<size_t>(i)] =
            static_cast<uint8_t>(settings["invert"] == "on" ? 255 - value : value);
    }
    return curve;
}

// An even spread of 64 thresholds, for pictures of few colours.
int dither(int x, int y)
{
    int value = 0;
    for (int bit = 0; bit < 3; ++bit)
        value = value * 4 + ((x >> bit & 1) ^ (y >> bit & 1)) * 2 + (y >> bit & 1);
    return value;
}

// The lines of a picture of the scene, drawn a band at a time once the first is asked for.
class line_source
{
public:
    line_source(int width, int height, const cairo_matrix_t &to_pixels, std::function<void(cairo_t *)> draw)
        : width_(width), height_(height), to_pixels_(to_pixels), draw_(std::move(draw))
    {
    }
    ~line_source()
    {
        cairo_surface_destroy(band_);
        cairo_surface_destroy(scene_);
    }
    // The surfaces are raw pointers that the destructor releases, so a copy would release them
    // twice.
    line_source(const line_source &) = delete;
    line_source &operator=(const line_source &) = delete;

    // The index of the line given last; it is -1 until next_line has been called.
    int line() const { return next_ - 1; }

    // The next line's pixels, as 0xRRGGBB.
    const uint32_t *next_line()
    {
        if (next_ == 0) {
            // The drawing is recorded once, without bounds and in millimetres, and replayed for
            // each band at full sharpness, so draw_ runs a single time.
            scene_ = cairo_recording_surface_create(CAIRO_CONTENT_COLOR, nullptr);
            band_ = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width_, std::min(height_, BAND));
            cairo_t *cairo = cairo_create(scene_);
            draw_(cairo);
            cairo_destroy(cairo);
        }
        if (next_ % BAND == 0) {
            cairo_t *cairo = cairo_create(band_);
            // Cairo applies the transformation added last to the points first: millimetres become
            // pixels of the picture, then move up by the lines already given.
            cairo_translate(cairo, 0, -next_);
            cairo_transform(cairo, &to_pixels_);
            cairo_set_source_surface(cairo, scene_, 0, 0);
            cairo_paint(cairo);
            cairo_destroy(cairo);
            // Needed before the pixels are read directly from memory.
            cairo_surface_flush(band_);
        }
        // The pointer leads into the band, whose contents are replaced when the next band is
        // drawn, so a line has to be used before going on.
        int row = next_++ % BAND;
        return reinterpret_cast<const uint32_t *>(cairo_image_surface_get_data(band_) +
                                                  row * cairo_image_surface_get_stride(band_));
    }

private:
    int width_, height_, next_ = 0;
    cairo_matrix_t to_pixels_;
    std::function<void(cairo_t *)> draw_;
    cairo_surface_t *scene_ = nullptr, *band_ = nullptr;
};

// Writes a line of 0xRRGGBB pixels as the picture has them.
void convert(const uint32_t *pixels, int width, int y, picture::pixels kind, bool halftone,
             const std::array<uint8_t, 256> &curve, uint8_t *out)
{
    // Bits are only ever added below, so the line must start out white.
    if (kind == picture::BILEVEL)
        std::fill_n(out, (width + 7) / 8, 0);
    for (int x = 0; x < width; ++x) {
        int red = curve[pixels[x] >> 16 & 255], green = curve[pixels[x] >> 8 & 255],
            blue = curve[pixels[x] & 255];
        // The weights add up to 256, so white stays 255 after the shift.
        int grey = (77 * red + 151 * green + 28 * blue) >> 8;
        switch (kind) {
        case picture::COLOUR:
            *out++ = static_cast<uint8_t>(red);
            *out++ = static_cast<uint8_t>(green);
            *out++ = static_cast<uint8_t>(blue);
            break;
        case picture::GREY: *out++ = static_cast<uint8_t>(grey); break;
        case picture::INDEXED: {
            // The steps run from 0 to 252, just under one level of 256. Red 128 gives 640, which
            // is level 2 for steps below 128 and level 3 for the rest, so half the pixels get
            // each. The highest index is 251.
            int step = dither(x, y) * 4;
            *out++ = static_cast<uint8_t>((red * 5 + step) / 256 * 42 + (green * 6 + step) / 256 * 6 +
                                          (blue * 5 + step) / 256);
            break;
        }
        case picture::BILEVEL:
            // Halftone thresholds run from 2 to 238: greys 0 and 1 are black everywhere, and 238
            // and above stay white. Pixel 10 is bit 0x20 of the second byte.
            if (grey < (halftone ? dither(x, y) * 15 / 4 + 2 : 128)) // white paper stays white
                out[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
        }
    }
}

// The size of a picture, and how millimetres on the glass become its pixels.
struct placement {
    int width, height;
    cairo_matrix_t to_pixels;

    // Adds a step that works on the pixels as all earlier steps left them.
    void then(double xx, double yx, double xy, double yy, double x, double y)
    {
        cairo_matrix_t step;
        cairo_matrix_init(&step, xx, yx, xy, yy, x, y);
        cairo_matrix_multiply(&to_pixels, &to_pixels, &step);
    }
    void resize(int new_width, int new_height)
    {
        // The factors need the old size, so it is replaced only afterwards.
        then(static_cast<double>(new_width) / width, 0, 0, static_cast<double>(new_height) / height, 0, 0);
        width = new_width;
        height = new_height;
    }
};

placement place(const parameter_set &settings, const area &shown, int preview_scale)
{
    // Starts with the window mapped to a picture of one by one, so that the first resize sets the
    // scale. A width of 210 mm at 300 dpi becomes 2480 pixels.
    placement out{1, 1, {}};
    cairo_matrix_init(&out.to_pixels, 1 / shown.width, 0, 0, 1 / shown.height, -shown.x / shown.width,
                      -shown.y / shown.height);
    auto pixels = [&](double size) {
        return std::max(1, static_cast<int>(std::lround(size * settings.number("dpi") / 25.4)));
    };
    out.resize(pixels(shown.width), pixels(shown.height));

    // Each round is a quarter turn clockwise: the top left corner moves to x = height, the top
    // right. The step uses the height before the swap. Mirror and region come later and so refer
    // to the turned picture.
    for (int turns = settings.number("rotation") / 90; turns > 0; --turns) {
        out.then(0, 1, -1, 0, out.height, 0);
        std::swap(out.width, out.height);
    }
    if (settings["mirror"] == "horizontal")
        out.then(-1, 0, 0, 1, out.width, 0);
    if (settings["mirror"] == "vertical")
        out.then(1, 0, 0, -1, 0, out.height);

    // The region, as far as it lies in the picture; without a size it is all of it.
    if (int width = settings.number("image_w"), height = settings.number("image_h"); width && height) {
        // Starting no further than the last pixel leaves at least one. In a picture 2480 wide,
        // image_x 2400 with image_w 500 yields 80 columns.
        int x = std::min(settings.number("image_x"), out.width - 1),
            y = std::min(settings.number("image_y"), out.height - 1);
        out.then(1, 0, 0, 1, -x, -y);
        out.width = std::min(width, out.width - x);
        out.height = std::min(height, out.height - y);
    }
    // Scaling comes last because the region is given in pixels of full resolution.
    out.resize(std::max(1, out.width / preview_scale), std::max(1, out.height / preview_scale));
    return out;
}

// A preview keeps its shades: few pixels with few colours could not be read.
picture::pixels pixel_kind(const std::string &colours, bool preview)
{
    if (colours == "photo" || colours == "lineart")
        return preview ? picture::GREY : picture::BILEVEL;
    if (colours == "indexed8" && !preview)
        return picture::INDEXED;
    // An indexed8 preview also ends here and becomes full colour.
    return colours == "grayscale" ? picture::GREY : picture::COLOUR;
}

} // namespace

int pages_of_a_side(const parameter_set &settings)
{
    area sheet = document(settings);
    // A sheet that lies across counts as two pages even when splitting is off.
    return sheet.width > sheet.height || settings["splitting"] != "off" ? 2 : 1;
}

const char *scanned_pages(const parameter_set &settings, const scanned_sheet &sheet)
{
    std::string splitting = settings["splitting"];
    if (splitting == "off")
        return "both";
    if (splitting == "auto")
        return (settings["splitting_startpage"] == "left") != sheet.second_half ? "left" : "right";
    return splitting == "left" ? "left" : "right";
}

picture_format scan_format(const parameter_set &settings, bool preview)
{
    std::string file = settings["fileformat"];
    if (preview && file == "pdf") // nobody could show it at once
        file = "jpeg";
    // The compression is chosen by the name after the change above; write_picture looks at it only
    // for TIFF and PDF.
    return {file, settings[file == "pdf" ? "pdf_compr" : "tiff_compr"],
            settings.number(preview ? "preview_jpeg_quality" : "jpeg_quality")};
}

picture scan_picture(const parameter_set &settings, const scanned_sheet &sheet, bool back, bool preview)
{
    // The back's pages follow those of the front, so it takes the numbers after them and usually
    // another angle.
    int first_page = sheet.first_page + (back ? pages_of_a_side(settings) : 0);
    double angle = skew(settings, first_page);
    int scale = preview ? settings.number("preview_scale") : 1;
    placement placed = place(settings, window(settings, sheet, angle), scale);
    // The closure copies the settings, so the picture does not depend on the caller's object. The
    // source is shared because std::function must be copyable and line_source is not; copies of
    // the picture therefore advance through the same lines.
    auto source =
        std::make_shared<line_source>(placed.width, placed.height, placed.to_pixels, [=](cairo_t *cairo) {
            draw_glass(cairo, settings, first_page, angle);
        });

    picture out;
    out.width = placed.width;
    out.height = placed.height;
    // A 300 dpi scan previewed at scale 4 says 75. It is kept above 0 because the writers divide
    // by it.
    out.dpi = std::max(1, settings.number("dpi") / scale);
    out.kind = pixel_kind(settings["colormode"], preview);
    out.next_line = [source, width = out.width, kind = out.kind, curve = tone_curve(settings),
                     halftone = settings["colormode"] == "photo"](uint8_t *line) {
        // Fetched first, since line() then names this line, which convert needs to place the
        // dither pattern.
        const uint32_t *pixels = source->next_line();
        convert(pixels, width, source->line(), kind, halftone, curve, line);
    };
    return out;
}
