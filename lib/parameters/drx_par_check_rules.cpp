#include "parameters/drx_par_check_prog.h"

// The rules for the usual settings of a scanner, for sets that have no program of their own. Each rule
// begins with the setting that sets it off. One that is compared with "" has only to be there.

namespace
{

constexpr char RULES[] = R"(
if (dpi_mode) {
  if (dpi_mode == fixed) { active dpi enum }
  if (dpi_mode == flexible) { active dpi range }
}

if (colormode && fileformat != "" && tiff_compr != "") {
  if (colormode == truecolor || colormode == grayscale) {
    enable_all fileformat
    enable tiff_compr jpeg
    disable tiff_compr g4
    switch (fileformat) {
      case tiff: switch (tiff_compr) { case g4: force tiff_compr jpeg }
    }
    sensitive aexp
    sensitive aexp_black
  }
  if (colormode == indexed8) {
    disable fileformat jpeg
    enable fileformat tiff
    disable fileformat pnm
    enable fileformat pdf
    validate fileformat tiff
    force tiff_compr none
    disable tiff_compr g4
    disable tiff_compr jpeg
    enable tiff_compr none
    sensitive aexp
    sensitive aexp_black
  }
  if (colormode == photo || colormode == lineart) {
    enable_all fileformat
    disable tiff_compr jpeg
    enable tiff_compr g4
    switch (fileformat) {
      case tiff: switch (tiff_compr) { case jpeg: force tiff_compr g4 }
    }
    insensitive aexp
    insensitive aexp_black
  }
}

if (fileformat) {
  if (fileformat == tiff) { sensitive tiff_compr } else { insensitive tiff_compr }
}

if (tiff_compr && fileformat != "" && jpeg_quality != "") {
  if (fileformat == jpeg || fileformat == tiff && tiff_compr == jpeg) {
    sensitive jpeg_quality
    sensitive preview_jpeg_quality
  } else {
    insensitive jpeg_quality
    insensitive preview_jpeg_quality
  }
}

if (fileformat && jpeg_quality != "") {
  if (fileformat == jpeg) {
    sensitive jpeg_quality
    sensitive preview_jpeg_quality
  } else {
    insensitive jpeg_quality
  }
  if (fileformat == tiff && tiff_compr == jpeg) {
    sensitive jpeg_quality
    sensitive preview_jpeg_quality
  }
}

if (docsize) {
  if (docsize == user) {
    sensitive user_x
    sensitive user_y
    sensitive user_w
    sensitive user_h
  } else {
    insensitive user_x
    insensitive user_y
    insensitive user_w
    insensitive user_h
  }
  if (docsize == auto) {
    sensitive tr_removalleft
    sensitive tr_removalright
    sensitive tr_removalheight
    sensitive tr_fillmode
    sensitive tr_removalmode
  } else {
    insensitive tr_removalleft
    insensitive tr_removalright
    insensitive tr_removalheight
    insensitive tr_fillmode
    insensitive tr_removalmode
  }
}

if (docmode) {
  if (docmode == 3) { sensitive docheight } else { insensitive docheight }
  switch (docmode) {
    case "1":
      insensitive docsize
      break;
    case "5":
    case "6":
      disable_all docsize
      enable docsize maxl
      enable docsize maxp
      enable docsize auto
      force_valid docsize auto
      sensitive docsize
      break;
    default:
      enable_all docsize
      sensitive docsize
  }
}

if (fileformat) {
  if (fileformat == pdf) { sensitive xmp } else { insensitive xmp }
}

if (colormode) {
  if (colormode == lineart || colormode == photo) { sensitive invert } else { insensitive invert }
}

if (colormode || fileformat || pdf_compr) {
  if (fileformat == pdf) {
    sensitive pdf_compr
    if (colormode == lineart || colormode == photo) {
      disable pdf_compr jpeg
      enable pdf_compr g4
      enable pdf_compr none
      if (colormode == lineart) { validate pdf_compr g4 } else { force_valid pdf_compr none }
      insensitive jpeg_quality
      insensitive preview_jpeg_quality
    } else {
      enable pdf_compr none
      if (colormode == indexed8) {
        disable pdf_compr jpeg
        disable pdf_compr g4
        force_valid pdf_compr none
        insensitive jpeg_quality
        insensitive preview_jpeg_quality
      } else {
        enable pdf_compr jpeg
        disable pdf_compr g4
        force_valid pdf_compr jpeg
        switch (pdf_compr) {
          case jpeg:
            sensitive jpeg_quality
            sensitive preview_jpeg_quality
            break;
          default:
            insensitive jpeg_quality
            insensitive preview_jpeg_quality
        }
      }
    }
  } else {
    insensitive pdf_compr
  }
}

if (colormode) {
  if (colormode == lineart) {
    sensitive despeckle
    sensitive dyn_bright
  } else {
    insensitive despeckle
    insensitive dyn_bright
  }
}
)";

} // namespace

const drx_par_check_prog &par_check_built_in_rules()
{
    static const std::shared_ptr<const drx_par_check_prog> PROGRAM = [] {
        drx_par none;
        return par_check_compile(none, clv_lex_buf_mem_new(RULES, "built-in rules"), true);
    }();
    return *PROGRAM;
}
