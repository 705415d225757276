/*
 * Runs jobs of scanned or written pages through the whole way to finished files and checks what is
 * left on disk. A typical test makes pages, chooses formats, calls build(), queues a request with
 * one of the clv_finalize or clv_delete calls, lets finalize() work it off, and then compares the
 * status, the files under out and the text of logs(). Formats, paths and trace settings have to be
 * set before build(), while the job's name can change in job-index afterwards, because it is read
 * when the job is asked for. The scanned_job fixture gets its pages from a simulated scanner. The
 * shared_job fixture opens the same pages a second time and changes them while a batch file holds
 * the finalizing at a known point.
 */
#include "finalize/finalize_job.h"

#include "commands/user_talk.h"
#include "disk_without_marks.h"
#include "finalize/finalize_account.h"
#include "finalize/finalize_create_job_file.h"
#include "finalize/finalize_exec.h"
#include "finalize/finalize_maker.h"
#include "foundation/clv_dir.h"
#include "image/clv_img_check.h"
#include "image/pdf_image.h"
#include "image/tiff_rows.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_page.h"
#include "imgmng/img_transaction.h"
#include "job/custom_format.h"
#include "job/job_exchange.h"
#include "job/job_names.h"
#include "platform/data_path.h"
#include "platform/process.h"
#include "scan/drx_scan.h"
#include "scanner_sim.h"

#include <semaphore>
#include <set>
#include <sys/stat.h>
#include <thread>

using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace
{

// A job from its pages to its files.
class scanned_job : public finalize_job
{
protected:
    // Scans into a temporary folder first, then sorts the captured files by extension into the
    // folders of the job and enters the pages in its file list. The function has to return void,
    // because the ASSERT macros leave it with a plain return.
    void scan(int number, const char *settings = "dpi:100+fileformat:jpeg")
    {
        const scanner_sim scanner;
        const temp_folder captured;
        auto engine = drx_scan_new(scanner.address().c_str(), nullptr);
        // The stop callback releases this and the loop acquires it after every start, so page 2 is
        // not started before page 1 has ended, and no file is copied while the engine is still
        // writing.
        std::binary_semaphore ended{0};
        drx_scan_set_tmp_dir(*engine, captured.path().c_str());
        drx_scan_set_callback(*engine, DRX_STOP_FUNC, [&](drx_scan_engine &) {
            ended.release();
            return 0;
        });
        drx_scan_add_par_scan(*engine, settings);
        for (int page = 1; page <= number; ++page) {
            constexpr unsigned MODE =
                DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW | DRX_SCAN_INFO | DRX_SCAN_KVN;
            ASSERT_EQ(drx_scan_start(*engine, page, MODE), 0);
            ended.acquire();
        }

        // The list is laid out for a head and entries of these two sizes, and the head has to be
        // there before pages are added. The special folder is made by hand because copying a file
        // does not create the folder it goes to.
        auto list =
            file_list_create((home / "c/file-list").c_str(), sizeof(img_list_head), sizeof(img_list_entry));
        file_list_set_head_data(*list, img_list_data(img_list_head{}));
        std::filesystem::create_directories(home / "c/special/0000");
        uint32_t flags = 0;
        // Each row names the extension that the engine gives a kind of file, the folder of the job
        // that takes it, and the flag that says a page has it. A kind that was not captured leaves
        // its flag unset.
        for (const auto &[extension, to, flag] : {std::tuple(".image", "images", IMAGE_PRESENT),
                                                  {".preview", "previews", PREVIEW_PRESENT},
                                                  {".info", "info", INFO_PRESENT},
                                                  {".pdf", "special", SPECIAL_PRESENT}}) {
            int page = 0;
            // A directory is listed in no particular order. The set sorts the paths, so the first
            // name becomes page 1 in each folder, and the picture, preview and info of one page
            // get the same number.
            std::set<std::filesystem::path> scanned;
            for (auto &file : std::filesystem::directory_iterator(captured.path()))
                if (file.path().extension() == extension)
                    scanned.insert(file.path());
            for (auto &file : scanned)
                std::filesystem::copy(file, home / ("c/" + std::string(to) + "/" + id_of(++page)));
            // Images, previews and info files must be there for each page. Only the PDF kind may
            // be missing, and then for the whole scan: with three pages the count is 3 or, for
            // .pdf, 0, but never 1 or 2.
            ASSERT_TRUE(page == number || (page == 0 && flag == SPECIAL_PRESENT)) << extension;
            if (page > 0)
                flags |= flag;
        }
        // The flags are complete only after the last kind of file has been counted, so the pages
        // enter the list in a loop of their own, with the same flags for each.
        for (int page = 1; page <= number; ++page)
            add_page(*list, id_of(page), flags);
    }
};

// Another program has the job open, too.
class shared_job : public finalize_job
{
protected:
    // Leaves a job of one page that is ready to be finalized with a batch file that stops in the
    // middle. The script creates "begun" and then polls every 0.01 seconds until "changed" exists,
    // which gives a test time to alter the job while its files are being made.
    shared_job()
    {
        make_pages(1);
        activate({"image"});
        folder.file("kvn-finalize", "group \"Finalize\" { string FinalizeBatch \"" + home / "batch" + "\" }");
        home.file("batch",
                  "touch " + home / "begun" + "; until [ -e " + home / "changed" + " ]; do sleep 0.01; done");
        build();
        global_prop.no_ask = true;
        // This is a second handle on the same pages, opened after they were made. The tests change
        // the job through it as another program would. A test that replaces the file list has to
        // open it again.
        other = img_store_open(home / "c").store;
    }
    // Appends a page of 40 by 20 pixels in one transaction. The chain of && stops at the first
    // step that fails, so commit() is reached only when the picture and the info were both
    // accepted, and false means that the page was not added.
    bool add_page() const
    {
        write_jpeg(home / "page", {.width = 40, .height = 20});
        home.file("info", "version=2\nstring format \"jpg\"\n");
        const auto page = img_transaction::begin(other, PUT_APPEND);
        return page && page->new_image(IMG_TYPE_JPEG) == 0 &&
               page->put_data({.typ = PUT_IMAGE, .file = home / "page", .action = ACTION_COPY}) == 0 &&
               page->put_data({.typ = PUT_INFO, .file = home / "info"}) == 0 && page->commit() == 0;
    }
    // Queues the request first and changes the job later, so the change falls after the request
    // was recorded. The status returned is that of the finalizing, not of the queueing.
    int delete_while(const std::function<bool()> &change)
    {
        EXPECT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
        return finalize_while(change);
    }
    // The other one changes it while its files are made. The status that the job ends with.
    int finalize_while(const std::function<bool()> &change)
    {
        // Signs of an earlier call would spoil this one: an old "changed" lets the batch file run
        // through without waiting, and an old "begun" lets the change happen before the files are
        // being made.
        for (const char *sign : {"begun", "changed"})
            std::filesystem::remove(home / sign);
        // The job runs on the calling thread and the change on this one. When finalize() returns
        // without having started the batch file, the destructor of the jthread asks for a stop,
        // which ends the loop, and then joins. The change is still made in that case, only after
        // the job has ended.
        const std::jthread changes([&](const std::stop_token &stop) {
            while (!exists("begun") && !stop.stop_requested())
                std::this_thread::yield();
            // The change has to be complete before "changed" is written, because that file lets
            // the batch file end and the job go on to its last steps.
            EXPECT_TRUE(change());
            home.file("changed", "");
        });
        return finalize();
    }

    std::shared_ptr<img_store> other;
};

} // namespace

TEST_F(scanned_job, scanned_pages_become_a_pdf_and_tiff_files_with_metadata)
{
    scan(3);
    clv_index_entry metadata;
    metadata.func = metadata.var = "metadata";
    metadata.wise = INDEX_COMBO_PDF_META_DATA_SET;
    metadata.hide = 1; // only its copy becomes a function
    // The page number is filled in for each page, so the file of page 2 has to contain "Deed 2".
    metadata.body = "<title>Deed %d(page_number)</title>";
    clv_index_list_append(files.index_list, metadata);
    trace.on = paths.text_files = true;
    // The prefix and the postfix come once and the entry once for each page, so three pages make
    // five lines: begin, page 1, page 2, page 3, end.
    trace.text[TRACE_LOG_PREFIX] = "begin";
    trace.text[TRACE_LOG_ENTRY] = "page %d(page_number)";
    trace.text[TRACE_LOG_POSTFIX] = "end";
    activate({"tif", "pdfassemble"});
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs() << read_text(home / "c/finalize.job");

    EXPECT_EQ(count("out/Deeds", ".tif"), 3u);
    EXPECT_EQ(count("out/Deeds", ".txt"), 3u);
    EXPECT_THAT(read_text(home / "out/Deeds/Deeds-0002.tif"), HasSubstr("<title>Deed 2</title>"));
    // The command writes to a file in the job's home, and the test reads the number from there.
    // The document must hold all three pages, not only the first.
    process_run({"qpdf", "--show-npages", home / "out/Deeds/Deeds-multi-page.pdf"}, {"", home / "pages"});
    EXPECT_EQ(read_text(home / "pages"), "3\n");
    EXPECT_EQ(read_text(home / "out/Deeds/Deeds.idx"), "begin\npage 1\npage 2\npage 3\nend\n");
    // The job was finalized and not deleted, so its pages stay. The info file of a page also
    // records where its finished file went, and the hidden .old copies of the info files must not
    // be left behind.
    EXPECT_TRUE(std::filesystem::exists(home / "c/images/0000/0003"));
    EXPECT_THAT(read_text(home / "c/info/0000/0003"), HasSubstr("/out/Deeds/Deeds-0003.tif"));
    EXPECT_FALSE(exists("c/info/0000/.0003.old") || exists("c/info/.info.main.old"));
}

// Their picture lies beside the PDF file, which custom formats cannot read.
TEST_F(scanned_job, pages_scanned_as_pdf_leave_in_custom_formats)
{
    setenv("OMP_THREAD_LIMIT", "1", 1); // on a busy machine tesseract's threads wait for each other
    scan(1, "dpi:100+fileformat:pdf");
    std::filesystem::create_directory(folder / "image-formats");
    // The same PDF page leaves in three ways: "picture" converts it to a JPEG file, "text" makes
    // no picture but the recognised text, and "copy" hands the file on as it was scanned. The
    // checks below take them in this order, the JPEG with the 100 dpi of the scan.
    for (const auto &[prefix, settings] :
         {std::pair("picture", "fileformat:jpeg+image_src:image_src+"
                               "pdf_searchable:yes"), // chosen for another format before
          {"text", "fileformat:none+image_src:image_src+tess_text:on"},
          {"copy", "fileformat:copy"}})
        ASSERT_EQ(custom_magick_save_format((folder / "image-formats/" + prefix + ".image-format").c_str(),
                                            {.settings = settings, .prefix = prefix}),
                  0);
    // Saved formats become known to the job only by this call, so the order is save, load,
    // activate by prefix, build.
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"picture", "text", "copy"});
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    EXPECT_EQ(clv_img_check_get_wh((home / "out/Deeds/Deeds-0001.jpg").c_str()).x_dpi, 100);
    EXPECT_GT(read_text(home / "out/Deeds/Deeds-0001-ocr.txt").size(), 100u);
    EXPECT_EQ(clv_read_img_format((home / "out/Deeds/Deeds-0001.pdf").c_str()), IMG_TYPE_PDF);
    for (const char *extension : {".pdf", ".txt"}) // beside the page
        EXPECT_EQ(count("c/images/0000", extension), 0u);
}

// Corrections leave a BigTIFF file without compression, whatever the page was.
TEST_F(finalize_job, a_corrected_page_leaves_as_what_it_was_scanned_or_imported_as)
{
    constexpr int RGB = 24, GREY = 8, BILEVEL = 1;
    // Each row is one page: the settings it was scanned with and what its finished file must be.
    // The settings go into the info file. The bits, format, compression and index bits are
    // compared with the result, and the zeros mean that a row has nothing to say about that value.
    const struct {
        const char *settings;
        int bits; // of a pixel
        const char *extension;
        img_type format;
        int compression = 0; // of a TIFF file
        int index_bits = 0;  // of a pixel that names a colour of a palette
    } cases[] = {
        {"fileformat:jpeg+colormode:truecolor", RGB, "jpg", IMG_TYPE_JFIF},
        {"fileformat:jpg+colormode:grayscale", GREY, "jpg", IMG_TYPE_JFIF},
        {"fileformat:tiff+tiff_compr:g4+colormode:lineart", BILEVEL, "tif", IMG_TYPE_TIFF,
         COMPRESSION_CCITTFAX4},
        {"fileformat:tif+tiff_compr:g4+colormode:photo", BILEVEL, "tif", IMG_TYPE_TIFF,
         COMPRESSION_CCITTFAX4},
        {"fileformat:tiff+tiff_compr:jpeg+colormode:truecolor", RGB, "tif", IMG_TYPE_TIFF, COMPRESSION_JPEG},
        {"fileformat:tiff+tiff_compr:lzw+colormode:grayscale", GREY, "tif", IMG_TYPE_TIFF, COMPRESSION_LZW},
        {"fileformat:tif+tiff_compr:deflate+colormode:truecolor", RGB, "tif", IMG_TYPE_TIFF,
         COMPRESSION_DEFLATE},
        {"fileformat:tiff+tiff_compr:none+colormode:truecolor", RGB, "tif", IMG_TYPE_TIFF, COMPRESSION_NONE},
        {"fileformat:tf8+tiff_compr:jpeg+colormode:grayscale", GREY, "tif", IMG_TYPE_TIFF64,
         COMPRESSION_JPEG},
        {"fileformat:tf8+tiff_compr:none+colormode:truecolor", RGB, "tif", IMG_TYPE_TIFF64, COMPRESSION_NONE},
        {"fileformat:png+colormode:lineart", BILEVEL, "png", IMG_TYPE_PNG},
        {"fileformat:tif+tiff_compr:none+colormode:none", 2 * GREY, "tif", IMG_TYPE_TIFF, COMPRESSION_NONE},
        {"fileformat:bmp+colormode:truecolor", RGB, "bmp", IMG_TYPE_BMP},
        {"fileformat:bmp+colormode:grayscale", GREY, "bmp", IMG_TYPE_BMP},
        {"fileformat:png+colormode:indexed8", RGB, "png", IMG_TYPE_PNG, 0, 8},
        {"fileformat:pnm+colormode:grayscale", GREY, "pgm", IMG_TYPE_PNM_P5},
        {"fileformat:pbm+colormode:lineart", BILEVEL, "pbm", IMG_TYPE_PNM_P4},
        {"fileformat:pdf+colormode:lineart", BILEVEL, "pdf", IMG_TYPE_PDF},
        {"fileformat:pdf+colormode:truecolor", RGB, "pdf", IMG_TYPE_PDF},
    };
    // Page n is tested by row n - 1 of the table, both when it is written and when it is checked,
    // so a new row needs no other change.
    constexpr int PAGES = std::size(cases);
    make_pages(PAGES);
    for (int page = 1; page <= PAGES; ++page) {
        const auto &row = cases[page - 1];
        // The bits of a row are those of a whole pixel, while a TIFF file wants them for each
        // channel: 24 become three channels of 8, 16 one channel of 16, and 1 one channel of 1.
        const int channels = row.bits == RGB ? 3 : 1;
        // Mode "w8" makes libtiff write BigTIFF, which is the state in which corrections leave a
        // page. Pictures and previews are both written so, with 120 by 80 pixels at 150 dpi.
        for (const char *directory : {"c/images/", "c/previews/"})
            write_tiff(home / (directory + id_of(page)), {.width = 120, .height = 80},
                       {.channels = channels,
                        .bits = row.bits / channels,
                        .photometric = channels == 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK,
                        .dots = 150,
                        .mode = "w8"});
        // The format is "jpg" in each info file, also for pages that were TIFF or PDF. What a page
        // was can therefore be found only in its settings.
        home.file("c/info/" + id_of(page),
                  std::string("version=2\nstring format \"jpg\"\nstring settings \"") + row.settings +
                      "\"\n");
    }
    std::filesystem::create_directory(folder / "image-formats");
    ASSERT_EQ(custom_magick_save_format((folder / "image-formats/copy.image-format").c_str(),
                                        {.settings = "fileformat:copy", .prefix = "copy"}),
              0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"image", "preview", "pdf", "tif", "copy"});
    // Folders of their own keep the formats apart. Page 3 leaves as a TIFF file through "image" as
    // well as through "tif", and under the same name the two would meet as Deeds-0003.tif.
    format("copy").name = "copy/%04d(page_number)";
    format("tif").name = "tif/%04d(page_number)";
    format("pdf").name = "pdf/%04d(page_number)";
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    EXPECT_TRUE(std::filesystem::is_empty(home / "tmp/17")); // the copies went
    EXPECT_EQ(count("out/Deeds/tif", ".tif"), size_t{PAGES});
    EXPECT_EQ(count("out/Deeds/pdf", ".pdf"), size_t{PAGES});
    for (int page = 1; page <= PAGES; ++page) {
        const auto &row = cases[page - 1];
        SCOPED_TRACE(row.settings);
        EXPECT_EQ(clv_read_img_format((home / clv_strdup_printf("out/Deeds/copy/%04d.jpg", page)).c_str()),
                  row.format); // the info file calls each "jpg"
        // This is true for one row, the uncompressed BigTIFF in colour. There the corrected file
        // already is what was scanned, so its preview keeps the format and the ending tif. The
        // previews of the other rows become JPEG files.
        const bool is_as_it_was = row.format == IMG_TYPE_TIFF64 && row.compression == COMPRESSION_NONE;
        const std::string preview =
            home / clv_strdup_printf("out/Deeds/preview/Deeds-%04d.%s", page, is_as_it_was ? "tif" : "jpg");
        EXPECT_EQ(clv_read_img_format(preview.c_str()), is_as_it_was ? IMG_TYPE_TIFF64 : IMG_TYPE_JFIF);
        // JPEG knows no pixels of 1 or 16 bits, so the previews of bilevel and 16-bit pages are
        // expected with 8 bits, like those of grey ones.
        EXPECT_EQ(clv_img_check_get_wh(preview.c_str()).bits, row.bits == RGB ? RGB : GREY);
        const std::string file = home / clv_strdup_printf("out/Deeds/Deeds-%04d.%s", page, row.extension);
        ASSERT_EQ(clv_read_img_format(file.c_str()), row.format) << file;
        // The size of a PDF page is not that of its picture, so the picture inside is looked at
        // instead. Its resolution follows from the size on the page and may be off by a little
        // from rounding.
        if (row.format == IMG_TYPE_PDF) {
            const auto picture = image_via_pdfimages(file.c_str());
            ASSERT_TRUE(picture);
            EXPECT_EQ(picture->page.image_width, 120u);
            EXPECT_NEAR(picture->x_dpi, 150, 2);
            continue;
        }
        const clv_img_header header = clv_img_check_get_wh(file.c_str());
        EXPECT_EQ(header.width, 120);
        // The page with indexed8 was written with 24 bits, but its PNG file holds numbers of
        // palette colours, of 8 bits each. For the other rows index_bits is 0 and the bits of the
        // pixel count.
        EXPECT_EQ(header.bits, row.index_bits ? row.index_bits : row.bits);
        // PGM and PBM files have no field for a resolution, so 0 is expected for these two.
        const bool has_dpi = row.format != IMG_TYPE_PNM_P5 && row.format != IMG_TYPE_PNM_P4;
        EXPECT_EQ(header.x_dpi, has_dpi ? 150 : 0);
        // A compression of 0 stands for a file that is not TIFF, which is then not opened, and 0
        // is compared with 0. Uncompressed TIFF files are checked all the same, because
        // COMPRESSION_NONE is 1 in libtiff.
        const clv_tiff tiff = row.compression ? clv_TIFFOpen(file.c_str(), "r") : nullptr;
        EXPECT_EQ(tiff ? tiff_read_layout(tiff.get()).compression : 0, row.compression);
    }
}

TEST_F(finalize_job, a_document_of_all_pages_has_the_metadata_of_the_first)
{
    make_pages(2);
    for (int page : {1, 2})
        home.file(
            "c/info/" + id_of(page),
            clv_strdup_printf("version=2\nstring format \"jpg\"\nstring user_name \"Deed %d\"\n", page));
    // Corrections have left the second one as this.
    write_tiff(home / ("c/images/" + id_of(2)), {}, {.mode = "w8"});
    clv_index_entry metadata;
    metadata.func = metadata.var = "metadata";
    metadata.wise = INDEX_COMBO_PDF_META_DATA_SET;
    metadata.hide = 1;
    // Both values differ from page to page, which tells whose metadata a file has: the document of
    // both pages must say "Deed 1, page 1", while the files of the second page say "Deed 2, page
    // 2".
    metadata.body = "<title>%s(user_name), page %d(page_number)</title>";
    clv_index_list_append(files.index_list, metadata);
    activate({"image", "pdf", "pdfassemble"});
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    EXPECT_THAT(read_text(home / "out/Deeds/Deeds-multi-page.pdf"),
                HasSubstr("<title>Deed 1, page 1</title>"));
    EXPECT_THAT(read_text(home / "out/Deeds/Deeds-0002.jpg"), HasSubstr("<title>Deed 2, page 2</title>"));
    EXPECT_THAT(read_text(home / "out/Deeds/Deeds-0002.pdf"), HasSubstr("<title>Deed 2, page 2</title>"));
}

TEST_F(finalize_job, what_a_job_has_fields_for_is_in_all_its_files)
{
    setenv("OMP_THREAD_LIMIT", "1", 1);
    make_pages(1);
    write_jpeg(home / ("c/images/" + id_of(1)), {.width = 300, .height = 200});
    KVN_ENV.path_scripte = data_path("scripte");
    // Each value begins with the name of its field, so a value in the wrong tag is noticed. The
    // rest holds characters that mean something on the way into a file: quotes for the job index,
    // angle brackets for XML, a percent sign for name templates, and letters outside ASCII.
    const auto typed = [](const std::string &name) { return name + " Größe \"5\" <100%>"; };
    const std::vector<std::string> names = {
        "xmp_title",        "xmp_author",     "xmp_description",   "xmp_subject",
        "xmp_keywords",     "xmp_rights",     "xmp_copyright",     "xmp_creator",
        "xmp_webstatement", "tifftag_artist", "tifftag_copyright", "tifftag_image_description"};
    std::string values = "string job_name \"Deeds\" string finalize_path \"" + home / "out" + "\"";
    for (const std::string &name : names) {
        // The name is followed by its value in quotes, which lex_write_strh appends with the
        // quotes inside the value escaped. Pasted as it is, the value would end at the quote
        // before the 5.
        values += " string " + name;
        lex_write_strh(values, typed(name));
    }
    folder.file("job-index", "group \"NameVariables\" { " + values + " string job_id \"17\" }");
    job_index_fields fields;
    fields.built_in = names;
    // Finalizes the job with the given fields and returns what exiftool says of each finished
    // file, by file name. It builds the job and removes the earlier output by itself, so it can be
    // called again after job-index or the fields have changed.
    const auto exported = [this](const job_index_fields &of_job) {
        files.index_list = job_names_get_list(folder.path(), of_job);
        activate({"image", "tif", "tiffassemble", "pdf", "pdfassemble", "tesseract", "tesseract_mpage"});
        // The searchable files get names of their own, so that they do not meet Deeds-0001.pdf and
        // Deeds-multi-page.pdf, which the other two PDF formats make.
        format("tesseract").name = "searchable";
        format("tesseract_mpage").name = "searchable-all";
        build();
        std::filesystem::remove_all(home / "out");
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
        EXPECT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
        std::map<std::string, std::string> said_by;
        for (const std::string file :
             {"Deeds-0001.jpg", "Deeds-0001.tif", "Deeds-0001.pdf", "Deeds-multi-page.tif",
              "Deeds-multi-page.pdf", "searchable.pdf", "searchable-all.pdf"}) {
            // Without this, a failed call of exiftool would leave the tags of the file before and
            // the checks would pass with them. The options -a and -G1 keep tags that occur twice
            // and print the group of each, such as IFD0 or XMP-dc, which the expressions below
            // look for.
            std::filesystem::remove(home / "tags");
            process_run({"exiftool", "-a", "-G1", home / ("out/Deeds/" + file)}, {"", home / "tags"});
            said_by[file] = read_text(home / "tags");
        }
        return said_by;
    };
    for (const auto &[file, tags] : exported(fields)) {
        for (const std::string &name : names)
            EXPECT_THAT(tags, HasSubstr(typed(name))) << file;
        // The values have to be in the places that older readers use, too: in the first directory
        // of a TIFF file and in the document information of a PDF file, not in the XMP part alone.
        if (file.ends_with("tif")) {
            EXPECT_THAT(tags, testing::ContainsRegex("IFD0. +Artist +: tifftag_artist")) << file;
        } else if (file.ends_with("pdf")) { // viewers that know no XMP
            EXPECT_THAT(tags, testing::ContainsRegex("PDF. +Title +: xmp_title")) << file;
        }
    }
    // Nobody has said who wrote it: there is no field, or it is empty.
    folder.file("job-index", "group \"NameVariables\" { string job_name \"Deeds\" string finalize_path \"" +
                                 home / "out" +
                                 "\" string xmp_author \"\" string xmp_title \"\" string job_id \"17\" }");
    // Only two fields are left and both are empty in job-index. The title then falls back to the
    // name of the job, "Deeds", while an empty author must leave no tag at all, and the fields
    // that are gone must not show up either.
    fields.built_in = {"xmp_author", "xmp_title"};
    for (const auto &[file, tags] : exported(fields)) {
        EXPECT_THAT(tags, testing::ContainsRegex("XMP-dc. +Title +: Deeds\n")) << file;
        EXPECT_THAT(tags, Not(testing::ContainsRegex("Author|Artist|Copyright|Rights|Dravex Technology")))
            << file;
    }
}

// What people call their jobs. The files carry the name that was typed, but for what disks elsewhere cannot
// hold.
TEST_F(finalize_job, a_job_of_any_name_leaves_its_files)
{
    // Even with the rest of the name this stays below the 255 bytes that usual Linux file systems
    // allow: "0001 " and ".jpg" make 209 of the 200, so the name must come out uncut.
    const std::string long_name(200, 'n');
    // The first value is what was typed, the second what folder and files are called. A colon,
    // question mark, quote, asterisk, angle bracket, bar or backslash becomes an underscore, and
    // line breaks become a space or go at the end. A slash goes on making folders, but "." and
    // ".." turn into underscores, so "../../up" ends in out/__/__/up and cannot leave the chosen
    // folder. "%s%n" has to survive as plain text.
    const std::pair<std::string, std::string> names[] = {
        {"L'Aquila", "L'Aquila"},
        {"Akte: 5", "Akte_ 5"},
        {"Who was it?", "Who was it_"},
        {"Nachlass \"Meier\"", "Nachlass _Meier_"},
        {"a*b<c>d|e", "a_b_c_d_e"},
        {"AC\\DC\\", "AC_DC_"},
        {"Grün & Söhne, 50 % #1 $HOME `id` (neu); €", "Grün & Söhne, 50 % #1 $HOME `id` (neu); €"},
        {"Ordner 📁", "Ordner 📁"},
        {".", "_"},
        {"..", "__"},
        {"../../up", "__/__/up"},
        {"Meier  ", "Meier  "},
        {"one\ntwo\r\n", "one two"},
        {"-rf", "-rf"},
        {"2027/05", "2027/05"},
        {"/", "_"},
        {"2027/", "2027"},
        {"%s%n", "%s%n"},
        {long_name, long_name},
        {"Schmidt & Co.", "Schmidt & Co."}, // which other disks refuse: see name_print_test.cpp
        {"CON", "CON"},
    };
    make_pages(1);
    activate({"image", "pdfassemble"});
    format("image").name = "%04d(page_number) %s(job_name)";
    format("pdfassemble").name = "all %s(job_name)";
    build();
    for (const auto &[name, written] : names) {
        // The name is read anew with each request, so one build() before the loop serves for all
        // the names. lex_esc_str keeps quotes, backslashes and line breaks of a name from breaking
        // the syntax of the file.
        folder.file("job-index", "group \"NameVariables\" { string job_name \"" + lex_esc_str(name) +
                                     "\" string finalize_path \"" + home / "out" +
                                     "\" string job_id \"17\" }");
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED) << name;
        EXPECT_EQ(finalize(), FINALIZE_STATUS_READY) << name << '\n' << logs();
        // The folder and both files carry the name. With a slash in it the file lies one level
        // deeper: "2027/05" gives out/2027/05/0001 2027/05.jpg.
        for (const std::string &file : {"0001 " + written + ".jpg", "all " + written + ".pdf"})
            EXPECT_TRUE(exists("out/" + written + '/' + file)) << file;
        std::filesystem::remove_all(home / "out");
    }
}

TEST_F(finalize_job, names_made_of_long_values_keep_their_numbers_and_find_room)
{
    make_pages(2);
    activate({"image", "tif"});
    // With a name of 130 letters this would make 130 + 4 + 130 + 5 = 269 characters before the
    // ending, more than the 255 bytes that a file name can usually have. Something must be cut,
    // but not the number at the end, or both pages would get one name.
    format("image").name = "%s(job_name) of %s(job_name)-%04d(page_number)";
    format("tif").name = "%04d(page_number)/%s(job_name)%s(job_name)";
    build();
    // The second name is short, but begins with a slash and holds quotes, so it tests the same
    // templates with characters that have to be replaced or that split the path.
    for (const std::string &name : {std::string(130, 'n'), std::string("/The \"Red\" House")}) {
        folder.file("job-index", "group \"NameVariables\" { string job_name \"" + lex_esc_str(name) +
                                     "\" string finalize_path \"" + home / "out" +
                                     "\" string job_id \"17\" }");
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
        EXPECT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
        std::vector<std::string> written;
        for (const auto &file : std::filesystem::recursive_directory_iterator(home / "out"))
            if (file.is_regular_file())
                written.push_back(file.path());
        // Where the cut falls is left open. What counts is that four files are there and that each
        // still shows its page, in the name of the JPEG files and in the folder of the TIFF files.
        EXPECT_THAT(written, testing::UnorderedElementsAre(testing::EndsWith("-0001.jpg"),
                                                           testing::EndsWith("-0002.jpg"),
                                                           HasSubstr("/0001/"), HasSubstr("/0002/")));
        std::filesystem::remove_all(home / "out");
    }
}

// Jobs of the template "Number", which has nobody type a name.
TEST_F(finalize_job, a_number_is_a_name_too)
{
    make_pages(1);
    activate({"image"});
    build();
    // The name is an int here and not a string. It has to be shown as "17" in the queue and to be
    // used as text for the folder and the file.
    folder.file("job-index",
                "int job_name 17 string finalize_path \"" + home / "out" + "\" string job_id \"17\"");
    finalize_queue queue;
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    // The request is only a file until the queue reads it. The row is checked between this and the
    // wait, while the job is still listed.
    queue.update();
    ASSERT_THAT(queue.rows(), SizeIs(1));
    EXPECT_EQ(queue.rows()[0].job_name, "17");
    finalize_home_wait(queue);
    EXPECT_TRUE(exists("out/17/17-0001.jpg")) << logs();
}

// A folder is a path, whatever its name holds.
TEST_F(finalize_job, files_go_into_the_folder_that_was_chosen)
{
    make_pages(1);
    activate({"image", "pdfassemble"});
    build();
    // These hold an apostrophe, the colon, equals sign and comma of a mounted network share, and
    // characters that a shell or a name template would take for its own. Unlike the name of a job,
    // the folder must be used exactly as it is, and one JPEG and one PDF file are expected in it.
    for (const std::string name :
         {"Ann's scans", "smb-share:server=nas,share=Scans", "50 % #2 [a] <b> * ?"}) {
        folder.file("job-index",
                    "group \"NameVariables\" { string job_name \"Deeds\" string finalize_path \"" +
                        home / name + "\" string job_id \"17\" }");
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED) << name;
        EXPECT_EQ(finalize(), FINALIZE_STATUS_READY) << name << '\n' << logs();
        EXPECT_EQ(count(name + "/Deeds", ".jpg") + count(name + "/Deeds", ".pdf"), 2u) << name;
    }
}

// In a home that several share, whoever asks last.
TEST_F(finalize_job, what_waits_for_a_colleague_who_has_gone_can_be_asked_for_anew)
{
    make_pages(1);
    activate({"image"});
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    const std::string request = home / "finalize/17.finalize-new", user = g_get_user_name();
    std::string annas = read_text(request);
    // Turns the request into one of another user. The 2 stands for the quotes around the name,
    // which are searched for as well so that the same letters elsewhere do not match. Saved as
    // .finalize-job instead of .finalize-new, it looks like a job that her queue has already
    // taken.
    annas.replace(annas.find('"' + user + '"'), user.size() + 2, "\"anna\"");
    home.file("finalize/17.finalize-job", annas);
    std::filesystem::remove(request);
    {
        // As long as somebody holds the lock of Anna's queue, she counts as present: the call
        // reports the job as queued and leaves her request alone. After this block the lock is
        // free, and the next call replaces her request with one of our own.
        file_lock her_queue;
        ASSERT_EQ(her_queue.take(finalize_queue_lock("anna")), file_lock::LOCKED);
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
        EXPECT_FALSE(exists("finalize/17.finalize-new"));
    }
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    EXPECT_FALSE(exists("finalize/17.finalize-job"));
    EXPECT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
}

// While the user still reads a question.
TEST_F(finalize_job, a_job_that_somebody_has_deleted_is_not_finalized)
{
    make_pages(1);
    activate({"image"});
    build();
    std::filesystem::create_directories(home / "out/Deeds");
    // A file in the folder makes the program ask, since the last argument of the call below is
    // false. Without it there would be no question during which the job could vanish.
    home.file("out/Deeds/Deeds-0001.jpg", "");
    finalize_talk talk;
    // Serves for both questions, whatever their parameters are. It removes the job and then allows
    // everything, so the failure expected below can come only from the missing job and not from
    // the answer.
    const auto delete_it = [this](const auto &...) {
        return std::filesystem::remove(job()), ANSWER_OVERWRITE;
    };
    talk.directories_exist = delete_it;
    talk.files_exist = delete_it;
    finalize_talk_set(talk);
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_FAILED);
    EXPECT_FALSE(exists("finalize/17.finalize-new"));
}

// With the usual umask.
TEST_F(scanned_job, what_is_made_in_a_groups_folder_its_members_can_change)
{
    setenv("OMP_THREAD_LIMIT", "1", 1);
    // This umask takes the right to write from the group for every new file, so the finalizing has
    // to give it back by itself where the folder is shared.
    umask(022);
    scan(1);
    // The set-group-ID bit makes new files belong to the group of the folder. Folders and files
    // that are already there get the rights that a shared home would have, so that only what is
    // made later is tested.
    ASSERT_EQ(chmod(home.path().c_str(), 02775), 0);
    for (const auto &entry : std::filesystem::recursive_directory_iterator(home.path()))
        ASSERT_EQ(chmod(entry.path().c_str(), entry.is_directory() ? 02775 : 0664), 0);
    std::filesystem::create_directory(folder / "image-formats");
    for (const auto &[prefix, settings] :
         {std::pair("picture", "fileformat:png"), {"text", "fileformat:pdf_searchable+tess_text:on"}})
        ASSERT_EQ(custom_magick_save_format((folder / "image-formats/" + prefix + ".image-format").c_str(),
                                            {.settings = settings, .prefix = prefix}),
                  0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"picture", "text", "tif", "pdfassemble"});
    build();
    const auto before = std::filesystem::file_time_type::clock::now();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    // Looks at the whole home and not only at the output, since files in the queue, the logs and
    // the folder of the job have to be writable for the group, too. The time leaves out what the
    // scan had made.
    for (const auto &entry : std::filesystem::recursive_directory_iterator(home.path()))
        if (entry.is_regular_file() && entry.last_write_time() > before) {
            EXPECT_NE(entry.status().permissions() & std::filesystem::perms::group_write,
                      std::filesystem::perms::none)
                << entry.path();
        }
}

TEST_F(finalize_job, an_error_names_the_page_and_the_value_until_the_job_is_ready)
{
    make_pages(2);
    activate({"image"});
    build();
    std::vector<std::pair<std::string, bool>> told;
    finalize_queue_events events;
    events.message = [&](const char *text, bool is_error) { told.emplace_back(text, is_error); };
    bool is_settled = false;
    events.settled = [&] { is_settled = true; };
    finalize_queue queue(events);
    // The same queue object is used for each run, so the messages add up in told: one after the
    // first failure, two after the second, three after the third, and still three when the job
    // succeeds.
    const auto run = [&] {
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
        queue.update();
        finalize_home_wait(queue);
    };
    std::filesystem::rename(home / "c/images/0000/0002", home / "away");
    run();
    ASSERT_THAT(told, SizeIs(1));
    EXPECT_TRUE(told[0].second);
    EXPECT_THAT(told[0].first,
                testing::AllOf(HasSubstr("Deeds: "), HasSubstr("Page 2: "), HasSubstr("0000/0002")));
    std::filesystem::rename(home / "away", home / "c/images/0000/0002");

    // The appended function makes a path that cannot be created, with a quote in it. The message
    // has to show the value between > and < as it is, without the backslash. The next build()
    // writes the script anew, so this function is gone in the runs that follow.
    folder.file("num-script",
                read_text(folder / "num-script") +
                    "function __func_check_limits__ { create_path(image_full_path, 0, \"/a\\\"b\"); }");
    run();
    ASSERT_THAT(told, SizeIs(2));
    EXPECT_THAT(told[1].first, testing::AllOf(HasSubstr("Page 1: "), HasSubstr(">/a\"b<")));
    // The first page can still have this name, so it is the second one that fails and that the
    // message has to name.
    format("image").name = "always-the-same";
    build();
    run();
    ASSERT_THAT(told, SizeIs(3));
    EXPECT_THAT(told[2].first, testing::AllOf(HasSubstr("Page 2: "), HasSubstr("always-the-same.jpg")));
    // Three failed runs must not have reported the job as settled. That comes only with the run
    // that succeeds.
    EXPECT_FALSE(is_settled);
    format("image").name = "%04d(page_number)";
    build();
    run();
    EXPECT_THAT(told, SizeIs(3));
    EXPECT_TRUE(is_settled);
}

TEST_F(finalize_job, only_marked_pages_keep_their_numbers_where_that_is_asked_for)
{
    // Three pages, of which the second is marked. The "normal" call keeps its number and makes
    // Deeds-0002.jpg. The other call counts the marked pages alone and makes Deeds-0001.jpg, and
    // because it empties the folder first, one file is left again.
    make_pages(3, 2);
    activate({"image"});
    build();
    ASSERT_EQ(clv_finalize_marked_images_normal(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    EXPECT_TRUE(exists("out/Deeds/Deeds-0002.jpg"));
    EXPECT_EQ(count("out/Deeds", ".jpg"), 1u);

    ASSERT_EQ(clv_finalize_marked_images(job().c_str(), 0, true),
              FINALIZE_JOB_QUEUED); // empties the directory
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    EXPECT_TRUE(exists("out/Deeds/Deeds-0001.jpg"));
    EXPECT_EQ(count("out/Deeds", ".jpg"), 1u);
}

TEST_F(finalize_job, where_there_is_no_page_to_finalize_the_user_is_told_and_all_stays)
{
    activate({"image"});
    build();
    global_prop.no_ask = true;
    std::vector<std::string> told;
    // Every refusal has to reach the user as a message, although no_ask is set. Five calls fail
    // below, so five messages are expected.
    user_talk_set({.message = [&](const char *text) { told.emplace_back(text); }, .ask = {}});
    make_pages(2);
    EXPECT_EQ(clv_finalize_marked_images(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    EXPECT_EQ(clv_finalize_marked_images_normal(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    make_pages(0);
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    EXPECT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_FAILED);
    // An entry with nothing but a placeholder is no page that could be finalized, so the deletion
    // is refused just as for an empty list.
    add_page(*file_list_open((home / "c/file-list").c_str()), id_of(1), PLACEHOLDER_PRESENT);
    EXPECT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_FAILED);
    EXPECT_THAT(told, SizeIs(5));

    // The marks went while the job waited.
    make_pages(2, 1);
    // The marks are looked at again when the job is worked off. The request was good when it was
    // made, but without a marked page it must end as an error and neither finalize all pages nor
    // delete anything.
    ASSERT_EQ(clv_finalize_marked_images(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    make_pages(2);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("There is no page to finalize"));
    EXPECT_TRUE(exists("c/images/0000/0002") && exists("17.kvn-job"));
}

// Also where the job itself makes no image files, or others of the same name.
TEST_F(finalize_job, each_page_has_its_own_name_for_the_batch_file)
{
    make_pages(2);
    // The batch file gets the picture of the page as its first argument and the name to write as
    // its second. Copying one to the other shows that there are two different names, even when the
    // only format makes a single document of both pages.
    home.file("batch", "cp \"$1\" \"$2\"\n");
    folder.file("kvn-finalize", "group \"Finalize\" { string FinalizeBatch \"" + home / "batch" + "\" }");
    std::filesystem::create_directory(folder / "image-formats");
    // The file is called jpeg, but the prefix is custom, and the prefix is what activate() and
    // format() know a format by.
    ASSERT_EQ(custom_magick_save_format((folder / "image-formats/jpeg.image-format").c_str(),
                                        {.settings = "fileformat:jpeg", .prefix = "custom"}),
              0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    for (const char *format : {"pdfassemble", "custom"}) {
        activate({format});
        build();
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
        ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
        EXPECT_EQ(count("out/Deeds", ".jpg"), 2u) << format;
    }
    // When the batch file fails, what it printed has to stand in the log, since the exit code
    // alone tells the user nothing.
    home.file("batch", "echo no stamp; exit 1\n");
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr(" batch file: no stamp >"));
}

// It may send the pages somewhere, and leave none.
TEST_F(finalize_job, a_batch_file_gets_each_page_once_also_when_the_job_goes_on_later)
{
    make_pages(3);
    activate({"image"});
    home.file("batch", "rm \"$2\"; echo >>" + home / "runs" + "; [ $(wc -l <" + home / "runs" + ") != 3 ]\n");
    folder.file("kvn-finalize", "group \"Finalize\" { string FinalizeBatch \"" + home / "batch" + "\" }");
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    // Takes the steps of the queue by hand, so that the same job file can be executed twice. The
    // marker has to change before the job file is created from it.
    ASSERT_EQ(finalize_marker_change("17", MARKER_NEW, MARKER_JOB), 0);
    ASSERT_EQ(finalize_create_job_file("17"), 0) << logs();
    EXPECT_EQ(finalize_exec_job_file("17").code, FINALIZE_ERR_EXECUTE) << logs();
    EXPECT_EQ(finalize_exec_job_file("17").code, 0) << logs();
    // Each line is one byte: three pages and one repetition make 4. If the pages that had
    // succeeded were sent again, there would be 6.
    EXPECT_EQ(read_text(home / "runs").size(), 4u) << "the one that failed had to come again";
}

TEST_F(finalize_job, a_job_is_deleted_when_its_files_are_there)
{
    make_pages(2);
    activate({"image"});
    build();
    global_prop.no_ask = true;
    // With one picture missing the finished files cannot be complete, so the deletion that was to
    // follow must not happen: the other page and the job itself have to be there still.
    std::filesystem::remove(home / "c/images/0000/0002");
    ASSERT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("missing src image"));
    EXPECT_TRUE(exists("c/images/0000/0001") && exists("17.kvn-job"));

    make_pages(2);
    ASSERT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_FINALIZED_DELETED)
        << logs() << read_text(home / "tmp/17/log/exec.log");
    EXPECT_EQ(count("out/Deeds", ".jpg"), 2u);
    // The folder of the pages and the job file go, but the log lies under tmp and stays, so that
    // it can be read after the job has gone.
    EXPECT_FALSE(exists("c") || exists("17.kvn-job"));
    EXPECT_TRUE(exists("tmp/17/log/exec.log"));
}

TEST_F(shared_job, pages_that_come_while_their_job_is_deleted_stay_with_it)
{
    // The new page is not among the finished files, so deleting the job would lose it. The files
    // are made, but the job ends with an error and keeps both pages.
    EXPECT_EQ(delete_while([this] { return add_page(); }), FINALIZE_STATUS_ERROR)
        << "it tells that the job is still there";
    EXPECT_TRUE(exists("c/images/0000/0001") && exists("c/images/0000/0002") && exists("17.kvn-job"));

    // The page comes before the queue has started on the request this time, not while it is worked
    // off. The deletion has to compare the job with its state when it was asked for, and must give
    // up.
    ASSERT_EQ(clv_delete_job2(job().c_str()), FINALIZE_JOB_QUEUED);
    EXPECT_TRUE(add_page()) << "the queue has other jobs before this one";
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_TRUE(exists("c/images/0000/0003"));

    std::filesystem::remove_all(home / "out");
    // Nothing changes this time, and the batch file does not wait, because "changed" still exists
    // from the first part. With all three pages finished the job may go, and the handle of the
    // other program must then refuse a new page instead of writing it into nowhere.
    ASSERT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_FINALIZED_DELETED) << logs();
    EXPECT_EQ(count("out/Deeds", ".jpg"), 3u);
    EXPECT_FALSE(add_page()) << "nobody would find it";
    EXPECT_FALSE(exists("c"));
}

TEST_F(shared_job, what_earlier_runs_have_made_stays_when_others_change_the_job_meanwhile)
{
    // Lets the batch file of the first finalizing run through without waiting.
    home.file("changed", "");
    // The first round finalizes two pages and leaves two files. The second round only cuts the job
    // down to one page, so that the file of the former second page would be due to go with the
    // next finalizing. The store is opened again each time, since the list it had open was
    // removed.
    for (const int pages : {2, 1}) {
        std::filesystem::remove(home / "c/file-list");
        make_pages(pages);
        other = img_store_open(home / "c").store;
        if (pages == 2) {
            ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
            ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
        }
    }
    // The page that is added meanwhile makes this run fail, and a failed run must not have cleared
    // away what the earlier one made. Both files are still expected.
    EXPECT_EQ(delete_while([this] { return add_page(); }), FINALIZE_STATUS_ERROR);
    EXPECT_EQ(count("out/Deeds", ".jpg"), 2u) << logs();
}

TEST_F(shared_job, pages_that_come_while_its_deletion_is_asked_for_keep_it)
{
    // The page is added while the question is on the screen and the answer is yes. That yes was
    // given for fewer pages than there are now, so the deletion is refused and nothing is queued.
    user_talk_set({.message = [this](const char *text) { said = text; },
                   .ask = [this](const char *, bool) { return add_page(); }});
    EXPECT_EQ(clv_delete_job(job().c_str()), FINALIZE_JOB_FAILED);
    EXPECT_THAT(said, HasSubstr("not deleted"));
    EXPECT_FALSE(exists("finalize/17.finalize-new"));

    // Stands for the row that a user sees in a list. A page comes after it was read, so a deletion
    // with this row fails, while one with a fresh row succeeds. That row counts 3 images: the
    // first page, the one added during the question, and this one.
    const job_row listed = job_row_read(job(), 0);
    EXPECT_TRUE(add_page());
    EXPECT_EQ(clv_delete_job2(job().c_str(), &listed), FINALIZE_JOB_FAILED);
    const job_row now = job_row_read(job(), 0);
    EXPECT_EQ(now.images, 3);
    EXPECT_EQ(clv_delete_job2(job().c_str(), &now), FINALIZE_JOB_QUEUED);
}

TEST_F(shared_job, no_finished_file_shows_a_page_that_came_later)
{
    // Pages from make_pages are 30 pixels wide and those from add_page 40, so the widths of the
    // finished files tell which pages have got into them.
    constexpr int OLD = 30, NEW = 40; // their widths
    make_pages(3);
    other = img_store_open(home / "c").store;
    const auto widths = [this] {
        std::set<int> all;
        for (const auto &file : std::filesystem::directory_iterator(home / "out/Deeds"))
            all.insert(clv_img_check_get_wh(file.path().c_str()).width);
        return all;
    };
    // Empties the output first, so that widths() sees the files of this run and not those of an
    // earlier one.
    const auto finalize_beside = [this](const std::function<bool()> &change) {
        std::filesystem::remove_all(home / "out");
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
        return finalize_while(change);
    };
    const auto move = [this] { return img_mng_move(other, {1}, 3, false) == 0; };
    // The new page and the move change the numbers of pages while they are read. The files must
    // still show the pages as they were at the request, so no width of 40 may appear.
    EXPECT_EQ(finalize_beside([&] { return add_page() && move(); }), FINALIZE_STATUS_READY) << logs();
    EXPECT_EQ(widths(), std::set{OLD}) << "as it was when it was asked for";
    // Here a page that was asked for is gone, and another one may have taken its number. The job
    // cannot be finished as it was asked for and must not take the new page instead.
    EXPECT_EQ(finalize_beside([this] { return img_mng_del(other, 3) == 0 && add_page(); }),
              FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("it was deleted or replaced meanwhile"));
    const auto draw = [this](const char *tools) { return img_page_set_mask(*other, 2, 0, tools) == 0; };
    // Something drawn on a page during the run also makes it fail, as the finished file would lack
    // it. The empty drawing afterwards takes it away again, so the last run can succeed.
    EXPECT_EQ(finalize_beside([&] { return draw("tool fill x=1 y=1 w=9 h=9 color=#000000;"); }),
              FINALIZE_STATUS_ERROR);
    EXPECT_TRUE(draw(""));
    EXPECT_EQ(finalize_beside([] { return true; }), FINALIZE_STATUS_READY) << logs();
    EXPECT_EQ(widths(), (std::set{OLD, NEW}));
    // Three pages, one added, one deleted and one added again make four.
    EXPECT_EQ(count("out/Deeds", ".jpg"), 4u);
}

TEST_F(shared_job, what_is_typed_while_its_job_is_deleted_stays_with_it)
{
    // Sets the first text of page 1, which is read back as user_name, through the handle of the
    // other program.
    const auto type = [this](const char *text) { return img_page_set_texts(*other, 1, {text, "", ""}) == 0; };
    // Typing adds no page, so a comparison of the page count alone would miss it and the text
    // would be lost with the job. It is tried while the files are made and, below, while the
    // request waits.
    EXPECT_EQ(delete_while([&] { return type("Omega"); }), FINALIZE_STATUS_ERROR);
    EXPECT_EQ(img_page_get_texts(*other, 1).user_name, "Omega");
    ASSERT_EQ(clv_delete_job2(job().c_str()), FINALIZE_JOB_QUEUED);
    EXPECT_TRUE(type("Psi"));
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);

    std::filesystem::remove_all(home / "out");
    ASSERT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_FINALIZED_DELETED) << logs();
    // After the deletion the call has to report a failure and must not bring the folder of the job
    // back.
    EXPECT_FALSE(type("Alpha")) << "who types is told";
    EXPECT_FALSE(exists("c"));
}

TEST_F(finalize_job, no_page_is_finalized_before_its_bar_codes_are_read)
{
    make_pages(2);
    activate({"image"});
    build();
    // Enters page 2 as one whose zones are unread and leaves the file beside it that says so. It
    // is used a second time after the reading below has removed that file.
    const auto scan_one = [this] {
        add_page(*file_list_open((home / "c/file-list").c_str()), id_of(2), IMAGE_PRESENT | ZONES_UNREAD);
        home.file("c/info/0000/0002.vr", "group \"AfterScan\" { int Since 1 }");
    };
    scan_one();
    std::string told;
    user_talk_set({.message = [&told](const char *text) { told = text; }, .ask = {}});
    // Nobody has set a function that reads the zones, so the request cannot help itself and has to
    // be refused, with the number of such pages in the message.
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    EXPECT_THAT(told, HasSubstr("still to be read (1)"));

    finalize_talk talk;
    // Stands for a successful reading: the file that marks the page as unread goes, and the empty
    // text means that there was no error.
    talk.read_zones = [this](const std::string &capture) {
        std::filesystem::remove(capture + "/info/0000/0002.vr");
        return "";
    };
    finalize_talk_set(talk);
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    // The check at the request has passed, so the one during the run has to notice this page.
    scan_one(); // while the job waits for its turn
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("not read yet"));
}

TEST_F(finalize_job, no_page_is_finalized_without_what_covers_it_unless_somebody_wants_that)
{
    make_pages(4, 2);
    activate({"image"});
    build();
    // Writes what is drawn on a page into the file beside its info. An empty mask takes the
    // drawing away again, which the test uses to go back to a page without one.
    const auto draw = [this](int page, const std::string &mask) {
        home.file("c/info/" + id_of(page) + ".vr",
                  "group \"RedoList\" { group \"00\" { string masking \"" + mask + "\" } }");
    };
    // The tool on page 1 reads a bar code and covers nothing, so that page must not be named.
    // Pages 3 and 4 are covered in part, and the message puts them together as 3-4.
    draw(1, "size fit=2 w=30 h=20;tool barcode variable=barcode_1 x=1 y=1 w=9 h=9;");
    for (const int page : {3, 4})
        draw(page, "size fit=2 w=30 h=20;tool fill x=1 y=1 w=9 h=9 color=#000000;");
    std::string told;
    user_talk_set({.message = [&told](const char *text) { told = text; }, .ask = {}});
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    EXPECT_THAT(told, HasSubstr(" 3-4.")) << "nobody can be asked";

    // The variables answer, applies and goes_on steer the functions below, so the following parts
    // of the test change only these and make the same request again.
    finalize_answer answer = ANSWER_CANCEL;
    std::string question;
    bool applies = false;
    finalize_talk talk;
    talk.pages_drawn = [&](const std::string &text) {
        question = text;
        return answer;
    };
    // Returns an empty text for success and otherwise the reason, which has to reach the user.
    // Only when it is to succeed does it remove the drawings, as applying them would.
    talk.apply_drawing = [&](const std::string &, const std::vector<int> &slots) {
        for (const int slot : slots)
            if (applies)
                draw(slot, "");
        return applies ? "" : "no room";
    };
    finalize_talk_set(talk);
    bool goes_on = false;
    // Runs the search for drawings in place of a waiting window. With goes_on false the stop is
    // requested before the search begins and false is returned, as when the user gives up, and
    // then no question may follow.
    user_talk_set({.message = [&told](const char *text) { told = text; },
                   .ask = {},
                   .wait =
                       [&](const std::function<void(const std::stop_token &)> &look) {
                           std::stop_source stop;
                           if (!goes_on)
                               stop.request_stop();
                           look(stop.get_token());
                           return goes_on;
                       }});
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED) << "Escape ends the search";
    EXPECT_EQ(question, "");
    goes_on = true;
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    EXPECT_THAT(question, HasSubstr(" 3-4"));
    answer = ANSWER_APPLY;
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    EXPECT_THAT(told, HasSubstr(" 3-4.")) << "it could not be applied";
    EXPECT_THAT(told, HasSubstr("no room"));
    // Neither a run without questions nor one whose messages are kept for another program can ask
    // anybody. Both must refuse and name the pages, and must not go on without the drawing.
    global_prop.no_ask = true;
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    global_prop.no_ask = false;
    {
        const user_messages_kept of_another_program;
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
        EXPECT_THAT(of_another_program.texts, testing::ElementsAre(HasSubstr(" 3-4.")));
    }
    // Now the drawings of pages 3 and 4 are really removed by applying them, so the request can be
    // queued.
    applies = true;
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    finalize();
    // Only page 2 is marked, so a drawing on page 3 does not matter for a request of the marked
    // pages, and nothing may be asked.
    draw(3, "tool vsplit x=9;");
    question.clear();
    EXPECT_EQ(clv_finalize_marked_images(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(question, "") << "that page is not marked";
    finalize();
    // The user agrees to finalize page 3 without its drawing, and the job becomes ready. That
    // consent holds for the pages in the question: in the next run page 4 is drawn on after the
    // request, and the job ends with an error.
    answer = ANSWER_LEAVE_OUT;
    applies = false;
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_READY);
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    draw(4, "tool fill x=1 y=1 w=9 h=9 color=#000000;"); // of which nobody was asked
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    draw(4, "");

    // The text breaks off in the middle, so what was drawn cannot be known. The page has to be
    // treated as one with a drawing that cannot be applied, not as one without any.
    home.file("c/info/" + id_of(3) + ".vr",
              "group \"RedoList\" { group \"00\" { string masking \"to"); // the disk has spoilt it
    answer = ANSWER_CANCEL;
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_FAILED);
    EXPECT_THAT(question, HasSubstr("cannot be applied: 3"));
    draw(3, "");
    // The answer is still Cancel, so being queued shows that no question came up any more.
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    draw(4, "tool fill x=1 y=1 w=9 h=9 color=#000000;"); // a colleague, while the job waits for its turn
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("drawn on it meanwhile"));
}

TEST_F(finalize_job, a_job_that_makes_nothing_says_so_and_keeps_its_pages)
{
    make_pages(2);
    // Without an output format a run must not count as a success. This matters most for a request
    // that deletes the job afterwards, because its pages would go with nothing made of them.
    activate({});
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("the job has no output format"));
    global_prop.no_ask = true;
    ASSERT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("the job makes no files"));
    EXPECT_TRUE(exists("c/images/0000/0002") && exists("17.kvn-job"));

    // A trace log is made from the names of files, but holds no page. It must not be enough to let
    // the job be deleted.
    trace.on = true; // of files that are not there
    build();
    ASSERT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_TRUE(exists("c/images/0000/0002") && exists("17.kvn-job"));
    trace.on = false;

    std::filesystem::create_directory(folder / "image-formats"); // for texts, of which none is chosen
    // The format exists and is active, but makes neither pictures nor texts, so it does not count
    // as output either.
    ASSERT_EQ(custom_magick_save_format((folder / "image-formats/none.image-format").c_str(),
                                        {.settings = "fileformat:none", .prefix = "none"}),
              0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"none"});
    build();
    ASSERT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_TRUE(exists("c/images/0000/0002") && exists("17.kvn-job"));
}

// "Merge" could only fail.
TEST_F(finalize_job, files_can_be_added_only_where_those_of_a_custom_format_have_other_names)
{
    make_pages(1);
    std::filesystem::create_directory(folder / "image-formats");
    ASSERT_EQ(custom_magick_save_format((folder / "image-formats/picture.image-format").c_str(),
                                        {.settings = "fileformat:png", .prefix = "picture"}),
              0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"picture"});
    build();
    std::filesystem::create_directories(home / "out/Deeds");
    // The job has one page and makes Deeds-0001.png. A file called Deeds-0007.png does not meet
    // it, so merging is offered. In the second round Deeds-0001.png is there as well, and it is
    // not.
    for (const bool is_free : {true, false}) {
        home.file(is_free ? "out/Deeds/Deeds-0007.png" : "out/Deeds/Deeds-0001.png", "of somebody");
        // Empty means that the question never came, which would differ from both expected values
        // and fail the test.
        std::optional<bool> offered;
        finalize_talk talk;
        talk.directories_exist = [&](const std::vector<std::string> &, const std::vector<std::string> &,
                                     bool can_merge) {
            offered = can_merge;
            return ANSWER_CANCEL;
        };
        finalize_talk_set(talk);
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_FAILED);
        EXPECT_EQ(offered, is_free);
    }
}

TEST_F(finalize_job, files_that_another_job_wrote_while_this_one_waited_stay)
{
    make_pages(2);
    activate({"image"});
    build();
    global_prop.no_ask = true;
    // Takes both ways to ask: first a request that writes over files and deletes the job, then one
    // that empties the folder and keeps the job.
    for (bool empties : {false, true}) {
        std::filesystem::create_directories(home / "out/Deeds");
        const std::string old = home.file("out/Deeds/Deeds-0001.jpg", "there before"); // to be written over
        finalize_job_request before;
        before.job_name = "Deeds";
        // Emptying takes only files that a job of this name has made, so the old file needs a mark
        // for the second round. Writing over it in the first round was allowed by no_ask.
        if (empties)
            finalize_mark(old, before);
        ASSERT_EQ(empties ? clv_finalize_job(job().c_str(), 0, true)
                          : clv_finalize_delete_job(job().c_str(), 0),
                  FINALIZE_JOB_QUEUED);
        g_usleep(10'000); // files know the time to some milliseconds
        const std::string others = "out/Deeds/Deeds-0002.jpg";
        // Page 2 of this job needs that name, but the file was not there when the request was
        // made, so neither permission covers it. It has to keep its content, and the pages of this
        // job have to stay.
        home.file(others, "of another job");
        EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
        EXPECT_THAT(logs(), HasSubstr("exist since the job was asked for"));
        EXPECT_EQ(read_text(home / others), "of another job");
        EXPECT_TRUE(exists("c/images/0000/0002"));
        std::filesystem::remove_all(home / "out/Deeds");
    }
    // The same request without a foreign file succeeds, so the errors above came from that file
    // alone.
    ASSERT_EQ(clv_finalize_delete_job(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_FINALIZED_DELETED);
    EXPECT_EQ(count("out/Deeds", ".jpg"), 2u);
}

// "Delete" at Finalize, for jobs whose folders lie in one another.
TEST_F(finalize_job, only_what_earlier_jobs_of_the_same_name_have_made_is_deleted)
{
    activate({"image"});
    // Gives the job a name and a number of pages and finalizes it with the request that deletes
    // earlier files. The file list is removed first, so the pages do not add up from call to call.
    const auto finalize_as = [&](const std::string &name, int pages, int status = FINALIZE_STATUS_READY) {
        std::filesystem::remove(home / "c/file-list");
        make_pages(pages);
        folder.file("job-index", "group \"NameVariables\" { string job_name \"" + name +
                                     "\" string finalize_path \"" + home / "out" + "\" }");
        build();
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
        EXPECT_EQ(finalize(), status) << logs();
    };
    finalize_as("Akte 12", 3);
    std::filesystem::create_directory(home / "out/Akte 12/for the court");
    // The option -a keeps the time and the attributes, so the copy looks like a file that the job
    // has made. It lies in a folder that somebody else added, and must stay there.
    process_run({"cp", "-a", home / "out/Akte 12/Akte 12-0001.jpg", home / "out/Akte 12/for the court"});
    // The folder of this job lies inside that of "Akte 12", whose next run must not clear it away.
    finalize_as("Akte 12/2024", 2);
    home.file("out/Akte 12/notes.txt", "of a colleague");
    const std::string corrected = home.file("out/Akte 12/Akte 12-0003.jpg", "by a colleague");
    // The new time makes sure that the file differs from what the job wrote, even on a disk that
    // stores times coarsely.
    std::filesystem::last_write_time(corrected,
                                     std::filesystem::file_time_type::clock::now() + std::chrono::seconds(2));

    // Goes from three pages to one. The file of page 2 is unchanged and goes, while page 3 was
    // corrected by a colleague and stays, like the notes, the copy and the files of the job
    // inside.
    finalize_as("Akte 12", 1);
    EXPECT_FALSE(exists("out/Akte 12/Akte 12-0002.jpg"));
    EXPECT_TRUE(exists("out/Akte 12/Akte 12-0001.jpg") && exists("out/Akte 12/notes.txt"));
    EXPECT_EQ(count("out/Akte 12/for the court", ".jpg"), 1u);
    EXPECT_EQ(read_text(corrected), "by a colleague");
    EXPECT_EQ(count("out/Akte 12/2024/Akte 12", ".jpg") + count("out/Akte 12/2024", ".jpg"), 2u);
    // With three pages again the job needs the name of the corrected file. It may not write over
    // it, so it fails and leaves it as it is.
    finalize_as("Akte 12", 3, FINALIZE_STATUS_ERROR); // the corrected one is in the way
    EXPECT_THAT(logs(), HasSubstr("somebody else has made or changed it"));
    EXPECT_EQ(read_text(corrected), "by a colleague");

    // A name of nothing but a slash must not make the folder of all jobs the folder of this one,
    // because emptying that would take the files of the others.
    finalize_as("/", 1); // never the folder of all
    EXPECT_EQ(count("out", ".jpg"), 0u);
    EXPECT_TRUE(exists("out/Akte 12/Akte 12-0001.jpg"));
}

// Also on a disk that keeps no marks.
TEST_F(finalize_job, what_is_to_be_deleted_goes_only_when_the_new_files_are_there)
{
    activate({"image", "tesseract"});
    // Takes the place of the real program: it copies its input to the PDF name, but only while the
    // file "well" exists. So the test can make the recognition fail after the pictures have been
    // made.
    home.file("tesseract", "#!/bin/sh\n[ -e " + home / "well" + " ] && cp \"$1\" \"$2.pdf\"\n");
    std::filesystem::permissions(home / "tesseract", std::filesystem::perms::all);
    setenv("PATH", (home.path() + ":" + getenv("PATH")).c_str(), 1);
    build();
    // The second round switches the marks on files off, so who made a file has to be known in
    // another way. Both rounds must end the same.
    for (const bool has_marks : {true, false}) {
        keeps_no_marks = !has_marks;
        std::filesystem::remove_all(home / "out");
        const auto finalize_pages = [&](int pages, int status) {
            std::filesystem::remove(home / "c/file-list");
            make_pages(pages);
            EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
            EXPECT_EQ(finalize(), status) << logs();
        };
        home.file("well", "");
        // Three pages make three files of each kind. The run with one page then fails and must
        // leave all six, and only the one that succeeds cuts them down to one of each kind.
        finalize_pages(3, FINALIZE_STATUS_READY);
        std::filesystem::remove(home / "well");
        finalize_pages(1, FINALIZE_STATUS_ERROR);
        EXPECT_EQ(count("out/Deeds", ".jpg"), 3u) << has_marks;
        EXPECT_EQ(count("out/Deeds", ".pdf"), 3u) << has_marks;
        home.file("well", "");
        finalize_pages(1, FINALIZE_STATUS_READY);
        EXPECT_EQ(count("out/Deeds", ".jpg"), 1u) << has_marks;
        EXPECT_EQ(count("out/Deeds", ".pdf"), 1u) << has_marks;
    }
    // The switch is not part of the fixture that is set up anew, so it is set back here for the
    // tests that follow.
    keeps_no_marks = false;
}

// Its pages may be gone.
TEST_F(finalize_job, what_another_job_has_made_is_never_written_over)
{
    make_pages(2);
    activate({"image"});
    build();
    finalize_job_request another;
    another.job_name = "Wills";
    std::filesystem::create_directories(home / "out/Deeds");
    for (const bool without_marks : {false, true}) {
        keeps_no_marks = without_marks;
        const std::string in_the_way = home.file("out/Deeds/Deeds-0002.jpg", "of Wills");
        finalize_mark(in_the_way, another);
        // Neither permission is enough for a file of another job: not the emptying of the folder,
        // nor no_ask, which would let the job write over files without a question.
        for (bool empties : {false, true}) {
            global_prop.no_ask = !empties;
            ASSERT_EQ(clv_finalize_job(job().c_str(), 0, empties), FINALIZE_JOB_QUEUED);
            EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
            EXPECT_THAT(logs(), HasSubstr("The job >Wills< has made the file")) << without_marks;
            EXPECT_EQ(read_text(in_the_way), "of Wills");
        }
        std::filesystem::remove(in_the_way);
        // Where a file can carry its mark itself, no list is written. Only without marks does the
        // note of who made what go to finalize/finished.
        EXPECT_EQ(exists("finalize/finished"), without_marks);
    }
    keeps_no_marks = false;

    const std::string secret = home.file("out/Deeds/secret", "");
    std::filesystem::permissions(secret, std::filesystem::perms::none);
    // The others may enter the home now, so the changed user below is stopped by the rights of the
    // file and not by those of the folder above it.
    std::filesystem::permissions(home.path(), std::filesystem::perms(0755));
    const uid_t me = geteuid();
    // Root can read a file without any rights, so a test run as root changes to another user for
    // this one call. For everybody else the first condition is already true. A file whose maker
    // cannot be read has to count as that of another job, and the user is set back right after.
    ASSERT_TRUE(me != 0 || seteuid(65534) == 0);
    EXPECT_EQ(finalize_maker_of(secret, another), MAKER_ANOTHER);
    ASSERT_EQ(seteuid(me), 0);
}

// Nobody was asked whether they may go, and its pages may be gone, too.
TEST_F(finalize_job, what_another_job_of_the_same_name_has_made_is_not_written_over_unasked)
{
    make_pages(1);
    activate({"image"});
    build();
    global_prop.no_ask = true;
    // The first run makes the file and the second may replace it, since it is the job's own. After
    // the second a namesake takes the file over, so the third run must fail although the name is
    // the same.
    for (const int status : {FINALIZE_STATUS_READY, FINALIZE_STATUS_READY, FINALIZE_STATUS_ERROR}) {
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
        ASSERT_EQ(finalize(), status) << logs();
        finalize_job_request namesake;
        namesake.job_name = "Deeds";
        // "second" is created at the end of the first round, so this is false then and true from
        // the second round on.
        if (exists("second"))
            finalize_mark(home.file("out/Deeds/Deeds-0001.jpg", "of the other"), namesake);
        home.file("second", "");
    }
    EXPECT_EQ(read_text(home / "out/Deeds/Deeds-0001.jpg"), "of the other");
}

// Its pages may have been changed, or deleted, since it was copied.
TEST_F(finalize_job, a_copy_of_a_job_does_not_replace_what_that_has_made)
{
    make_pages(1);
    activate({"image"});
    build();
    global_prop.no_ask = true;
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    finalize_queue().clear();

    KVN_ENV.path_drx_jobs = home.path();
    home.file("c/job/job-info", "");
    job_place copy;
    // Takes the job out and in again, as on a stick. The copy has the name and the output folder
    // of the original, so it would make the very same files.
    ASSERT_EQ(job_export({"17", job(), home / "c"}, home / "stick"), "");
    ASSERT_EQ(job_import(home / "stick/17", home / "copies", copy), "");
    ASSERT_EQ(clv_finalize_job(copy.pointer.c_str(), 0, false), FINALIZE_JOB_QUEUED);
    // The mark has to tell the two jobs apart by more than their name. The copy finds files that
    // the original made and must stop, even though no_ask is set.
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR) << read_text(copy.capture + "/log/exec.log");
}

// Pages have left the job, and it has got another name.
TEST_F(finalize_job, a_job_replaces_its_own_files_and_leaves_none_of_pages_that_have_gone)
{
    activate({"image"});
    // The files are named by their number alone and go into a fixed folder, so the new name of the
    // job does not change where they lie. Deeds makes 0001 to 0003, and as Wills the same job
    // replaces the first two and removes the third.
    format("image").name = "%04d(page_number)";
    paths.text[JOB_IMAGE_PATH] = home / "out/In";
    global_prop.no_ask = true;
    for (const auto &[name, pages] : {std::pair("Deeds", 3), {"Wills", 2}}) {
        std::filesystem::remove(home / "c/file-list");
        make_pages(pages);
        folder.file("job-index", "group \"NameVariables\" { string job_name \"" + std::string(name) + "\" }");
        build();
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
        ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
        EXPECT_EQ(count("out/In", ".jpg"), static_cast<size_t>(pages)) << name;
    }
}

// Who may write over files has not said that others go, too.
TEST_F(finalize_job, a_page_that_a_job_of_the_same_name_has_made_since_does_not_go_with_ours)
{
    activate({"image"});
    build();
    finalize_talk talk;
    // This is asked in the second round, when the folder has files. The answer allows writing over
    // files, which is less than allowing the folder to be emptied.
    talk.directories_exist = [](const std::vector<std::string> &, const std::vector<std::string> &, bool) {
        return ANSWER_OVERWRITE;
    };
    finalize_talk_set(talk);
    for (const int pages : {4, 2}) {
        std::filesystem::remove(home / "c/file-list");
        make_pages(pages);
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
        ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
        finalize_job_request namesake;
        namesake.job_name = "Deeds";
        // Page 3 now belongs to a namesake, while page 4 is still ours. The run with two pages
        // makes neither of them, so it removes its own Deeds-0004.jpg and has to leave
        // Deeds-0003.jpg.
        if (pages == 4)
            finalize_mark(home.file("out/Deeds/Deeds-0003.jpg", "of the other"), namesake);
    }
    EXPECT_EQ(read_text(home / "out/Deeds/Deeds-0003.jpg"), "of the other");
    EXPECT_FALSE(exists("out/Deeds/Deeds-0004.jpg"));
}

TEST_F(finalize_job, checksum_files_go_with_the_pictures_that_they_are_true_of)
{
    std::filesystem::create_directory(folder / "image-formats");
    ASSERT_EQ(custom_magick_save_format(
                  (folder / "image-formats/picture.image-format").c_str(),
                  {.settings = "fileformat:png+checksum:sha256+checksum_file:on", .prefix = "picture"}),
              0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"picture"});
    build();
    global_prop.no_ask = true;
    // The second round has one page less. Its checksum file has to go together with the picture,
    // or a check of the folder would complain about a file that is missing.
    for (const size_t pages : {3, 2}) {
        std::filesystem::remove(home / "c/file-list");
        make_pages(static_cast<int>(pages));
        ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
        ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
        EXPECT_EQ(count("out/Deeds", ".png"), pages);
        EXPECT_EQ(count("out/Deeds", ".sha256"), pages);
        for (size_t page = 1; page <= pages; ++page)
            EXPECT_TRUE(process_run({"sha256sum", "-c", clv_strdup_printf("Deeds-%04zu.png.sha256", page)},
                                    {home / "out/Deeds", home / "said"})
                            .ok())
                << read_text(home / "said");
    }
}

TEST_F(finalize_job, texts_know_pages_that_get_no_file_of_their_own)
{
    std::filesystem::create_directory(folder / "image-formats");
    // The first format makes only a list of names, the second one document of all pages with a
    // text file for each. In the text the values are called by the prefix of the format, so
    // deed_checksum is that of the document.
    const std::map<std::string, std::string> formats = {
        {"list", "fileformat:none+trace_log:on"}, // of the pages as other formats call them
        {"deed", "fileformat:tiff+multi_page:yes+checksum:md5+text_file:on+"
                 "text_file_entry:%s(deed_checksum_algorithm) %s(deed_checksum)"}};
    for (const auto &[name, settings] : formats)
        ASSERT_EQ(custom_magick_save_format((folder / ("image-formats/" + name + ".image-format")).c_str(),
                                            {.settings = settings.c_str(), .prefix = name}),
                  0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"list", "deed"});
    build();
    make_pages(2);
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    // No format makes a picture for each page here, but the list still has to name both pages, and
    // the text of page 2 has to know the checksum, which exists only after the document is
    // complete.
    EXPECT_EQ(read_text(home / "out/Deeds/Deeds.idx"), "Deeds-0001.jpg\nDeeds-0002.jpg\n");
    EXPECT_THAT(read_text(home / "out/Deeds/Deeds-0002.txt"), testing::ContainsRegex("^MD5 [0-9a-f]{32}$"));
}

// As when it is killed between the two, and given up.
TEST_F(finalize_job, a_document_stays_as_long_as_there_is_no_checksum_of_the_new_one)
{
    std::filesystem::create_directory(folder / "image-formats");
    const std::map<std::string, std::string> formats = {{"sheets", "fileformat:pdf"},
                                                        {"deed", "fileformat:pdf+multi_page:yes"},
                                                        {"pictures", "fileformat:tiff+multi_page:yes"}};
    for (const auto &[name, settings] : formats)
        ASSERT_EQ(custom_magick_save_format(
                      (folder / ("image-formats/" + name + ".image-format")).c_str(),
                      {.settings = (settings + "+checksum:sha256+checksum_file:on").c_str(), .prefix = name}),
                  0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    global_prop.no_ask = true;
    for (const auto &[name, settings] : formats) {
        activate({name});
        build();
        for (const bool fails : {false, true}) {
            std::filesystem::remove(home / "c/file-list");
            make_pages(fails ? 2 : 1);
            // In the second round a plain file stands where the folder for checksums is needed, so
            // no checksum can be stored and the run fails. It is cleared first, because the round
            // before leaves a folder there and the format before leaves the file.
            std::filesystem::remove_all(home / "tmp/17/checksum");
            if (fails)
                home.file("tmp/17/checksum", "no folder");
            ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
            ASSERT_EQ(finalize(), fails ? FINALIZE_STATUS_ERROR : FINALIZE_STATUS_READY) << logs();
            // The check must pass after the failure as well. It would not if the new document had
            // replaced the old one, whose checksum is still the one on disk.
            EXPECT_TRUE(
                process_run({"sh", "-c", "sha256sum -c *.sha256"}, {home / "out/Deeds", home / "said"}).ok())
                << name << read_text(home / "said");
        }
        std::filesystem::remove_all(home / "out");
    }
}

// In a folder of its own, which holds the document of a job that is there no more.
TEST_F(finalize_job, a_document_of_all_pages_is_not_replaced_unasked)
{
    make_pages(1);
    std::filesystem::create_directory(folder / "image-formats");
    ASSERT_EQ(
        custom_magick_save_format(
            (folder / "image-formats/all.image-format").c_str(),
            {.settings = ("fileformat:tiff+multi_page:yes+image_file_use_image_path:off+image_file_path:" +
                          home / "documents" + "")
                             .c_str(),
             .prefix = "all"}),
        0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"all"});
    format("all").name = "all";
    build();
    std::filesystem::create_directory(home / "documents");
    const std::string document = home.file("documents/all.tif", "of three pages");
    std::vector<std::string> asked;
    finalize_talk talk;
    // The question has to list exactly the document that would be lost, with its whole path.
    // Cancel then ends the request before anything is queued.
    talk.files_exist = [&](const std::vector<std::string> &existing, bool) {
        asked = existing;
        return ANSWER_CANCEL;
    };
    finalize_talk_set(talk);
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_FAILED);
    EXPECT_THAT(asked, testing::ElementsAre(document));
}

TEST_F(finalize_job, files_cannot_be_added_where_a_document_has_the_name_of_the_new_one)
{
    make_pages(1);
    activate({"pdfassemble"});
    format("pdfassemble").name = "all";
    build();
    std::filesystem::create_directories(home / "out/Deeds");
    const std::string document = home.file("out/Deeds/all.pdf", "of somebody");
    std::vector<std::string> asked;
    finalize_talk talk;
    // Merges if that is offered and otherwise allows writing over files. The question about the
    // single file has to come after that and name all.pdf, so that the document is not lost
    // without being mentioned.
    talk.directories_exist = [](const std::vector<std::string> &, const std::vector<std::string> &,
                                bool can_merge) { return can_merge ? ANSWER_MERGE : ANSWER_OVERWRITE; };
    talk.files_exist = [&](const std::vector<std::string> &existing, bool) {
        asked = existing;
        return ANSWER_CANCEL;
    };
    finalize_talk_set(talk);
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_FAILED);
    EXPECT_THAT(asked, testing::ElementsAre(document));
}

// It is a file and a folder, and the program refuses to write over these.
// Its tiles lie in a folder.
TEST_F(finalize_job, a_pyramid_takes_the_place_of_the_one_before_and_goes_with_its_page)
{
    std::filesystem::create_directory(folder / "image-formats");
    // The second value is what the folder of the tiles has behind the name of the page:
    // Deeds-0001_files for dz, and just Deeds-0001 for zoomify.
    const std::map<std::string, std::string> tiles = {{"dz", "_files"}, {"zoomify", ""}};
    for (const auto &[layout, ending] : tiles)
        ASSERT_EQ(custom_magick_save_format(
                      (folder / ("image-formats/" + layout + ".image-format")).c_str(),
                      {.settings = ("fileformat:vips+vips_format:" + layout).c_str(), .prefix = layout}),
                  0);
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    // Stands in for the real program. For dz it writes a .dzi file and lets its third argument
    // become the name with _files, for zoomify that argument stays as it is. Then it copies "tile"
    // into the folder 0 below.
    home.file("vips", "#!/bin/sh\n[ $5 = dz ] && echo picture >\"$3.dzi\" && set 1 2 \"$3_files\"\n"
                      "mkdir -p \"$3/0\" && cp \"" +
                          home / "tile" + "\" \"$3/0\"\n");
    std::filesystem::permissions(home / "vips", std::filesystem::perms::all);
    setenv("PATH", (home.path() + ":" + getenv("PATH")).c_str(), 1);
    for (const auto &[layout, ending] : tiles) {
        activate({layout});
        build();
        // For dz a page is a file and a folder, so three pages leave 6 entries in the output
        // folder. For zoomify it is the folder alone, so they leave 3.
        const size_t files_of_page = ending.empty() ? 1 : 2;
        // Grows and shrinks the job without deleting, and shrinks it once more with it. The
        // pyramids of pages that are gone have to vanish as a whole, also where the folder is not
        // emptied.
        for (const auto &[pages, deletes] : {std::pair(2, false), {3, false}, {2, false}, {1, true}}) {
            // The tile holds the number of pages of this round, so reading it back shows that the
            // pyramid of page 1 was really made anew and is not that of the round before.
            home.file("tile", std::to_string(pages));
            std::filesystem::remove(home / "c/file-list");
            make_pages(pages);
            global_prop.no_ask = true;
            ASSERT_EQ(clv_finalize_job(job().c_str(), 0, deletes), FINALIZE_JOB_QUEUED);
            ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
            EXPECT_EQ(read_text(home / ("out/Deeds/Deeds-0001" + ending + "/0/tile")), std::to_string(pages));
            EXPECT_EQ(finalize_maker_name(home / ("out/Deeds/Deeds-0001" + ending)), "Deeds");
            EXPECT_EQ(dir_list((home / "out/Deeds").c_str()).size(),
                      files_of_page * static_cast<size_t>(pages))
                << layout << " of " << pages << " pages: something is left";
        }
        std::filesystem::remove_all(home / "out");
    }
}

TEST_F(finalize_job, a_deletion_asks_first)
{
    make_pages(1);
    build();
    bool answer = false;
    user_talk_set({.message = [](const char *) {}, .ask = [&](const char *, bool) { return answer; }});
    // A refusal is told apart from a failure: the user said no, and nothing may have been queued.
    EXPECT_EQ(clv_delete_job(job().c_str()), FINALIZE_JOB_REFUSED);
    EXPECT_FALSE(exists("finalize/17.finalize-new"));
    answer = true;
    ASSERT_EQ(clv_delete_job(job().c_str()), FINALIZE_JOB_QUEUED);
    // A mere deletion makes no files, so its request names no folders for them.
    EXPECT_THAT(read_text(home / "finalize/17.finalize-new"), Not(HasSubstr("DstPathList")));
    EXPECT_EQ(finalize(), FINALIZE_STATUS_DELETED) << logs();
    EXPECT_FALSE(exists("c") || exists("17.kvn-job"));
}

TEST_F(finalize_job, a_job_with_finished_files_in_its_folder_is_not_deleted)
{
    make_pages(1);
    activate({"image"});
    // The finished files go into the folder that a deletion of the job removes with everything in
    // it.
    paths.text[JOB_IMAGE_PATH] = home / "c/finished";
    build();
    user_talk_set({.message = [](const char *) {}, .ask = [](const char *, bool) { return true; }});
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    // The deletion is accepted at first, and the run finds the finished file and stops before
    // anything goes. Once the folder has been moved out, the same request succeeds.
    ASSERT_EQ(clv_delete_job(job().c_str()), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("this finished file would go"));
    EXPECT_TRUE(exists("c/finished/Deeds-0001.jpg") && exists("c/images/0000/0001") && exists("17.kvn-job"));
    std::filesystem::rename(home / "c/finished", home / "finished");
    ASSERT_EQ(clv_delete_job(job().c_str()), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_DELETED) << logs();
}

TEST_F(finalize_job, what_is_in_the_way_is_asked_for_and_never_written_over_by_a_merge)
{
    make_pages(2);
    activate({"image"});
    build();
    finalize_answer answer = ANSWER_CANCEL;
    std::vector<std::string> asked;
    finalize_talk talk;
    bool can_add = false;
    talk.directories_exist = [&](const std::vector<std::string> &existing, const std::vector<std::string> &,
                                 bool can_merge) {
        asked = existing;
        can_add = can_merge;
        return answer;
    };
    finalize_talk_set(talk);
    std::filesystem::create_directories(home / "out/Deeds");
    // This name is none that the job makes, so the files could be added. The request fails only
    // because the answer is Cancel.
    home.file("out/Deeds/cover.jpg", "of somebody");
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_FAILED);
    EXPECT_TRUE(can_add);
    std::filesystem::remove(home / "out/Deeds/cover.jpg");
    // The answer is still Cancel, so the request could not be queued if the empty folder led to a
    // question. The repeated call finds the job waiting and reports the same.
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED); // nothing is there yet
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED); // it is already
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_FAILED);
    EXPECT_THAT(asked, testing::ElementsAre(home / "out/Deeds"));
    EXPECT_FALSE(can_add) << "its pages have the same names again";
    answer = ANSWER_EDIT;
    EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_EDIT);

    home.file("out/Deeds/Deeds-0002.jpg", "of another job");
    // Asks for the merge directly, without the question that would not have offered it. So the run
    // itself has to refuse when its names exist, to leave the foreign file alone, and to leave no
    // job file behind that would go on later.
    ASSERT_EQ(clv_finalize_job_merge(job().c_str(), 0), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("Deeds-0001.jpg< exist"));
    EXPECT_EQ(read_text(home / "out/Deeds/Deeds-0002.jpg"), "of another job");
    EXPECT_FALSE(exists("c/finalize.job"));
}

// The first one has made the folder, and nothing in it.
TEST_F(finalize_job, nothing_is_asked_behind_a_finalize_that_failed)
{
    make_pages(1);
    activate({"tesseract"});
    build();
    // The recognition fails as long as "well" does not exist. The first run therefore gets as far
    // as making the folder out/Deeds and leaves it empty.
    home.file("tesseract", "#!/bin/sh\n[ -e " + home / "well" + " ] && cp \"$1\" \"$2.pdf\"\n");
    std::filesystem::permissions(home / "tesseract", std::filesystem::perms::all);
    setenv("PATH", (home.path() + ":" + getenv("PATH")).c_str(), 1);
    int asked = 0;
    finalize_talk talk;
    talk.directories_exist = [&](const std::vector<std::string> &, const std::vector<std::string> &, bool) {
        return ++asked, ANSWER_CANCEL;
    };
    finalize_talk_set(talk);
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    ASSERT_TRUE(exists("out/Deeds"));
    home.file("well", "");
    // An empty folder holds nothing that could be lost. If it were asked about, the answer would
    // be Cancel and the request would fail.
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    EXPECT_EQ(asked, 0);
}

TEST_F(finalize_job, files_are_not_asked_for_again_when_those_of_their_directory_may_go)
{
    make_pages(1);
    activate({"image"});
    trace.on = true;
    // The log is a second file besides the picture, so both kinds are in the folder when the job
    // is asked for again.
    trace.text[TRACE_LOG_ENTRY] = "page";
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    finalize_answer answer = ANSWER_OVERWRITE;
    int asked = 0;
    finalize_talk talk;
    talk.directories_exist = [&](const std::vector<std::string> &, const std::vector<std::string> &, bool) {
        return answer;
    };
    // Counts the questions and answers with Cancel, so one question too many shows up twice: in
    // the count and in a request that is not queued.
    talk.files_exist = [&](const std::vector<std::string> &, bool) { return ++asked, ANSWER_CANCEL; };
    finalize_talk_set(talk);
    for (finalize_answer each : {ANSWER_OVERWRITE, ANSWER_DELETE}) {
        answer = each;
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, false), FINALIZE_JOB_QUEUED);
        EXPECT_EQ(finalize(), FINALIZE_STATUS_READY) << logs();
    }
    EXPECT_EQ(asked, 0);
}

TEST_F(finalize_job, refuses_names_that_meet_and_directories_that_hold_the_job)
{
    make_pages(2);
    activate({"image"});
    format("image").name = "always-the-same";
    build();
    // The names are not compared when the job is asked for. The run finds out that page 2 would
    // get the file of page 1 and ends with an error.
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    EXPECT_EQ(finalize(), FINALIZE_STATUS_ERROR);
    EXPECT_THAT(logs(), HasSubstr("Dublicate filename"));

    user_talk_set({.message = [](const char *) {}, .ask = {}});
    // These are folders above the pages, the folder of the job, and one inside it. The request
    // would empty the folder first and so could take the pages themselves, so it is not queued and
    // the user is sent back to edit the path.
    for (const std::string &path : {home.path(), home / "c", home / "c/images", std::string("/")}) {
        paths.text[JOB_IMAGE_PATH] = path;
        build();
        EXPECT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_EDIT) << path;
    }
    EXPECT_TRUE(exists("c/images/0000/0002"));
}
