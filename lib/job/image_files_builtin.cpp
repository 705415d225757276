/*
 * Fills a new image_files record with the eight built-in formats, before any settings of a job are
 * loaded. Formats of single pages and PAGES_RAW formats carry statements of the naming language;
 * PAGES_INDEXED formats carry index strings whose prefix, page entries and postfix join into one
 * command line. The option helpers build layout scripts whose boxes set the variables that the
 * init texts declare, so names and first values must agree in both places. The constructor lists
 * the formats first, then derives extension, order and default name in loops.
 */
#include "foundation/clv_lex.h"
#include "foundation/lang.h"
#include "job/image_files.h"

// The output formats that every job has. Finalize reads the commands in their texts, and jobs keep them: they
// change only together with the programs that they call.

namespace
{

// A statement that prints one command line, hence the escaping at two depths: \" ends up as a
// quote around a whole argument, \\\" as an escaped quote inside it. The nine %s take the nine
// variables in order, so an option that is added here needs its variable at the same position.
constexpr char TIF_PAGE[] =
    R"(  fprintf(__var_finalize_cmd_fp__, "call unicode 0 0 \"%s\" \"tiffassemble -u )"
    R"(\\\"%s/%s\\\" -D \\\"%s\\\" -d \\\"%s\\\" -X \\\"%s\\\" -I \\\"%s\\\" \\\"%s\\\" )"
    R"(\\\"%s\\\"\"\n", tif_full_path, dravex_tmp_dir, job_id,capture_path, capture_path_tmp, )"
    R"(meta_data_file, tag_data_file, file_id, tif_full_path);)"
    "\n";

// An index string: %s(name) takes the variable directly, without an argument list. It ends inside
// the quoted command, which the page entries continue and the postfix closes. The first piece
// needs the x delimiter because its text contains a parenthesis followed by a quote, which would
// end a plain raw string.
constexpr char TIFFASSEMBLE_PREFIX[] =
    R"x(call unicode 0 1 "%s(tiffassemble_full_path)" "tiffassemble -u )x"
    R"(\"%s(dravex_tmp_dir)/%s(job_id)\" -X multi-page.xmp -I multi-page.tag -D )"
    R"(\"%s(capture_path)\" -d \"%s(capture_path_tmp)\" -T %d(images) -S )"
    R"(\"%s(multi_page_status_file)\" )";
// The output file comes last, after the pages, and the final quote closes the one opened before
// "tiffassemble" in the prefix.
constexpr char TIFFASSEMBLE_POSTFIX[] = R"(\"%s(tiffassemble_full_path)\"")";

// Declares the variables that PDF_PAGE prints and that the boxes of pdf_options("single_page",
// ...) change. The values "no" and "orginal" are spelled as in those boxes, or the first value
// would match no choice.
constexpr char PDF_INIT[] = R"(  string  single_page_pdf_compr = "no";)"
                            "\n"
                            R"(  string  single_page_pdf_dpi   = "orginal";)"
                            "\n";
// Twelve %s for twelve variables, in order; file_id and pdf_full_path occur twice. The total is
// fixed at 1 since the command makes the file of a single page.
constexpr char PDF_PAGE[] =
    R"(  fprintf(__var_finalize_cmd_fp__, "call unicode 0 0 \"%s\" \"pdfassemble -images  )"
    R"(images -special special -info info -total 1 -compr    \\\"%s\\\" -resample \\\"%s\\\" )"
    R"(-tmp-path \\\"%s/%s\\\" -xmp-file \\\"%s.xmp\\\" -outfile  \\\"%s\\\" -capturepath )"
    R"(\\\"%s\\\" -capturepath-tmp \\\"%s\\\" -portable-signer-par-file \\\"%s\\\" )"
    R"(-jsign-pdf-par-file \\\"%s\\\" \\\"%s\\\"\"\n", pdf_full_path, single_page_pdf_compr, )"
    R"(single_page_pdf_dpi, dravex_tmp_dir, job_id, file_id, pdf_full_path, capture_path, )"
    R"(capture_path_tmp, portable_signer_par_file, jsign_pdf_par_file, file_id);)"
    "\n";

constexpr char PDFASSEMBLE_INIT[] = R"(  string  multi_page_pdf_compr = "no";)"
                                    "\n"
                                    R"(  string  multi_page_pdf_dpi   = "orginal";)"
                                    "\n";
// Names the output file here already, so the postfix of this format is no more than the closing
// quote. %d(images) gives the number of pages where PDF_PAGE has a fixed 1.
constexpr char PDFASSEMBLE_PREFIX[] =
    R"x(call unicode 0 1 "%s(pdfassemble_full_path)" "pdfassemble -images  images -special )x"
    R"(special -info info -compr \"%s(multi_page_pdf_compr)\" -resample )"
    R"(\"%s(multi_page_pdf_dpi)\" -tmp-path \"%s(dravex_tmp_dir)/%s(job_id)\" -xmp-file )"
    R"(multi-page.xmp -total %d(images) -capturepath \"%s(capture_path)\" -capturepath-tmp )"
    R"(\"%s(capture_path_tmp)\" -status-file \"%s(multi_page_status_file)\" )"
    R"(-portable-signer-par-file \"%s(portable_signer_par_file)\" -jsign-pdf-par-file )"
    R"(\"%s(jsign_pdf_par_file)\" -outfile \"%s(pdfassemble_full_path)\" )";

// The page's file id: the programs find the page by it.
constexpr char PAGE_ARGUMENT[] = R"x(\"%s(file_id)\")x";

constexpr char TESSERACT_INIT[] = R"(  string  tesseract_language_1 = "eng";)"
                                  "\n"
                                  R"(  string  tesseract_language_2 = "deu";)"
                                  "\n";

// The path has a first value here, but TESSERACT_MPAGE_PREFIX and tesseract_multi_page_prepare
// each print a new one into it before they use it.
constexpr char TESSERACT_MPAGE_INIT[] = R"(  string  tesseract_mpage_language_1 = "eng";)"
                                        "\n"
                                        R"(  string  tesseract_mpage_language_2 = "deu";)"
                                        "\n"
                                        R"(  string  tesseract_mpage_tmp_path   = "c:/tmp";)"
                                        "\n";
// The path variable has two uses: for a page it names the PDF of that page, here it names the
// joined document all.pdf. The postfix commands read it as the joined document, so it must be set
// again after the pages have changed it.
constexpr char TESSERACT_MPAGE_PREFIX[] =
    R"(  sprintf(tesseract_mpage_tmp_path, "%s/tesseract/all.pdf", capture_path_tmp);)" // see finish_document
    "\n"
    R"(  __pdftk_mpage_prefix__(pdftk_exe, capture_path_tmp, tesseract_mpage_tmp_path, )"
    R"(tesseract_mpage_data_file);)"
    "\n";
// Uses the path that tesseract_multi_page_prepare has just set for this page, so cmd_prepare must
// run before it.
constexpr char TESSERACT_MPAGE_ENTRY[] =
    R"(  __pdftk_mpage_entry__(tesseract_mpage_tmp_path, image_src_org);)"
    "\n";

// For job "invoice" and page 7 this gives "invoice-0007". The page number keeps the files of a
// job's pages apart.
constexpr char PAGE_NAME[] = "%s(job_name)-%04d(page_number)";
constexpr char MPAGE_NAME[] = "%s(job_name)-multi-page";

// ---- options, as items of a layout script ----

std::string item(const char *kind, const std::string &id, const std::string &attributes)
{
    // The attributes must be whole lines that end in a newline. They may contain further items,
    // which is how a combo box gets its choices. The id is not escaped, so it must be free of
    // quotes.
    return "item " + std::string(kind) + " \"" + id + "\" {\n" + attributes + "}\n";
}

// Labels are translated texts and may contain quotes; escaping keeps them within the string.
// attribute("typ", "string") gives the line typ = "string"; with two spaces before it.
std::string attribute(const char *name, const std::string &text)
{
    return std::string("  ") + name + " = \"" + lex_esc_str(text) + "\";\n";
}

// Ties a box to a script variable. `otherwise` is what the box shows until somebody chooses, and
// must equal the value that the format's cmd_init gives to the variable.
std::string of_variable(const char *label, const std::string &variable, const char *otherwise,
                        const std::string &remote)
{
    return "  add = \"box\";\n  padding = 2;\n  label_x = 240;\n  entry_x = 320;\n" +
           attribute("label", label) + attribute("typ", "string") + attribute("var", variable) +
           attribute("default_value", otherwise) + attribute("remote", remote);
}

std::string pdf_options(const std::string &pages, const char *dpi_remote)
{
    // "single_page" gives single_page_pdf_compr and single_page_pdf_dpi, the names in PDF_INIT;
    // "multi_page" gives those in PDFASSEMBLE_INIT.
    std::string compression = pages + "_pdf_compr", dpi = pages + "_pdf_dpi";
    // The id of a choice is that of the combo box it stands in, not one of its own.
    auto choice = [](const std::string &id, const std::string &label, const std::string &value) {
        return item("cfg_combo_entry", id, attribute("label", label) + attribute("value", value));
    };
    std::string resolutions = choice(dpi, lang_get_string("image-files", "Orginal dpi"), "orginal");
    // Nine choices, 100 to 900, whose label and value are the same number.
    for (int value = 100; value <= 900; value += 100)
        resolutions += choice(dpi, std::to_string(value), std::to_string(value));
    return item("cfg_combo", compression + "_none",
                of_variable(lang_get_string("image-files", "Compression"), compression, "no",
                            "SinglePagePDF.compression") +
                    choice(compression + "_none", lang_get_string("image-files", "No (Scanned file format)"),
                           "no") +
                    choice(compression + "_none", lang_get_string("image-files", "Yes"), "yes")) +
           item("cfg_combo", dpi,
                of_variable(lang_get_string("image-files", "Dpi"), dpi, "orginal", dpi_remote) + resolutions);
}

std::string ocr_options(const std::string &prefix, const char *first_language, const char *second_language)
{
    const std::string id = "image_files_parameter_" + prefix;
    // As the format's command has them until somebody chooses.
    auto language = [&](const char *label, const std::string &number, const char *otherwise) {
        // With prefix "tesseract_mpage" and number "1" the variable is tesseract_mpage_language_1,
        // as in TESSERACT_MPAGE_INIT, while the item id and the remote name end in "language1"
        // without the second underscore.
        std::string variable = prefix + "_language";
        return item("cfg_tesseract", id + "_language" + number,
                    of_variable(label, variable + '_' + number, otherwise,
                                "TesseractImageFile." + variable + number));
    };
    return language(first_language, "1", "eng") + language(second_language, "2", "deu") +
           item("cfg_separator", id + "_separator", "  add = \"box\";\n  padding = 2;\n");
}

} // namespace

image_files::image_files()
{
    // Designated initializers must follow the order of the members in image_files_entry. The
    // position counts too: it becomes the sort key, and the preview is changed below by its index.
    entries = {
        {.prefix = "image",
         .label_text = lang_get_string("image-files", "Image file name"),
         .ext = "extension"},
        {.prefix = "preview",
         .label_text = lang_get_string("image-files", "Preview file name"),
         .ext = "extension"},
        {.prefix = "tif",
         .label_text = lang_get_string("image-files", "TIF Filename"),
         .meta = {INDEX_COMBO_TIF_META_DATA_SET, false, "Finalize.TiffMetaDataSet"},
         .cmd_entry = TIF_PAGE},
        {.prefix = "tiffassemble",
         .label_text = lang_get_string("image-files", "Multi page TIFF file name"),
         .multipage = PAGES_INDEXED,
         .meta = {INDEX_COMBO_TIF_META_DATA_SET, true, "Finalize.TiffMpageMetaDataSet",
                  "Finalize.TiffMetaDataSet"},
         .cmd_prefix = TIFFASSEMBLE_PREFIX,
         .cmd_entry = PAGE_ARGUMENT,
         .cmd_postfix = TIFFASSEMBLE_POSTFIX},
        {.prefix = "pdf",
         .label_text = lang_get_string("image-files", "PDF Filename"),
         .meta = {INDEX_COMBO_PDF_META_DATA_SET, false, "Finalize.MetaDataSet"},
         .cmd_init = PDF_INIT,
         .cmd_entry = PDF_PAGE,
         .par_scr = pdf_options("single_page", "SinglePagePDF.dpi")},
        {.prefix = "pdfassemble",
         .label_text = lang_get_string("image-files", "Multi page PDF file name"),
         .multipage = PAGES_INDEXED,
         .meta = {INDEX_COMBO_PDF_META_DATA_SET, true, "Finalize.MetaMpageDataSet", "Finalize.MetaDataSet"},
         .cmd_init = PDFASSEMBLE_INIT,
         .cmd_prefix = PDFASSEMBLE_PREFIX,
         .cmd_entry = PAGE_ARGUMENT,
         .cmd_postfix = "\"",
         .par_scr = pdf_options("multi_page", "MultiPagePDF.dpi")},
        {.prefix = "tesseract",
         .label_text = lang_get_string("image-files", "Searchable Single Page PDF"),
         .ocr_kind = 1,
         .meta = {INDEX_COMBO_TESS_META_DATA_SET, false, "Finalize.TesseractMetaDataSet"},
         .cmd_init = TESSERACT_INIT,
         .cmd_entry = "  tesseract_single_page();\n",
         .check_options = "  __var_tesseract_check__ = 1;\n",
         .par_scr = ocr_options("tesseract", lang_get_string("tesseract", "First language"),
                                lang_get_string("tesseract", "Second language"))},
        {.prefix = "tesseract_mpage",
         .label_text = lang_get_string("image-files", "Searchable Multi Page PDF"),
         .multipage = PAGES_RAW,
         .ocr_kind = 3,
         .meta = {INDEX_COMBO_TESS_MPAGE_META_DATA_SET, true, "Finalize.TesseractMpageMetaDataSet"},
         .cmd_init = TESSERACT_MPAGE_INIT,
         .cmd_prepare = "  tesseract_multi_page_prepare();\n",
         .cmd_prefix = TESSERACT_MPAGE_PREFIX,
         .cmd_entry = TESSERACT_MPAGE_ENTRY,
         .check_options = "  __var_tesseract_mpage_check__ = 1;\n",
         .par_scr = ocr_options("tesseract_mpage", lang_get_string("tesseract_mpage", "First language"),
                                lang_get_string("tesseract_mpage", "Second language"))},
    };
    int sort_key = 0;
    for (image_files_entry &entry : entries) {
        entry.sort_key = sort_key++;
        // "image" and "preview" have an ext above and are skipped, so set_img_ext stays 0 for them
        // and the script does not give them a fixed extension.
        if (entry.ext.empty()) { // all but copies of the scanned files
            // "tif" and "tiffassemble" get "tif", the other four "pdf". A further format with
            // another extension must set ext itself, and then set_img_ext and vr_recover as well.
            entry.ext = entry.prefix.starts_with("tif") ? "tif" : "pdf";
            entry.set_img_ext = 1;
            // The searchable PDFs are recognized from image_src_org, the page's original picture,
            // so they need no restored one.
            entry.vr_recover = entry.ocr_kind == 0;
        }
        entry.default_name = entry.multipage ? MPAGE_NAME : PAGE_NAME;
        entry.tooltip = "Tooltip: " + entry.label_text;
    }
    // Otherwise the preview would have the same default name as the image of its page. This must
    // come before the names are copied below.
    entries[1].default_name.insert(0, "preview/");
    for (image_files_entry &entry : entries)
        entry.name = entry.default_name;
}
