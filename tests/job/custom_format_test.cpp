#include "job/custom_format.h"

#include "job_script.h"

using testing::HasSubstr;

namespace
{

class custom_formats : public job_script
{
protected:
    // The job's only output format, written by a save.
    void use(const std::string &settings)
    {
        std::filesystem::create_directory(folder / "image-formats");
        request.settings = settings.c_str();
        request.prefix = "shipyard_01";
        ASSERT_EQ(
            custom_magick_save_format((folder / "image-formats/shipyard_01.image-format").c_str(), request),
            0);
        ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
        activate({"shipyard_01"});
        build();
    }

    custom_format_request request;
};

// Everything that a format can do beside its picture.
constexpr const char *ALL =
    "+resample:on+profile:a b.icc+watermark:w.png+insert_text:on+insert_text_text:%s(barcode)"
    "+append_text:on+append_text_text:100%%+checksum:md5+checksum_file:on+tiff_metadata:on"
    "+pdf_metadata:on+xmp_metadata:on+exif:on+text_file:on+text_file_entry:%s(barcode)"
    "+trace_log:on+tess_alto:on+tess_hocr:on+tess_tsv:on+tess_text:on+iptc:on+iptc_core:on"
    "+text_file_use_image_path:custom+tess_alto_use_image_path:off";

} // namespace

TEST_F(custom_formats, functions_of_every_file_format_compile)
{
    for (const char *format : {"none", "pdf", "jpeg", "jpeg2000", "tiff", "tiff64", "gif", "bmp", "vips",
                               "intermediate", "copy", "png", "ptiff", "bmp2", "bmp3"})
        for (const char *pages : {"+multi_page:no", "+multi_page:yes"})
            for (const char *searchable : {"", "+pdf_searchable:yes"})
                for (const char *more : {"", ALL}) {
                    const std::string settings =
                        std::string("fileformat:") + format + pages + searchable + more;
                    SCOPED_TRACE(settings);
                    use(settings);
                    ASSERT_FALSE(HasFailure());
                }
}
