/*
 * Follows a format from its settings string to the commands that a job gives for its pages. use()
 * saves, loads and builds; a test may then set variables such as barcode, and commands(n) gives
 * the commands for n pages and fills script->file_check_list. Formats that feed others must lie in
 * the custom folder before use() loads them. The last tests call the save and create functions
 * without a job.
 */
#include "custom_format_job.h"
#include "parameters/drx_par_str.h"
#include "platform/data_path.h"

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

// A job calls the functions of its formats whether they are switched on or not: one that does not compile
// stops every export.
TEST_F(custom_formats, functions_of_every_file_format_compile)
{
    for (const char *format : {"none", "pdf", "pdf+pdf_searchable:yes", "jpeg", "jpeg2000", "tiff", "tiff64",
                               "gif", "bmp", "vips", "intermediate", "copy", "png", "ptiff", "bmp2", "bmp3"})
        for (const char *more : {"", "+multi_page:yes", ALL}) {
            SCOPED_TRACE(std::string(format) + more);
            use(std::string("fileformat:") + format + more);
            // An ASSERT that fails inside use() leaves only use(), so this check is what ends the
            // 48 rounds at the first failure.
            ASSERT_FALSE(HasFailure());
        }
}

TEST_F(custom_formats, take_an_intermediate_picture)
{
    std::filesystem::create_directory(folder / "custom");
    custom_format_request step;
    step.settings = "fileformat:intermediate+resample:on";
    step.prefix = "step";
    ASSERT_EQ(custom_magick_save_format((folder / "custom/step.image-format").c_str(), step), 0);
    use("fileformat:jpeg+image_src:step_intermediate");
    const std::string text = commands(1);
    const std::string picture = "0001.step_intermediate\"";
    // The picture has to be written before it is read. A missing srcfile would give npos, the
    // largest value, and pass this comparison, which is why the next check asks for it on its own;
    // a missing parh gives npos on the left and fails here.
    EXPECT_LT(text.find("parh=\"png:" + (folder / "tmp/info/0000/") + picture),
              text.find("srcfile=\"" + (folder / "tmp/info/0000/") + picture));
    EXPECT_THAT(text, testing::HasSubstr("srcfile=\"" + (folder / "tmp/info/0000/") + picture));
}

TEST_F(custom_formats, every_job_comes_with_one)
{
    files.job_templates_path = data_path("job-templates");
    ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
    activate({"shipyard_01"});
    build();
    EXPECT_THAT(commands(1),
                testing::HasSubstr("dstfile=\"" + (folder / "job-name/job-name-0001.jpg") + '"'));
}

TEST_F(custom_formats, the_side_that_is_named_counts)
{
    // The quote at the end of each size rules out a longer one: 640x" does not match 640x480. With
    // no side to keep, the ! makes ImageMagick take both numbers and give up the ratio.
    for (const auto &[keep, size] :
         {std::pair("width", "640x\""), {"height", "x480\""}, {"off", "640x480!\""}}) {
        use(std::string("fileformat:jpeg+resample:resize+resize_preserve_ratio:") + keep);
        EXPECT_THAT(commands(1), testing::HasSubstr(std::string("-resize ") + size)) << keep;
    }
}

// Finalize refuses a job that would write one file twice.
TEST_F(custom_formats, every_file_is_checked_once)
{
    const std::string job = folder / "job-name/";
    // Both pages go into one all.tif, which is listed once, as is the log. The text has a fixed
    // name that each page would write again, so it stands in the list twice, and that is how the
    // clash can be seen.
    use("fileformat:tiff+multi_page:yes+text_file:on+text_file_name:same.txt+trace_log:on", "all.tif");
    commands(2);
    EXPECT_THAT(script->file_check_list, testing::UnorderedElementsAre(job + "all.tif", job + "job-name.idx",
                                                                       job + "same.txt", job + "same.txt"));
    use("fileformat:jpeg+text_file:on");
    commands(2);
    EXPECT_THAT(script->file_check_list,
                testing::UnorderedElementsAre(job + "job-name-0001.jpg", job + "job-name-0001.txt",
                                              job + "job-name-0002.jpg", job + "job-name-0002.txt"));
}

TEST_F(custom_formats, formats_without_a_picture_share_their_name)
{
    std::filesystem::create_directory(folder / "custom");
    const struct {
        const char *prefix, *settings;
    } formats[] = {{"step", "fileformat:intermediate"},
                   {"step2", "fileformat:intermediate"},
                   {"texts", "fileformat:none"},
                   {"texts2", "fileformat:none"},
                   {"second", "fileformat:tiff+image_src:step2_intermediate"}};
    for (const auto &row : formats) {
        custom_format_request more;
        more.settings = row.settings;
        more.prefix = row.prefix;
        more.sources = {{"step2", ""}};
        const std::string path = folder / "custom/" + row.prefix + ".image-format";
        ASSERT_EQ(custom_magick_save_format(path.c_str(), more), 0);
    }
    use("fileformat:jpeg+image_src:step_intermediate");
    // step and step2 are not named here, yet must be active afterwards, because shipyard_01 and
    // second take their pictures from them. Neither they nor the two texts formats may add a name
    // to the check list.
    activate({"shipyard_01", "texts", "texts2", "second"});
    build();
    EXPECT_TRUE(format("step").active && format("step2").active);
    EXPECT_EQ(clv_image_files_check_error(files), "");
    commands(1);
    const std::string name = folder / "job-name/job-name-0001";
    EXPECT_THAT(script->file_check_list, testing::UnorderedElementsAre(name + ".jpg", name + ".tif"));
}

TEST_F(custom_formats, two_texts_of_one_name_are_told_before_anything_is_scanned)
{
    use("fileformat:jpeg+text_file:on+tess_text:on");
    EXPECT_EQ(clv_image_files_check_error(files), "");
    // Gives tess_text the pattern that text_file has by default, so both would write
    // job-name-0001.txt on page 1. The check finds this without a call of commands().
    use("fileformat:jpeg+text_file:on+tess_text:on+tess_text_name:%s(job_name)-%04d(page_number).txt");
    EXPECT_THAT(clv_image_files_check_error(files), testing::HasSubstr("Two text files have one name"));

    use("fileformat:jpeg+text_file:on");
    EXPECT_EQ(clv_image_files_check_error(files), "");
    files.text_file = files.image_path + "/%s(job_name)-%04d(page_number).txt"; // the job's own
    EXPECT_THAT(clv_image_files_check_error(files), testing::HasSubstr("Two text files have one name"));
}

TEST_F(custom_formats, a_name_cannot_leave_the_job_or_end_its_command)
{
    // A variable is set after use() in each round, since use() builds the script anew.
    use("fileformat:jpeg+trace_log:on+trace_log_name:%s(barcode)");
    set("barcode", "../../x");
    EXPECT_THAT(commands(1), testing::Not(testing::HasSubstr("../x")));
    // Each ".." becomes "__" while its slash stays, so the file lands in folders below job-name; a
    // quote turns into an underscore and a line break into a blank.
    for (const auto &[value, name] : {std::pair{"../../x", "__/__/x"}, {"a\" b", "a_ b"}, {"a\nb", "a b"}}) {
        use("fileformat:jpeg", "%s(barcode)");
        set("barcode", value);
        commands(1);
        EXPECT_THAT(script->file_check_list,
                    testing::ElementsAre(folder / "job-name/" + std::string(name) + ".jpg"));
    }
}

TEST(custom_magick_save_format, keeps_the_old_file_when_it_fails)
{
    temp_folder folder;
    const std::string path = folder.file("a.image-format", "old");
    custom_format_request request;
    // A prefix becomes part of function names such as __x_init__, where a blank cannot stand.
    request.prefix = "a b";
    EXPECT_EQ(custom_magick_save_format(path.c_str(), request), 1);
    EXPECT_EQ(custom_magick_save_format((folder / "none/a.image-format").c_str(), {}), 1);
    EXPECT_EQ(custom_magick_save_format(nullptr, {}), 1);
    EXPECT_EQ(read_text(path), "old");
}

TEST(custom_magick_save_format, a_copy_says_so)
{
    custom_format_request request;
    request.settings = R"(custom_format_label:"My \"format\"")"; // as the form gives it
    request.copy = true;
    auto cfg = kvn_cfg_from_mem(custom_format_create(request));
    ASSERT_TRUE(cfg);
    EXPECT_EQ(kvn_cfg_id_get_str(cfg->root, "ImageFormats.NewFormat.label_text", ""),
              "Copy of My \"format\"");
    // The label is held twice, in label_text and inside the settings kept as source. If only the
    // first were changed, reading the settings back would bring the old label again.
    const std::string kept = kvn_cfg_id_get_str(cfg->root, "ImageFormats.NewFormat.source", "");
    EXPECT_EQ(drx_par_str_get_par(kept.c_str(), "custom_format_label"), "Copy of My \"format\"");
}
