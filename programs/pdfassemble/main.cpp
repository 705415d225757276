#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "pdf_options.h"
#include "pdf_pages.h"
#include "pdf_sign.h"
#include "pdfassemble_compr.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>
#include <unistd.h>

namespace
{

using file_ptr = std::unique_ptr<FILE, int (*)(FILE *)>;

// ---- metadata ----

constexpr const char *PRODUCT = "Korvane", *COPYRIGHT = "(C) Dravex Technology";

void drxpdfcopy_meta_information(pdfassemble &pdf, const pdf_options &options)
{
    const time_t now = time(nullptr);
    const std::string pdf_date = pdfassemble_date(now), xmp_date = meta_date_xmp(now);
    const std::string producer = std::string(PRODUCT) + " V" + options[VERSION] + " " + COPYRIGHT;
    const std::string &title = options[TITLE], &author = options[AUTHOR], &subject = options[SUBJECT],
                      &keywords = options[KEYWORDS], &device = options[DEVICENAME];
    const meta_item items[] = {
        {"format", "application/pdf", META_DC, META_TO_XMP},
        {"Title", title, META_INFO, META_TO_INFO},
        {"title", title, META_DC | META_ALT, META_TO_XMP},
        {"Author", author, META_INFO, META_TO_INFO},
        {"creator", author, META_DC | META_SEQ, META_TO_XMP},
        {"Subject", subject, META_INFO, META_TO_INFO},
        {"description", subject, META_DC | META_ALT, META_TO_XMP},
        {"Keywords", keywords, META_INFO, META_TO_INFO},
        {"subject", keywords, META_DC | META_BAG, META_TO_XMP},
        {"Keywords", keywords, META_PDF, META_TO_XMP},
        {"Creator", device, META_INFO, META_TO_INFO},
        {"CreatorTool", device, META_XMP, META_TO_XMP},
        {"Producer", producer, META_INFO, META_TO_INFO},
        {"Producer", producer, META_PDF, META_TO_XMP},
        {"CreationDate", pdf_date, META_INFO, META_TO_INFO},
        {"CreateDate", xmp_date, META_XMP, META_TO_XMP},
        {"ModDate", pdf_date, META_INFO, META_TO_INFO},
        {"ModifyDate", xmp_date, META_XMP, META_TO_XMP},
        {"Marked", options[MARKER], META_RIGHTS, META_TO_XMP},
        {"WebStatement", "http://" + options[WEBSTATEMENT], META_RIGHTS, META_TO_XMP},
        {"rights", options[RIGHTS], META_DC | META_ALT, META_TO_XMP},
    };
    const auto wanted = static_cast<unsigned>(options.number(HASPDF) | options.number(HASXMP));
    for (meta_item item : items) {
        item.targets &= wanted;
        // The format knows two values here, and a document with any other is no PDF/A.
        if (item.targets && (item.name != "Marked" || item.value == "True" || item.value == "False"))
            pdfassemble_add_meta_item(pdf, std::move(item));
    }
}

// The job's XMP file lies with its info files, in the temporary capture folder.
std::string xmp_path(const pdf_options &options)
{
    const std::string &infos = options[INFOS];
    return options[CAPTUREPATH_TMP].empty()
               ? options[XMP_FILE]
               : gen_path({options[CAPTUREPATH_TMP], infos.empty() ? "infos" : infos, options[XMP_FILE]});
}

// ---- pages ----

page_file find_page(const pdf_options &options, const std::string &name)
{
    auto path = [&](int folder) {
        const std::string file = options[folder].empty() ? name : options[folder] + "/" + name;
        return options[CAPTUREPATH].empty() ? file : options[CAPTUREPATH] + "/" + file;
    };
    page_file page{path(IMAGES), options[INFOS].empty() ? "" : path(INFOS)};
    const std::string recovered = options[CAPTUREPATH_TMP] + "/recover/" + name;
    if (!options[CAPTUREPATH_TMP].empty() && clv_exists(recovered.c_str()))
        page.image = recovered;
    return page;
}

// The pages in their order, up to the first that fails. Gives the number of pages written.
size_t write_pages(pdfassemble &pdf, const pdf_options &options, const std::stop_token &stop)
{
    work_folder work(options[TMP_PATH]);
    const compr_settings compr = {options.number(COMPR) != 0, std::max(options.number(RESAMPLE), 0),
                                  options[IMAGE_MAGICK], stop};
    const int total = options.number(TOTAL);
    const file_ptr status(
        total && !options[STATUS_FILE].empty() ? fopen(options[STATUS_FILE].c_str(), "we") : nullptr, fclose);
    size_t written = 0;
    for (const std::string &name : options.pages) {
        if (stop.stop_requested())
            throw std::runtime_error("pdfassemble: stopped");
        page_file page = find_page(options, name);
        if (status) {
            fprintf(status.get(), "pos=%zu total=%d\n", written, total);
            fflush(status.get());
        }
        try {
            if (!clv_exists(page.image.c_str()))
                throw std::runtime_error("ERROR: file doesn't exist");
            if (std::string smaller = pdfassemble_compr(page, compr, work); !smaller.empty())
                page.image = smaller;
            add_page(pdf, page, work);
        } catch (const std::exception &error) {
            LogPrint(0, "pdfassemble: %s >%s<\n", error.what(), page.image.c_str());
            pdfassemble_page_drop(pdf);
            break;
        }
        ++written;
    }
    return written;
}

// 0 when the document is whole. The pages before one that failed stay a document; none at all are no
// document.
int write_document(FILE *out, const pdf_options &options, const std::stop_token &stop, bool &complete)
try {
    const std::string &profile = options[PROFILE];
    auto pdf = pdfassemble_start(out, profile.empty() ? "" : clv_read_file(profile.c_str()).value_or(""));
    if (options[XMP_FILE].empty()) {
        drxpdfcopy_meta_information(*pdf, options);
    } else {
        const std::string xmp = xmp_path(options);
        LogPrint(0, "pdfassemble: Get Meta data from xmp file %s\n", xmp.c_str());
        if (!pdfassemble_set_xmp_file(*pdf, xmp.c_str()))
            LogPrint(0, "pdfassemble: no xmp file: the document has no metadata\n");
    }
    const size_t pages = write_pages(*pdf, options, stop);
    complete = pages == options.pages.size();
    if (pages == 0)
        return 1;
    pdfassemble_finish(*pdf);
    return 0;
} catch (const std::exception &error) {
    LogPrint(0, "%s\n", error.what());
    return 1;
}

// ---- the run ----

int refuse(const char *reason)
{
    LogPrint(0, "%s", usage().c_str());
    fputs(reason, stderr);
    return 1;
}

// Says why there is no document.
int report(replace_result result, const std::string &path)
{
    const char *reason = strerror(errno);
    if (result == REPLACE_NO_TEMPORARY)
        fprintf(stderr, "pdfassemble: Could not open Output file  >%s<: %s\n", path.c_str(), reason);
    else if (result == REPLACE_NO_RENAME)
        fprintf(stderr, "pdfassemble: Could not replace Output file  >%s<: %s\n", path.c_str(), reason);
    return 1;
}

int main_pdfassemble(int argc, char **argv)
{
    const std::stop_token stop = app_stop_on_signal();
    std::string echo;
    pdf_options options = read_options(argc, argv, echo);
    // The document alone goes to standard output then, and all that anybody has to say to the other one.
    const bool piped = options[OUTFILE] == "-";
    file_ptr standard_output(piped ? fdopen(dup(STDOUT_FILENO), "wb") : nullptr, fclose);
    if (piped)
        dup2(STDERR_FILENO, STDOUT_FILENO);
    LogOpen(nullptr, LOG_TO_STDOUT, "pdfassemble");
    LogPrint(0, "%s", echo.c_str());
    if (options.number(HELP))
        return refuse("");
    complete_metadata(options);
    LogPrint(0, "compr          >%d<\nresample       >%d<\n\n", options.number(COMPR),
             options.number(RESAMPLE));
    if (options.pages.empty())
        return refuse("pdfassemble: No input files given. Exiting now.\n");
    if (options[OUTFILE].empty())
        return refuse("pdfassemble: No output file given. Exiting now\n");
    if (!read_signer_files(options))
        return 1;

    const int signer = active_signer(options);
    const std::string document = options[OUTFILE] + (signer ? ".tmp" : "");
    bool complete = false;
    auto write = [&](FILE *out) { return write_document(out, options, stop, complete); };
    if (piped && !signer)
        return standard_output && write(standard_output.get()) == 0 && complete &&
                       fclose(standard_output.release()) == 0
                   ? 0
                   : 1;
    cre_dir(nullptr, clv_split_path_file(document).directory.c_str());
    if (const replace_result result = replace_file(document.c_str(), write))
        return report(result, document);
    return complete && (!signer || sign_document(options, signer, document, stop)) ? 0 : 1;
}

} // namespace

int main(int argc, char **argv)
{
    if (argc < 3 || strcmp(argv[1], "--cmd-line-file") != 0)
        return main_pdfassemble(argc, argv);
    auto arguments = gen_argv_from_file(argv[2]); // the first stands for the program
    if (!arguments) {
        fprintf(stderr, "pdfassemble: ERROR: open InputFile >%s<: %s\n", argv[2], strerror(errno));
        return 1;
    }
    std::vector<char *> words;
    for (std::string &argument : *arguments)
        words.push_back(argument.data());
    words.push_back(nullptr);
    return main_pdfassemble(static_cast<int>(arguments->size()), words.data());
}
