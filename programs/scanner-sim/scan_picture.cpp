#include "scan_picture.h"

#include "page.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

constexpr double PI = 3.14159265358979323846;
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
        double unit = settings["user_unit"] == "mm" ? 1 : 0.0254;
        shown = {settings.number("user_x") * unit, settings.number("user_y") * unit,
                 settings.number("user_w") * unit, settings.number("user_h") * unit};
        if (shown.width < 1 || shown.height < 1)
            shown = GLASS;
    } else if (size == "auto" || size == "crop_deskew") {
        double extra = settings.number("autoformat_extra"), turn = std::sin(std::abs(angle));
        shown = centred(shown.width + shown.height * turn + 2 * extra,
                        shown.height + shown.width * turn + 2 * extra);
    }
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
    cairo_translate(cairo, GLASS.width / 2, GLASS.height / 2);
    cairo_rotate(cairo, angle);
    for (int page = 0; page < pages; ++page)
        draw_page(cairo, first_page + page, -sheet.width / 2 + page * width, -sheet.height / 2, width,
                  sheet.height, settings["imprint"] == "none" ? "" : settings["imprint"].c_str());
    if (pages == 1 || settings["docmode"] == "1") // the book fold correction takes the shadow away
        return;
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
    double contrast = settings.number("contr") / 128.0, gamma = 100.0 / settings.number("gamma");
    for (int i = 0; i < 256; ++i) {
        double value = (i - 128) * contrast + settings.number("bright");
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

// The lines of a picture, drawn a band at a time.
class glass_reader
{
public:
    glass_reader(int width, int height, const cairo_matrix_t &to_pixels)
        : width_(width),
          height_(height),
          to_pixels_(to_pixels),
          scene_(cairo_recording_surface_create(CAIRO_CONTENT_COLOR, nullptr)),
          band_(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, std::min(height, BAND)))
    {
    }
    ~glass_reader()
    {
        cairo_surface_destroy(band_);
        cairo_surface_destroy(scene_);
    }
    glass_reader(const glass_reader &) = delete;
    glass_reader &operator=(const glass_reader &) = delete;

    cairo_surface_t *scene() { return scene_; }
    int line() const { return next_ - 1; }

    // The next line's pixels, as 0xRRGGBB.
    const uint32_t *next_line()
    {
        if (next_ % BAND == 0) {
            cairo_t *cairo = cairo_create(band_);
            cairo_translate(cairo, 0, -next_);
            cairo_transform(cairo, &to_pixels_);
            cairo_set_source_surface(cairo, scene_, 0, 0);
            cairo_paint(cairo);
            cairo_destroy(cairo);
            cairo_surface_flush(band_);
        }
        int row = next_++ % BAND;
        return reinterpret_cast<const uint32_t *>(cairo_image_surface_get_data(band_) +
                                                  row * cairo_image_surface_get_stride(band_));
    }

private:
    int width_, height_, next_ = 0;
    cairo_matrix_t to_pixels_;
    cairo_surface_t *scene_, *band_;
};

// Writes a line of 0xRRGGBB pixels as the picture has them.
void convert(const uint32_t *pixels, int width, int y, picture::pixels kind, bool halftone,
             const std::array<uint8_t, 256> &curve, uint8_t *out)
{
    if (kind == picture::BILEVEL)
        std::fill_n(out, (width + 7) / 8, 0);
    for (int x = 0; x < width; ++x) {
        int red = curve[pixels[x] >> 16 & 255], green = curve[pixels[x] >> 8 & 255],
            blue = curve[pixels[x] & 255];
        int grey = (77 * red + 151 * green + 28 * blue) >> 8;
        switch (kind) {
        case picture::COLOUR:
            *out++ = static_cast<uint8_t>(red);
            *out++ = static_cast<uint8_t>(green);
            *out++ = static_cast<uint8_t>(blue);
            break;
        case picture::GREY: *out++ = static_cast<uint8_t>(grey); break;
        case picture::INDEXED: {
            int step = dither(x, y) * 4;
            *out++ = static_cast<uint8_t>((red * 5 + step) / 256 * 42 + (green * 6 + step) / 256 * 6 +
                                          (blue * 5 + step) / 256);
            break;
        }
        case picture::BILEVEL:
            if (grey < (halftone ? dither(x, y) * 15 / 4 + 2 : 128)) // white paper stays white
                out[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
        }
    }
}

} // namespace

int pages_of_a_side(const parameter_set &settings)
{
    area sheet = document(settings);
    return sheet.width > sheet.height || settings["splitting"] != "off" ? 2 : 1;
}

const char *scanned_pages(const parameter_set &settings, const scanned_sheet &sheet)
{
    std::string splitting = settings["splitting"];
    bool left = splitting == "left" || (settings["splitting_startpage"] == "left") != sheet.second_half;
    return splitting == "off" ? "both" : splitting != "right" && left ? "left" : "right";
}

picture_format scan_format(const parameter_set &settings, bool preview)
{
    std::string file = settings["fileformat"];
    if (preview && file == "pdf") // nobody could show it at once
        file = "jpeg";
    return {file, settings[file == "pdf" ? "pdf_compr" : "tiff_compr"],
            settings.number(preview ? "preview_jpeg_quality" : "jpeg_quality")};
}

picture scan_picture(const parameter_set &settings, const scanned_sheet &sheet, bool back, bool preview)
{
    int first_page = sheet.first_page + (back ? pages_of_a_side(settings) : 0);
    double angle = skew(settings, first_page), dots = settings.number("dpi") / 25.4;
    area shown = window(settings, sheet, angle);
    int turned = settings.number("rotation"),
        width = std::max(1, static_cast<int>(std::lround(shown.width * dots))),
        height = std::max(1, static_cast<int>(std::lround(shown.height * dots)));

    // From the last step to the first: the window's corner, its size in pixels, turned, mirrored.
    cairo_matrix_t to_pixels;
    cairo_matrix_init_translate(&to_pixels, -shown.x, -shown.y);
    auto then = [&to_pixels](double xx, double yx, double xy, double yy, double x0, double y0) {
        cairo_matrix_t step;
        cairo_matrix_init(&step, xx, yx, xy, yy, x0, y0);
        cairo_matrix_multiply(&to_pixels, &to_pixels, &step);
    };
    then(width / shown.width, 0, 0, height / shown.height, 0, 0);
    if (turned == 90)
        then(0, 1, -1, 0, height, 0);
    if (turned == 180)
        then(-1, 0, 0, -1, width, height);
    if (turned == 270)
        then(0, -1, 1, 0, 0, width);
    if (turned % 180 != 0)
        std::swap(width, height);
    if (settings["mirror"] == "horizontal")
        then(-1, 0, 0, 1, width, 0);
    if (settings["mirror"] == "vertical")
        then(1, 0, 0, -1, 0, height);

    // The region, as far as it lies in the picture; without a size it is all of it.
    if (int w = settings.number("image_w"), h = settings.number("image_h"); w > 0 && h > 0) {
        int x = std::min(settings.number("image_x"), width - 1),
            y = std::min(settings.number("image_y"), height - 1);
        then(1, 0, 0, 1, -x, -y);
        width = std::min(w, width - x);
        height = std::min(h, height - y);
    }
    int scale = preview ? settings.number("preview_scale") : 1;
    picture out;
    out.width = std::max(1, width / scale);
    out.height = std::max(1, height / scale);
    out.dpi = std::max(1, settings.number("dpi") / scale);
    then(static_cast<double>(out.width) / width, 0, 0, static_cast<double>(out.height) / height, 0, 0);

    std::string colours = settings["colormode"];
    bool halftone = colours == "photo", few = !preview; // a preview keeps its shades
    out.kind = halftone || colours == "lineart" ? (few ? picture::BILEVEL : picture::GREY)
               : colours == "grayscale"         ? picture::GREY
               : colours == "indexed8" && few   ? picture::INDEXED
                                                : picture::COLOUR;

    auto reader = std::make_shared<glass_reader>(out.width, out.height, to_pixels);
    cairo_t *cairo = cairo_create(reader->scene());
    draw_glass(cairo, settings, first_page, angle);
    cairo_destroy(cairo);
    out.next_line = [reader, curve = tone_curve(settings), kind = out.kind, width = out.width,
                     halftone](uint8_t *line) {
        const uint32_t *pixels = reader->next_line();
        convert(pixels, width, reader->line(), kind, halftone, curve, line);
    };
    return out;
}
