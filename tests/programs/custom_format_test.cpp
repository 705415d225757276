#include "foundation/img_files.h"
#include "job/convert_image_vars.h"
#include "job/custom_format_job.h"
#include "naming/name_sym_cfg.h"
#include "platform/process.h"

using testing::HasSubstr;

namespace
{

using words = std::vector<std::string>;

// Runs the commands of a custom format for real, as finalize does.
class custom_format_export : public custom_format_job
{
protected:
    custom_format_export()
    {
        for (const char *directory : {"images/0000", "tmp/info/0000", "files"})
            std::filesystem::create_directories(folder / directory);
        for (const char *page : {"images/0000/0001", "images/0000/0002"})
            run_program({"convert", "-size", "800x500", "xc:white", "-pointsize", "60", "-gravity", "center",
                         "-annotate", "0", std::string("Invoice ") + page[strlen(page) - 1],
                         std::string("jpeg:") + (folder / page)});
        run_program({"convert", "-size", "90x40", "xc:red", folder / "files/mark.png"});
    }

    void run_program(words arguments, bool wanted = true)
    {
        const std::string ours = std::string(KVN_BIN_DIR "/") + arguments[0];
        if (std::filesystem::exists(ours))
            arguments[0] = ours;
        else if (arguments[0] == "pdfassemble")
            arguments[0] = "/work/wt-pdftool/build/bin/pdfassemble";
        std::filesystem::remove(folder / "log");
        const process_result result = process_run(arguments, {"", folder / "log"});
        EXPECT_TRUE(result.ok() || !wanted) << testing::PrintToString(arguments) << read_text(folder / "log");
    }

    std::string output_of(words arguments)
    {
        run_program(std::move(arguments));
        return read_text(folder / "log");
    }

    void export_pages(const std::string &settings, int pages)
    {
        use(settings);
        set("barcode", "a\"\n-if\n<b> \\ %f @x");
        for (const char *tool : {"exiftool", "tesseract", "pdftk"})
            set((std::string(tool) + "_exe").c_str(), tool);
        set("job_files_path", folder / "files");
        const std::string text = commands(pages);
        lex = clv_lex_new({}, LEX_ESCAPES | LEX_NEWLINE_BLANK);
        clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
        while (!lex_take(*lex, LEX_END) && !HasFailure())
            command(clv_next_token(*lex).text, pages);
        EXPECT_FALSE(HasFailure()) << text;
    }

    void command(const std::string &name, int pages)
    {
        if (name == "callext") {
            call();
        } else if (name == "call") {
            lex_take(*lex, LEX_ID);
            lex_get_int(*lex);
            lex_get_int(*lex);
            string();
            run_program(gen_argv(string()));
        } else if (name == "exec") {
            const std::string function = string(), file = string();
            name_exec(*script, function.c_str());
            EXPECT_TRUE(std::filesystem::exists(file)) << function << file << said;
        } else if (name == "position") {
            const int page = static_cast<int>(*lex_get_int(*lex));
            set_page(page);
            run("__func_finalize_exec_cmds__", page, pages);
        } else if (name == "read_custom_info") {
            EXPECT_EQ(name_get_job_indexe(*script, text("custom_info_src")), 0);
        } else if (name == "custom_prefix") {
            string();
        } else if (name == "joinfiles") {
            string();
            run_program({"joinfiles", "-cmd-file", string()});
        } else {
            EXPECT_THAT(name, testing::AnyOf("single", "multi"));
        }
    }

    std::string string() { return lex_get_str(*lex).value_or("no string"); }

    void call()
    {
        words arguments(1), outputs;
        bool check = true;
        while (!lex_take(*lex, ';') && !HasFailure()) {
            const std::string key = clv_next_token(*lex).text;
            EXPECT_TRUE(lex_take(*lex, '=')) << key;
            const std::string value = clv_next_token(*lex).text;
            if (key == "prg")
                arguments[0] = value;
            else if (key == "par")
                std::ranges::copy(gen_argv(value), std::back_inserter(arguments));
            else if (key == "parh" && !value.empty())
                arguments.push_back(value);
            else if (key == "dstfile")
                outputs.push_back(value);
            else if (key == "no_dst_check")
                check = false;
        }
        for (const std::string &file : outputs)
            std::filesystem::create_directories(std::filesystem::path(file).parent_path());
        run_program(arguments);
        for (const std::string &file : outputs)
            EXPECT_TRUE(!check || std::filesystem::exists(file)) << testing::PrintToString(arguments) << file;
    }

    void keep()
    {
        if (getenv("KEEP"))
            std::filesystem::copy(folder.path(), getenv("KEEP"),
                                  std::filesystem::copy_options::recursive |
                                      std::filesystem::copy_options::overwrite_existing);
    }
    std::unique_ptr<clv_lex> lex;
};

} // namespace

TEST_F(custom_format_export, a_page_with_texts_tags_and_companions)
{
    export_pages(
        "fileformat:jpeg+exif:on+exif_artist:%s(barcode)+iptc:on+iptc_headline:%s(barcode)+"
        "insert_text:on+insert_text_text:%s(barcode)+append_text:on+append_text_text:%s(barcode)+"
        "watermark:mark.png+checksum:sha256+checksum_file:on+text_file:on+text_file_entry:%s(barcode)+"
        "trace_log:on+tess_text:on+tess_text_name:ocr.txt",
        1);
    keep();
}

TEST_F(custom_format_export, every_kind_of_file)
{
    for (const char *format : {"none", "pdf", "jpeg2000", "tiff", "tiff64", "gif", "bmp", "vips",
                               "intermediate", "copy", "png", "ptiff"}) {
        SCOPED_TRACE(format);
        export_pages(
            std::string("fileformat:") + format +
                "+tiff_metadata:on+pdf_metadata:on+iptc:on+checksum:md5+checksum_file:on+image_file_name:" +
                format,
            1);
    }
    export_pages(
        "fileformat:pdf+pdf_searchable:yes+xmp_metadata:on+xmp_title:%s(barcode)+image_file_name:searchable",
        1);
    keep();
}

TEST_F(custom_format_export, all_pages_in_one_file)
{
    for (const char *format : {"pdf", "tiff", "tiff64", "gif"}) {
        SCOPED_TRACE(format);
        export_pages(std::string("multi_page:yes+fileformat:") + format +
                         "+tiff_metadata:on+pdf_metadata:on+xmp_title:%s(barcode)+iptc:on+checksum:md5+"
                         "checksum_file:on+image_file_name:" +
                         format,
                     2);
    }
    export_pages("multi_page:yes+fileformat:pdf+pdf_searchable:yes+xmp_metadata:on+xmp_title:%s(barcode)+"
                 "image_file_name:searchable",
                 2);
    keep();
}
