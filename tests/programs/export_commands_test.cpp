/*
 * Builds a job's script for two pages, runs the commands it prints and checks that each output
 * file is there and not empty. A test first activates its exports, then export_pages() builds and
 * runs them, and the results are read from the job-name folder. A title made from the barcode
 * travels along to show that awkward text comes through quoting and XML escaping.
 */
#include "image/img_files.h"
#include "installed.h"
#include "job/job_script.h"

using testing::HasSubstr;

namespace
{

// Runs the commands that a job's script prints for its pages, as finalize does.
class export_commands : public job_script
{
protected:
    export_commands()
    {
        for (const char *directory : {"images/0000", "tmp/info"})
            std::filesystem::create_directories(folder / directory);
        for (const char *page : {"images/0000/0001", "images/0000/0002"})
            write_jpeg(folder / page, {});
        clv_index_entry metadata;
        metadata.func = metadata.var = "metadata";
        metadata.wise = INDEX_COMBO_PDF_META_DATA_SET;
        metadata.hide = 1; // only its copy becomes a function
        // The value is escaped for XML, so the quote after the a arrives in the files as &quot;.
        metadata.body = "<title>%:xml:s(barcode)</title>";
        clv_index_list_append(files.index_list, metadata);
    }

    std::string pages(const std::string &pdf)
    {
        // Otherwise a count from an earlier call could be taken for this one if qpdf does not run.
        std::filesystem::remove(folder / "pages");
        process_run({"qpdf", "--show-npages", folder / pdf}, {"", folder / "pages"});
        return read_text(folder / "pages");
    }

    void export_pages()
    {
        build();
        set("barcode", "a\"\n-if\n<b>");
        set("__vr_tmp_path__", folder / "tmp/page");
        for (const call &its : read_commands(commands(2))) {
            std::filesystem::create_directories(std::filesystem::path(its.output).parent_path());
            std::vector<std::string> arguments = its.arguments;
            // copy is a word of the script and no program here, so cp does it.
            arguments[0] = arguments[0] == "copy" ? "cp" : installed_program(arguments[0]);
            EXPECT_TRUE(process_run(arguments, {"", folder / "log"}).ok())
                << testing::PrintToString(arguments) << read_text(folder / "log");
            // For a missing file file_size gives the largest number, which passes the check for
            // more than 0, so the error code has to be checked too.
            std::error_code missing;
            EXPECT_GT(std::filesystem::file_size(its.output, missing), 0u) << its.output;
            EXPECT_FALSE(missing) << its.output << read_text(folder / "log");
        }
    }
};

} // namespace

TEST_F(export_commands, images_and_tiff_files)
{
    activate({"image", "preview", "tif", "tiffassemble"});
    export_pages();
    EXPECT_THAT(read_text(folder / "job-name/job-name-0002.jpg"), HasSubstr("<title>a&quot;"));
}

TEST_F(export_commands, pdf_files)
{
    if (!is_installed("pdfassemble"))
        GTEST_SKIP() << "no pdfassemble";
    activate({"pdf", "pdfassemble"});
    export_pages();
    for (const char *file : {"job-name/job-name-0002.pdf", "job-name/job-name-multi-page.pdf"})
        EXPECT_THAT(read_text(folder / file), HasSubstr("<title>a&quot;")) << file;
    EXPECT_EQ(pages("job-name/job-name-multi-page.pdf"), "2\n");
}

TEST_F(export_commands, searchable_pdf_files)
{
    if (!is_installed("tesseract") || !is_installed("pdftk"))
        GTEST_SKIP() << "no tesseract or pdftk";
    activate({"tesseract", "tesseract_mpage"});
    export_pages();
    // One page for the second image alone, two when both are joined.
    EXPECT_EQ(pages("job-name/job-name-0002.pdf"), "1\n");
    EXPECT_EQ(pages("job-name/job-name-multi-page.pdf"), "2\n");
}
