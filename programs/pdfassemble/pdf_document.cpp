#include "pdf_document.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "image/clv_tiff.h"
#include "image/icc_profile.h"
#include "image/img_type.h"
#include "image/page_tests.h"
#include "pdf_pages.h"
#include "pdfassemble_compr.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <stdexcept>

namespace
{

// ---- metadata ----

constexpr const char *PRODUCT = "Korvane", *MAKER = "(C) Dravex Technology";

void drxpdfcopy_meta_information(pdfassemble &pdf, const pdf_options &options)
{
    const time_t now = time(nullptr);
    const std::string pdf_date = pdfassemble_date(now), xmp_date = meta_date_xmp(now);
    const std::string producer = std::string(PRODUCT) + " V" + options[VERSION] + " " + MAKER;
    const std::string &title = options[TITLE], &author = options[AUTHOR], &subject = options[SUBJECT],
                      &keywords = options[KEYWORDS], &device = options[DEVICENAME],
                      &description = options[DESCRIPTION].empty() ? subject : options[DESCRIPTION],
                      &website = options[WEBSTATEMENT];
    // What the dictionary and the packet both say is the same, or the document is no PDF/A.
    const std::string subjects = &description == &subject ? keywords : subject + ", " + keywords;
    const meta_item items[] = {
        {"format", "application/pdf", META_DC, META_TO_XMP},
        {"Title", title, META_INFO, META_TO_INFO},
        {"title", title, META_DC | META_ALT, META_TO_XMP},
        {"Author", author, META_INFO, META_TO_INFO},
        {"creator", author, META_DC | META_SEQ, META_TO_XMP},
        {"Subject", description, META_INFO, META_TO_INFO},
        {"description", description, META_DC | META_ALT, META_TO_XMP},
        {"Keywords", keywords, META_INFO, META_TO_INFO},
        {"subject", subjects, META_DC | META_BAG, META_TO_XMP},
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
        {"WebStatement", (website.find("://") == website.npos ? "http://" : "") + website, META_RIGHTS,
         META_TO_XMP},
        {"UsageTerms", options[COPYRIGHT], META_RIGHTS | META_ALT, META_TO_XMP},
        {"rights", options[RIGHTS], META_DC | META_ALT, META_TO_XMP},
    };
    const auto wanted = static_cast<unsigned>(options.number(HASPDF) | options.number(HASXMP));
    for (meta_item item : items) {
        item.targets &= wanted;
        // The format knows two values here, and a document with any other is no PDF/A.
        if (item.targets && !item.value.empty() &&
            (item.name != "Marked" || item.value == "True" || item.value == "False"))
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

void tell_other_pages(const std::string &image)
{
    const int format = clv_read_img_format(image.c_str());
    const clv_tiff tiff =
        format == IMG_TYPE_TIFF || format == IMG_TYPE_TIFF64 ? clv_TIFFOpen(image.c_str(), "r") : nullptr;
    if (const unsigned others = tiff ? tiff_other_pages(tiff.get()) : 0)
        LogPrint(0, "pdfassemble: WARNING: the first page of >%s< is taken, %u stay out\n", image.c_str(),
                 others);
}

// The pages in their order, up to the first that fails. Gives the number of whole pages.
size_t write_pages(pdfassemble &pdf, const pdf_options &options, const std::stop_token &stop)
{
    work_folder work(options[TMP_PATH]);
    const compr_settings compr = {options.number(COMPR) != 0, std::max(options.number(RESAMPLE), 0),
                                  options[IMAGE_MAGICK], stop};
    const int total = options.number(TOTAL);
    const std::unique_ptr<FILE, int (*)(FILE *)> status(
        total && !options[STATUS_FILE].empty() ? make_stream(options[STATUS_FILE]) : nullptr, fclose);
    page_tests tests;
    std::string damaged;
    size_t written = 0;
    for (const std::string &name : options.pages) {
        if (stop.stop_requested())
            throw std::runtime_error("pdfassemble: stopped");
        const page_file page = find_page(options, name);
        if (status) {
            fprintf(status.get(), "pos=%zu total=%d\n", written, total);
            fflush(status.get());
        }
        try {
            if (!clv_exists(page.image.c_str()))
                throw std::runtime_error("ERROR: file doesn't exist");
            tell_other_pages(page.image);
            const std::string smaller = pdfassemble_compr(page, compr, work);
            // A job's pages were checked when they came into it.
            if (clv_tiff unread = add_page(pdf, {smaller.empty() ? page.image : smaller, page.info}, work);
                unread && options[CAPTUREPATH].empty())
                damaged = tests.add(std::move(unread), page.image);
        } catch (const std::exception &error) {
            if (stop.stop_requested())
                throw;
            LogPrint(0, "pdfassemble: %s >%s<\n", error.what(), page.image.c_str());
            pdfassemble_page_drop(pdf);
            break;
        }
        ++written;
        if (!damaged.empty())
            break;
    }
    if (damaged.empty())
        damaged = tests.finish();
    if (damaged.empty())
        return written;
    LogPrint(0, "pdfassemble: ERROR: damaged >%s<\n", damaged.c_str());
    return written - 1;
}

} // namespace

size_t write_document(FILE *out, const pdf_options &options, const std::stop_token &stop)
{
    const std::string &path = options[PROFILE];
    const std::string profile = path.empty() ? "" : clv_read_file(path.c_str()).value_or("");
    if (!path.empty() && icc_samples(profile) != 3)
        throw std::runtime_error("pdfassemble: ERROR: no RGB profile >" + path + '<');
    auto pdf = pdfassemble_start(out, profile);
    if (options[XMP_FILE].empty()) {
        drxpdfcopy_meta_information(*pdf, options);
    } else {
        const std::string xmp = xmp_path(options);
        const std::string packet = clv_read_file(xmp.c_str()).value_or("");
        if (!meta_is_xmp(packet) && options[CAPTUREPATH_TMP].empty()) // a job may have none
            throw std::runtime_error("pdfassemble: ERROR: no xmp file >" + xmp + '<');
        const bool found = pdfassemble_set_xmp_file(*pdf, xmp.c_str());
        for (meta_item &item : meta_info_of(packet))
            pdfassemble_add_meta_item(*pdf, std::move(item));
        LogPrint(0, "pdfassemble: %s xmp file %s\n", found ? "Get Meta data from" : "no", xmp.c_str());
    }
    const size_t pages = write_pages(*pdf, options, stop);
    pdfassemble_finish(*pdf);
    return pages;
}
