#include "custom_format_job.h"

using testing::HasSubstr;

namespace
{

using custom_formats = custom_format_job;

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
