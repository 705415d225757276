/*
 * Turns the scanner's settings text into small numbers and derives from them the parameters for a
 * TIFF and the PDF values of the info file. drx_scan_evaluate looks up each pair in one table, and
 * a pair without a row changes nothing. The other methods work on the resulting fields alone; the
 * two PDF values share one check, whose negative reasons they pass on.
 */
#include "scan/drx_scan_settings.h"

#include "parameters/drx_par_str.h"

namespace
{
using S = drx_scan_settings;

// Several values may share a meaning: g4, pdf and jpeg all make pdf_compr COMPRESSED. A new colour
// needs a row here and a place in both BY_COLOURS tables.
constexpr struct {
    const char *name, *value;
    int S::*field;
    int meaning;
} MEANINGS[] = {
    {"splitting", "left", &S::split_mode, DRX_SPLIT_LEFT},
    {"splitting", "right", &S::split_mode, DRX_SPLIT_RIGHT},
    {"splitting", "auto", &S::split_mode, DRX_SPLIT_AUTO},
    {"splitting", "multi", &S::split_mode, DRX_SPLIT_MULTI},
    {"splitting_startpage", "right", &S::split_start_page, 2},
    {"scanmode", "direct", &S::scan_mode, S::DIRECT},
    {"scanmode", "wait", &S::scan_mode, S::WAIT},
    {"scanmode", "alwaysready", &S::scan_mode, S::ALWAYS_READY},
    {"scanmode", "quick", &S::scan_mode, S::QUICK},
    {"scanmode", "continuous", &S::scan_mode, S::CONTINUOUS},
    {"scanmode", "multiframe", &S::scan_mode, S::MULTIFRAME},
    {"duplex", "on", &S::double_side, 1},
    {"fileformat", "jpeg", &S::format, S::JPEG},
    {"fileformat", "pnm", &S::format, S::PNM},
    {"fileformat", "tiff", &S::format, S::TIFF},
    {"fileformat", "pdf", &S::format, S::PDF},
    {"fileformat", "bmp", &S::format, S::BMP},
    {"fileformat", "png", &S::format, S::PNG},
    {"tiff_compr", "none", &S::tiff_compression, S::NONE},
    {"tiff_compr", "g4", &S::tiff_compression, S::COMPRESSED},
    {"tiff_compr", "jpeg", &S::tiff_compression, S::COMPRESSED},
    {"pdf_compr", "none", &S::pdf_compression, S::NONE},
    {"pdf_compr", "g4", &S::pdf_compression, S::COMPRESSED},
    {"pdf_compr", "pdf", &S::pdf_compression, S::COMPRESSED},
    {"pdf_compr", "jpeg", &S::pdf_compression, S::COMPRESSED},
    {"colormode", "truecolor", &S::colour_mode, S::TRUECOLOR},
    {"colormode", "indexed8", &S::colour_mode, S::INDEXED},
    {"colormode", "grayscale", &S::colour_mode, S::GRAYSCALE},
    {"colormode", "photo", &S::colour_mode, S::PHOTO},
    {"colormode", "lineart", &S::colour_mode, S::LINEART},
};

// A reason why both PDF values are unknown, or 0.
int pdf_unknown(const S &settings)
{
    // 0 in a field counts as unknown. This test comes first, so -1 hides the other reasons; a
    // missing compression matters only for its own format.
    if (!settings.colour_mode || !settings.format)
        return -1;
    if (settings.format == S::TIFF && !settings.tiff_compression)
        return -2;
    return settings.format == S::PDF && !settings.pdf_compression ? -3 : 0;
}
} // namespace

drx_scan_settings drx_scan_evaluate(const std::string &settings)
{
    S result;
    // If a name comes twice, the last value that has a row wins.
    for (const auto &[name, value] : drx_gen_par_list_from_str(settings.c_str()))
        for (const auto &each : MEANINGS)
            if (name == each.name && value == each.value)
                result.*each.field = each.meaning;
    return result;
}

const char *drx_scan_settings::tiff_parameters() const
{
    constexpr const char *BY_COLOURS[] = {
        "",
        "fileformat:tiff+tiff_compr:jpeg",
        "fileformat:tiff+tiff_compr:none",
        "fileformat:tiff+tiff_compr:jpeg",
        "fileformat:tiff+tiff_compr:none",
        "fileformat:tiff+tiff_compr:g4",
    };
    // The colour is the index, so it must lie in 0 to 5 and the rows must keep the order of the
    // colour constants.
    return BY_COLOURS[colour_mode];
}

int drx_scan_settings::pdf_colormode() const
{
    if (int reason = pdf_unknown(*this))
        return reason;
    // Entry 0 is not reached, since an unknown colour has already returned -1. The last two
    // colours give 0 for a JPEG and 8 otherwise.
    const int BY_COLOURS[] = {-1, 1, 6, 0, format == JPEG ? 0 : 8, format == JPEG ? 0 : 8};
    return BY_COLOURS[colour_mode];
}

int drx_scan_settings::pdf_compr() const
{
    if (int reason = pdf_unknown(*this))
        return reason;
    // The answer becomes 1 or 0: a PDF with g4 gives 1, with none 0, while one of unknown
    // compression has already returned -3.
    return format == JPEG || (format == TIFF && tiff_compression == COMPRESSED) ||
           (format == PDF && pdf_compression == COMPRESSED);
}
