/*
 * Checks the form in which a format is set up, and the reader that takes its settings string
 * apart. The fixture parses the generated parameter text together with its check rules into par;
 * tests then merge settings strings into par and look at which entries are visible, sensitive or
 * have enabled choices. Layout and labels are held against the rows of custom_magick_settings().
 * The custom_settings tests use no form and hand their strings to the reader directly.
 */
#include "job/custom_format.h"
#include "job/custom_format_settings.h"

#include "parameters/drx_par_update.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

// The editor's form, as the parameter box sees it.
class custom_format_form : public Test
{
protected:
    custom_format_form()
    {
        // The three files have to exist before the parameter text is made from this folder, since
        // they turn up in it as the choices of profile and watermark.
        folder.file("a b.icc", "");
        folder.file("mark.png", "");
        folder.file("LOGO.JPG", "");
        par = drx_par_parse_mem(custom_magick_get_par({{"png_01", "Sharp"}}, folder.path()).c_str(), true,
                                DRX_PAR_ALL);
        EXPECT_EQ(drx_par_check_parse_mem(*par, custom_magick_get_check().c_str()), DRX_PAR_CHECK_OK);
        drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    }

    // What is wrong with "+name" shown, "-name" hidden, "*name" free to change, "!name" not.
    std::string differs(const std::string &settings, const std::vector<std::string> &expected)
    {
        // The merge goes into the one par of the test and nothing sets it back, so a later call
        // starts from what earlier ones chose.
        drx_par_merge_par_str(*par, settings.c_str());
        std::string wrong;
        for (const std::string &word : expected) {
            const drx_par_entry &entry = *drx_par_get_entry(*par, word.substr(1));
            // Works out the sign that the entry deserves and compares it with the one in the word.
            // For "+exif" a hidden entry gives '-', so "+exif " is added to the result; for "*dpi"
            // only sensitive is looked at. An empty result means that all words held.
            if (word[0] != (word[0] == '+' || word[0] == '-' ? (entry.visible ? '+' : '-')
                            : entry.sensitive                ? '*'
                                                             : '!'))
                wrong += word + ' ';
        }
        return wrong;
    }

    std::string values(const char *name) const
    {
        std::string text;
        for (const drx_par_enum_entry &value : drx_par_get_entry(*par, name)->enum_list)
            text += value.enabled ? value.text + '|' : "";
        return text;
    }

    temp_folder folder;
    std::shared_ptr<drx_par> par;
};

} // namespace

TEST_F(custom_format_form, has_every_setting_with_its_first_value)
{
    ASSERT_EQ(par->entries.size(), custom_magick_settings().size());
    for (const custom_setting &row : custom_magick_settings()) {
        const std::string &value = drx_par_get_entry(*par, row.name)->value;
        EXPECT_TRUE(value == row.value || std::string_view(row.options) == "hidden") << row.name << value;
    }
    EXPECT_EQ(values("image_src"), "image_src|image_src_org|png_01_intermediate|");
    EXPECT_EQ(values("profile"), "off|a b.icc|");
    EXPECT_THAT(values("watermark"), AnyOf("off|mark.png|LOGO.JPG|", "off|LOGO.JPG|mark.png|"));

    const std::string layout = custom_magick_get_layout();
    for (const custom_setting &row : custom_magick_settings()) {
        // The line breaks on both sides keep a short name from being found inside a longer one, as
        // text_file in text_file_path.
        bool is_placed = layout.find("\nsetting " + std::string(row.name) + "\n") != layout.npos;
        EXPECT_NE(is_placed, std::string_view(row.options) == "hidden") << row.name;
    }
}

TEST_F(custom_format_form, shows_what_a_format_can_do)
{
    // The rows build on each other. dpi is locked in the first and free in the second, once
    // resample is on; the last names no file format and goes on with the jpeg of the row before.
    // In the third, a tess_lang_count of 3 shows tess_lang_3 but not tess_lang_4.
    const struct {
        const char *settings;
        std::vector<std::string> expected;
    } cases[] = {
        {"fileformat:jpeg",
         {"+jpeg_quality", "+exif", "+iptc", "-tiff_compr", "-multi_page", "-pdf_metadata", "-gif_delay",
          "!dpi", "-tess_lang_3", "!tess_lang_1"}},
        {"fileformat:tiff+tiff_metadata:on+resample:on",
         {"-jpeg_quality", "+tiff_compr", "+multi_page", "*tifftag_artist", "*dpi", "!resize_width"}},
        {"fileformat:pdf+xmp_metadata:on+pdf_searchable:yes+tess_lang_count:3",
         {"-tiff_compr", "-iptc", "-profile", "*xmp_title", "*tess_lang_1", "+tess_lang_3", "-tess_lang_4"}},
        {"fileformat:gif+multi_page:yes", {"+gif_delay", "-pdf_searchable"}},
        {"fileformat:vips+vips_image_format:jpeg",
         {"+vips_format", "+vips_jpeg_quality", "-insert_text", "-watermark", "-checksum"}},
        {"fileformat:none",
         {"-image_file_name", "+custom_image_path", "+tess_alto", "+text_file", "-watermark"}},
        {"fileformat:intermediate",
         {"-custom_image_path", "-image_file_name", "-text_file", "-tess_alto", "+watermark",
          "+insert_text"}},
        {"fileformat:jpeg+fileformat_lock:yes", {"!fileformat"}},
        {"text_file:on+text_file_use_image_path:off+trace_log:on+trace_log_prefix_postfix_entry_every:2",
         {"*text_file_path", "!trace_log_path", "*trace_log_entry_prefix"}},
    };
    for (const auto &row : cases)
        EXPECT_EQ(differs(row.settings, row.expected), "") << row.settings;
}

// It keeps what was set for another file format. Unseen, that would halve a picture, or change its colours.
TEST_F(custom_format_form, what_it_hides_has_no_effect)
{
    // Gives the format's text without the settings string kept in it, which would make the texts
    // differ by itself. The string must occur exactly as given, because erase throws when find
    // returns npos.
    const auto functions = [](const std::string &settings) {
        std::string text = custom_format_create({.settings = settings.c_str(), .prefix = "x"});
        return text.erase(text.find(settings), settings.size());
    };
    for (const char *format :
         {"none", "pdf", "jpeg", "jpeg2000", "tiff", "tiff64", "gif", "bmp", "vips", "intermediate"}) {
        const std::string chosen = std::string("fileformat:") + format, expected = functions(chosen);
        drx_par_merge_par_str(*par, chosen.c_str());
        for (const custom_setting &row : custom_magick_settings()) {
            const drx_par_entry &entry = *drx_par_get_entry(*par, row.name);
            if (entry.visible || std::string_view(row.name).find("image_") != std::string_view::npos)
                continue; // names of pictures: where they are hidden, none are made
            // Adds the choices of the hidden entry one at a time:
            // "fileformat:none+watermark:mark.png" must give the same functions as
            // "fileformat:none".
            for (const drx_par_enum_entry &value : entry.enum_list)
                EXPECT_EQ(functions(chosen + '+' + row.name + ':' + value.text), expected)
                    << format << ' ' << row.name;
        }
    }
}

TEST_F(custom_format_form, knows_whether_a_file_goes_to_the_image_path)
{
    EXPECT_EQ(drx_par_get_entry(*par, "use_image_path")->value, "yes");
    // Goes by the ending, so a new row of this kind is switched off too. use_image_path itself is
    // not caught, as it lacks the leading underscore.
    std::string off;
    for (const custom_setting &row : custom_magick_settings())
        if (std::string_view(row.name).ends_with("_use_image_path"))
            off += std::string(row.name) + ":off+";
    drx_par_merge_par_str(*par, off.c_str());
    EXPECT_EQ(drx_par_get_entry(*par, "use_image_path")->value, "no");
}

TEST(custom_settings, drops_what_the_form_could_not_have_given)
{
    const struct {
        // A refused value is replaced as a whole and not trimmed: "red -write x" gives #ffffff,
        // not red. Colours are brought to two digits per channel, so ffff 0000 ffff becomes
        // ff00ff, and each digit of f0f is doubled. An empty value falls back for image_file_name
        // but stays empty for exif_artist.
        const char *name, *value, *expected;
    } cases[] = {
        {"fileformat", "TIFF64", "tiff64"},
        {"fileformat", "png", "png"}, // an older program's
        {"fileformat", "exe", "jpeg"},
        {"chroma_subsampling", "4:2:0", "4:2:0"},
        {"tiff_compr", "none -write /tmp/x", "none"},
        {"dpi", "600", "600"},
        {"dpi", "6000", "300"},
        {"dpi", "300 -write x", "300"},
        {"insert_text_rotate", "-90", "-90"},
        {"append_text_bg_color", "#ffff0000ffff", "#ff00ff"},
        {"append_text_bg_color", "#f0f", "#ff00ff"},
        {"append_text_bg_color", "Light Blue", "#add8e6"},
        {"append_text_bg_color", "red -write x", "#ffffff"},
        {"tess_lang_1", "chi_sim", "chi_sim"},
        {"tess_lang_1", "eng --psm 0", "eng"},
        {"profile", "my profile.icc", "my profile.icc"},
        {"profile", "../x.icc", "off"},
        {"watermark", "a.exe", "off"},
        {"watermark", "LOGO.JPG", "LOGO.JPG"},
        {"image_src", "PNG_01_intermediate", "png_01_intermediate"},
        {"image_src", "other_intermediate", "image_src_org"},
        {"image_src", "execute()", "image_src_org"},
        {"exif_artist", "%s(barcode) + 1", "%s(barcode) + 1"},
        {"exif_artist", "%s(barcode", "%s(xmp_author)"},
        {"exif_artist", "%s(x, y)", "%s(xmp_author)"},
        {"image_file_name", "a?b", "%s(job_name)-%04d(page_number)"},
        {"image_file_name", "", "%s(job_name)-%04d(page_number)"},
        {"exif_artist", "", ""},
        {"exif_make", "Somebody", "Somebody"},
        {"custom_format_label", "\"a\" \\ b", "\"a\" \\ b"},
    };
    // Makes png_01_intermediate a valid image_src, matched without regard to case;
    // other_intermediate has no source here and falls back.
    const custom_intermediates sources = {{"png_01", "Sharp"}};
    for (const auto &row : cases) {
        std::string text; // as the form gives it
        // Joined by drx_par_str_add and not by hand, because values such as "4:2:0" and
        // "%s(barcode) + 1" hold the very signs that separate settings.
        drx_par_str_add(text, {row.name, row.value});
        const custom_settings settings(text.c_str(), sources);
        EXPECT_EQ(settings[row.name], row.expected) << row.name << ' ' << row.value;
    }
}

TEST(custom_settings, have_labels)
{
    std::vector<std::string> keys;
    for (const custom_label &row : custom_magick_get_trans_table({{"png_01", "Sharp"}, {"png_02", ""}}))
        keys.push_back(row.key);
    for (const custom_setting &row : custom_magick_settings()) {
        bool is_shown = row.type != SETTING_SEPARATOR && std::string_view(row.options) != "hidden";
        EXPECT_TRUE(!is_shown || std::ranges::find(keys, row.name) != keys.end()) << row.name;
    }
    // png_02 has an empty label and adds no key behind that of png_01.
    EXPECT_EQ(keys.back(), "image_src:png_01_intermediate");
}
