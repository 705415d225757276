/*
 * Sends a table of awkward pictures through the import and one finalize job with seven output
 * formats, then measures what comes out. A row's place in the table decides its page number, so
 * the pages have to be imported in table order and each file has to give exactly one page. The
 * store is filled first, then the formats are loaded, activated and named, and only then is the
 * job built and finalized. A second test feeds in a picture that the import itself has to turn
 * down.
 */
#include "finalize/finalize_job.h"

#include "image/clv_img_check.h"
#include "image/pdf_image.h"
#include "imgmng/img_import.h"
#include "job/custom_format.h"

namespace
{

// Width and height differ so that a page turned the wrong way is noticed: it would be 160 wide
// instead of 120.
constexpr test_page PAGE = {.width = 120, .height = 160};

// A picture that some tool cannot read, or would take for another size.
struct page_kind {
    const char *name;
    std::function<void(const std::string &path)> write;
    // The resolution that the outputs must show: 300 is for the rows whose file tells none, such
    // as the jpeg without a unit and the pnm files.
    int dpi = 200;
    bool on_side = false; // as it lies in the file
};

auto jpeg(const jpeg_kind &kind)
{
    // The kind is captured by value because the argument is a temporary that is gone long before
    // the table's function is called.
    return [=](const std::string &path) { write_jpeg(path, PAGE, kind); };
}
auto tiff(const tiff_kind &kind)
{
    return [=](const std::string &path) { write_tiff(path, PAGE, kind); };
}
auto pnm(const char *magic, int maximum = 255)
{
    return [=](const std::string &path) { write_pnm(path, PAGE, magic, maximum); };
}

const page_kind KINDS[] = {
    {"jpeg of inks", jpeg({.channels = 4})},
    {"jpeg without size", jpeg({.density_unit = 0, .density = 1}), 300},
    {"tiles", tiff({.tiled = true})},
    {"planes", tiff({.channels = 3, .photometric = PHOTOMETRIC_RGB, .planes = PLANARCONFIG_SEPARATE})},
    {"16 bits", tiff({.bits = 16})},
    {"inks of 16 bits", tiff({.channels = 4, .bits = 16, .photometric = PHOTOMETRIC_SEPARATED})},
    {"lies on its side", tiff({.orientation = ORIENTATION_RIGHTTOP}), 200, true},
    {"held on its side", jpeg({.orientation = ORIENTATION_LEFTBOT}), 200, true},
    {"seen through", [](auto &path) { write_png(path, PAGE, {.color_type = PNG_COLOR_TYPE_RGB_ALPHA}); }},
    {"more behind it",
     [](auto &path) {
         // The writer has to be done with the file before the text is appended, and without the
         // append mode the stream would empty the picture first.
         write_bmp(path, PAGE);
         std::ofstream(path, std::ios::app) << "more";
     }},
    {"fax", pnm("P4"), 300},
    {"pnm of 16 bits", pnm("P6", 65535), 300},
    {"pnm as text", pnm("P2"), 300},
};
constexpr int PAGES = std::size(KINDS);

class page_kinds : public finalize_job
{
protected:
    void import_pages()
    {
        make_pages(0);
        store = img_store_open(home / "c").store;
        ASSERT_TRUE(store);
        for (const page_kind &kind : KINDS) {
            const std::string file = home / "picture";
            // One name serves for all rows, and it has no ending that could tell the format.
            std::filesystem::remove(file);
            kind.write(file);
            // Two pages from one file, or none, would shift the later rows against the page
            // numbers: KINDS[4] has to become page 5.
            ASSERT_EQ(img_import(store, {.files = {file}}).pages, 1) << kind.name;
        }
    }

    std::shared_ptr<img_store> store;
};

} // namespace

TEST_F(page_kinds, every_page_leaves_in_its_size_whatever_makes_the_file)
{
    setenv("OMP_THREAD_LIMIT", "1", 1);
    import_pages();
    // The folder and the format file must exist before the formats are loaded, or "own" could not
    // be activated.
    std::filesystem::create_directory(folder / "image-formats");
    ASSERT_EQ(custom_magick_save_format((folder / "image-formats/own.image-format").c_str(),
                                        {.settings = "fileformat:jpeg+resample:on+dpi:100", .prefix = "own"}),
              0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    const std::vector<std::string> formats = {"tif",       "tiffassemble",    "pdf", "pdfassemble",
                                              "tesseract", "tesseract_mpage", "own"};
    activate(formats);
    for (const std::string &name : formats)
        format(name).name = name + (format(name).multipage ? "/all" : "/%d(page_number)");
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();

    const std::string out = home / "out/Deeds/";
    for (const char *document : {"pdfassemble/all.pdf", "tesseract_mpage/all.pdf"})
        EXPECT_EQ(pdf_page_count((out + document).c_str()), size_t{PAGES});
    // The function counts the pages after the first, hence one less than PAGES.
    EXPECT_EQ(tiff_other_pages(clv_TIFFOpen((out + "tiffassemble/all.tif").c_str(), "r").get()), PAGES - 1u);
    for (int page = 0; page < PAGES; ++page) {
        const page_kind &kind = KINDS[page];
        SCOPED_TRACE(kind.name);
        const std::string number = std::to_string(page + 1);
        const clv_img_header tif = clv_img_check_get_wh((out + "tif/" + number + ".tif").c_str()),
                             own = clv_img_check_get_wh((out + "own/" + number + ".jpg").c_str());
        const int width = kind.on_side ? PAGE.height : PAGE.width;
        EXPECT_EQ(tif.width, width);
        EXPECT_EQ(tif.x_dpi, kind.dpi);
        // The own format resamples to 100 dots per inch: 120 pixels at 200 become 60, and at 300
        // they become 40.
        EXPECT_EQ(own.width, width * 100 / kind.dpi);
        for (const char *folder_name : {"pdf/", "tesseract/"}) {
            const auto picture = image_via_pdfimages((out + folder_name + number + ".pdf").c_str());
            ASSERT_TRUE(picture) << folder_name;
            const pdf_page &seen = picture->page;
            // A PDF may keep the picture as it was stored and only turn the page, in which case
            // the stored height is the width that one sees.
            EXPECT_EQ(clv_img_lies_on_side(seen.orientation) ? seen.image_height : seen.image_width,
                      static_cast<unsigned>(width))
                << folder_name;
            // In points: 120 * 72 / 200 is 43.2, which the integer division cuts to 43, so one
            // point of difference is allowed.
            EXPECT_NEAR(seen.width, width * 72 / kind.dpi, 1) << folder_name;
        }
    }
}

// Nobody here could show it, and finalize would stop at it.
TEST_F(page_kinds, a_picture_that_no_document_can_have_is_refused_by_the_import)
{
    make_pages(0);
    const std::string file = home / "picture";
    write_tiff(file, PAGE, {.channels = 2, .bits = 4});
    const img_import_result result = img_import(img_store_open(home / "c").store, {.files = {file}});
    EXPECT_EQ(result.pages, 0);
    EXPECT_TRUE(result.is_unsupported);
}
