/*
 * Adds to the script the lines that make one document of a page or of all pages, and those that
 * write a text file and a trace log. For TIFF and PDF an argument list grows while finalize runs:
 * the prefix function starts it, each page adds an entry, and the postfix function writes it to a
 * file and runs the program. GIF pages and searchable PDFs go through list functions of the naming
 * language instead, and here only their prefix and entries are written. Metadata is named through
 * the xmp variables, which have to be defined in the script before a command prints them.
 */
#include "job/custom_format_steps.h"

#include "config/kvn_version.h"
#include <climits>

// The steps that make documents of pages, and those that write texts beside them.

namespace
{

constexpr auto P = GEN_PAGE_FINALIZE_CMDS;
constexpr const char *VERSION = KVN_VERSION;

// Options of pdfassemble, and the values that they get.
constexpr struct {
    // option is what pdfassemble calls it, value the name of the xmp variable without its "xmp_".
    // They differ for "devicename", which gets the creator; if that setting is empty,
    // add_xmp_variable() puts in the name of the scanner.
    const char *option, *value;
} PDF_TAGS[] = {
    {"title", "title"},
    {"author", "author"},
    {"keywords", "keywords"},
    {"marker", "marker"},
    {"rights", "rights"},
    {"subject", "subject"},
    {"description", "description"},
    {"copyright", "copyright"},
    {"webstatement", "webstatement"},
    {"devicename", "creator"},
};

} // namespace

// ---- PDF of one page ----

void custom_format_steps::make_pdf(const std::string &image, const std::string &pdf,
                                   const std::string &parameters)
{
    script.line(P, "  /* image to pdf */");
    // Arguments go through a file, one option a line: first the program with the picture, then the
    // version and the tags, and "-outfile" last. The generated code writes this file before the
    // command that reads it.
    custom_printf file("printf_file(" + parameters + ", ");
    file.text("pdfassemble ").value("%:arg:s", image).text(std::string("\n-version ") + VERSION + '\n');
    if (set.on("pdf_metadata"))
        file.text("-haspdf\n");
    if (set.on("xmp_metadata"))
        file.text("-hasxmp\n");
    // Only names the variables. The caller must have run add_xmp_variables() before, or the
    // generated code would use names that it does not define.
    if (has_pdf_metadata())
        for (const auto &[option, value] : PDF_TAGS)
            file.text('-' + std::string(option) + ' ').value("%:arg:s", xmp_variable(value)).text("\n");
    script.line(P, file.text("-outfile ").value("%:arg:s", pdf).text("\n").statement());
    script.line(P, custom_command("pdfassemble_cmd")
                       .program("pdfassemble")
                       .source(image)
                       .output(pdf)
                       .options("--cmd-line-file")
                       .argument("", parameters)
                       .statement());
}

// ---- one file of all pages ----

// The program's arguments are gathered in a list, page by page, and written into a file. Each is given as the
// format and value that print it.
void custom_format_steps::join_by_list(const std::string &program, std::string_view debug,
                                       const std::vector<std::string> &options, const std::string &page,
                                       const std::string &output_option, const std::string &document)
{
    // One list file serves the whole job, so its path is set once in GEN_INIT and not for each
    // page.
    const std::string file = script.path_variable(
        GEN_INIT, "multi_page_cmd_list", "%s(capture_path_tmp)/" + script.name("multi_page_cmd_list"),
        "multi-page-cmd-list");
    // The position of the last argument in front of the pages. The program itself is at 0 and the
    // options count from 1.
    int position = 0;
    // argument is pasted into the generated call as code, so plain text must bring its own quotes,
    // and a value its format and a comma.
    auto append = [&](custom_function where, const std::string &at, const std::string &argument) {
        script.line(where, "  __append_multi_page_list_pos__(\"<P>\", " + at + ", " + argument + ");");
    };
    script.line(GEN_MPAGE_PREFIX, "  __new_multi_page_list__(\"<P>\", 0);");
    append(GEN_MPAGE_PREFIX, "0", '"' + program + '"');
    for (const std::string &option : options)
        append(GEN_MPAGE_PREFIX, std::to_string(++position), option);
    // The place follows from the page number, not from the order in which pages come in. For TIFF
    // there are no options, so page 1 gets position 2. For a PDF with only "-version" position is
    // 1 and page 1 gets 3. Even a page 0 would still stand behind the last option.
    append(GEN_MPAGE_ENTRY, "page_number + " + std::to_string(position + 1), "\"%:arg:s\", " + page);
    // Last, also when the pages are not numbered in their order.
    append(GEN_MPAGE_POSTFIX, std::to_string(INT_MAX), '"' + output_option + "%:arg:s\", " + document);
    // The list is complete only when the last page and the output are in it, so it is written
    // here, directly before the program that reads it.
    script.line(GEN_MPAGE_POSTFIX, "  __write_multi_page_list__(\"<P>\", " + file + ");");
    script.line(GEN_MPAGE_POSTFIX, custom_command(debug)
                                       .program(program)
                                       .source(file)
                                       .output(document)
                                       .options("--cmd-line-file")
                                       .argument("", file)
                                       .statement());
}

void custom_format_steps::join_tiffs(const std::string &page, const std::string &document)
{
    // No options, and an empty output option: the document is the last argument, as a bare path.
    join_by_list("tiffassemble", "multi_page_tiff", {}, page, "", document);
}

void custom_format_steps::join_images_to_pdf(const std::string &page, const std::string &document)
{
    // The inner quotes belong to the generated code: each option is a format string, followed by a
    // variable where it has a value.
    std::vector<std::string> options = {std::string("\"-version ") + VERSION + '"'};
    if (set.on("xmp_metadata"))
        options.push_back("\"-hasxmp\"");
    if (set.on("pdf_metadata"))
        options.push_back("\"-haspdf\"");
    // add_xmp_variable() defines the variable and returns its name, so nothing has to be prepared
    // by the caller. For a document of all pages that is the variable with the value of the first
    // page.
    if (has_pdf_metadata())
        for (const auto &[option, value] : PDF_TAGS)
            options.push_back("\"-" + std::string(option) + " %:arg:s\", " + add_xmp_variable(value));
    join_by_list("pdfassemble", "multi_page_pdf", options, page, "-outfile ", document);
}

void custom_format_steps::join_pdfs(const std::string &page)
{
    // Text recognition puts the PDF of a page beside its picture, under the picture's name with
    // ".pdf" behind it. The entry names both files.
    std::string pdf = script.variable(GEN_TMP_FILE_NAMES, "pdftk_tmp", "%s(" + page + ").pdf", "pdftk-tmp");
    script.line(GEN_MPAGE_PREFIX, "  __pdftk_mpage_list_prefix__(\"<P>\", pdftk_exe, capture_path_tmp, " +
                                      page + ", \"no data file\", 0, 1);");
    script.line(GEN_MPAGE_ENTRY, "  __pdftk_mpage_list_entry__(\"<P>\",  " + pdf + ", " + page + ");");
}

void custom_format_steps::join_images(const std::string &page, const std::string &document,
                                      const std::string &options)
{
    std::string image = script.variable(GEN_TMP_FILE_NAMES, "magick_tmp", "%s(" + page + ")", "magick-tmp");
    // options is the name of a variable that holds them, not their text; it is pasted into the
    // call without quotes.
    script.line(GEN_MPAGE_PREFIX, "  __mpage_list_prefix__(\"<P>\", image_magick_exe, " + options +
                                      ", capture_path_tmp, " + document + ", \"no data file\", 1);");
    script.line(GEN_MPAGE_ENTRY, "  __mpage_list_entry__(\"<P>\",  " + image + ", " + page + ");");
}

// The first page would cut off larger ones, and show behind smaller ones.
void custom_format_steps::fit_pages(custom_function where, const std::string &document)
{
    // The file is read and written under the same name. That name ends in ".tmp", from which
    // ImageMagick could not tell the format, hence "gif:" on both sides. The options have to stand
    // between the two, as they work on pictures that are already read.
    script.line(where, custom_command("fit_pages_cmd")
                           .program_of("image_magick_exe")
                           .source(document)
                           .output(document)
                           .argument("gif:", document)
                           .options("-set dispose background -layers trimbounds")
                           .argument("gif:", document)
                           .statement());
}

// ---- texts ----

void custom_format_steps::write_text_file()
{
    // Defines the path that script.name() asks for on the next line.
    add_page_file("text_file");
    const std::string path = script.name("text_file_full_path");
    script.line(P, "  /* Write text file. */");
    // The call goes into the commands of the page, while the printing itself is put into
    // GEN_TEXT_FILE below.
    run_function(P, "gen_text_file", path);
    std::string entry =
        script.variable(GEN_TEXT_FILE, "text_file_entry", set["text_file_entry"], "text-file-entry");
    // The entry is printed as a value through "%s": a percent sign in a recognised text is then
    // not taken for a conversion.
    script.line(GEN_TEXT_FILE, custom_printf("printf_file(" + path + ", ").value("%s", entry).statement());
}

void custom_format_steps::write_trace_log()
{
    script.line(P, "  /* Write trace log file. */");
    script.line(P, " __func_generate_trace_cmds__(\"<P>\", <P>_trace_schema, <P>_trace_entry_schema);");
    // Provides the paths with "trace_" in front that the next two lines enter in the lists.
    add_path("trace_log", "trace_");
    script.line(GEN_INIT, "  __append_path_create_list__(<P>_trace_path);");
    script.line(GEN_INIT, "  __append_file_check_list__(<P>_trace_full_path);");
    // These two numbers are what __func_generate_trace_cmds__ above gets as its schemas.
    script.number(GEN_PAGE_VARS, "trace_schema", set["trace_log_entry_every"]);
    script.number(GEN_PAGE_VARS, "trace_entry_schema", set["trace_log_prefix_postfix_entry_every"]);

    struct piece {
        const char *name;
        custom_function function;
    };
    // The name leads to everything else: for "prefix" the setting is "trace_log_prefix", the
    // variables are "trace_prefix_file" and "trace_prefix", and the line is printed by the
    // function GEN_TRACE_PREFIX.
    constexpr piece PIECES[] = {
        {"prefix", GEN_TRACE_PREFIX},   {"entry_prefix", GEN_TRACE_ENTRY_PREFIX},
        {"entry", GEN_TRACE_ENTRY},     {"entry_postfix", GEN_TRACE_ENTRY_POSTFIX},
        {"postfix", GEN_TRACE_POSTFIX},
    };
    for (const piece &row : PIECES) {
        const std::string name = row.name, &value = set["trace_log_" + name];
        std::string file = script.path_variable(row.function, "trace_" + name + "_file",
                                                "%s(info_tmp)-" + script.name("trace." + name), "");
        std::string text = script.variable(row.function, "trace_" + name, value, "");
        // An empty setting is printed with an empty format, so that not even its newline gets into
        // the log; the extra argument is ignored. Otherwise the text gets a newline at its end.
        script.line(row.function,
                    "  printf_file(" + file + (value.empty() ? ", \"\", " : ", \"%s\\n\", ") + text + ");");
    }
    // Prints a "joinfiles" command with the path of the finished log first and that of the
    // temporary trace second. Both are in quotes, so that paths with spaces stay whole.
    script.line(GEN_FINALIZE_CREATE_POSTFIX, custom_printf("fprintf(__var_finalize_cmd_fp__, ")
                                                 .text("joinfiles \"")
                                                 .value("%:str:s", script.name("trace_full_path"))
                                                 .text("\" \"")
                                                 .value("%:str:s", "capture_path_tmp")
                                                 .text('/' + script.name("trace\"\n"))
                                                 .statement());
}
